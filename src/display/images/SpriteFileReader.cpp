/*
 * Gets the images of sprite files in two ways. The methods of SpriteFileReader unpack them from a
 * span into pixels of their own: ReadHeaders leaves the position behind the last header, GetDataOf
 * moves it where a header names an offset, and each 16-bit image then moves it past its data, so
 * the images must be read in order. HasRoom is asked before pixels are allocated and adds up the
 * pixels of the images. The free functions let bitmaps read their headers from a mapped file and
 * then attach, copy or decode the data.
 */
#include "display/images/SpriteFileReader.h"

#include <algorithm>
#include <memory>

#include "common/File.h"
#include "common/MemoryMappedFile.h"
#include "display/images/Bitmap.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/PngCodec.h"

namespace {

constexpr size_t headersStart = 6;

// Images of a damaged file may all claim the same data. Together they take no more room than the largest single
// picture.
constexpr size_t maxPixelsOfFile = size_t(maxPictureSide) * maxPictureSide;

// The place tells faults with the same text apart, such as the two about S16 dimensions.
[[noreturn]] void ThrowFault(const char* text, int16_t place) {
    throw File::FileException(text, place);
}

// Data that CheckImageRuns has found sound.
void ExpandRuns(const uint8_t* data, int32_t width, int32_t height, uint16_t* to) {
    for (int32_t row = 0; row < height; ++row) {
        uint16_t* const end = to + width;
        // Nothing here tests for the end of the data or of the row; that rests on the earlier
        // check.
        for (;;) {
            uint16_t word;
            // The data may begin at an odd address, so the word is copied and not read through a
            // pointer.
            std::memcpy(&word, data, sizeof word);
            data += sizeof word;
            if (word == 0) break;
            const size_t length = word >> 1;
            // The lowest bit tells the kind of run, the others its length. The word 7 means that
            // three pixels follow in 6 bytes; the word 6 means three transparent pixels, for which
            // nothing is stored.
            if (word & 1) {
                std::memcpy(to, data, length * sizeof word);
                data += length * sizeof word;
            } else {
                std::fill_n(to, length, uint16_t(0));
            }
            to += length;
        }
        // A row may end early; what is left of it is transparent.
        std::fill(to, end, uint16_t(0));
        to = end;
    }
}

}  // namespace

SpriteFileReader::ImageHeader SpriteFileReader::ReadHeader(size_t image) const {
    // Right only where the headers follow each other directly, without row tables between them.
    return ReadNumber<ImageHeader>(headersStart + image * sizeof(ImageHeader));
}

std::vector<SpriteFileReader::ImageHeader> SpriteFileReader::ReadHeaders(uint32_t firstImage, size_t limit,
                                                                         bool haveRowTables) {
    std::vector<ImageHeader> headers;
    const uint32_t count = GetImageCount();
    position = headersStart;
    // Goes on to the last header even when enough are collected: the position must end behind all
    // of them, where data without an offset of their own begin.
    for (uint32_t image = 0; image < count; ++image) {
        if (position + sizeof(ImageHeader) > file.size())
            ThrowFault(haveRowTables ? "Truncated C16 data" : "Truncated S16 pixels", 1);
        const auto header = ReadNumber<ImageHeader>(position);
        position += sizeof(ImageHeader);
        // A table has one entry of 4 bytes for each row but the first: a height of 40 skips 156
        // bytes. Heights below 2 skip nothing, and negative ones are refused by the caller.
        if (haveRowTables && header.height > 1) position += (size_t(header.height) - 1) * sizeof(uint32_t);
        if (image >= firstImage && headers.size() < limit) headers.push_back(header);
    }
    return headers;
}

std::span<const uint8_t> SpriteFileReader::GetDataOf(const ImageHeader& header) {
    // An offset from 2^31 on stands for "directly behind the image before".
    if (header.dataOffset <= INT32_MAX) position = header.dataOffset;
    // A position beyond the end gives empty data, which the checks of the caller can refuse.
    return file.subspan(std::min(position, file.size()));
}

bool SpriteFileReader::HasRoom(Bitmap& bitmap, size_t count, size_t bytesPerPixel) {
    pixelCount += count;
    // The second number is an even share of the file, not the stored size of this image: each of
    // 10 images in a file of 1000000 bytes is credited with 100000. Callers have at least one
    // image, so the division is possible.
    return pixelCount <= maxPixelsOfFile && bitmap.TakeMemory(count * bytesPerPixel, file.size() / GetImageCount());
}

void SpriteFileReader::ReadPlainImages(uint32_t firstImage, std::span<Bitmap> bitmaps) {
    auto bitmap = bitmaps.begin();
    for (const ImageHeader& header : ReadHeaders(firstImage, bitmaps.size(), false)) {
        // Must come before the conversions to size_t, which would make huge numbers of negative
        // sides.
        if (header.width < 0 || header.height < 0) ThrowFault("Invalid S16 dimensions", 2);
        const size_t count = size_t(header.width) * size_t(header.height);
        const size_t size = count * sizeof(uint16_t);
        const std::span<const uint8_t> data = GetDataOf(header);
        if (size > data.size()) ThrowFault("Truncated S16 pixels", 3);
        if (!HasRoom(*bitmap, count, sizeof(uint16_t))) ThrowFault("Invalid S16 dimensions", 4);
        auto pixels = std::make_unique_for_overwrite<uint16_t[]>(count);
        std::memcpy(pixels.get(), data.data(), size);
        // The next image begins here if it has no offset of its own.
        position += size;
        bitmap->dataOffset = header.dataOffset;
        bitmap->SetSize(header.width, header.height);
        bitmap->SetPixels(std::move(pixels));
        ++bitmap;
    }
}

void SpriteFileReader::ReadCompressedImages(uint32_t firstImage, std::span<Bitmap> bitmaps) {
    auto bitmap = bitmaps.begin();
    for (const ImageHeader& header : ReadHeaders(firstImage, bitmaps.size(), true)) {
        if (header.width < 0 || header.height < 0) ThrowFault("Invalid C16 dimensions", 5);
        const size_t count = size_t(header.width) * size_t(header.height);
        const std::span<const uint8_t> data = GetDataOf(header);
        ImageRuns runs;
        // An image without pixels needs no data, so neither the check nor the expansion looks at
        // any.
        if (count > 0) runs = CheckImageRuns(data, header.width, header.height);
        if (runs.fault) ThrowFault(runs.fault, 6);
        // The runs are checked first, but a short run can stand for many transparent pixels, so
        // the room is still to be asked for.
        if (!HasRoom(*bitmap, count, sizeof(uint16_t))) ThrowFault("Invalid C16 dimensions", 7);
        auto pixels = std::make_unique_for_overwrite<uint16_t[]>(count);
        if (count > 0) ExpandRuns(data.data(), header.width, header.height, pixels.get());
        position += runs.size;
        bitmap->dataOffset = header.dataOffset;
        bitmap->SetSize(header.width, header.height);
        bitmap->SetPixels(std::move(pixels));
        ++bitmap;
    }
}

bool SpriteFileReader::ReadPngImages(uint32_t firstImage, std::span<Bitmap> bitmaps) {
    const uint32_t count = GetImageCount();
    // All headers must be there, because the end of an image is read from the header behind it.
    if (count == 0 || file.size() < headersStart + count * sizeof(ImageHeader)) return false;
    for (uint32_t image = firstImage; image < count && image - firstImage < bitmaps.size(); ++image) {
        const size_t begin = ReadHeader(image).dataOffset;
        const size_t end = image + 1 < count ? ReadHeader(image + 1).dataOffset : file.size();
        // Offsets have to rise from image to image; two equal ones would leave the first image
        // empty.
        if (begin >= end || end > file.size()) return false;
        const std::span<const uint8_t> png = file.subspan(begin, end - begin);
        // Data that do not begin as PNG count as 0 x 0 here and fail when they are decoded.
        const Size size = ReadPngSize(png).value_or(Size{});
        Bitmap& bitmap = bitmaps[image - firstImage];
        if (!HasRoom(bitmap, size_t(size.width) * size_t(size.height), sizeof(uint32_t))) return false;
        uint32_t width, height;
        std::unique_ptr<uint32_t[]> pixels = DecodePngFromMemory(png, width, height);
        // The bitmaps before this one keep what they have got, so after a false answer some may be
        // filled.
        if (!pixels) return false;
        bitmap.dataOffset = uint32_t(begin);
        bitmap.SetPixels32(std::move(pixels), int32_t(width), int32_t(height));
    }
    return true;
}

void AttachPlainImages(MemoryMappedFile& file, std::span<Bitmap> bitmaps) {
    // The headers are taken in turn from the file's own position, so nothing that moves it may
    // come between them.
    for (Bitmap& bitmap : bitmaps) bitmap.ReadHeader(file);
    for (Bitmap& bitmap : bitmaps) bitmap.AttachPixels(file);
}

void AttachCompressedImages(MemoryMappedFile& file, std::span<CompressedBitmap> bitmaps) {
    for (CompressedBitmap& bitmap : bitmaps) bitmap.ReadHeader(file);
}

void CopyCompressedImages(MemoryMappedFile& file, std::span<CompressedBitmap> bitmaps) {
    size_t copied = 0;
    for (CompressedBitmap& bitmap : bitmaps) {
        bitmap.ReadHeader(file);
        // Copying moves the position to the data of the image, so the place of the next header is
        // kept to return to it.
        const uint32_t nextHeader = file.GetPosition();
        bitmap.CopyIntoMemory(file);
        // Known only after copying, from where the position has ended. That is why the memory is
        // claimed afterwards.
        const size_t size = file.GetPosition() - bitmap.dataOffset;
        copied += size;
        if (copied > maxPixelsOfFile || !bitmap.TakeMemory(size, file.GetSize() / bitmaps.size()))
            throw MemoryMappedFile::MemoryMappedFileException("Invalid C16 image header", 8);
        file.Seek(nextHeader);
    }
}

std::span<const uint8_t> GetPngData(const MemoryMappedFile& file, std::span<const Bitmap> bitmaps, size_t image) {
    // Each image ends where the next begins, the last one with the file.
    const size_t begin = bitmaps[image].dataOffset;
    const size_t end = image + 1 < bitmaps.size() ? bitmaps[image + 1].dataOffset : file.GetSize();
    // Empty data stand for offsets that do not rise or that leave the file. With offsets 100 and
    // 250 the first image has 150 bytes.
    if (begin >= end || end > file.GetSize()) return {};
    return {file.GetData() + begin, end - begin};
}

bool AttachPngImages(MemoryMappedFile& file, std::span<Bitmap> bitmaps) {
    // Needs its own loop, since GetPngData also looks at the offset of the bitmap behind.
    for (Bitmap& bitmap : bitmaps) bitmap.ReadHeader(file);
    for (size_t image = 0; image < bitmaps.size(); ++image) {
        const std::span<const uint8_t> png = GetPngData(file, bitmaps, image);
        if (png.empty()) return false;
        bitmaps[image].SetEncodedPixels(png);
    }
    return true;
}

bool AttachPngSprites(MemoryMappedFile& file, std::span<Bitmap> bitmaps) {
    if (!AttachPngImages(file, bitmaps)) return false;
    for (size_t image = 0; image < bitmaps.size(); ++image) {
        const std::span<const uint8_t> png = GetPngData(file, bitmaps, image);
        if (IsIntactPng(png)) {
            // There is a size for certain, as IsIntactPng has read it from the same bytes.
            const Size size = *ReadPngSize(png);
            // An intact picture gets only its size here and is not decoded.
            bitmaps[image].SetSize(size.width, size.height);
            continue;
        }
        // Many a picture can be read although its last bytes are missing.
        const Size size = ReadPngSize(png).value_or(Size{});
        // Asked before decoding. The stored size is the length of this one picture, not an even
        // share of the file.
        if (!bitmaps[image].TakeMemory(size_t(size.width) * size_t(size.height) * sizeof(uint32_t), png.size()))
            return false;
        uint32_t width, height;
        std::unique_ptr<uint32_t[]> pixels = DecodePngFromMemory(png, width, height);
        // One picture that cannot be decoded at all makes the whole call fail.
        if (!pixels) return false;
        bitmaps[image].SetPixels32(std::move(pixels), int32_t(width), int32_t(height));
    }
    return true;
}
