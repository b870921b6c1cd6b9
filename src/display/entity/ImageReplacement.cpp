/*
 * Swaps an EntityImage that draws from a shared gallery for a ClonedEntityImage with pixels of its
 * own, or back, and puts tints on either sort. A swap builds a finished copy first, tints its
 * pixels if need be, and hands it to ReplaceImage, which carries over the link to the cameras, the
 * overlays and the lines. A throw while copying thus leaves the caller's pointer as it was.
 * ReplaceGallery and the tinting of shared images change the image in place instead. The last two
 * functions keep the tint layout of old archives.
 */
#include "display/entity/ImageReplacement.h"

#include <algorithm>
#include <array>
#include <utility>

#include "common/Dialect.h"
#include "display/cameras/MainCamera.h"
#include "display/entity/ClonedEntityImage.h"
#include "display/galleries/Gallery.h"
#include "display/images/Bitmap.h"
#include "display/images/TintManager.h"
#include "display/scene/Sprite.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "world/World.h"

namespace {

// Images count from the first one of the file in one sort of image, and from the first one copied in the other.
void CopyPose(EntityImage& copy, const EntityImage& image) {
    // With base 10 and pose 13 in the image, a copy with base 0 and five images gets pose 3, and a
    // copy with one image gets 0. A count of 0 is caught first, as the subtraction would wrap.
    const uint32_t last = copy.imageCount == 0 ? 0 : copy.baseImage + copy.imageCount - 1;
    copy.poseImage = std::min(copy.baseImage + (image.poseImage - image.baseImage), last);
    copy.currentImage = std::min(copy.baseImage + (image.currentImage - image.baseImage), last);
    copy.UpdateImage();
}

void CopyAnimation(EntityImage& copy, const EntityImage& image) {
    copy.animation = image.animation;
    copy.animationLength = image.animationLength;
    copy.animationPosition = image.animationPosition;
    copy.animationRate = image.animationRate;
    copy.animationTick = image.animationTick;
}

void TintPixels(EntityImage& image, TintManager& tint) {
    if (!image.sprite->gallery) return;
    for (Bitmap& bitmap : image.sprite->gallery->GetBitmaps()) bitmap.ApplyTint(tint);
}

void SetTint(EntityImage& image, const TintManager* tint) {
    image.tinted = tint != nullptr;
    image.tint = {};
    if (tint) {
        const TintParameters& amounts = tint->GetParameters();
        // The raw amounts are kept so that GiveOwnPixels can build the same table again later.
        image.tint = {amounts.rawRed, amounts.rawGreen, amounts.rawBlue, amounts.rawRotation, amounts.rawSwap};
    }
    image.ApplyTint();
}

enum class Copied { All, First, PoseBase };

std::unique_ptr<EntityImage> CopyWithOwnPixels(const EntityImage& image, Copied copied) {
    // A gallery that came later may lack the pose.
    const uint32_t pose = image.poseImage - image.baseImage;
    // For base 10, pose 13 and five images this skips 3, so the single image copied is that of the
    // pose base. A pose outside the count, also one wrapped from below the base, skips none.
    const uint32_t skipped = copied == Copied::PoseBase && pose < image.imageCount ? pose : 0;
    auto copy = std::make_unique<ClonedEntityImage>(image.galleryName, image.GetPlane(), image.position,
                                                    image.GetBaseImage() + skipped, copied == Copied::All ? 0 : 1,
                                                    image.blockSize);
    if (copied == Copied::All) {
        CopyPose(*copy, image);
        CopyAnimation(*copy, image);
    }
    copy->TakeLook(image);
    return copy;
}

std::unique_ptr<EntityImage> CopyWithSharedPixels(const EntityImage& image) {
    auto copy = std::make_unique<EntityImage>(image.galleryName, 0, image.GetPlane(), image.position,
                                              image.GetBaseImage(), int32_t(image.auxImage2));
    copy->SetBlockSize(image.blockSize);
    CopyPose(*copy, image);
    copy->TakeLook(image);
    return copy;
}

void ReplaceImage(std::unique_ptr<EntityImage>& image, std::unique_ptr<EntityImage> copy) {
    if (image->linked)
        copy->LinkToCamera(true);
    else
        copy->Unlink();
    copy->TakeOverlaysAndLines(*image);
    // The old one goes last: a camera that follows the agent finds the new one by then.
    const std::unique_ptr<EntityImage> old = std::exchange(image, std::move(copy));
}

void ReplaceWithTinted(std::unique_ptr<EntityImage>& image, TintManager* tint, Copied copied) {
    std::unique_ptr<EntityImage> copy = CopyWithOwnPixels(*image, copied);
    // The pixels are tinted before ReplaceImage can link the copy to the cameras.
    if (tint) TintPixels(*copy, *tint);
    SetTint(*copy, tint);
    ReplaceImage(image, std::move(copy));
}

bool HasOldTint(const QuillarksArchive& archive) {
    return theDialect == Dialect::Brinelings && archive.GetVersion() < Since::NoBrinelingsForm;
}

}  // namespace

void GiveOwnPixels(std::unique_ptr<EntityImage>& image, bool onlyFirst) {
    if (!image) return;
    const Copied copied = onlyFirst ? Copied::First : Copied::All;
    if (!image->tinted) return ReplaceImage(image, CopyWithOwnPixels(*image, copied));
    // The copy is made anew from the gallery's name, so the table is rebuilt from the kept amounts
    // and applied to the new pixels.
    const TintAmounts amounts = image->tint;
    TintManager tint;
    tint.BuildTintTable(amounts.red, amounts.green, amounts.blue, uint8_t(amounts.rotation), uint8_t(amounts.swap));
    ReplaceWithTinted(image, &tint, copied);
}

void GiveSharedPixels(std::unique_ptr<EntityImage>& image) {
    if (image && !image->galleryByName) ReplaceImage(image, CopyWithSharedPixels(*image));
}

bool ReplaceGallery(EntityImage& image, const FilePath& file, uint32_t firstImage) {
    // The file may lack what is shown now. Until that is known, it is the image that every file has.
    const uint32_t shown = std::exchange(image.currentImage, 0);
    bool isReplaced = false;
    try {
        isReplaced = image.SetGallery(file, firstImage, 0, false);
    } catch (...) {
        // Undoes the exchange above, so that a failed load leaves the shown image as it was.
        image.currentImage = shown;
        throw;
    }
    // One with pixels of its own has begun anew.
    if (!isReplaced || image.galleryByName) image.currentImage = shown;
    if (!isReplaced) return false;

    // Nobody knows yet how many images a whole picture will be cut into.
    Gallery* const gallery = image.sprite->gallery.get();
    if (gallery->awaitingSplit)
        image.UpdateImage();
    else
        image.OnGalleryChanged(gallery);
    if (image.linked) GetMainCamera().ReaddEntityImage(&image);
    return true;
}

void TintFirstImage(std::unique_ptr<EntityImage>& image, TintManager* tint) {
    if (image) ReplaceWithTinted(image, tint, Copied::First);
}

void TintImage(std::unique_ptr<EntityImage>& image, TintManager* tint, bool onlyPoseBase) {
    if (!image) return;
    // Pixels of a shared gallery must stay as they are for its other users, so such an image goes
    // on to the tinting in place below.
    if (onlyPoseBase || !image->galleryByName)
        return ReplaceWithTinted(image, tint, onlyPoseBase ? Copied::PoseBase : Copied::All);
    const Gallery* const gallery = image->sprite->gallery.get();
    // A gallery of 20 images and a base of 12 leave 8. With no image past the base the old count
    // stays, as the subtraction could wrap.
    if (gallery && gallery->imageCount > image->baseImage) image->imageCount = gallery->imageCount - image->baseImage;
    SetTint(*image, tint);
}

void WriteOldTint(QuillarksArchive& archive, const EntityImage* image) {
    if (!HasOldTint(archive)) return;
    const TintAmounts amounts = image && image->tinted ? image->tint : TintAmounts();
    // The -1 says that amounts follow instead of the number of a world tint; ReadOldTint takes the
    // same six values.
    archive.Write(std::array<int32_t, 6>{-1, amounts.red, amounts.green, amounts.blue, amounts.rotation, amounts.swap});
}

bool ReadOldTint(QuillarksArchive& archive, TintManager& tint) {
    if (!HasOldTint(archive)) return false;
    // The number of a tint of the world, or the amounts themselves.
    const auto number = archive.Get<int32_t>();
    // Read even when the number decides, so that the archive stands behind all six values either
    // way.
    const auto amounts = archive.Get<std::array<int32_t, 5>>();
    if (number != -1) {
        tint = theWorld->GetTint(number);
        return true;
    }
    // A -1 among the amounts stands for no tint.
    if (std::ranges::find(amounts, -1) != amounts.end()) return false;
    tint.BuildTintTable(int16_t(amounts[0]), int16_t(amounts[1]), int16_t(amounts[2]), uint8_t(amounts[3]),
                        uint8_t(amounts[4]));
    return true;
}
