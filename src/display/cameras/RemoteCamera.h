#pragma once

#include <cstdint>
#include <string>

#include "display/cameras/Camera.h"

// A view that is shown as a picture among the sprites of the main view, or kept as a photograph. It shows neither
// camera-shy objects nor other cameras' pictures.
class RemoteCamera : public Camera {
  public:
    // For an archive to fill.
    RemoteCamera();
    // A rectangle of the world, shown in a picture of any size and at any place. Throws a CameraException when the
    // display engine has no room for the picture.
    RemoteCamera(const Rect& view, const Rect& picture, const std::string& background, int32_t plane);
    // Takes the picture out of the main view.
    ~RemoteCamera() override;

    const char* GetClassName() const override { return "RemoteCamera"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // Puts the picture into the main view, unless it is there.
    void Register();
    Size GetPictureSize() const { return pictureSize; }

    // A centre of (-1, -1) leaves the view where it is.
    void Zoom(int32_t amount, Point centre) override;
    void StartTracking(const AgentHandle& agent, Size percentages, TrackingStyle style, int32_t transition) override;
    // Draws the picture at once.
    bool Refresh() override;
    // Also into other metarooms.
    bool FollowTrackedAgent() override;
    void Tick() override;
    int32_t GetMetaRoomId() const override;
    Size GetDisplaySize() const override;
    bool IsRemote() const override { return true; }

  private:
    // Fits the picture to the view's size. Throws as the constructor does.
    void UpdateScale(int32_t place);
    // With centre, the position is that of the view's middle.
    bool ShowMetaRoomWithId(int32_t id, Point newPosition, bool centre);

    Size pictureSize;
};
