#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "display/cameras/Camera.h"
#include "display/scene/DrawableObject.h"

class MapImage;
class RemoteCamera;

// The view that fills the window.
class MainCamera : public Camera {
  public:
    MainCamera();
    ~MainCamera() override;

    const char* GetClassName() const override { return "MainCamera"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // --- Frames ---

    // Once for each frame: moves the view, if it may move, and draws it, if there is a reason to. False when it was not
    // drawn.
    bool Update(float milliseconds, bool mayMove, bool force);
    void Tick() override { Update(0, true, true); }
    // Neither updated nor drawn: before the program has started, and when it ends.
    void SetDisabled(bool isDisabled) { disabled = isDisabled; }
    bool IsDisabled() const { return disabled; }
    // As the user does with the wheel.
    void ScrollByUser(Point distance) {
        const Point before = position;
        ScrollBy(distance);
        if (position != before) scrolled = true;
    }
    // Scrolled by the user since the flag was last cleared.
    bool HasScrolled() const { return scrolled; }
    void ClearScrolled() { scrolled = false; }

    // As ChangeMetaRoom, and then the transition.
    void ChangeMetaRoomWithTransition(const std::string& newBackground, const Rect& metaRoom, Point newPosition,
                                      int32_t transition, bool centre);

    // --- The window ---

    // The size that the view needs at its zoom.
    Size GetWindowSize() const;
    // The point of the view, or its centre without one, stays where it is.
    void SetWorldZoom(float zoom, Point anchor = {-1, -1});
    void ZoomBy(float factor, Point anchor = {-1, -1});
    // What floats in front has its place as though it lay in the world, but its distance from the view's corner is in
    // pixels of the interface, which has its own scale. These give the point of the view that is seen at the same place
    // of the screen, and back.
    Vector2 InterfaceToView(Vector2 point) const;
    Vector2 ViewToInterface(Vector2 point) const;
    // What a pixel of the interface covers in the view.
    static float GetInterfacePixel();
    // All that the window shows of a layer in front of the world, in pixels of the view.
    FloatRect GetFrontArea(int32_t layer) const;
    Point ScreenToWorld(Point point) const;
    Vector2 ScreenToWorldF(Vector2 point) const;
    Point WorldToScreen(Vector2 point) const;

    // The user moves the world with the mouse.
    void StartDragging(Point mouse);
    void StopDragging() { dragging = false; }

    // --- What belongs to the view ---

    // Agents that keep their place in the view.
    void AddFloatingAgent(const AgentHandle& agent);
    void RemoveFloatingAgent(const AgentHandle& agent);
    // Each on the layer where it belongs by now. Once a tick.
    void RefreshFloatingAgents();

    // In a wrapping metaroom a line takes the shorter way round, unless it stands for something that goes the other
    // way.
    enum class LineWay { Shorter, AsGiven };
    // The part of the line that is in view, added to what is drawn; remove it before it goes. Null when there is none.
    std::unique_ptr<Line> CreateLine(Point from, Point to, const LineStyle& style, int32_t linePlane,
                                     LineWay way = LineWay::Shorter);

    // Remote cameras are on the list for as long as they exist.
    void AddRemoteCamera(RemoteCamera& camera);
    void RemoveRemoteCamera(RemoteCamera& camera);
    const std::vector<RemoteCamera*>& GetRemoteCameras() const { return remoteCameras; }

    // The doors of the map as lines. False when it could not be made.
    bool MakeMapImage();
    MapImage* GetMapImage() const { return mapImage.get(); }
    // With it, vehicles draw their cabins.
    void ShowDebugMap(bool on);
    bool ShowsDebugMap() const { return showsDebugMap; }

    bool fullscreen = false;  // as the user's settings keep it

  protected:
    // By directions of -1, 0 or 1: faster from tick to tick, and slower again once there is none.
    bool Scroll(Point direction, bool isFast, float milliseconds);

  private:
    void Move(float milliseconds);
    // True while the user scrolls, and until the view has come to rest.
    bool UpdateScrolling(float milliseconds);
    void ApplyDrag();
    void CheckWindowSize();

    std::vector<RemoteCamera*> remoteCameras;
    std::unique_ptr<MapImage> mapImage;
    bool showsDebugMap = false;
    Size lastWindowSize;
    bool disabled = true;
    bool scrolled = false;
    int32_t deviceGeneration = 0;  // of the display engine, when the view was last drawn
};

// Made when first asked for.
MainCamera& GetMainCamera();
