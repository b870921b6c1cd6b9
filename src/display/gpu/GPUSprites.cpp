// Lines, images and sprites, onto whatever the canvas is.

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "display/engine/Lines.h"
#include "display/gpu/GPUDisplayEngine.h"
#include "display/images/Bitmap.h"

namespace {

constexpr uint32_t WithAlpha(uint32_t colour, uint32_t alpha) {
    // Replaces the top byte and keeps the colour: 0xFF112233 with 0x80 becomes 0x80112233. The
    // alpha must not exceed 255.
    return (colour & 0xFFFFFF) | alpha << 24;
}

FloatRect Move(const FloatRect& area, float x, float y) {
    return {area.left + x, area.top + y, area.right + x, area.bottom + y};
}

}  // namespace

void GPUDisplayEngine::Fill(const FloatRect& area, uint32_t colour, BlendMode blend) {
    batcher.Draw(TextureView(white), {.place = area, .colour = colour, .blend = blend, .filter = ScaleMethod::Nearest});
}

void GPUDisplayEngine::DrawLine(Point from, Point to, const LineStyle& style) {
    if (!HasDevice() || !ClipLine(GetSurfaceRect(), from, to)) return;
    const uint32_t colour = style.GetPixel();
    // Where the world is drawn smaller than it is, thinner than a pixel of the canvas they would have gaps.
    const Vector2 scale = batcher.GetCanvas().scale;
    // In units of the canvas: at scale 0.5 a line must be 2 thick to cover one pixel, while at
    // scale 2 the limit of 1 applies.
    const Vector2 least = {std::max(1 / scale.x, 1.0f), std::max(1 / scale.y, 1.0f)};
    const auto fill = [this, least](Point first, Point last, uint32_t pixel) {
        const auto left = float(std::min(first.x, last.x));
        const auto top = float(std::min(first.y, last.y));
        // Both ends belong to the run: from 3 to 7 are 5 pixels.
        const auto width = float(std::abs(last.x - first.x) + 1);
        const auto height = float(std::abs(last.y - first.y) + 1);
        Fill({left, top, left + std::max(width, least.x), top + std::max(height, least.y)}, pixel, BlendMode::Replace);
    };
    if (style.IsDashed()) {
        int32_t distance = 0;
        // One quad for each pixel. The gaps are painted in opaque black, not left open.
        WalkLine(from, to, [&](Point point) { fill(point, point, style.IsInDash(distance++) ? colour : opaqueAlpha); });
        return;
    }
    // Pixels in one row or column become one quad.
    Point first = from;
    Point last = from;
    WalkLine(from, to, [&](Point point) {
        // A run lasts while its points share a row or a column with its first. Of (0,0), (1,0),
        // (2,1) the third shares neither, so the first two are filled as one quad and a new run
        // begins there.
        if (point.x != first.x && point.y != first.y) {
            fill(first, last, colour);
            first = point;
        }
        last = point;
    });
    // The walk fills a run only when the next one begins, so the last is still open here.
    fill(first, last, colour);
}

void GPUDisplayEngine::DrawBitmap(Point position, Bitmap& image) {
    if (!HasDevice()) return;
    const auto left = float(position.x);
    const auto top = float(position.y);
    batcher.Draw(images.Get(image),
                 {.place = {left, top, left + float(image.GetWidth()), top + float(image.GetHeight())}});
}

void GPUDisplayEngine::DrawSpriteWithOptions(Point position, Bitmap& image, const DrawOptions& options) {
    if (HasDevice()) DrawSpriteImage(position, images.Get(image), {image.GetWidth(), image.GetHeight()}, options);
}

void GPUDisplayEngine::DrawSpriteImage(Point position, const TextureView& image, Size size,
                                       const DrawOptions& options) {
    const auto place = image.texture ? PlaceSprite(position, size, options) : std::nullopt;
    if (!place) return;
    Quad quad = {.place = *place, .angle = options.GetAngle(), .mirror = options.mirror, .flip = options.flip};
    // Turned or resized pixels no longer meet those of the canvas one to one, so only then is the
    // scaling filter used.
    if (quad.angle != 0 || options.GetDrawnSize(size) != Vector2{float(size.width), float(size.height)})
        quad.filter = settings.scaleMethod;

    if (options.shadowed) {
        Quad shadow = quad;
        // Drawn first, so that it lies beneath outline and sprite. Positive offsets move it to the
        // left and up.
        shadow.place = Move(quad.place, -float(options.shadowOffsetX), -float(options.shadowOffsetY));
        shadow.colour = WithAlpha(0, GetOpacity(options.shadowTransparency));
        batcher.Draw(image, shadow);
        statistics.Count(FrameStatistics::EffectDraws);
    }
    if (options.outlined) {
        Quad shape = quad;
        shape.isShape = true;
        shape.colour = MakePixel(options.outlineRed, options.outlineGreen, options.outlineBlue);
        DrawOutline(image, shape, size, options);
    }

    // Settled only after shadow and outline, so a sprite that is faded out completely still shows
    // those two.
    const uint8_t opacity = options.faded ? GetOpacity(options.transparency) : 255;
    if (opacity == 0) return;
    quad.colour = WithAlpha(quad.colour, opacity);
    const bool isShaded = userShaders.HasCode(spriteShader.number);
    if (isShaded) {
        UseShader(spriteShader.number, spriteShader.parameters, false);
        const auto width = float(size.width);
        const auto height = float(size.height);
        const ShaderBleed& bleed = spriteShader.bleed;
        // As shares of the sprite's own size: 8 pixels on a width of 32 are 0.25.
        quad.bleed = {float(bleed.left) / width, float(bleed.top) / height, float(bleed.right) / width,
                      float(bleed.bottom) / height};
    }
    batcher.Draw(image, quad);
    // A second copy is added on top, with its alpha scaled by the opacity: 0.5 of 200 gives 100,
    // so a faded sprite is brightened less. The sprite's shader is still set and applies to this
    // copy too.
    if (brightenAmount > 0 && !userShaders.ReadsScene(spriteShader.number)) {
        quad.colour = WithAlpha(quad.colour, uint32_t(std::min(brightenAmount * float(opacity), 255.0f)));
        quad.blend = BlendMode::Add;
        batcher.Draw(image, quad);
        statistics.Count(FrameStatistics::EffectDraws);
    }
    // Only after both copies. Left set, the shader would also apply to whatever is drawn next.
    if (isShaded) batcher.ClearShader();
}

// The sprite's shape, once for each neighbour within the radius.
void GPUDisplayEngine::DrawOutline(const TextureView& image, const Quad& shape, Size size, const DrawOptions& options) {
    const int32_t radius = options.GetOutlineRadius();
    const float screen = float(GetLogicalWidth()) * float(GetLogicalHeight());
    // The detour over pictures is taken only when it saves more than a whole logical screen. If
    // there can be no pictures, the stamps below do the work.
    if (GetOutlineSaving(size, options) > screen && GrowOutline(image, shape, options.GetTurnedSize(size), radius)) {
        // One shape, 2 * radius + 1 copies in each of two directions, and one copy back: 12 for a
        // radius of 2, where stamping takes 24.
        statistics.Count(FrameStatistics::EffectDraws, 4 * radius + 4);
        return;
    }
    Quad stamp = shape;
    for (int32_t y = -radius; y <= radius; ++y) {
        for (int32_t x = -radius; x <= radius; ++x) {
            if (x == 0 && y == 0) continue;
            stamp.place = Move(shape.place, float(x), float(y));
            batcher.Draw(image, stamp);
            statistics.Count(FrameStatistics::EffectDraws);
        }
    }
}

// First side by side into a picture of its own, then that picture one below the other. Always as a shape: the sprite's
// tint is not for its outline.
bool GPUDisplayEngine::GrowOutline(const TextureView& image, const Quad& shape, Vector2 box, int32_t radius) {
    // Room for the outline to grow by the radius, with two pixels to spare.
    const float border = float(radius + 2);
    const FloatRect& place = shape.place;
    const DrawCanvas outer = batcher.GetCanvas();
    // Only what can be seen: sprites may be far larger than the screen.
    const Vector2 corner = {
        std::floor(std::max((place.left + place.right - box.x) / 2, -outer.offset.x / outer.scale.x)) - border,
        std::floor(std::max((place.top + place.bottom - box.y) / 2, -outer.offset.y / outer.scale.y)) - border};
    // The turned box lies around the middle of the place: from 10 to 30 with a box 28 wide it
    // reaches from 6 to 34. The canvas ends, in the same units, at (800 - 100) / 2 = 350 for 800
    // pixels, offset 100 and scale 2. The nearer of the two counts.
    const Vector2 end = {std::ceil(std::min((place.left + place.right + box.x) / 2,
                                            (float(outer.size.width) - outer.offset.x) / outer.scale.x)) +
                             border,
                         std::ceil(std::min((place.top + place.bottom + box.y) / 2,
                                            (float(outer.size.height) - outer.offset.y) / outer.scale.y)) +
                             border};
    const Vector2 size = end - corner;
    // Nothing of it can be seen. That counts as done, or the caller would stamp the outline after
    // all.
    if (size.x <= 0 || size.y <= 0) return true;
    const Size pixels = {int32_t(size.x), int32_t(size.y)};
    if (!MakeSharedPicture(outlineShape, pixels) || !MakeSharedPicture(outlineRows, pixels)) return false;

    // The shared pictures may be larger than this sprite needs, so only this part of them is
    // copied.
    const FloatRect whole = {0, 0, size.x, size.y};
    const auto begin = [this](const GPUTexture& picture, Vector2 offset) {
        batcher.SetCanvas({.target = picture.Get(), .size = picture.GetSize(), .offset = offset});
        batcher.ClearTarget(0);
    };
    // The offset brings the visible corner to the picture's origin; the last copy puts it back.
    begin(outlineShape, -corner);
    Quad first = shape;
    first.blend = BlendMode::Replace;
    batcher.Draw(image, first);
    const auto copy = [&](const GPUTexture& picture, float x, float y, BlendMode blend) {
        batcher.Draw({picture, whole},
                     {.place = Move(whole, x, y), .colour = shape.colour, .blend = blend, .isShape = true});
    };
    begin(outlineRows, {});
    // Each row is widened by the radius on both sides, and the second round does the same for
    // columns, which together gives the full square of neighbours. Max keeps the strongest alpha
    // where copies overlap; blending would thicken soft edges with each copy.
    for (int32_t x = -radius; x <= radius; ++x) copy(outlineShape, float(x), 0, BlendMode::Max);
    // The shape can be overwritten now, as the rows already hold all that is needed of it.
    begin(outlineShape, {});
    for (int32_t y = -radius; y <= radius; ++y) copy(outlineRows, 0, float(y), BlendMode::Max);
    // The copy back is placed in the units of the caller's canvas, so that one has to be set again
    // first.
    batcher.SetCanvas(outer);
    copy(outlineShape, corner.x, corner.y, BlendMode::Blend);
    return true;
}
