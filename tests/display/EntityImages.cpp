/*
 * Checks how entity images choose, animate, replace and place the pictures they show, and where
 * they can be hit. An image shows a range of its own within a gallery that others may share: the
 * number on show is the first image plus a base plus a pose. The tests call the setters and then
 * look at the image's numbers, at its sprite or at single pixels. Sprite files with images of
 * different widths make it visible which one is on show. Clones, which own their pixels, are tried
 * as well.
 */
#include "common/Dialect.h"
#include "display/entity/EntityImage.h"

#include <gtest/gtest.h>

#include <functional>
#include <numeric>

#include "display/entity/ClonedEntityImage.h"
#include "display/entity/ImageReplacement.h"
#include "display/galleries/Gallery.h"
#include "display/images/Bitmap.h"
#include "display/scene/Sprite.h"
#include "tests/display/SpriteBytes.h"
#include "tests/Support.h"

namespace {

class EntityImages : public testing::Test {
  protected:
    EntityImages() { LoadEngineCatalogue(); }
    // One test changes this global, which would otherwise reach the next ones.
    ~EntityImages() override { theDialect = Dialect::Standard; }

    // Images of one colour each; the n-th is 10 + n pixels wide and 4 high.
    FilePath WriteSprites(const std::string& name, uint16_t count) const {
        std::vector<SpriteImage> images;
        for (uint16_t i = 0; i < count; ++i)
            images.push_back(MakePlainImage(uint16_t(10 + i), std::vector<uint16_t>(4u * (10u + i), uint16_t(i + 1))));
        return {folder.Write(name, MakeSpriteFile(1, images)), AnyPath};
    }
    FilePath WritePicture(const std::string& name, Size size) const {
        Bitmap picture;
        picture.SetSize(size.width, size.height);
        auto pixels = std::make_unique<uint16_t[]>(picture.GetPixelCount());
        // Each pixel is numbered from 1, row by row, so its value tells where in the picture it
        // came from.
        std::iota(pixels.get(), pixels.get() + picture.GetPixelCount(), uint16_t(1));
        picture.SetPixels(std::move(pixels));
        EXPECT_TRUE(picture.SaveAsBmp(folder / name));
        return {folder / name, AnyPath};
    }
    // Lists the image on show after each step, which makes a whole animation comparable as one
    // string.
    static std::string Play(EntityImage& image, int32_t ticks) {
        std::string shown;
        for (int32_t i = 0; i < ticks; ++i) {
            image.StepAnimation();
            shown += std::to_string(image.currentImage) + " ";
        }
        return shown;
    }

    TestFolder folder;
};

}  // namespace

TEST_F(EntityImages, ShowPosesOfTheirOwnPartOfAGallery) {
    // Five images from number 2 on are its own, so its poses 0 to 4 are images 2 to 6 of the nine.
    EntityImage image(WriteSprites("Door.s16", 9), 5, 100, {7, 8}, 2, 3);
    EXPECT_EQ(image.imageSize, (Size{12, 4}));
    // The right and bottom edges lie one further than the size: 7 + 12 + 1 = 20 and 8 + 4 + 1 =
    // 13.
    EXPECT_EQ(image.sprite->bound, (Rect{7, 8, 20, 13}));
    EXPECT_EQ(image.sprite->plane, 100);
    EXPECT_TRUE(image.ShowPose(4));
    EXPECT_EQ(image.currentImage, 6u);
    EXPECT_FALSE(image.ShowPose(5));  // in the gallery, but not the image's own
    EXPECT_FALSE(image.ShowPose(-1));
    // The base shifts the poses: pose 1 is now 2 + 3 + 1 = 6, the last of its own, and pose 2
    // would be 7. A base of 5 would leave not even pose 0.
    EXPECT_TRUE(image.SetBase(3));
    EXPECT_FALSE(image.SetBase(5));
    EXPECT_TRUE(image.ShowPose(1));
    EXPECT_FALSE(image.ShowPose(2));
    EXPECT_EQ(image.currentImage, 6u);
    EXPECT_EQ(image.GetBaseImage(), 2u);

    theDialect = Dialect::Mossbrook;
    // This dialect accepts a base beyond the end. The image then shows number 0 of the gallery, 10
    // pixels wide.
    EXPECT_TRUE(image.SetBase(50));
    EXPECT_TRUE(image.ShowPose(2));
    EXPECT_EQ(image.imageSize, (Size{10, 4}));
}

TEST_F(EntityImages, PlayAnimations) {
    EntityImage image(WriteSprites("door.s16", 6), 5, 0, {}, 1, 0);
    const auto start = [&](std::vector<uint8_t> frames) { image.SetAnimation(frames.data(), frames.size()); };
    // The first image is 1, so frame 1 shows image 2. Without a 255 the last frame stays. With one
    // the animation starts again, at the index that follows it if there is one: after 2 3 4, index
    // 1 leads on to 3 4 3.
    const struct {
        std::vector<uint8_t> frames;
        const char* shown;
    } cases[] = {
        {{1, 2, 3}, "2 3 4 4 4 4 "},       {{1, 2, 3, 255}, "2 3 4 2 3 4 "}, {{1, 2, 3, 255, 1}, "2 3 4 3 4 3 "},
        {{1, 9, 2}, "2 1 3 3 3 3 "},        // the first image stands in for one that is missing
        {{1, 2, 255, 77}, "2 3 2 3 2 3 "},  // leads nowhere
    };
    for (const auto& test : cases) {
        start(test.frames);
        EXPECT_EQ(Play(image, 6), test.shown);
    }
    image.animationRate = 3;
    image.animationTick = 0;
    // At a rate of 3 the image from before stays for two steps. The third shows frame 0, which is
    // image 1, and the sixth frame 1, which is image 2.
    start({0, 1});
    EXPECT_EQ(Play(image, 6), "3 3 1 1 1 2 ");
    EXPECT_TRUE(image.IsAnimationOver());

    // What is no animation ends the one before.
    start({1});
    // It begins with the jump, so there is no frame to show.
    start({255, 0});
    EXPECT_TRUE(image.IsAnimationOver());
    start({1});
    // 101 frames are too many to be taken.
    start(std::vector<uint8_t>(101));
    EXPECT_TRUE(image.IsAnimationOver());
}

TEST_F(EntityImages, KeepTheirBaseWhenTheAnimationWouldLackImages) {
    EntityImage image(WriteSprites("door.s16", 5), 0, 0, {}, 0, 0);
    // The highest frame is 2 and the gallery ends at image 4. Base 2 just fits, while base 3 would
    // need image 5, so it is refused and the old one kept.
    const uint8_t frames[] = {0, 2, 255, 0};
    image.SetAnimation(frames, 4);
    EXPECT_TRUE(image.SetBase(2));
    EXPECT_FALSE(image.SetBase(3));
    EXPECT_EQ(image.poseImage, 2u);
    // Index 1 is the 255 itself, so the jump would lead to itself for ever.
    const uint8_t endless[] = {0, 255, 1};
    EXPECT_FALSE(image.CanAnimate(endless));
}

TEST_F(EntityImages, ChangeTheirGalleryOrKeepTheOldOne) {
    EntityImage image(WriteSprites("door.s16", 5), 0, 0, {}, 0, 0);
    const Gallery* const first = image.sprite->gallery.get();
    // A missing file throws and a path without a name only returns false. Both leave the old
    // gallery in place.
    EXPECT_ANY_THROW(image.SetGallery({folder / "none.s16", AnyPath}, 0, 0, true));
    EXPECT_FALSE(image.SetGallery({}, 0, 0, true));
    EXPECT_EQ(image.sprite->gallery.get(), first);
    image.tinted = true;
    // The name is compared without regard to case, so this is the gallery already loaded and no
    // second one.
    EXPECT_TRUE(image.SetGallery({folder / "DOOR.S16", AnyPath}, 1, 0, true));
    EXPECT_EQ(image.sprite->gallery.get(), first);
    // This change of gallery also takes the tint away.
    EXPECT_FALSE(image.tinted);
    EXPECT_EQ(image.imageCount, 4u);

    // The pose is missing in the new one: the caller is told, and the image shows something all the same.
    EXPECT_TRUE(image.ShowPose(4));
    EXPECT_THROW(image.SetGallery(WriteSprites("lamp.s16", 2), 1, 0, false), Gallery::GalleryException);
    EXPECT_EQ(image.currentImage, 1u);
    EXPECT_EQ(image.sprite->GetCurrentBitmap(), image.sprite->gallery->GetBitmap(1).get());
    EXPECT_ANY_THROW(EntityImage({folder / "none.s16", AnyPath}, 0, 0, {}, 0, 0));
}

TEST_F(EntityImages, CutWholePicturesIntoBlocks) {
    const FilePath picture = WritePicture("cards.bmp", {30, 20});
    EntityImage image(picture, 0, 0, {}, 0, 0);
    // A block without a width cannot be cut, so the picture stays whole.
    image.SetBlockSize({0, 5});
    EXPECT_EQ(image.imageSize, (Size{30, 20}));
    image.SetBlockSize({10, 10});
    EXPECT_EQ(image.imageSize, (Size{10, 10}));
    // Three blocks across and two down.
    EXPECT_EQ(image.sprite->gallery->imageCount, 6u);
    // Being told of a change must not undo the cut, or pose 5 would be missing below.
    EXPECT_TRUE(image.OnGalleryChanged(image.sprite->gallery.get()));
    EXPECT_TRUE(image.ShowPose(5));
    // Others find it cut.
    EXPECT_EQ(EntityImage(picture, 0, 0, {}, 3, 0).blockSize, (Size{10, 10}));
}

// Nobody else shows the picture, who could tell how it was cut.
TEST_F(EntityImages, ShowTheirBlockAlsoWithPixelsOfTheirOwn) {
    auto image = std::make_unique<EntityImage>(WritePicture("cards.bmp", {30, 20}), 0, 0, Point{}, 4, 0);
    image->SetBlockSize({10, 10});
    // The changes below take the pointer itself, so the image is looked up anew each time and not
    // kept across them.
    const auto getPixel = [&image] { return image->sprite->GetCurrentBitmap()->GetPixels()[0]; };
    const uint16_t first = getPixel();
    // Block 4 is the second of the lower row. Ten rows of 30 pixels and another 10 pixels lie
    // before it, so its first pixel was numbered 311.
    EXPECT_GT(first, 300) << "the first block begins with 1";
    // They are applied one after another to the same image, so each starts from the state the last
    // one left.
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"the first one", [&] { TintFirstImage(image, nullptr); }},
        {"all, from one", [&] { TintImage(image, nullptr, false); }},
        {"shared", [&] { GiveSharedPixels(image); }},
        {"its own", [&] { GiveOwnPixels(image, false); }},
        {"shared again", [&] { GiveSharedPixels(image); }},
    };
    for (const auto& [name, change] : changes) {
        change();
        EXPECT_EQ(image->imageSize, (Size{10, 10})) << name;
        EXPECT_EQ(getPixel(), first) << name;
    }
    // Of the six blocks only 4 and 5 belong to this image, so pose 1 is the last.
    EXPECT_TRUE(image->ShowPose(1));
    EXPECT_FALSE(image->ShowPose(2));
}

TEST_F(EntityImages, FitTheirNumbersToAChangedGallery) {
    const FilePath sprites = WriteSprites("door.s16", 9);
    EntityImage image(sprites, 5, 0, {}, 2, 8);
    EntityImage other(WriteSprites("lamp.s16", 1), 0, 0, {}, 0, 0);
    EXPECT_TRUE(image.ShowPose(4));
    WriteSprites("door.s16", 4);
    Gallery* const gallery = image.sprite->gallery.get();
    // The sprite has to let go of its bitmap before the gallery replaces it, or it would go on
    // showing one from before.
    image.ReleaseGalleryBitmaps(*gallery);
    EXPECT_EQ(image.sprite->GetCurrentBitmap(), nullptr);
    ASSERT_TRUE(gallery->Reload());
    // An image with another gallery is not concerned and says so.
    EXPECT_FALSE(other.OnGalleryChanged(gallery));
    EXPECT_TRUE(image.OnGalleryChanged(gallery));
    // Only images 0 to 3 are left. Number 6 is gone and so is 8, and both fall back to the first
    // of its own, 2. Of its range just 2 and 3 remain, which makes the count 2.
    EXPECT_EQ(image.currentImage, 2u);
    EXPECT_EQ(image.auxImage2, 2u);
    EXPECT_EQ(image.imageCount, 2u);
    EXPECT_EQ(image.imageSize.width, 12);
}

TEST_F(EntityImages, PutImagesOfFurtherGalleriesOnTop) {
    EntityImage image(WriteSprites("body.s16", 3), 0, 0, {}, 0, 0);
    // No gallery has the number 7 yet.
    EXPECT_FALSE(image.SetOverlayImage(0, 1, 7));
    image.SetOverlayGallery(WriteSprites("coat.s16", 2), 7);
    // The second number is the layer, and there is none with the number 4.
    EXPECT_FALSE(image.SetOverlayImage(0, 4, 7));
    EXPECT_TRUE(image.SetOverlayImage(1, 2, 7));
    const Sprite::Layer& layer = image.sprite->layers[2];
    EXPECT_TRUE(layer.shown);
    // Image 1 of the coat is 11 pixels wide. The image keeps the size of the body, as overlays do
    // not count towards it.
    EXPECT_EQ(layer.bitmap->GetWidth(), 11);
    EXPECT_EQ(image.imageSize.width, 10);
    EXPECT_TRUE(image.NeedsExtendedFormat());
    image.SetOverlayGallery(WriteSprites("hat.s16", 1), 7);
    // The bitmap belonged to the gallery that was replaced, so the layer must not keep it. It
    // stays shown but empty until another image is set.
    EXPECT_EQ(layer.bitmap, nullptr);
    image.SetOverlayImage(-1, 0, 0);
    EXPECT_FALSE(layer.shown);
}

// Each of these calls has to cope with a sprite that has neither gallery nor bitmap. Numbers may
// be set, but no pose or base is accepted and no point is hit.
TEST_F(EntityImages, DoWithoutAGallery) {
    EntityImage image({}, 0, 5, {1, 2}, 0, 0);
    image.SetPosition({3, 4});
    image.SetPlane(6);
    image.SetFloating(1, nullptr);
    image.SetScale(2, true);
    image.SetStretch({0, 0}, true);
    image.SetShadow(1, {}, true);
    image.SetAlpha(1, true);
    image.SetRotation(90);
    image.SetRotationPivot(Vector2{1, 1});
    image.SetOutline(1, 2, 3, 4);
    image.ClearOutline();
    image.ApplyTint();
    image.SetShader("glow", std::nullopt);
    image.SetBlockSize({1, 1});
    image.UpdateImage();
    EXPECT_FALSE(image.ShowPose(0));
    EXPECT_FALSE(image.SetBase(0));
    EXPECT_TRUE(image.IsPixelTransparent({3, 4}));
}

TEST_F(EntityImages, HaveATintOnlyWhenItChangesSomething) {
    EntityImage image(WriteSprites("door.s16", 1), 0, 0, {}, 0, 0);
    image.tinted = true;
    // 128 is the middle at which a value changes nothing, so such a tint is treated as none.
    image.tint = {128, 128, 128, 128, 128};
    image.ApplyTint();
    EXPECT_TRUE(image.sprite->tint.neutral);
    image.tint.rotation = 100;
    image.ApplyTint();
    EXPECT_FALSE(image.sprite->tint.neutral);
    // The factor is the distance from the middle: 128 - 100 = 28.
    EXPECT_EQ(image.sprite->tint.rotationFactor, 28);
}

TEST_F(EntityImages, AreHitWhereTheyAreSeen) {
    // An L of 3 x 2 pixels.
    const SpriteImage shape = MakePlainImage(3, {5, 0, 0,  //
                                                 5, 5, 5});
    const FilePath file(folder.Write("shape.s16", MakeSpriteFile(1, {shape})), AnyPath);
    // Makes a new image for each case and tests each point within its bound: '#' is hit, '.' is
    // not and '/' ends a row.
    const auto draw = [&](const std::function<void(EntityImage&)>& prepare) {
        EntityImage image(file, 0, 0, {100, 50}, 0, 0);
        prepare(image);
        const Rect bound = image.sprite->bound;
        std::string seen;
        // The bound reaches one further than the image, so its last row and column are left out.
        for (int32_t y = bound.top; y < bound.bottom - 1; ++y) {
            for (int32_t x = bound.left; x < bound.right - 1; ++x) seen += image.IsPixelTransparent({x, y}) ? '.' : '#';
            seen += '/';
        }
        // The last row is filled at the left in some of the shapes, so a hit test that reached one
        // pixel too far would show here.
        EXPECT_TRUE(image.IsPixelTransparent({bound.left - 1, bound.bottom - 2}));
        return seen;
    };
    EXPECT_EQ(draw([](EntityImage&) {}), "#../###/");
    EXPECT_EQ(draw([](EntityImage& image) { image.SetMirrored(true); }), "..#/###/");
    EXPECT_EQ(draw([](EntityImage& image) { image.SetFlipped(true); }), "###/#../");
    EXPECT_EQ(draw([](EntityImage& image) { image.SetScale(2, true); }), "##..../##..../######/######/");
    EXPECT_EQ(draw([](EntityImage& image) { image.SetStretch({3, 4}, true); }), "#../#../###/###/");
    // A clockwise quarter turn reads the columns from the bottom up: the left one, ##, becomes the
    // top row and the other two give #. each.
    EXPECT_EQ(draw([](EntityImage& image) { image.SetRotation(90); }), "##/#./#./");
    EXPECT_EQ(draw([](EntityImage& image) { image.SetRotation(180); }), "###/..#/");
    EXPECT_EQ(draw([](EntityImage& image) {
                  image.SetRotation(90);
                  image.SetRotationPivot(Vector2{0, 0});
              }),
              "##/#./#./");
    // A shadow is seen but not hit: neither the bound nor the answer changes.
    EXPECT_EQ(draw([](EntityImage& image) { image.SetShadow(0, {9, 9}, true); }), "#../###/");
}

TEST_F(EntityImages, OfTheirOwnStartAtTheImagesCopied) {
    const FilePath sprites = WriteSprites("door.s16", 9);
    // Images 5 and 6 of the file are copied. The base keeps its number in the file although the
    // clone has just two images.
    ClonedEntityImage image(sprites, 5, {1, 2}, 5, 2);
    EXPECT_EQ(image.GetBaseImage(), 5u);
    EXPECT_EQ(image.imageSize.width, 15);
    EXPECT_TRUE(image.ShowPose(1));
    EXPECT_FALSE(image.ShowPose(2));
    image.sprite->ClearWritableBitmaps();
    EXPECT_TRUE(image.IsPixelTransparent({2, 3}));
    // Clearing the clone's pixels must not reach the shared gallery, where image 6 can still be
    // hit.
    EXPECT_FALSE(EntityImage(sprites, 0, 5, {1, 2}, 6, 0).IsPixelTransparent({2, 3}));
    EXPECT_ANY_THROW(image.SetGallery({folder / "none.s16", AnyPath}, 0, 0, false));
    // The failed change has to leave the old name, or the clone would later be stored under a file
    // that does not exist.
    EXPECT_EQ(image.galleryName.GetName(), sprites.InLowerCase().GetName());
    image.tinted = true;
    image.tint = {0, 0, 0, 0, 0};
    image.ApplyTint();
    // Even a strong tint leaves the sprite of a clone neutral, unlike that of a plain image.
    EXPECT_TRUE(image.sprite->tint.neutral);
}
