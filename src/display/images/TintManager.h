#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "display/images/PixelFormats.h"
#include "persistence/PersistentObject.h"

// A tint as the colour formula uses it. Five amounts from 0 to 255 make it, each without effect at 128: red, green and
// blue are added, rotation moves the channels round (red to green to blue, from 128 on the other way), swap exchanges
// red and blue.
struct TintParameters {
    TintParameters() = default;
    TintParameters(int16_t red, int16_t green, int16_t blue, uint8_t rotation, uint8_t swap);

    // Tints every pixel that is not transparent; alpha stays.
    void TintPixels(uint32_t* pixels, size_t count) const;
    bool operator==(const TintParameters&) const = default;

    int32_t redOffset = 0;
    int32_t greenOffset = 0;
    int32_t blueOffset = 0;
    // The weights of each pair add up to 127, not 128. At an amount of 0 the complement wraps to 65535: stored images
    // were made so.
    uint16_t rotationFactor = 0;
    uint16_t rotationComplement = 127;
    uint16_t swapFactor = 0;
    uint16_t swapComplement = 127;
    // The amounts as they were given.
    int16_t rawRed = 128;
    int16_t rawGreen = 128;
    int16_t rawBlue = 128;
    uint8_t rawRotation = 128;
    uint8_t rawSwap = 128;
    // All amounts are 128: no tint at all. The formula itself would darken bright colours a little.
    bool neutral = true;
};

// The tinted value of each 16-bit pixel: 65,536 entries. Transparent stays transparent, and no colour becomes so.
std::vector<uint16_t> MakeTintTable(const TintParameters& tint, PixelFormat format);

// The five amounts as scripts ask for them and images store them; -1 each when there is no tint.
struct TintAmounts {
    int16_t red = -1;
    int16_t green = -1;
    int16_t blue = -1;
    int16_t rotation = -1;
    int16_t swap = -1;
    bool operator==(const TintAmounts&) const = default;
};

// A tint with its table for 16-bit images. The world keeps its numbered ones by value.
class TintManager : public PersistentObject {
  public:
    const char* GetClassName() const override { return "TintManager"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // Red, green and blue may lie outside 0 to 255; an archive keeps their low 8 bits.
    void BuildTintTable(int16_t red, int16_t green, int16_t blue, uint8_t rotation, uint8_t swap);

    const TintParameters& GetParameters() const { return parameters; }
    // Tints 16-bit pixels of the display engine's format.
    void TintPixels(std::span<uint16_t> pixels);

  private:
    std::vector<uint16_t> table;  // by the pixel's value; empty until it is worth its while
    size_t directCount = 0;       // of pixels tinted without it
    TintParameters parameters;
};
