/*
 * Writes small image files into a temporary folder, loads them as galleries and compares the
 * pixels. A gallery is made from a source, which names the file and says whether to map it or to
 * copy it into memory; bitmaps are then asked for by number. Around this the tests check cutting
 * into cells and tiles, reloading, tinting, saving, old archives and the faults for damaged files.
 * Several tests keep a bitmap while its gallery changes or goes away, because its pixels must stay
 * readable for whoever holds it. Global settings that a test changes are put back by the same
 * test.
 */
#include "common/Dialect.h"
#include "display/galleries/Gallery.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <sstream>

#include "common/File.h"
#include "common/MemoryMappedFile.h"
#include "common/Random.h"
#include "display/galleries/GallerySaving.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/PngCodec.h"
#include "display/images/SpriteFileReader.h"
#include "display/images/TintManager.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "platform/Files.h"
#include "tests/display/ImagePixels.h"

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;

namespace {

// Three pixels wide, two rows, in 555 format. In 565 red and green move up by one bit: 0x0400
// becomes 0x0800 and 0x0020 becomes 0x0040. Green's new lowest bit stays clear there, but is set
// for full green, so that 0x7FFF becomes 0xFFFF and not 0xFFDF.
const std::vector<uint16_t> storedBlob = {0, 0x0400, 0x0020, 0, 0x7FFF, 0};
// The same pixels in the other format.
const std::vector<uint16_t> convertedBlob = {0, 0x0800, 0x0040, 0, 0xFFFF, 0};

// The height follows from the number of pixels, which should therefore be a multiple of the width.
std::string EncodePng(int32_t width, const std::vector<uint32_t>& pixels) {
    return EncodePngToMemory(pixels.data(), width, int32_t(pixels.size()) / width);
}

std::vector<uint16_t> Show(Gallery& gallery, uint32_t image) {
    return ShowPixels(*gallery.GetBitmap(image));
}

// A picture whose pixels count up from 1.
std::string WritePicture(const TestFolder& folder, const std::string& name, int32_t width, int32_t height) {
    const auto count = size_t(width) * size_t(height);
    auto pixels = std::make_unique<uint16_t[]>(count);
    // The largest picture here has 300 * 200 = 60,000 pixels, which still fits into 16 bits, so a
    // value tells exactly where its pixel came from.
    for (size_t i = 0; i < count; ++i) pixels[i] = uint16_t(i + 1);
    Bitmap picture;
    picture.SetSize(width, height);
    picture.SetPixels(std::move(pixels));
    EXPECT_TRUE(picture.SaveAsBmp(folder / name));
    return folder / name;
}

// Makes the twelve bytes of a .hed file, which lies beside a picture of the same name and says how
// large its cells are.
std::string MakeLayout(uint32_t width, uint32_t height, uint32_t count) {
    std::string bytes;
    Append(bytes, width, height, count);
    return bytes;
}

// Catches BasicException and its kind alone; anything else leaves the action and fails the test.
template <typename Action>
std::string GetFault(Action action) {
    try {
        action();
    } catch (const BasicException& fault) {
        return fault.what();
    }
    return "no fault";
}

class Galleries : public testing::Test {
  protected:
    Galleries() { LoadEngineCatalogue(); }
    TestFolder folder;
};

}  // namespace

TEST_F(Galleries, ShowTheSameImagesHoweverTheyAreLoaded) {
    const SpriteImage plain = MakePlainImage(3, storedBlob), compressed = MakeCompressedImage(3, storedBlob);
    const SpriteImage first = {1, 1, Words({5})}, firstCompressed = MakeCompressedImage(1, {5});
    // Bit 0 of the format means 565 pixels, and the 2 added below means compressed ones. Format 0
    // is converted while loading, so the flag is set afterwards in both cases.
    for (const uint32_t format : {0u, 1u}) {
        const auto& expected = format == 0 ? convertedBlob : storedBlob;
        for (const std::string& path :
             {folder.Write("a.s16", MakeSpriteFile(format, {first, plain})),
              folder.Write("a.C16", MakeSpriteFile(format | 2, {firstCompressed, compressed}))}) {
            SCOPED_TRACE(path + " " + std::to_string(format));
            Gallery mapped({.name = path});
            EXPECT_EQ(mapped.kind, path.ends_with("C16") ? Gallery::CompressedImages : Gallery::PlainImages);
            EXPECT_EQ(mapped.flags & SpriteHas565Pixels, 1u);
            EXPECT_THAT(Show(mapped, 1), ElementsAreArray(expected));

            // Copying into memory also unpacks compressed images. Image 1 of the file becomes
            // number 0, and of two images one is left; starting at 2 would leave none and is a
            // fault.
            Gallery own({.name = path, .firstImage = 1, .intoMemory = true});
            EXPECT_EQ(own.kind, Gallery::PlainImages);
            EXPECT_EQ(own.flags, 1u);
            EXPECT_EQ(own.imageCount, 1u);
            EXPECT_THAT(Show(own, 0), ElementsAreArray(expected));
            EXPECT_THAT(GetFault([&] { Gallery({.name = path, .firstImage = 2, .intoMemory = true}); }),
                        HasSubstr("could not be read"));
        }
    }
    Gallery background({.name = folder.Write("a.blk", MakeBackgroundFile(0, 1, 2, {plain, plain}))});
    EXPECT_EQ(background.kind, Gallery::BackgroundTiles);
    EXPECT_EQ(background.tilesDown, 2);
    EXPECT_THAT(Show(background, 1), ElementsAreArray(convertedBlob));
}

TEST_F(Galleries, DecodePngImagesWhenTheyAreShown) {
    const std::string png = EncodePng(2, {0xFF112233, 0, 0, 0xFF445566});
    const std::string file = MakeSpriteFile(4, {{9, 9, png}, {2, 2, png}});  // the first header is wrong
    for (const bool intoMemory : {false, true}) {
        Gallery gallery({.name = folder.Write("a.s32", file), .intoMemory = intoMemory});
        // The size comes from the picture itself, not from the header that claims 9 by 9.
        EXPECT_EQ(gallery.GetBitmap(0)->GetWidth(), 2);
        EXPECT_EQ(gallery.GetBitmap(0)->GetPixels32()[3], 0xFF445566);
        // One changed byte, or the second image before the first.
        for (const size_t at : {file.size() - 30, size_t(14)}) {
            std::string damaged = file;
            damaged[at] = char(damaged[at] ^ 1);
            // Here the flipped bit is overwritten: the byte belongs to the second image's place in
            // the file, and 1 puts that before the first image.
            if (at == 14) damaged[at] = 1;
            folder.Write("b.s32", damaged);
            // The damage must come to light while the gallery is made, although the pictures are
            // decoded later, and the message must name the file.
            EXPECT_THAT(GetFault([&] { Gallery({.name = folder / "b.s32", .intoMemory = intoMemory}); }),
                        HasSubstr("b.s32"))
                << at;
        }
    }
}

// From strangers: a few bytes that would fill the memory. Real pictures are shown all the same.
TEST_F(Galleries, LeaveTheMemoryToOthers) {
    constexpr int32_t side = 600;
    constexpr size_t count = size_t(side) * side;
    std::vector<uint32_t> noise(count);
    // Random colours hardly compress, so this file is about as large as its picture and earns the
    // memory it asks for.
    for (uint32_t& pixel : noise) pixel = 0xFF000000 | NextRandom() >> 8;
    std::string bmp = "BM";
    // A run-length encoded bitmap of 60 bytes that claims 600 by 600 pixels: 14 bytes of file
    // header, 40 of picture header, one palette colour, and two bytes of data that say the picture
    // ends at once.
    Append(bmp, 0, 0, 58, 40, side, side, uint16_t(1), uint16_t(8), 1, 0, 0, 0, 1, 0, 0xFFFFFF, uint16_t(0x0100));
    const struct {
        std::string file;
        bool intoMemory;
        bool isReal = false;
    } cases[] = {
        {folder.Write("plain.s32", MakeSpriteFile(4, {{side, side, EncodePng(side, std::vector(count, ~0u))}})), false},
        {folder.Write("plain.c16", MakeSpriteFile(2, {MakeCompressedImage(side, std::vector<uint16_t>(count))})), true},
        {folder.Write("plain.bmp", bmp), false},
        {folder.Write("noise.s32", MakeSpriteFile(4, {{side, side, EncodePng(side, noise)}})), false, true},
    };
    // Loading may throw or leave the bitmap without pixels; both count as not shown. The image is
    // held on its own, as the gallery is gone by the time its pixels are asked for.
    const auto isShown = [](const GallerySource& source) {
        try {
            const std::shared_ptr<Bitmap> image = Gallery(source).GetBitmap(0);
            return image->GetPixels32() || image->GetPixels();
        } catch (const BasicException&) {
            return false;
        }
    };
    // With an allowance of 0 the three files that are tiny for their pictures must be refused, and
    // the noise must still be shown. The allowance is shared by the whole program, so it is put
    // back before the second round, in which the same files are all accepted.
    const size_t most = std::exchange(PixelMemory::most, 0);
    for (const auto& [file, intoMemory, isReal] : cases)
        EXPECT_EQ(isShown({.name = file, .intoMemory = intoMemory}), isReal) << file;
    PixelMemory::most = most;
    for (const auto& [file, intoMemory, isReal] : cases)
        EXPECT_TRUE(isShown({.name = file, .intoMemory = intoMemory})) << file;
}

TEST_F(Galleries, DecodeBackgroundsAheadOfUse) {
    constexpr int32_t side = 32, count = 200;
    std::vector<SpriteImage> tiles;
    // Each tile has a colour of its own, so a tile that ends up under a wrong number is noticed.
    for (uint32_t i = 0; i < count; ++i)
        tiles.push_back({side, side, EncodePng(side, std::vector<uint32_t>(side * side, 0xFF000000 + i))});
    const std::string path = folder.Write("a.blk", MakeBackgroundFile(4, count, 1, tiles));
    std::shared_ptr<Bitmap> last;
    {
        // The main thread draws from the other end.
        Gallery gallery({.name = path});
        for (uint32_t i = count; i-- > 0;) ASSERT_EQ(gallery.GetBitmap(i)->GetPixels32()[side], 0xFF000000 + i);
        // This gallery is gone at the end of the statement, maybe while its tiles are still being
        // decoded; the one image that was taken must stay complete.
        last = Gallery({.name = path}).GetBitmap(count - 1);
        // Reload, Unload and the end of the block all have to cope with decoding that has just
        // begun.
        gallery.Reload();
        Gallery({.name = path}).Unload();
    }
    EXPECT_EQ(last->GetPixels32()[0], 0xFF000000 + count - 1);
}

TEST_F(Galleries, CutPicturesIntoCells) {
    const std::string path = WritePicture(folder, "door.bmp", 8, 6);
    folder.Write("door.hed", MakeLayout(2, 2, 0));
    // Cells of 2 by 2 cut the 8 by 6 picture into 4 * 3 = 12 images, of which the first two are
    // left out here. The layout file has to exist before the gallery is made.
    Gallery own({.name = path, .firstImage = 2, .intoMemory = true});
    EXPECT_EQ(own.imageCount, 10u);
    Gallery whole({.name = WritePicture(folder, "whole.bmp", 8, 6)});
    Gallery all({.name = path});
    EXPECT_EQ(all.imageCount, 12u);
    EXPECT_THAT(Show(own, 0), ElementsAreArray(Show(all, 2)));
    // The second cell of the second row.
    const std::vector<uint16_t> pixels = Show(whole, 0);
    // Cell 5 lies in column 1 and row 1. It starts at pixel 2 * 8 + 2 = 18 and goes on one picture
    // row later, at 26.
    EXPECT_THAT(Show(all, 5), ElementsAre(pixels[18], pixels[19], pixels[26], pixels[27]));
    EXPECT_NE(GetFault([&] { Gallery({.name = path, .firstImage = 12, .intoMemory = true}); }), "no fault");

    // Without a layout it stays whole until somebody says how to cut it. Who has shown it still can.
    EXPECT_TRUE(whole.awaitingSplit);
    const auto shown = whole.GetBitmap(0);
    // A cell wider than the picture and one without size are refused, and the gallery goes on
    // waiting. Once it has been cut, a further cut is refused as well.
    EXPECT_FALSE(whole.SplitIntoCells({9, 1}));
    EXPECT_FALSE(whole.SplitIntoCells({0, 0}));
    EXPECT_TRUE(whole.SplitIntoCells({2, 2}));
    EXPECT_FALSE(whole.SplitIntoCells({1, 1}));
    EXPECT_THAT(Show(whole, 5), ElementsAreArray(Show(all, 5)));
    // The cut makes new bitmaps. The old one no longer belongs to the gallery, but keeps its full
    // width for its holder.
    EXPECT_FALSE(whole.Owns(shown));
    EXPECT_TRUE(whole.Owns(whole.GetBitmap(0)));
    EXPECT_EQ(shown->GetWidth(), 8);
    // No layout file tells the size of the cells here, so the gallery itself has to remember it
    // across the reload.
    EXPECT_TRUE(whole.Reload());
    EXPECT_EQ(whole.imageCount, 12u);

    // Layouts that fit nothing are as good as none.
    for (const std::string& layout :
         {MakeLayout(9, 1, 0), MakeLayout(0, 0, 0), MakeLayout(1u << 31, 1, 0), std::string(11, 1)}) {
        // In turn: a cell wider than the picture, one without size, a width that would be negative
        // as a signed number, and a file one byte short of its three numbers.
        folder.Write("door.hed", layout);
        EXPECT_TRUE(Gallery({.name = path}).awaitingSplit);
    }
}

TEST_F(Galleries, CutPicturesIntoTiles) {
    const std::string path = WritePicture(folder, "sky.bmp", 300, 200);
    Gallery whole({.name = path});
    // Tiles are 128 pixels wide and high, so 300 by 200 pixels need 3 across and 2 down. The outer
    // ones reach beyond the picture.
    Gallery sky({.name = path, .bmpAsBackground = true});
    EXPECT_EQ(sky.tilesAcross, 3);
    EXPECT_EQ(sky.tilesDown, 2);
    // Tiles are numbered down each column first: 2 * 2 + 1 = 5. This one starts at (256, 128), so
    // 44 columns and 72 rows of it are picture. Its pixel (43, 71) is the picture's last, and what
    // lies to the right or below is 0.
    const std::vector<uint16_t> tile = Show(sky, 5);  // column 2, row 1
    EXPECT_EQ(tile[0], Show(whole, 0)[128 * 300 + 256]);
    EXPECT_EQ(tile[71 * 128 + 43], Show(whole, 0)[199 * 300 + 299]);
    EXPECT_EQ(tile[44], 0);
    EXPECT_EQ(tile[72 * 128], 0);
}

TEST_F(Galleries, ReportWhatCannotBeShown) {
    folder.Write("short.s16", "12345");
    folder.Write("empty.s16", "");
    const struct {
        const char* name;
        const char* fault;
    } cases[] = {
        {"a.txt", "does not end as that of an image file"},
        {"noending", "does not end as that of an image file"},
        {"missing.s16", "No such file"},
        {"empty.s16", "could not be mapped"},
        {"short.s16", "could not be read"},
    };
    // The first two files do not exist either, yet the complaint is about their names: the ending
    // is judged before the file is opened.
    for (const auto& [name, fault] : cases)
        EXPECT_THAT(GetFault([&] { Gallery({.name = folder / name}); }), HasSubstr(fault)) << name;
    EXPECT_THAT(GetFault([] { Gallery({.name = ""}); }), HasSubstr("without a name"));
}

TEST_F(Galleries, ChooseAnImageByDialect) {
    Gallery gallery({.name = folder.Write("a.s16", MakeSpriteFile(1, {MakePlainImage(3, storedBlob)}))});
    EXPECT_EQ(GetFault([&] { gallery.GetBitmap(1); }), "There is no image with this number");
    // In this dialect a number past the end gives the gallery's one image instead of a fault. The
    // dialect is global and is set back right after.
    theDialect = Dialect::Mossbrook;
    EXPECT_EQ(gallery.GetBitmap(1), gallery.GetBitmap(0));
    theDialect = Dialect::Standard;
    const auto shown = gallery.GetBitmap(0);
    // After this the gallery has another name and gives null instead of a fault, while the bitmap
    // taken before keeps its pixels.
    gallery.Discard();
    EXPECT_EQ(gallery.name, folder / "a.s16.bollocksed");
    EXPECT_EQ(gallery.GetBitmap(0), nullptr);
    EXPECT_EQ(shown->GetPixels()[4], 0x7FFF);
}

TEST_F(Galleries, TakeUpReplacedFiles) {
    const std::string path = folder.Write("a.s16", MakeSpriteFile(1, {MakePlainImage(3, storedBlob)}));
    Gallery gallery({.name = path});
    const auto old = gallery.GetBitmap(0);
    platform::WriteWholeFile(path, MakeSpriteFile(1, {MakePlainImage(1, {7}), MakePlainImage(1, {8})}));
    ASSERT_TRUE(gallery.Reload());
    EXPECT_THAT(Show(gallery, 1), ElementsAre(8));
    // The old bitmap must still show the first file, although that was replaced under the same
    // name.
    EXPECT_EQ(old->GetPixels()[4], 0x7FFF);
    platform::WriteWholeFile(path, "damaged");
    // A reload that fails leaves the images of the last good one in place.
    EXPECT_FALSE(gallery.Reload());
    EXPECT_THAT(Show(gallery, 1), ElementsAre(8));
}

TEST_F(Galleries, LoadBodyPartsOnce) {
    const std::string path = folder.Write("a.c16", MakeSpriteFile(2, {MakeCompressedImage(3, storedBlob)}));
    Gallery part;
    EXPECT_TRUE(part.InitBitmaps(path));
    EXPECT_THAT(Show(part, 0), ElementsAreArray(convertedBlob));
    TintManager tint;
    tint.BuildTintTable(255, 128, 128, 128, 128);
    part.GetBitmap(0)->ApplyTint(tint);
    const std::vector<uint16_t> tinted = Show(part, 0);
    // The same path again must not load anew, since that would throw the tint away.
    EXPECT_TRUE(part.InitBitmaps(path));
    EXPECT_THAT(Show(part, 0), ElementsAreArray(tinted));

    // A damaged file is reported once, and then just has no images: the creature lives on without.
    std::string damaged = folder.Read("a.c16");
    damaged[damaged.size() - 1] = 1;
    folder.Write("b.c16", damaged);
    EXPECT_EQ(GetFault([&] { part.InitBitmaps(folder / "b.c16"); }), "Missing C16 image terminator");
    // The first attempt threw; the second returns false without a fault, so that a part with a
    // damaged file does not report it again and again.
    EXPECT_EQ(GetFault([&] { EXPECT_FALSE(part.InitBitmaps(folder / "b.c16")); }), "no fault");
    testing::internal::CaptureStderr();
    // Uncompressed images under a .c16 name are turned down with a message on stderr, not with a
    // fault.
    EXPECT_FALSE(part.InitBitmaps(folder.Write("old.c16", MakeSpriteFile(1, {MakePlainImage(3, storedBlob)}))));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("old.c16\n\nThis file is using the old compressed"));

    const std::string wide = folder.Write("a.s32", MakeSpriteFile(4, {{1, 1, EncodePng(1, {0xFF010203})}}));
    EXPECT_TRUE(part.LoadPng32Mapped(wide));
    EXPECT_EQ(part.GetBitmap(0)->GetPixels32()[0], 0xFF010203);
    // One file is of the wrong kind and one does not exist. Either way the images loaded before
    // must be gone, not shown in place of the new ones.
    for (const char* name : {"a.c16", "missing.s32"}) {
        EXPECT_FALSE(part.LoadPng32Mapped(folder / name));
        EXPECT_FALSE(part.HasImages());
    }
    // This path was loaded before, but its images have been dropped since, so this time it has to
    // be read again.
    EXPECT_TRUE(part.InitBitmaps(path));
}

TEST_F(Galleries, AreSavedAsTheyAre) {
    const std::vector<std::pair<std::string, std::string>> files = {
        {"a.s16", MakeSpriteFile(1, {MakePlainImage(3, storedBlob), {0, 0, ""}, MakePlainImage(1, {5})})},
        {"a.c16", MakeSpriteFile(3, {MakeCompressedImage(3, storedBlob), MakeCompressedImage(1, {5, 0})})},
        {"a.s32", MakeSpriteFile(4, {{2, 1, EncodePng(2, {1, 0xFF010203})}})},
    };
    for (const auto& [name, bytes] : files) {
        // The pixels lie in the very file that is written.
        Gallery gallery({.name = folder.Write(name, bytes)});
        // The gallery is still mapped from this file. Emptying the file before the pixels are
        // copied would pull them away from under the gallery.
        SaveGallery(gallery, folder / name);
        EXPECT_EQ(folder.Read(name), bytes) << name;
    }
    // Tinted images, and tiles of a background, in the layout of sprites.
    Gallery own({.name = folder / "a.s16", .intoMemory = true});
    // The gallery has its own copy, so the 9 reaches the file saved next and leaves a.s16 as it
    // was.
    own.GetBitmaps()[2].GetPixels()[0] = 9;
    SaveGallery(own, folder / "b.s16");
    Gallery saved({.name = folder / "b.s16"});
    EXPECT_THAT(Show(saved, 2), ElementsAre(9));
    SaveGallery(Gallery({.name = folder.Write("a.blk", MakeBackgroundFile(1, 1, 1, {MakePlainImage(3, storedBlob)}))}),
                folder / "b.s16");
    EXPECT_EQ(folder.Read("b.s16"), MakeSpriteFile(1, {MakePlainImage(3, storedBlob)}));

    // A gallery without images writes no file at all, not even an empty one.
    SaveGallery(Gallery(), folder / "none.s16");
    EXPECT_FALSE(platform::GetFileInfo(folder / "none.s16"));
    EXPECT_THAT(GetFault([&] { SaveGallery(own, folder / "missing/b.s16"); }), HasSubstr("could not be written"));
}

TEST_F(Galleries, TintClothesAnewEachTime) {
    const SpriteImage image = MakeCompressedImage(3, storedBlob);
    const std::string png = EncodePng(1, {0xFF102030});
    TintManager red, blue;
    red.BuildTintTable(255, 128, 128, 128, 128);
    blue.BuildTintTable(128, 128, 255, 128, 128);
    Gallery runs({.name = folder.Write("a.c16", MakeSpriteFile(2, {image, image, image, image}))});
    // The 40 goes far beyond the four images, which is no error; a start past the last image, as
    // with 4 below, is refused.
    ASSERT_TRUE(TintOverlayImages(runs, 2, 40, blue));
    const std::vector<uint16_t> expected = Show(runs, 3);
    const auto shown = runs.GetBitmap(3);
    ASSERT_TRUE(TintOverlayImages(runs, 1, 3, red));
    EXPECT_THAT(Show(runs, 3), testing::Not(ElementsAreArray(expected)));
    // Blue after red must equal blue alone, so each tint has to start from the pixels of the file.
    // Tinting what is already tinted would mix the two.
    ASSERT_TRUE(TintOverlayImages(runs, 2, 3, blue));
    EXPECT_THAT(Show(runs, 3), ElementsAreArray(expected));
    // The pixels are new but the bitmap is the same object, so whoever holds it sees the new tint.
    EXPECT_EQ(runs.GetBitmap(3), shown);
    EXPECT_THAT(Show(runs, 0), ElementsAreArray(convertedBlob));
    EXPECT_FALSE(TintOverlayImages(runs, 4, 5, red));

    Gallery pngs({.name = folder.Write("a.s32", MakeSpriteFile(4, {{1, 1, png}, {1, 1, png}}))});
    ASSERT_TRUE(TintOverlayImages(pngs, 1, 1, red));
    ASSERT_TRUE(TintOverlayImages(pngs, 1, 1, blue));
    EXPECT_EQ(pngs.GetBitmap(0)->GetPixels32()[0], 0xFF102030);
    // Red is in the lowest byte and starts at 0x30, blue is in the third and starts at 0x10. Had
    // the red tint stayed underneath, red would be above its limit; blue has to be raised past the
    // middle.
    const uint32_t pixel = pngs.GetBitmap(1)->GetPixels32()[0];
    EXPECT_LT(pixel & 0xFF, 0x40u) << "no red is left";
    EXPECT_GT(pixel >> 16 & 0xFF, 0x80u);

    testing::internal::CaptureStderr();
    Gallery plain({.name = folder.Write("a.s16", MakeSpriteFile(1, {MakePlainImage(3, storedBlob)}))});
    // Plain images are not tinted at all: the call returns false and prints a message.
    EXPECT_FALSE(TintOverlayImages(plain, 0, 0, red));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("You need Orvek's sprite builder!"));
}

TEST_F(Galleries, AreReadFromOldArchives) {
    // Writes a bitmap together with its two pixels, 0x7FFF and 0, as archives hold it when the
    // images had their own memory.
    const auto writeBitmap = [](QuillarksArchive& archive) {
        archive.WriteString("old.s16");
        for (const int32_t number : {2, 1, 1, 6, 0, 0, 0, 0}) archive.Write(number);
        archive.Write(uint16_t(0x7FFF));
        archive.Write(uint16_t(0));
    };
    // Gives the number that stands behind the gallery.
    const auto read = [](int32_t version, Gallery& gallery, auto write) {
        std::stringstream stream;
        {
            QuillarksArchive archive(stream, version);
            write(archive);
            // Two numbers follow whatever the gallery wrote. The one that is read next shows
            // whether Read took exactly its own share.
            archive.Write(uint32_t(77));
            archive.Write(uint32_t(78));
            archive.Close();
        }
        QuillarksArchive archive(stream);
        EXPECT_TRUE(gallery.Read(archive));
        return archive.Get<uint32_t>();
    };
    ClonedGallery early;
    // The last version before the change has one more number at its end: Read takes the 77 as the
    // first image, so 78 comes next. Its pixels are 555 and get converted, 0x7FFF to 0xFFFF.
    const uint32_t next = read(Since::OwnPixels - 1, early, [&](QuillarksArchive& archive) {
        archive.Write(uint32_t(1));
        writeBitmap(archive);
        for (const int32_t number : {3, 0}) archive.Write(number);
        archive.WriteString("a.s16");
        for (const int32_t number : {0, 5, 0}) archive.Write(number);  // the last: 555 pixels
    });
    EXPECT_EQ(next, 78u);
    EXPECT_EQ(early.firstImage, 77u);
    EXPECT_EQ(early.ownerId, 5u);
    EXPECT_THAT(Show(early, 0), ElementsAre(0xFFFF, 0));

    const auto readLate = [&](Gallery& gallery, int32_t inMemory, uint32_t count) {
        // From this version on the first image stands among the other numbers, as the 4 here, and
        // the 77 is left unread. The pixels are 565 already and stay as they are.
        return read(Since::OwnPixels, gallery, [&](QuillarksArchive& archive) {
            archive.WriteString("a.s16");
            for (const int32_t number : {4, 1, 0, inMemory}) archive.Write(number);
            archive.Write(count);
            for (const int32_t number : {1, 5}) archive.Write(number);
            if (inMemory) writeBitmap(archive);
        });
    };
    ClonedGallery late, mapped;
    EXPECT_EQ(readLate(late, 1, 1), 77u);
    EXPECT_EQ(late.firstImage, 4u);
    EXPECT_THAT(Show(late, 0), ElementsAre(0x7FFF, 0));
    EXPECT_EQ(readLate(mapped, 0, 5), 77u);
    // No pixels were archived and a.s16 was never written in this test, yet the gallery still has
    // a bitmap for each of its five images.
    EXPECT_EQ(mapped.GetBitmaps().size(), 5u);
    // A count this large is refused with a fault of the archive, not taken at its word.
    EXPECT_THROW(readLate(mapped, 0, 70000), QuillarksArchive::Exception);
}
