/*
 * Makes a sprite file out of each font source whose result is needed. FontReader goes through the
 * lines once: headings set the height and colour or name the letters to come, and rows of ink are
 * dealt out to the letters named last. What is drawn is kept by name in letters, where accents
 * find their parts, and by character code in pieces, from which the pictures are painted at the
 * end. Marks and letters must therefore stand above the accent lines that use them.
 */
#include <algorithm>
#include <charconv>
#include <map>
#include <set>
#include <sstream>

#include "common/Characters.h"
#include "tools/makegame/Canvas.h"
#include "tools/makegame/Gallery.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

namespace fs = std::filesystem;

// Letters drawn with "x" for ink and "." for paper, several side by side:
//
//     height 12
//     colour 4a3426
//     letters 2 A B                    the row of their first line; then their lines
//       .xx.  xxx.
//       x..x  x..x
//     accent 0 acute C1 A              a mark that is drawn like a letter, put above others in that row
//
// A letter is named by itself or by its number in two hexadecimal digits; longer names are for marks. "missing" stands
// for all that nobody drew. "# " begins a line of comment.
namespace {

// The row of the canvas where the drawing starts, and its lines. ReadRow keeps all lines equally
// long, so the first one tells the width.
struct Letter {
    int top = 0;
    std::vector<std::string> rows;
    int GetWidth() const { return int(rows.empty() ? 0 : rows[0].size()); }
};

class FontReader {
  public:
    explicit FontReader(const fs::path& file) : file(file), input(ReadText(file)) {}

    std::vector<Picture> Read() {
        for (std::string text; std::getline(input, text);) {
            ++line;
            // Only a "#" that stands alone or before a space begins a comment; any other line with
            // "#" in front is read as a heading.
            if (text.starts_with('#') && (text.size() == 1 || IsSpace(text[1]))) continue;
            std::istringstream words(text);
            if (IsRow(text))
                ReadRow(words);
            else if (std::string word; words >> word)
                ReadHeading(word, words);
            words.clear();
            // Finds what the line's handler left over: "height 12 14" leaves 14, and a third
            // drawing in a row below "letters 2 A B" is left as well.
            if (std::string surplus; words >> surplus) Fail("\"" + surplus + "\" is too much");
        }
        // The height is tested because TakeNumber lets 0 pass, and "missing" because the loop
        // below relies on it for every code without a drawing.
        if (height <= 0 || !letters.contains("missing")) Fail("a font needs a height and a letter \"missing\"");
        std::vector<Picture> pictures;
        // There is one picture for each code without gaps, 224 in all, so the picture of a
        // character stands at its code minus 32: "A", code 65, is number 33.
        for (int code = FirstCode; code <= LastCode; ++code) {
            const auto found = pieces.find(code);
            pictures.push_back(Paint(found == pieces.end() ? Pieces{letters["missing"]} : found->second));
        }
        return pictures;
    }

  private:
    static constexpr int FirstCode = 32;
    static constexpr int LastCode = 255;
    using Pieces = std::vector<Letter>;  // a letter, perhaps with a mark

    // Headings may stand behind tabs.
    static bool IsRow(const std::string& text) {
        // A line with a space in front is always a row. Behind a tab the first other character
        // decides: "x" or "." makes it a row, anything else a heading.
        const size_t start = text.find_first_not_of(" \t");
        return text.starts_with(' ') ||
               (text.starts_with('\t') && start != text.npos && text.find_first_of("x.") == start);
    }

    void ReadHeading(const std::string& heading, std::istringstream& words) {
        // Any heading ends the letters before it. Rows that follow a heading other than letters
        // find nobody to take them and are reported as surplus.
        current.clear();
        if ((heading == "height" || heading == "colour") && !settings.insert(heading).second)
            Hint("a font has one " + heading + " only: this one counts");
        if (heading == "height") {
            height = TakeNumber(words);
        } else if (heading == "colour") {
            int number = 0;
            if (!(words >> std::hex >> number)) Fail("a colour is written as RRGGBB");
            // 4a3426 is split into 74, 52 and 38; the opacity keeps its default of 255.
            colour = {number >> 16 & 255, number >> 8 & 255, number & 255};
        } else if (heading == "letters") {
            const int top = TakeNumber(words);
            for (std::string name; words >> name;) {
                // Must come before the letter is entered, or each name would find itself.
                CheckIsNew(name);
                current.push_back(name);
                // Starts with no rows, so a letter that is drawn again doesn't grow below its old
                // drawing.
                letters[name] = {top, {}};
            }
        } else if (heading == "accent") {
            const int top = TakeNumber(words);
            std::string mark, code, letter;
            words >> mark;
            if (!letters.contains(mark)) Fail("there is no mark \"" + mark + "\"");
            while (words >> code) {
                words >> letter;
                if (!letters.contains(letter)) Fail("there is no letter \"" + letter + "\"");
                if (GetCode(code) == 0) {
                    Hint("\"" + code + "\" is no letter");
                    continue;
                }
                CheckIsNew(code);
                // A copy, since the same mark may sit at another height in another accent line.
                // "accent 0 acute C1 A" stores under code 193 the letter A as it is now, and the
                // acute moved to row 0; later changes to either don't reach it.
                Letter above = letters[mark];
                above.top = top;
                pieces[GetCode(code)] = {letters[letter], above};
            }
        } else {
            Fail("\"" + heading + "\" says nothing about a font");
        }
    }

    void CheckIsNew(const std::string& name) const {
        // Looking in pieces as well finds the same character under its other name: "41" meets the
        // drawing of "A". Marks have code 0, which is never stored there, so they are found by
        // name only.
        if (letters.contains(name) || pieces.contains(GetCode(name)))
            Hint("the letter \"" + name + "\" is there already: this one takes its place");
    }

    void ReadRow(std::istringstream& words) {
        for (const std::string& name : current) {
            Letter& letter = letters[name];
            std::string row;
            words >> row;
            // The row is empty when the line has fewer drawings than there are letters. The first
            // row of a letter fixes its width for all that follow.
            if (row.empty() || (!letter.rows.empty() && int(row.size()) != letter.GetWidth()))
                Fail("the lines of \"" + name + "\" differ in length");
            if (row.find_first_not_of("x.") != std::string::npos)
                Fail("\"" + row + "\" must be drawn with x for ink and . for paper");
            letter.rows.push_back(row);
            // Stored again after every row, so that the piece always has all rows read so far.
            // Marks have no code and stay in letters only.
            if (const int code = GetCode(name)) pieces[code] = {letter};
        }
    }

    int TakeNumber(std::istringstream& words) const {
        int number = 0;
        if (!(words >> number) || number < 0 || number > 255) Fail("a number from 0 to 255 is missing");
        return number;
    }

    // 0 for a mark.
    static int GetCode(const std::string& name) {
        // The cast keeps characters above 127 from becoming negative codes.
        if (name.size() == 1) return uint8_t(name[0]);
        int code = 0;
        // When no number can be read, code stays 0, so that two characters such as "xy" name a
        // mark.
        if (name.size() == 2) std::from_chars(name.data(), name.data() + 2, code, 16);
        return code;
    }

    // A column of paper on the right keeps letters apart.
    Picture Paint(const Pieces& pieces) const {
        int width = 0;
        for (const Letter& piece : pieces) width = std::max(width, piece.GetWidth());
        Canvas canvas(width + 1, height);
        for (const Letter& piece : pieces)
            for (int row = 0; row < int(piece.rows.size()); ++row)
                for (int column = 0; column < piece.GetWidth(); ++column) {
                    if (piece.rows[row][column] != 'x') continue;
                    // The division drops the remainder, so narrower pieces are centred on whole
                    // columns and each square fills exactly one pixel: a mark 2 wide over a letter
                    // 5 wide starts at column 1.
                    const double x = (width - piece.GetWidth()) / 2 + column;
                    const double y = piece.top + row;
                    canvas.AddPolygon({{{x, y}, {x + 1, y}, {x + 1, y + 1}, {x, y + 1}}});
                }
        // Painted once for all squares, which makes letter and mark a single shape.
        canvas.Paint(colour);
        return {canvas.GetPixels(), width + 1, height};
    }

    void Hint(const std::string& text) const { PrintHint(file, line, text); }
    [[noreturn]] void Fail(const std::string& text) const { throw SourceError(file, line, text); }

    fs::path file;
    std::istringstream input;
    int line = 0;
    std::set<std::string> settings;
    int height = 0;
    Colour colour;
    std::map<std::string, Letter> letters;
    std::vector<std::string> current;  // that the lines are about
    std::map<int, Pieces> pieces;
};

}  // namespace

void MakeFonts(const fs::path& folder, MadeFolder& made) {
    for (const fs::path& file : ListSources(folder, ".font")) {
        const std::string name = "Images/" + file.stem().string() + ".s16";
        if (!made.Needs(name, {file})) continue;
        // A new reader for each file, so that no letters or settings pass from one font to the
        // next.
        const std::vector<Picture> pictures = FontReader(file).Read();
        if (!WriteGallery(made.GetPathForWriting(name).string(), pictures))
            throw SourceError(file, "cannot be written as " + name);
    }
}
