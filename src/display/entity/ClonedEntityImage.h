#pragma once

#include "display/entity/EntityImage.h"

// An image with pixels of its own, which may be drawn into and tinted: a copy of some images of a gallery. Archives
// hold the pixels. It counts its images from the first one copied.
class ClonedEntityImage : public EntityImage {
  public:
    // For an archive to fill.
    ClonedEntityImage() { galleryByName = false; }
    // Throws when there is no such gallery. An image count of 0 stands for all from the base image on. The owner links
    // it to the cameras.
    ClonedEntityImage(const FilePath& gallery, int32_t plane, Point position, uint32_t baseImage, uint32_t imageCount,
                      Size blockSize = {});

    const char* GetClassName() const override { return "ClonedEntityImage"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // False for old archives of Brinelings: from those, the images come as they are in their file.
    static bool HasPixels(const QuillarksArchive& archive);

    // Copies the images anew. Pose, tint and image count stay as they are.
    bool SetGallery(const FilePath& name, uint32_t newBaseImage, uint32_t newImageCount, bool resetPose) override;
    // In the gallery's file.
    uint32_t GetBaseImage() const override;
    // The pixels themselves are tinted.
    void ApplyTint() override {}

  private:
    void WritePixels(QuillarksArchive& archive) const;
    void ReadPixels(QuillarksArchive& archive);
    void ReadOldGallery(QuillarksArchive& archive);
};
