/*
 * Feeds two picture readers, PNG straight from memory and BMP through a file, since that reader
 * takes a path. The PNG seeds come from the encoder, while the BMP seeds are put together field by
 * field in several depths and packings.
 */
#include "common/File.h"
#include "display/images/BmpReader.h"
#include "display/images/PngCodec.h"
#include "fuzz/Fuzzer.h"
#include "platform/Files.h"
#include "tests/display/SpriteBytes.h"

namespace {

std::vector<std::string> MakePngSeeds() {
    std::vector<uint32_t> pixels(16 * 16);
    // The cast keeps the low 32 bits; the last product, 255 * 255 * 77777, no longer fits.
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = uint32_t(i * i * 77777);
    return {EncodePngToMemory(pixels.data(), 16, 16), EncodePngToMemory(pixels.data(), 1, 1)};
}

void RunPng(const std::string& input) {
    uint32_t width, height;
    DecodePngFromMemory({reinterpret_cast<const uint8_t*>(input.data()), input.size()}, width, height);
}

std::string MakeBmp(int32_t width, int32_t height, uint16_t bits, uint32_t compression, const std::string& data) {
    std::string file = "BM";
    // The 4u counts the colours, whose 16 bytes follow the headers.
    Append(file, 0u, 0u, 0u, 40u, width, height, uint16_t(1), bits, compression, 0u, 0u, 0u, 4u, 0u);
    return file + std::string("\0\0\0\0\0\0\xFF\0\0\xFF\0\0\xFF\0\0\0", 16) + data;
}

std::vector<std::string> MakeBmpSeeds() {
    // Enough for the largest unpacked seed: 5 pixels of 4 bytes in 3 rows take 60. A negative
    // height means that the rows run from the top down.
    const std::string data(64, '\1');
    return {MakeBmp(5, 3, 1, 0, data),
            MakeBmp(5, -3, 4, 0, data),
            MakeBmp(5, 3, 8, 0, data),
            MakeBmp(5, 3, 16, 0, data),
            MakeBmp(5, 3, 24, 0, data),
            MakeBmp(5, 3, 32, 3, data),
            MakeBmp(4, 3, 8, 1, std::string("\3\1\0\0\0\3\1\2\3\0\0\2\1\1\1\1\0\1", 18)),
            MakeBmp(4, 3, 4, 2, std::string("\3\x12\0\0\0\4\x12\x31\0\2\1\1\3\x12\0\1", 16))};
}

void RunBmp(const std::string& input) {
    const std::string path = "input.bmp";
    if (input.empty() || !platform::WriteWholeFile(path, input, platform::Flush::Later)) return;
    int32_t width, height;
    LoadBmpAsRgb565(path, width, height);
    platform::DeleteFile(path);
}

const FuzzTarget png("png", MakePngSeeds, RunPng);
const FuzzTarget bmp("bmp", MakeBmpSeeds, RunBmp);

}  // namespace
