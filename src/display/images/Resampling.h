#pragma once

#include <span>

#include "common/Geometry.h"

class Bitmap;

// Makes the image larger or smaller for good. Pixels are repeated or left out, never mixed: larger images grow by whole
// factors, smaller ones keep every n-th row and column. An image for which that is impossible stays as it is.
void ResampleBitmap(Bitmap& bitmap, float factor);
// The same for all images of an agent. They stay as they are when they would take too much memory.
void ResampleBitmaps(std::span<Bitmap> bitmaps, float factor);
// Can it be the size of an image that was made larger? Archives hold them.
bool IsPossibleImageSize(Size size);
