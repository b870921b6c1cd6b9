#pragma once

#include <SDL3/SDL_rect.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "common/Geometry.h"
#include "display/engine/PixelConversion.h"

class Bitmap;
class FrameStatistics;
class ImageTexture;
class RendererTexture;
class RendererTextures;
struct DisplaySettings;
struct SDL_Texture;
struct ColourEffects;

// Where an image lies on a texture. No texture: it cannot be drawn.
struct TextureArea {
    SDL_Texture* texture = nullptr;
    SDL_FRect area = {};
};

// The images as textures: made on first use, kept with the image, and made anew only after it has changed.
//
// What a frame shows lies together on a few large textures, pages. SDL then draws many images at once: a change of the
// texture costs more than a sprite. An image that changes leaves its page for a texture of its own.
class ImageTextures {
  public:
    ImageTextures(RendererTextures& textures, const DisplaySettings& settings, FrameStatistics& statistics);

    TextureArea Get(Bitmap& image, const ColourEffects& effects);

    // In milliseconds.
    void SetTime(uint64_t now) { time = now; }
    // Gives up textures that have long not been drawn.
    void EvictIdle();

  private:
    // Filled row by row and never cleared: a page that is no longer used goes as a whole.
    struct Page {
        // For the upper left corner of an area; nothing when there is no room.
        std::optional<Point> TakePlace(Size size);

        std::shared_ptr<RendererTexture> texture;
        Point next;
        int32_t rowHeight = 0;
    };

    bool Make(ImageTexture& entry, Bitmap& image, const ColourEffects& effects);
    // On a page; there the image gets a border that repeats its outermost pixels, or else its neighbours would shine in
    // when it is scaled.
    bool TakePlace(ImageTexture& entry, Size size);
    void BeginPage();
    bool SetPixels(const ImageTexture& entry, Size size, const uint32_t* pixels);

    RendererTextures& textures;
    const DisplaySettings& settings;
    FrameStatistics& statistics;
    std::vector<Page> pages;
    PixelConversion conversion;
    std::vector<uint32_t> borderedPixels;
    uint64_t time = 0;
    uint64_t lastEviction = 0;
};
