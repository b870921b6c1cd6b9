/*
 * Gives makegame short descriptions of body parts and checks the images and joint files that come
 * out, or the message when the description is wrong. Make writes the description, builds the
 * folder and puts it in place; the other helpers read that folder, so they need a Make that
 * returned an empty text. Hints do not stop the work and go to the error stream, which one test
 * captures.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <sstream>

#include "platform/Process.h"
#include "tests/Support.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

namespace {

// Parts of bodies that makegame draws and joins.
class BodyDrawings : public testing::Test {
  protected:
    using Joints = std::vector<int>;  // of one picture

    // Gives what is wrong.
    std::string Make(const std::string& lines) {
        folder.Write("source/bodies.pic", lines);
        try {
            MadeFolder made(folder / "made", platform::GetProgramPath());
            MakeBodies(folder / "source", made);
            // Reached only when MakeBodies did not throw, so a faulty description puts nothing in
            // place.
            made.PutInPlace();
            return "";
        } catch (const SourceError& error) {
            // Other exceptions are not turned into a text and leave Make.
            return error.what();
        }
    }
    bool Has(const std::string& name) const { return std::filesystem::exists(folder / ("made/" + name)); }
    // One line of the file belongs to one picture and holds its joints as pairs of coordinates, x
    // before y.
    std::vector<Joints> ReadJoints(const std::string& part) const {
        std::istringstream text(folder.Read("made/Body Data/" + part + ".att"));
        std::vector<Joints> lines;
        for (std::string line; std::getline(text, line);) {
            std::istringstream numbers(line);
            lines.emplace_back(std::istream_iterator<int>(numbers), std::istream_iterator<int>());
        }
        return lines;
    }
    // From the joint that a limb hangs on to the one where the next hangs.
    static Joints GetWay(const Joints& joints) { return {joints[2] - joints[0], joints[3] - joints[1]}; }
    // The number of images is stored in bytes 4 and 5, the low one first: 64 and 2 give 64 + 2 *
    // 256 = 576. A file too short for them makes at() throw.
    size_t CountImages(const std::string& name) const {
        const std::string bytes = folder.Read("made/" + name);
        return uint8_t(bytes.at(4)) + 256u * uint8_t(bytes.at(5));
    }

    const TestFolder folder;
};

// Each age is followed by its scale, so age 0 is drawn at half size and age 4 at full size. One
// drawing serves both thighs, c and f, and the four angles are its four poses.
const std::string leg = R"(kind male a
ages 0 0.5 4 1
part c f
angles -60 -30 30 60
side
  joint next 0 20
  path -2 0 2 0 2 20 -2 20 fill 808080
front
  joint next 3 20
  path -2 0 2 0 2 20 -2 20 fill 808080
part e
angles 0 0 0 0
lift 4
side
  joint next 0 3
  ellipse 0 0 4 4 fill 808080
front
  joint next 0 3
  ellipse 0 0 4 4 fill 808080
)";

}  // namespace

TEST_F(BodyDrawings, LimbsTurnAboutTheirJoints) {
    ASSERT_EQ(Make(leg), "");
    const auto left = ReadJoints("c04a"), right = ReadJoints("f04a");
    // Four poses in each of four views: 0 to 3 face east, 4 to 7 west, 8 to 11 are seen from the
    // front and 12 to 15 from behind.
    ASSERT_EQ(left.size(), 16u);
    // East; the foot that arrives in front is a little lower. West is its mirror image.
    EXPECT_THAT(GetWay(left[0]), ElementsAre(-17, 10));
    // The next joint lies 20 below. Turned by 30 degrees it moves 20 * sin 30 = 10 sideways and
    // keeps 20 * cos 30 = 17.3 of its depth, rounded to 17; at 60 degrees the two change places.
    EXPECT_THAT(GetWay(left[1]), ElementsAre(-10, 17));
    EXPECT_THAT(GetWay(left[2]), ElementsAre(10, 17));
    EXPECT_THAT(GetWay(left[3]), ElementsAre(17, 11));
    EXPECT_THAT(GetWay(left[4]), ElementsAre(17, 10));
    // Seen from the front a leg looks shorter; the right one is turned round, and so is the view from behind.
    EXPECT_THAT(GetWay(left[8]), ElementsAre(3, 10));
    EXPECT_THAT(GetWay(right[8]), ElementsAre(-3, 10));
    EXPECT_THAT(GetWay(left[12]), ElementsAre(-3, 10));
    // Half the size turns 10 and 17.3 into 5 and 8.7, which is rounded to 9.
    EXPECT_THAT(GetWay(ReadJoints("c00a")[2]), ElementsAre(5, 9));
    // A foot that swings does not stand.
    EXPECT_THAT(GetWay(ReadJoints("e04a")[0]), ElementsAre(0, -1));
    // The joint is drawn 3 below. The lift of 4 raises it to -1 in the pose above, but not in this
    // one.
    EXPECT_THAT(GetWay(ReadJoints("e04a")[1]), ElementsAre(0, 3));
    for (const char* const name : {"c00a.c16", "c04a.c16", "c04a.s32", "f04a.c16"})
        EXPECT_TRUE(Has("Images/" + std::string(name))) << name;
    EXPECT_EQ(CountImages("Images/c04a.c16"), 16u);
}

TEST_F(BodyDrawings, HeadsHaveFacesAndWearHats) {
    std::string head = R"(ages 0 1
group dot
  ellipse 0 0 1 1 fill 000000
part a
shut dot
)";
    // Twelve faces are what a head needs when some of them move.
    for (int i = 0; i < 12; ++i) head += "face eye dot\n";
    head += R"(side
  joint top 0 -20
  ellipse 0 -10 10 10 fill 808080
  at eye 4 -12
front
  ellipse 0 -10 10 10 fill 808080
kind female c
part a like a
clothes a 2
side
  rect -12 -22 24 4 fill ff0000
front
  rect -12 -22 24 4 fill ff0000
)";
    ASSERT_EQ(Make(head), "");
    EXPECT_EQ(CountImages("Images/a00a.c16"), 576u);
    // The female head has no drawing of its own; it takes over the male one with all its faces.
    EXPECT_EQ(CountImages("Images/a40c.c16"), 576u);
    // Clothes do not depend on the face, so 16 images are enough for the hat.
    EXPECT_EQ(CountImages("Overlay Data/over2_a40c.c16"), 16u);
    // With room for the brim of the hat.
    EXPECT_THAT(ReadJoints("a00a")[0], ElementsAre(12, 22, 12, 22, 12, 22, 12, 22, 12, 2));
}

TEST_F(BodyDrawings, TellWhichPartsAreMissing) {
    testing::internal::CaptureStderr();
    Make(leg);
    // The leg describes only c, e and f out of the letters a to q.
    EXPECT_THAT(testing::internal::GetCapturedStderr(), EndsWith("lack the parts a b d g h i j k l m n o p q\n"));
    std::string body = "ages 4 1\n";
    for (char letter = 'q'; letter >= 'a'; --letter)
        body +=
            "part " + std::string(1, letter) + "\nside\nrect 0 0 5 5 fill 808080\nfront\nrect 0 0 5 5 fill 808080\n";
    for (const int faceCount : {0, 6, 11, 12}) {
        std::string faces;
        for (int i = 0; i < faceCount; ++i) faces += "face\n";
        // Reading the captured text ends the capture, so each round starts a new one.
        testing::internal::CaptureStderr();
        EXPECT_EQ(Make(body + faces), "");
        const std::string fault =
            folder / "source/bodies.pic:82: hint: a head needs 6 faces, or 12 when some of them move";
        EXPECT_EQ(
            testing::internal::GetCapturedStderr(),
            faceCount == 6 || faceCount == 12 ? "" : fault + "; this one has " + std::to_string(faceCount) + "\n");
    }
}

TEST_F(BodyDrawings, TellTheirMistakes) {
    const struct {
        const char* lines;
        const char* error;
    } cases[] = {
        {"part z", "bodies.pic:1: \"z\" is no part's letter"},
        {"part a like b", "bodies.pic:1: there is no such part yet"},
        {"kind old a", "bodies.pic:1: a creature is male or female"},
        {"part c\nellipse 0 0 1 1", "bodies.pic:2: \"ellipse\" before anything that it could be about"},
        {"part c\njoint next 0 1", "bodies.pic:2: side, front or back comes first"},
        {"part a\nface eye nobody", "bodies.pic:2: there is no such group"},
        {"ages 4 1\npart c\nangles 0 0 40 60\nside\njoint next 0 20",
         "bodies.pic:2: the second and third pose of thighs"},
    };
    for (const auto& [lines, error] : cases) EXPECT_THAT(Make(lines), HasSubstr(error));
}
