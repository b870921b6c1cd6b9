#pragma once

#include "agents/parts/CompoundPart.h"

class Bitmap;
class ClonedEntityImage;

// The base of the interface parts that draw: they do so on a surface in front of their image, which is at first a copy
// of it.
class UIPart : public CompoundPart {
  public:
    ~UIPart() override;

    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    void OnImageChanged() override;
    // Tints what is drawn on the surface for good.
    void Tint(TintManager* tint, bool currentFrameOnly) override;

    // What is drawn on; null when there is nothing.
    Bitmap* GetSurface() const;
    ClonedEntityImage* GetSurfaceImage() const { return surfaceImage.get(); }

  protected:
    // For an archive to fill.
    explicit UIPart(int32_t flags);
    // Throws when there is no such gallery.
    UIPart(int32_t flags, const FilePath& gallery, int32_t firstImage, Vector2 offset, int32_t relativePlane);

    FrontImages GetFrontImages() const override;
    // What is on the surface, anew.
    virtual void Redraw() {}
    // The surface is as large as the first image. Packages may bring another one, also between two runs. False when
    // nothing has changed.
    bool FitSurface();
    // Once all is read: does the surface lack what was drawn on it?
    bool IsSurfaceNew(const QuillarksArchive& archive);

  private:
    std::unique_ptr<ClonedEntityImage> surfaceImage;
};
