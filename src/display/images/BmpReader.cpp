/*
 * Decodes a BMP file, read whole into memory, into one array of 565 pixels. The headers are
 * checked first and reduced to a Picture with the size, the depth, the packed colour table, the
 * channel masks and the place of the pixel data. The compression then decides between a decoder
 * for plain rows and one for runs; both ask the same function where a stored row belongs. The
 * decoders rely on the header checks for sizes and depths, and themselves check only the length of
 * the data.
 */
#include "display/images/BmpReader.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <new>
#include <optional>
#include <span>
#include <vector>

#include "common/File.h"
#include "display/images/PixelFormats.h"

namespace {

// The values are those of the file's compression field. Picture holds that field raw, so other
// numbers can occur until IsKnownCombination has refused them.
enum Compression : uint32_t { Plain = 0, Runs8 = 1, Runs4 = 2, BitFields = 3 };

// One colour channel of 16- and 32-bit pixels.
struct Channel {
    Channel() = default;
    explicit Channel(uint32_t mask)
        : mask(mask), shift(mask ? uint32_t(std::countr_zero(mask)) : 0), maximum(mask >> shift) {}
    // Scaled to 8 bits.
    uint32_t Read(uint32_t pixel) const {
        // Rounds to the nearest: with the mask 0x7C00 the maximum is 31, and a value of 16 gives
        // (16 * 255 + 15) / 31 = 132. An empty mask reads as 0 instead of dividing by zero.
        return maximum == 0 ? 0 : (((pixel & mask) >> shift) * 255 + maximum / 2) / maximum;
    }

    // The constructor computes shift from mask and maximum from both, so the order of these fields
    // matters.
    uint32_t mask = 0;
    uint32_t shift = 0;
    uint32_t maximum = 0;
};

struct Picture {
    int32_t width = 0;
    int32_t height = 0;
    bool topRowFirst = false;
    uint32_t bitsPerPixel = 0;
    uint32_t compression = Plain;
    uint32_t dataOffset = 0;
    std::array<uint16_t, 256> colours = {};  // of the colour table
    Channel red, green, blue;
};

// Copies the bytes, because an offset such as 18 need not suit the number's alignment. Callers
// have to check the length of the file first.
template <typename Number>
Number ReadNumber(std::span<const uint8_t> file, size_t offset) {
    Number number;
    std::memcpy(&number, file.data() + offset, sizeof number);
    return number;
}

// RowDecoder::Decode has no branch for other depths and would leave its rows unwritten, so none
// may get past this check.
bool IsKnownCombination(uint32_t compression, uint32_t bits) {
    switch (compression) {
        case Plain:
            return bits == 1 || bits == 4 || bits == 8 || bits == 16 || bits == 24 || bits == 32;
        case Runs8:
            return bits == 8;
        case Runs4:
            return bits == 4;
        case BitFields:
            return bits == 16 || bits == 32;
        default:
            return false;
    }
}

std::optional<Picture> ReadHeaders(std::span<const uint8_t> file) {
    if (file.size() < 18 || file[0] != 'B' || file[1] != 'M') return {};
    Picture picture;
    const auto headerSize = ReadNumber<uint32_t>(file, 14);
    const bool small = headerSize == 12;
    // 64 bits wide, so that even a height of -2147483648 can lose its sign without overflow.
    int64_t width, height;
    uint32_t coloursUsed = 0;
    if (small && file.size() >= 26) {
        width = ReadNumber<uint16_t>(file, 18);
        height = ReadNumber<uint16_t>(file, 20);
        picture.bitsPerPixel = ReadNumber<uint16_t>(file, 24);
    } else if (headerSize >= 40 && file.size() >= 54) {
        width = ReadNumber<int32_t>(file, 18);
        height = ReadNumber<int32_t>(file, 22);
        picture.bitsPerPixel = ReadNumber<uint16_t>(file, 28);
        picture.compression = ReadNumber<uint32_t>(file, 30);
        coloursUsed = ReadNumber<uint32_t>(file, 46);
        picture.topRowFirst = height < 0;
        height = std::abs(height);
    } else {
        return {};
    }
    if (width < 1 || width > maxPictureSide || height < 1 || height > maxPictureSide) return {};
    if (!IsKnownCombination(picture.compression, picture.bitsPerPixel)) return {};
    picture.width = int32_t(width);
    picture.height = int32_t(height);

    if (picture.compression == BitFields) {
        // The three masks take bytes 54 to 65, right behind a 40-byte header or as part of a
        // longer one.
        if (file.size() < 66) return {};
        picture.red = Channel(ReadNumber<uint32_t>(file, 54));
        picture.green = Channel(ReadNumber<uint32_t>(file, 58));
        picture.blue = Channel(ReadNumber<uint32_t>(file, 62));
    } else if (picture.bitsPerPixel == 16) {
        picture.red = Channel(0x7C00);
        picture.green = Channel(0x03E0);
        picture.blue = Channel(0x001F);
    } else {
        picture.red = Channel(0xFF0000);
        picture.green = Channel(0x00FF00);
        picture.blue = Channel(0x0000FF);
    }

    // Computed in 64 bits, since headerSize is whatever the file says and the sum could wrap in
    // 32.
    uint64_t dataOffset = 14 + uint64_t(headerSize);
    // The 40-byte header ends at 14 + 40 = 54, and the masks behind it take 12 bytes more.
    if (picture.compression == BitFields && headerSize == 40) dataOffset = 66;
    if (picture.bitsPerPixel <= 8) {
        const uint64_t entrySize = small ? 3 : 4;
        // A count of 0 stands for a full table, such as 16 entries at 4 bits. Larger counts are
        // cut to the 256 that colours can hold.
        const uint64_t entries = std::min<uint64_t>(coloursUsed ? coloursUsed : 1u << picture.bitsPerPixel, 256);
        const uint64_t table = small ? 26 : dataOffset;
        dataOffset = table + entries * entrySize;
        if (dataOffset > file.size()) return {};
        for (uint64_t i = 0; i < entries; ++i) {
            const uint8_t* entry = file.data() + table + i * entrySize;
            picture.colours[i] = Pack565(entry[2], entry[1], entry[0]);
        }
    }
    // The place computed above counts only when the file names none.
    if (const auto stored = ReadNumber<uint32_t>(file, 10)) dataOffset = stored;
    if (dataOffset >= file.size()) return {};
    picture.dataOffset = uint32_t(dataOffset);
    return picture;
}

// Turns rows of one kind of plain pixels into 565 pixels. What can be looked up is looked up: a table of all values of
// a byte, or of a 16-bit pixel, costs less than the arithmetic for each pixel.
class RowDecoder {
  public:
    // Converts all 65536 values up front, so the channels of the picture must be set by now. The
    // picture is kept by reference and has to outlive the decoder.
    explicit RowDecoder(const Picture& picture) : picture(picture) {
        if (picture.bitsPerPixel != 16) return;
        table.resize(65536);
        for (uint32_t pixel = 0; pixel < table.size(); ++pixel) table[pixel] = Convert(pixel);
    }

    void Decode(const uint8_t* from, uint16_t* to) const {
        const size_t width = size_t(picture.width);
        const auto& colours = picture.colours;
        switch (picture.bitsPerPixel) {
            case 1:
                // The highest bit is the leftmost pixel: x = 10 reads byte 1, shifted right by 5.
                for (size_t x = 0; x < width; ++x) to[x] = colours[from[x / 8] >> (7 - x % 8) & 1];
                break;
            case 4:
                for (size_t x = 0; x < width; ++x) to[x] = colours[x % 2 ? from[x / 2] & 15 : from[x / 2] >> 4];
                break;
            case 8:
                for (size_t x = 0; x < width; ++x) to[x] = colours[from[x]];
                break;
            case 16:
                for (size_t x = 0; x < width; ++x) to[x] = table[from[2 * x] | from[2 * x + 1] << 8];
                break;
            case 24:
                for (size_t x = 0; x < width; ++x) to[x] = Pack565(from[3 * x + 2], from[3 * x + 1], from[3 * x]);
                break;
            case 32:
                // For channels of exactly 8 bits Read would return the value unchanged, so a shift
                // and a mask give the same result.
                if (HasByteChannels()) {
                    for (size_t x = 0; x < width; ++x) {
                        const uint32_t pixel = ReadPixel(from + 4 * x);
                        to[x] = Pack565(pixel >> picture.red.shift & 255, pixel >> picture.green.shift & 255,
                                        pixel >> picture.blue.shift & 255);
                    }
                } else {
                    for (size_t x = 0; x < width; ++x) to[x] = Convert(ReadPixel(from + 4 * x));
                }
                break;
        }
    }

  private:
    static uint32_t ReadPixel(const uint8_t* from) {
        uint32_t pixel;
        std::memcpy(&pixel, from, sizeof pixel);
        return pixel;
    }
    uint16_t Convert(uint32_t pixel) const {
        return Pack565(picture.red.Read(pixel), picture.green.Read(pixel), picture.blue.Read(pixel));
    }
    bool HasByteChannels() const {
        return picture.red.maximum == 255 && picture.green.maximum == 255 && picture.blue.maximum == 255;
    }

    const Picture& picture;
    std::vector<uint16_t> table;
};

// Where a row of the file belongs in the picture.
uint16_t* FindRow(const Picture& picture, uint16_t* pixels, int32_t storedRow) {
    // With the bottom row first and a height of 10, stored row 0 is row 9 of the picture.
    const int32_t row = picture.topRowFirst ? storedRow : picture.height - 1 - storedRow;
    return pixels + size_t(row) * size_t(picture.width);
}

void DecodeRows(const Picture& picture, std::span<const uint8_t> data, uint16_t* pixels) {
    // Rows fill whole units of 4 bytes: 5 pixels of 24 bits are 120 bits, and (120 + 31) / 32 = 4
    // units make 16 bytes.
    const size_t stride = (size_t(picture.bitsPerPixel) * size_t(picture.width) + 31) / 32 * 4;
    // A row that the end of the data cuts short counts as missing.
    const size_t rows = std::min(size_t(picture.height), data.size() / stride);
    const RowDecoder decoder(picture);
    for (size_t row = 0; row < rows; ++row)
        decoder.Decode(data.data() + row * stride, FindRow(picture, pixels, int32_t(row)));
    // The array comes uninitialised, so missing rows must be written too. With the bottom row
    // first, they are the upper ones.
    for (size_t row = rows; row < size_t(picture.height); ++row)
        std::fill_n(FindRow(picture, pixels, int32_t(row)), picture.width, uint16_t(0));
}

// Pairs of bytes: a count and a colour, or 0 and an instruction.
void DecodeRuns(const Picture& picture, std::span<const uint8_t> data, uint16_t* pixels) {
    // Moves, early row ends and data that stops too soon all skip pixels, which must then read as
    // 0.
    std::fill_n(pixels, size_t(picture.width) * size_t(picture.height), uint16_t(0));
    const bool nibbles = picture.bitsPerPixel == 4;
    const auto& colours = picture.colours;
    int32_t x = 0;
    int32_t y = 0;
    size_t at = 0;
    while (at + 1 < data.size() && y < picture.height) {
        const int32_t count = data[at];
        const uint8_t value = data[at + 1];
        at += 2;
        uint16_t* const row = FindRow(picture, pixels, y);
        // A run longer than the rest of the row is cut here and not carried on into the next row.
        const int32_t room = std::max(picture.width - x, 0);
        if (count > 0) {
            const int32_t length = std::min(count, room);
            // At 4 bits the two halves of the byte alternate: a count of 5 with 0x12 draws the
            // colours 1, 2, 1, 2, 1.
            const uint16_t even = colours[nibbles ? value >> 4 : value];
            const uint16_t odd = colours[nibbles ? value & 15 : value];
            for (int32_t i = 0; i < length; ++i) row[x + i] = i % 2 ? odd : even;
            x += length;
        } else if (value == 0) {  // end of the row
            x = 0;
            ++y;
        } else if (value == 1) {  // end of the picture
            return;
        } else if (value == 2) {  // a move to the right and onwards
            if (at + 1 >= data.size()) return;
            x = std::min(x + data[at], picture.width);
            y += data[at + 1];
            at += 2;
        } else {  // so many pixels as they are
            const size_t bytes = nibbles ? size_t(value + 1) / 2 : value;
            // Padded to an even number of bytes: 5 pixels of 4 bits take 3 bytes, so 4 are
            // skipped.
            const size_t padded = (bytes + 1) / 2 * 2;
            if (padded > data.size() - at) return;
            const int32_t length = std::min<int32_t>(value, room);
            for (int32_t i = 0; i < length; ++i) {
                const uint8_t byte = data[at + size_t(nibbles ? i / 2 : i)];
                row[x + i] = colours[!nibbles ? byte : i % 2 ? byte & 15 : byte >> 4];
            }
            x += length;
            at += padded;
        }
    }
}

}  // namespace

std::unique_ptr<uint16_t[]> LoadBmpAsRgb565(const std::string& path, int32_t& width, int32_t& height) {
    File file(path);
    const auto buffer = std::make_unique_for_overwrite<uint8_t[]>(file.GetLength());
    const std::span<const uint8_t> bytes(buffer.get(), file.Read(buffer.get(), file.GetLength()));

    const std::optional<Picture> picture = ReadHeaders(bytes);
    if (!picture) return nullptr;
    // Lack of memory gives null, as a bad header does. The pixels are not initialised, so either
    // decoder has to write every one of them.
    std::unique_ptr<uint16_t[]> pixels(new (std::nothrow) uint16_t[size_t(picture->width) * size_t(picture->height)]);
    if (!pixels) return nullptr;
    const std::span<const uint8_t> data = bytes.subspan(picture->dataOffset);
    if (picture->compression == Runs8 || picture->compression == Runs4)
        DecodeRuns(*picture, data, pixels.get());
    else
        DecodeRows(*picture, data, pixels.get());
    width = picture->width;
    height = picture->height;
    return pixels;
}
