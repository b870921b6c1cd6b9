#include "display/renderer/RendererTextures.h"

#include <SDL3/SDL.h>

#include <memory>
#include <typeinfo>
#include <utility>

#include "display/engine/DisplaySettings.h"
#include "display/engine/FrameStatistics.h"
#include "display/engine/RenderTarget.h"
#include "display/images/Bitmap.h"
#include "display/images/TintManager.h"

// The texture of one image, plain or with one tint.
class ImageTexture final : public BitmapTexture {
  public:
    static constexpr int64_t Stale = -1;

    RendererTexture texture;
    uint64_t tint = 0;
    int64_t changeCount = Stale;         // of the image, when the texture was made
    std::unique_ptr<ImageTexture> next;  // of the same image, with another tint
};

namespace {

constexpr int32_t MaxTintsOfImage = 8;
constexpr uint64_t EvictionInterval = 1000;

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

uint64_t GetKey(const TintParameters& tint) {
    return uint64_t(uint16_t(tint.rawRed)) | uint64_t(uint16_t(tint.rawGreen)) << 16 |
           uint64_t(uint16_t(tint.rawBlue)) << 32 | uint64_t(tint.rawRotation) << 48 | uint64_t(tint.rawSwap) << 56;
}

// Another kind of engine may have left its own there.
ImageTexture* FindOwn(const std::unique_ptr<BitmapTexture>& slot) {
    BitmapTexture* const texture = slot.get();
    return texture && typeid(*texture) == typeid(ImageTexture) ? static_cast<ImageTexture*>(texture) : nullptr;
}

ImageTexture& FindPlain(std::unique_ptr<BitmapTexture>& slot) {
    if (ImageTexture* const texture = FindOwn(slot)) return *texture;
    slot = std::make_unique<ImageTexture>();
    return static_cast<ImageTexture&>(*slot);
}

// The least recently used one makes room when there are too many.
ImageTexture& FindTinted(std::unique_ptr<BitmapTexture>& slot, uint64_t tint) {
    int32_t count = 0;
    ImageTexture* oldest = nullptr;
    for (ImageTexture* entry = FindOwn(slot); entry; entry = entry->next.get()) {
        if (entry->tint == tint) return *entry;
        if (!oldest || entry->texture.GetLastUse() < oldest->texture.GetLastUse()) oldest = entry;
        ++count;
    }
    if (count == MaxTintsOfImage) {
        oldest->changeCount = ImageTexture::Stale;
    } else {
        auto entry = std::make_unique<ImageTexture>();
        oldest = entry.get();
        if (count > 0) entry->next.reset(static_cast<ImageTexture*>(slot.release()));
        slot = std::move(entry);
    }
    oldest->tint = tint;
    return *oldest;
}

double GetMilliseconds(uint64_t nanoseconds) {
    return double(nanoseconds) / 1e6;
}

}  // namespace

void RendererTexture::Reset() {
    if (texture) textures->Release(*this);
}

RendererTextures::RendererTextures(const DisplaySettings& settings, FrameStatistics& statistics)
    : settings(settings), statistics(statistics) {}

void RendererTextures::SetRenderer(SDL_Renderer* newRenderer) {
    DropAll();
    renderer = newRenderer;
}

void RendererTextures::DropAll() {
    while (!live.empty()) Release(*live.back());
}

void RendererTextures::Release(RendererTexture& texture) {
    SDL_DestroyTexture(std::exchange(texture.texture, nullptr));
    live[texture.place] = live.back();
    live[texture.place]->place = texture.place;
    live.pop_back();
}

bool RendererTextures::Make(RendererTexture& texture, Kind kind, Size size) {
    if (texture.texture && texture.size == size) return true;
    texture.Reset();
    if (!renderer) return false;
    const SDL_TextureAccess access = kind == Kind::Target ? SDL_TEXTUREACCESS_TARGET : SDL_TEXTUREACCESS_STATIC;
    SDL_Texture* const made = SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, access, size.width, size.height);
    if (!made) return false;
    SDL_SetTextureScaleMode(made, GetScaleMode(settings.scaleMethod, false));
    SDL_SetTextureBlendMode(made, SDL_BLENDMODE_BLEND);
    texture.texture = made;
    texture.size = size;
    texture.textures = this;
    texture.place = live.size();
    live.push_back(&texture);
    return true;
}

SDL_Texture* RendererTextures::GetTarget(RendererTexture& target, Size size) {
    const bool isNew = !target.texture || target.size != size;
    if (!Make(target, Kind::Target, size)) return nullptr;
    if (isNew) {
        SDL_Texture* const outer = SDL_GetRenderTarget(renderer);
        SDL_SetRenderTarget(renderer, target.texture);
        SDL_SetRenderDrawColor(renderer, 0, 0, 0, 0);
        SDL_RenderClear(renderer);
        SDL_SetRenderTarget(renderer, outer);
    }
    return target.texture;
}

void RendererTextures::SetScaling(const RendererTexture& texture, bool isShrunk) {
    SDL_SetTextureScaleMode(texture.texture, GetScaleMode(settings.scaleMethod, isShrunk));
}

bool RendererTextures::SetPixels(RendererTexture& texture, Size size, const uint32_t* pixels) {
    if (!Make(texture, Kind::Fixed, size)) return false;
    if (pixels && SDL_UpdateTexture(texture.texture, nullptr, pixels, size.width * 4)) return true;
    texture.Reset();
    return false;
}

SDL_Texture* RendererTextures::GetTexture(Bitmap& image, const TintParameters* tint) {
    ImageTexture& entry =
        tint ? FindTinted(image.engineData.tintedTextures, GetKey(*tint)) : FindPlain(image.engineData.texture);
    entry.texture.lastUse = time;
    const Size size = {image.GetWidth(), image.GetHeight()};
    const bool isCurrent =
        entry.texture.texture && entry.changeCount == image.GetChangeCount() && entry.texture.size == size;
    if (!isCurrent) Build(entry, image, tint);
    return entry.texture.texture;
}

void RendererTextures::Build(ImageTexture& entry, Bitmap& image, const TintParameters* tint) {
    const Size size = {image.GetWidth(), image.GetHeight()};
    const bool isNew = !entry.texture.texture || entry.texture.size != size;
    entry.changeCount = ImageTexture::Stale;
    // An image that is too large for the device fails here, before the work of converting it: it is tried on every
    // frame.
    if (!Make(entry.texture, Kind::Fixed, size)) return;

    const uint64_t start = SDL_GetTicksNS();
    const uint32_t* const pixels = conversion.Convert(image, settings, tint);
    const uint64_t converted = SDL_GetTicksNS();
    if (!SetPixels(entry.texture, size, pixels)) return;
    entry.changeCount = image.GetChangeCount();
    statistics.Count(isNew ? FrameStatistics::TexturesCreated : FrameStatistics::TexturesRefreshed);
    statistics.Count(FrameStatistics::TextureBytes, double(image.GetPixelCount()) * 4);
    statistics.Count(FrameStatistics::TextureConversion, GetMilliseconds(converted - start));
    statistics.Count(FrameStatistics::TextureUpload, GetMilliseconds(SDL_GetTicksNS() - converted));
}

void RendererTextures::EvictIdle() {
    if (settings.textureTimeout == 0 || time < lastEviction + EvictionInterval) return;
    lastEviction = time;
    // From the end: what is released gives its place to the last one.
    for (size_t i = live.size(); i-- > 0;) {
        RendererTexture& texture = *live[i];
        if (texture.lastUse != RendererTexture::AlwaysInUse && time - texture.lastUse >= settings.textureTimeout) {
            texture.Reset();
        }
    }
}
