/*
 * Checks file access against real files in a temporary folder: reading and writing through File,
 * pattern searches through DirectorySearch, and memory mappings through MemoryMappedFile. A
 * fixture supplies the folder and loads the engine catalogue before each test. Failures are turned
 * into pairs of number and text, so that a test can compare both and then go on to look at the
 * state the object was left in.
 */
#include "common/File.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common/MemoryMappedFile.h"
#include "tests/Support.h"

using platform::Access;
using testing::AllOf;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

struct FileTest : testing::Test {
    void SetUp() override { LoadEngineCatalogue(); }

    // Runs the action and turns an exception of type Error into its number and text. An exception
    // of another type passes through and fails the test, so the template argument also checks
    // which class throws. The pair with 0 stands for an action that did not throw.
    template <typename Error>
    static std::pair<int, std::string> ErrorOf(const std::function<void()>& action) {
        try {
            action();
        } catch (const Error& error) {
            return {error.GetNumber(), error.what()};
        }
        return {0, "no error"};
    }

    TestFolder folder;
};

// Collects the paths in the order in which the search yields them. Directories get a slash at the
// end, so that one string shows both name and kind.
std::vector<std::string> List(const std::string& pattern) {
    std::vector<std::string> paths;
    for (DirectorySearch search(pattern); search.HasEntry(); search.Advance())
        paths.push_back(search.GetPath() + (search.IsDirectory() ? "/" : ""));
    return paths;
}

}  // namespace

TEST_F(FileTest, ReadsUpToTheEndOnly) {
    const std::string path = folder.Write("data", "0123456789");
    File file(path);
    EXPECT_EQ(file.GetLength(), 10u);
    file.Seek(7);
    // Position 11 lies beyond the 10 bytes, so this call is ignored and the position stays at 7.
    file.Seek(11);
    EXPECT_EQ(file.GetPosition(), 7u);
    char bytes[8] = {};
    // From 7 only 3 bytes are left. The buffer was filled with zeros, which is what ends the
    // string for the comparison below.
    EXPECT_EQ(file.Read(bytes, 8), 3u);
    EXPECT_STREQ(bytes, "789");
    EXPECT_EQ(file.Read(bytes, 8), 0u);
    EXPECT_EQ(file.GetPosition(), 10u);
    file.Close();
    EXPECT_FALSE(file.IsOpen());
    EXPECT_EQ(file.GetName(), "");
}

TEST_F(FileTest, CreateKeepsWhatIsThereUntilTheLengthIsSet) {
    const std::string path = folder.Write("data", "0123456789");
    File file;
    EXPECT_EQ(file.Create(path), 10u);
    file.Write("abc", 3);
    EXPECT_EQ(folder.Read("data"), "abc3456789");
    // Create does not truncate, so the 3 new bytes lie over the old 10. Setting the length to the
    // position, here 3, cuts off the old rest.
    EXPECT_TRUE(file.SetLength(file.GetPosition()));
    EXPECT_EQ(folder.Read("data"), "abc");
    EXPECT_EQ(file.Create(folder / "new"), 0u);
    EXPECT_TRUE(file.IsOpen());
}

TEST_F(FileTest, FailuresNameTheFileAndTheReason) {
    const std::string missing = folder / "missing";
    File file;
    const auto opening = ErrorOf<File::FileException>([&] { file.Open(missing); });
    EXPECT_EQ(opening.first, 100);
    EXPECT_THAT(opening.second, AllOf(StartsWith("File::Open\n\n"), HasSubstr(missing), HasSubstr("No such file")));
    EXPECT_FALSE(file.IsOpen());

    const auto creating = ErrorOf<File::FileException>([&] { file.Create(folder / "none/data"); });
    EXPECT_EQ(creating.first, 155);
    EXPECT_THAT(creating.second, StartsWith("File::Create\n\n"));

    // An empty file raises an error of its own, yet the file is open afterwards, unlike after the
    // failed opening above.
    const auto empty = ErrorOf<File::FileException>([&] { file.Open(folder.Write("empty", "")); });
    EXPECT_EQ(empty.first, 83);
    EXPECT_TRUE(file.IsOpen());

    file.Open(folder.Write("data", "x"));
    // Open gives read access only, so the write fails and the message names the file.
    EXPECT_THAT(ErrorOf<File::FileException>([&] { file.Write("y", 1); }).second,
                AllOf(StartsWith("File::Write\n\n"), HasSubstr(folder / "data")));
}

TEST_F(FileTest, AFullDiskIsAnError) {
    File file;
    // Linux offers this device, which can be opened but answers each write with the error of a
    // full disk.
    file.Create("/dev/full");
    EXPECT_THAT(ErrorOf<File::FileException>([&] { file.Write("x", 1); }).second, HasSubstr("No space left"));
}

TEST_F(FileTest, ASearchWalksFilesAndDirectories) {
    folder.Write("sounds/Bell.wav", "");
    folder.Write("sounds/anvil.wav", "");
    // Writing a file below it makes old.wav a directory whose name fits the pattern.
    folder.Write("sounds/old.wav/x", "");
    folder.Write("sounds/notes.txt", "");
    const std::string sounds = folder / "sounds\\";
    // The order ignores letter case: by bytes, Bell would come before anvil.
    EXPECT_EQ(List(sounds + "*.wav"), (std::vector{sounds + "anvil.wav", sounds + "Bell.wav", sounds + "old.wav/"}));
    // Three files, one directory and the entries for the directory itself and its parent make 6.
    EXPECT_EQ(List(sounds + "*").size(), 6u);
    EXPECT_EQ(List(sounds + "*").front(), sounds + "./");
    EXPECT_TRUE(List(folder / "none/*").empty());
}

TEST_F(FileTest, AMappedFileIsWrittenInPlace) {
    const std::string path = folder / "mapped";
    MemoryMappedFile file;
    // There is no such file yet: opening it for writing with a size creates it with that length.
    file.Open(path, Access::ReadWrite, 4096);
    EXPECT_EQ(file.GetSize(), 4096u);
    file.Seek(4);
    EXPECT_TRUE(file.Write("abcd", 4));
    EXPECT_EQ(folder.Read("mapped").substr(4, 4), "abcd");

    // An access that would pass the end moves the cursor only.
    file.Seek(4094);
    // 4094 + 4 is 4098 and the mapping ends at 4096, so nothing is copied, but the cursor moves on
    // to 4098.
    EXPECT_FALSE(file.Write("wxyz", 4));
    EXPECT_EQ(file.GetPosition(), 4098u);
    uint32_t number = 7;
    // A refused read must leave its target alone; the length given here is far larger than the
    // variable.
    EXPECT_FALSE(file.Read(&number, 0xFFFFFFFF));
    EXPECT_EQ(number, 7u);

    MemoryMappedFile other;
    // The view covers 4 bytes and begins at byte 4 of the first mapping. Both share memory, so a
    // write at the start of the view appears there at index 4.
    other.OpenSecondView(file, 8, 4);
    EXPECT_TRUE(other.IsMappedExternally());
    EXPECT_EQ(other.GetSize(), 4u);
    EXPECT_TRUE(other.Write("ABCD", 4));
    EXPECT_EQ(file.GetData()[4], 'A');

    // Writes to a private mapping stay with it: the first mapping still has its zero at byte 0.
    other.OpenPrivate(path);
    EXPECT_TRUE(other.Write("----", 4));
    EXPECT_EQ(file.GetData()[0], 0);
    file.Close();
    EXPECT_FALSE(file.IsOpen());
}

TEST_F(FileTest, WhatCannotBeMappedIsRefused) {
    const std::string path = folder.Write("data", "0123");
    MemoryMappedFile file;
    file.Open(path);
    EXPECT_FALSE(file.Write("x", 1));

    const auto open = [&](const std::string& name, Access access, uint32_t size) {
        return ErrorOf<MemoryMappedFile::MemoryMappedFileException>([&] { file.Open(name, access, size); }).first;
    };
    EXPECT_EQ(open(folder.Write("empty", ""), Access::ReadWrite, 0), 106);
    // The file has 4 bytes, and a mapping for reading cannot make it grow to 5.
    EXPECT_EQ(open(path, Access::Read, 5), 106);
    // A file that is only read must not come into being.
    const std::string missing = folder / "missing";
    // This error has the class of File and not that of the mapping, so the lambda above would not
    // catch it.
    EXPECT_EQ(ErrorOf<File::FileException>([&] { file.Open(missing); }).first, 155);
    EXPECT_FALSE(platform::GetFileInfo(missing));
}
