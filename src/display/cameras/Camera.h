#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "agents/AgentHandle.h"
#include "common/Exceptions.h"
#include "common/Geometry.h"
#include "display/scene/WrapCopies.h"
#include "persistence/FilePath.h"
#include "persistence/PersistentObject.h"

class BackgroundLayer;
class CameraSprite;
class DrawableObject;
class EntityImage;
class Gallery;
class MetaRoom;

// A view of one metaroom: a rectangle of the world, what is drawn in it, and how it moves. All positions and sizes are
// in pixels of the world; the position is that of the view's top left corner.
//
// Every move ends in MoveTo, which keeps the view on the background, or inside a metaroom that wraps.
class Camera : public PersistentObject {
  public:
    class CameraException : public NumberedException<int32_t> {
      public:
        using NumberedException::NumberedException;
    };

    enum TrackingStyle : int32_t {
        Brittle = 0,   // tracking ends when the agent leaves the tracking rectangle
        Flexible = 1,  // rests while the user has moved the view away
        Hard = 2,      // the agent is never out of view
    };

    // Frozen, and without a background.
    Camera();
    ~Camera() override;
    Camera(const Camera&) = delete;
    Camera& operator=(const Camera&) = delete;

    const char* GetClassName() const override { return "Camera"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // The first background and size. Sizes of -1 follow the display. A background that does not exist is logged and
    // left out.
    void Create(int32_t width, int32_t height, const std::string& background);

    // --- View ---

    Point GetPosition() const { return position; }
    const Rect& GetViewRect() const { return viewRect; }
    // The display's size, no larger than the background or the maximum.
    virtual Size GetViewSize() const;
    // After a change of position, size or display.
    virtual void UpdateViewRect();
    // Takes up what may have changed in its metaroom. Before the view is drawn.
    void PrepareView();
    // The position nearest to the given one that the view may take.
    Point ClampPosition(Point wanted) const;
    // Is any of the area in view, that an object of the world covers? In a wrapping metaroom each of its copies counts.
    bool IsInView(const DrawableObject& object, const Rect& area) const;
    // In a wrapping metaroom, the copy of the point nearest to the centre of the view or to another x; else x itself.
    float WrapX(Vector2 point) const { return WrapX(point, (double(viewRect.left) + viewRect.right) / 2); }
    float WrapX(Vector2 point, double centre) const;
    // In a wrapping metaroom, the copy that lies in it.
    float FoldX(float x) const;
    // The middle of the view, which lies in its metaroom also when the view reaches beyond the seam.
    Point GetCentre() const;
    virtual int32_t GetMetaRoomId() const;
    // What bounds the view, in pixels of the world.
    virtual Size GetDisplaySize() const;
    // Of the metaroom on show.
    WrapBand FindWrapBand() const { return ::FindWrapBand(GetMetaRoomId()); }
    virtual bool IsRemote() const { return false; }

    // --- Backgrounds ---

    // Shows another metaroom, or another background of the same one. The rectangle holds the last column and row of its
    // pixels. A position of (0, 0) stands for its top left corner; with centre, the position is that of the view's
    // middle.
    virtual void ChangeMetaRoom(const std::string& background, const Rect& metaRoom, Point newPosition,
                                int32_t transition, bool centre);
    // That rectangle.
    static Rect GetArea(const MetaRoom& metaRoom);
    // From 1 to 6; any other number shows the new view at once.
    void PlayTransition(int32_t transition);
    const FilePath& GetBackground() const { return background; }
    // The picture of that name in whichever form there is one.
    static FilePath ResolveBackgroundFile(const std::string& name);
    // The background's gallery was loaded anew.
    void BackgroundReloaded(const Gallery& gallery);

    // --- Drawing ---

    // Draws the view now, unless the camera is frozen.
    void Render(bool fullRedraw, bool withoutPresenting);
    // Follows the tracked agent and sees to it that the view is drawn again. True when the view moved.
    virtual bool Refresh();
    void RequestRedraw() { needsRedraw = true; }
    void SetFrozen(bool isFrozen) { frozen = isFrozen; }
    // While a world loads.
    void SetDrawWithoutPresenting(bool on) { drawWithoutPresenting = on; }
    bool DrawsWithoutPresenting() const { return drawWithoutPresenting; }

    void AddDrawable(DrawableObject* drawable);
    void RemoveDrawable(DrawableObject* drawable);
    void AddEntityImage(EntityImage* image);
    // Also ends the tracking of its agent, when asked to.
    virtual void RemoveEntityImage(EntityImage* image, bool stopTracking);
    // After a change of its plane.
    void ReaddEntityImage(EntityImage* image);

    // --- Movement ---

    // Once for each tick of the world.
    virtual void Tick() {}
    void MoveTo(Point newPosition);
    void ScrollBy(Point distance);
    // Moves there smoothly, the shorter way round in a wrapping metaroom.
    void PanTo(Point target);
    // The view stays where it is by now.
    void EndPan();
    // As MoveTo, but whatever pan was under way is over.
    void JumpTo(Point newPosition);
    enum class Pan { Jump, Smooth, SmoothWhenVisible };
    void CentreOn(Point point, Pan pan);
    // Shows more of the world (a positive amount) or less. Only for remote cameras.
    virtual void Zoom(int32_t /*amount*/, Point /*centre*/) {}

    // The percentages of the view's size give the rectangle in which the agent may move about.
    virtual void StartTracking(const AgentHandle& agent, Size percentages, TrackingStyle style, int32_t transition);
    void StopTracking();
    const AgentHandle& GetTrackedAgent() const { return trackedAgent; }
    // Not during a pan. True when it moved the view, or changed the metaroom.
    virtual bool FollowTrackedAgent();
    // After the view has moved.
    void CheckTracking();

    // Whether the user may move the view.
    void SetInputEnabled(bool on) { inputEnabled = on; }
    bool IsInputEnabled() const { return inputEnabled; }

    CameraSprite& GetSprite() { return *sprite; }

  protected:
    struct Tracking {
        Size percentages{75, 75};
        TrackingStyle style = Brittle;
        bool targetInside = false;  // at the last check
        Point lastPosition;         // of the view, at the last check
        int32_t lastMetaRoomId = -1;
        int32_t transition = 0;
    };
    // A smooth move: steps for each tick, spread over the frames drawn in the meantime.
    struct Panning {
        Point velocity;
        Point remaining;
        Point travelled;
        Point spare{4, 4};  // only kept
        float stepTime = 0;
        Vector2 fractions;
    };
    // By the edges of the screen or by keys, faster and faster.
    struct Scrolling {
        Point speed;
        Point stepIndex;
        Point direction;
        float stepTime = 0;
        Vector2 fractions;
    };

    // Loads the background beside the old one and puts it in its place. False when that fails: nothing has changed
    // then.
    bool ShowMetaRoom(const std::string& newBackground, const Rect& metaRoom, Point newPosition, bool centre);
    // -1 for none, also without a world.
    static int32_t FindMetaRoomAt(Vector2 point);
    // Null for none, also without a world.
    static const MetaRoom* FindMetaRoom(int32_t id);
    // A stored background may lie elsewhere by now, or in another form.
    static FilePath ResolveStoredBackground(const FilePath& stored);
    void SetupWrap();
    // The numbers of one background, and its file. The second one is that of the metaroom on show before.
    static void WriteBackground(QuillarksArchive& archive, const BackgroundLayer& layer, const FilePath& file);
    void ReadBackground(QuillarksArchive& archive, BackgroundLayer& layer, FilePath& file);
    void ReadPlainBackground(QuillarksArchive& archive);
    void UpdateMetaRoomShader();
    void UpdateAgentShaders();
    // The length of a tick, in milliseconds.
    static float GetTickInterval();
    // How far the pan goes in the next tick.
    static int32_t ChoosePanStep(int32_t remaining, int32_t velocity, int32_t travelled);
    // True while a pan is in progress.
    bool StepPan(float milliseconds);
    // How far the pan has still to go: (0, 0) without one.
    Point GetPanLeft() const;
    // How far the view must move to have the agent inside the rectangle: (0, 0) when it is.
    bool IsTargetInRect(Point& distance) const;

    std::unique_ptr<CameraSprite> sprite;
    Point position;
    Rect viewRect;
    Size viewSize{-1, -1};
    Size maximumSize{-1, -1};
    FilePath background;
    FilePath previousBackground;
    Size storedBackgroundSize;  // as read from an archive

    AgentHandle trackedAgent;
    Tracking tracking;
    Panning panning;
    Scrolling scrolling;
    bool dragging = false;  // with the middle mouse button
    Point dragAnchor;
    std::vector<AgentHandle> floatingAgents;  // that keep their place in the view

    bool backgroundPending = false;  // loaded, but not shown yet
    bool frozen = true;
    bool needsRedraw = true;
    bool drawWithoutPresenting = false;
    bool hidesCameraShy = false;
    bool inputEnabled = true;
};
