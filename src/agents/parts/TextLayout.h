#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "common/Geometry.h"

// How a text stands on its surface, in pixels.
struct TextFormat {
    enum Justification : int32_t {
        Right = 1,
        Centre = 2,
        AcrossMask = 3,
        Bottom = 4,
        Middle = 8,
        DownMask = 12,
        LastPageFull = 16,  // pages are counted from the end: what comes in there pushes the text up
    };

    int32_t leftMargin = 8;
    int32_t topMargin = 8;
    int32_t rightMargin = 8;
    int32_t bottomMargin = 8;
    int32_t lineSpacing = 0;
    int32_t characterSpacing = 0;  // only kept
    int32_t justification = 0;
    bool operator==(const TextFormat&) const = default;
};

// The room that characters take, by their codes.
struct GlyphSizes {
    int32_t GetWidth(char character) const { return widths[uint8_t(character)]; }
    int32_t GetWidth(std::string_view text) const;

    std::array<int32_t, 256> widths{};
    int32_t lineHeight = 0;
};

struct TextLine {
    int32_t start;  // the first character
    int32_t end;    // the one behind the last
    int32_t y;      // of the top on the surface
};

struct TextPage {
    int32_t firstLine;
    int32_t endLine;  // the one behind the last
};

// A text broken into lines, and these into pages. There is always one of each at least.
struct TextLayout {
    void LayOut(std::string_view text, const GlyphSizes& glyphs, const TextFormat& format, Size surface);

    std::vector<TextLine> lines;
    std::vector<TextPage> pages;

  private:
    void CountPagesFromEnd(int64_t lineStep, int64_t top, int64_t lastY);
};
