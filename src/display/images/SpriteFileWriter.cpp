/*
 * Puts sprite files together in memory and writes them in one call, so nothing is written when an
 * image is refused. Plain and PNG images become views of bytes with their sizes; WriteImages then
 * works out the offsets and lays headers and data behind the beginning that its caller made.
 * Compressed images take a path of their own, because their headers vary in length and the images
 * themselves must learn their offsets.
 */
#include "display/images/SpriteFileWriter.h"

#include <string_view>
#include <vector>

#include "display/images/CompressedBitmap.h"
#include "display/images/PngCodec.h"
#include "display/images/SpriteFileReader.h"
#include "platform/Files.h"

namespace {

struct StoredImage {
    int32_t width;
    int32_t height;
    std::string_view data;
};

// Writes the bytes of the numbers in argument order, as many as the type of each has. The casts at
// the calls therefore decide the layout of the file.
template <typename... Numbers>
void Append(std::string& file, Numbers... numbers) {
    (file.append(reinterpret_cast<const char*>(&numbers), sizeof numbers), ...);
}

template <typename Word>
std::string_view GetBytes(std::span<const Word> words) {
    return {reinterpret_cast<const char*>(words.data()), words.size_bytes()};
}

uint32_t GetFlags(PixelFormat format) {
    return format == PixelFormat::Rgb565 ? uint32_t(SpriteHas565Pixels) : 0;
}

// Behind the beginning of the file come the headers, then the data in the same order.
bool WriteImages(const std::string& path, std::string file, std::span<const StoredImage> images) {
    if (images.empty() || images.size() > UINT16_MAX) return false;
    // A header takes 8 bytes: offset 4, width 2, height 2. Two images behind a beginning of 6
    // bytes have their first data at 6 + 2 * 8 = 22.
    size_t offset = file.size() + images.size() * 8;
    for (const StoredImage& image : images) {
        AppendHeader(file, uint32_t(offset), image.width, image.height);
        offset += image.data.size();
        // Checked before the next header is made, so no offset is cut to 32 bits.
        if (offset > UINT32_MAX) return false;
    }
    file.reserve(offset);
    for (const StoredImage& image : images) file += image.data;
    return platform::WriteWholeFile(path, file, platform::Flush::Later);
}

bool WritePlainImages(const std::string& path, std::string file, std::span<const PlainImage> images) {
    std::vector<StoredImage> stored;
    for (const auto& [pixels, width, height] : images) {
        if (width < 0 || width > maxPictureSide || height < 0 || height > maxPictureSide) return false;
        const size_t count = size_t(width) * size_t(height);
        if (!pixels && count > 0) return false;
        stored.push_back({width, height, GetBytes(std::span(pixels, count))});
    }
    return WriteImages(path, std::move(file), stored);
}

}  // namespace

bool WriteS16File(const std::string& path, std::span<const PlainImage> images, PixelFormat format) {
    std::string file;
    Append(file, GetFlags(format), uint16_t(images.size()));
    return WritePlainImages(path, std::move(file), images);
}

bool WriteBlkFile(const std::string& path, Size tileCounts, std::span<const PlainImage> tiles, PixelFormat format) {
    std::string file;
    Append(file, GetFlags(format), uint16_t(tileCounts.width), uint16_t(tileCounts.height), uint16_t(tiles.size()));
    return WritePlainImages(path, std::move(file), tiles);
}

bool WriteS32File(const std::string& path, std::span<const RgbaImage> images) {
    std::string file;
    Append(file, uint32_t(SpriteHasPngData), uint16_t(images.size()));
    // Made at full size beforehand: the views in stored point into these strings, and a growing
    // vector could move them.
    std::vector<std::string> pngs(images.size());
    std::vector<StoredImage> stored;
    for (const auto& [pixels, width, height] : images) {
        std::string& png = pngs[stored.size()];
        png = EncodePngToMemory(pixels, width, height);
        if (png.empty()) return false;
        stored.push_back({width, height, png});
    }
    return WriteImages(path, std::move(file), stored);
}

void AppendHeader(std::string& file, uint32_t dataOffset, int32_t width, int32_t height) {
    Append(file, dataOffset, uint16_t(width), uint16_t(height));
}

uint32_t GetHeaderSize(const CompressedBitmap& image) {
    // The first row has no entry in the table: a height of 3 gives 8 + 4 * 2 = 16 bytes. The
    // height must be at least 1, or the subtraction wraps.
    return 8 + 4 * (uint32_t(image.GetHeight()) - 1);
}

void AppendHeader(std::string& file, const CompressedBitmap& image) {
    AppendHeader(file, image.dataOffset, image.GetWidth(), image.GetHeight());
    file += GetBytes(std::span(image.GetRowOffsets()));
}

bool WriteC16File(const std::string& path, std::span<CompressedBitmap> images, PixelFormat format) {
    if (images.empty() || images.size() > UINT16_MAX) return false;
    std::string file;
    Append(file, GetFlags(format) | SpriteHasRuns, uint16_t(images.size()));
    size_t offset = file.size();
    for (const CompressedBitmap& image : images) {
        if (image.GetWidth() < 1 || image.GetHeight() < 1) return false;
        offset += GetHeaderSize(image);
    }
    std::string data;
    std::vector<uint16_t> buffer;
    for (CompressedBitmap& image : images) {
        // Comes before AppendHeader, which writes the offset that the image holds. The image keeps
        // it even when the function then returns false.
        image.SetDataOffset(uint32_t(offset + data.size()));
        AppendHeader(file, image);
        buffer.clear();
        data += GetBytes(image.GetImageWords(buffer));
        if (offset + data.size() > INT32_MAX) return false;  // readers refuse rows beyond
    }
    return platform::WriteWholeFile(path, file + data, platform::Flush::Later);
}
