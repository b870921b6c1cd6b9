#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string>
#include <vector>

// Picture files put together byte by byte, for tests, speed measurements and damaged input.

// For a FilePath: the name of the file is its path.
constexpr int32_t AnyPath = -1;

template <typename... Numbers>
void Append(std::string& bytes, Numbers... numbers) {
    (bytes.append(reinterpret_cast<const char*>(&numbers), sizeof numbers), ...);
}

inline std::string Words(const std::vector<uint16_t>& words) {
    return {reinterpret_cast<const char*>(words.data()), words.size() * sizeof(uint16_t)};
}

// One image of a file: its size, and its data as they stand there.
struct SpriteImage {
    uint16_t width;
    uint16_t height;
    std::string data;
    std::vector<uint32_t> rows = {};  // where rows 1 and up begin in the data; of compressed images only
};

// The start of a file, the headers, the data in order.
inline std::string MakeSpriteFile(std::string file, const std::vector<SpriteImage>& images) {
    size_t offset = file.size();
    for (const SpriteImage& image : images) offset += 8 + 4 * image.rows.size();
    std::string data;
    for (const SpriteImage& image : images) {
        const auto start = uint32_t(offset + data.size());
        Append(file, start, image.width, image.height);
        for (const uint32_t row : image.rows) Append(file, start + row);
        data += image.data;
    }
    return file + data;
}

inline std::string MakeSpriteFile(uint32_t flags, const std::vector<SpriteImage>& images) {
    std::string start;
    Append(start, flags, uint16_t(images.size()));
    return MakeSpriteFile(start, images);
}

inline std::string MakeBackgroundFile(uint32_t flags, uint16_t across, uint16_t down,
                                      const std::vector<SpriteImage>& tiles) {
    std::string start;
    Append(start, flags, across, down, uint16_t(tiles.size()));
    return MakeSpriteFile(start, tiles);
}

inline SpriteImage MakePlainImage(uint16_t width, const std::vector<uint16_t>& pixels) {
    return {width, uint16_t(pixels.size() / width), Words(pixels)};
}

// A background whose tiles have one colour each, column by column.
inline std::string MakeBackground(uint16_t across, const std::vector<uint16_t>& colours) {
    std::vector<SpriteImage> tiles;
    for (const uint16_t colour : colours)
        tiles.push_back(MakePlainImage(128, std::vector<uint16_t>(size_t(128) * 128, colour)));
    return MakeBackgroundFile(1, across, uint16_t(colours.size() / across), tiles);
}

// The same pixels in runs.
inline SpriteImage MakeCompressedImage(uint16_t width, const std::vector<uint16_t>& pixels) {
    std::vector<uint16_t> words;
    std::vector<uint32_t> rows;
    for (auto row = pixels.begin(); row != pixels.end(); row += width) {
        if (row != pixels.begin()) rows.push_back(uint32_t(words.size() * 2));
        const auto rowEnd = row + width;
        for (auto run = row; run != rowEnd;) {
            const bool isColour = *run != 0;
            const auto end = std::find_if(run, rowEnd, [&](uint16_t pixel) { return (pixel != 0) != isColour; });
            words.push_back(uint16_t((end - run) * 2 + isColour));
            if (isColour) words.insert(words.end(), run, end);
            run = end;
        }
        words.push_back(0);
    }
    words.push_back(0);
    return {width, uint16_t(pixels.size() / width), Words(words), rows};
}
