/*
 * Checks the global list of galleries that are shared by file name, and the tinted copies made
 * from them. AcquireGallery picks the best file for a name and counts users; the last share to go
 * takes the gallery out of the list. Tinted copies have a table of their own, with fixed indices
 * that survive a rebuild. The fixture writes tiny files whose pixel values show which file was
 * read.
 */
#include "display/galleries/SharedGallery.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include "common/Exceptions.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/TintedGalleryCache.h"
#include "display/images/Bitmap.h"
#include "display/images/TintManager.h"
#include "platform/Files.h"
#include "tests/display/SpriteBytes.h"
#include "tests/Support.h"

using testing::HasSubstr;

namespace {

class SharedGalleries : public testing::Test {
  protected:
    SharedGalleries() { LoadEngineCatalogue(); }
    // The list outlives a test, so it is emptied here, while the folder still exists.
    ~SharedGalleries() override { DestroyAllGalleries(); }

    std::string WriteSprites(const std::string& name) const {
        // The single pixel is 5, a value that later tests look for.
        return folder.Write(name, MakeSpriteFile(1, {MakePlainImage(1, {5})}));
    }
    std::string WriteCompressed(const std::string& name) const {
        return folder.Write(name, MakeSpriteFile(3, {MakeCompressedImage(1, {5})}));
    }
    std::string WritePicture(const std::string& name) const {
        Bitmap picture;
        picture.SetSize(1, 1);
        picture.SetPixels(std::make_unique<uint16_t[]>(1));
        EXPECT_TRUE(picture.SaveAsBmp(folder / name));
        return folder / name;
    }

    TestFolder folder;
};

}  // namespace

// Each share ends with its statement, so every call searches the folder anew. A better form wins
// as soon as it is there: s32 before c16, s16 and bmp. Only a request for the bmp itself is taken
// literally.
TEST_F(SharedGalleries, TakeTheBestFormOfAFile) {
    WritePicture("door.bmp");
    EXPECT_EQ(AcquireGallery(folder / "door.s16")->name, folder / "door.bmp");
    WriteSprites("door.s16");
    EXPECT_EQ(AcquireGallery(folder / "door.s16")->name, folder / "door.s16");
    WriteCompressed("door.c16");
    EXPECT_EQ(AcquireGallery(folder / "door.S16")->name, folder / "door.c16");
    WriteCompressed("DOOR.S32");  // the extension alone decides
    EXPECT_EQ(AcquireGallery(folder / "door.c16")->name, folder / "door.s32");
    EXPECT_EQ(AcquireGallery(folder / "door.bmp")->name, folder / "door.bmp");
}

TEST_F(SharedGalleries, LastAsLongAsSomebodyUsesThem) {
    const std::string path = WritePicture("door.bmp");
    GalleryShare first = AcquireGallery(path), second = AcquireGallery(path);
    EXPECT_EQ(first.get(), second.get());
    // A background is kept under the path with a suffix, apart from the sprite gallery of the same
    // file.
    const GalleryShare background = AcquireGallery(path, true);
    EXPECT_NE(background.get(), first.get());
    EXPECT_EQ(GetSharedGalleries().size(), 2u);
    first.reset();
    EXPECT_TRUE(GetSharedGalleries().contains(path));
    second.reset();
    EXPECT_FALSE(GetSharedGalleries().contains(path));
    EXPECT_TRUE(GetSharedGalleries().contains(path + "\1bg"));

    // A gallery of one's own does not count, though it has the same name.
    const GalleryShare shared = AcquireGallery(path);
    GalleryShare own = CreatePrivateGallery(path);
    EXPECT_NE(own.get(), shared.get());
    // Letting go of the private gallery must neither remove the shared entry of that name nor
    // lower its count.
    own.reset();
    EXPECT_EQ(shared->useCount, 1);
}

TEST_F(SharedGalleries, KnowWhichFilesAreInUse) {
    const GalleryShare door = AcquireGallery(WriteCompressed("images/door.c16"));
    // Case, the kind of slash and the extension do not matter. A bare name matches in whatever
    // folder the file lies, but a name with a folder has to match the whole path, which is why
    // "images/door.s16" does not.
    EXPECT_TRUE(IsImageFileInUse(folder / "Images\\Door.S16"));
    EXPECT_TRUE(IsImageFileInUse("DOOR.bmp"));
    EXPECT_FALSE(IsImageFileInUse("images/door.s16"));
    EXPECT_FALSE(IsImageFileInUse("doors.s16"));
}

TEST_F(SharedGalleries, ReportMissingFiles) {
    const auto getFault = [](const std::string& name) -> std::string {
        try {
            AcquireGallery(name);
        } catch (const BasicException& fault) {
            return fault.what();
        }
        return "no fault";
    };
    EXPECT_EQ(getFault(folder / "x.s16"),
              "SharedGallery::DoCreateGallery\n\nThere is no image file \"" + folder / "x.s16" + "\"");
    EXPECT_THAT(getFault("door"), HasSubstr("There is no image file \"door\""));
    EXPECT_THAT(getFault(""), HasSubstr("without a name"));
    EXPECT_THAT(getFault(folder.Write("x.s16", "damaged file")), HasSubstr("Truncated S16 pixels"));
    // None of the failed attempts has left an entry behind.
    EXPECT_TRUE(GetSharedGalleries().empty());
    // A valid file without images is no fault: it gives null, which callers have to expect.
    EXPECT_EQ(AcquireGallery(folder.Write("none.s16", MakeSpriteFile(1, {}))), nullptr);
}

// A game has thousands of them, and few systems allow as many open files.
TEST_F(SharedGalleries, KeepNoFilesOpen) {
    rlimit limit;
    ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &limit), 0);
    // Far fewer than the 100 galleries below. The hard limit stays, so that the old soft limit can
    // be restored.
    const rlimit tight = {64, limit.rlim_max};
    setrlimit(RLIMIT_NOFILE, &tight);
    // Holding the shares keeps all galleries alive at once; released ones would hide files left
    // open.
    std::vector<GalleryShare> galleries;
    for (int i = 0; i < 100; ++i) galleries.push_back(AcquireGallery(WriteSprites(std::to_string(i) + ".s16")));
    setrlimit(RLIMIT_NOFILE, &limit);
    EXPECT_EQ(galleries.back()->GetBitmap(0)->GetPixels()[0], 5);
}

TEST_F(SharedGalleries, LeaveNoFilesOfCreaturesBehind) {
    // The directory is given with its slash at the end.
    SetCreatureGalleryDirectory(folder.Path() + "/");
    folder.Write("a.creaturegallery", "x");
    folder.Write("a.creaturegallery.txt", "x");
    DeleteCreatureGalleryFiles();
    EXPECT_FALSE(platform::GetFileInfo(folder / "a.creaturegallery"));
    // Only names that end in the extension are deleted, not those that merely contain it.
    EXPECT_TRUE(platform::GetFileInfo(folder / "a.creaturegallery.txt"));
}

TEST_F(SharedGalleries, HaveTintedCopies) {
    // Two images, for the space and '!': 7 by 9 and 8 by 5 pixels at two bytes each, hence 126 and
    // 80 bytes. Bytes of 1 make pixels of 0x0101, which the neutral tint of 128 leaves alone.
    const std::string font =
        folder.Write("Font.s16", MakeSpriteFile(1, {{7, 9, std::string(126, 1)}, {8, 5, std::string(80, 1)}}));
    const TintAmounts plain = {128, 128, 128, 128, 128}, red = {255, 0, 0, 128, 128};
    const int32_t plainIndex = FindOrAddTintedGallery(font, plain), redIndex = FindOrAddTintedGallery(font, red);
    EXPECT_NE(redIndex, plainIndex);
    EXPECT_EQ(FindOrAddTintedGallery(font, red), redIndex);
    // Looks the gallery up by index each time, since a rebuild may put another one there.
    const auto getPixel = [](int32_t index) { return GetTintedGallery(index)->GetBitmap(0)->GetPixels()[0]; };
    EXPECT_EQ(getPixel(plainIndex), 0x0101);
    EXPECT_GT(getPixel(redIndex), 0x7000);

    // The spacing follows each character, even the last: 7 + 2 + 8 + 2 = 19. The height is that of
    // the tallest image.
    EXPECT_EQ(MeasureText(" !", plainIndex, 2), (Size{19, 9}));
    EXPECT_EQ(MeasureText("!\n\xFF", plainIndex, 0), (Size{15, 9}));  // no such character: the first image
    EXPECT_EQ(MeasureText("!", -1, 2), Size{});

    // The font is replaced, by a damaged one first.
    folder.Write("Font.s16", "damaged");
    // Folder, case and extension of the name are ignored. The damaged file cannot be read, so the
    // old copy stays in use.
    RebuildTintedGalleries("FONT.c16");
    EXPECT_EQ(getPixel(plainIndex), 0x0101);
    WriteSprites("Font.s16");
    RebuildTintedGalleries("other\\font.s16");
    // The index given out earlier now shows the new file.
    EXPECT_EQ(getPixel(plainIndex), 5);

    // The longest out of use gives way.
    for (int16_t green = 0; green < 254; ++green) FindOrAddTintedGallery(font, {0, green, 0, 0, 0});
    FindOrAddTintedGallery(font, plain);
    EXPECT_EQ(FindOrAddTintedGallery(font, {0, 255, 0, 0, 0}), redIndex);
    EXPECT_EQ(getPixel(plainIndex), 5);
    // Both kinds of slash end a folder, and only the last extension is cut off.
    EXPECT_EQ(FileStem("a.b/c\\Chars.x.S16"), "chars.x");
    EXPECT_EQ(FileStem("a/.s16"), "");
}
