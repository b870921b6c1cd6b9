/*
 * Gives an image a texture that shows its current pixels. Get finds the entry kept with the image,
 * one for the plain look and a chain for colour effects, and compares its change count with that
 * of the image; when they differ or the texture is gone, Make finds a place, converts the pixels
 * and uploads them. Small images share pages, while large and changed ones have a texture of their
 * own. SetTime has to run before Get and EvictIdle, since times of last use decide what is given
 * up.
 */
#include "display/renderer/ImageTextures.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <typeinfo>
#include <utility>

#include "display/engine/DisplaySettings.h"
#include "display/engine/FrameStatistics.h"
#include "display/engine/RenderTarget.h"
#include "display/images/Bitmap.h"
#include "display/images/ColourEffects.h"
#include "display/renderer/RendererTextures.h"

// What the renderer keeps with an image, plain or with colour effects.
class ImageTexture final : public BitmapTexture {
  public:
    static constexpr int64_t NotMade = -1;

    // From now on it shares no page.
    void Separate() {
        // The first call lets go of the texture, which may be a page that other entries still
        // hold. Later calls keep the entry's own one, so that it can be filled again.
        if (!std::exchange(isSeparate, true)) texture.reset();
    }

    std::shared_ptr<RendererTexture> texture;  // empty again when it was given up
    SDL_FRect area = {};
    bool isSeparate = false;
    int64_t changeCount = NotMade;  // of the image, when the texture was made
    ColourEffects effects;
    uint64_t lastUse = 0;
    std::unique_ptr<ImageTexture> next;  // of the same image, with other effects
};

namespace {

constexpr int32_t maxEffectsOfImage = 8;
constexpr uint64_t evictionInterval = 1000;

constexpr int32_t pageSide = 1024;
constexpr size_t maxPages = 16;
// With their borders, four of the largest images fill a page.
constexpr int32_t maxSharedSide = pageSide / 2 - 2;

// Another kind of engine may have left its own there.
ImageTexture* FindOwn(const std::unique_ptr<BitmapTexture>& slot) {
    BitmapTexture* const texture = slot.get();
    return texture && typeid(*texture) == typeid(ImageTexture) ? static_cast<ImageTexture*>(texture) : nullptr;
}

ImageTexture& FindPlain(std::unique_ptr<BitmapTexture>& slot) {
    if (ImageTexture* const entry = FindOwn(slot)) return *entry;
    slot = std::make_unique<ImageTexture>();
    return static_cast<ImageTexture&>(*slot);
}

// The least recently used one makes room when there are too many.
ImageTexture& FindWithEffects(std::unique_ptr<BitmapTexture>& slot, const ColourEffects& effects) {
    int32_t count = 0;
    ImageTexture* oldest = nullptr;
    for (ImageTexture* entry = FindOwn(slot); entry; entry = entry->next.get()) {
        if (entry->effects == effects) return *entry;
        if (!oldest || entry->lastUse < oldest->lastUse) oldest = entry;
        ++count;
    }
    // The entry is taken over for the new effects. Places on a page are never reused, so it gets
    // its own texture rather than use up another place at each change of effects.
    if (count == maxEffectsOfImage) {
        oldest->Separate();
        oldest->changeCount = ImageTexture::NotMade;
    } else {
        auto entry = std::make_unique<ImageTexture>();
        oldest = entry.get();
        // A count of 0 can also mean that the slot holds another engine's texture; that one is not
        // chained but destroyed by the assignment.
        if (count > 0) entry->next.reset(static_cast<ImageTexture*>(slot.release()));
        slot = std::move(entry);
    }
    oldest->effects = effects;
    return *oldest;
}

double GetMilliseconds(uint64_t nanoseconds) {
    return double(nanoseconds) / 1e6;
}

}  // namespace

ImageTextures::ImageTextures(RendererTextures& textures, const DisplaySettings& settings, FrameStatistics& statistics)
    : textures(textures), settings(settings), statistics(statistics) {}

TextureArea ImageTextures::Get(Bitmap& image, const ColourEffects& effects) {
    ImageTexture& entry = effects.ChangeNothing() ? FindPlain(image.engineData.texture)
                                                  : FindWithEffects(image.engineData.texturesWithEffects, effects);
    entry.lastUse = time;
    // A page may be given up while entries still point to it; its texture then yields null, and
    // the image is made again.
    const bool isCurrent = entry.changeCount == image.GetChangeCount() && entry.texture && entry.texture->Get();
    if (!isCurrent && !Make(entry, image, effects)) return {};
    // On a page this is the latest use among its images, so one that is still drawn keeps the
    // whole page from looking idle.
    entry.texture->SetLastUse(time);
    return {entry.texture->Get(), entry.area};
}

bool ImageTextures::Make(ImageTexture& entry, Bitmap& image, const ColourEffects& effects) {
    const Size size = {image.GetWidth(), image.GetHeight()};
    // Taken before the count is reset below. An image whose texture was merely given up has not
    // changed and may go on a page again.
    const bool hasChanged = entry.changeCount != ImageTexture::NotMade && entry.changeCount != image.GetChangeCount();
    if (hasChanged) entry.Separate();
    // Stays so on an early return, so the next Get tries again instead of showing pixels that
    // never arrived.
    entry.changeCount = ImageTexture::NotMade;

    // What has no pixels would get a texture on every frame.
    if (image.Is32Bit() && !image.GetPixels32()) return false;
    // First the texture: an image that is too large for the device has none, and it would be converted on every frame.
    if (!entry.isSeparate && !TakePlace(entry, size)) entry.Separate();
    if (entry.isSeparate) {
        if (!entry.texture) entry.texture = std::make_shared<RendererTexture>();
        if (!textures.Make(*entry.texture, size)) return false;
        entry.area = {0, 0, float(size.width), float(size.height)};
    }

    const uint64_t start = SDL_GetTicksNS();
    const uint32_t* const pixels = conversion.Convert(image, settings, effects);
    const uint64_t converted = SDL_GetTicksNS();
    if (!pixels || !SetPixels(entry, size, pixels)) {
        // The place on the page is lost. A further attempt uses a texture of its own, so repeated
        // failures do not fill pages.
        entry.Separate();
        entry.texture.reset();
        return false;
    }
    entry.changeCount = image.GetChangeCount();
    statistics.Count(hasChanged ? FrameStatistics::TexturesRefreshed : FrameStatistics::TexturesCreated);
    statistics.Count(FrameStatistics::TextureBytes, double(image.GetPixelCount()) * 4);
    statistics.Count(FrameStatistics::TextureConversion, GetMilliseconds(converted - start));
    statistics.Count(FrameStatistics::TextureUpload, GetMilliseconds(SDL_GetTicksNS() - converted));
    return true;
}

bool ImageTextures::SetPixels(const ImageTexture& entry, Size size, const uint32_t* pixels) {
    if (entry.isSeparate) return textures.SetPixels(*entry.texture, {0, 0, size.width, size.height}, pixels);

    const size_t width = size_t(size.width);
    borderedPixels.resize((width + 2) * (size_t(size.height) + 2));
    uint32_t* next = borderedPixels.data();
    // Rows -1 and height are clamped to the first and last row. An image of 3 by 2 becomes 5 by 4,
    // made from rows 0, 0, 1 and 1.
    for (int32_t y = -1; y <= size.height; ++y) {
        const uint32_t* const row = pixels + size_t(std::clamp(y, 0, size.height - 1)) * width;
        *next++ = row[0];
        next = std::copy_n(row, width, next);
        *next++ = row[width - 1];
    }
    const Point corner = {int32_t(entry.area.x) - 1, int32_t(entry.area.y) - 1};
    return textures.SetPixels(*entry.texture,
                              {corner.x, corner.y, corner.x + size.width + 2, corner.y + size.height + 2},
                              borderedPixels.data());
}

bool ImageTextures::TakePlace(ImageTexture& entry, Size size) {
    if (size.width < 1 || size.height < 1 || size.width > maxSharedSide || size.height > maxSharedSide) return false;
    const Size bordered = {size.width + 2, size.height + 2};
    std::optional<Point> corner;
    if (!pages.empty() && pages.back().texture->Get()) corner = pages.back().TakePlace(bordered);
    if (!corner) {
        BeginPage();
        if (!textures.Make(*pages.back().texture, {pageSide, pageSide})) return false;
        // Finds room on the empty page, as an area with its border is at most 512 wide and high.
        corner = pages.back().TakePlace(bordered);
    }
    entry.texture = pages.back().texture;
    entry.area = {float(corner->x + 1), float(corner->y + 1), float(size.width), float(size.height)};
    return true;
}

// Areas stand side by side in rows as high as their highest one. After 300 by 50 and 400 by 80,
// one of 500 by 60 does not fit beside them, as 700 + 500 exceeds 1024, and begins a row at (0,
// 80).
std::optional<Point> ImageTextures::Page::TakePlace(Size size) {
    Point corner = next;
    if (corner.x + size.width > pageSide) corner = {0, next.y + rowHeight};
    if (corner.y + size.height > pageSide) return std::nullopt;
    // Compares with the old position, so it must come before next is set.
    rowHeight = corner.y == next.y ? std::max(rowHeight, size.height) : size.height;
    next = {corner.x + size.width, corner.y};
    return corner;
}

void ImageTextures::BeginPage() {
    std::erase_if(pages, [](const Page& page) { return !page.texture->Get(); });
    if (pages.size() == maxPages) {
        // What is still in use on it moves to the new one.
        const auto oldest = std::min_element(pages.begin(), pages.end(), [](const Page& a, const Page& b) {
            return a.texture->GetLastUse() < b.texture->GetLastUse();
        });
        // Entries hold the texture too, so erasing the page alone would not free it. After the
        // reset they find it empty, and Get makes their images again when they are next drawn.
        oldest->texture->Reset();
        pages.erase(oldest);
    }
    pages.push_back({std::make_shared<RendererTexture>(), {}, 0});
}

void ImageTextures::EvictIdle() {
    if (settings.textureTimeout == 0 || time < lastEviction + evictionInterval) return;
    lastEviction = time;
    // Before the timeout has passed once, the unsigned difference would wrap to a huge time, and
    // textures still in use would count as idle.
    if (time >= settings.textureTimeout) textures.DropUnusedSince(time - settings.textureTimeout);
}
