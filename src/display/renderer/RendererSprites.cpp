// Lines, images and sprites, into whatever the renderer's target is.

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "display/engine/DrawOptions.h"
#include "display/engine/Lines.h"
#include "display/images/Bitmap.h"
#include "display/renderer/SDLDisplayEngine.h"

namespace {

// The two flips are separate bits, so a sprite can have both at once.
SDL_FlipMode GetFlip(const DrawOptions& options) {
    return SDL_FlipMode((options.mirror ? SDL_FLIP_HORIZONTAL : SDL_FLIP_NONE) |
                        (options.flip ? SDL_FLIP_VERTICAL : SDL_FLIP_NONE));
}

}  // namespace

// A sprite at its place, which can be drawn again and again.
struct SDLDisplayEngine::Stamp {
    Stamp(SDL_Renderer* renderer, const TextureArea& image, const SDL_FRect& place, const DrawOptions& options)
        : renderer(renderer),
          texture(image.texture),
          source(image.area),
          place(place),
          centre{place.w / 2, place.h / 2},
          angle(options.GetAngle()),
          flip(GetFlip(options)) {
        // An angle of 0 must be left out: the cotangent of half the angle would divide by zero.
        if (angle != 0) MoveToWholePixels();
    }

    // The centre is counted from the place's corner, so an offset moves the turned sprite without
    // changing how it is turned.
    void Draw(Vector2 offset = {}) const {
        const SDL_FRect moved = {place.x + offset.x, place.y + offset.y, place.w, place.h};
        SDL_RenderTextureRotated(renderer, texture, &source, &moved, angle, &centre, flip);
    }
    void DrawFaded(uint8_t opacity, Vector2 offset = {}) const {
        SDL_SetTextureAlphaMod(texture, opacity);
        Draw(offset);
        // SDL keeps the modulation in the texture, which other drawings of the same image use too.
        // It therefore goes back to 255 after each use, as do the colour and blend mode below.
        SDL_SetTextureAlphaMod(texture, 255);
    }
    void DrawShadow(uint8_t opacity, Vector2 offset) const {
        // Black takes the colour away and leaves the alpha, so the shadow has the shape of the
        // sprite.
        SDL_SetTextureColorMod(texture, 0, 0, 0);
        DrawFaded(opacity, offset);
        SDL_SetTextureColorMod(texture, 255, 255, 255);
    }
    void DrawLight(uint8_t opacity) const {
        // Adds the sprite's colour to what is already there, which is why it is drawn after the
        // sprite itself.
        SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_ADD);
        DrawFaded(opacity);
        SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_BLEND);
    }

  private:
    // SDL's software renderer cuts the fractions off a place, which matters where a sprite is turned. Turned about
    // another point, it comes to the same place without them.
    void MoveToWholePixels() {
        const Vector2 fraction = {place.x - std::floor(place.x), place.y - std::floor(place.y)};
        place.x -= fraction.x;
        place.y -= fraction.y;
        const double radians = angle * std::numbers::pi / 180;
        const auto sine = float(std::sin(radians));
        const auto cosine = float(std::cos(radians));
        const auto lever = float(1 / std::tan(radians / 2));
        // The new centre has to make up for the lost fraction once the turn is done. For 90
        // degrees and a fraction of (0.5, 0), the lever is 1 and turned is (0, 0.5), so the centre
        // moves by (0.25, 0.25). Turning about that point shifts the sprite by just the (0.5, 0)
        // that was cut off.
        const Vector2 turned = {cosine * fraction.x - sine * fraction.y, sine * fraction.x + cosine * fraction.y};
        centre.x += fraction.x + (turned.x - lever * turned.y) / 2;
        centre.y += fraction.y + (turned.y + lever * turned.x) / 2;
    }

    SDL_Renderer* renderer;
    SDL_Texture* texture;
    SDL_FRect source;
    SDL_FRect place;
    SDL_FPoint centre;  // from the place's corner
    double angle;
    SDL_FlipMode flip;
};

void SDLDisplayEngine::DrawLine(Point from, Point to, const LineStyle& style) {
    // Nothing is drawn for a line that lies wholly outside the surface.
    if (!renderer || !ClipLine(GetSurfaceRect(), from, to)) return;
    const uint32_t pixel = style.GetPixel();
    // The lowest byte of a pixel is red, then come green and blue. The line is drawn opaque
    // whatever the highest byte says.
    const SDL_Color colour = {uint8_t(pixel), uint8_t(pixel >> 8), uint8_t(pixel >> 16), 255};
    const float thickness = GetLineThickness();
    // Straight solid lines need one rectangle. Both ends belong to the line: from x = 2 to 9 with
    // a thickness of 1 it is 8 wide.
    if (!style.IsDashed() && (from.x == to.x || from.y == to.y)) {
        const SDL_FRect area = {float(std::min(from.x, to.x)), float(std::min(from.y, to.y)),
                                float(std::abs(to.x - from.x)) + thickness, float(std::abs(to.y - from.y)) + thickness};
        Fill(area, colour, SDL_BLENDMODE_NONE);
        return;
    }
    // The lists are members, so their memory is used again for the next line.
    dashPoints.clear();
    gapPoints.clear();
    int32_t distance = 0;
    WalkLine(from, to, [&](Point point) {
        const bool isDash = !style.IsDashed() || style.IsInDash(distance++);
        (isDash ? dashPoints : gapPoints).push_back({float(point.x), float(point.y), thickness, thickness});
    });
    DrawPoints(dashPoints, colour);
    // Gaps are painted black and do not show the world beneath. A solid line has none, so this
    // list is then empty.
    DrawPoints(gapPoints, Black);
}

// The picture of the world is shrunk by looking at two rows and columns for each pixel of the window: thinner lines
// would fall between them.
float SDLDisplayEngine::GetLineThickness() const {
    const bool isShrunk = isSnapshotValid && SDL_GetRenderTarget(renderer) == snapshot.Get();
    // At a zoom of 0.25 the thickness is 3, at 0.4 it is 2, and from 0.5 upwards it is 1. The
    // window takes no thicker lines, since there the zoom is applied by the renderer's scale.
    return isShrunk ? std::max(std::ceil(1 / layout.GetZoom()) - 1, 1.0f) : 1;
}

void SDLDisplayEngine::DrawPoints(const std::vector<SDL_FRect>& points, SDL_Color colour) {
    SDL_SetRenderDrawColor(renderer, colour.r, colour.g, colour.b, colour.a);
    SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_NONE);
    SDL_RenderFillRects(renderer, points.data(), int(points.size()));
}

void SDLDisplayEngine::DrawBitmap(Point position, Bitmap& image) {
    const auto [texture, area] = images.Get(image, {});
    const SDL_FRect place = {float(position.x), float(position.y), area.w, area.h};
    if (texture) SDL_RenderTexture(renderer, texture, &area, &place);
}

void SDLDisplayEngine::DrawSpriteWithOptions(Point position, Bitmap& image, const DrawOptions& options) {
    // The colour effects go into the choice of the texture; brightening is a second drawing
    // further below.
    const TextureArea source = images.Get(image, colourEffects);
    const Size size = {image.GetWidth(), image.GetHeight()};
    const auto area = source.texture ? PlaceSprite(position, size, options) : std::nullopt;
    // Without a texture, or without a place for the sprite, shadow and outline are left out too.
    if (!area) return;
    const Stamp stamp(renderer, source, MakeRect(*area), options);

    if (options.shadowed) {
        // The offsets are subtracted: (3, 3) puts the shadow 3 to the left and 3 up. It is drawn
        // first, so that outline and sprite cover it.
        stamp.DrawShadow(GetOpacity(options.shadowTransparency),
                         {-float(options.shadowOffsetX), -float(options.shadowOffsetY)});
        statistics.Count(FrameStatistics::EffectDraws);
    }
    if (options.outlined) DrawOutline(stamp, *area, options.GetTurnedSize(size), options);
    const uint8_t opacity = options.faded ? GetOpacity(options.transparency) : 255;
    // A sprite that is faded out completely has had its shadow and outline drawn by now.
    if (opacity == 0) return;
    if (opacity == 255) {
        stamp.Draw();
    } else {
        stamp.DrawFaded(opacity);
    }
    if (brightenAmount > 0) {
        // The light fades with the sprite: an opacity of 200 and an amount of 0.5 give 100.
        stamp.DrawLight(uint8_t(std::min(opacity * brightenAmount, 255.0f)));
        statistics.Count(FrameStatistics::EffectDraws);
    }
}

// The sprite's shape is drawn once for each neighbour within the radius: first side by side into a picture of its own,
// then that picture one below the other.
void SDLDisplayEngine::DrawOutline(const Stamp& stamp, const FloatRect& area, Vector2 box, const DrawOptions& options) {
    const int32_t radius = options.GetOutlineRadius();
    const Vector2 centre = {(area.left + area.right) / 2, (area.top + area.bottom) / 2};
    // Only what can be seen: sprites may be far larger than the screen.
    SDL_Rect view;
    SDL_GetRenderViewport(renderer, &view);
    // Parts up to one radius outside the view still count, because their outline reaches into it.
    // With a view 800 wide and a radius of 2, the shape is kept from -2 to 802.
    const float left = std::max(std::floor(centre.x - box.x / 2) - 1, float(-radius));
    const float top = std::max(std::floor(centre.y - box.y / 2) - 1, float(-radius));
    const float right = std::min(std::ceil(centre.x + box.x / 2) + 1, float(view.w + radius));
    const float bottom = std::min(std::ceil(centre.y + box.y / 2) + 1, float(view.h + radius));
    if (left >= right || top >= bottom) return;
    const SDL_FRect shapeArea = {0, 0, right - left, bottom - top};
    const SDL_FRect rowsArea = {0, 0, shapeArea.w + float(2 * radius), shapeArea.h};

    const auto getPicture = [&](RendererTexture& picture, const SDL_FRect& area) {
        // It only grows, since sprites of many sizes take turns.
        return textures.MakeTarget(picture, {std::max(int32_t(area.w), picture.GetSize().width),
                                             std::max(int32_t(area.h), picture.GetSize().height)});
    };
    SDL_Texture* const shape = getPicture(outlineShape, shapeArea);
    SDL_Texture* const rows = getPicture(outlineRows, rowsArea);
    if (!shape || !rows) return;

    SDL_Texture* const outerTarget = SDL_GetRenderTarget(renderer);
    SDL_SetRenderTarget(renderer, shape);
    // The picture may be larger than this sprite needs, so just the part in use is cleared.
    Fill(shapeArea, {0, 0, 0, 0}, SDL_BLENDMODE_NONE);
    // Moves the visible part to the picture's corner. Left and top are whole numbers, so the
    // sprite falls on pixels as it would in the outer target.
    stamp.Draw({-left, -top});
    // Turns the shape white, so that the colour modulation below gives exactly the outline's
    // colour.
    Fill(shapeArea, {255, 255, 255, 255}, SDL_BLENDMODE_ADD);  // keeps its alpha

    SDL_SetRenderTarget(renderer, rows);
    // White although transparent: blending mixes in the colour beneath, and black there would
    // darken soft edges.
    Fill(rowsArea, {255, 255, 255, 0}, SDL_BLENDMODE_NONE);
    // A radius of 2 makes 5 copies, each one pixel further right, which is why this picture is 4
    // wider than the shape.
    for (int32_t x = 0; x <= 2 * radius; ++x) {
        const SDL_FRect place = {float(x), 0, shapeArea.w, shapeArea.h};
        SDL_RenderTexture(renderer, shape, &shapeArea, &place);
    }

    SDL_SetRenderTarget(renderer, outerTarget);
    SDL_SetTextureColorMod(rows, options.outlineRed, options.outlineGreen, options.outlineBlue);
    for (int32_t y = -radius; y <= radius; ++y) {
        // The copies began at 0 and not at -radius, so the picture goes that much further left.
        // With a radius of 2, 5 copies across and 5 down do the work of 25.
        const SDL_FRect place = {left - float(radius), top + float(y), rowsArea.w, rowsArea.h};
        SDL_RenderTexture(renderer, rows, &rowsArea, &place);
    }
    statistics.Count(FrameStatistics::EffectDraws, 4 * radius + 4);
}
