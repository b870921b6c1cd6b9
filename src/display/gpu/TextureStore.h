#pragma once

#include <SDL3/SDL_gpu.h>

#include <cstddef>
#include <cstdint>
#include <vector>

#include "common/Geometry.h"
#include "display/engine/TextureRoom.h"

class TextureStore;

// A texture of the graphics device, or none. It is empty again as soon as the device is lost or gone: whoever holds one
// may outlive both.
class GPUTexture {
  public:
    GPUTexture() = default;
    ~GPUTexture() { Reset(); }
    GPUTexture(const GPUTexture&) = delete;
    GPUTexture& operator=(const GPUTexture&) = delete;

    SDL_GPUTexture* Get() const { return texture; }
    Size GetSize() const { return size; }
    bool HasMipmaps() const { return hasMipmaps; }
    void Reset();

    // In milliseconds; a texture is given up when this has passed. It stays for good when nothing is said.
    void KeepUntil(uint64_t time) { keptUntil = time; }

  private:
    friend class TextureStore;

    SDL_GPUTexture* texture = nullptr;
    Size size;
    bool isTarget = false;
    bool hasMipmaps = false;
    uint64_t keptUntil = TextureRoom::ForGood;
    // While there is a texture: who made it, and its place on the list there.
    TextureStore* store = nullptr;
    size_t place = 0;
};

// Makes all textures of the device, and knows them.
//
// Drawings are recorded first and submitted later. So new pixels wait here for the next submission, which takes them
// all to the device at once, and textures that are no longer wanted stay until the drawings that show them are through.
class TextureStore {
  public:
    TextureStore() = default;
    ~TextureStore() { SetDevice(nullptr, 0); }
    TextureStore(const TextureStore&) = delete;
    TextureStore& operator=(const TextureStore&) = delete;

    // All textures of the device before are gone; it must still be there. No side of a texture may be longer than the
    // new one allows: SDL does not test that, and drivers rely on it.
    void SetDevice(SDL_GPUDevice* newDevice, int32_t newMaxSide);
    // Those that are kept no longer.
    void DropUnused(uint64_t now);

    // Both keep a texture that is there already and has the size. They give false when there can be none.

    // For pixels that are set. With mipmaps it looks well at any scale.
    bool Make(GPUTexture& texture, Size size, bool withMipmaps);
    // To draw into. Nobody knows what a new one holds.
    bool MakeTarget(GPUTexture& texture, Size size);

    // So many new pixels wait already that further ones had better come later.
    bool IsFull() const { return stagedPixels.size() >= mostStagedPixels; }
    // Where to write new pixels for an area of the texture, row by row. The pointer is good until the next call.
    uint32_t* StagePixels(const GPUTexture& texture, const Rect& area);

    // --- For the submission of drawings
    bool HasPixels() const { return !uploads.empty(); }
    // Takes all new pixels to their textures. When that fails, which it reports, the textures with pixels are gone.
    bool Upload(SDL_GPUCommandBuffer* commands);
    // No drawing that waits to be submitted shows an unwanted texture any more.
    void ReleaseUnwanted();

  private:
    friend class GPUTexture;

    struct PendingUpload {
        SDL_GPUTexture* texture;
        Rect area;
        size_t offset;  // among the staged pixels
        bool isWhole;   // the texture's content before is of no use
        bool hasMipmaps;
    };

    static constexpr size_t mostStagedPixels = size_t(1) << 26;

    bool Make(GPUTexture& texture, Size size, bool isTarget, bool withMipmaps);
    bool MakeRoom(Size size);
    void Release(GPUTexture& texture);
    bool FillTransferBuffer();
    void DropPixels();

    SDL_GPUDevice* device = nullptr;
    int32_t maxSide = 0;
    TextureRoom room;
    std::vector<GPUTexture*> live;
    std::vector<SDL_GPUTexture*> unwanted;

    std::vector<uint32_t> stagedPixels;
    std::vector<PendingUpload> uploads;
    SDL_GPUTransferBuffer* transferBuffer = nullptr;
    size_t transferSize = 0;  // in bytes
};
