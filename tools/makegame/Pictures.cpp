/*
 * Paints the frames of a drawing and writes them in the format that the drawing asks for. Each
 * frame goes through a Canvas to a Picture of 32 bits a pixel, and WriteGallery picks the writer
 * by the ending of the path. Sprites of 16 bits are reduced directly, backgrounds are dithered
 * first, and s32 keeps its pixels as they are. Writers report failure as false, which MakePicture
 * turns into a SourceError.
 */
#include <algorithm>

#include "display/images/Bitmap.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/PixelFormats.h"
#include "display/images/SpriteFileWriter.h"
#include "tools/makegame/Drawing.h"
#include "tools/makegame/Gallery.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

namespace fs = std::filesystem;

namespace {

using Pixels16 = std::vector<uint16_t>;

Pixels16 Reduce(const std::vector<uint32_t>& pixels) {
    Pixels16 reduced(pixels.size());
    std::ranges::transform(pixels, reduced.begin(), Reduce565);
    return reduced;
}

// Backgrounds show wide soft gradients, which 16 bits a pixel would turn into bands. A colour between two that can be
// shown becomes a fine pattern of both.
std::vector<uint32_t> Dither(const Picture& picture) {
    // In which order the pixels of each 8 x 8 square become lighter, as bits that are taken in turn from x ^ y and y.
    const auto getThreshold = [](int x, int y) {
        // Only the three lowest bits of x and y count, so the pattern repeats every 8 pixels. The
        // lowest bits end up highest in the result, which sets neighbours far apart: (0, 0) gives
        // 0, (1, 0) gives 32, (0, 1) gives 48 and (1, 1) gives 16. The range is 0 to 63.
        int threshold = 0;
        for (int bit = 0; bit < 3; ++bit) {
            threshold = threshold << 1 | ((x ^ y) >> bit & 1);
            threshold = threshold << 1 | (y >> bit & 1);
        }
        return threshold;
    };
    std::vector<uint32_t> dithered(picture.pixels.size());
    for (size_t i = 0; i < dithered.size(); ++i) {
        const int threshold = getThreshold(int(i % size_t(picture.width)), int(i / size_t(picture.width)));
        // Works out the level in 64ths and lets the threshold decide whether it goes up. For a
        // value of 128 and a highest level of 31 that is 995, or 15 and 35/64: the 35 thresholds
        // from 29 on give 16, the other 29 give 15. A value of 255 gives at most (1984 + 63) / 64
        // = 31, so no level spills into the bits of the next colour, and 0 stays 0.
        const auto getLevel = [&](int shift, uint32_t highest) {
            const uint32_t value = picture.pixels[i] >> shift & 255;
            return (value * highest * 64 / 255 + uint32_t(threshold)) / 64;
        };
        // Red is in the lowest byte of a pixel but in the highest bits of the 16. The top byte of
        // the source is not read.
        dithered[i] = ExpandOpaque565(getLevel(0, 31) << 11 | getLevel(8, 63) << 5 | getLevel(16, 31));
    }
    return dithered;
}

bool WriteBackground(const std::string& path, const Pixels16& pixels, int width, int height) {
    constexpr int side = 128;
    // Only whole tiles can be written: 384 x 256 gives 3 x 2 of them, while a width of 400 fails.
    if (width % side != 0 || height % side != 0) return false;
    std::vector<Pixels16> tiles;
    std::vector<PlainImage> images;
    // Tiles go down each column before the next column begins. In a picture 384 wide, the tile at
    // left 128 and top 128 starts at pixel 128 * 384 + 128 = 49280.
    for (int left = 0; left < width; left += side)
        for (int top = 0; top < height; top += side) {
            Pixels16& tile = tiles.emplace_back();
            for (int y = top; y < top + side; ++y) {
                const auto row = pixels.begin() + ptrdiff_t(y) * width + left;
                tile.insert(tile.end(), row, row + side);
            }
        }
    // The images only point to the pixels, so tiles must live until the file is written.
    for (const Pixels16& tile : tiles) images.push_back({tile.data(), side, side});
    return WriteBlkFile(path, {width / side, height / side}, images);
}

// The engine reads these with 16 bits a pixel, too.
bool WriteBmp(const std::string& path, const Picture& picture) {
    Bitmap bitmap;
    auto pixels = std::make_unique<uint32_t[]>(picture.pixels.size());
    std::ranges::copy(Dither(picture), pixels.get());
    bitmap.SetPixels32(std::move(pixels), picture.width, picture.height);
    return bitmap.SaveAsBmp(path);
}

}  // namespace

// The formats bmp and blk take the first picture only, so pictures must not be empty for them. An
// ending that is not known, or not in lower case, gives false.
bool WriteGallery(const std::string& path, std::span<const Picture> pictures) {
    const std::string format = path.substr(path.rfind('.') + 1);
    if (format == "s32") {
        std::vector<RgbaImage> images;
        for (const Picture& picture : pictures)
            images.push_back({picture.pixels.data(), picture.width, picture.height});
        return WriteS32File(path, images);
    }
    if (format == "bmp") return WriteBmp(path, pictures[0]);

    if (format == "blk")
        return WriteBackground(path, Reduce(Dither(pictures[0])), pictures[0].width, pictures[0].height);

    // Must outlive the images below, which are given addresses into it.
    std::vector<Pixels16> reduced;
    for (const Picture& picture : pictures) reduced.push_back(Reduce(picture.pixels));
    if (format == "s16") {
        std::vector<PlainImage> images;
        for (size_t i = 0; i < pictures.size(); ++i)
            images.push_back({reduced[i].data(), pictures[i].width, pictures[i].height});
        return WriteS16File(path, images);
    }
    if (format == "c16") {
        std::vector<CompressedBitmap> images(pictures.size());
        for (size_t i = 0; i < images.size(); ++i)
            images[i].Compress(reduced[i].data(), pictures[i].width, pictures[i].height);
        return WriteC16File(path, images);
    }
    return false;
}

void MakePicture(const fs::path& file, const std::string& target, MadeFolder& made) {
    const Drawing drawing = ReadDrawing(file);
    // Each frame of a background becomes a file of its own, numbered from the second on: three
    // frames of "sky" give sky, sky1 and sky2. Otherwise one file takes all frames and the loop
    // runs once. Without frames it does not run at all, so a step of 0 does no harm.
    const size_t framesOfFile = drawing.IsBackground() ? 1 : drawing.frames.size();
    for (size_t first = 0; first < drawing.frames.size(); first += framesOfFile) {
        const std::string number = first > 0 ? std::to_string(first) : "";
        const std::string name = target + "/" + drawing.name + number + "." + drawing.format;
        // Asked for each file, so one frame of a background can be skipped while another is
        // painted. The drawing has to be read before, as the names come from it.
        if (!made.Needs(name, {file})) continue;
        std::vector<Picture> pictures;
        for (const Drawing::Frame& frame : std::span(drawing.frames).subspan(first, framesOfFile)) {
            Canvas canvas(frame.width, frame.height);
            PaintShapes(canvas, frame.shapes);
            pictures.push_back({canvas.GetPixels(), frame.width, frame.height});
        }
        if (!WriteGallery(made.GetPathForWriting(name).string(), pictures))
            throw SourceError(file, "cannot be written as " + name);
    }
}

void MakePictures(const fs::path& folder, const std::string& target, MadeFolder& made) {
    for (const fs::path& file : ListSources(folder, ".pic")) MakePicture(file, target, made);
}
