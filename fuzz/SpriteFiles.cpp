/*
 * Reads image files in each of the ways the engine has: from memory, from a mapped file, and
 * through galleries. The first four targets call the readers directly, through ReadInMemory and
 * ReadMapped, and then pass every image to Use. RunGallery and RunCells write a file and open it
 * as a Gallery, which UseGallery tints, splits, reloads and saves. Try swallows the exceptions by
 * which these classes refuse a file. The files lie in the current directory under fixed names for
 * the most part, so two processes must not share one.
 */
#include <filesystem>

#include "common/Catalogue.h"
#include "common/File.h"
#include "common/MemoryMappedFile.h"
#include "display/engine/BitmapDrawing.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/GallerySaving.h"
#include "display/galleries/SafeImageConvert.h"
#include "display/galleries/SharedGallery.h"
#include "display/images/Bitmap.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/PngCodec.h"
#include "display/images/SpriteFileReader.h"
#include "display/images/TintManager.h"
#include "fuzz/Fuzzer.h"
#include "platform/Files.h"
#include "tests/display/SpriteBytes.h"

namespace {

// Four rows of five: one that mixes zeros and values, one without zeros, one of zeros only, and
// one where they alternate.
const std::vector<uint16_t> pixels = {0, 0, 1, 2, 0, 3, 4, 5, 6, 7, 0, 0, 0, 0, 0, 8, 0, 9, 0, 10};

SpriteImage MakePngImage() {
    // The encoder takes pixels of 32 bits, so these are widened first.
    const std::vector<uint32_t> wide(pixels.begin(), pixels.end());
    return {5, 4, EncodePngToMemory(wide.data(), 5, 4)};
}

std::vector<std::string> MakePlainSeeds() {
    const SpriteImage image = MakePlainImage(5, pixels);
    // In the second file an image without width stands between two ordinary ones.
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
    // Limits the time and memory spent on a large image. 1024 by 1024 pixels still pass, one more
    // does not.
    if (bitmap.GetPixelCount() > 1 << 20) return;
    std::vector<uint32_t> picture(bitmap.GetPixelCount());
    bitmap.ExportRgba(picture.data(), {});
    // Begins outside of the image on purpose. With a height of 4 it asks at (-1, -1) and (2, 2);
    // with a height of 5 also at (5, 5), just below the last row.
    for (int32_t y = -1; y <= bitmap.GetHeight(); y += 3) bitmap.IsTransparentAt(y % 7, y);
    Bitmap target;
    target.SetSize(bitmap.GetWidth(), bitmap.GetHeight());
    target.SetPixels(std::make_unique<uint16_t[]>(bitmap.GetPixelCount()));
    DrawBitmapOntoBitmap(target, {0, 0}, bitmap);
    bitmap.ConvertPixelFormat(PixelFormat::Rgb555, PixelFormat::Rgb565);
}

// As many images as the file has room for, and one more: of a larger number, none could be read.
size_t LimitCount(size_t count, const std::string& input) {
    // Counts 8 bytes for each image. A file of 100 bytes that claims 65535 images gets 13 of them,
    // 12 that could fit and one that makes the reader run into the end.
    return std::min(count, input.size() / 8 + 1);
}

std::string GetPath(const std::string& name) {
    return std::filesystem::current_path() / name;
}

template <typename Action>
void Try(Action action) {
    // Only these four kinds are expected. Any other exception leaves this function and reaches the
    // caller.
    try {
        action();
    } catch (const File::FileException&) {
    } catch (const MemoryMappedFile::MemoryMappedFileException&) {
    } catch (const Gallery::GalleryException&) {
    } catch (const Catalogue::Err&) {  // there are no texts for the messages
    }
}

using InMemoryReader = void (*)(SpriteFileReader&, std::span<Bitmap>);

void ReadInMemory(const std::string& input, InMemoryReader read) {
    SpriteFileReader reader({reinterpret_cast<const uint8_t*>(input.data()), input.size()});
    std::vector<Bitmap> bitmaps(LimitCount(reader.GetImageCount(), input));
    Try([&] { read(reader, bitmaps); });
    // Runs after a failed read too: images that the reader did not get to are used in the state in
    // which they were constructed.
    for (Bitmap& bitmap : bitmaps) Use(bitmap);
}

// The file's images, with the position at the first header.
template <typename Image, typename Reader>
void ReadMapped(const std::string& input, uint32_t countOffset, Reader read) {
    const std::string path = GetPath("mapped");
    // The count takes two bytes, so a shorter input has none to read. With an offset of 4, at
    // least 6 bytes are needed, and the first header is expected at 6.
    if (input.size() < countOffset + 2 || !platform::WriteWholeFile(path, input, platform::Flush::Later)) return;
    MemoryMappedFile file;
    file.Open(path);
    // On POSIX systems a mapping outlives the name of its file. The file can go at once, and no
    // later exit leaves it behind.
    platform::DeleteFile(path);
    uint16_t count = 0;
    file.Seek(countOffset);
    file.Read(&count, sizeof count);
    // Declared after the file, so the images are destroyed before the mapping that attached ones
    // may point into.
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
    // The same bytes go through both readers, whatever format they claim.
    ReadMapped<Bitmap>(input, 8, AttachPngImages);
}

// The whole way from a file to images on the screen, and back into files.
void UseGallery(Gallery& gallery) {
    static TintManager tint;
    // The manager is kept between calls, and the table is built only while its parameters are
    // neutral.
    if (tint.GetParameters().neutral) tint.BuildTintTable(255, 128, 0, 128, 128);
    // Eight images are enough for one run, however many the gallery has.
    const uint32_t count = std::min(gallery.imageCount, 8u);
    for (uint32_t image = 0; image < count; ++image) Use(*gallery.GetBitmap(image));
    Try([&] { TintOverlayImages(gallery, count / 2, count, tint); });
    gallery.SplitIntoCells({3, 2});
    gallery.Reload();
    SaveGallery(gallery, GetPath("saved.s16"));
}

void RunGallery(const std::string& input) {
    // A file that could not be converted is not tried again: each one gets a name of its own.
    static uint64_t number = 0;
    constexpr const char* extensions[] = {".s16", ".c16", ".blk"};
    // The extension follows from the length of the input and not from its content, so any format
    // can meet any extension: 10 bytes as the first input become "1.c16".
    const std::string path = GetPath(std::to_string(++number) + extensions[input.size() % 3]);
    platform::WriteWholeFile(path, input, platform::Flush::Later);
    for (const bool intoMemory : {false, true}) {
        Try([&] {
            // Odd numbers start at image 0, even ones at image 1. The number counts the runs, so
            // the same input can be opened either way.
            Gallery gallery({.name = path, .firstImage = number % 2 ? 0u : 1u, .intoMemory = intoMemory});
            UseGallery(gallery);
        });
    }
    Gallery part;
    Try([&] { part.InitBitmaps(path); });
    // Works on the same gallery as the line above, even if that one failed halfway. Each step has
    // a Try of its own, so that an error does not skip the next.
    Try([&] { part.LoadPng32Mapped(path); });
    Try([&] { UseGallery(*SharedGallery::DoCreateGallery({.name = path})); });
    platform::DeleteFile(path);
}

// The description of how to cut a picture.
void RunCells(const std::string& input) {
    static const std::string path = GetPath("picture.bmp");
    Bitmap picture;
    picture.SetSize(10, 7);
    // 70 is 10 times 7 and must follow the size set above.
    picture.SetPixels(std::make_unique<uint16_t[]>(70));
    picture.SaveAsBmp(path);
    platform::WriteWholeFile(GetPath("picture.hed"), input, platform::Flush::Later);
    for (const bool intoMemory : {false, true}) {
        Try([&] {
            Gallery gallery({.name = path, .firstImage = 1, .intoMemory = intoMemory});
            UseGallery(gallery);
        });
    }
}

std::vector<std::string> MakeCellSeeds() {
    std::string layout;
    Append(layout, 3, 2, 0);
    return {layout};
}

std::vector<std::string> MakeGallerySeeds() {
    std::vector<std::string> seeds;
    for (const auto makeSeeds : {MakePlainSeeds, MakeCompressedSeeds, MakePngSeeds, MakeBackgroundSeeds})
        for (const std::string& seed : makeSeeds()) seeds.push_back(seed);
    // Pixels of the other format.
    for (size_t i = seeds.size(); i-- > 0;) {
        seeds.push_back(seeds[i]);
        seeds.back()[0] ^= 1;
    }
    return seeds;
}

const FuzzTarget s16("s16", MakePlainSeeds, RunPlain);
const FuzzTarget c16("c16", MakeCompressedSeeds, RunCompressed);
const FuzzTarget s32("s32", MakePngSeeds, RunPng);
const FuzzTarget blk("blk", MakeBackgroundSeeds, RunBackground);
const FuzzTarget gallery("gallery", MakeGallerySeeds, RunGallery);
const FuzzTarget cells("cells", MakeCellSeeds, RunCells);

}  // namespace
