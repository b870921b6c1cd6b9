/*
 * Gives an entity image a private copy of a gallery's images and carries the pixels through
 * archives. SetGallery copies them from the file; Read takes them from the archive or, for some
 * old ones, from the file again. The new gallery replaces the old one through TakeGallery.
 * WritePixels and ReadPixels, like WriteBitmap and ReadBitmap, have to agree field by field and in
 * their version checks, or all that follows in the archive is misread.
 */
#include "display/entity/ClonedEntityImage.h"

#include "common/Dialect.h"
#include "common/ErrorReport.h"
#include "display/cameras/MainCamera.h"
#include "display/galleries/Gallery.h"
#include "display/images/Bitmap.h"
#include "display/images/Resampling.h"
#include "display/images/SpriteFileReader.h"
#include "display/scene/Sprite.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "world/World.h"

namespace {

const RegisterPersistent<ClonedEntityImage> registration("ClonedEntityImage");

// Where an EntityImageException was raised.
constexpr int32_t noGallery = 51;

// Archives before Since::AllPixels hold 16-bit pixels only, without a flag, so 32-bit ones are
// reduced for them. The number of bytes has to follow from width, height and flag, since
// ReadBitmap computes it from these.
void WriteBitmap(QuillarksArchive& archive, Bitmap& bitmap) {
    const bool is32Bit = bitmap.Is32Bit() && archive.GetVersion() >= Since::AllPixels;
    const size_t count = bitmap.GetPixelCount();
    archive.Write(bitmap.GetWidth());
    archive.Write(bitmap.GetHeight());
    archive.Write(bitmap.dataOffset);
    archive.Write(bitmap.position);
    if (archive.GetVersion() >= Since::AllPixels) archive.Write(is32Bit);
    if (const uint32_t* const pixels = bitmap.Is32Bit() ? bitmap.GetPixels32() : nullptr) {
        if (is32Bit)
            archive.WriteBytes(pixels, count * sizeof(uint32_t));
        else
            for (size_t i = 0; i < count; ++i) archive.Write(Reduce565(pixels[i]));
    } else if (!bitmap.Is32Bit() && bitmap.GetPixels()) {
        archive.WriteBytes(bitmap.GetPixels(), count * sizeof(uint16_t));
    } else if (count > 0) {
        // A bitmap without pixels still owes the reader its bytes: 10 x 4 at 16 bits writes 80
        // zeros. Otherwise the next fields would be taken for pixels.
        const std::vector<uint8_t> nothing(count * (is32Bit ? sizeof(uint32_t) : sizeof(uint16_t)));
        archive.WriteBytes(nothing.data(), nothing.size());
    }
}

template <typename Pixel>
std::unique_ptr<Pixel[]> ReadPixelValues(QuillarksArchive& archive, Size size) {
    // The caller checks the size first: a negative side would turn into a huge count here.
    const size_t count = size_t(size.width) * size_t(size.height);
    auto pixels = std::make_unique_for_overwrite<Pixel[]>(count);
    archive.ReadBytes(pixels.get(), count * sizeof(Pixel));
    return pixels;
}

void ReadBitmap(QuillarksArchive& archive, Bitmap& bitmap) {
    const auto size = archive.Get<Size>();
    // Has to come before ReadPixelValues, which allocates as much as the size demands.
    if (!IsPossibleImageSize(size))
        throw QuillarksArchive::Exception(FormatText("Damaged image of %d x %d pixels", size.width, size.height));
    archive.Read(bitmap.dataOffset);
    archive.Read(bitmap.position);
    if (archive.GetVersion() >= Since::AllPixels && archive.Get<bool>()) {
        bitmap.SetPixels32(ReadPixelValues<uint32_t>(archive, size), size.width, size.height);
    } else {
        auto pixels = ReadPixelValues<uint16_t>(archive, size);
        bitmap.SetSize(size.width, size.height);
        bitmap.SetPixels(std::move(pixels));
    }
}

}  // namespace

ClonedEntityImage::ClonedEntityImage(const FilePath& gallery, int32_t plane, Point position, uint32_t baseImage,
                                     uint32_t imageCount, Size newBlockSize)
    : ClonedEntityImage() {
    // Set before SetGallery, which needs it to copy and to cut the images.
    blockSize = newBlockSize;
    if (!ClonedEntityImage::SetGallery(gallery, baseImage, imageCount, true)) {
        throw EntityImageException(
            BuildErrorMessage("display_engine", 1, "ClonedEntityImage::ClonedEntityImage", gallery.GetFullPath()),
            noGallery);
    }
    // The base is 0 because the copy begins with the wanted image. Init does not link it to the
    // camera, as galleryByName is off.
    Init(plane, position, 0, 0, int32_t(imageCount));
}

bool ClonedEntityImage::SetGallery(const FilePath& name, uint32_t newBaseImage, uint32_t newImageCount, bool) {
    const std::string path = World::FindImage(name);
    if (name.GetName().empty() || path.empty()) return false;
    GalleryShare copy = CreatePrivateGallery(path, newBaseImage, newImageCount, blockSize);
    // Up to here the present gallery is untouched, so false leaves the old images on show.
    if (!copy) return false;
    TakeGallery(std::move(copy));
    sprite->writableCopy = true;
    // With a newBaseImage of 12, image 12 of the file is image 0 of the copy.
    baseImage = currentImage = 0;
    galleryName = name.InLowerCase();
    SplitGallery();
    TakeCellSize();
    UpdateImage();
    return true;
}

uint32_t ClonedEntityImage::GetBaseImage() const {
    return sprite->gallery && sprite->gallery->loadIntoMemory ? sprite->gallery->firstImage : 0;
}

bool ClonedEntityImage::HasPixels(const QuillarksArchive& archive) {
    return archive.GetVersion() >= Since::NoBrinelingsForm || theDialect != Dialect::Brinelings;
}

bool ClonedEntityImage::Write(QuillarksArchive& archive) const {
    EntityImage::Write(archive);
    if (HasPixels(archive)) WritePixels(archive);
    return true;
}

void ClonedEntityImage::WritePixels(QuillarksArchive& archive) const {
    const Gallery* const gallery = sprite->gallery.get();
    uint32_t flags = gallery ? gallery->flags : 0;
    // The pixels are reduced to 16 bits for these versions, so the flag must not announce wide
    // ones.
    if (archive.GetVersion() < Since::AllPixels) flags &= ~uint32_t(SpriteHasPngData);
    // Without a gallery the same fields are written with a count of 0, so ReadPixels needs no
    // special case.
    const std::span<Bitmap> bitmaps = gallery ? gallery->GetBitmaps() : std::span<Bitmap>();
    archive.Write(galleryName);
    archive.Write(GetBaseImage());
    archive.Write(flags);
    archive.Write(uint32_t(bitmaps.size()));
    for (Bitmap& bitmap : bitmaps) WriteBitmap(archive, bitmap);
}

bool ClonedEntityImage::Read(QuillarksArchive& archive) {
    if (!EntityImage::Read(archive)) return false;
    galleryByName = false;
    if (archive.GetVersion() < Since::OwnPixels) {
        ReadOldGallery(archive);
    } else if (HasPixels(archive)) {
        ReadPixels(archive);
    } else {
        // SetGallery sets the current image to 0, so the one from the archive is put back
        // afterwards.
        const uint32_t shownImage = currentImage;
        TakeStoredGallery(galleryName, [this] { return SetGallery(galleryName, baseImage, 0, false); });
        currentImage = shownImage;
    }
    UpdateImage();
    // Forced, because LinkToCamera otherwise passes over images with galleryByName off.
    if (linked) LinkToCamera(true);
    return true;
}

void ClonedEntityImage::ReadPixels(QuillarksArchive& archive) {
    auto gallery = std::make_unique<Gallery>();
    archive.Read(galleryName);
    gallery->name = galleryName.GetFullPath();
    archive.Read(gallery->firstImage);
    archive.Read(gallery->flags);
    gallery->loadIntoMemory = true;
    const auto count = archive.Get<uint32_t>();
    // No sprite file holds more.
    if (count > UINT16_MAX) throw QuillarksArchive::Exception(FormatText("Damaged gallery of %u images", count));
    for (Bitmap& bitmap : gallery->MakeBitmaps(count)) ReadBitmap(archive, bitmap);
    TakeGallery(RegisterAnonymousGallery(std::move(gallery)));
    sprite->writableCopy = true;
    // Keeps an index from the archive inside the gallery; with no images at all it becomes 0.
    if (currentImage >= count) currentImage = 0;
}

void ClonedEntityImage::ReadOldGallery(QuillarksArchive& archive) {
    std::unique_ptr<Gallery> gallery;
    archive.ReadObject(gallery);
    // An archive may hold no gallery here. The sprite then stays as it is, and UpdateImage copes
    // with one that has none.
    if (!gallery) return;
    gallery->useCount = 1;
    if (!gallery->loadIntoMemory) gallery->firstImage = 0;
    if (currentImage >= gallery->imageCount) currentImage = 0;
    TakeGallery(RegisterAnonymousGallery(std::move(gallery)));
}
