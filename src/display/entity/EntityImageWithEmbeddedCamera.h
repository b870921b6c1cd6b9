#pragma once

#include <memory>

#include "display/entity/EntityImage.h"

class RemoteCamera;

// A monitor: an image with a live view of the world in front of it, or a view alone when there is no gallery.
class EntityImageWithEmbeddedCamera : public EntityImage {
  public:
    // For an archive to fill.
    EntityImageWithEmbeddedCamera();
    // The view starts with the world at the image's position. Its picture is never larger than what it shows. Throws
    // when there is no such gallery, or no room for the picture.
    EntityImageWithEmbeddedCamera(const FilePath& gallery, int32_t plane, Point position, uint32_t baseImage, Size view,
                                  Size picture);
    ~EntityImageWithEmbeddedCamera() override;

    const char* GetClassName() const override { return "EntityImageWithEmbeddedCamera"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // The picture goes with the image.
    void SetPosition(Point newPosition) override;
    void SetPlane(int32_t newPlane) override;
    void SetFloating(int32_t value, const Agent* agent) override;
    // Puts the picture before the cameras when the image is linked to them, or takes it away.
    void UpdatePicture();

    RemoteCamera* GetCamera() const { return camera.get(); }

  private:
    bool NeedsGallery() const override { return false; }

    std::unique_ptr<RemoteCamera> camera;
};
