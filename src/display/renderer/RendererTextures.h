#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "common/Geometry.h"
#include "display/engine/DisplaySettings.h"
#include "display/engine/TextureRoom.h"

class RendererTextures;
struct SDL_Renderer;
struct SDL_Texture;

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
    void Reset();

    // A texture that is told of its uses is given up when there have been none for a while.
    void SetLastUse(uint64_t time) { lastUse = time; }
    uint64_t GetLastUse() const { return lastUse; }

  private:
    friend class RendererTextures;

    SDL_Texture* texture = nullptr;
    Size size;
    uint64_t lastUse = TextureRoom::ForGood;
    // While there is a texture: who made it, and its place on the list there.
    RendererTextures* textures = nullptr;
    size_t place = 0;
};

// Makes all textures of the renderer, and knows them.
class RendererTextures {
  public:
    explicit RendererTextures(const DisplaySettings& settings) : settings(settings) {}
    ~RendererTextures() { DropAll(); }
    RendererTextures(const RendererTextures&) = delete;
    RendererTextures& operator=(const RendererTextures&) = delete;

    // All textures of the renderer before are gone; it must still be there.
    void SetRenderer(SDL_Renderer* newRenderer);
    void DropAll();
    void DropUnusedSince(uint64_t time);

    // These keep a texture that is there already and has the size. They give false or null when there can be none.

    // For pixels that are set.
    bool Make(RendererTexture& texture, Size size);
    // To draw into. A new one is black and transparent.
    SDL_Texture* MakeTarget(RendererTexture& texture, Size size);

    bool SetPixels(RendererTexture& texture, const Rect& area, const uint32_t* pixels);
    // How it is drawn from now on at anything but its own size.
    void SetScaling(const RendererTexture& texture, bool isShrunk);

    TextureRoom room;

  private:
    friend class RendererTexture;
    bool Make(RendererTexture& texture, Size size, bool isTarget);
    bool MakeRoom(Size size);
    void Release(RendererTexture& texture);

    const DisplaySettings& settings;
    SDL_Renderer* renderer = nullptr;
    std::vector<RendererTexture*> live;
};
