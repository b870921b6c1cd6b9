#pragma once

#include <cstdint>
#include <string>

class Gallery;
class TintManager;

// Writes a sprite file with all images as they are now: 32-bit ones as PNG data, others as the gallery holds them. Does
// nothing for a gallery without images, or with a damaged one. Throws File::FileException when the file cannot be
// written; an older file of that name is then untouched.
void SaveGallery(const Gallery& gallery, const std::string& path);

// Tints some images of a body's clothes, for all who show them; the last tint is forgotten. Images beyond the last one
// are left out. False when the gallery does not reach so far, or has no compressed images, which the user is told.
bool TintOverlayImages(Gallery& gallery, uint32_t first, uint32_t last, TintManager& tint);
