#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// Turns checkerboards of opaque and transparent pixels, by which 16-bit images show half-transparent areas, into real
// transparency. An engine keeps one filter: its buffers are used again.
class DitherFilter {
  public:
    // Changes the 32-bit pixels in place; false when it left them alone. First decides whether the image is dithered at
    // all, so that thin details stay as they are; with mode 1 that is known already.
    bool Apply(std::vector<uint32_t>& pixels, int32_t width, int32_t height, int32_t mode);

  private:
    void BuildRowMasks(const std::vector<uint32_t>& pixels);
    uint64_t FindCheckerPixels(int32_t row, size_t word) const;
    bool IsDithered();

    int32_t width = 0;
    int32_t height = 0;
    size_t wordsInRow = 0;
    std::vector<uint64_t> rowMasks;   // a bit for each pixel, set when it is opaque
    std::vector<int32_t> tileCounts;  // the checker pixels of each tile
    std::vector<uint32_t> copy;       // the pixels before the conversion
};
