#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "common/Geometry.h"
#include "display/gpu/TextureStore.h"

// Finds places for small images on large square pages, so that one drawing can show many of them. It only keeps the
// accounts: the textures of the pages are the caller's business.
class TextureAtlas {
  public:
    class Page {
      public:
        // The place is free for another image of exactly this size, as soon as no drawing shows it any more.
        void GiveBack(const Rect& area) { leaving.push_back(area); }

        GPUTexture texture;  // empty on a new page
        uint64_t lastUse = 0;

      private:
        friend class TextureAtlas;
        std::optional<Point> TakeFreed(Size size);
        std::optional<Point> TakeNext(Size size, int32_t side);
        void Settle();

        // Filled row by row.
        Point next;
        int32_t rowHeight = 0;
        size_t imageCount = 0;
        std::vector<Rect> leaving;
        std::vector<Rect> freed;
    };

    struct Place {
        std::shared_ptr<Page> page;
        Point corner;
    };

    // Without pages from before.
    void Reset(int32_t newPageSide, size_t newMaxPages);
    int32_t GetPageSide() const { return pageSide; }

    // When all pages are full, the one that has not been used for the longest time is given up, with all images on it;
    // but none that has been used in this frame. Nothing when there is no room.
    std::optional<Place> TakePlace(Size size, uint64_t now);
    // Pages whose texture is gone.
    void DropLostPages();
    // What was given back can be taken from now on.
    void Settle();

  private:
    int32_t pageSide = 0;
    size_t maxPages = 0;
    std::vector<std::shared_ptr<Page>> pages;
};
