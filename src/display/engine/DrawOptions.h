#pragma once

#include <cstdint>

// How a sprite is placed and drawn. A flag switches on the values that stand with it.
struct DrawOptions {
    bool mirror = false;  // left to right
    bool flip = false;    // upside down

    // The drawn size: an explicit one goes before a factor. Values that are not positive leave the image's own size.
    bool sized = false;
    int32_t targetWidth = 0;
    int32_t targetHeight = 0;
    bool scaled = false;
    float scale = 1;

    // In degrees, clockwise, about the centre or about a point of the image.
    uint16_t rotation = 0;
    bool pivoted = false;
    float pivotX = 0;
    float pivotY = 0;

    // From 0, opaque, to 256, invisible.
    bool faded = false;
    int32_t transparency = 0;

    // A black copy behind the image, at its place minus the offset.
    bool shadowed = false;
    int32_t shadowTransparency = 0;
    int32_t shadowOffsetX = 0;
    int32_t shadowOffsetY = 0;

    // A line around the image's shape, 1 to 16 pixels thick.
    bool outlined = false;
    int32_t outlineRadius = 1;
    uint8_t outlineRed = 0;
    uint8_t outlineGreen = 0;
    uint8_t outlineBlue = 0;
};
