#pragma once

#include <cstdint>

#include "common/Geometry.h"

class Bitmap;
struct LineStyle;

// Texts, graphs and interface pictures are put together in bitmaps, without the display engine's device.

// Copies all of the source, transparent pixels too, if it fits into the destination there; else nothing happens. With
// one of the 565 colours given, every pixel becomes one of them: the first where the source is clear.
void DrawBitmapOntoBitmap(Bitmap& destination, Point position, Bitmap& source, uint16_t clearColour = 0,
                          uint16_t setColour = 0);
// The same, but the destination keeps what it shows wherever the source covers less.
void DrawBitmapOverBitmap(Bitmap& destination, Point position, Bitmap& source);

// A solid line, whatever the style says of dashes.
void DrawLineOntoBitmap(Bitmap& bitmap, Point from, Point to, const LineStyle& style);
