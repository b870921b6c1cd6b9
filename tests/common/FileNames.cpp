/*
 * Checks the helpers that take paths apart, make or judge file names, read lines and replace rude
 * words. SanitiseFileName and the word filters change their argument in place, so two small
 * wrappers return the changed copy for comparison.
 */
#include "common/FileNames.h"

#include <gtest/gtest.h>

#include <sstream>

using namespace std::string_literals;

namespace {

std::string Sanitised(std::string name) {
    SanitiseFileName(name);
    return name;
}

std::string Filtered(std::string text) {
    FilterDisplayText(text);
    return text;
}

}  // namespace

TEST(FileNames, SplitsPaths) {
    const std::array<std::string, 4> cases[] = {
        {"a\\b/c.x.y", "a\\b/", "c", ".x.y"},
        {"D:name", "D:", "name", ""},
        {"dir.d/", "dir.d/", "", ""},
        {".hidden", "", "", ".hidden"},
        {"", "", "", ""},
    };
    for (const auto& [path, directory, name, extension] : cases) {
        std::string first = path, second, third;
        // The path is passed as the output for the directory, too, so PathSplit must cope with an
        // output that is its own input. The extension starts at the first dot of the name: c.x.y
        // gives c and .x.y.
        PathSplit(first, first, second, third);
        EXPECT_EQ((std::array{first, second, third}), (std::array{directory, name, extension})) << path;
    }
    EXPECT_EQ(FileExtension("a.b/c.agents"), "agents");
    EXPECT_EQ(FileExtension("name."), "");
    EXPECT_EQ(FileExtension("name"), "");
}

TEST(FileNames, MakesNamesSafe) {
    // Dots and blanks go from both ends, but the inner pair of dots stays, as without separators
    // it leads nowhere.
    EXPECT_EQ(Sanitised("..\\..\\a/b:c*?\"<>|"), "_.._a_b_c______");
    EXPECT_EQ(Sanitised(" .. name. x . "), "name. x");
    EXPECT_EQ(Sanitised("a\nb\x7F\x1F\xE4"), "a_b__\xE4");
    EXPECT_EQ(Sanitised(". . ."), "");
}

TEST(FileNames, OnlyPlainNamesStayInTheirDirectory) {
    const std::string longest(200, 'x');
    // The limit is not a plain count of bytes: 200 letters pass and 201 do not, but for the byte
    // E4 it lies between 127 and 128.
    for (const std::string& name : {"a"s, "..."s, "my world"s, "\xE4.b"s, longest, std::string(127, '\xE4')})
        EXPECT_TRUE(IsPlainName(name)) << name;
    for (const std::string& name : {""s, "."s, ".."s, "a/b"s, "a\\b"s, "c:"s, "a\nb"s, "a\0b"s, "a\x7F"s, longest + "x",
                                    std::string(128, '\xE4')})
        EXPECT_FALSE(IsPlainName(name)) << name;
}

TEST(FileNames, ReadsTheLinesThatHoldSomething) {
    // Blank lines are skipped, leading blanks and the carriage return are dropped, and a zero byte
    // ends the line early. After the last line the result is empty on each further call.
    std::istringstream input("\r\n \t\r\n  first line \r\n\ncut\0here\r\nlast"s);
    std::string line;
    for (const char* expected : {"first line ", "cut", "last", "", ""}) {
        ReadNonBlankLine(input, line);
        EXPECT_EQ(line, expected);
    }
}

TEST(FileNames, FiltersRudeWords) {
    // The replacement follows the case of the word found: small, capitalised or all capitals. A
    // mixed form that starts small becomes small.
    EXPECT_EQ(Filtered("fuck Fuck FUCK fUCK unfucked"), "kisspop Kisspop KISSPOP kisspop unkisspoped");
    EXPECT_EQ(Filtered("good words"), "good words");
    // The replacement's first letter must not complete the word anew.
    EXPECT_EQ(Filtered("fucfuck"), "kisspopisspop");
    std::string text = "Darn it";
    FilterWord(text, "darn");
    EXPECT_EQ(text, "@#!@ it");
}
