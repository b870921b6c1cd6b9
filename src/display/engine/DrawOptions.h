#pragma once

#include <cstdint>
#include <optional>

#include "common/Geometry.h"

// How a sprite is placed and drawn. A flag switches on the values that stand with it.
struct DrawOptions {
    bool mirror = false;  // left to right
    bool flip = false;    // upside down

    // An explicit size goes before a factor. Values that are not positive leave the image its own size.
    bool sized = false;
    int32_t targetWidth = 0;
    int32_t targetHeight = 0;
    bool scaled = false;
    float scale = 1;

    // In degrees, clockwise; about the centre, or about a point of the image.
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

    // A line around the image's shape, from 1 to 16 pixels thick.
    bool outlined = false;
    int32_t outlineRadius = 1;
    uint8_t outlineRed = 0;
    uint8_t outlineGreen = 0;
    uint8_t outlineBlue = 0;

    bool operator==(const DrawOptions&) const = default;
    int32_t GetAngle() const { return rotation % 360; }
    // Turned, scaled, with a shadow or an outline: what is drawn is not where the plain image would be.
    bool ChangesExtent() const { return rotation != 0 || scaled || sized || shadowed || outlined; }
    // As large as the image is drawn, before it is turned.
    Vector2 GetDrawnSize(Size image) const;
    // The size of the box around the turned image.
    Vector2 GetTurnedSize(Size image) const;
    // How far turning about the pivot moves the image's centre.
    Vector2 GetPivotShift(Size image) const;
    int32_t GetOutlineRadius() const;
};

// Alpha for a transparency.
uint8_t GetOpacity(int32_t transparency);

// Where the image goes: it is scaled into the area and turned about the area's centre. Nothing for a size that cannot
// be drawn. The turned image fills a box whose top left corner is the position.
std::optional<FloatRect> PlaceSprite(Point position, Size image, const DrawOptions& options);

// The other way round: which place of the image is drawn at a point, counted from the position. Nothing outside.
std::optional<Vector2> FindImagePoint(Vector2 point, Size image, const DrawOptions& options);

// An outline can be stamped, once for each neighbour within its radius, or grown in two passes over pictures of their
// own. Gives how many pixels growing saves, if any: it is worth the trouble from about the size of the screen on.
float GetOutlineSaving(Size image, const DrawOptions& options);
