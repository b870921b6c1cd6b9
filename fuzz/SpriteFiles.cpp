#include <unistd.h>

#include <filesystem>

#include "common/File.h"
#include "common/MemoryMappedFile.h"
#include "display/images/Bitmap.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/PngCodec.h"
#include "display/images/SpriteFileReader.h"
#include "fuzz/Fuzzer.h"
#include "platform/Files.h"
#include "tests/display/SpriteBytes.h"

namespace {

const std::vector<uint16_t> pixels = {0, 0, 1, 2, 0, 3, 4, 5, 6, 7, 0, 0, 0, 0, 0, 8, 0, 9, 0, 10};

SpriteImage MakePngImage() {
    const std::vector<uint32_t> wide(pixels.begin(), pixels.end());
    return {5, 4, EncodePngToMemory(wide.data(), 5, 4)};
}

std::vector<std::string> MakePlainSeeds() {
    const SpriteImage image = MakePlainImage(5, pixels);
    return {MakeSpriteFile(1, {image}), MakeSpriteFile(1, {image, {0, 4, ""}, image})};
}

std::vector<std::string> MakeCompressedSeeds() {
    const SpriteImage image = MakeCompressedImage(5, pixels);
    return {MakeSpriteFile(3, {image}), MakeSpriteFile(3, {image, MakeCompressedImage(1, {7}), image})};
}

std::vector<std::string> MakePngSeeds() {
    return {MakeSpriteFile(4, {MakePngImage()}), MakeSpriteFile(4, {MakePngImage(), MakePngImage()})};
}

std::vector<std::string> MakeBackgroundSeeds() {
    const SpriteImage image = MakePlainImage(5, pixels);
    return {MakeBackgroundFile(1, 2, 1, {image, image}), MakeBackgroundFile(4, 1, 2, {MakePngImage(), MakePngImage()})};
}

// Touches all pixels in each way that the engine does.
void Use(Bitmap& bitmap) {
    if (bitmap.GetPixelCount() > 1 << 20) return;
    std::vector<uint32_t> picture(bitmap.GetPixelCount());
    bitmap.ExportRgba(picture.data(), nullptr);
    for (int32_t y = -1; y <= bitmap.GetHeight(); y += 3) bitmap.IsTransparentAt(y % 7, y);
    Bitmap copy;
    copy.CopyFrom(bitmap);
    bitmap.ConvertPixelFormat(PixelFormat::Rgb555, PixelFormat::Rgb565);
}

// As many images as the file has room for, and one more: of a larger number, none could be read.
size_t LimitCount(size_t count, const std::string& input) {
    return std::min(count, input.size() / 8 + 1);
}

template <typename Action>
void Try(Action action) {
    try {
        action();
    } catch (const File::FileException&) {
    } catch (const MemoryMappedFile::MemoryMappedFileException&) {
    }
}

using InMemoryReader = void (*)(SpriteFileReader&, std::span<Bitmap>);

void ReadInMemory(const std::string& input, InMemoryReader read) {
    SpriteFileReader reader({reinterpret_cast<const uint8_t*>(input.data()), input.size()});
    std::vector<Bitmap> bitmaps(LimitCount(reader.GetImageCount(), input));
    Try([&] { read(reader, bitmaps); });
    for (Bitmap& bitmap : bitmaps) Use(bitmap);
}

// The file's images, with the position at the first header.
template <typename Image, typename Reader>
void ReadMapped(const std::string& input, uint32_t countOffset, Reader read) {
    static const std::string path =
        (std::filesystem::temp_directory_path() / ("lantern-fuzz-" + std::to_string(getpid()))).string();
    if (input.size() < countOffset + 2 || !platform::WriteWholeFile(path, input, platform::Flush::Later)) return;
    MemoryMappedFile file;
    file.Open(path);
    platform::DeleteFile(path);
    uint16_t count = 0;
    file.Seek(countOffset);
    file.Read(&count, sizeof count);
    std::vector<Image> bitmaps(LimitCount(count, input));
    Try([&] { read(file, bitmaps); });
    for (Image& bitmap : bitmaps) Use(bitmap);
}

void RunPlain(const std::string& input) {
    ReadInMemory(input, [](SpriteFileReader& reader, std::span<Bitmap> images) { reader.ReadPlainImages(0, images); });
    ReadMapped<Bitmap>(input, 4, AttachPlainImages);
}

void RunCompressed(const std::string& input) {
    ReadInMemory(input,
                 [](SpriteFileReader& reader, std::span<Bitmap> images) { reader.ReadCompressedImages(0, images); });
    ReadMapped<CompressedBitmap>(input, 4, AttachCompressedImages);
    ReadMapped<CompressedBitmap>(input, 4, CopyCompressedImages);
}

void RunPng(const std::string& input) {
    ReadInMemory(input, [](SpriteFileReader& reader, std::span<Bitmap> images) { reader.ReadPngImages(0, images); });
}

void RunBackground(const std::string& input) {
    ReadMapped<Bitmap>(input, 8, AttachPlainImages);
    ReadMapped<Bitmap>(input, 8, AttachPngImages);
}

const FuzzTarget s16("s16", MakePlainSeeds, RunPlain);
const FuzzTarget c16("c16", MakeCompressedSeeds, RunCompressed);
const FuzzTarget s32("s32", MakePngSeeds, RunPng);
const FuzzTarget blk("blk", MakeBackgroundSeeds, RunBackground);

}  // namespace
