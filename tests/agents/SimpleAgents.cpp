/*
 * Tests agents with a single image: how scripts make them, how poses, animation and facing choose
 * the picture, and how size, tint and pixels of their own are kept. Widths tell which image is
 * shown. The agents start at image 1 of the gallery, so pose p is 11 + p pixels wide.
 */
#include "agents/kinds/SimpleAgent.h"

#include <gmock/gmock.h>

#include <fstream>
#include <regex>
#include <sstream>

#include "display/entity/EntityImage.h"
#include "display/images/TintManager.h"
#include "tests/agents/KindTest.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class SimpleAgents : public KindTest {
  protected:
    const AgentHandle made = GetAgentManager().CreateSimpleAgent({2, 3, 5}, look);
    SimpleAgent& door = made.AsAgent<SimpleAgent>();
};

}  // namespace

TEST_F(SimpleAgents, AreMadeByScripts) {
    Install(ScriptEvent::Constructor, "testnote 7", {2, 3, 6});
    EXPECT_EQ(Run("new: simp 2 3 6 \"door\" 5 1 300 outs \"made\""), "made");
    EXPECT_EQ(TakeNotes(), std::vector{7});
    std::vector<AgentHandle> found;
    GetAgentManager().FindByClassifier({2, 3, 6}, found);
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found[0].Get()->GetWidth(), 11);
    EXPECT_EQ(found[0].Get()->GetPlane(0), 300);
    // There is no such gallery: the script ends with an error that names the file, and no
    // half-made agent stays behind.
    EXPECT_THAT(Run("new: simp 2 3 7 \"gate\" 5 1 300 outs \"made\""),
                AllOf(HasSubstr("garbaged"), HasSubstr("gate.s16")));
    EXPECT_EQ(GetAgentManager().CountByClassifier({2, 3, 7}), 0);
}

TEST_F(SimpleAgents, DoNotMakeOneAnotherForEver) {
    const std::string twice = "new: simp 2 3 6 \"door\" 5 1 300 new: simp 2 3 6 \"door\" 5 1 300";
    Install(ScriptEvent::Constructor, "testnote 7", {2, 3, 7});
    // The quotes are escaped because the source becomes a text within a script, which zelk then
    // runs.
    const std::string inText = "sets va00 \"" + std::regex_replace(twice, std::regex("\""), "\\\"") +
                               "\" sets va00 zelk 0 0 0 0 va00 0 1 va01";
    // Each agent made would make two more. The three forms reach the nesting by different ways:
    // without interruption, as an ordinary script, and through a source run from a text.
    for (const std::string& source : {"inst " + twice, twice, "inst " + inText}) {
        Install(ScriptEvent::Constructor, source + " adds ov00 \"no text\"", {2, 3, 6});
        testing::internal::CaptureStderr();
        // The script around them does all that it has to do.
        EXPECT_EQ(Run(twice + " reps 100 setv va00 1 repe new: simp 2 3 7 \"door\" 5 1 300 outs \"on\""), "on");
        const std::string reports = testing::internal::GetCapturedStderr();
        EXPECT_THAT(reports, HasSubstr("Too many scripts run inside one another"));
        // First and last find agree only if there is no second report, however many scripts were
        // cut off.
        EXPECT_EQ(reports.find("Error in"), reports.rfind("Error in"));
        EXPECT_THAT(TakeNotes(), ElementsAre(7));
        // None of them goes on later.
        std::vector<AgentHandle> made;
        GetAgentManager().FindByClassifier({2, 3, 6}, made);
        EXPECT_GT(made.size(), 50u);
        for (const AgentHandle& agent : made) {
            // Some of the agents may be gone already, and their handles then give null.
            if (const Agent* const living = agent.Get()) {
                EXPECT_FALSE(living->IsRunningScript());
            }
            GetAgentManager().KillAgent(agent);
        }
    }
}

TEST_F(SimpleAgents, KeepTheSizeAndThePlaceOfTheirImage) {
    door.MoveTo({20.6f, 30.2f});
    EXPECT_EQ(door.image->position, (Point{21, 30}));
    EXPECT_TRUE(door.ShowPose(3, 0));
    EXPECT_EQ(door.GetWidth(), 14);
    // The agent has five images, poses 0 to 4. A refused pose leaves the old one in place.
    EXPECT_FALSE(door.ShowPose(5, 0));
    EXPECT_EQ(door.GetPose(0), 3);
    const uint8_t poses[] = {0, 2};
    EXPECT_TRUE(door.SetAnimation(poses, 0));
    // The first update shows the first pose of the animation instead of stepping past it.
    Update(door);
    EXPECT_EQ(door.GetWidth(), 11);
    Update(door);
    EXPECT_EQ(door.GetWidth(), 13);
    EXPECT_TRUE(door.IsAnimationOver(0));
}

TEST_F(SimpleAgents, StayInTheirMetaRoomBesideTheSeam) {
    MakeWrappingRoom();
    int32_t nextDoor = -1;
    ASSERT_TRUE(theWorld->GetMap().AddMetaRoom(1000, 0, 1000, 500, "", nextDoor));
    EXPECT_TRUE(door.ShowPose(4, 0));
    door.MoveTo({-7, 100});
    EXPECT_TRUE(door.ShowPose(0, 0));
    // At -7 the image of 15 has its middle at 0.5, but one of 11 has it at -1.5, so the agent
    // moves on by 1000. Wide again, its middle would be at 1000.5, in the metaroom next door, and
    // it goes back to -7.
    EXPECT_EQ(door.position.x, 993) << "the middle of the narrower image was left of the seam";
    EXPECT_TRUE(door.ShowPose(4, 0));
    EXPECT_EQ(door.position.x, -7) << "that of the wider one right of it";
}

TEST_F(SimpleAgents, GoOnWithTheirAnimationWhenTheyTurn) {
    door.SetAttributes(Agent::Rotatable);
    door.unplaced = false;
    door.motion.spritesPerRotation = 2;
    door.motion.rotationCount = 4;
    constexpr float quarter = 1.5707964f;
    const auto showAfterTurn = [this](float angle) {
        door.motion.facing.Set(angle);
        Update(door);
        return door.GetPose(0);
    };
    const uint8_t wings[] = {0, 1, EntityImage::LoopMarker};
    EXPECT_TRUE(door.SetAnimation(wings, 0));
    EXPECT_EQ(showAfterTurn(0), 0);
    EXPECT_EQ(showAfterTurn(0), 1);
    // Each facing has two poses, so the second one starts at pose 2, and the animation's numbers
    // count from there.
    EXPECT_EQ(showAfterTurn(quarter), 2);
    // So slow a rate keeps the next frame from coming due, so a change of pose can only come from
    // the turn.
    door.image->SetAnimationRate(100);
    EXPECT_EQ(showAfterTurn(0), 0) << "at once, not with the next frame";
    EXPECT_EQ(showAfterTurn(quarter), 2);
    // The last facing would need poses 6 and 7.
    EXPECT_EQ(showAfterTurn(3 * quarter), 0) << "there are only five";
    EXPECT_TRUE(door.ShowPose(3, 0));
    EXPECT_EQ(showAfterTurn(quarter), 2) << "without an animation the first one of the facing";
    // It turns no more.
    EXPECT_TRUE(door.SetAnimation(wings, 0));
    door.image->SetAnimationRate(1);
    door.SetAttributes(0);
    EXPECT_EQ(showAfterTurn(quarter), 0);
}

TEST_F(SimpleAgents, StepThroughTheirClicks) {
    const auto click = [this] { return door.GetClickMessage({}); };
    door.clickAction = 3;
    EXPECT_EQ(click(), 3);
    door.clickIndex = 0;
    door.clickMessages = {-1, 5, 1};
    // Entries of -1 are skipped, also when the list starts over: 5, 1, then 5 again.
    EXPECT_EQ(click(), 5);
    EXPECT_EQ(click(), 1);
    EXPECT_EQ(click(), 5);
    door.clickMessages = {-1, -1, -1};
    // With nothing but -1 the search has to end after one round.
    EXPECT_EQ(click(), -1);
}

TEST_F(SimpleAgents, KeepTheirLooksWithPixelsOfTheirOwn) {
    TintManager red;
    red.BuildTintTable(200, 128, 128, 128, 128);
    door.ShowPose(2, 0);
    door.SetMirrored(true);
    door.Tint(&red, 0, false);
    EXPECT_TRUE(door.image->galleryByName);
    EXPECT_TRUE(door.CloneImage(false));
    EXPECT_FALSE(door.image->galleryByName);
    TintAmounts amounts;
    door.GetTint(amounts, 0);
    EXPECT_EQ(amounts.red, 200);
    EXPECT_EQ(door.GetPose(0), 2);
    EXPECT_EQ(door.GetPartSize(0).x, 13);

    door.ScaleOwnImage(-1, 2.5f);
    // The factor 2.5 works as 2, so 13 x 4 pixels become 26 x 8.
    EXPECT_EQ(door.GetWidth(), 26);
    EXPECT_EQ(door.GetHeight(), 8);
    door.ScaleOwnImage(-1, 0.3f);
    EXPECT_EQ(door.GetWidth(), 3);

    const AgentHandle copy = Copy(door);
    ASSERT_TRUE(copy.IsSimpleAgent());
    EXPECT_EQ(copy.Get()->GetStoredPlane(), 100);
    EXPECT_EQ(copy.Get()->GetPose(0), 2);
    // The scaled pixels travel with the copy; the gallery has no image 3 wide.
    EXPECT_EQ(copy.Get()->GetMainImage()->imageSize.width, 3);

    door.Unclone(0);
    // Back to the shared gallery, with pose and base as they were before.
    EXPECT_TRUE(door.image->galleryByName);
    EXPECT_EQ(door.GetPose(0), 2);
    EXPECT_EQ(door.GetAbsoluteBase(0), 1);
    door.Tint(&red, 0, true);
    EXPECT_EQ(door.image->imageSize.width, 11);
}

// Poses count from the base, and the picture has the colours that the user sees.
TEST_F(SimpleAgents, SaveThePoseThatTheyShow) {
    const auto save = [this] {
        EXPECT_TRUE(door.SaveImageAsBitmap(1, "saved.bmp", 0));
        std::ostringstream bytes;
        bytes << std::ifstream("saved.bmp", std::ios::binary).rdbuf();
        return bytes.str();
    };
    const std::string first = save();
    door.SetBase(1, 0);
    const std::string next = save();
    // Byte 18 of a bitmap file is the lowest one of its width. The same pose from a base one
    // higher shows the next image, one pixel wider.
    EXPECT_EQ(next.at(18), first.at(18) + 1);
    TintManager bright;
    bright.BuildTintTable(255, 255, 255, 128, 128);
    door.Tint(&bright, 0, false);
    EXPECT_NE(save(), next);
}
