#pragma once

#include "agents/parts/CompoundPart.h"

class EntityImageWithEmbeddedCamera;

// A live view of the world in front of an image.
class CameraPart : public CompoundPart {
  public:
    // For an archive to fill.
    CameraPart();
    // An empty gallery name leaves the view without an image around it. The picture is never larger than the view.
    // Throws when there is no such gallery, or a size is not above 0.
    CameraPart(const FilePath& gallery, int32_t firstImage, Vector2 offset, int32_t relativePlane, Size view,
               Size picture);
    ~CameraPart() override;

    const char* GetClassName() const override { return "CameraPart"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    void Show() override;
    void Hide() override;
    bool ShowPose(int32_t pose) override;
    Camera* GetCamera() const override;

  protected:
    FrontImages GetFrontImages() const override;

  private:
    void ShowPicture(bool isShown);

    std::unique_ptr<EntityImageWithEmbeddedCamera> cameraImage;
};
