#include "display/gpu/BitmapTextures.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <iostream>
#include <limits>
#include <typeinfo>
#include <utility>

#include "display/engine/DisplaySettings.h"
#include "display/engine/FrameStatistics.h"
#include "display/engine/RenderTarget.h"
#include "display/images/Bitmap.h"

// What the engine keeps with an image.
class GPUBitmapTexture final : public BitmapTexture {
  public:
    static constexpr int64_t NotMade = -1;

    ~GPUBitmapTexture() override { LeavePage(); }

    void LeavePage() {
        // With the border around the image.
        if (page) page->GiveBack({area.left - 1, area.top - 1, area.right + 1, area.bottom + 1});
        page.reset();
    }
    GPUTexture& GetTexture() { return page ? page->texture : separate; }
    Size GetSize() const { return {area.right - area.left, area.bottom - area.top}; }

    std::shared_ptr<TextureAtlas::Page> page;  // null: the image has a texture of its own
    GPUTexture separate;
    Rect area;                      // of the image on its texture
    int64_t changeCount = NotMade;  // of the image, when the texture was filled
};

namespace {

constexpr uint64_t evictionInterval = 1000;
constexpr int32_t maxPageSide = 2048;
constexpr int32_t maxSharedSide = 512;

GPUBitmapTexture& FindEntry(std::unique_ptr<BitmapTexture>& slot) {
    BitmapTexture* const texture = slot.get();
    // Another kind of engine may have left its own there.
    if (!texture || typeid(*texture) != typeid(GPUBitmapTexture)) slot = std::make_unique<GPUBitmapTexture>();
    return static_cast<GPUBitmapTexture&>(*slot);
}

// A border repeats the outermost pixels, or else its neighbours would shine in when the image is scaled.
void CopyWithBorder(const uint32_t* from, Size size, uint32_t* to) {
    const size_t width = size_t(size.width);
    for (int32_t y = -1; y <= size.height; ++y) {
        const uint32_t* const row = from + size_t(std::clamp(y, 0, size.height - 1)) * width;
        *to++ = row[0];
        to = std::copy_n(row, width, to);
        *to++ = row[width - 1];
    }
}

}  // namespace

void BitmapTextures::Reset(int32_t maxTextureSize) {
    atlas.Reset(std::min(maxTextureSize, maxPageSide), size_t(settings.atlasPages));
}

TextureView BitmapTextures::Get(Bitmap& image) {
    GPUBitmapTexture& entry = FindEntry(image.engineData.texture);
    const bool isCurrent = entry.changeCount == image.GetChangeCount() && entry.GetTexture().Get();
    if (!isCurrent && !Fill(entry, image)) return {};

    GPUTexture& texture = entry.GetTexture();
    texture.KeepUntil(settings.textureTimeout == 0 ? std::numeric_limits<uint64_t>::max()
                                                   : time + settings.textureTimeout);
    if (entry.page) entry.page->lastUse = time;
    const Rect& area = entry.area;
    return {texture, {float(area.left), float(area.top), float(area.right), float(area.bottom)}};
}

bool BitmapTextures::MakeRoom(GPUBitmapTexture& entry, Size size) {
    if (entry.GetTexture().Get() && entry.GetSize() == size) {
        statistics.Count(FrameStatistics::TexturesRefreshed);
        return true;
    }
    entry.LeavePage();
    if (TakePlace(entry, size)) return true;
    if (!store.Make(entry.separate, size, settings.fullQualityZoom)) {
        // Once: it is tried again for every frame.
        if (!std::exchange(hasWarned, true)) {
            std::cerr << "GPU texture creation failed (" << size.width << "x" << size.height << "): " << SDL_GetError()
                      << std::endl;
        }
        return false;
    }
    entry.area = {0, 0, size.width, size.height};
    statistics.Count(FrameStatistics::TexturesCreated);
    return true;
}

bool BitmapTextures::TakePlace(GPUBitmapTexture& entry, Size size) {
    if (size.width > maxSharedSide || size.height > maxSharedSide) return false;
    atlas.DropLostPages();
    const auto place = atlas.TakePlace({size.width + 2, size.height + 2}, time);
    if (!place) return false;
    if (!place->page->texture.Get()) {
        const int32_t side = atlas.GetPageSide();
        if (!store.Make(place->page->texture, {side, side}, false)) return false;
        statistics.Count(FrameStatistics::TexturesCreated);
    }
    entry.separate.Reset();
    entry.page = place->page;
    const Point corner = {place->corner.x + 1, place->corner.y + 1};
    entry.area = {corner.x, corner.y, corner.x + size.width, corner.y + size.height};
    return true;
}

bool BitmapTextures::Fill(GPUBitmapTexture& entry, Bitmap& image) {
    const Size size = {image.GetWidth(), image.GetHeight()};
    entry.changeCount = GPUBitmapTexture::NotMade;
    // What has no pixels would get a texture on every frame.
    if (image.Is32Bit() && !image.GetPixels32()) return false;
    // The next frame takes what is too much for one.
    if (store.IsFull()) return false;
    // First the texture: an image that is too large for the device has none, and it would be converted on every frame.
    if (size.width <= 0 || size.height <= 0 || !MakeRoom(entry, size)) return false;

    const uint64_t start = statistics.IsEnabled() ? SDL_GetTicksNS() : 0;
    const uint32_t* const pixels = conversion.Convert(image, settings);
    if (!pixels) return false;
    if (statistics.IsEnabled())
        statistics.Count(FrameStatistics::TextureConversion, double(SDL_GetTicksNS() - start) / 1e6);

    if (entry.page) {
        const Rect& area = entry.area;
        const Rect bordered = {area.left - 1, area.top - 1, area.right + 1, area.bottom + 1};
        CopyWithBorder(pixels, size, store.StagePixels(entry.page->texture, bordered));
    } else {
        std::copy_n(pixels, image.GetPixelCount(), store.StagePixels(entry.separate, entry.area));
    }
    statistics.Count(FrameStatistics::TextureBytes, double(image.GetPixelCount()) * sizeof(uint32_t));
    entry.changeCount = image.GetChangeCount();
    return true;
}

void BitmapTextures::EvictIdle() {
    if (time < lastEviction + evictionInterval) return;
    lastEviction = time;
    store.DropUnused(time);
}
