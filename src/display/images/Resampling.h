#pragma once

class Bitmap;

// Makes the image larger or smaller for good. Pixels are repeated or left out, never mixed: larger images grow by whole
// factors, smaller ones keep every n-th row and column. An image for which that is impossible stays as it is.
void ResampleBitmap(Bitmap& bitmap, float factor);
