/*
 * Turns drawings of creature parts into the galleries and joint tables of the made folder. A
 * BodyMaker reads one drawing and takes its body parts by letter and age: it asks the folder
 * whether an output is out of date, paints the sixteen poses, and only then cuts them. Painting
 * has to finish first, because body, clothes and joints share one rectangle that grows with what
 * is painted. MakeBodies runs this for a whole folder and notes the letters that no drawing has
 * supplied yet.
 */
#include <algorithm>
#include <array>

#include "common/Format.h"
#include "tools/makegame/BodyDrawing.h"
#include "tools/makegame/Gallery.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/PosedPart.h"
#include "tools/makegame/Sources.h"

namespace fs = std::filesystem;

namespace {

using Part = BodyDrawing::Part;

constexpr int side = PosedPart::CanvasSide;
constexpr int poseCount = 16;
constexpr int plainFaceCount = 6;
// A place in the gallery, whereas allFaceCount counts the faces of a drawing; that both are 12
// does not make them one value. The first six faces keep their own number as place, and the
// seventh goes to place 12.
constexpr int firstMovingFace = 12;
constexpr int allFaceCount = 12;
constexpr int firstAgeInFullColour = 4;

// Two sets for each face, open before shut; turns and widths are then ignored. Otherwise these two
// are paired by position: three turns and one width give three sets, of which the last two keep
// the default width. A part with none of them still gets one set.
std::vector<PictureSet> ListSets(const Part& part) {
    std::vector<PictureSet> sets;
    for (const auto& face : part.faces)
        for (const bool isShut : {false, true}) sets.push_back({.face = &face, .isShut = isShut});
    if (!sets.empty()) return sets;
    sets.resize(std::max({part.turns.size(), part.widths.size(), size_t(1)}));
    for (size_t i = 0; i < part.turns.size(); ++i) sets[i].turn = part.turns[i];
    for (size_t i = 0; i < part.widths.size(); ++i) sets[i].width = part.widths[i];
    return sets;
}

// What all pictures of a part have in common.
struct Area {
    // Right and bottom lie one past the last pixel. The start values are reversed, so the first
    // point sets all four: after (10, 20) alone the area runs from 10 to 11 and from 20 to 21.
    void Include(int x, int y) {
        left = std::min(left, x);
        top = std::min(top, y);
        right = std::max(right, x + 1);
        bottom = std::max(bottom, y + 1);
    }
    int left = side;
    int top = side;
    int right = 0;
    int bottom = 0;
};

Picture Cut(const std::vector<uint32_t>& pixels, const Area& area) {
    Picture picture{{}, area.right - area.left, area.bottom - area.top};
    for (int y = area.top; y < area.bottom; ++y) {
        const auto row = pixels.begin() + ptrdiff_t(y) * side;
        picture.pixels.insert(picture.pixels.end(), row + area.left, row + area.right);
    }
    return picture;
}

// The sixteen poses of a set stay together, so a picture's number is set * 16 + pose. MakePart
// relies on this order when it makes a gap between the faces.
std::vector<std::vector<uint32_t>> PaintPoses(const Part& part, char letter, double scale) {
    std::vector<std::vector<uint32_t>> pictures;
    for (const PictureSet& set : ListSets(part))
        for (int pose = 0; pose < poseCount; ++pose)
            pictures.push_back(PosedPart(part, letter, scale, pose).Paint(set).GetPixels());
    return pictures;
}

// A creature walks by standing on its lower foot: the one that arrives in front has to be it.
void LowerFrontFoot(std::array<std::vector<Vertex>, poseCount>& joints, const fs::path& file, int line) {
    for (const size_t east : {0, 4}) {
        const auto getFoot = [&](size_t pose) -> Vertex& { return joints[east + pose][1]; };
        if (getFoot(1).y != getFoot(2).y)
            throw SourceError(file, line, "the second and third pose of thighs must end equally low");
        // y grows downwards. A whole pixel is added because WriteJoints drops the fraction: with
        // the first foot at 40.7 and the fourth at 40.2, the fourth moves to 41.7 and is written
        // one lower than the first.
        getFoot(3).y = std::max(getFoot(3).y, getFoot(0).y + 1);
    }
}

// One line for each pose, counted from the corner of the area: a joint at 30.6 41.2 in an area
// that begins at 20 10 becomes "10 31".
std::string WriteJoints(const std::array<std::vector<Vertex>, poseCount>& joints, const Area& area) {
    std::string text;
    for (const std::vector<Vertex>& line : joints) {
        const char* separator = "";
        for (const Vertex& joint : line) {
            text +=
                separator + std::to_string(int(joint.x) - area.left) + " " + std::to_string(int(joint.y) - area.top);
            separator = " ";
        }
        text += "\n";
    }
    return text;
}

class BodyMaker {
  public:
    BodyMaker(const fs::path& file, MadeFolder& made) : file(file), made(made), drawing(ReadBodyDrawing(file)) {}

    const std::vector<Part>& GetParts() const { return drawing.parts; }
    void Make() {
        for (const Part& part : drawing.parts) {
            // MakePart paints clothes together with the part that wears them, so they get no round
            // of their own.
            if (part.clothes >= 0) continue;
            for (const char letter : part.letters)
                for (const auto& [age, scale] : part.ages) MakePart(part, letter, age, scale);
            // The engine makes do with a head that lacks some.
            if (const size_t count = part.faces.size();
                part.letters == "a" && count != plainFaceCount && count < allFaceCount)
                PrintHint(file, part.line,
                          FormatText("a head needs %d faces, or %d when some of them move; this one has %d",
                                     plainFaceCount, allFaceCount, count));
        }
    }

  private:
    void MakePart(const Part& part, char letter, int age, double scale) {
        // A male part b of age 4 and variant a is "b04a", a female one "b44a".
        const std::string name = {letter, part.isFemale ? '4' : '0', char('0' + age), part.variant};
        const std::string images = "Images/" + name;
        const std::string joints = "Body Data/" + name + ".att";
        std::map<int, std::vector<const Part*>> wardrobe;
        for (const Part& clothes : drawing.parts)
            if (clothes.clothes >= 0 && clothes.letters == part.letters) wardrobe[clothes.clothes].push_back(&clothes);

        // With |= the folder is asked about each output, even after one has turned out old; ||
        // would stop there. One old file makes all of them again, since they share an area.
        bool isNeeded = made.Needs(images + ".c16", {file}, part.line);
        isNeeded |= made.Needs(joints, {file}, part.line);
        if (age >= firstAgeInFullColour) isNeeded |= made.Needs(images + ".s32", {file}, part.line);
        for (const auto& [number, clothes] : wardrobe)
            isNeeded |= made.Needs(NameClothes(number, name), {file}, part.line);
        if (!isNeeded) return;

        Area area;
        const auto paint = [&](const Part& painted) {
            auto pictures = PaintPoses(painted, letter, scale);
            // Pixels less than half opaque do not widen the area, so a faint rim beyond it is cut
            // off.
            for (const auto& picture : pictures)
                for (int i = 0; i < side * side; ++i)
                    if (picture[size_t(i)] >> 24 >= 128) area.Include(i % side, i / side);
            return pictures;
        };
        const auto body = paint(part);
        // Pieces with the same number follow each other in one gallery: two pieces of one set each
        // give 32 pictures, the first piece in 0 to 15.
        std::map<int, std::vector<std::vector<uint32_t>>> clothed;
        for (const auto& [number, clothes] : wardrobe)
            for (const Part* const piece : clothes)
                for (auto& picture : paint(*piece)) clothed[number].push_back(std::move(picture));

        // Joints widen the area too, even where nothing is painted, so their written coordinates
        // cannot be negative. This has to come before the joint file and the cutting, which both
        // count from the final corner.
        std::array<std::vector<Vertex>, poseCount> places;
        for (int pose = 0; pose < poseCount; ++pose) {
            places[size_t(pose)] = PosedPart(part, letter, scale, pose).GetJoints();
            for (const Vertex& place : places[size_t(pose)]) {
                if (std::min(place.x, place.y) < 0 || std::max(place.x, place.y) >= side)
                    throw SourceError(file, part.line, "a joint of this part is too far outside");
                area.Include(int(place.x), int(place.y));
            }
        }
        if (letter == 'c' || letter == 'f') LowerFrontFoot(places, file, part.line);
        made.Write(joints, WriteJoints(places, area));

        // With more than six faces, 192 pictures of a single zero pixel go in behind the first 192
        // (6 faces, open and shut, 16 poses), so the seventh face begins at picture 384.
        std::vector<Picture> pictures = CutAll(body, area);
        // Faces that move stand apart from the others.
        if (part.faces.size() > plainFaceCount)
            pictures.insert(pictures.begin() + 2 * plainFaceCount * poseCount,
                            2 * (firstMovingFace - plainFaceCount) * poseCount, Picture{{0}, 1, 1});
        Write(images + ".c16", pictures);
        if (age >= firstAgeInFullColour) Write(images + ".s32", pictures);
        for (const auto& [number, poses] : clothed) Write(NameClothes(number, name), CutAll(poses, area));
    }

    // Number 0 is left out of the name: "over_b04a.c16", but "over2_b04a.c16".
    static std::string NameClothes(int number, const std::string& part) {
        return "Overlay Data/over" + (number > 0 ? std::to_string(number) : "") + "_" + part + ".c16";
    }

    static std::vector<Picture> CutAll(const std::vector<std::vector<uint32_t>>& poses, const Area& area) {
        std::vector<Picture> pictures;
        for (const auto& pose : poses) pictures.push_back(Cut(pose, area));
        return pictures;
    }

    void Write(const std::string& name, const std::vector<Picture>& pictures) {
        if (!WriteGallery(made.GetPathForWriting(name).string(), pictures))
            throw SourceError(file, "cannot be written as " + name);
    }

    // Only a reference: the path given to the constructor has to outlive the maker, as it does in
    // both functions below.
    const fs::path& file;
    MadeFolder& made;
    BodyDrawing drawing;
};

}  // namespace

void MakeBody(const fs::path& drawing, MadeFolder& made) {
    BodyMaker(drawing, made).Make();
}

// Letters are struck off across all files, so a body may be spread over several drawings. Clothes
// do not count as a part.
void MakeBodies(const fs::path& bodies, MadeFolder& made) {
    const std::string allLetters = "abcdefghijklmnopq";
    std::string missing = allLetters;
    for (const fs::path& file : ListSources(bodies, ".pic")) {
        BodyMaker body(file, made);
        body.Make();
        for (const Part& part : body.GetParts())
            if (part.clothes < 0)
                std::erase_if(missing, [&](char letter) { return part.letters.find(letter) != std::string::npos; });
    }
    // One part of a kind does for all bodies, and an author may still be drawing.
    if (missing.empty() || missing == allLetters) return;
    std::string text = "creatures cannot be born yet, their bodies lack the parts";
    for (const char letter : missing) text += {' ', letter};
    PrintHint(bodies, 0, text);
}
