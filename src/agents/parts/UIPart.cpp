/*
 * Keeps a writable surface in front of a part's image and makes it follow that image. When the
 * image changes, FitSurface replaces a surface of the wrong size, Redraw fills it again, and the
 * look is carried over. Derived classes draw on what GetSurface returns and have to expect null.
 */
#include "agents/parts/UIPart.h"

#include "display/entity/ClonedEntityImage.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/TintedGalleryCache.h"
#include "display/images/Bitmap.h"
#include "display/scene/Sprite.h"
#include "persistence/QuillarksArchive.h"

UIPart::UIPart(int32_t flags) {
    this->flags = flags;
}

UIPart::UIPart(int32_t flags, const FilePath& gallery, int32_t firstImage, Vector2 offset, int32_t relativePlane)
    : CompoundPart(gallery, firstImage, offset, relativePlane, 0),
      surfaceImage(std::make_unique<ClonedEntityImage>(gallery, relativePlane, Point(), uint32_t(firstImage), 1)) {
    this->flags = flags;
    surfaceImage->LinkToCamera(true);
}

UIPart::~UIPart() = default;

bool UIPart::Write(QuillarksArchive& archive) const {
    CompoundPart::Write(archive);
    archive.WriteObject(surfaceImage);
    return true;
}

bool UIPart::Read(QuillarksArchive& archive) {
    if (!CompoundPart::Read(archive)) return false;
    archive.ReadObject(surfaceImage);
    return true;
}

UIPart::FrontImages UIPart::GetFrontImages() const {
    return {surfaceImage.get()};
}

// The surface lies on the image like a foil.
void UIPart::OnImageChanged() {
    // A replaced surface has lost its drawing, so it is filled again at once.
    if (FitSurface()) Redraw();
    if (surfaceImage && image && surfaceImage->GetLook() != image->GetLook()) surfaceImage->SetLook(image->GetLook());
}

bool UIPart::FitSurface() {
    const Bitmap* const surface = GetSurface();
    const Gallery* const gallery = image && image->galleryByName ? image->sprite->gallery.get() : nullptr;
    // Sizes are compared only when the gallery is there, is not waiting to be split, and is the
    // one that the surface came from.
    if (!surface || !gallery || gallery->awaitingSplit || image->galleryName != surfaceImage->galleryName) return false;
    const uint32_t first = surfaceImage->GetBaseImage();
    // The gallery may now hold fewer images than before; then the surface stays as it is.
    const std::shared_ptr<Bitmap> picture = first < gallery->imageCount ? gallery->GetBitmap(first) : nullptr;
    if (!picture || (picture->GetWidth() == surface->GetWidth() && picture->GetHeight() == surface->GetHeight()))
        return false;
    return surfaceImage->SetGallery(image->galleryName, first, 1, false);
}

bool UIPart::IsSurfaceNew(const QuillarksArchive& archive) {
    // FitSurface does its work here as well and so has to stand first: behind the other condition
    // it could be skipped.
    return FitSurface() || !ClonedEntityImage::HasPixels(archive);
}

void UIPart::Tint(TintManager* tint, bool currentFrameOnly) {
    // Goes to the surface's own gallery. Later drawing is not touched by it, and without a tint
    // the surface is left alone.
    if (surfaceImage && surfaceImage->sprite->gallery && tint) TintGallery(*surfaceImage->sprite->gallery, *tint);
    CompoundPart::Tint(tint, currentFrameOnly);
}

Bitmap* UIPart::GetSurface() const {
    const Sprite* const sprite = surfaceImage ? surfaceImage->sprite.get() : nullptr;
    // Only a writable copy may be drawn on, not the pictures that a sprite shows without one.
    return sprite && sprite->writableCopy ? sprite->GetCurrentBitmap() : nullptr;
}
