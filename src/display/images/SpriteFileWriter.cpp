#include "display/images/SpriteFileWriter.h"

#include <vector>

#include "display/images/PngCodec.h"
#include "display/images/SpriteFileReader.h"
#include "platform/Files.h"

bool WriteS32File(const std::string& path, std::span<const RgbaImage> images) {
    if (images.empty() || images.size() > UINT16_MAX) return false;
    std::string file;
    const auto put = [&](auto number) { file.append(reinterpret_cast<const char*>(&number), sizeof number); };
    put(uint32_t(SpriteHasPngData));
    put(uint16_t(images.size()));

    std::string data;
    const size_t dataStart = file.size() + images.size() * 8;
    for (const RgbaImage& image : images) {
        const std::string png = EncodePngToMemory(image.pixels, image.width, image.height);
        if (png.empty() || dataStart + data.size() + png.size() > UINT32_MAX) return false;
        put(uint32_t(dataStart + data.size()));
        put(uint16_t(image.width));
        put(uint16_t(image.height));
        data += png;
    }
    return platform::WriteWholeFile(path, file + data, platform::Flush::Later);
}
