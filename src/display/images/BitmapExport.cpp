// An image as a picture file of another program, or as bare pixels.

#include <algorithm>
#include <cstring>
#include <vector>

#include "display/images/Bitmap.h"
#include "display/images/ColourEffects.h"
#include "display/images/PngCodec.h"
#include "platform/Files.h"

// The buffer must hold GetPixelCount() pixels. A 32-bit image is copied as it is, a 16-bit one is
// expanded from 565, and the effects then work on that copy alone. False means that there were no
// pixels to read.
bool Bitmap::ExportRgba(uint32_t* buffer, const ColourEffects& effects) {
    const size_t count = GetPixelCount();
    if (Is32Bit()) {
        const uint32_t* const decoded = GetPixels32();
        if (!decoded) return false;
        std::copy_n(decoded, count, buffer);
        // Colour left under alpha 0 is cleared only when the effects change something; otherwise
        // the copy stays exact.
        if (!effects.ChangeNothing()) std::replace_if(buffer, buffer + count, IsTransparent, 0);
    } else {
        if (!pixels) return false;
        ExpandPixels565(pixels, count, buffer);
    }
    effects.Apply(buffer, count);
    return true;
}

bool Bitmap::CanBePicture() const {
    return width > 0 && width <= maxPictureSide && height > 0 && height <= maxPictureSide;
}

bool Bitmap::SaveAsBmp(const std::string& path, const ColourEffects& effects) {
    if (!CanBePicture()) return false;
    // The zeros matter for compressed images: their ExportRgba writes only the opaque runs and
    // leaves the rest of the buffer as it was.
    std::vector<uint32_t> picture(GetPixelCount());
    if (!ExportRgba(picture.data(), effects)) return false;

    constexpr uint32_t headerSize = 54;
    // Rows are padded to a multiple of 4 bytes: a width of 5 gives 15 + 3 = 18, rounded down to
    // 16.
    const uint32_t stride = (uint32_t(width) * 3 + 3) & ~3u;
    const uint32_t dataSize = stride * uint32_t(height);
    std::string file(headerSize + dataSize, '\0');
    // The type of the argument sets how many bytes a field gets. Fields that are never put stay 0.
    const auto put = [&](size_t offset, auto number) { std::memcpy(&file[offset], &number, sizeof number); };
    put(0, uint16_t('B' | 'M' << 8));
    put(2, headerSize + dataSize);
    put(10, headerSize);
    put(14, uint32_t(40));  // the size of the second header
    put(18, width);
    put(22, height);  // positive: the bottom row comes first
    put(26, uint16_t(1));
    put(28, uint16_t(24));  // bits per pixel
    put(34, dataSize);
    put(38, int32_t(2835));  // pixels per metre
    put(42, int32_t(2835));
    for (int32_t y = 0; y < height; ++y) {
        const uint32_t* from = &picture[size_t(height - 1 - y) * size_t(width)];
        char* to = &file[headerSize + size_t(y) * stride];
        for (int32_t x = 0; x < width; ++x, to += 3) {
            // A pixel has red in its lowest byte, but the file wants blue first. Alpha is dropped.
            to[0] = char(from[x] >> 16);
            to[1] = char(from[x] >> 8);
            to[2] = char(from[x]);
        }
    }
    return platform::WriteWholeFile(path, file, platform::Flush::Later);
}

bool Bitmap::SaveAsPng(const std::string& path, const ColourEffects& effects) {
    if (!CanBePicture()) return false;
    std::vector<uint32_t> picture(GetPixelCount());
    return ExportRgba(picture.data(), effects) && WritePngFile(path, picture.data(), width, height);
}
