/*
 * Works out where a sprite is drawn under its DrawOptions, and which place of its image lies under
 * a given point. PlaceSprite gives the area before turning, and FindImagePoint starts from that
 * same area and turns the point back, so the two agree. Both rest on the drawn size and on
 * GetTurn, whose angles run clockwise with y pointing down.
 */
#include "display/engine/DrawOptions.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

struct Turn {
    double cosine;
    double sine;
};

// Exact for right angles: boxes around turned images are rounded up to whole pixels.
Turn GetTurn(int32_t angle) {
    switch (angle) {
        case 0:
            return {1, 0};
        case 90:
            return {0, 1};
        case 180:
            return {-1, 0};
        case 270:
            return {0, -1};
        default: {
            const double radians = angle * std::numbers::pi / 180;
            return {std::cos(radians), std::sin(radians)};
        }
    }
}

}  // namespace

Vector2 DrawOptions::GetDrawnSize(Size image) const {
    if (sized && targetWidth > 0 && targetHeight > 0) return {float(targetWidth), float(targetHeight)};
    const float factor = scaled && scale > 0 ? scale : 1;
    return {float(image.width) * factor, float(image.height) * factor};
}

// Absolute values, as the box is equally large whichever way the image turns: 100x50 at 90 degrees
// gives 50x100.
Vector2 DrawOptions::GetTurnedSize(Size image) const {
    const Vector2 size = GetDrawnSize(image);
    const Turn turn = GetTurn(GetAngle());
    const double cosine = std::abs(turn.cosine);
    const double sine = std::abs(turn.sine);
    return {float(size.x * cosine + size.y * sine), float(size.y * cosine + size.x * sine)};
}

// The vector from the centre to the pivot, less the same vector turned. For 100x50 at 90 degrees
// about the corner (0, 0) it is (-50, -25), and the shift becomes (-75, 25).
Vector2 DrawOptions::GetPivotShift(Size image) const {
    if (!pivoted || image.width <= 0 || image.height <= 0) return {};
    const Vector2 size = GetDrawnSize(image);
    const Turn turn = GetTurn(GetAngle());
    const double x = size.x * pivotX / image.width - size.x / 2;
    const double y = size.y * pivotY / image.height - size.y / 2;
    return {float((1 - turn.cosine) * x + turn.sine * y), float((1 - turn.cosine) * y - turn.sine * x)};
}

int32_t DrawOptions::GetOutlineRadius() const {
    return std::clamp(outlineRadius, 1, 16);
}

uint8_t GetOpacity(int32_t transparency) {
    // Transparency 0 gives 255, 128 gives 127 and 256 gives 0.
    return uint8_t((256 - std::clamp(transparency, 0, 256)) * 255 / 256);
}

std::optional<FloatRect> PlaceSprite(Point position, Size image, const DrawOptions& options) {
    constexpr float maxSize = 16384;
    const Vector2 size = options.GetDrawnSize(image);
    // The good range is tested and negated so that NaN, which fails each comparison, is refused as
    // well.
    if (!(size.x > 0 && size.x <= maxSize && size.y > 0 && size.y <= maxSize)) return std::nullopt;

    Vector2 corner = {float(position.x), float(position.y)};
    if (options.GetAngle() != 0) {
        const Vector2 box = options.GetTurnedSize(image);
        if (options.pivoted) {
            // The position already has the whole pixels by which the pivot moves the image; the fraction is left.
            const auto place = [](float imageSize, float drawnSize, float boxSize, float shift) {
                // For 100x50 at 90 degrees about (0, 0), across: floor(50 - 75) - 25 = -50 whole
                // pixels, so the corner moves by -75 + 50 = -25.
                const float wholePixels = std::floor(imageSize / 2 + shift) - float(int32_t(std::ceil(boxSize)) / 2);
                return (imageSize - drawnSize) / 2 + shift - wholePixels;
            };
            const Vector2 shift = options.GetPivotShift(image);
            corner.x += place(float(image.width), size.x, box.x, shift.x);
            corner.y += place(float(image.height), size.y, box.y, shift.y);
        } else {
            // The unturned area shares its centre with the box.
            corner = corner + (box - size) * 0.5f;
        }
    }
    return FloatRect{corner.x, corner.y, corner.x + size.x, corner.y + size.y};
}

std::optional<Vector2> FindImagePoint(Vector2 point, Size image, const DrawOptions& options) {
    const std::optional<FloatRect> area = PlaceSprite({}, image, options);
    if (!area) return std::nullopt;
    const double width = double(area->right) - area->left;
    const double height = double(area->bottom) - area->top;
    const double x = point.x - area->left - width / 2;
    const double y = point.y - area->top - height / 2;
    const Turn turn = GetTurn(options.GetAngle());
    // Turning back by the angle: for 100x50 at 90 degrees, the point (25, 10) lies (0, -40) from
    // the centre, which gives 0.1 and 0.5, so image point (10, 25).
    const double imageX = (x * turn.cosine + y * turn.sine) / width + 0.5;
    const double imageY = (y * turn.cosine - x * turn.sine) / height + 0.5;
    // 1 is excluded, as it would give a place just past the last pixel.
    if (!(imageX >= 0 && imageX < 1 && imageY >= 0 && imageY < 1)) return std::nullopt;
    return Vector2{float(imageX * image.width), float(imageY * image.height)};
}

float GetOutlineSaving(Size image, const DrawOptions& options) {
    const float radius = float(options.GetOutlineRadius());
    // At radius 1 the formula below would be negative; at 2 it saves 9 for each pixel of the box.
    if (radius < 2) return 0;
    const Vector2 box = options.GetTurnedSize(image);
    // Small sprites are cheap however often they are drawn.
    return std::max(7300.0f, box.x * box.y) * (4 * radius * radius - 7);
}
