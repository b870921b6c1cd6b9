#pragma once

#include <cstdint>
#include <memory>

class EntityImage;
class FilePath;
class QuillarksArchive;
class TintManager;

// An image draws from a gallery that it shares with others, or has pixels of its own. These put one sort in the place
// of the other: pose, effects and place stay, and the cameras go on showing it if they did before. All throw when the
// gallery's file is gone; nothing has changed then.

// With only the first image, animation and pose are gone. A tint stays, and so do lines and images on top.
void GiveOwnPixels(std::unique_ptr<EntityImage>& image, bool onlyFirst);
// Without a tint. Does nothing to an image that shares already.
void GiveSharedPixels(std::unique_ptr<EntityImage>& image);

// Goes on with another file: with all images there from the first one on, and the same pose if it has that. False, with
// nothing changed, for a file without images.
bool ReplaceGallery(EntityImage& image, const FilePath& file, uint32_t firstImage);

// Tints what is drawn from a shared gallery while it is drawn. An image with pixels of its own, or one that is to have
// only the image of its pose base from now on, is replaced by a copy with tinted pixels. Null takes the tint off.
void TintImage(std::unique_ptr<EntityImage>& image, TintManager* tint, bool onlyPoseBase);
// Leaves the first image alone, with tinted pixels.
void TintFirstImage(std::unique_ptr<EntityImage>& image, TintManager* tint);

// Old archives of Brinelings held tints beside the images. Reading gives false when there is none.
void WriteOldTint(QuillarksArchive& archive, const EntityImage* image);
bool ReadOldTint(QuillarksArchive& archive, TintManager& tint);
