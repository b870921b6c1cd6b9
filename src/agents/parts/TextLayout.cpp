/*
 * Breaks a text into lines that fit the width of a surface, and groups the lines into pages that
 * fit its height. LayOut goes through the text once, ending lines at line breaks or where the
 * width runs out, and starts a page when the next line would come too low. If the last page is to
 * be full, the lines stay as they are and CountPagesFromEnd shares them out again.
 */
#include "agents/parts/TextLayout.h"

#include <algorithm>
#include "common/Numbers.h"

namespace {

constexpr char lineBreak = '\n';

// A space before one of these marks belongs to the word before it.
bool IsBreakable(std::string_view text, size_t space) {
    if (text[space] != ' ') return false;
    return space + 1 >= text.size() || std::string_view("!:?").find(text[space + 1]) == std::string_view::npos;
}

// The last place, up to the character that does not fit, where the line may end; its start when there is none.
size_t FindBreak(std::string_view text, size_t lineStart, size_t overflowing) {
    // The overflowing character counts too: if it is a space, the line may end right there.
    for (size_t place = overflowing; place > lineStart; --place)
        if (IsBreakable(text, place)) return place;
    return lineStart;
}

}  // namespace

int32_t GlyphSizes::GetWidth(std::string_view text) const {
    int32_t width = 0;
    for (const char character : text) width += GetWidth(character);
    return width;
}

void TextLayout::LayOut(std::string_view text, const GlyphSizes& glyphs, const TextFormat& format, Size surface) {
    lines.clear();
    pages.clear();
    const int64_t lineStep = int64_t(glyphs.lineHeight) + format.lineSpacing;
    const int64_t widest = int64_t(surface.width) - format.leftMargin - format.rightMargin;
    const int64_t lastY = int64_t(surface.height) - format.bottomMargin - glyphs.lineHeight;
    int64_t y = format.topMargin;
    int64_t lineWidth = 0;
    size_t lineStart = 0;
    int32_t firstLine = 0;
    const auto addLine = [&](size_t end) { lines.push_back({int32_t(lineStart), int32_t(end), BoundToInteger(y)}); };
    const auto addPage = [&] {
        const auto endLine = int32_t(lines.size());
        pages.push_back({firstLine, endLine});
        firstLine = endLine;
    };

    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == lineBreak) {
            addLine(i);
            y += lineStep;
            lineStart = i + 1;
            lineWidth = 0;
        } else if ((lineWidth += glyphs.GetWidth(text[i])) > widest) {
            // A word that is wider than the line is cut.
            if (const size_t place = FindBreak(text, lineStart, i); place != lineStart) i = place;
            addLine(i);
            y += lineStep;
            // Spaces at the break are dropped. With glyphs 1 wide and room for 4, "ab cd"
            // overflows at 'd', ends the line before the space and goes on at 'c', whose width is
            // counted here because the loop steps past it.
            lineStart = i = std::min(text.find_first_not_of(' ', i), text.size());
            lineWidth = i < text.size() ? glyphs.GetWidth(text[i]) : 0;
        }
        if (y >= lastY) {
            addPage();
            y = format.topMargin;
        }
    }
    // Also for an empty text, so there is at least one line and one page.
    addLine(text.size());
    addPage();
    if (format.justification & TextFormat::LastPageFull) CountPagesFromEnd(lineStep, format.topMargin, lastY);
}

void TextLayout::CountPagesFromEnd(int64_t lineStep, int64_t top, int64_t lastY) {
    pages.clear();
    int64_t y = lastY;
    auto endLine = int32_t(lines.size());
    for (int32_t line = endLine - 1; line >= 0; --line) {
        // Lines are placed upwards from the bottom. With top 0, lastY 25 and a step of 10, three
        // fit, at 25, 15 and 5; seven lines give pages of 1, 3 and 3.
        lines[size_t(line)].y = BoundToInteger(y);
        y -= lineStep;
        if (y >= top) continue;
        pages.push_back({line, endLine});
        endLine = line;
        y = lastY;
    }
    if (endLine > 0) pages.push_back({0, endLine});
    std::ranges::reverse(pages);
}
