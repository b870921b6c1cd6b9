#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "common/Geometry.h"

class Gallery;
class TintManager;
struct TintAmounts;

// Tinted copies of galleries, above all of fonts: the image of a character is the one at its code less 32. Main thread
// only.

// The number of the copy, made when there is none. Look it up for every redraw: a copy that was long out of use gives
// its number to another.
int32_t FindOrAddTintedGallery(const std::string& name, const TintAmounts& tint);
// Null when the gallery could not be made.
Gallery* GetTintedGallery(int32_t index);

// Of a text on one line, with so many pixels behind each character.
Size MeasureText(std::string_view text, int32_t index, uint8_t spacing);

// After a file of images was replaced.
void RebuildTintedGalleries(const std::string& fileName);
// Forgets all copies; their numbers are then free.
void ClearTintedGalleries();

// Tints all images of a gallery for good.
void TintGallery(Gallery& gallery, TintManager& tint);
// The name of the file in lower case, without directory and extension.
std::string FileStem(std::string_view path);
