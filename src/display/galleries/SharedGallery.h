#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "common/Geometry.h"

class Gallery;
struct GallerySource;

// All galleries, each made once for all who show its images. Main thread only.

// Gives back what the functions below have given. Does nothing for a gallery that they do not know.
void ReleaseGallery(Gallery* gallery);

struct GalleryReleaser {
    void operator()(Gallery* gallery) const { ReleaseGallery(gallery); }
};
// A share in a gallery, given back when it goes.
using GalleryShare = std::unique_ptr<Gallery, GalleryReleaser>;

// The gallery of a file with its path. The best form of the file counts: .s32 goes before .c16, that before .s16, and a
// .bmp serves when there is nothing else. Null for a file without images; throws when there is no such file.
GalleryShare AcquireGallery(const std::string& name, bool asBackground = false);
// A gallery of its own for one user, who may change the pixels. A picture is cut as others show it, else into cells of
// the given size.
GalleryShare CreatePrivateGallery(const std::string& name, uint32_t firstImage = 0, uint32_t imageCount = 0,
                                  Size cellSize = {});
// The same for a gallery that was read from an archive.
GalleryShare RegisterAnonymousGallery(std::unique_ptr<Gallery> gallery);

// In any form; letter case does not count. Without a directory, a file of that name in any of them.
bool IsImageFileInUse(const std::string& path);
// In lower case and with "/", with or without the directory.
std::string NormaliseImagePath(const std::string& path, bool withDirectory);
std::string StripExtension(const std::string& path);

// The shared galleries by key: the name of the file, but another one for a picture that is cut into tiles.
const std::map<std::string, std::unique_ptr<Gallery>>& GetSharedGalleries();
std::string MakeGalleryKey(const std::string& name, bool asBackground);
// Another file stands for the images of a shared gallery from now on; it has yet to reload. False when that file has a
// gallery already.
bool SetGalleryFile(Gallery& gallery, const std::string& name);

// Whole bodies are found by their names too. They stay with the CreatureGallery that made them, which takes them out
// again.
void AddCreatureGallery(Gallery& gallery, const std::string& name);
void RemoveCreatureGallery(Gallery& gallery);

// Where creature galleries keep their files.
const std::string& GetCreatureGalleryDirectory();
void SetCreatureGalleryDirectory(const std::string& directory);
void DeleteCreatureGalleryFiles();

// Destroys all that is left, in use or not: for the end of the program.
void DestroyAllGalleries();

namespace SharedGallery {

// A new gallery that nobody shares yet, of the best form of the file and in the display engine's pixel format.
std::unique_ptr<Gallery> DoCreateGallery(GallerySource source);

}  // namespace SharedGallery
