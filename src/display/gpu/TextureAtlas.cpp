/*
 * Shares out square pages among images and takes the places back. A request tries corners given
 * back by images of the same size, then the open row of each page, then a new page, for which the
 * least recently used one may have to go. Areas given back wait in one list until Settle moves
 * them to the list that can be reused, so Settle must run only when no drawing shows them any
 * more. The atlas never sets lastUse itself: the caller must do so, or a page in use may be given
 * up.
 */
#include "display/gpu/TextureAtlas.h"

#include <algorithm>

std::optional<Point> TextureAtlas::Page::TakeFreed(Size size) {
    const auto found = std::find_if(freed.begin(), freed.end(), [&](const Rect& area) {
        return area.right - area.left == size.width && area.bottom - area.top == size.height;
    });
    if (found == freed.end()) return std::nullopt;
    // Copied first, because the last area now overwrites the found one to close the gap.
    const Point corner = {found->left, found->top};
    *found = freed.back();
    freed.pop_back();
    ++imageCount;
    return corner;
}

// Goes on in the open row, or below it when the width does not fit. On a page of side 100 with
// next at (80, 0) and a row height of 30, an image of 30 x 20 lands at (0, 30); the row height
// becomes 20 and next (30, 30). A refusal changes nothing.
std::optional<Point> TextureAtlas::Page::TakeNext(Size size, int32_t side) {
    Point corner = next;
    if (corner.x + size.width > side) corner = {0, next.y + rowHeight};
    if (corner.x + size.width > side || corner.y + size.height > side) return std::nullopt;
    rowHeight = corner.y == next.y ? std::max(rowHeight, size.height) : size.height;
    next = {corner.x + size.width, corner.y};
    ++imageCount;
    return corner;
}

void TextureAtlas::Page::Settle() {
    if (leaving.empty()) return;
    imageCount -= leaving.size();
    freed.insert(freed.end(), leaving.begin(), leaving.end());
    leaving.clear();
    // An empty page starts again from its corner. The freed areas must go too, or the same pixels
    // would be given out twice.
    if (imageCount > 0) return;
    next = {};
    rowHeight = 0;
    freed.clear();
}

void TextureAtlas::Reset(int32_t newPageSide, size_t newMaxPages) {
    pages.clear();
    pageSide = newPageSide;
    maxPages = newMaxPages;
}

void TextureAtlas::DropLostPages() {
    std::erase_if(pages, [](const auto& page) { return !page->texture.Get(); });
}

void TextureAtlas::Settle() {
    for (const auto& page : pages) page->Settle();
}

// Newer pages come first: older ones have little room left.
std::optional<TextureAtlas::Place> TextureAtlas::TakePlace(Size size, uint64_t now) {
    for (auto page = pages.rbegin(); page != pages.rend(); ++page)
        if (const auto corner = (*page)->TakeFreed(size)) return Place{*page, *corner};
    for (auto page = pages.rbegin(); page != pages.rend(); ++page)
        if (const auto corner = (*page)->TakeNext(size, pageSide)) return Place{*page, *corner};

    if (pages.size() == maxPages) {
        const auto oldest = std::min_element(pages.begin(), pages.end(),
                                             [](const auto& a, const auto& b) { return a->lastUse < b->lastUse; });
        // Also ends here when no pages are allowed at all, as the list is then empty.
        if (oldest == pages.end() || (*oldest)->lastUse >= now) return std::nullopt;
        (*oldest)->texture.Reset();
        pages.erase(oldest);
    }
    auto page = std::make_shared<Page>();
    const auto corner = page->TakeNext(size, pageSide);
    if (!corner) return std::nullopt;
    pages.push_back(page);
    return Place{std::move(page), *corner};
}
