// Render targets, and reading back what was drawn.

#include <SDL3/SDL.h>

#include <memory>

#include "display/renderer/SDLDisplayEngine.h"

namespace {

// Holds the texture that belongs to a target. The casts below rely on each target given to this
// engine being one of these.
class SDLRenderTarget final : public RenderTarget {
  public:
    using RenderTarget::RenderTarget;
    RendererTexture texture;
};

}  // namespace

// Makes the texture again, cleared, if the renderer has lost it since; what was drawn in it is
// then gone.
SDL_Texture* SDLDisplayEngine::GetTargetTexture(RenderTarget& target) {
    return textures.MakeTarget(static_cast<SDLRenderTarget&>(target).texture, target.GetSize());
}

std::unique_ptr<RenderTarget> SDLDisplayEngine::CreateRenderTarget(int32_t width, int32_t height) {
    if (!renderer || width <= 0 || height <= 0) return nullptr;
    auto target = std::make_unique<SDLRenderTarget>(Size{width, height});
    // The texture is made at once, so that a failure shows here as null and not at the first
    // drawing.
    return GetTargetTexture(*target) ? std::move(target) : nullptr;
}

bool SDLDisplayEngine::DrawRenderTarget(const Rect& destination, RenderTarget& target, const Rect& source, bool blend) {
    SDL_Texture* const texture = renderer ? GetTargetTexture(target) : nullptr;
    if (!texture || IsEmpty(destination) || IsEmpty(source)) return false;
    const SDL_FRect from = MakeRect(source);
    const SDL_FRect to = MakeRect(destination);
    // The width alone decides whether this counts as shrinking: 200 drawn on 100 does.
    textures.SetScaling(static_cast<SDLRenderTarget&>(target).texture, to.w < from.w);
    // Set for each drawing, since the texture keeps the mode of the last one. Without blending,
    // transparent pixels replace what is there.
    SDL_SetTextureBlendMode(texture, blend ? SDL_BLENDMODE_BLEND : SDL_BLENDMODE_NONE);
    return SDL_RenderTexture(renderer, texture, &from, &to);
}

bool SDLDisplayEngine::ReadRenderTarget32(RenderTarget& target, std::vector<uint32_t>& pixels, Size& size) {
    SDL_Texture* const texture = renderer ? GetTargetTexture(target) : nullptr;
    if (!texture) return false;
    SDL_Texture* const outerTarget = SDL_GetRenderTarget(renderer);
    // Reading happens only once the target is set; otherwise the pixels would come from another
    // picture. The outer target is set again even after a failure.
    const bool isRead = SDL_SetRenderTarget(renderer, texture) && ReadPixels(pixels, size);
    SDL_SetRenderTarget(renderer, outerTarget);
    return isRead;
}

// Reads whatever the current render target is, so the caller must choose it first. Size and vector
// may already be changed when the conversion fails.
bool SDLDisplayEngine::ReadPixels(std::vector<uint32_t>& pixels, Size& size) {
    const std::unique_ptr<SDL_Surface, decltype(&SDL_DestroySurface)> surface(SDL_RenderReadPixels(renderer, nullptr),
                                                                              SDL_DestroySurface);
    if (!surface) return false;
    size = {surface->w, surface->h};
    pixels.resize(size_t(size.width) * size_t(size.height));
    // The rows are packed without gaps, 4 bytes for each pixel, with red in the lowest byte.
    return SDL_ConvertPixels(size.width, size.height, surface->format, surface->pixels, surface->pitch,
                             SDL_PIXELFORMAT_ABGR8888, pixels.data(), size.width * 4);
}
