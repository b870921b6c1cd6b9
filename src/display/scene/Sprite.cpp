/*
 * Draws up to four stacked images as one object and works out how much room they take. SetBound
 * stores the rectangle of the turned and scaled image; GetBound widens it by outline, shadow and
 * shader bleed whenever it is asked. Draw first tries to send several layers through a shader as
 * one picture. Otherwise it sets effects and shader in the engine, draws layer by layer and resets
 * both. ApplyShader must run after each change of the look's shader, as it renews the bleed
 * margins and the count of sprites that read the scene.
 */
#include "display/scene/Sprite.h"

#include <algorithm>
#include <cmath>

#include "common/Numbers.h"
#include "display/engine/DisplayEngine.h"
#include "display/galleries/Gallery.h"
#include "display/images/Bitmap.h"
#include "display/scene/ShaderPacks.h"

namespace {

// In whole pixels. Nothing near the limit can be drawn.
int64_t RoundUp(float size) {
    // What is not a number fails the comparison and gives the limit; a negative size gives 0.
    constexpr float limit = 1 << 30;
    return int64_t(size < limit ? std::ceil(std::max(size, 0.0f)) : limit);
}

// Scripts may scale and turn an image out of all numbers.
int64_t RoundDown(float place) {
    constexpr float limit = 1 << 30;
    return std::abs(place) < limit ? int64_t(std::floor(place)) : 0;
}

// How far a shader may draw beyond an edge.
constexpr int32_t largestBleed = 4096;

// What so many pixels of an image take when the image is drawn in the given size.
int64_t ScaleUp(int32_t pixels, int64_t drawnSize, int32_t imageSize) {
    // Rounded up, so that no part of a pixel is cut off: 3 pixels of an image 100 wide, drawn 250
    // wide, take (750 + 99) / 100 = 8. Without an image there is no scale, and the pixels stay as
    // they are.
    return imageSize > 0 ? (drawnSize * pixels + imageSize - 1) / imageSize : pixels;
}

}  // namespace

int32_t Sprite::sceneReaders = 0;

Sprite::~Sprite() {
    if (shaderReadsScene) --sceneReaders;
}

// The engine is told everything about a layer at once, and caches its texture by the image's changes.
void Sprite::Draw() {
    DisplayEngine& engine = GetDisplayEngine();
    const std::string& shader = look.shader.name;
    if (!shader.empty() && DrawAsGroup()) return;
    const ColourEffects effects = GetColourEffects();
    const bool hasEffects = !effects.ChangeNothing();
    if (hasEffects) engine.SetColourEffects(effects);
    if (!shader.empty()) engine.SetShader(shader, &GetShaderParameters(), effectiveBleed);
    DrawLayers(look);
    if (!shader.empty()) engine.ClearShader();
    if (hasEffects) engine.SetColourEffects({});
}

// Several layers go through the shader as one picture, where the engine can do that. Each layer is mirrored and fades
// by itself; all else happens to the picture.
bool Sprite::DrawAsGroup() {
    int32_t count = 0;
    Size size;
    for (const Layer& layer : layers) {
        if (!layer.shown || !layer.bitmap) continue;
        ++count;
        size = {std::max(size.width, layer.bitmap->GetWidth()), std::max(size.height, layer.bitmap->GetHeight())};
    }
    DisplayEngine& engine = GetDisplayEngine();
    DrawOptions whole = look;
    whole.mirror = whole.flip = whole.faded = false;
    // With fewer than two images there is nothing to join, and the group is not even begun. On
    // false, Draw puts each layer through the shader by itself.
    if (count < 2 ||
        !engine.BeginShadedGroup(position, size, look.shader.name, &GetShaderParameters(), effectiveBleed, whole)) {
        return false;
    }
    // Everything else in the options went to the engine with the whole picture, and would be
    // applied twice if it were given here too.
    DrawLayers({.mirror = look.mirror, .flip = look.flip, .faded = look.faded, .transparency = look.transparency});
    // Set only now, so that the layers are drawn without the effects and the finished picture gets
    // them once.
    engine.SetColourEffects(GetColourEffects());
    engine.EndShadedGroup();
    engine.SetColourEffects({});
    return true;
}

void Sprite::DrawLayers(const DrawOptions& options) {
    DrawOptions layerOptions = options;
    // One that is mirrored or flipped as a whole, and nothing more, is opaque: games were made with that in view.
    layerOptions.faded = IsFaded() && (options.ChangesExtent() || !(options.mirror || options.flip));
    for (const Layer& layer : layers) {
        if (!layer.shown || !layer.bitmap) continue;
        layerOptions.mirror = options.mirror && !layer.neverMirrored;
        GetDisplayEngine().DrawSpriteWithOptions(position, *layer.bitmap, layerOptions);
    }
}

void Sprite::SetBound(const Rect& frame) {
    if (!look.ChangesExtent()) {
        DrawableObject::SetBound({frame.left, frame.top, BoundToInteger(int64_t(frame.right) + 1),  //
                                  BoundToInteger(int64_t(frame.bottom) + 1)});
        return;
    }
    const int64_t width = int64_t(frame.right) - frame.left;
    const int64_t height = int64_t(frame.bottom) - frame.top;
    int64_t drawnWidth = width;
    int64_t drawnHeight = height;
    int64_t centreX = (int64_t(frame.left) + frame.right) / 2;
    int64_t centreY = (int64_t(frame.top) + frame.bottom) / 2;
    if (width > 0 && height > 0) {
        const Size image = {BoundToInteger(width), BoundToInteger(height)};
        const Vector2 box = look.GetTurnedSize(image);
        drawnWidth = RoundUp(box.x);
        drawnHeight = RoundUp(box.y);
        if (look.pivoted && look.GetAngle() != 0) {
            // Rounded as PlaceSprite expects it, so that the image stays on its pivot while it turns.
            const Vector2 shift = look.GetPivotShift(image);
            centreX = frame.left + RoundDown(float(width) / 2 + shift.x);
            centreY = frame.top + RoundDown(float(height) / 2 + shift.y);
        }
    }
    // The drawn box is laid around the centre. A frame {10, 20, 110, 70} whose turned size is 200
    // by 100 has its centre at 60, 45, and its bound becomes {-40, -5, 161, 96}.
    const int64_t left = centreX - drawnWidth / 2;
    const int64_t top = centreY - drawnHeight / 2;
    DrawableObject::SetBound({BoundToInteger(left), BoundToInteger(top), BoundToInteger(left + drawnWidth + 1),
                              BoundToInteger(top + drawnHeight + 1)});
}

Rect Sprite::GetBound() const {
    const int64_t outline = look.outlined ? look.GetOutlineRadius() : 0;
    int64_t left = outline;
    int64_t top = outline;
    int64_t right = outline;
    int64_t bottom = outline;
    if (look.shadowed) {
        // The shadow lies at the image's place minus its offset.
        left += std::max<int64_t>(look.shadowOffsetX, 0);
        top += std::max<int64_t>(look.shadowOffsetY, 0);
        // Negated in 64 bits, as the lowest 32-bit number has no positive counterpart. An offset
        // of -5 widens the right side by 5 and the left by nothing.
        right += std::max<int64_t>(-int64_t(look.shadowOffsetX), 0);
        bottom += std::max<int64_t>(-int64_t(look.shadowOffsetY), 0);
    }
    if (maxBleed > 0) {
        const auto across = [&](int32_t bleed) {
            // Bleed counts pixels of the image, the bound those of the drawing: 4 pixels of an
            // image 100 wide with a bound 201 wide take (804 + 99) / 100 = 9.
            return ScaleUp(bleed, int64_t(bound.right) - bound.left, GetWidth());
        };
        const auto down = [&](int32_t bleed) { return ScaleUp(bleed, int64_t(bound.bottom) - bound.top, GetHeight()); };
        if (look.GetAngle() == 0) {
            left += across(effectiveBleed.left);
            top += down(effectiveBleed.top);
            right += across(effectiveBleed.right);
            bottom += down(effectiveBleed.bottom);
        } else {
            // Once the image is turned, its sides no longer face the edges of the bound, so all
            // four edges get the largest bleed at the larger scale.
            const int64_t bleed = std::max(across(maxBleed), down(maxBleed));
            left += bleed;
            top += bleed;
            right += bleed;
            bottom += bleed;
        }
    }
    return {BoundToInteger(bound.left - left), BoundToInteger(bound.top - top), BoundToInteger(bound.right + right),
            BoundToInteger(bound.bottom + bottom)};
}

int32_t Sprite::GetWidth() const {
    return layers[0].bitmap ? layers[0].bitmap->GetWidth() : 0;
}

int32_t Sprite::GetHeight() const {
    return layers[0].bitmap ? layers[0].bitmap->GetHeight() : 0;
}

void Sprite::ShowLayer(size_t layer) {
    layers[layer].shown = true;
    if (layer == 0)
        for (size_t i = 1; i < LayerCount; ++i) layers[i].shown = false;
}

void Sprite::ReleaseGalleryBitmaps(const Gallery& released) {
    for (Layer& layer : layers)
        if (released.Owns(layer.bitmap)) layer.bitmap.reset();
}

void Sprite::ClearWritableBitmaps() {
    if (!writableCopy || !gallery || gallery->kind == Gallery::CompressedImages) return;
    for (const Layer& layer : layers) {
        // Images of the upper layers may belong to all.
        if (!gallery->Owns(layer.bitmap)) continue;
        Bitmap& bitmap = *layer.bitmap;
        if (bitmap.Is32Bit()) {
            if (uint32_t* const pixels = bitmap.GetPixels32()) std::fill_n(pixels, bitmap.GetPixelCount(), 0);
        } else if (uint16_t* const pixels = bitmap.GetPixels()) {
            std::fill_n(pixels, bitmap.GetPixelCount(), 0);
        }
        bitmap.drawnInto = true;
        // Without this mark the engine would go on drawing the texture it has cached.
        bitmap.MarkChanged();
    }
}

void Sprite::ApplyShader() {
    const std::string& name = look.shader.name;
    UpdateBleed();

    DisplayEngine& engine = GetDisplayEngine();
    if (!name.empty()) engine.WarmShader(name);
    const bool readsScene = !name.empty() && engine.ShaderUsesSecondTexture(name);
    // Adds the difference between now and before: 1 - 0 when the shader begins to read the scene,
    // 0 - 1 when it stops, 1 - 1 when nothing changed. Repeated calls thus do not count a sprite
    // twice.
    sceneReaders += int32_t(readsScene) - int32_t(shaderReadsScene);
    shaderReadsScene = readsScene;
}

const ShaderParameters& Sprite::GetShaderParameters() const {
    static constexpr ShaderParameters none{};
    return look.shader.parameters ? *look.shader.parameters : none;
}

void Sprite::UpdateBleed() {
    effectiveBleed = {};
    if (const std::string& name = look.shader.name; !name.empty()) {
        // With the user's setting off the pack is not even looked for, so its file is not read
        // here; bleed that the look itself gives still counts.
        const ShaderPack* const pack = UserShadersEnabled() ? FindShaderPack(name) : nullptr;
        const ShaderBleed defaults = pack ? pack->defaultBleed : ShaderBleed{};
        const auto choose = [](int32_t wanted, int32_t usual) {
            // A negative number leaves the choice to the pack, and 0 forbids bleed on that side.
            // With a usual 12, -1 gives 12, 0 gives 0 and 9000 gives 4096.
            return wanted >= 0 ? std::min(wanted, largestBleed) : usual;
        };
        const ShaderBleed& wanted = look.shader.bleed;
        effectiveBleed = {choose(wanted.left, defaults.left), choose(wanted.top, defaults.top),
                          choose(wanted.right, defaults.right), choose(wanted.bottom, defaults.bottom)};
    }
    maxBleed = std::max({effectiveBleed.left, effectiveBleed.top, effectiveBleed.right, effectiveBleed.bottom});
    // GetBound may answer differently from now on, also when the shader was taken away.
    MarkChanged();
}
