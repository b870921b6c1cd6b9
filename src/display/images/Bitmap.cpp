/*
 * Holds the pixels of an image in one of two forms and changes between their sources. 16-bit
 * pixels are reached through one pointer, either to the image's own buffer or into a mapped file,
 * and are copied before the first change. 32-bit pixels come ready or are decoded from PNG data by
 * GetPixels32, under a lock. The setters end in Replace, which swaps both forms together and
 * raises the change count. The size is kept apart from the pixels, so it has to be right before
 * they are attached or decoded.
 */
#include "display/images/Bitmap.h"

#include <algorithm>

#include "common/Format.h"
#include "common/MemoryMappedFile.h"
#include "display/images/PngCodec.h"
#include "display/images/TintManager.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

[[noreturn]] void ThrowTruncated(int16_t place) {
    throw MemoryMappedFile::MemoryMappedFileException("Truncated S16 pixels", place);
}

}  // namespace

void Bitmap::SetSize(int32_t newWidth, int32_t newHeight) {
    width = newWidth;
    height = newHeight;
}

// Decodes at most once for each set of data: after damaged data or a wrong size, later calls give
// null at once. Only a lack of memory leaves decodeTried unset, so that a later call tries again.
uint32_t* Bitmap::GetPixels32() {
    const std::lock_guard lock(pixelLock);
    if (pixels32 || !is32Bit || decodeTried) return pixels32.get();
    // A picture of another size is of no use, and may take a gigabyte.
    const bool hasItsSize = ReadPngSize(encodedData) == Size{width, height};
    // There may be room later.
    if (hasItsSize && !memory.Take(GetPixelCount() * sizeof(uint32_t), encodedData.size())) return nullptr;
    decodeTried = true;
    if (hasItsSize) {
        uint32_t pngWidth, pngHeight;
        pixels32 = DecodePngFromMemory(encodedData, pngWidth, pngHeight);
    }
    return pixels32.get();
}

void Bitmap::SetPixels(std::unique_ptr<uint16_t[]> newPixels) {
    Replace(std::move(newPixels), nullptr, {});
}

void Bitmap::SetPixels32(std::unique_ptr<uint32_t[]> newPixels, int32_t newWidth, int32_t newHeight) {
    SetSize(newWidth, newHeight);
    Replace(nullptr, std::move(newPixels), {});
}

void Bitmap::SetEncodedPixels(std::span<const uint8_t> png) {
    Replace(nullptr, nullptr, png);
}

void Bitmap::Replace(std::unique_ptr<uint16_t[]> newPixels, std::unique_ptr<uint32_t[]> newPixels32,
                     std::span<const uint8_t> png) {
    {
        const std::lock_guard lock(pixelLock);
        pixels32 = std::move(newPixels32);
        encodedData = png;
        // Without PNG data there is nothing to decode, so it counts as tried.
        decodeTried = png.empty();
        is32Bit = pixels32 || !png.empty();
    }
    ownedPixels = std::move(newPixels);
    pixels = ownedPixels.get();
    MarkChanged();
}

void Bitmap::ReadHeader(MemoryMappedFile& file) {
    // Eight bytes in all: four for the offset, then two each for width and height.
    uint16_t size[2];
    if (!file.Read(&dataOffset, sizeof dataOffset) || !file.Read(size, sizeof size)) ThrowTruncated(1);
    SetSize(size[0], size[1]);
}

void Bitmap::AttachPixels(MemoryMappedFile& file) {
    const size_t length = GetPixelCount() * sizeof(uint16_t);
    const uint32_t position = file.GetPosition();
    // The position is tested first, so that the subtraction cannot wrap below zero. An image of
    // 100 x 50 needs 10,000 bytes from here on.
    if (position > file.GetSize() || length > file.GetSize() - position) ThrowTruncated(2);
    ownedPixels.reset();
    pixels = reinterpret_cast<uint16_t*>(file.GetData() + position);
    file.Seek(uint32_t(position + length));
    MarkChanged();
}

bool Bitmap::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    archive.Read(name);
    const auto size = archive.Get<Size>();
    // Values that are not used must still be read, or all that follows would be taken from the
    // wrong place.
    archive.Get<int32_t>();  // whether the pixels were its own: now they always are
    archive.Read(dataOffset);
    archive.Get<uint64_t>();  // unused
    archive.Read(position);
    // Tested before the size is used to reserve memory.
    if (size.width < 0 || size.width > maxPictureSide || size.height < 0 || size.height > maxPictureSide)
        throw QuillarksArchive::Exception(FormatText("Damaged image of %d x %d pixels", size.width, size.height));
    const size_t count = size_t(size.width) * size_t(size.height);
    auto newPixels = std::make_unique_for_overwrite<uint16_t[]>(count);
    archive.ReadBytes(newPixels.get(), count * sizeof(uint16_t));
    // Set only after all pixels are read: when that throws, the old size still matches the old
    // pixels.
    SetSize(size.width, size.height);
    SetPixels(std::move(newPixels));
    return true;
}

void Bitmap::MakePixelsOwn() {
    if (ownedPixels || !pixels) return;
    ownedPixels = std::make_unique_for_overwrite<uint16_t[]>(GetPixelCount());
    std::copy_n(pixels, GetPixelCount(), ownedPixels.get());
    pixels = ownedPixels.get();
}

void Bitmap::ConvertPixelFormat(PixelFormat from, PixelFormat to) {
    if (!pixels || from == to) return;
    // Must come before the conversion, which writes in place: pixels in a mapped file cannot be
    // written to.
    MakePixelsOwn();
    // The change count stays: galleries convert while they load.
    ConvertPixels({pixels, GetPixelCount()}, from, to);
}

void Bitmap::ApplyTint(TintManager& tint) {
    if (Is32Bit()) {
        // A neutral tint leaves before GetPixels32, which might decode the whole picture for
        // nothing.
        uint32_t* const decoded = tint.GetParameters().neutral ? nullptr : GetPixels32();
        if (!decoded) return;
        tint.GetParameters().TintPixels(decoded, GetPixelCount());
    } else {
        if (!pixels) return;
        MakePixelsOwn();
        tint.TintPixels({pixels, GetPixelCount()});
    }
    MarkChanged();
}

// For a 32-bit image this may decode the picture. Without pixels every point counts as
// transparent, and in 16-bit images the value 0 does.
bool Bitmap::IsTransparentAt(int32_t x, int32_t y) {
    if (x < 0 || y < 0 || x >= width || y >= height) return true;
    const size_t index = size_t(y) * size_t(width) + size_t(x);
    if (Is32Bit()) {
        const uint32_t* const decoded = GetPixels32();
        return !decoded || IsTransparent(decoded[index]);
    }
    return !pixels || pixels[index] == 0;
}
