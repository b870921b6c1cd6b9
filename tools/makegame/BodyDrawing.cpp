/*
 * Parses the text of a creature drawing into a list of parts. The base class reads the lines, and
 * ReadHeading keeps a current kind, a current part (the last in the list) and a current view,
 * which the headings fill in. Order therefore matters: kind and ages come before their parts,
 * faces before the places that name them, and a view before its joints. A joint without a view, or
 * a place that no face has, ends in Fail.
 */
#include "tools/makegame/BodyDrawing.h"

#include <algorithm>
#include <sstream>

#include "tools/makegame/DrawingReader.h"
#include "tools/makegame/PosedPart.h"
#include "tools/makegame/Sources.h"

namespace {

using Part = BodyDrawing::Part;

class BodyReader : DrawingReader {
  public:
    using DrawingReader::DrawingReader;

    BodyDrawing Read() {
        ReadLines();
        return std::move(drawing);
    }

  private:
    bool ReadHeading(const std::string& word) override {
        if (word == "kind") {
            const std::string sex = Take();
            if (sex != "male" && sex != "female") Fail("a creature is male or female");
            kind.isFemale = sex == "female";
            const std::string variant = Take();
            if (variant.size() != 1) Fail("a variant is one letter");
            kind.variant = variant[0];
        } else if (word == "ages") {
            // A new list replaces the old one for the parts that follow, while a new "kind" line
            // leaves the ages as they were. "ages 0 0.6 4 1" stores scale 0.6 for age 0 and 1 for
            // age 4.
            kind.ages.clear();
            while (HasMore()) {
                const int age = TakeWholeNumber(0, 6);
                kind.ages[age] = TakeNumber();
            }
        } else if (word == "part") {
            std::string letters;
            while (HasMore() && !IsNext("like")) letters += TakeLetter();
            if (letters.empty() || letters.size() > 2) Fail("a part has one letter, or two");
            BeginPart(HasMore() ? *FindPart(TakeLetter()) : Part()).letters = letters;
        } else if (word == "clothes") {
            // A copy, since BeginPart can move the parts in memory. Clothes take letters, angles
            // and sit from the wearer, so that they bend with it and can be matched to it later;
            // lift, turns and widths are not taken over.
            const Part wearer = *FindPart(TakeLetter());
            Part& clothes = BeginPart(Part());
            clothes.letters = wearer.letters;
            clothes.angles = wearer.angles;
            clothes.sit = wearer.sit;
            clothes.clothes = TakeWholeNumber(0, 255);
        } else if (word == "angles") {
            for (double& angle : GetPart().angles) angle = TakeNumber();
        } else if (word == "turns" || word == "widths") {
            std::vector<double>& numbers = word == "turns" ? GetPart().turns : GetPart().widths;
            // Lets a part begun with "like" replace the numbers that it copied, instead of adding
            // to them.
            numbers.clear();
            while (HasMore()) numbers.push_back(TakeNumber());
        } else if (word == "sit") {
            GetPart().sit = TakeNumber();
        } else if (word == "lift") {
            GetPart().lift = TakeNumber();
        } else if (word == "shut") {
            GetPart().shut = TakeGroup();
        } else if (word == "face") {
            // Faces do add up: a part begun with "like" keeps the copied ones, and the new face
            // goes behind them.
            auto& face = GetPart().faces.emplace_back();
            while (HasMore()) {
                const std::string place = Take();
                face[place] = TakeGroup();
            }
        } else if (word == "side" || word == "front" || word == "back") {
            view = &GetPart().views[word == "side"    ? BodyDrawing::Side
                                    : word == "front" ? BodyDrawing::Front
                                                      : BodyDrawing::Back];
            view->isDrawn = true;
            shapes = &view->shapes;
        } else if (word == "joint") {
            const std::string name = Take();
            CheckJoint(name);
            GetView().joints[name] = TakeVertex();
        } else if (word == "at") {
            const std::string name = Take();
            // One face with the name is enough; the others may lack it.
            const auto hasName = [&name](const auto& face) { return face.contains(name); };
            if (std::ranges::none_of(GetPart().faces, hasName)) Fail("no face above has \"" + name + "\"");
            const Vertex at = TakeVertex();
            GetView().places.push_back({name, at, HasMore() ? TakeNumber() : 1});
        } else {
            return false;
        }
        return true;
    }

    // Takes the part by value, because a "like" part is copied out of the same vector that grows
    // here. Sex, variant and ages come from the current kind, so a copy of a male part under "kind
    // female a" is female. The pointers into the former part are cleared, since growing the vector
    // can leave them dangling.
    Part& BeginPart(Part part) {
        part.line = GetLine();
        part.isFemale = kind.isFemale;
        part.variant = kind.variant;
        part.ages = kind.ages;
        view = nullptr;
        shapes = nullptr;
        return drawing.parts.emplace_back(std::move(part));
    }
    Part& GetPart() {
        if (drawing.parts.empty()) Fail("there is no part yet");
        return drawing.parts.back();
    }
    BodyDrawing::Seen& GetView() {
        if (!view) Fail("side, front or back comes first");
        return *view;
    }
    // The engine would put what hangs there in the middle of the part.
    void CheckJoint(const std::string& name) {
        // Of a part with two letters, the first decides which joints exist. Joints without a name
        // are left out of the message.
        std::string known;
        for (const std::string joint : PosedPart::GetJointNames(GetPart().letters[0])) {
            if (joint == name) return;
            if (!joint.empty()) known += (known.empty() ? "" : ", ") + joint;
        }
        Fail("this part has no joint \"" + name + "\", but " + known);
    }
    char TakeLetter() {
        const std::string word = Take();
        if (word.size() != 1 || word[0] < 'a' || word[0] > 'q') Fail("\"" + word + "\" is no part's letter");
        return word[0];
    }
    // Gives the earliest body part with this letter, and no clothes. Callers use the pointer
    // unchecked, which relies on Fail not returning, and it holds only until the next BeginPart.
    const Part* FindPart(char letter) const {
        const auto found = std::ranges::find_if(drawing.parts, [letter](const Part& part) {
            return part.clothes < 0 && part.letters.find(letter) != std::string::npos;
        });
        if (found == drawing.parts.end()) Fail("there is no such part yet");
        return &*found;
    }

    BodyDrawing drawing;
    Part kind;  // sex, variant and ages of the parts that follow
    // Points into the last part of the drawing; null from the start of a part until its first
    // view.
    BodyDrawing::Seen* view = nullptr;
};

}  // namespace

BodyDrawing ReadBodyDrawing(const std::filesystem::path& file) {
    return BodyReader(file).Read();
}

// Looks at the first word of each line until one is "kind" and parses nothing else, so a drawing
// with errors further on still counts as a body.
bool IsBodyDrawing(const std::filesystem::path& file) {
    std::istringstream lines(ReadSource(file));
    for (std::string line, word; std::getline(lines, line);)
        if (std::istringstream(line) >> word && word == "kind") return true;
    return false;
}
