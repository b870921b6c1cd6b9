/*
 * Makes textures, collects new pixels for them and sends these to the device in one go. Each
 * GPUTexture that holds a texture is on the live list and knows its place there, so that it can be
 * taken off without a search. Pixels go from StagePixels into one common buffer, and Upload copies
 * them through the transfer buffer into their textures. Released textures wait on the unwanted
 * list until ReleaseUnwanted, which does nothing while uploads are pending.
 */
#include "display/gpu/TextureStore.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <iostream>
#include <utility>

void GPUTexture::Reset() {
    if (texture) store->Release(*this);
}

void TextureStore::SetDevice(SDL_GPUDevice* newDevice, int32_t newMaxSide) {
    // The uploads must go first: ReleaseUnwanted below would otherwise return early, and the
    // textures would outlive their chance to be released on the old device.
    stagedPixels.clear();
    uploads.clear();
    while (!live.empty()) Release(*live.back());
    ReleaseUnwanted();
    if (transferBuffer) SDL_ReleaseGPUTransferBuffer(device, transferBuffer);
    transferBuffer = nullptr;
    transferSize = 0;
    device = newDevice;
    maxSide = newMaxSide;
}

void TextureStore::DropUnused(uint64_t now) {
    // From the end: what is released gives its place to the last one.
    for (size_t i = live.size(); i-- > 0;) {
        if (live[i]->keptUntil <= now) Release(*live[i]);
    }
}

void TextureStore::DropPixels() {
    stagedPixels.clear();
    uploads.clear();
    for (size_t i = live.size(); i-- > 0;) {
        // Targets stay, since their content is drawn and does not come from staged pixels.
        if (!live[i]->isTarget) Release(*live[i]);
    }
}

void TextureStore::Release(GPUTexture& texture) {
    unwanted.push_back(std::exchange(texture.texture, nullptr));
    texture.size = {};
    // The last entry fills the gap: with five entries, releasing place 1 moves the one from place
    // 4 there. When the texture is itself the last, this changes nothing before the pop.
    live[texture.place] = live.back();
    live[texture.place]->place = texture.place;
    live.pop_back();
}

void TextureStore::ReleaseUnwanted() {
    // Pending uploads hold plain texture pointers, which may be among the unwanted ones.
    if (!uploads.empty()) return;
    for (SDL_GPUTexture* const texture : unwanted) SDL_ReleaseGPUTexture(device, texture);
    unwanted.clear();
}

bool TextureStore::Make(GPUTexture& texture, Size size, bool withMipmaps) {
    return Make(texture, size, false, withMipmaps);
}

bool TextureStore::MakeTarget(GPUTexture& texture, Size size) {
    return Make(texture, size, true, false);
}

bool TextureStore::MakeRoom(Size size) {
    // SDL_SetError returns false, so a refusal gives both the message and the result.
    return room.Make(size, live, &GPUTexture::keptUntil, [this](uint64_t time) { DropUnused(time); }) ||
           SDL_SetError("too many pictures at once");
}

bool TextureStore::Make(GPUTexture& texture, Size size, bool isTarget, bool withMipmaps) {
    if (texture.texture && texture.size == size) return true;
    texture.Reset();
    if (!device || size.width <= 0 || size.height <= 0) return false;
    if (std::max(size.width, size.height) > maxSide) return SDL_SetError("the device allows %d at most", maxSide);
    if (!isTarget && !MakeRoom(size)) return false;

    // One level for each halving down to a single pixel: 300 x 200 gives 9, with longer sides of
    // 300, 150, 75, 37, 18, 9, 4, 2 and 1.
    const int levels = withMipmaps ? std::bit_width(uint32_t(std::max(size.width, size.height))) : 1;
    SDL_GPUTextureCreateInfo info = {};
    info.format = SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM;
    // The device draws the smaller levels.
    info.usage = SDL_GPU_TEXTUREUSAGE_SAMPLER | (isTarget || levels > 1 ? SDL_GPU_TEXTUREUSAGE_COLOR_TARGET : 0);
    info.width = uint32_t(size.width);
    info.height = uint32_t(size.height);
    info.layer_count_or_depth = 1;
    info.num_levels = uint32_t(levels);
    texture.texture = SDL_CreateGPUTexture(device, &info);
    if (!texture.texture) return false;
    texture.size = size;
    texture.isTarget = isTarget;
    texture.hasMipmaps = levels > 1;
    texture.store = this;
    texture.place = live.size();
    // The list keeps the address of the holder, which therefore must not move in memory while it
    // has a texture.
    live.push_back(&texture);
    return true;
}

// The area must lie within the texture, which is not tested here. One with the full size counts as
// the whole content. The offset counts pixels, not bytes, and stays right when the buffer moves as
// it grows.
uint32_t* TextureStore::StagePixels(const GPUTexture& texture, const Rect& area) {
    const size_t offset = stagedPixels.size();
    const Size size = {area.right - area.left, area.bottom - area.top};
    stagedPixels.resize(offset + size_t(size.width) * size_t(size.height));
    uploads.push_back({texture.texture, area, offset, size == texture.size, texture.hasMipmaps});
    return stagedPixels.data() + offset;
}

bool TextureStore::FillTransferBuffer() {
    const size_t size = stagedPixels.size() * sizeof(uint32_t);
    if (size > UINT32_MAX) {
        std::cerr << "GPU transfer buffer request exceeds 4 GiB (" << size << " bytes); dropping this batch"
                  << std::endl;
        return false;
    }
    if (size > transferSize) {
        if (transferBuffer) SDL_ReleaseGPUTransferBuffer(device, transferBuffer);
        // Rounding up to a power of two saves making a new buffer for each slightly larger batch:
        // 5,000,000 bytes get 8,388,608. Above 2 GiB the next power no longer fits into 32 bits,
        // hence the limit.
        transferSize = std::min(std::bit_ceil(size), size_t(UINT32_MAX));
        const SDL_GPUTransferBufferCreateInfo info = {SDL_GPU_TRANSFERBUFFERUSAGE_UPLOAD, uint32_t(transferSize), 0};
        transferBuffer = SDL_CreateGPUTransferBuffer(device, &info);
        if (!transferBuffer) {
            // With a size of 0 the next batch tries again instead of using a buffer that is not
            // there.
            transferSize = 0;
            std::cerr << "GPU transfer buffer creation failed (" << size << " bytes): " << SDL_GetError() << std::endl;
            return false;
        }
    }
    // True lets SDL switch to other memory when earlier commands still read from this buffer.
    void* const bytes = SDL_MapGPUTransferBuffer(device, transferBuffer, true);
    if (!bytes) return false;
    std::memcpy(bytes, stagedPixels.data(), size);
    SDL_UnmapGPUTransferBuffer(device, transferBuffer);
    return true;
}

bool TextureStore::Upload(SDL_GPUCommandBuffer* commands) {
    if (uploads.empty()) return true;
    if (!FillTransferBuffer()) {
        // The textures would stay without their pixels. Empty ones show their holders that they
        // have to be made and filled again.
        DropPixels();
        return false;
    }
    SDL_GPUCopyPass* const pass = SDL_BeginGPUCopyPass(commands);
    for (const PendingUpload& upload : uploads) {
        SDL_GPUTextureRegion target = {};
        target.texture = upload.texture;
        target.x = uint32_t(upload.area.left);
        target.y = uint32_t(upload.area.top);
        target.w = uint32_t(upload.area.right - upload.area.left);
        target.h = uint32_t(upload.area.bottom - upload.area.top);
        target.d = 1;
        const SDL_GPUTextureTransferInfo source = {transferBuffer, uint32_t(upload.offset * sizeof(uint32_t)), target.w,
                                                   target.h};
        SDL_UploadToGPUTexture(pass, &source, &target, upload.isWhole);
    }
    SDL_EndGPUCopyPass(pass);
    // SDL allows this only outside a pass, and the smaller levels need the new pixels of the
    // largest one.
    for (const PendingUpload& upload : uploads)
        if (upload.hasMipmaps) SDL_GenerateMipmapsForGPUTexture(commands, upload.texture);
    stagedPixels.clear();
    uploads.clear();
    return true;
}
