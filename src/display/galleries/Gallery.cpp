/*
 * Holds the bitmaps of a gallery behind a shared pointer, filled from a sprite file, a mapped
 * block, blank images or an archive. Bitmaps handed out by GetBitmap share ownership of the whole
 * set, so they outlive Unload and Reload, which merely let go of the gallery's own share.
 * SetImages keeps the names and imageCount in step with a new set. Preloading runs on a thread
 * that works on the set, and is stopped before the gallery drops it.
 */
#include "display/galleries/Gallery.h"

#include <thread>

#include "common/Catalogue.h"
#include "common/Dialect.h"
#include "common/ErrorReport.h"
#include "common/FileNames.h"
#include "common/Format.h"
#include "display/engine/DisplayEngine.h"
#include "display/galleries/GalleryImages.h"
#include "display/images/SpriteFileReader.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<ClonedGallery> registration("ClonedGallery");

// Where a GalleryException was raised.
enum Place : int32_t { NoName = 1, UnknownExtension, NothingLoaded, NoSuchImage };

template <typename... Arguments>
[[noreturn]] void ThrowDisplayError(Place place, int32_t text, const char* source, const Arguments&... arguments) {
    throw Gallery::GalleryException(BuildErrorMessage("display_engine", text, source, arguments...), place);
}

}  // namespace

// Fills one of the two vectors; GetBitmap relies on the other staying empty.
void Gallery::Images::Make(Kind kind, uint32_t count) {
    if (kind == CompressedImages)
        compressedBitmaps = std::vector<CompressedBitmap>(count);
    else
        bitmaps = std::vector<Bitmap>(count);
}

void Gallery::Images::StartPreloading() {
    // An earlier run is joined before the flag is cleared, or it could miss the request to stop.
    StopPreloading();
    stopPreload = false;
    // Without a thread each image is decoded when it is first drawn.
    preloadThread.Start([this] {
        for (Bitmap& bitmap : bitmaps) {
            if (stopPreload) return;
            std::this_thread::yield();
            bitmap.GetPixels32();
        }
    });
}

void Gallery::Images::StopPreloading() {
    // The flag is looked at between bitmaps, so Join waits for one decoding at most.
    stopPreload = true;
    preloadThread.Join();
}

Gallery::Gallery() = default;

Gallery::Gallery(const GallerySource& source)
    : name(source.name),
      firstImage(source.firstImage),
      imageCount(source.imageCount),
      loadIntoMemory(source.intoMemory),
      cellSize(source.cellSize) {
    if (name.empty()) ThrowDisplayError(NoName, 7, "DisplayEngine::CreateGallery");
    std::string extension = FileExtension(name);
    // A name ending in .C16 is thus treated like .c16. For s16, s32 and a bmp that is no
    // background, kind keeps its initial value.
    ToLowerInPlace(extension);
    isBmp = extension == "bmp";
    if (extension == "c16")
        kind = CompressedImages;
    else if (extension == "blk" || extension == "blk32" || (isBmp && source.bmpAsBackground))
        kind = BackgroundTiles;
    else if (extension != "s16" && extension != "s32" && !isBmp)
        ThrowDisplayError(UnknownExtension, 12, "SharedGallery::ConvertGallery", name);
    if (!Load()) ThrowDisplayError(NothingLoaded, 1, "Gallery::Gallery", name);
}

Gallery::Gallery(const std::string& name, const MemoryMappedFile& block, uint32_t size) : name(name) {
    const auto mapped = std::make_shared<Images>();
    // The 8 agrees with spriteFileStart in CreatureGallery.cpp: owner and size lie before the
    // sprite file. The images own this view, so the caller's block may go.
    mapped->file.OpenSecondView(block, size, 8);
    if (!LoadMapped(mapped)) ThrowDisplayError(NothingLoaded, 1, "Gallery::Gallery", name);
}

Gallery::~Gallery() {
    Unload();
}

bool Gallery::HasImages() const {
    return images && (!images->bitmaps.empty() || !images->compressedBitmaps.empty());
}

std::span<Bitmap> Gallery::GetBitmaps() const {
    return images ? std::span(images->bitmaps) : std::span<Bitmap>();
}

std::span<CompressedBitmap> Gallery::GetCompressedBitmaps() const {
    return images ? std::span(images->compressedBitmaps) : std::span<CompressedBitmap>();
}

std::shared_ptr<Bitmap> Gallery::GetBitmap(uint32_t index) const {
    if (!HasImages()) return nullptr;
    const std::span<Bitmap> bitmaps = GetBitmaps();
    const std::span<CompressedBitmap> compressed = GetCompressedBitmaps();
    if (index >= bitmaps.size() + compressed.size()) {
        // In the standard dialect a bad index is an error; otherwise the first image takes its
        // place.
        if (theDialect == Dialect::Standard)
            throw GalleryException(theCatalogue.GetText("gallery_error", 0), NoSuchImage);
        index = 0;
    }
    // An aliasing pointer: it leads to one bitmap but counts as a user of the whole set, which
    // stays alive until the last such pointer goes.
    return {images, bitmaps.empty() ? &compressed[index] : &bitmaps[index]};
}

bool Gallery::Owns(const std::shared_ptr<Bitmap>& bitmap) const {
    // Neither comes before the other just when both share one control block, so this holds for
    // pointers from GetBitmap while the gallery still has that set.
    return bitmap && !bitmap.owner_before(images) && !images.owner_before(bitmap);
}

void Gallery::SetImages(std::shared_ptr<Images> newImages) {
    images = std::move(newImages);
    for (Bitmap& bitmap : images->bitmaps) bitmap.name = name;
    for (Bitmap& bitmap : images->compressedBitmaps) bitmap.name = name;
    imageCount = uint32_t(images->bitmaps.size() + images->compressedBitmaps.size());
}

std::span<Bitmap> Gallery::MakeBitmaps(uint32_t count) {
    const auto made = std::make_shared<Images>();
    made->Make(PlainImages, count);
    SetImages(made);
    return images->bitmaps;
}

void Gallery::MakeBlankImages(uint32_t count) {
    constexpr uint16_t transparent = 0;
    const auto made = std::make_shared<Images>();
    made->Make(CompressedImages, count);
    for (CompressedBitmap& bitmap : made->compressedBitmaps) bitmap.Compress(&transparent, 1, 1);
    flags = SpriteHasRuns | SpriteHas565Pixels;
    kind = CompressedImages;
    SetImages(made);
}

void Gallery::ConvertPixelFormat() {
    const PixelFormat from = GetSpriteFormat(flags);
    const PixelFormat to = GetDisplayEngine().GetPixelFormat();
    if (from == to || flags & SpriteHasPngData) return;
    for (Bitmap& bitmap : images->bitmaps) bitmap.ConvertPixelFormat(from, to);
    for (CompressedBitmap& bitmap : images->compressedBitmaps) bitmap.ConvertPixelFormat(from, to);
    // Toggling is right because equal formats have returned above.
    flags ^= SpriteHas565Pixels;
}

void Gallery::Unload() {
    // Others may go on showing some of the images: the rest need not be decoded any more.
    if (images) images->StopPreloading();
    images.reset();
    imageCount = 0;
    name.clear();
}

void Gallery::Discard() {
    // Unload clears the name, so it is kept here first.
    const std::string oldName = name;
    Unload();
    name = oldName + ".bollocksed";
}

bool Gallery::Reload() {
    if (loadIntoMemory || !images || images->file.IsMappedExternally()) return false;
    std::unique_ptr<Gallery> fresh;
    try {
        // A whole gallery is built first, so a failure leaves this one unchanged. A bmp used as
        // background is asked for as such again, as its name alone does not tell.
        fresh =
            std::make_unique<Gallery>(GallerySource{.name = name, .bmpAsBackground = isBmp && kind == BackgroundTiles});
    } catch (const BasicException&) {
        return false;
    }
    fresh->SplitIntoCells(cellSize);
    images->StopPreloading();
    // The move leaves fresh without images, so its destructor does not stop their preloading.
    images = std::move(fresh->images);
    kind = fresh->kind;
    flags = fresh->flags;
    imageCount = fresh->imageCount;
    awaitingSplit = fresh->awaitingSplit;
    cellSize = fresh->cellSize;
    tilesAcross = fresh->tilesAcross;
    tilesDown = fresh->tilesDown;
    return true;
}

void Gallery::ReadBitmaps(QuillarksArchive& archive, uint32_t count, bool havePixels) {
    // No sprite file holds more.
    if (count > UINT16_MAX) throw QuillarksArchive::Exception(FormatText("Damaged gallery of %u images", count));
    MakeBitmaps(count);
    if (!havePixels) return;
    for (Bitmap& bitmap : GetBitmaps()) bitmap.Read(archive);
}

bool Gallery::Read(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    if (version < Since::Oldest) return false;
    // The older layout holds the pixels first and the name after them; the reads have to keep this
    // order.
    if (version < Since::OwnPixels) {
        ReadBitmaps(archive, archive.Get<uint32_t>(), true);
        archive.Read(useCount);
        archive.Get<int32_t>();  // unused
        archive.Read(name);
        archive.Get<int32_t>();  // unused
        archive.Read(ownerId);
        archive.Read(flags);
        loadIntoMemory = true;
    } else {
        archive.Read(name);
        archive.Read(firstImage);
        archive.Read(flags);
        const bool isPlain = archive.Get<int32_t>() == PlainImages;
        archive.Read(loadIntoMemory);
        const auto count = archive.Get<uint32_t>();
        archive.Read(useCount);
        archive.Read(ownerId);
        // The archive has no images of mapped files: they stay empty.
        ReadBitmaps(archive, count, isPlain && loadIntoMemory);
    }
    kind = PlainImages;
    // The bitmaps made here have neither runs nor PNG data. The PNG flag has to go before
    // ConvertPixelFormat, which would return early for it.
    flags &= SpriteHas565Pixels;
    ConvertPixelFormat();
    return true;
}

bool ClonedGallery::Read(QuillarksArchive& archive) {
    if (!Gallery::Read(archive)) return false;
    // Older archives hold this behind the gallery's own fields; newer ones have it among them,
    // where Gallery::Read has taken it.
    if (archive.GetVersion() < Since::OwnPixels) archive.Read(firstImage);
    return true;
}
