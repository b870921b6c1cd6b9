/*
 * Creates, lists and destroys the textures that SDL's renderer draws with. Each holder is entered
 * in a list when its texture is made and knows its place there, so releasing one takes no search.
 * Dropping all of them, or those not used lately, goes through the same release, which leaves the
 * holders empty. A request for a size that is already there keeps the texture and its contents.
 */
#include "display/renderer/RendererTextures.h"

#include <SDL3/SDL.h>

#include <utility>

namespace {

// SDL has a mode of its own for pixel art from 3.4 on. Before, enlarged pixels keep their edges, but leaving out rows
// and columns of what is shrunk would make thin things flicker.
SDL_ScaleMode GetScaleMode(ScaleMethod method, [[maybe_unused]] bool isShrunk) {
    if (method == ScaleMethod::Linear) return SDL_SCALEMODE_LINEAR;
    if (method == ScaleMethod::Nearest) return SDL_SCALEMODE_NEAREST;
#if SDL_VERSION_ATLEAST(3, 4, 0)
    return SDL_SCALEMODE_PIXELART;
#else
    return isShrunk ? SDL_SCALEMODE_LINEAR : SDL_SCALEMODE_NEAREST;
#endif
}

}  // namespace

void RendererTexture::Reset() {
    if (texture) textures->Release(*this);
}

void RendererTextures::SetRenderer(SDL_Renderer* newRenderer) {
    // The textures must go first, while the renderer that made them still exists.
    DropAll();
    renderer = newRenderer;
}

void RendererTextures::DropAll() {
    while (!live.empty()) Release(*live.back());
}

void RendererTextures::DropUnusedSince(uint64_t time) {
    // From the end: what is released gives its place to the last one.
    for (size_t i = live.size(); i-- > 0;) {
        if (live[i]->lastUse <= time) Release(*live[i]);
    }
}

void RendererTextures::Release(RendererTexture& texture) {
    SDL_DestroyTexture(std::exchange(texture.texture, nullptr));
    // The last entry takes the free place: releasing A from A, B, C leaves C, B, and C's place
    // becomes 0.
    live[texture.place] = live.back();
    live[texture.place]->place = texture.place;
    live.pop_back();
}

bool RendererTextures::Make(RendererTexture& texture, Size size) {
    return Make(texture, size, false);
}

SDL_Texture* RendererTextures::MakeTarget(RendererTexture& texture, Size size) {
    // Must be asked before Make, which changes both. A new target has undefined contents and is
    // therefore cleared; one that is kept still has its picture.
    const bool isNew = !texture.texture || texture.size != size;
    if (!Make(texture, size, true)) return nullptr;
    if (isNew) {
        SDL_Texture* const outerTarget = SDL_GetRenderTarget(renderer);
        SDL_SetRenderTarget(renderer, texture.texture);
        SDL_SetRenderDrawColor(renderer, 0, 0, 0, 0);
        SDL_RenderClear(renderer);
        SDL_SetRenderTarget(renderer, outerTarget);
    }
    return texture.texture;
}

bool RendererTextures::MakeRoom(Size size) {
    return room.Make(size, live, &RendererTexture::lastUse, [this](uint64_t time) { DropUnusedSince(time); });
}

bool RendererTextures::Make(RendererTexture& texture, Size size, bool isTarget) {
    if (texture.texture && texture.size == size) return true;
    // The old texture goes before room is sought, so the holder ends up empty if the new one
    // cannot be made.
    texture.Reset();
    // Only textures for pixels have to find room; render targets are made without asking.
    if (!renderer || (!isTarget && !MakeRoom(size))) return false;
    SDL_Texture* const made =
        SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888,
                          isTarget ? SDL_TEXTUREACCESS_TARGET : SDL_TEXTUREACCESS_STATIC, size.width, size.height);
    if (!made) return false;
    SDL_SetTextureScaleMode(made, GetScaleMode(settings.scaleMethod, false));
    SDL_SetTextureBlendMode(made, SDL_BLENDMODE_BLEND);
    texture.texture = made;
    texture.size = size;
    texture.textures = this;
    // The index that push_back is about to fill; Release depends on the two agreeing.
    texture.place = live.size();
    live.push_back(&texture);
    return true;
}

// The texture must exist, and the pixels must be the area's rows without gaps.
bool RendererTextures::SetPixels(RendererTexture& texture, const Rect& area, const uint32_t* pixels) {
    const SDL_Rect place = {area.left, area.top, area.right - area.left, area.bottom - area.top};
    return SDL_UpdateTexture(texture.texture, &place, pixels, place.w * 4);
}

void RendererTextures::SetScaling(const RendererTexture& texture, bool isShrunk) {
    SDL_SetTextureScaleMode(texture.texture, GetScaleMode(settings.scaleMethod, isShrunk));
}
