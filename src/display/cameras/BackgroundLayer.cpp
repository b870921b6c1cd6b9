/*
 * Draws a tiled picture behind the world, once or repeated sideways. SetImage takes a share of the
 * gallery, and UpdateSize must follow it, since the drawing and the visible size rely on the tile
 * count and pixel size worked out there. Draw goes through the rows in view and DrawRow through
 * the columns of each.
 */
#include "display/cameras/BackgroundLayer.h"

#include <algorithm>

#include "common/Dialect.h"
#include "common/Exceptions.h"
#include "display/engine/DisplayEngine.h"
#include "display/galleries/Gallery.h"
#include "display/images/Bitmap.h"

namespace {

// Rounds down, where plain division rounds towards zero: -50 / 128 gives 0, less 1 for the
// negative remainder, so a place above or left of the picture gets row or column -1. The step must
// be positive.
int32_t DivideDown(int32_t distance, int32_t step) {
    return distance / step - (distance % step < 0);
}

int32_t Limit(int32_t length, int32_t limit) {
    return limit > 0 ? std::min(length, limit) : length;
}

}  // namespace

bool BackgroundLayer::SetImage(const FilePath& file) {
    if (file.GetName().empty()) return false;
    const std::string path = file.GetFullPath();
    if (image && imagePath == path) return true;
    // The old picture is let go before the new one loads, so after a failure there is none. The
    // path is kept even then, but the test above also wants an image, so a later call tries again.
    image.reset();
    try {
        if (!path.empty()) image = AcquireGallery(path, true);
    } catch (const BasicException&) {
        // A file that is missing or damaged: the caller goes on with the background that it has.
    }
    imagePath = path;
    return image != nullptr;
}

void BackgroundLayer::UpdateSize() {
    if (!image || !image->HasImages()) return;
    tileCount = {image->tilesAcross, image->tilesDown};
    const Bitmap& tile = image->GetBitmaps().front();
    const Size picture = {tileCount.width * tile.GetWidth(), tileCount.height * tile.GetHeight()};
    pixelSize = sizeFromImage ? picture : area;
    if (sizeFromImage || !clipToImage || theDialect == Dialect::Brinelings) return;
    pixelSize = {std::min(area.width, picture.width), std::min(area.height, picture.height)};
}

Size BackgroundLayer::GetVisibleSize(Size surface) const {
    // Wrapping repeats the picture sideways only, so its height still limits the view.
    return {wraps ? surface.width : Limit(surface.width, pixelSize.width), Limit(surface.height, pixelSize.height)};
}

void BackgroundLayer::Draw() const {
    if (!image || image->GetBitmaps().empty()) return;
    const Size limit = GetVisibleSize(GetDisplayEngine().GetSurfaceSize());
    int32_t row = DivideDown(view.y, TileSize);
    for (int32_t y = row * TileSize - view.y; y < limit.height; y += TileSize, ++row)
        if (row >= 0 && row < tileCount.height) DrawRow(row, y, limit);
}

// Where the background begins anew, the last column may be narrower than its tiles: the next one covers the rest.
void BackgroundLayer::DrawRow(int32_t row, int32_t y, Size limit) const {
    DisplayEngine& engine = GetDisplayEngine();
    const int32_t period = wrapWidth > 0 ? wrapWidth : pixelSize.width;
    const bool repeats = wraps && period > 0;
    const int32_t columns = repeats ? (period - 1) / TileSize + 1 : tileCount.width;
    // With a period of 300 and the view at -10, left is 290: column 2 starts at x = -34 and is 300
    // - 256 = 44 wide, so column 0 follows at 10.
    const int32_t left = repeats ? view.x - DivideDown(view.x, period) * period : view.x;
    int32_t column = DivideDown(left, TileSize);
    int32_t x = column * TileSize - left;
    while (x < limit.width) {
        // Tiles are stored column by column: with 4 rows, column 2 and row 1 make tile 9.
        const auto tile = size_t(column) * size_t(tileCount.height) + size_t(row);
        if (column >= 0 && column < tileCount.width && tile < image->GetBitmaps().size()) {
            engine.CountBackgroundTile();
            engine.DrawBitmap({x, y}, image->GetBitmaps()[tile]);
        }
        x += repeats ? std::min(TileSize, period - column * TileSize) : TileSize;
        ++column;
        if (repeats && column == columns) column = 0;
    }
}
