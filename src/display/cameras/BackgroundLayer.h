#pragma once

#include <cstdint>
#include <string>

#include "common/Geometry.h"
#include "display/galleries/SharedGallery.h"
#include "persistence/FilePath.h"

// The picture behind a metaroom, in square tiles, of which only those in view are drawn.
class BackgroundLayer {
  public:
    static constexpr int32_t TileSize = 128;

    // False, and without a picture, when the file cannot be shown. No name changes nothing.
    bool SetImage(const FilePath& file);
    const Gallery* GetImage() const { return image.get(); }
    // After a change of the picture or of the fields below.
    void UpdateSize();

    // The part of a surface that the background fills.
    Size GetVisibleSize(Size surface) const;
    void Draw() const;

    // --- Kept by the camera
    Point view;    // the place of its view on the background
    Point origin;  // of the background in the world
    Size area;     // that the background is to cover
    bool sizeFromImage = true;
    bool clipToImage = false;  // no larger than the picture, whatever the area
    bool wraps = false;
    int32_t wrapWidth = 0;  // after which it begins anew; 0 for its own

    // --- Worked out from the picture
    Size tileCount;
    Size pixelSize;  // 0: no limit

  private:
    void DrawRow(int32_t row, int32_t y, Size limit) const;

    GalleryShare image;
    std::string imagePath;
};
