/*
 * Checks that entity images survive being written to an archive and read back, in the present
 * format, in older ones and in each dialect. Most tests build an image from sprite files made on
 * the spot, send it through Store() and compare the copy. Others write records by hand as older
 * versions had them and read those. The archive refers to galleries by file name, whereas clones
 * carry their own pixels, so several tests change or delete the files between making an image and
 * reading it.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <sstream>

#include "common/Dialect.h"
#include "display/entity/ClonedEntityImage.h"
#include "display/galleries/Gallery.h"
#include "display/images/Bitmap.h"
#include "display/images/Resampling.h"
#include "display/images/SpriteFileWriter.h"
#include "display/scene/Sprite.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "platform/Files.h"
#include "tests/display/OldImages.h"
#include "tests/display/SpriteBytes.h"
#include "tests/persistence/GameFolder.h"
#include "tests/Programs.h"

using testing::HasSubstr;

namespace {

class EntityImageArchive : public testing::Test {
  protected:
    EntityImageArchive() {
        LoadEngineCatalogue();
        DirectoryManager::ReadFromConfigurationFiles();
    }
    // The dialect is global and would otherwise leak into the tests that follow.
    ~EntityImageArchive() override { theDialect = Dialect::Standard; }

    // The n-th image is n + 1 pixels wide and has the colour n + 1.
    FilePath WriteSprites(const std::string& name, uint16_t count = 8) const {
        std::vector<SpriteImage> images;
        // Counted from 0 as the images are, number 5 is 6 pixels wide. A width is thus enough to
        // tell which image is shown.
        for (uint16_t i = 1; i <= count; ++i) images.push_back(MakePlainImage(i, std::vector<uint16_t>(i, i)));
        game.Write("Images/" + name, MakeSpriteFile(1, images));
        return {name, ImagesDirectory};
    }

    // Written and read, with a number behind it that shows whether both took the same bytes.
    static std::unique_ptr<EntityImage> Store(const EntityImage& image, int32_t version) {
        std::stringstream stream;
        QuillarksArchive writer(stream, version);
        writer.WriteObject(&image);
        writer.Write(int32_t(4711));
        writer.Close();
        // The reader is not told the version and has to learn it from the stream.
        QuillarksArchive reader(stream);
        std::unique_ptr<EntityImage> copy;
        // The object made is of the class named in the stream, so a ClonedEntityImage may come
        // back through this pointer to its base.
        reader.ReadObject(copy);
        // EXPECT rather than ASSERT, because ASSERT cannot be used in a function that returns a
        // value.
        EXPECT_EQ(reader.Get<int32_t>(), 4711) << version;
        return copy;
    }

    GameFolder game;
};

}  // namespace

TEST_F(EntityImageArchive, HoldsTheWholeImage) {
    // Five images from number 2 on belong to it. With base 1, pose 2 is image 2 + 1 + 2 = 5.
    EntityImage image(WriteSprites("door.s16"), 5, 100, {7, 8}, 2, 4);
    EXPECT_TRUE(image.SetBase(1));
    // After 255 comes the index of the frame to go on with, here the second.
    const uint8_t frames[] = {2, 1, 255, 1};
    image.SetAnimation(frames, 4);
    image.animationRate = 2;
    // At a rate of 2 two steps show the first frame, image 5. The copy needs two more to reach the
    // second, image 4, which shows that it goes on where the original stood.
    for (int i = 0; i < 2; ++i) image.StepAnimation();
    image.SetOverlayGallery(WriteSprites("coat.s16"), 3);
    image.SetAlpha(50, true);
    image.tinted = true;
    image.tint = {1, 2, 3, 4, 5};
    image.SetScale(1.5f, true);
    image.SetRotation(90);
    image.SetRotationPivot(Vector2{1, 2});
    image.SetOutline(9, 8, 7, 6);
    image.SetShadow(3, {4, -5}, true);
    ShaderParameters parameters{};
    // A high index shows that the parameters are stored at least this far.
    parameters[63] = 0.5f;
    image.SetShader("glow", parameters);
    image.SetShaderBleed({1, 2, 3, 4});

    const auto copy = Store(image, QuillarksArchive::CurrentVersion);
    EXPECT_EQ(copy->galleryName, image.galleryName);
    // The copy finds the gallery that is already loaded and shares it, and so its bitmaps are the
    // same objects.
    EXPECT_EQ(copy->sprite->gallery.get(), image.sprite->gallery.get());
    EXPECT_EQ(copy->sprite->GetCurrentBitmap(), image.sprite->GetCurrentBitmap());
    EXPECT_EQ(copy->sprite->bound, image.sprite->bound);
    EXPECT_EQ(copy->sprite->plane, 100);
    EXPECT_EQ(copy->imageCount, 5u);
    EXPECT_EQ(copy->currentImage, 5u);
    copy->StepAnimation();
    copy->StepAnimation();
    EXPECT_EQ(copy->currentImage, 4u);
    // This succeeds only if the overlay gallery with number 3 was restored as well.
    EXPECT_TRUE(copy->SetOverlayImage(2, 1, 3));
    EXPECT_EQ(copy->tint, image.tint);
    // The test never applied the tint to the original's sprite, so reading must have done it for
    // the copy.
    EXPECT_FALSE(copy->sprite->tint.neutral);
    EXPECT_EQ(copy->GetLook().shadowOffsetY, -5);
    EXPECT_EQ(copy->GetLook().shader.parameters, parameters);
    EXPECT_TRUE(copy->GetLook() == image.GetLook());
}

// Worlds were lost to one script that had divided by nearly nothing.
TEST_F(EntityImageArchive, OutlivesAScaleThatIsNoNumber) {
    EntityImage image(WriteSprites("door.s16"), 0, 0, {}, 2, 0);
    for (const float factor : {std::numeric_limits<float>::infinity(), std::nanf("")}) {
        image.SetScale(factor, true);
        // SetScale() drops such a factor and leaves the sprite unscaled.
        EXPECT_FALSE(image.sprite->look.scaled);
        EXPECT_FALSE(Store(image, QuillarksArchive::CurrentVersion)->sprite->look.scaled);
        // As older programs have written it.
        image.sprite->look.scaled = true;
        image.sprite->look.scale = factor;
        // The look was set directly, past the check in SetScale(), so here the way through the
        // archive has to drop the factor.
        EXPECT_FALSE(Store(image, QuillarksArchive::CurrentVersion)->sprite->look.scaled);
    }
}

TEST_F(EntityImageArchive, ReadsWhatItWritesInEveryVersionAndDialect) {
    for (const Dialect dialect : {Dialect::Standard, Dialect::Mossbrook, Dialect::Brinelings}) {
        // Writing and reading both look at this global, so it has to be set before either.
        theDialect = dialect;
        const FilePath sprites = WriteSprites("door.s16");
        EntityImage image(sprites, 0, 0, {}, 1, 0);
        image.SetStretch({20, 10}, true);
        image.SetShader("glow", {});
        ClonedEntityImage clone(sprites, 0, {}, 2, 4);
        // The clone owns images 2 to 5 and pose 1 is image 3, which is 4 pixels wide.
        EXPECT_TRUE(clone.ShowPose(1));
        for (int32_t version = QuillarksArchive::CompatibleVersion; version <= QuillarksArchive::CurrentVersion;
             ++version) {
            // Standard and Mossbrook store a stretch only from Since::Effects on and lose it in
            // older versions. Brinelings keep it in each version tried here.
            EXPECT_EQ(Store(image, version)->sprite->look.sized,
                      dialect == Dialect::Brinelings || version >= Since::Effects)
                << version;
            const auto copy = Store(clone, version);
            EXPECT_EQ(copy->GetBaseImage(), 2u);
            EXPECT_EQ(copy->imageSize.width, 4) << version << " " << int32_t(dialect);
        }
    }
}

TEST_F(EntityImageArchive, BakesTintsForOldVersions) {
    EntityImage image(WriteSprites("door.s16"), 0, 0, {}, 2, 0);
    // Pose 3 is image 2 + 3 = 5, so a width of 6 below shows that the pose outlives the change of
    // class.
    EXPECT_TRUE(image.ShowPose(3));
    image.tinted = true;
    image.tint = {255, 128, 128, 128, 128};
    EXPECT_STREQ(Store(image, Since::Tints)->GetClassName(), "EntityImage");
    // One version earlier there is no room for a tint. The image is written as a clone whose
    // pixels are already coloured.
    const auto copy = Store(image, Since::Tints - 1);
    ASSERT_STREQ(copy->GetClassName(), "ClonedEntityImage");
    EXPECT_EQ(copy->imageSize.width, 6);
    // The pixel value 6 has nothing in the high bits, where red lies, so more than 0x7800 can only
    // come from the tint. The original must keep its 6, as writing may not touch it.
    EXPECT_GT(copy->sprite->GetCurrentBitmap()->GetPixels()[0], 0x7800);
    EXPECT_EQ(image.sprite->GetCurrentBitmap()->GetPixels()[0], 6);
    // A tint of 128 throughout changes nothing, so there is nothing to bake and the class stays.
    image.tint = {128, 128, 128, 128, 128};
    EXPECT_STREQ(Store(image, Since::Tints - 1)->GetClassName(), "EntityImage");
}

TEST_F(EntityImageArchive, HoldsPixelsOfClonesWithoutTheirFile) {
    const FilePath sprites = WriteSprites("door.s16");
    ClonedEntityImage image(sprites, 0, {}, 2, 1);
    auto pixels = std::make_unique<uint32_t[]>(3);
    pixels[0] = MakePixel(255, 0, 0, 100);
    pixels[1] = MakePixel(0, 0, 0);
    pixels[2] = MakePixel(255, 255, 255, 200);
    // Copied now, because the pixels are moved into the bitmap next.
    const std::vector<uint32_t> expected(pixels.get(), pixels.get() + 3);
    image.sprite->GetCurrentBitmap()->SetPixels32(std::move(pixels), 3, 1);
    // Without the file the copy can get its pixels from nowhere but the archive.
    ASSERT_TRUE(platform::DeleteFile(sprites.GetFullPath()));

    const auto copy = Store(image, Since::AllPixels);
    EXPECT_EQ(std::vector(copy->sprite->GetCurrentBitmap()->GetPixels32(),
                          copy->sprite->GetCurrentBitmap()->GetPixels32() + 3),
              expected);
    const auto reduced = Store(image, Since::AllPixels - 1);
    const uint16_t* const words = reduced->sprite->GetCurrentBitmap()->GetPixels();
    // In 16 bits, 0 stands for transparent. Alpha 100 therefore becomes 0 and alpha 200 fully
    // opaque, while opaque black turns into 0x0821, the darkest grey, so that it does not vanish.
    EXPECT_EQ(std::vector(words, words + 3), (std::vector<uint16_t>{0, 0x0821, 0xFFFF}));

    // Where a file has fewer images than there were, the others are empty.
    image.sprite->gallery->MakeBitmaps(2);
    EXPECT_EQ(Store(image, QuillarksArchive::CurrentVersion)->sprite->gallery->imageCount, 2u);
}

TEST_F(EntityImageArchive, HoldsImagesHoweverLargeTheyWereMade) {
    // 200 pixels in rows of 100 make the image 2 pixels high, and 170 times that is 17000 x 340.
    game.Write("Images/wall.s16", MakeSpriteFile(1, {MakePlainImage(100, std::vector<uint16_t>(200, 5))}));
    ClonedEntityImage image({"wall.s16", ImagesDirectory}, 0, {}, 0, 1);
    const std::span<Bitmap> bitmaps = image.sprite->gallery->GetBitmaps();
    ResampleBitmaps(bitmaps, 170);
    // Resampling works on the bitmaps alone, so the image has to be told its new size.
    image.imageSize = {bitmaps[0].GetWidth(), bitmaps[0].GetHeight()};
    ASSERT_EQ(image.imageSize, (Size{17000, 340}));
    EXPECT_EQ(Store(image, QuillarksArchive::CurrentVersion)->imageSize, image.imageSize);
    // That would take all memory.
    bitmaps[0].SetPixels32(std::make_unique<uint32_t[]>(256), 16, 16);
    // 16000 x 16000 pixels of four bytes would be about a gigabyte, so the bitmap is left as it
    // was.
    ResampleBitmaps(bitmaps, 1000);
    EXPECT_EQ(bitmaps[0].GetWidth(), 16);
}

// A process tells the user about each file once: this has one of its own.
TEST_F(EntityImageArchive, ReportsMissingFilesOnceAndKeepsTheirNames) {
    const auto report = [&] {
        const FilePath sprites = WriteSprites("door.s16");
        EntityImage image(sprites, 0, 0, {}, 2, 0);
        EXPECT_TRUE(image.ShowPose(4));
        WriteSprites("door.s16", 3);
        // The gallery is read again, but the image is not told, so it still asks for number 6
        // where now only 0 to 2 exist.
        ASSERT_TRUE(image.sprite->gallery->Reload());
        testing::internal::CaptureStderr();
        EXPECT_EQ(Store(image, QuillarksArchive::CurrentVersion)->imageSize.width, 3);  // the first image stands in
        EXPECT_NE(testing::internal::GetCapturedStderr(), "");

        EntityImage lost(WriteSprites("lamp.s16"), 0, 0, {}, 2, 0);
        // The sprite lets go of its gallery and the file is deleted, so reading has only the name
        // to go by.
        lost.sprite->gallery.reset();
        ASSERT_TRUE(platform::DeleteFile("Images/lamp.s16"));
        testing::internal::CaptureStderr();
        const auto copy = Store(lost, QuillarksArchive::CurrentVersion);
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("lamp.s16"));
        EXPECT_EQ(copy->sprite->gallery, nullptr);
        testing::internal::CaptureStderr();
        // An image that lost its gallery can be written again. Its name and numbers have to pass
        // through this second round too, without another message.
        const auto second = Store(*copy, QuillarksArchive::CurrentVersion);
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
        EXPECT_EQ(second->baseImage, 2u);
        // Once the file is back, the kept name and number lead to image 2 again, which is 3 pixels
        // wide.
        WriteSprites("lamp.s16");
        EXPECT_EQ(Store(*second, QuillarksArchive::CurrentVersion)->imageSize.width, 3);
    };
    EXPECT_EQ(RunInProcess([&] {
                  report();
                  // Failures in the other process are not counted in this one, so they come back
                  // as its exit code.
                  return int(HasFailure());
              }),
              0);
}

TEST_F(EntityImageArchive, ReadsOldRecords) {
    const FilePath sprites = WriteSprites("door.s16");
    const OldGallery gallery;
    // Each of the first three is the last version before a change, so both sides of each limit are
    // read.
    const int32_t versions[] = {Since::Oldest - 1, Since::OwnPixels - 1, Since::PresentAlpha - 1, Since::PresentAlpha};
    for (const int32_t version : versions) {
        std::stringstream stream;
        QuillarksArchive writer(stream, version);
        WriteOldRecord(writer, sprites, version >= Since::OwnPixels);
        // Before Since::OwnPixels the gallery is an object of its own behind the image, and
        // leaving it out would shift all that follows.
        if (version < Since::OwnPixels) writer.WriteObject(&gallery);
        writer.Write(int32_t(4711));
        writer.Close();
        QuillarksArchive reader(stream);
        ClonedEntityImage clone;
        EntityImage plain;
        // Records that bring their own gallery are read by the clone, since their pixels are not
        // in the sprite file.
        EntityImage& image = version < Since::OwnPixels ? clone : plain;
        ASSERT_EQ(image.Read(reader), version >= Since::Oldest);
        // A refused record leaves the reader somewhere inside it, so nothing after it can be
        // checked.
        if (version < Since::Oldest) continue;
        EXPECT_EQ(reader.Get<int32_t>(), 4711) << version;
        EXPECT_EQ(image.position, (Point{7, 8}));
        EXPECT_EQ(image.GetLook().transparency, version >= Since::PresentAlpha ? 99 : 0);
        // A width of 4 belongs to image 3 of the sprite file. The older records get their size
        // from the OldGallery instead.
        EXPECT_EQ(image.imageSize.width, version < Since::OwnPixels ? 2 : 4);
        EXPECT_EQ(image.GetBaseImage(), version < Since::OwnPixels ? 6u : 1u);
    }
}

// They had one effect for each image, by its number.
TEST_F(EntityImageArchive, KeepsTheTransparencyOfBrinelings) {
    theDialect = Dialect::Brinelings;
    const FilePath sprites = WriteSprites("door.s16");
    // The cast gives both elements the same type, without which the list could not be deduced.
    for (const int32_t version : {Since::PresentAlpha - 1, int32_t(Since::PresentAlpha)}) {
        std::stringstream stream;
        QuillarksArchive writer(stream, version);
        WriteOldRecord(writer, sprites, true);
        // These values follow the old record in the order in which Read() takes them. The 100
        // further down is the transparency expected at the end.
        for (const int32_t number : {1, 101, 0, 0}) writer.Write(number);  // there is one: alpha
        writer.Write(1.0f);
        for (const int16_t number : {100, 0}) writer.Write(number);
        writer.Write(Point{});
        for (const int16_t number : {0, 0}) writer.Write(number);
        writer.Close();
        QuillarksArchive reader(stream);
        EntityImage image;
        ASSERT_TRUE(image.Read(reader));
        const auto copy = Store(image, QuillarksArchive::CurrentVersion);
        // The image read from the old record and its copy in the present format must agree.
        for (const EntityImage* const each : std::initializer_list<const EntityImage*>{&image, copy.get()}) {
            EXPECT_TRUE(each->GetLook().faded) << version;
            EXPECT_EQ(each->GetLook().transparency, 100) << version;
        }
    }
}

// Unlike an image whose file was lost, this one has not even a name that could be written.
TEST_F(EntityImageArchive, RefusesImagesWithoutAGallery) {
    EXPECT_THROW(Store(EntityImage(), QuillarksArchive::CurrentVersion), EntityImage::EntityImageException);
}
