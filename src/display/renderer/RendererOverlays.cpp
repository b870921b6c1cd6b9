// What lies over the whole screen: the look of a cathode-ray tube, and the camera's tint. Both are pictures of the
// window's own pixels, made once for each layout of the screen.

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>
#include <iostream>
#include <utility>

#include "display/engine/SceneView.h"
#include "display/images/PixelFormats.h"
#include "display/renderer/SDLDisplayEngine.h"

namespace {

// Adding a half before the cut rounds to the nearest level: 0.5 becomes 128. Values beyond 0 to 1
// are clamped first.
uint32_t GetLevel(float brightness) {
    return uint32_t(std::clamp(brightness, 0.0f, 1.0f) * 255 + 0.5f);
}

// Dark lines between the rows of the world, an aperture grille of red, green and blue columns, and darker corners.
std::vector<uint32_t> PaintCRTMask(Size size, float rowHeight, const DisplaySettings& settings) {
    std::vector<uint32_t> pixels(size_t(size.width) * size_t(size.height));
    // Each column keeps one channel at full light and the other two at this share: a mask of 0.3
    // leaves them 0.7.
    const float dim = 1 - settings.crtMask;
    uint32_t* pixel = pixels.data();
    for (int32_t y = 0; y < size.height; ++y) {
        const float row = float(y) / rowHeight;
        // The distance from the middle of a row, from 0 there to 1 at its edge. With rows 4 pixels
        // high, y = 0 gives 1 and the darkest line, y = 2 gives 0 and full light.
        const float distance = std::abs(row - std::floor(row) - 0.5f) * 2;
        const float line = 1 - settings.crtScanlines * distance * distance;
        const float ny = float(y) / float(size.height) * 2 - 1;
        for (int32_t x = 0; x < size.width; ++x) {
            const float nx = float(x) / float(size.width) * 2 - 1;
            // 1 in a corner but 0.5 in the middle of an edge. Squared below, that leaves the edge
            // a quarter of the corner's darkening.
            const float corner = std::min((nx * nx + ny * ny) / 2, 1.0f);
            const float light = line * (1 - settings.crtVignette * corner * corner);
            const uint32_t bright = GetLevel(light);
            const uint32_t dark = GetLevel(light * dim);
            const int32_t column = x % 3;
            *pixel++ = MakePixel(column == 0 ? bright : dark, column == 1 ? bright : dark, column == 2 ? bright : dark);
        }
    }
    return pixels;
}

// From 0 to 1, always the same for a number.
float GetNoise(uint32_t number) {
    number = (number ^ number >> 16) * 0x7FEB352D;
    number = (number ^ number >> 15) * 0x846CA68B;
    number ^= number >> 16;
    // 24 bits fit a float exactly, so the result stays below 1.
    return float(number & 0xFFFFFF) / 16777216;
}

// Dark wavy tongues that reach in from the left and right edges, thinner and fainter towards their ends.
std::vector<uint32_t> PaintStripes(Size size) {
    constexpr uint32_t sideSeeds[] = {0x01234567, 0x9F5ABF20};
    std::vector<uint32_t> pixels(size_t(size.width) * size_t(size.height));
    const auto width = float(size.width);
    const auto height = float(size.height);
    for (const uint32_t sideSeed : sideSeeds) {
        // At least three tongues for each side. The seeds are fixed, so a picture made anew for
        // another size has the same pattern.
        const auto count = uint32_t(3 + GetNoise(sideSeed) * 4);
        for (uint32_t i = 0; i < count; ++i) {
            const uint32_t seed = (sideSeed + i * 2654435761u) ^ ((i + 1) * 40503);
            const float reachNoise = GetNoise(seed);
            const float sizeNoise = GetNoise(seed ^ 0x9E3779B9);
            const float reach =
                width * 0.18f * (0.45f + 0.55f * reachNoise) * (GetNoise(seed * 5 + 11) < 0.12f ? 0.4f : 1);
            // On a picture 1000 wide the reach lies between 81 and 180, and roughly one tongue in
            // eight is cut to 0.4 of that. What would be shorter than 4 pixels is left out.
            if (reach < 4) continue;
            const float thickness = height * (0.01f + 0.008f * sizeNoise);
            // Each tongue stays within its own share of the height, so that they spread out. With
            // 4 on a height of 600, the second has its middle between 172.5 and 277.5.
            const float middle = (float(i) + 0.15f + 0.7f * GetNoise(seed * 7 + 13)) * height / float(count);
            const float amplitude = height * (0.02f + 0.05f * sizeNoise);
            const float frequency = 4 + 6 * reachNoise;
            const float phase = GetNoise(seed * 3 + 7) * 6.2831855f;

            for (int32_t inward = 0; float(inward) <= reach; ++inward) {
                // The second side counts from the right edge. As the reach is at most 0.18 of the
                // width, x stays inside the picture.
                const int32_t x = sideSeed == sideSeeds[0] ? inward : size.width - 1 - inward;
                const float t = float(inward) / reach;
                const float halfThickness = thickness * std::sqrt(1 - t);
                const float centre = middle + amplitude * std::sin(t * frequency + phase);
                // Half opaque up to 0.6 of the reach, then fading evenly to nothing: at 0.8 it is
                // 0.25.
                const float strength = 0.5f * (1 - std::clamp((t - 0.6f) / 0.4f, 0.0f, 1.0f));
                // The extra rows above and below leave space for the soft edge; the limits keep
                // the index below inside the picture.
                const int32_t top = std::max(int32_t(centre - halfThickness) - 1, 0);
                const int32_t bottom = std::min(int32_t(centre + halfThickness) + 2, size.height);
                for (int32_t y = top; y < bottom; ++y) {
                    // A pixel whose distance from the centre is just the half thickness is covered
                    // by half, which smooths the edge.
                    const float cover = std::clamp(halfThickness - std::abs(float(y) - centre) + 0.5f, 0.0f, 1.0f);
                    uint32_t& pixel = pixels[size_t(y) * size_t(size.width) + size_t(x)];
                    const float before = float(pixel >> 24) / 255;
                    // Where tongues cross, each takes its share of what still shines through: 0.5
                    // over 0.5 gives 0.75, so the alpha cannot pass 1.
                    const float alpha = before + strength * cover * (1 - before);
                    if (alpha > before) pixel = MakePixel(10, 3, 16, GetLevel(alpha));
                }
            }
        }
    }
    return pixels;
}

}  // namespace

// The mask comes first, then the tint over it, then the stripes, which need the tint to be
// enabled. A null view, as on the loading screen, lets the stripes use the whole screen.
void SDLDisplayEngine::DrawOverlays(const SceneView* view) {
    if (!settings.crt && !cameraTint.enabled) return;
    // The window's pixels that the logical screen takes.
    SDL_FRect content;
    SDL_GetRenderLogicalPresentationRect(renderer, &content);
    const Size pixels = {int32_t(content.w), int32_t(content.h)};
    // A window that leaves less than two pixels either way gets no overlays.
    if (pixels.width < 2 || pixels.height < 2) return;
    if (settings.crt) DrawCRTMask(pixels);
    if (!cameraTint.enabled) return;
    // MOD multiplies: 255 leaves a channel as it is, and 128 halves it.
    Fill(GetScreen(), {cameraTint.red, cameraTint.green, cameraTint.blue, 255}, SDL_BLENDMODE_MOD);
    if (cameraTint.striped) DrawStripes(pixels, view);
}

// False when there is no texture or the upload fails. A texture of the same size is kept and only
// gets new pixels. The vector must hold width times height of them.
bool SDLDisplayEngine::MakePicture(RendererTexture& picture, Size size, const std::vector<uint32_t>& pixels) {
    return textures.Make(picture, size) && textures.SetPixels(picture, {0, 0, size.width, size.height}, pixels.data());
}

void SDLDisplayEngine::DrawCRTMask(Size size) {
    // Without a snapshot each pixel counts as a row. That gives a row height of 1, which is then
    // raised to 2; 540 rows on 1080 pixels give 2 directly.
    const int32_t rows = isSnapshotValid ? snapshot.GetSize().height : size.height;
    float rowHeight = float(size.height) / float(rows);
    // Finer lines would blur into an even grey.
    if (rowHeight < 1.5f) rowHeight = 2;
    // The row height can change while the size does not, when the snapshot gets another height, so
    // it is compared separately.
    if (!crtMask.Get() || crtMask.GetSize() != size || crtRowHeight != rowHeight) {
        crtRowHeight = rowHeight;
        if (!MakePicture(crtMask, size, PaintCRTMask(size, rowHeight, settings))) {
            std::cerr << "CRT mask texture creation failed: " << SDL_GetError() << " - CRT emulation disabled"
                      << std::endl;
            // Switching the effect off keeps later frames from painting the mask and failing
            // again.
            settings.crt = false;
            return;
        }
        // A texture newly made is set to ordinary blending, while the mask has to multiply what
        // lies beneath.
        SDL_SetTextureBlendMode(crtMask.Get(), SDL_BLENDMODE_MOD);
    }
    const SDL_FRect screen = GetScreen();
    SDL_RenderTexture(renderer, crtMask.Get(), nullptr, &screen);
}

// Along the edges of the world, which may be smaller than the screen.
void SDLDisplayEngine::DrawStripes(Size size, const SceneView* view) {
    const SDL_FRect screen = GetScreen();
    SDL_FRect place = screen;
    if (view) {
        const Size area = view->GetArea();
        const float zoom = layout.GetZoom();
        // A world 640 wide at zoom 1.5 takes 960 units, or the whole width if the screen is
        // narrower. One that wraps has no side edges, so the stripes stay at the screen's.
        if (area.width > 0 && !view->WrapsHorizontally()) place.w = std::min(float(area.width) * zoom, place.w);
        if (area.height > 0) place.h = std::min(float(area.height) * zoom, place.h);
    }
    // From logical units to window pixels: 640 of 800 units on 1600 pixels give 1280. At least one
    // pixel is kept, so that a texture can be made.
    size = {std::max(1, int32_t(place.w / screen.w * float(size.width))),
            std::max(1, int32_t(place.h / screen.h * float(size.height)))};
    if (!stripes.Get() || stripes.GetSize() != size) {
        if (!MakePicture(stripes, size, PaintStripes(size))) {
            // Told once, but tried again in the next frame, unlike the CRT mask.
            if (!std::exchange(hasWarnedAboutStripes, true))
                std::cerr << "RorIvo stripe texture creation failed: " << SDL_GetError() << std::endl;
            return;
        }
    }
    // Here the blending that a new texture starts with is the right one, since the stripes carry
    // their own alpha.
    SDL_RenderTexture(renderer, stripes.Get(), nullptr, &place);
}
