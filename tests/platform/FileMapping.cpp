/*
 * Maps small files in a test folder and checks what may go away while a view stays usable. The
 * handle passed to Open is a temporary, and the view that a second one was made from gets closed
 * first. The tests also tell the kinds of view apart by whether writes reach the file and whether
 * the file may grow.
 */
#include "platform/FileMapping.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <cstring>

#include "tests/Support.h"

using namespace platform;

namespace {

FileHandle OpenFile(const std::string& path) {
    FileHandle file;
    EXPECT_TRUE(file.Open(path, Access::ReadWrite, true));
    return file;
}

std::string GetText(const FileMapping& mapping) {
    return {reinterpret_cast<const char*>(mapping.Data()), mapping.Size()};
}

}  // namespace

TEST(FileMapping, SharedViewsReachTheFileAndPrivateOnesDoNot) {
    const TestFolder folder;
    folder.Write("gallery", "pixels");
    for (const View view : {View::Shared, View::Private}) {
        FileMapping first, second;
        ASSERT_TRUE(first.Open(OpenFile(folder / "gallery"), 0, view));
        first.Data()[0] = 'P';
        ASSERT_TRUE(second.OpenSecondView(first, 0));
        EXPECT_EQ(GetText(second), "Pixels");
        first.Close();
        EXPECT_EQ(first.Data(), nullptr);
        EXPECT_EQ(GetText(second), "Pixels");
        EXPECT_EQ(folder.Read("gallery"), view == View::Shared ? "Pixels" : "pixels");
        // In the shared round this also puts the file back to "pixels", which the private round
        // starts from; in that round the file has not changed at all.
        second.Data()[0] = 'p';
        EXPECT_EQ(folder.Read("gallery"), "pixels");
    }
}

TEST(FileMapping, GrowsOnlySharedViews) {
    const TestFolder folder;
    const FileHandle file = OpenFile(folder / "new");
    FileMapping mapping;
    EXPECT_FALSE(mapping.Open(file, 0, View::Shared)) << "an empty file";
    EXPECT_FALSE(mapping.Open(file, 4096, View::Read));
    EXPECT_FALSE(mapping.Open(file, 4096, View::Private));
    ASSERT_TRUE(mapping.Open(file, 10'000, View::Shared));
    std::memset(mapping.Data(), 'x', mapping.Size());
    EXPECT_EQ(folder.Read("new"), std::string(10'000, 'x'));
    // One byte more than the 10'000 that are mapped.
    EXPECT_FALSE(FileMapping().OpenSecondView(mapping, 10'001));
}

// A game has more galleries than a process may have open files.
TEST(FileMapping, NeedsNoOpenFile) {
    const TestFolder folder;
    folder.Write("gallery", "pixels");
    // All 3000 views stay alive together, while each handle ends with the statement that opened
    // it.
    std::vector<FileMapping> views(3000);
    for (FileMapping& view : views) {
        ASSERT_TRUE(view.Open(OpenFile(folder / "gallery"), 0, View::Read));
        ASSERT_TRUE(FileMapping().OpenSecondView(view, 0));
    }
    EXPECT_EQ(GetText(views.back()), "pixels");
}
