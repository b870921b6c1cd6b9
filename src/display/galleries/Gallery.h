#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "common/Exceptions.h"
#include "common/Geometry.h"
#include "persistence/PersistentObject.h"

class Bitmap;
class CompressedBitmap;
class MemoryMappedFile;

// What a gallery is made from. The extension of the name says what kind of images the file holds.
struct GallerySource {
    std::string name;  // with its path
    uint32_t firstImage = 0;
    uint32_t imageCount = 0;       // 0 for all from the first one on
    bool intoMemory = false;       // each image gets pixels of its own; else they stay in the mapped file
    bool bmpAsBackground = false;  // a picture is cut into tiles
    Size cellSize = {};            // for a picture that nothing else tells how to cut; 0 leaves it whole
};

// The images of one file: frames of a sprite, cells of a picture, tiles of a background. 16-bit pixels are always in
// the display engine's format, whatever the file has.
//
// Whoever shows an image shares in the images and in the mapped file behind them, so a gallery may let go of them at
// any time: nobody is left with pixels that are gone.
class Gallery : public PersistentObject {
  public:
    class GalleryException : public NumberedException<int32_t> {
      public:
        using NumberedException::NumberedException;
    };

    enum Kind : int32_t { PlainImages = 0, CompressedImages = 1, BackgroundTiles = 2 };

    // Empty, to be filled.
    Gallery();
    // Throws when there is no such file, or nothing that can be shown in it.
    explicit Gallery(const GallerySource& source);
    // Over a sprite file of the given size that lies in a block of shared memory, behind the block's first 8 bytes.
    Gallery(const std::string& name, const MemoryMappedFile& block, uint32_t size);
    ~Gallery() override;
    Gallery(const Gallery&) = delete;
    Gallery& operator=(const Gallery&) = delete;

    // From a world archive of an old version.
    bool Read(QuillarksArchive& archive) override;

    // --- Images ---

    // An image to show. For an index beyond the last image: a GalleryException in the standard dialect, else the first
    // one. Null when there are no images.
    std::shared_ptr<Bitmap> GetBitmap(uint32_t index) const;
    bool HasImages() const;
    // All images; of the two, at most one holds any.
    std::span<Bitmap> GetBitmaps() const;
    std::span<CompressedBitmap> GetCompressedBitmaps() const;
    // Is it one of these images?
    bool Owns(const std::shared_ptr<Bitmap>& bitmap) const;
    // New, empty plain images in place of all others.
    std::span<Bitmap> MakeBitmaps(uint32_t count);
    // Compressed ones without any colour.
    void MakeBlankImages(uint32_t count);

    // --- Loading ---

    // The images of a body part: compressed ones, copied into memory. Does nothing for the file that it was given last,
    // be it damaged. Shows a message for a file without compressed images. True when there are images then.
    bool InitBitmaps(const std::string& fileName);
    // The same from a file of 32-bit images. For one that is missing or damaged just false; nothing is loaded then.
    bool LoadPng32Mapped(const std::string& fileName);
    // Cuts a gallery that holds one whole picture into cells of this size, row by row. False when it is cut already or
    // the picture is smaller than one cell.
    bool SplitIntoCells(Size cell);
    // Takes up the file anew after it was replaced, and cuts a picture as before. Until then the old file stays mapped:
    // nothing has to be closed before. False for a gallery in memory, and when the file cannot be loaded: the old
    // images then stay.
    bool Reload();
    // Takes some images up from the mapped file again, without what was done to their pixels. False when there is none,
    // or no such image.
    bool RestoreImages(uint32_t first, uint32_t last);
    // Lets go of images and file.
    void Unload();
    // The same for good: the gallery answers to no file's name any more.
    void Discard();

    // --- What it holds ---

    std::string name;  // of the file, with its path
    Kind kind = PlainImages;
    uint32_t flags = 0;  // SpriteFileFlags, as they fit the images now
    uint32_t firstImage = 0;
    uint32_t imageCount = 0;
    bool loadIntoMemory = false;
    bool isBmp = false;
    bool awaitingSplit = false;  // holds a whole picture as its one image
    Size cellSize;               // of the last cut; 0 when never cut
    int32_t tilesAcross = 0;
    int32_t tilesDown = 0;

    // --- For those who keep galleries ---

    int32_t useCount = 1;  // by SharedGallery
    uint32_t ownerId = 0;  // of the creature whose whole body it holds

  private:
    struct Images;

    bool Load();
    bool LoadPicture();
    bool TakeMemoryOfPicture();
    bool LoadIntoMemory();
    bool LoadMapped(std::shared_ptr<Images> mapped);
    void SetImages(std::shared_ptr<Images> newImages);
    void ReadBitmaps(QuillarksArchive& archive, uint32_t count, bool havePixels);
    void CutIntoTiles(const uint16_t* picture, Size size);
    void CutIntoCells(const uint16_t* picture, Size size, Size cell, uint32_t firstCell, uint32_t count);
    void ConvertPixelFormat();

    std::shared_ptr<Images> images;
};

// As old archives name the gallery of an agent that had pixels of its own.
class ClonedGallery : public Gallery {
  public:
    const char* GetClassName() const override { return "ClonedGallery"; }
    bool Read(QuillarksArchive& archive) override;
};
