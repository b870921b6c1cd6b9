#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <vector>

#include "common/Geometry.h"
#include "display/engine/PixelConversion.h"

class Bitmap;
class FrameStatistics;
class ImageTexture;
class RendererTextures;
struct DisplaySettings;
struct SDL_Renderer;
struct SDL_Texture;
struct TintParameters;

// A texture of SDL's renderer, or none. It is empty again as soon as the renderer has lost its textures or is gone:
// whoever holds one may outlive both.
class RendererTexture {
  public:
    RendererTexture() = default;
    ~RendererTexture() { Reset(); }
    RendererTexture(const RendererTexture&) = delete;
    RendererTexture& operator=(const RendererTexture&) = delete;

    SDL_Texture* Get() const { return texture; }
    Size GetSize() const { return size; }
    // In the time of the textures; only for those of images.
    uint64_t GetLastUse() const { return lastUse; }
    void Reset();

  private:
    friend class RendererTextures;
    static constexpr uint64_t AlwaysInUse = std::numeric_limits<uint64_t>::max();

    SDL_Texture* texture = nullptr;
    Size size;
    uint64_t lastUse = AlwaysInUse;
    // While there is a texture: who made it, and its place on the list there.
    RendererTextures* textures = nullptr;
    size_t place = 0;
};

// All textures of the renderer. Those of images are made on first use and stay with the images; they are made anew only
// after the image has changed.
class RendererTextures {
  public:
    RendererTextures(const DisplaySettings& settings, FrameStatistics& statistics);
    ~RendererTextures() { DropAll(); }
    RendererTextures(const RendererTextures&) = delete;
    RendererTextures& operator=(const RendererTextures&) = delete;

    // All textures of the renderer before are gone; it must still be there.
    void SetRenderer(SDL_Renderer* newRenderer);
    void DropAll();

    // The texture of the image as it is now. Null when there can be none.
    SDL_Texture* GetTexture(Bitmap& image, const TintParameters* tint);
    // A picture to draw into. A new one is black and transparent; null when there can be none.
    SDL_Texture* GetTarget(RendererTexture& target, Size size);
    // How it is drawn from now on at anything but its own size.
    void SetScaling(const RendererTexture& texture, bool isShrunk);
    // A texture with the given pixels. False when there can be none.
    bool SetPixels(RendererTexture& texture, Size size, const uint32_t* pixels);

    // In milliseconds.
    void SetTime(uint64_t now) { time = now; }
    // Gives up textures of images that have long not been drawn.
    void EvictIdle();

  private:
    friend class RendererTexture;
    enum class Kind { Fixed, Target };

    // Keeps a texture that is there already and has the size.
    bool Make(RendererTexture& texture, Kind kind, Size size);
    void Release(RendererTexture& texture);
    void Build(ImageTexture& texture, Bitmap& image, const TintParameters* tint);

    const DisplaySettings& settings;
    FrameStatistics& statistics;
    SDL_Renderer* renderer = nullptr;
    std::vector<RendererTexture*> live;
    PixelConversion conversion;
    uint64_t time = 0;
    uint64_t lastEviction = 0;
};
