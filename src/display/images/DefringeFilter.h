#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// Removes the dark fringe of 16-bit images. Outline pixels that are darker copies of the colour just inside them get
// that colour and become partly transparent. The transparent pixels around the image take the colour of their
// neighbours. So neither shows when the image is scaled. An engine keeps one filter: its buffers are used again.
class DefringeFilter {
  public:
    // Changes the 32-bit pixels in place.
    void Apply(std::vector<uint32_t>& pixels, int32_t width, int32_t height);

  private:
    struct Change {
        size_t at;
        uint32_t pixel;
    };
    size_t GetIndex(int32_t x, int32_t y) const;
    void CopyWithMargin(const std::vector<uint32_t>& pixels, int32_t width, int32_t height);
    void FindExterior(int32_t width, int32_t height);
    void FindFringe(int32_t width, int32_t height);
    bool HasExteriorNeighbour(size_t at) const;
    int32_t FindInnerBrightness(size_t at) const;
    uint32_t BlendNeighbours(size_t at) const;

    // The margin is wide enough for every look at a neighbour.
    ptrdiff_t stride = 0;
    std::vector<uint32_t> copy;
    std::vector<uint8_t> places;   // for each pixel of the copy, what it belongs to
    std::vector<size_t> exterior;  // the transparent pixels that are connected to the border
    std::vector<Change> fringe;
};
