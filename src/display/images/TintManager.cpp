/*
 * Changes colours by one formula that works on 32-bit pixels; 16-bit pixels are widened, tinted
 * and packed again in batches. A TintManager does this directly for few pixels and, once enough
 * have passed, makes a table by the same route and looks values up from then on, so both ways give
 * the same colours. New amounts throw the table away. An archive gets just the five amounts, from
 * which the rest is derived again.
 */
#include "display/images/TintManager.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>

#include "display/engine/DisplayEngine.h"
#include "display/images/PixelFormats.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<TintManager> registration("TintManager");

constexpr size_t tableSize = 65536;

// The one formula of all tints. Sums and products wrap at 32 bits where a complement is 65535.
template <bool forward>
inline uint32_t ApplyFormula(const TintParameters& tint, uint32_t pixel) {
    const auto shift = [](uint32_t channel, int32_t offset) {
        return uint32_t(std::min(std::max(int32_t(channel) + offset, 0), 255));
    };
    const uint32_t red = shift(pixel & 255, tint.redOffset);
    const uint32_t green = shift(pixel >> 8 & 255, tint.greenOffset);
    const uint32_t blue = shift(pixel >> 16 & 255, tint.blueOffset);

    // Shifting by 7 divides by 128. An amount of 192 gives the weights 63 and 64: pure red 255
    // then leaves 255 * 63 >> 7 = 125 in red and brings 255 * 64 >> 7 = 127 to blue.
    const auto rotate = [&](uint32_t own, uint32_t next, uint32_t previous) {
        return (own * tint.rotationComplement + (forward ? next : previous) * tint.rotationFactor) >> 7;
    };
    const uint32_t rotatedRed = rotate(red, green, blue);
    const uint32_t rotatedGreen = rotate(green, blue, red);
    const uint32_t rotatedBlue = rotate(blue, red, green);

    // The rotated values come in unclamped and may exceed 255. The sum is read as signed, so one
    // that wraps into the negative half ends as 0, not 255.
    const auto swap = [&](uint32_t own, uint32_t other) {
        const int32_t sum = int32_t(own * tint.swapComplement + other * tint.swapFactor);
        return uint32_t(std::min(std::max(sum >> 7, 0), 255));
    };
    return MakePixel(swap(rotatedRed, rotatedBlue), std::min(rotatedGreen, 255u), swap(rotatedBlue, rotatedRed),
                     pixel >> 24);
}

template <bool forward>
void ApplyToAll(const TintParameters& tint, uint32_t* pixels, size_t count) {
    // Without a branch, so that the compiler makes vector instructions of it.
    for (size_t i = 0; i < count; ++i) {
        const uint32_t pixel = pixels[i];
        const uint32_t tinted = ApplyFormula<forward>(tint, pixel);
        pixels[i] = IsTransparent(pixel) ? pixel : tinted;
    }
}

// No colour may become the transparent 0, and 0 stays what it is.
void TintValues(const TintParameters& tint, PixelFormat format, std::span<uint16_t> values) {
    if (tint.neutral) return;
    const bool is565 = format == PixelFormat::Rgb565;
    std::array<uint32_t, 256> pixels;
    for (; !values.empty(); values = values.subspan(std::min(values.size(), pixels.size()))) {
        const std::span<uint16_t> some = values.first(std::min(values.size(), pixels.size()));
        for (size_t i = 0; i < some.size(); ++i)
            pixels[i] = is565 ? ExpandOpaque565(some[i]) : ExpandOpaque555(some[i]);
        tint.TintPixels(pixels.data(), some.size());
        for (size_t i = 0; i < some.size(); ++i) {
            // A colour that packs to 0 becomes 1, the lowest value that is not transparent.
            const auto tinted = std::max<uint16_t>(is565 ? Pack565(pixels[i]) : Pack555(pixels[i]), 1);
            // The top bit of a 555 pixel means nothing.
            const bool isColour = some[i] != 0 && (is565 || some[i] < tableSize / 2);
            some[i] = isColour ? tinted : some[i];
        }
    }
}

}  // namespace

// The complements read the factors, which must therefore be declared before them in the struct. An
// amount of 64 gives the factor 64 and the complement 63, one of 255 gives 127 and 0.
TintParameters::TintParameters(int16_t red, int16_t green, int16_t blue, uint8_t rotation, uint8_t swap)
    : redOffset(red - 128),
      greenOffset(green - 128),
      blueOffset(blue - 128),
      rotationFactor(uint16_t(std::abs(rotation - 128))),
      rotationComplement(uint16_t(127 - rotationFactor)),
      swapFactor(uint16_t(std::abs(swap - 128))),
      swapComplement(uint16_t(127 - swapFactor)),
      rawRed(red),
      rawGreen(green),
      rawBlue(blue),
      rawRotation(rotation),
      rawSwap(swap),
      neutral(red == 128 && green == 128 && blue == 128 && rotation == 128 && swap == 128) {}

// The factor has lost its sign, so the direction comes from the raw amount. It is chosen once
// here, outside the loop over the pixels.
void TintParameters::TintPixels(uint32_t* pixels, size_t count) const {
    if (rawRotation >= 128)
        ApplyToAll<true>(*this, pixels, count);
    else
        ApplyToAll<false>(*this, pixels, count);
}

void TintManager::BuildTintTable(int16_t red, int16_t green, int16_t blue, uint8_t rotation, uint8_t swap) {
    parameters = TintParameters(red, green, blue, rotation, swap);
    table.clear();
    directCount = 0;
}

std::vector<uint16_t> MakeTintTable(const TintParameters& tint, PixelFormat format) {
    std::vector<uint16_t> table(tableSize);
    // Each entry starts as its own index and is tinted in place, so table[pixel] is the tinted
    // pixel.
    std::iota(table.begin(), table.end(), uint16_t(0));
    TintValues(tint, format, table);
    return table;
}

void TintManager::TintPixels(std::span<uint16_t> pixels) {
    const PixelFormat format = GetDisplayEngine().GetPixelFormat();
    if (table.empty()) {
        // The letters of a font have fewer pixels than the table has.
        directCount += pixels.size();
        // This call counts too: a first 10,000 pixels are tinted directly, and another 10,000 make
        // 20,000, beyond the limit of 16,384, so the table is made for them.
        if (directCount < tableSize / 4) return TintValues(parameters, format, pixels);
        table = MakeTintTable(parameters, format);
    }
    for (uint16_t& pixel : pixels) pixel = table[pixel];
}

bool TintManager::Write(QuillarksArchive& archive) const {
    archive.Write(uint32_t(1));
    archive.Write(uint8_t(parameters.rawRed));
    archive.Write(uint8_t(parameters.rawGreen));
    archive.Write(uint8_t(parameters.rawBlue));
    archive.Write(parameters.rawRotation);
    archive.Write(parameters.rawSwap);
    return true;
}

bool TintManager::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    const auto version = archive.Get<uint32_t>();
    if (version != 1 && version != 2) return true;
    if (version == 2) {  // with a table, made anew here
        uint8_t skipped[4096];
        // These bytes must be consumed for the amounts to come next: 10,000 of them go as 4096,
        // 4096 and 1808.
        for (auto left = archive.Get<uint32_t>(); left > 0;) {
            const uint32_t count = std::min<uint32_t>(left, sizeof skipped);
            archive.ReadBytes(skipped, count);
            left -= count;
        }
    }
    // Read one by one into variables, because the order in which arguments are evaluated is
    // unspecified; the call below may contain just one read.
    const auto red = archive.Get<uint8_t>();
    const auto green = archive.Get<uint8_t>();
    const auto blue = archive.Get<uint8_t>();
    const auto rotation = archive.Get<uint8_t>();
    BuildTintTable(red, green, blue, rotation, archive.Get<uint8_t>());
    return true;
}
