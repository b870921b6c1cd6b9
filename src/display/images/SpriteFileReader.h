#pragma once

#include <cstdint>
#include <cstring>
#include <span>
#include <vector>

#include "display/images/PixelFormats.h"

class Bitmap;
class CompressedBitmap;
class MemoryMappedFile;

// Sprite files begin with flags (32 bits) and the number of images (16 bits); in the file of a background, its width
// and height in tiles (16 bits each) stand in between. Then come the headers of all images, then their data.

enum SpriteFileFlags : uint32_t {
    SpriteHas565Pixels = 1,  // else 555
    SpriteHasRuns = 2,       // the images are compressed
    SpriteHasPngData = 4,    // the images are PNG data of 32-bit pixels
};

inline PixelFormat GetSpriteFormat(uint32_t flags) {
    return flags & SpriteHas565Pixels ? PixelFormat::Rgb565 : PixelFormat::Rgb555;
}

// Reads a whole sprite file in memory. Each operation fills the bitmaps with the file's images from firstImage on and
// gives them pixels of their own; bitmaps beyond the last image stay empty. Damaged data end in a File::FileException.
class SpriteFileReader {
  public:
    explicit SpriteFileReader(std::span<const uint8_t> file) : file(file) {}

    // 0 for what a file is too short to hold.
    uint32_t GetFlags() const { return ReadNumber<uint32_t>(0); }
    uint32_t GetImageCount() const { return ReadNumber<uint16_t>(4); }

    void ReadPlainImages(uint32_t firstImage, std::span<Bitmap> bitmaps);
    // Compressed images become plain ones.
    void ReadCompressedImages(uint32_t firstImage, std::span<Bitmap> bitmaps);
    // Decodes the images at once. False when any is damaged.
    bool ReadPngImages(uint32_t firstImage, std::span<Bitmap> bitmaps);

  private:
    struct ImageHeader {
        uint32_t dataOffset = 0;
        int16_t width = 0;
        int16_t height = 0;
    };

    template <typename Number>
    Number ReadNumber(size_t offset) const {
        Number number{};
        if (offset + sizeof number <= file.size()) std::memcpy(&number, &file[offset], sizeof number);
        return number;
    }
    ImageHeader ReadHeader(size_t image) const;
    // Of at most so many images from firstImage on. Leaves the position behind the last header of the file.
    std::vector<ImageHeader> ReadHeaders(uint32_t firstImage, size_t limit, bool haveRowTables);
    std::span<const uint8_t> GetDataOf(const ImageHeader& header);
    // For the pixels of one image.
    bool HasRoom(Bitmap& bitmap, size_t count, size_t bytesPerPixel);

    std::span<const uint8_t> file;
    size_t position = 0;
    size_t pixelCount = 0;  // of all images read so far
};

// The images of a mapped file, from its position on, which is that of the first header. Pixels stay in the file.
// Damaged data end in a MemoryMappedFile::MemoryMappedFileException.

void AttachPlainImages(MemoryMappedFile& file, std::span<Bitmap> bitmaps);
void AttachCompressedImages(MemoryMappedFile& file, std::span<CompressedBitmap> bitmaps);
// The same, but each image gets a copy, every run of which was checked.
void CopyCompressedImages(MemoryMappedFile& file, std::span<CompressedBitmap> bitmaps);
// Each image is decoded when it is first used. False when the data of any cannot lie in the file.
bool AttachPngImages(MemoryMappedFile& file, std::span<Bitmap> bitmaps);
// The same for sprites: false also when any is damaged, and the size is that of the picture, whatever its header says.
bool AttachPngSprites(MemoryMappedFile& file, std::span<Bitmap> bitmaps);
// Where the data of one of these images lie; empty when they cannot lie in the file.
std::span<const uint8_t> GetPngData(const MemoryMappedFile& file, std::span<const Bitmap> bitmaps, size_t image);
