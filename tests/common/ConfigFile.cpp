/*
 * Tests the settings file with real files in a temporary folder: parsing a line, converting values
 * and, above all, what is written back. A ConfigFile remembers which keys the program changed and
 * puts just those into the file as it is at that moment, on Save or when the object is destroyed.
 * A file that failed to load is left as it was.
 */
#include "common/ConfigFile.h"

#include <gtest/gtest.h>

#include <optional>

#include "tests/Support.h"

namespace {

// The value that one line gives to the key "Name", or nothing when the line is malformed.
std::optional<std::string> ReadLine(const std::string& line) {
    const TestFolder folder;
    ConfigFile config;
    if (!config.Load(folder.Write("a.cfg", line))) return std::nullopt;
    return config.HasKey("Name") ? config.GetString("Name") : "(no key)";
}

}  // namespace

TEST(ConfigFile, ReadsALine) {
    const std::pair<const char*, const char*> cases[] = {
        {"  Name \"My World\"  # comment", "My World"},
        {"\"Name\" a\\b#c\r\n", "a\\b#c"},
        {"Name \"C:\\\\Games\\t\\\"x\\\"\"", "C:\\Games\t\"x\""},
        {"Name", ""},
        {"Name \"", ""},
        {"Name \"not closed # text", "not closed # text"},
        {"Name \"end\\", "end"},
        {"Name 1\nName 2", "2"},
        {"\xEF\xBB\xBFName 1", "1"},
        {"\xEF\xBB\xBF\"Name\" 1", "1"},
        {"# Name 1\n\n   \t\n\"\" 5", "(no key)"},
    };
    for (const auto& [line, value] : cases) EXPECT_EQ(ReadLine(line), value) << line;
    for (const char* malformed :
         {"Name # comment", "Name #", "Name two words", "Name \"a\" b", "Name \"\\q\"", "\"\\x\""})
        EXPECT_EQ(ReadLine(malformed), std::nullopt) << malformed;
}

TEST(ConfigFile, ConvertsValues) {
    const TestFolder folder;
    ConfigFile config;
    ASSERT_TRUE(config.Load(folder.Write("a.cfg", "number -7x\nbyte 300\nyes true\nno True\nreal 1,25\n")));
    int32_t number = 1, absent = 5;
    uint8_t byte = 1;
    bool yes = false, no = true;
    float real = 0;
    // Reading stops at the x and gives -7, and 300 is cut to a byte: 300 - 256 = 44. An absent key
    // leaves the variable alone. Only "true" in small letters is true, and a comma serves as
    // decimal point.
    config.GetInteger("number", number);
    config.GetInteger("absent", absent);
    config.GetByte("byte", byte);
    config.GetBool("yes", yes);
    config.GetBool("no", no);
    config.GetFloat("real", real);
    EXPECT_EQ(number, -7);
    EXPECT_EQ(absent, 5);
    EXPECT_EQ(byte, 44);
    EXPECT_TRUE(yes);
    EXPECT_FALSE(no);
    EXPECT_EQ(real, 1.25f);
}

TEST(ConfigFile, WhatIsSavedIsReadBackTheSame) {
    const TestFolder folder;
    const std::map<std::string, std::string> values = {
        {"#key", "#value"},     {"empty", ""},    {"form\ffeed", "\v"}, {"path", "a\\b"}, {"quote\"", "a \"b\""},
        {"lines", "1\r\n2\t3"}, {"plain", "a#b"}, {"umlaut", "\xC4"},   {"tail", "x\r"},
    };
    {
        ConfigFile config;
        // Set before Load has no file to go to, and Load discards it. A file that does not exist
        // loads as an empty one.
        config.Set("lost", "no file yet");
        EXPECT_TRUE(config.Load(folder / "a.cfg"));
        for (const auto& [key, value] : values) config.Set(key, value);
    }
    // The block above never calls Save, so the destructor wrote this. The map's order puts "#key"
    // first, and quotes appear only where needed: around # but not around empty.
    EXPECT_EQ(folder.Read("a.cfg").substr(0, 20), "\"#key\" \"#value\"\r\nemp");
    ConfigFile config;
    ASSERT_TRUE(config.Load(folder / "a.cfg"));
    EXPECT_FALSE(config.HasKey("lost"));
    for (const auto& [key, value] : values) {
        EXPECT_TRUE(config.HasKey(key)) << key;
        EXPECT_EQ(config.GetString(key), value) << key;
    }
    config.Remove("plain");
    EXPECT_TRUE(config.Save());
    EXPECT_EQ(folder.Read("a.cfg").find("plain"), std::string::npos);
}

// The player, or a tool, may have written in it since it was read.
TEST(ConfigFile, ChangesOnlyWhatTheProgramHasChanged) {
    const TestFolder folder;
    const std::string path = folder.Write("a.cfg", "# Mine\nscreen 0  # small\nsound 1\nlast 3");
    {
        ConfigFile config;
        ASSERT_TRUE(config.Load(path));
        // Setting the value that is already there is no change, so even the line endings stay.
        config.Set("sound", "1");
    }
    EXPECT_EQ(folder.Read("a.cfg"), "# Mine\nscreen 0  # small\nsound 1\nlast 3");

    ConfigFile config;
    ASSERT_TRUE(config.Load(path));
    folder.Write("a.cfg", "# Mine\r\nsound 0\r\nscreen 0  # small\r\ntwo wrong words\r\nnew 5\r\nlast 3");
    // The loaded value was "1" already, so the 0 written to the file since then survives.
    config.Set("sound", "1");
    config.Set("screen", "1");
    config.Set("place", "left side");
    config.Remove("last");
    EXPECT_TRUE(config.Save());
    // Only the value in the screen line is replaced, and the malformed line is kept. The new key
    // goes to the end, in quotes because of its space.
    const std::string saved =
        "# Mine\r\nsound 0\r\nscreen 1 # small\r\ntwo wrong words\r\nnew 5\r\nplace \"left side\"\r\n";
    EXPECT_EQ(folder.Read("a.cfg"), saved);

    // What was written is the player's from then on.
    folder.Write("a.cfg", "screen 2\n");
    EXPECT_TRUE(config.Save());
    EXPECT_EQ(folder.Read("a.cfg"), "screen 2\n");
}

TEST(ConfigFile, AFileThatCannotBeReadIsNeverOverwritten) {
    const TestFolder folder;
    const std::string text = "first 1 # kept\nsecond one two\nthird 3\n";
    const std::string path = folder.Write("a.cfg", text);
    {
        ConfigFile config;
        EXPECT_FALSE(config.Load(path));
        // Loading stops at the malformed second line: what came before it can be used, what
        // follows is unknown.
        EXPECT_EQ(config.GetString("first"), "1");
        EXPECT_FALSE(config.HasKey("third"));
        config.Set("first", "2");
        EXPECT_FALSE(config.Save());
    }
    EXPECT_EQ(folder.Read("a.cfg"), text);
}

TEST(ConfigFile, AFailedSaveIsReported) {
    const TestFolder folder;
    ConfigFile config;
    EXPECT_TRUE(config.Load(folder / "missing/a.cfg"));
    // Without changes there is nothing to write, so the missing folder matters only after Set.
    EXPECT_TRUE(config.Save());
    config.Set("a", "1");
    EXPECT_FALSE(config.Save());
}
