/*
 * Checks that an entity's image can get its own, shared or tinted pixels without losing what it
 * showed. The fixture writes a small gallery to disk and builds an EntityImage from it, and
 * CountDrawn asks the draw index how many entries lie in a fixed area. The replacing functions are
 * handed the unique_ptr itself and can put another object behind it, so the tests reach through
 * the pointer anew after each call.
 */
#include "display/entity/ImageReplacement.h"

#include <gtest/gtest.h>

#include "display/entity/EntityImage.h"
#include "display/galleries/Gallery.h"
#include "display/images/Bitmap.h"
#include "display/images/SpriteFileWriter.h"
#include "display/images/TintManager.h"
#include "display/scene/DrawIndex.h"
#include "display/scene/Sprite.h"
#include "tests/display/CameraTest.h"

namespace {

// With a gallery "door" of six images: the n-th is 10 + n pixels wide and 4 high.
class ImageReplacement : public CameraTest {
  protected:
    ImageReplacement() {
        std::vector<SpriteImage> images;
        for (uint16_t i = 0; i < 6; ++i)
            images.push_back(MakePlainImage(uint16_t(10 + i), std::vector<uint16_t>(4u * (10u + i), uint16_t(i + 1))));
        game.Write("Images/door.s16", MakeSpriteFile(1, images));
        DirectoryManager::ReadFromConfigurationFiles();
        Show(plain, {0, 2000});
        image = std::make_unique<EntityImage>(GalleryFilePath("door"), 0, 100, Point{50, 2050}, 1, 0);
    }
    static size_t CountDrawn() {
        DrawIndex::Get().Update();
        std::vector<DrawIndex::Entry> found;
        DrawIndex::Get().Find({0, 2000, 400, 2300}, found);
        return found.size();
    }

    std::unique_ptr<EntityImage> image;
};

}  // namespace

TEST_F(ImageReplacement, KeepsWhatLiesOnTheImage) {
    image->SetOverlayGallery(GalleryFilePath("door"), 2);
    ASSERT_TRUE(image->SetOverlayImage(5, 1, 2));
    image->AddLine({60, 2060}, {90, 2070}, {});
    // The image with its overlay is one entry and the line is the other, which is why ClearLines
    // later brings the count down to 1.
    ASSERT_EQ(CountDrawn(), 2u);

    GiveOwnPixels(image, false);
    ASSERT_FALSE(image->galleryByName);
    ASSERT_TRUE(image->sprite->layers[1].bitmap);
    EXPECT_TRUE(image->sprite->layers[1].shown);
    // The width tells which image of the gallery this is: 10 + 5 = 15.
    EXPECT_EQ(image->sprite->layers[1].bitmap->GetWidth(), 15);
    EXPECT_EQ(image->overlayImage, 5);
    EXPECT_EQ(CountDrawn(), 2u);

    GiveSharedPixels(image);
    EXPECT_TRUE(image->SetOverlayImage(4, 1, 2));
    image->ClearLines();
    EXPECT_EQ(CountDrawn(), 1u);
}

TEST_F(ImageReplacement, LeavesOneTintedImage) {
    TintManager red;
    red.BuildTintTable(200, 128, 128, 128, 128);
    ASSERT_TRUE(image->SetBase(2));
    // Base 2 and pose 1 lead to image 3, which is 10 + 3 = 13 pixels wide. Tinting leaves only
    // that one.
    ASSERT_TRUE(image->ShowPose(1));
    TintImage(image, &red, true);
    EXPECT_EQ(image->imageSize.width, 13) << "the image of the pose base";
    EXPECT_EQ(image->imageCount, 1u);
    EXPECT_EQ(image->tint.red, 200);
    TintFirstImage(image, nullptr);
    EXPECT_EQ(image->imageSize.width, 13) << "all that is left";
}

TEST_F(ImageReplacement, KnowsWideGalleries) {
    EXPECT_FALSE(image->UsesWideFormat());
    const uint32_t pixel = 0xFF0000FF;
    const RgbaImage wide[] = {{&pixel, 1, 1}};
    ASSERT_TRUE(WriteS32File(game / "Images/glass.s32", wide));
    ASSERT_TRUE(image->SetGallery(GalleryFilePath("glass"), 0, 0, true));
    EXPECT_TRUE(image->UsesWideFormat());
}
