#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "common/MemoryMappedFile.h"
#include "display/engine/BitmapDrawing.h"
#include "display/images/CompressedBitmap.h"
#include "tests/display/SpriteBytes.h"
#include "tests/Support.h"

// A compressed image in a file that is mapped for reading.
struct MappedImage {
    explicit MappedImage(const SpriteImage& image) {
        file.Open(folder.Write("x.c16", MakeSpriteFile(3, {image})));
        file.Seek(6);
        bitmap.ReadHeader(file);
        bitmap.AttachPixels(file);
    }
    TestFolder folder;
    MemoryMappedFile file;
    CompressedBitmap bitmap;
};

// What is to be seen of an image of any kind, as 565 pixels.
inline std::vector<uint16_t> ShowPixels(Bitmap& image) {
    Bitmap picture;
    picture.SetSize(image.GetWidth(), image.GetHeight());
    picture.SetPixels(std::make_unique<uint16_t[]>(image.GetPixelCount()));
    DrawBitmapOntoBitmap(picture, {0, 0}, image);
    return {picture.GetPixels(), picture.GetPixels() + picture.GetPixelCount()};
}
