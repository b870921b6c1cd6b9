/*
 * Draws a line of UTF-8 text with SDL's debug font, stretched to twice its height, and supplies
 * accented letters and signs of its own. DrawLetters collects the ASCII characters into one string
 * and has a Pen draw each other character at its column. The Pen tries, in this order, a base
 * letter with a mark, a drawing from the table, and a similar ASCII sign; what is left goes to SDL
 * as it is. Text and dots both take the renderer's current draw colour, and drawing leaves the
 * render scale at the given one.
 */
#include "platform/DialogLetters.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <array>
#include <string_view>

#include "platform/DialogLayout.h"

namespace platform {

namespace {

constexpr int cell = 8;        // SDL's letters are as wide as high
constexpr int markHeight = 4;  // in pixels of the drawn letters, which are twice as high

using Rows = std::array<std::string_view, cell>;

// Drawn above a letter, or below it.
struct Mark {
    // An x is a dot and anything else is blank. Rows may be short or missing, as blanks at the end
    // need not be written.
    std::array<std::string_view, markHeight> rows;
    bool isBelow = false;
};
constexpr Mark grave = {{"xx", ".xx", "..xx"}};
constexpr Mark acute = {{"....xx", "...xx", "..xx"}};
constexpr Mark circumflex = {{"..xx", ".xxxx", "xx..xx"}};
constexpr Mark tilde = {{".xxx..x", "x..xxx"}};
constexpr Mark diaeresis = {{"xx..xx", "xx..xx"}};
constexpr Mark ring = {{"..xx", ".x..x", "..xx"}};
constexpr Mark caron = {{"xx..xx", ".xxxx", "..xx"}};
constexpr Mark cedilla = {{"", "", "...xx", "..xx"}, true};

// The letter at one place of letters has its base at the same place of bases, so both need the
// same length and order: È stands second, as does its E.
struct MarkedLetters {
    std::u32string_view letters;
    std::string_view bases;
    const Mark& mark;
};
constexpr MarkedLetters markedLetters[] = {
    {U"ÀÈÌÒÙàèìòù", "AEIOUaeiou", grave},
    {U"ÁÉÍÓÚÝáéíóúý", "AEIOUYaeiouy", acute},
    {U"ÂÊÎÔÛâêîôû", "AEIOUaeiou", circumflex},
    {U"ÃÑÕãñõ", "ANOano", tilde},
    {U"ÄËÏÖÜŸäëïöüÿ", "AEIOUYaeiouy", diaeresis},
    {U"Åå", "Aa", ring},
    {U"ŠŽšž", "SZsz", caron},
    {U"Çç", "Cc", cedilla},
};

// Replaces the font's i under a mark, which would otherwise collide with the dot.
constexpr Rows dotlessI = {"", "", ".xxx", "..xx", "..xx", "..xx", ".xxxx"};

// A whole letter in eight rows, each drawn two pixels high, for characters that no base and mark
// make up.
struct Drawing {
    char32_t character;
    Rows rows;
};
constexpr Drawing drawings[] = {
    {U'ß', {".xxxx", "xx..xx", "xx..xx", "xx.xx", "xx..xx", "xx..xx", "xx.xx"}},
    {U'æ', {"", "", "xxx.xx", "..xx..x", ".xxxxxx", "x.xx", ".xx.xxx"}},
    {U'Æ', {"..xxxxx", ".x.xx", "xx.xx", "xxxxxxx", "xx.xx", "xx.xx", "xx.xxxx"}},
    {U'œ', {"", "", ".xx.xx", "x..xx.x", "x..xxxx", "x..xx", ".xx.xxx"}},
    {U'Œ', {".xxxxxx", "xx.xx", "xx.xx", "xx.xxxx", "xx.xx", "xx.xx", ".xxxxxx"}},
    {U'ø', {"", "", ".xxxxx", "xx.xxx", "xxxxxx", "xxx.xx", "xxxxx"}},
    {U'Ø', {"..xxx.x", ".xx.xx", "xx.xxxx", "xx.x.xx", "xxxx.xx", ".xx.xx", "x.xxx"}},
    {U'ð', {".xx.xx", "..xxx", ".xx.xx", "....xx", ".xxxxx", "xx..xx", ".xxxx"}},
    {U'Ð', {"xxxxx", ".xx.xx", ".xx..xx", "xxxx.xx", ".xx..xx", ".xx.xx", "xxxxx"}},
    {U'þ', {"xxx", ".xx", ".xxxxx", ".xx..xx", ".xx..xx", ".xxxxx", ".xx", "xxxx"}},
    {U'Þ', {"xxxx", ".xx", ".xxxxx", ".xx..xx", ".xx..xx", ".xxxxx", "xxxx"}},
    {U'¿', {"..xx", "", "..xx", ".xx", "xx", "xx..xx", ".xxxx"}},
    {U'„', {"", "", "", "", "", ".xx.xx", ".xx.xx", "x..x"}},
    {U'«', {"", "..x..x", ".x..x", "x..x", ".x..x", "..x..x"}},
    {U'»', {"", "x..x", ".x..x", "..x..x", ".x..x", "x..x"}},
    {U'…', {"", "", "", "", "", "x..x..x", "x..x..x"}},
    {U'€', {"..xxxx", ".xx", "xxxxx", ".xx", "xxxxx", ".xx", "..xxxx"}},
};

// For signs that look much like one of ASCII.
constexpr std::u32string_view signs = U"‚‘’“”–—‹›•ˆ˜†‡‰ƒ×÷";
constexpr std::string_view signsInAscii = ",''\"\"--<>*^~++%fx/";
// Draw uses a place in signs as an index into signsInAscii; a sign added to only one of them stops
// the build.
static_assert(signs.size() == signsInAscii.size());

// Draws from one top left corner, given in pixels before scaling. It is made for a single call and
// does not own the renderer.
class Pen {
  public:
    Pen(SDL_Renderer* renderer, float scale, int x, int y) : renderer(renderer), scale(scale), x(x), y(y) {}

    void Draw(char32_t character) const {
        for (const MarkedLetters& group : markedLetters)
            if (const size_t place = group.letters.find(character); place != std::u32string_view::npos)
                return DrawMarked(group.bases[place], group.mark);
        const auto* const drawing = std::ranges::find(drawings, character, &Drawing::character);
        if (drawing != std::end(drawings)) return DrawRows(drawing->rows, 0, 2);
        if (const size_t place = signs.find(character); place != std::u32string_view::npos)
            return DrawAscii({signsInAscii[place]}, 0, 2);
        // Room for the four bytes UTF-8 needs at most, and a zero to end the string.
        char bytes[5] = {};
        SDL_UCS4ToUTF8(character, bytes);
        DrawAscii(bytes, 0, 2);
    }

    // From a row of pixels on, with so many for each row of the letter.
    void DrawAscii(const std::string& text, float top, float rowHeight) const {
        // The stretch applies to positions as well, so y is divided by it: with a rowHeight of 2,
        // y = 100 is passed as 50 and lands at 100 again, while 8 rows cover 16 pixels.
        SDL_SetRenderScale(renderer, scale, scale * rowHeight);
        SDL_RenderDebugText(renderer, float(x), (float(y) + top) / rowHeight, text.c_str());
        // DrawRows counts on the plain scale.
        SDL_SetRenderScale(renderer, scale, scale);
    }

  private:
    // Small letters leave room for a mark, but for the dot of the i; capital ones make themselves smaller.
    void DrawMarked(char base, const Mark& mark) const {
        // A capital fills 7 rows, 14 pixels. Under a mark it starts 4 pixels lower with rows of 10
        // / 7 pixels, and so still ends at 14.
        constexpr float capitalRows = 7;
        if (base == 'i')
            DrawRows(dotlessI, 0, 2);
        else if (base >= 'a' || mark.isBelow)
            DrawAscii({base}, 0, 2);
        else
            DrawAscii({base}, markHeight, (2 * capitalRows - markHeight) / capitalRows);
        // Marks have rows of one pixel, finer than those of the letters. One below starts at 16 -
        // 4 = 12, so the cedilla's two blank rows bring its dots to 14, right under the letter.
        DrawRows(mark.rows, mark.isBelow ? DialogLayout::LetterHeight - markHeight : 0, 1);
    }

    // A template because marks have four rows and letters eight.
    template <size_t count>
    void DrawRows(const std::array<std::string_view, count>& rows, int top, int rowHeight) const {
        for (size_t row = 0; row < count; ++row) {
            for (size_t column = 0; column < rows[row].size(); ++column) {
                if (rows[row][column] != 'x') continue;
                const SDL_FRect dot = {float(x + int(column)), float(y + top + int(row) * rowHeight), 1,
                                       float(rowHeight)};
                SDL_RenderFillRect(renderer, &dot);
            }
        }
    }

    SDL_Renderer* renderer;
    float scale;
    int x;
    int y;
};

}  // namespace

void DrawLetters(SDL_Renderer* renderer, float scale, int x, int y, const std::string& text) {
    // All of ASCII at once, and the others into the gaps.
    std::string ascii;
    const char* rest = text.c_str();
    // Ends at the first zero byte.
    for (uint32_t character; (character = SDL_StepUTF8(&rest, nullptr)) != 0;) {
        // The length of ascii is the number of characters so far, not of bytes, and thus the
        // column: in "né!" the é is drawn at x + 8.
        if (character >= 128) Pen(renderer, scale, x + int(ascii.size()) * cell, y).Draw(character);
        // The blank keeps later letters in their columns, in step with the widths that
        // DialogLayout counts.
        ascii += character < 128 ? char(character) : ' ';
    }
    Pen(renderer, scale, x, y).DrawAscii(ascii, 0, 2);
}

}  // namespace platform
