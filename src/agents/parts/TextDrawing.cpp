/*
 * Draws the current page of a text part into its surface, glyph by glyph. Redraw clears the
 * surface, lays the text out afresh and brings the page number into range before it draws, as the
 * lines and pages used below come from that layout. Each line gets its place from the margins and
 * the justification, and its characters take their fonts from the tint runs that cover them.
 */
#include <algorithm>

#include "agents/parts/UITextPart.h"
#include "common/Numbers.h"
#include "display/engine/BitmapDrawing.h"
#include "display/entity/ClonedEntityImage.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/TintedGalleryCache.h"
#include "display/images/Bitmap.h"
#include "display/scene/Sprite.h"

namespace {

// Fonts with fewer images show the first one instead.
std::shared_ptr<Bitmap> FindGlyph(const Gallery& font, char character) {
    // The first image is the space: 'A', 65, gives 33. Going through uint8_t keeps characters
    // above 127 from turning negative.
    const auto index = uint32_t(uint8_t(character) - ' ');
    return font.HasImages() ? font.GetBitmap(index < font.imageCount ? index : 0) : nullptr;
}

}  // namespace

void UITextPart::Redraw() {
    Bitmap* const surface = GetSurface();
    if (!surface) return;
    GetSurfaceImage()->sprite->ClearWritableBitmaps();
    LayOut();
    // The new layout may have fewer pages than the last. It has at least one, even for an empty
    // text, so the upper bound is not below 0.
    currentPage = std::clamp(currentPage, 0, int32_t(layout.pages.size()) - 1);
    DrawPage(*surface);
}

void UITextPart::DrawPage(Bitmap& surface) {
    constexpr int16_t neutral = 128;
    const TextColour shown = tinted ? colour : TextColour();
    const TintAmounts baseTint = {shown.red, shown.green, shown.blue, neutral, neutral};
    const TextPage& page = layout.pages[size_t(currentPage)];
    for (int32_t line = page.firstLine; line < page.endLine; ++line)
        DrawTextLine(surface, layout.lines[size_t(line)], baseTint);
}

// How far the page is moved down from the top. Spacings between lines do not count.
int32_t UITextPart::GetPageTop() const {
    const int32_t place = format.justification & TextFormat::DownMask;
    if (place != TextFormat::Bottom && place != TextFormat::Middle) return 0;
    // The format may have changed since the page was drawn.
    const TextPage& page = layout.pages[std::min(size_t(currentPage), layout.pages.size() - 1)];
    // A height of 100 with margins of 5 and three lines of 20 leaves 30: Bottom moves the page
    // down by 30, Middle by 15.
    const int64_t room = int64_t(GetSurface()->GetHeight()) - format.topMargin - format.bottomMargin -
                         int64_t(page.endLine - page.firstLine) * glyphs.lineHeight;
    return TruncateToInteger(double(place == TextFormat::Bottom ? room : room / 2));
}

Point UITextPart::GetLinePlace(const TextLine& line) const {
    const int64_t surfaceWidth = GetSurface()->GetWidth();
    const int64_t width = glyphs.GetWidth(GetLineText(line));
    int64_t x = format.leftMargin;
    switch (format.justification & TextFormat::AcrossMask) {
        case TextFormat::Centre:
            // With a surface of 100, margins of 4 and a text 31 wide, this gives 50 - 15 = 35, and
            // Right gives 64.
            x = (x + surfaceWidth - format.rightMargin) / 2 - width / 2;
            break;
        case TextFormat::Right:
            x = surfaceWidth - format.rightMargin - width - 1;
            break;
    }
    return {TruncateToInteger(double(x)), WrappingAdd(line.y, GetPageTop())};
}

// A character that does not fit into the surface ends the line.
void UITextPart::DrawTextLine(Bitmap& surface, const TextLine& line, const TintAmounts& baseTint) {
    Point place = GetLinePlace(line);
    // A line that would stick out at the top or bottom is left out whole.
    if (place.y < 0 || int64_t(place.y) + glyphs.lineHeight > surface.GetHeight()) return;
    const TintAmounts* tint = &baseTint;
    const Gallery* font = nullptr;
    auto run = tintRuns.begin();
    for (int32_t i = line.start; i < line.end; ++i) {
        const char character = displayText[size_t(i)];
        if (uint8_t(character) < ' ') continue;
        const int32_t step = glyphs.GetWidth(character);
        // Bold draws each glyph twice, one pixel apart. This is the right edge of the first copy;
        // the second is skipped if it would not fit.
        const int64_t right = int64_t(place.x) + step - (colour.bold ? 1 : 0);
        if (right < 0 || right > surface.GetWidth()) return;
        // Runs must be sorted by position. At the first character of a line this catches up with
        // those of earlier lines, and the last one passed counts.
        for (; run != tintRuns.end() && run->position <= size_t(i); ++run) {
            tint = &run->tint;
            font = nullptr;
        }
        // One after the other: a text may have more tints than there are tinted fonts at a time.
        if (!font) font = GetTintedGallery(FindFont(*tint));
        const std::shared_ptr<Bitmap> glyph = font ? FindGlyph(*font, character) : nullptr;
        if (!glyph) return;
        DrawBitmapOntoBitmap(surface, place, *glyph);
        if (colour.bold && right < surface.GetWidth()) DrawBitmapOverBitmap(surface, {place.x + 1, place.y}, *glyph);
        place.x += step;
    }
}
