/*
 * Finds the pixel of the current image under a point of the world by undoing position, effects and
 * mirroring in turn, and asks the bitmap whether it is transparent.
 */
#include <cmath>

#include "common/Dialect.h"
#include "display/entity/EntityImage.h"
#include "display/galleries/Gallery.h"
#include "display/images/Bitmap.h"
#include "display/scene/Sprite.h"

bool EntityImage::IsPixelTransparent(Point point) const {
    if (!sprite->gallery) return true;
    // In this dialect a missing image counts as solid, in the others as transparent if there is no
    // bitmap.
    if (currentImage >= sprite->gallery->imageCount && theDialect == Dialect::Standard) return false;
    const std::shared_ptr<Bitmap> bitmap = sprite->gallery->GetBitmap(currentImage);
    if (!bitmap) return true;

    const Size size = {bitmap->GetWidth(), bitmap->GetHeight()};
    int64_t x = int64_t(point.x) - position.x;
    int64_t y = int64_t(point.y) - position.y;
    if (sprite->look.ChangesExtent()) {
        const Vector2 pixel = {float(int64_t(point.x) - sprite->bound.left) + 0.5f,
                               float(int64_t(point.y) - sprite->bound.top) + 0.5f};
        const auto place = FindImagePoint(pixel, size, sprite->look);
        if (!place) return true;
        // Rounded down, since a cast would turn -0.3 into 0, inside the image.
        x = int64_t(std::floor(place->x));
        y = int64_t(std::floor(place->y));
    }
    if (x < 0 || x >= size.width || y < 0 || y >= size.height) return true;
    // In a width of 10, x = 0 becomes 9.
    if (sprite->look.mirror) x = size.width - 1 - x;
    if (sprite->look.flip) y = size.height - 1 - y;
    return bitmap->IsTransparentAt(int32_t(x), int32_t(y));
}
