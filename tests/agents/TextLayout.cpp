#include "agents/parts/TextLayout.h"

#include <gmock/gmock.h>

#include <string>

using testing::ElementsAre;

namespace {

struct Laid {
    std::vector<std::string> lines;
    std::vector<std::string> pages;  // as "first-end"
    std::vector<int32_t> tops;
    bool operator==(const Laid&) const = default;
};

// On a surface of 50 x 30 without margins, with characters of 10 x 10: five on a line, and two lines on a page.
Laid LayOut(const std::string& text, const TextFormat& format) {
    GlyphSizes glyphs;
    for (size_t code = ' '; code < glyphs.widths.size(); ++code) glyphs.widths[code] = 10;
    glyphs.lineHeight = 10;
    TextLayout layout;
    layout.LayOut(text, glyphs, format, {50, 30});
    Laid laid;
    for (const TextLine& line : layout.lines) {
        laid.lines.push_back(text.substr(size_t(line.start), size_t(line.end - line.start)));
        laid.tops.push_back(line.y);
    }
    for (const TextPage& page : layout.pages)
        laid.pages.push_back(std::to_string(page.firstLine) + "-" + std::to_string(page.endLine));
    return laid;
}

}  // namespace

TEST(TextLayout, BreaksLinesAndPages) {
    const TextFormat plain = {0, 0, 0, 0, 0, 0, 0};
    const TextFormat lastPageFull = {0, 0, 0, 0, 0, 0, TextFormat::LastPageFull};
    const struct {
        std::string text;
        TextFormat format;
        Laid expected;
    } cases[] = {
        {"", plain, {{""}, {"0-1"}, {0}}},
        {"one", {3, 4, 0, 0, 0, 0, 0}, {{"one"}, {"0-1"}, {4}}},
        {"one two", plain, {{"one", "two"}, {"0-2"}, {0, 10}}},
        {"a b ?", plain, {{"a b ?"}, {"0-1"}, {0}}},
        {"ab cd ?", plain, {{"ab", "cd ?"}, {"0-2"}, {0, 10}}},
        {"toolong", plain, {{"toolo", "ng"}, {"0-2"}, {0, 10}}},
        {"a\nb", plain, {{"a", "b"}, {"0-2"}, {0, 10}}},
        // The break at the end of a full line belongs to the next one.
        {"one    \ntwo", plain, {{"one  ", "\ntwo"}, {"0-2"}, {0, 10}}},
        {"a\nb\nc", plain, {{"a", "b", "c"}, {"0-2", "2-3"}, {0, 10, 0}}},
        {"a\nb\nc\nd", lastPageFull, {{"a", "b", "c", "d"}, {"0-1", "1-4"}, {20, 0, 10, 20}}},
        {"a\nb", {0, 0, 0, 0, 15, 0, 0}, {{"a", "b"}, {"0-1", "1-2"}, {0, 0}}},
        // Nothing fits anywhere: every character closes a page, and there is an end all the same.
        {"ab", {100, 100, 0, 0, 0, 0, 0}, {{"", "a", "b"}, {"0-1", "1-2", "2-3"}, {100, 100, 100}}},
        {"ab", {INT32_MAX, INT32_MIN, INT32_MAX, INT32_MAX, INT32_MAX, 0, 16}, {}},
    };
    for (const auto& [text, format, expected] : cases) {
        const Laid laid = LayOut(text, format);
        if (expected.lines.empty()) continue;
        EXPECT_EQ(laid.lines, expected.lines) << text;
        EXPECT_EQ(laid.pages, expected.pages) << text;
        EXPECT_EQ(laid.tops, expected.tops) << text;
    }
}
