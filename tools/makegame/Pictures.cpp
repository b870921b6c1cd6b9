#include <algorithm>

#include "display/images/Bitmap.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/SpriteFileWriter.h"
#include "tools/makegame/Drawing.h"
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

bool WriteBackground(const std::string& path, const Pixels16& pixels, int width, int height) {
    constexpr int side = 128;
    if (width % side != 0 || height % side != 0) return false;
    std::vector<Pixels16> tiles;
    std::vector<PlainImage> images;
    for (int left = 0; left < width; left += side)
        for (int top = 0; top < height; top += side) {
            Pixels16& tile = tiles.emplace_back();
            for (int y = top; y < top + side; ++y) {
                const auto row = pixels.begin() + ptrdiff_t(y) * width + left;
                tile.insert(tile.end(), row, row + side);
            }
        }
    for (const Pixels16& tile : tiles) images.push_back({tile.data(), side, side});
    return WriteBlkFile(path, {width / side, height / side}, images);
}

bool WritePictures(const Drawing& drawing, const std::string& path) {
    std::vector<std::vector<uint32_t>> frames;
    for (const Drawing::Frame& frame : drawing.frames) frames.push_back(PaintFrame(drawing, frame).GetPixels());

    if (drawing.format == "s32") {
        std::vector<RgbaImage> images;
        for (const auto& frame : frames) images.push_back({frame.data(), drawing.width, drawing.height});
        return WriteS32File(path, images);
    }
    std::vector<Pixels16> reduced;
    for (const auto& frame : frames) reduced.push_back(Reduce(frame));
    if (drawing.format == "s16") {
        std::vector<PlainImage> images;
        for (const Pixels16& frame : reduced) images.push_back({frame.data(), drawing.width, drawing.height});
        return WriteS16File(path, images);
    }
    if (drawing.format == "c16") {
        std::vector<CompressedBitmap> images(reduced.size());
        for (size_t i = 0; i < images.size(); ++i) images[i].Compress(reduced[i].data(), drawing.width, drawing.height);
        return WriteC16File(path, images);
    }
    if (drawing.format == "blk") return WriteBackground(path, reduced[0], drawing.width, drawing.height);
    if (drawing.format == "bmp") {
        Bitmap bitmap;
        auto pixels = std::make_unique<uint32_t[]>(frames[0].size());
        std::ranges::copy(frames[0], pixels.get());
        bitmap.SetPixels32(std::move(pixels), drawing.width, drawing.height);
        return bitmap.SaveAsBmp(path);
    }
    return false;
}

}  // namespace

void MakePictures(const fs::path& folder, const std::string& target, MadeFolder& made) {
    for (const fs::path& file : ListSources(folder, ".pic")) {
        const Drawing drawing = ReadDrawing(file);
        const std::string name = target + "/" + drawing.name + "." + drawing.format;
        if (!made.Needs(name, {file})) continue;
        fs::create_directories((made / name).parent_path());
        if (!WritePictures(drawing, (made / name).string())) throw SourceError(file, "cannot be written as " + name);
        made.CountWritten();
    }
}
