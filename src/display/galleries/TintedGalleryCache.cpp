/*
 * Keeps tinted private copies of galleries in a table of at most 256 slots and hands out the slot
 * numbers. A lookup compares name and tint, makes the copy on a miss and stamps the slot from a
 * rising counter. In a full table the slot with the oldest stamp is reused. When a file is
 * replaced, its copies are made anew in their old slots, so their numbers stay.
 */
#include "display/galleries/TintedGalleryCache.h"

#include <algorithm>
#include <vector>

#include "common/Exceptions.h"
#include "common/FileNames.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/SharedGallery.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/TintManager.h"

namespace {

struct TintedGalleryEntry {
    std::string name;
    TintAmounts tint;
    GalleryShare gallery;
    uint64_t lastUse = 0;
};

constexpr size_t maxEntries = 256;

std::vector<TintedGalleryEntry> cache;
uint64_t useCounter = 0;

// Null when there are no images.
GalleryShare MakeTintedGallery(const std::string& name, const TintAmounts& tint) {
    GalleryShare gallery = CreatePrivateGallery(name);
    TintManager manager;
    manager.BuildTintTable(tint.red, tint.green, tint.blue, uint8_t(tint.rotation), uint8_t(tint.swap));
    if (gallery) TintGallery(*gallery, manager);
    return gallery;
}

}  // namespace

int32_t FindOrAddTintedGallery(const std::string& name, const TintAmounts& tint) {
    auto entry = std::ranges::find_if(
        cache, [&](const TintedGalleryEntry& known) { return known.tint == tint && known.name == name; });
    if (entry == cache.end()) {
        // Made before the table is touched, so an exception leaves it as it was. A null result is
        // stored too, which spares reading a file without images at every redraw.
        GalleryShare gallery = MakeTintedGallery(name, tint);
        entry = cache.size() < maxEntries ? cache.emplace(cache.end())
                                          : std::ranges::min_element(cache, {}, &TintedGalleryEntry::lastUse);
        *entry = {name, tint, std::move(gallery)};
    }
    entry->lastUse = ++useCounter;
    return int32_t(entry - cache.begin());
}

Gallery* GetTintedGallery(int32_t index) {
    // A negative index becomes a huge size_t and so gives null as well.
    return size_t(index) < cache.size() ? cache[size_t(index)].gallery.get() : nullptr;
}

Size MeasureText(std::string_view text, int32_t index, uint8_t spacing) {
    Size size;
    const Gallery* const gallery = GetTintedGallery(index);
    if (!gallery) return size;
    const std::span<Bitmap> glyphs = gallery->GetBitmaps();
    for (const char character : text) {
        const auto code = uint8_t(character);
        if (code < ' ') continue;
        // An A has code 65 and takes image 33. A character past the last image is measured as
        // image 0, the space.
        const size_t glyph = code - size_t(' ') < glyphs.size() ? code - size_t(' ') : 0;
        size.width += glyphs[glyph].GetWidth() + spacing;
        size.height = std::max(size.height, glyphs[glyph].GetHeight());
    }
    return size;
}

void RebuildTintedGalleries(const std::string& fileName) {
    const std::string stem = FileStem(fileName);
    if (stem.empty()) return;
    for (TintedGalleryEntry& entry : cache) {
        // Directory and extension do not count: a new font.c16 also renews the copies of font.s16.
        if (FileStem(entry.name) != stem) continue;
        try {
            if (GalleryShare gallery = MakeTintedGallery(entry.name, entry.tint)) entry.gallery = std::move(gallery);
        } catch (const BasicException&) {
            // The new file cannot be shown: the old images stay.
        }
    }
}

void ClearTintedGalleries() {
    cache.clear();
}

void TintGallery(Gallery& gallery, TintManager& tint) {
    for (CompressedBitmap& bitmap : gallery.GetCompressedBitmaps()) bitmap.ApplyTint(tint);
    for (Bitmap& bitmap : gallery.GetBitmaps()) bitmap.ApplyTint(tint);
}

std::string FileStem(std::string_view path) {
    std::string stem(path.substr(path.find_last_of("/\\") + 1));
    // Without a dot, min turns npos into the length, and nothing is erased.
    stem.erase(std::min(stem.rfind('.'), stem.size()));
    ToLowerInPlace(stem);
    return stem;
}
