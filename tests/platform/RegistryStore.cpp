/*
 * Checks that registry keys keep texts and numbers in files, one for each key below the private
 * settings directory. The tests write through one RegistryKey and read back through another, then
 * look at the file itself, or write a file by hand and let RegistryKey read it. A line of the file
 * holds kind, name and value with tabs between.
 */
#include "platform/RegistryStore.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "platform/Files.h"
#include "platform/SystemInfo.h"

using namespace platform;

TEST(RegistryStore, KeepsTextsAndNumbers) {
    const std::string path = "Software\\Keldmark Development\\Texts/and numbers";
    RegistryKey key(path);
    EXPECT_FALSE(key.Exists());
    EXPECT_FALSE(key.GetString("Main Directory"));
    EXPECT_FALSE(key.Exists()) << "reading creates nothing";

    const std::string odd = "C:\\games\\new\tand\r\n" + std::string(5000, 'x') + "\\";
    ASSERT_TRUE(key.SetString("Main Directory", odd));
    // The lowest int is written as a difference because 2147483648 does not fit an int before the
    // minus applies.
    ASSERT_TRUE(key.SetInteger("Width\t1", -2147483647 - 1));
    ASSERT_TRUE(key.SetString("Empty", ""));
    const RegistryKey again(path);
    EXPECT_TRUE(again.Exists());
    EXPECT_EQ(again.GetString("MAIN directory"), odd);
    EXPECT_EQ(again.GetInteger("width\t1"), -2147483647 - 1);
    // Another kind counts as missing, and so does an empty text.
    EXPECT_FALSE(again.GetString("Width\t1"));
    EXPECT_FALSE(again.GetInteger("Main Directory"));
    EXPECT_FALSE(again.GetString("Empty"));

    // As a game names itself, and as the user calls it.
    ASSERT_TRUE(RegistryKey("Fr\xF6sche").SetInteger("Width", 8));
    // The byte 0xF6 is ö in Latin-1, so both spellings must lead to one key.
    EXPECT_EQ(RegistryKey("Frösche").GetInteger("Width"), 8);

    const std::string folder = GetPrivateDirectory(Private::Settings).value() + "/registry/";
    const std::string ofKilledProgram = folder + ".lantern-unfinished-99999999-0";
    ASSERT_TRUE(WriteWholeFile(ofKilledProgram, "half a"));
    ASSERT_TRUE(key.SetString("MAIN DIRECTORY", "short"));
    EXPECT_EQ(again.GetString("Main Directory"), "short");
    // A write clears away what an interrupted one has left behind.
    EXPECT_FALSE(std::filesystem::exists(ofKilledProgram));
    const std::string file = folder + "Software_Keldmark Development_Texts_and numbers.txt";
    // Entries are sorted by name, a tab within a name is escaped, and the first spelling of a name
    // outlives a write in other case.
    EXPECT_EQ(ReadWholeFile(file), "text\tEmpty\t\ntext\tMain Directory\tshort\nnumber\tWidth\\t1\t-2147483648\n");
}

TEST(RegistryStore, SkipsLinesThatItDoesNotKnow) {
    const std::string directory = GetPrivateDirectory(Private::Settings).value() + "/registry";
    MakeDirectory(directory);
    // Bad has no number and No content lacks its third field, so both are skipped; Last counts
    // although its line has no end.
    ASSERT_TRUE(WriteWholeFile(directory + "/Edited.txt",
                               "# by hand\n\nnumber\tBad\tmany\nnumber\tGood\t7\ntext\tNo content\ntext\tLast\tend"));
    const RegistryKey key("Edited");
    EXPECT_FALSE(key.GetInteger("Bad"));
    EXPECT_EQ(key.GetInteger("Good"), 7);
    EXPECT_FALSE(key.GetString("No content"));
    EXPECT_EQ(key.GetString("Last"), "end");
}
