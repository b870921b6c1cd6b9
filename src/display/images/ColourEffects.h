#pragma once

#include <cstddef>
#include <cstdint>

#include "display/images/TintManager.h"

// How the colours of an image change on the way to the screen, while its own pixels stay. A display engine that has no
// shaders for it applies the effects to a copy of the pixels, and keeps a texture for each that is in use.
struct ColourEffects {
    // To all pixels that are not transparent; alpha stays.
    void Apply(uint32_t* pixels, size_t count) const {
        if (!tint.neutral) tint.TintPixels(pixels, count);
    }
    bool ChangeNothing() const { return *this == ColourEffects(); }
    bool operator==(const ColourEffects&) const = default;

    TintParameters tint;
};
