/*
 * Checks how the sprites of a creature's parts are joined into one shared gallery. The tests fill
 * parts of a CreatureGallery from sprite files, call SharedGallery::CreateGallery until it
 * succeeds or ends, and fetch the body by name with AcquireGallery. CreateGallery also fills
 * firstImages with the index at which each part begins in the body, so ExpectImages makes sense
 * only after it. The creature has to stay alive while its body is in use.
 */
#include "display/galleries/CreatureGallery.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "display/galleries/SharedGallery.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/PngCodec.h"
#include "platform/Files.h"
#include "tests/display/SpriteBytes.h"
#include "tests/Support.h"

using testing::HasSubstr;

namespace {

class CreatureGalleries : public testing::Test {
  protected:
    CreatureGalleries() { LoadEngineCatalogue(); }

    // Part n has n % 3 images, 4 pixels wide, whose first row tells the part and the image.
    void FillParts(CreatureGallery& creature) const {
        for (size_t part = 0; part < CreatureGallery::PartCount; ++part) {
            std::vector<SpriteImage> images;
            for (size_t image = 0; image < part % 3; ++image)
                images.push_back(MakeCompressedImage(4, {0, GetPixel(part, image), 0, 9, 0, 0, 0, 0, 7, 7, 7, 7}));
            const std::string path = folder.Write(std::to_string(part) + ".c16", MakeSpriteFile(3, images));
            // Parts 0, 3, 6 and so on stay unloaded, which leaves gaps that the joining has to
            // cope with.
            if (images.empty()) continue;
            ASSERT_TRUE(creature.GetPart(part).InitBitmaps(path));
        }
    }
    // Differs for each pair and is never 0, which would be transparent: part 2, image 1 gives 256
    // * 2 + 1 + 1 = 514.
    static uint16_t GetPixel(size_t part, size_t image) { return uint16_t(256 * part + image + 1); }

    void ExpectImages(Gallery& body) const {
        for (size_t part = 0; part < CreatureGallery::PartCount; ++part) {
            for (size_t image = 0; image < part % 3; ++image) {
                Bitmap& bitmap = *body.GetBitmap(firstImages[part] + uint32_t(image));
                std::vector<uint32_t> pixels(12);
                ASSERT_TRUE(bitmap.ExportRgba(pixels.data(), {}));
                // Index 1 is the telling pixel of the first row, 0 the transparent one before it
                // and 11 the end of the third row, so shifted or shortened data would show.
                EXPECT_EQ(pixels[1], ExpandOpaque565(GetPixel(part, image)));
                EXPECT_EQ(pixels[0], 0u);
                EXPECT_EQ(pixels[11], ExpandOpaque565(7));
            }
        }
    }

    TestFolder folder;
    CreatureGallery::FirstImages firstImages{};
};

}  // namespace

TEST_F(CreatureGalleries, ArePutTogetherInSmallSteps) {
    const std::string file = folder / "Moss.creaturegallery";
    {
        CreatureGallery creature(folder.Path() + "/", 0, "Moss");
        EXPECT_EQ(platform::GetFileInfo(file)->size, 6 << 20);
        FillParts(creature);
        int steps = 1;
        // False can mean unfinished as well as failed. Without the look at HasEnded, a failure
        // would loop for ever.
        while (!SharedGallery::CreateGallery(creature, "Images/Moss4.c16", 77, firstImages, false)) {
            ASSERT_FALSE(creature.HasEnded());
            ++steps;
        }
        EXPECT_EQ(steps, 39);
        // Part 0 is empty, part 1 has one image and part 2 has two, hence 0, 0, 1, 3. An empty
        // part gets the index at which the next one begins.
        EXPECT_THAT(std::vector(firstImages.begin(), firstImages.begin() + 6), testing::ElementsAre(0, 0, 1, 3, 3, 4));
        EXPECT_FALSE(creature.GetPart(1).HasImages());

        // Images ask for it in lower case.
        const GalleryShare body = AcquireGallery("Images/moss4.c16");
        ASSERT_NE(body, nullptr);
        EXPECT_EQ(body->ownerId, 77u);
        EXPECT_EQ(body->imageCount, 16u);
        EXPECT_EQ(body->kind, Gallery::CompressedImages);
        ExpectImages(*body);
        // A creature gives one body only, even if asked under another name.
        EXPECT_FALSE(SharedGallery::CreateGallery(creature, "x.c16", 77, firstImages, true));
    }
    // The file goes with the creature, and the name no longer leads to a body.
    EXPECT_FALSE(platform::GetFileInfo(file));
    EXPECT_THROW(AcquireGallery("Images/moss4.c16"), BasicException);
}

TEST_F(CreatureGalleries, HoldPngDataWhenAnyPartDoes) {
    CreatureGallery creature(folder.Path() + "/", 1, "a");
    FillParts(creature);
    const std::vector<uint32_t> wide(1500 * 1000, 0x80102030);
    const std::string png = EncodePngToMemory(wide.data(), 1500, 1000);
    // Part 0 was empty until now, so its one image moves all later parts up by one and makes 17
    // out of 16.
    ASSERT_TRUE(creature.GetPart(0).LoadPng32Mapped(folder.Write("0.s32", MakeSpriteFile(4, {{1500, 1000, png}}))));
    TintManager blue;
    blue.BuildTintTable(128, 128, 255, 128, 128);
    // Tinting comes before the joining, so the body must hold the tinted pixels.
    creature.TintPart(0, blue);
    ASSERT_TRUE(SharedGallery::CreateGallery(creature, "a.c16", 1, firstImages, true));
    const GalleryShare body = AcquireGallery("a.c16");
    EXPECT_EQ(body->imageCount, 17u);
    uint32_t tinted = 0x80102030;
    blue.GetParameters().TintPixels(&tinted, 1);
    EXPECT_EQ(body->GetBitmap(0)->GetPixels32()[0], tinted);
    ExpectImages(*body);
}

TEST_F(CreatureGalleries, HoldBodiesLargerThanExpected) {
    CreatureGallery creature(folder.Path() + "/", 1, "a");
    const std::vector<uint16_t> large(1000 * 600, 5);
    const std::string path = folder.Write("1.c16", MakeSpriteFile(3, {MakeCompressedImage(1000, large)}));
    ASSERT_TRUE(creature.GetPart(1).InitBitmaps(path));
    ASSERT_TRUE(SharedGallery::CreateGallery(creature, "a.c16", 1, firstImages, true));
    // A copy cut short would lose the end first, so the last of the 600000 pixels is looked at.
    EXPECT_FALSE(AcquireGallery("a.c16")->GetBitmap(0)->IsTransparentAt(999, 599));
}

TEST_F(CreatureGalleries, EndWhenNoBodyComesOfIt) {
    CreatureGallery creature(folder.Path() + "/", 1, "a");
    FillParts(creature);
    // Together with the 16 images of the other parts this makes 65551, more than UINT16_MAX.
    creature.GetPart(3).MakeBlankImages(UINT16_MAX);
    EXPECT_FALSE(SharedGallery::CreateGallery(creature, "a.c16", 1, firstImages, true));
    EXPECT_TRUE(creature.HasFailed());

    // Nothing to show at all: said once.
    CreatureGallery empty(folder.Path() + "/", 1, "b");
    // Only the first call throws. Later ones return false, so a caller that keeps trying is not
    // told again.
    EXPECT_THROW(SharedGallery::CreateGallery(empty, "b.c16", 1, firstImages, true), BasicException);
    EXPECT_FALSE(SharedGallery::CreateGallery(empty, "b.c16", 1, firstImages, true));

    EXPECT_THROW(CreatureGallery(folder / "missing/", 1, "a"), CreatureGallery::CreatureGalleryException);
    EXPECT_THROW(CreatureGallery(folder.Path() + "/", 1, "../a"), CreatureGallery::CreatureGalleryException);
}
