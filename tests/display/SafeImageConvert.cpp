/*
 * Checks the conversion of image files in place from 15-bit to 16-bit colour. Small files are
 * built in memory, written to a temporary folder, converted and compared byte by byte with the
 * expected result. A lowered limit on file sizes stands for a full disk; then the old file must
 * survive unchanged, and galleries must still show the right colours.
 */
#include "display/galleries/SafeImageConvert.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <filesystem>

#include "display/galleries/Gallery.h"
#include "display/images/Bitmap.h"
#include "tests/display/SpriteBytes.h"
#include "tests/Support.h"

using testing::HasSubstr;

namespace {

// Red moves up one bit (0x0400 to 0x0800) and green gains a sixth bit (0x0020 to 0x0040). White
// becomes 0xFFFF and not 0xFFDF, so the new lowest bit of green is filled for full brightness.
const std::vector<uint16_t> pixels = {0, 0x0400, 0x0020, 0, 0x7FFF, 0};
const std::vector<uint16_t> converted = {0, 0x0800, 0x0040, 0, 0xFFFF, 0};

// As on a full disk: no file can be longer than this.
class FullDisk {
  public:
    explicit FullDisk(rlim_t size) {
        getrlimit(RLIMIT_FSIZE, &limit);
        // Only the soft limit is lowered, since a process without privileges could not raise the
        // hard one again.
        const rlimit tight = {size, limit.rlim_max};
        setrlimit(RLIMIT_FSIZE, &tight);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &limit);
        signal(SIGXFSZ, handler);
    }

  private:
    // Writing past the limit raises SIGXFSZ, which would end the process. Ignored, it leaves the
    // write to fail with an error. As a member initialiser this runs before the constructor body
    // sets the limit.
    const sighandler_t handler = signal(SIGXFSZ, SIG_IGN);
    rlimit limit;
};

}  // namespace

TEST(SafeImageConvert, KeepsEachImageInItsPlace) {
    const TestFolder folder;
    const SpriteImage old = MakePlainImage(3, pixels), plain = MakePlainImage(3, converted);
    const SpriteImage oldRuns = MakeCompressedImage(3, pixels), runs = MakeCompressedImage(3, converted);
    const struct {
        const char* name;
        std::string before;
        std::string after;
    } cases[] = {
        {"a.s16", MakeSpriteFile(0, {old, old}), MakeSpriteFile(1, {plain, plain})},
        {"a.C16", MakeSpriteFile(2, {oldRuns, oldRuns}), MakeSpriteFile(3, {runs, runs})},
        {"a.blk", MakeBackgroundFile(0, 1, 1, {old}), MakeBackgroundFile(1, 1, 1, {plain})},
        // Nothing to do: right already, PNG data, the old kind of compressed files, no sprites at all.
        {"b.s16", MakeSpriteFile(1, {old}), MakeSpriteFile(1, {old})},
        {"b.blk", MakeBackgroundFile(4, 1, 1, {old}), MakeBackgroundFile(4, 1, 1, {old})},
        {"b.c16", MakeSpriteFile(0, {old}), MakeSpriteFile(0, {old})},
        {"b.bmp", MakeSpriteFile(0, {old}), MakeSpriteFile(0, {old})},
        {"c.s16", "", ""},
    };
    for (const auto& [name, before, after] : cases) {
        EXPECT_TRUE(SafeImageConvert(folder.Write(name, before))) << name;
        EXPECT_EQ(folder.Read(name), after) << name;
    }
    // A file that does not exist counts as success: there is nothing to convert.
    EXPECT_TRUE(SafeImageConvert(folder / "missing.s16"));
    // Whatever this is, it stays as it is.
    EXPECT_FALSE(SafeImageConvert(folder.Write("e.s16", "Just a text")));
    EXPECT_EQ(folder.Read("e.s16"), "Just a text");

    // Two images that share their data.
    std::string shared = MakeSpriteFile(2, {oldRuns, oldRuns}), expected = MakeSpriteFile(3, {runs, runs});
    // The file header takes 6 bytes and each image header 12, for two rows. Copying the first over
    // the second, at 18, makes both point to the same data, which must be converted once and not
    // twice.
    for (std::string* const file : {&shared, &expected}) file->replace(6 + 12, 12, file->substr(6, 12));
    const std::string path = folder.Write("d.c16", shared);
    EXPECT_TRUE(SafeImageConvert(path));
    // The data starts at 6 + 2 * 12 = 30. No header points to the second copy any more, so the
    // comparison stops before it.
    EXPECT_EQ(folder.Read("d.c16").substr(0, 30 + runs.data.size()), expected.substr(0, 30 + runs.data.size()));
}

TEST(SafeImageConvert, LeavesTheOldFileWhenTheDiskIsFull) {
    LoadEngineCatalogue();
    const TestFolder folder;
    const std::vector<uint16_t> many(1000, 0x7FFF);
    // A thousand pixels take 2000 bytes, twice what the limit below lets a file have.
    const std::string bytes = MakeSpriteFile(0, {MakePlainImage(100, many)});
    const std::string path = folder.Write("a.s16", bytes);
    Gallery before({.name = path});
    // Empties the list, so that what is taken later comes from this test alone.
    TakeUnconvertedImages();
    {
        const FullDisk disk(1000);
        testing::internal::CaptureStderr();
        EXPECT_FALSE(SafeImageConvert(path));
        const std::string report = testing::internal::GetCapturedStderr();
        EXPECT_THAT(report, HasSubstr("back to '" + path + "' (after 3 attempts):\n  System error (27): "));
        // Reported once.
        testing::internal::CaptureStderr();
        EXPECT_FALSE(SafeImageConvert(path));
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    }
    EXPECT_EQ(TakeUnconvertedImages(), std::vector{path});
    EXPECT_EQ(folder.Read("a.s16"), bytes);
    // No half-written temporary file is left beside the original.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1);
    // It is shown in the right colours all the same.
    EXPECT_EQ(Gallery({.name = path}).GetBitmap(0)->GetPixels()[0], 0xFFFF);
    // This gallery was opened before the failed conversion, the one above after it.
    EXPECT_EQ(before.GetBitmap(0)->GetPixels()[0], 0xFFFF);
}
