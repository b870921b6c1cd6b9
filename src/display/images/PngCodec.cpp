/*
 * Reads and writes PNG data with the simplified interface of libpng, after a cheap look at the
 * first 26 bytes. ReadHeader takes the size and the bits per pixel from them, and CanBePicture
 * compares these with the length of the data, so that decoding allocates pixels only for a
 * believable claim. IsIntactPng goes through the chunks and their checksums without unpacking
 * anything.
 */
#include "display/images/PngCodec.h"

#include <png.h>
#include <zlib.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <new>

#include "display/images/PixelFormats.h"
#include "platform/Files.h"

namespace {

// What every PNG begins with: signature, then the chunk IHDR.
struct Header {
    uint32_t width;
    uint32_t height;
    uint32_t bitsPerPixel;
};

std::optional<Header> ReadHeader(std::span<const uint8_t> png) {
    static constexpr uint8_t start[16] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n', 0, 0, 0, 13, 'I', 'H', 'D', 'R'};
    // The 16 fixed bytes, two sizes of 4 bytes, the bit depth and the colour type make 26.
    if (png.size() < 26 || !std::equal(std::begin(start), std::end(start), png.begin())) return {};
    static constexpr std::array<uint8_t, 7> channels = {1, 0, 3, 1, 2, 0, 4};  // by colour type
    const uint8_t colourType = png[25];
    // Red, green, blue and alpha of 8 bits give 4 * 8 = 32. A colour type beyond the table gives
    // 0.
    const uint32_t bitsPerPixel = colourType < channels.size() ? channels[colourType] * png[24] : 0;
    return Header{png_get_uint_32(&png[16]), png_get_uint_32(&png[20]), bitsPerPixel};
}

// Deflated data never grow more than 1032-fold. A few bytes that claim to be a huge picture cost no memory.
bool CanBeComplete(const Header& header, size_t length) {
    // The filter byte of each row is left out, so the estimate is rather too low than too high. A
    // picture of 16384 x 16384 with 32 bits per pixel unpacks to 2^30 bytes and needs at least
    // 1040448 bytes of data.
    const uint64_t rowBytes = (uint64_t(header.width) * header.bitsPerPixel + 7) / 8;
    return rowBytes * header.height <= uint64_t(length) * 1032;
}

bool CanBePicture(const Header& header, size_t length) {
    const auto isSide = [](uint32_t side) { return side >= 1 && side <= uint32_t(maxPictureSide); };
    return isSide(header.width) && isSide(header.height) && CanBeComplete(header, length);
}

}  // namespace

std::optional<Size> ReadPngSize(std::span<const uint8_t> png) {
    const std::optional<Header> header = ReadHeader(png);
    if (!header) return {};
    return Size{int32_t(header->width), int32_t(header->height)};
}

bool IsIntactPng(std::span<const uint8_t> png) {
    const std::optional<Header> header = ReadHeader(png);
    if (!header || !CanBePicture(*header, png.size())) return false;
    // Behind the signature stand chunks: length, type, content and checksum.
    for (auto rest = png.subspan(8); rest.size() >= 12;) {
        const size_t length = png_get_uint_32(rest.data());
        // The loop condition keeps the subtraction from going below zero; the 12 bytes are length,
        // type and checksum.
        if (length > rest.size() - 12) return false;
        const uint8_t* const type = &rest[4];
        // The checksum covers the type and the content, but not the length.
        if (crc32(0, type, uInt(length + 4)) != png_get_uint_32(type + 4 + length)) return false;
        // What follows the end chunk is not looked at. Data that run out before it are incomplete.
        if (std::memcmp(type, "IEND", 4) == 0) return true;
        rest = rest.subspan(length + 12);
    }
    return false;
}

std::unique_ptr<uint32_t[]> DecodePngFromMemory(std::span<const uint8_t> png, uint32_t& width, uint32_t& height) {
    const std::optional<Header> header = ReadHeader(png);
    if (!header) return nullptr;
    // Set before the picture can be refused, so that the caller learns the size of a refused one
    // too.
    width = header->width;
    height = header->height;
    if (!CanBePicture(*header, png.size())) return nullptr;

    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, png.data(), png.size())) return nullptr;
    // Has to follow the start of reading, which enters the file's own format here.
    image.format = PNG_FORMAT_RGBA;
    std::unique_ptr<uint32_t[]> pixels(new (std::nothrow) uint32_t[size_t(width) * height]);
    if (!pixels || !png_image_finish_read(&image, nullptr, pixels.get(), int32_t(width * 4), nullptr)) pixels.reset();
    // Needed when the allocation failed, because then no call has finished the reading and
    // released its state.
    png_image_free(&image);
    return pixels;
}

std::string EncodePngToMemory(const uint32_t* pixels, int32_t width, int32_t height, PngEffort effort) {
    if (!pixels || width < 1 || width > maxPictureSide || height < 1 || height > maxPictureSide) return {};
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    image.width = uint32_t(width);
    image.height = uint32_t(height);
    image.format = PNG_FORMAT_RGBA;
    if (effort == PngEffort::Fast) image.flags = PNG_IMAGE_FLAG_FAST;
    // Room for the worst case saves compressing twice, once for the size alone; what stays unused is never touched.
    png_alloc_size_t length = PNG_IMAGE_PNG_SIZE_MAX(image);
    const std::unique_ptr<uint8_t[]> buffer(new (std::nothrow) uint8_t[length]);
    // The length goes in as the room in the buffer and comes back as the bytes written.
    if (!buffer || !png_image_write_to_memory(&image, buffer.get(), &length, 0, pixels, 0, nullptr)) return {};
    // The copy into the string may run out of memory too, and callers expect an empty answer, not
    // an exception.
    try {
        return std::string(reinterpret_cast<const char*>(buffer.get()), length);
    } catch (const std::bad_alloc&) {
        return {};
    }
}

bool WritePngFile(const std::string& path, const uint32_t* pixels, int32_t width, int32_t height) {
    const std::string png = EncodePngToMemory(pixels, width, height);
    return !png.empty() && platform::WriteWholeFile(path, png, platform::Flush::Later);
}
