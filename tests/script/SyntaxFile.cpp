/*
 * Checks the two files that are saved about a language: the binary one with the words of all
 * tables, and the text list of words marked LXOnly. Both are made from a tiny language built by
 * MakeLanguage. The binary file is read back field by field, in the order in which it was stored,
 * and flattened into one text that is easy to compare.
 */
#include "script/language/SyntaxFile.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sstream>

#include "persistence/QuillarksArchive.h"
#include "script/language/LanguageAssembly.h"
#include "script/language/ZELKDescription.h"
#include "tests/Support.h"

namespace {

// One word begins a block and is in no special edition, the other is marked LXOnly, so the second
// test can tell them apart.
constexpr CommandDescription commands[] = {
    {0, "JUMP", "-i", "height", WordCategory::Motion, "Jumps.", BlockCode::Doif},
    {1, "NEWS", "", "", WordCategory::Net, "X", Edition::LXOnly},
};
constexpr CommandDescription texts[] = {{0, "WORD", "", "", WordCategory::Net, "A word.", Edition::LXOnly}};
constexpr CommandDescription subcommands[] = {{0, "LINE", "s", "name", WordCategory::Net, "A line.", Edition::LXOnly}};

ZELKDescription MakeLanguage() {
    ZELKDescription language;
    language.versionText = "1.2";
    language.categoryNames = {"None", "Some"};
    language.scriptNames = {"Start"};
    language.AddTable(CommandTable, commands);
    language.AddTable(StringTable, texts);
    // Also puts a word NET: into the command table itself, behind the two that are there; its type
    // * leads to the new table.
    language.AddSubcommandTable(CommandTable, "NET:", subcommands);
    return language;
}

}  // namespace

TEST(SyntaxFile, HoldsTheWholeLanguage) {
    const TestFolder folder;
    const std::string path = folder / "zelk.syntax";
    ASSERT_TRUE(SaveSyntaxFile(MakeLanguage(), path));
    std::istringstream file(folder.Read("zelk.syntax"));
    QuillarksArchive archive(file);
    EXPECT_EQ(archive.Get<int32_t>(), 6);
    EXPECT_EQ(archive.Get<std::string>(), "1.2");
    EXPECT_EQ(archive.Get<std::vector<std::string>>(), (std::vector<std::string>{"None", "Some"}));
    EXPECT_EQ(archive.Get<std::vector<std::string>>(), (std::vector<std::string>{"Start"}));
    std::string contents;
    // The space after each field keeps an empty text visible, as two spaces in a row.
    const auto addNumber = [&] { contents += std::to_string(archive.Get<int32_t>()) + " "; };
    const auto addText = [&] { contents += archive.Get<std::string>() + " "; };
    // The counts come from the file, so a missing or extra field shifts what follows and shows up
    // in the text.
    for (uint32_t tables = archive.ReadCount(); tables > 0; --tables) {
        for (uint32_t words = archive.ReadCount(); words > 0; --words) {
            addNumber();
            addText();
            addText();
            addNumber();
            addNumber();
            addText();
            addNumber();
            addText();
            addNumber();
            contents += "; ";
        }
        contents += "| ";
    }
    // Seven tables, each closed by a bar, empty ones included. The last number of a word is the
    // index of its table: 0 for JUMP, 4 for WORD and 6 for LINE. NET: carries the 6 as its fifth
    // field, which is how its subcommands are found.
    EXPECT_EQ(contents,
              "0 JUMP -i 1 0 height 14 Jumps. 0 ; 1 NEWS  0 0  15 X 0 ; 2 NET: * 0 6 subcommand 0 X 0 ; | | | | "
              "0 WORD  0 0  15 A word. 4 ; | | 0 LINE s 0 0 name 15 A line. 6 ; | ");
    // The folder does not exist, so the failure must come back as false.
    EXPECT_FALSE(SaveSyntaxFile(MakeLanguage(), folder / "missing/zelk.syntax"));
}

TEST(SyntaxFile, ListsTheWordsOfThisEditionBesideIt) {
    const TestFolder folder;
    // JUMP must be absent, as it is not marked. Names are in lower case, and a subcommand follows
    // the name of its command.
    ASSERT_TRUE(SaveLXOnlyCommands(MakeLanguage(), folder / "zelk.lx"));
    EXPECT_EQ(folder.Read("zelk.lx"),
              "# LX companion data for zelk.syntax.  Record format: see\n"
              "# ZELKDescription::SaveLXOnlyCommands in the engine source.\n"
              "version 3\n"
              "cmd C news\n"
              "cmd S word\n"
              "cmd C net: line\n"
              "syn listliteral\n"
              "syn longsoundname\n");
}
