/*
 * Shows a rectangle of the world as a picture of fixed size, through a sprite that is registered
 * with the main camera. Creation, zooming and tracking all change the view's rectangle, and a
 * change of its size has to be followed by UpdateScale, so that the sprite still fills the
 * picture. On each tick a running pan goes first, and the tracked agent is followed only when no
 * pan moved the view. A metaroom is looked up by place, with a negative id for none.
 */
#include "display/cameras/RemoteCamera.h"

#include <algorithm>

#include "agents/Agent.h"
#include "common/ErrorReport.h"
#include "common/Numbers.h"
#include "display/cameras/CameraSprite.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "persistence/PersistentObjectFactory.h"
#include "world/map/MapRecords.h"

namespace {

const RegisterPersistent<RemoteCamera> registration("RemoteCamera");

}  // namespace

RemoteCamera::RemoteCamera() {
    hidesCameraShy = true;
    sprite->handler.isRemote = true;
    sprite->handler.hidesCameraShy = true;
}

RemoteCamera::RemoteCamera(const Rect& view, const Rect& picture, const std::string& backgroundName, int32_t plane)
    : RemoteCamera() {
    const Point corner = {view.left, view.top};
    position = corner;
    Create(view.right - view.left, view.bottom - view.top, backgroundName);
    frozen = false;
    sprite->plane = plane;
    sprite->SetBound(picture);
    pictureSize = {picture.right - picture.left, picture.bottom - picture.top};

    // The middle tells what is to be seen: near an edge, the corner lies next door.
    int32_t id =
        FindMetaRoomAt({(float(view.left) + float(view.right)) / 2, (float(view.top) + float(view.bottom)) / 2});
    // The corner is tried when the middle lies in no metaroom, and id 0 when that fails as well.
    if (id < 0) id = FindMetaRoomAt({float(corner.x), float(corner.y)});
    ShowMetaRoomWithId(std::max(id, 0), corner, false);
    MoveTo(corner);
    UpdateScale(78);
    Register();
}

RemoteCamera::~RemoteCamera() {
    // The main camera holds plain pointers to this camera and to its sprite, so both must be off
    // its lists before they are destroyed.
    GetMainCamera().RemoveRemoteCamera(*this);
    GetMainCamera().RemoveDrawable(sprite.get());
}

void RemoteCamera::Register() {
    GetMainCamera().AddRemoteCamera(*this);
    GetMainCamera().AddDrawable(sprite.get());
}

void RemoteCamera::UpdateScale(int32_t place) {
    // A view 400 wide in a picture 200 wide gives a scale of 0.5. Width and height are scaled
    // separately, so a picture of another shape stretches the view.
    const Vector2 scale = {float(pictureSize.width) / float(viewRect.right - viewRect.left),
                           float(pictureSize.height) / float(viewRect.bottom - viewRect.top)};
    if (!sprite->SetScale(scale))
        throw CameraException(BuildErrorMessage("display_engine", 17, "RemoteCamera::RemoteCamera"), place);
}

// True means that the metaroom exists: one without a background leaves the view unchanged and
// still gives true.
bool RemoteCamera::ShowMetaRoomWithId(int32_t id, Point newPosition, bool centre) {
    const MetaRoom* const metaRoom = FindMetaRoom(id);
    if (!metaRoom) return false;
    if (!metaRoom->background.empty()) ChangeMetaRoom(metaRoom->background, GetArea(*metaRoom), newPosition, 0, centre);
    return true;
}

// The amount is added to both width and height, so a positive one shows more of the world: 400 by
// 300 with -100 becomes 300 by 200. The picture keeps its size.
void RemoteCamera::Zoom(int32_t amount, Point centre) {
    // Reads viewRect when it is called, so the second call below centres by the new size.
    const auto moveToCentre = [&] {
        MoveTo({WrappingSubtract(centre.x, (viewRect.right - viewRect.left) / 2),
                WrappingSubtract(centre.y, (viewRect.bottom - viewRect.top) / 2)});
    };
    // A -1 in either coordinate counts as no centre. The present middle is then taken, and a
    // running pan goes on.
    if (centre.x == -1 || centre.y == -1) {
        centre = {viewRect.left + (viewRect.right - viewRect.left) / 2,
                  viewRect.top + (viewRect.bottom - viewRect.top) / 2};
    } else {
        EndPan();
        moveToCentre();
    }
    // In 64 bits, so that a large amount cannot overflow before the size is checked.
    const int64_t width = int64_t(viewRect.right) - viewRect.left + amount;
    const int64_t height = int64_t(viewRect.bottom) - viewRect.top + amount;
    const Size display = GetDisplaySize();
    if (width > 0 && height > 0 && width < display.width && height < display.height)
        viewSize = maximumSize = {int32_t(width), int32_t(height)};
    // Must come before the next two calls, which both read viewRect. A size refused above leaves
    // the old one, but the view has still moved to the given centre.
    UpdateViewRect();
    moveToCentre();
    UpdateScale(78);
}

// The user zooms the main view: that has nothing to do with what is shown here.
Size RemoteCamera::GetDisplaySize() const {
    return {GetDisplayEngine().GetLogicalWidth(), GetDisplayEngine().GetLogicalHeight()};
}

// The transition asked for is ignored, and 0 is passed on.
void RemoteCamera::StartTracking(const AgentHandle& agent, Size percentages, TrackingStyle style, int32_t) {
    Camera::StartTracking(agent, percentages, style, 0);
}

bool RemoteCamera::Refresh() {
    Render(true, true);
    return false;
}

// True only when the view was scrolled or another metaroom shown. Within the same metaroom it
// scrolls by the distance that IsTargetInRect reported, negated; otherwise it changes the
// metaroom.
bool RemoteCamera::FollowTrackedAgent() {
    if (!trackedAgent.IsValid()) return false;
    if (tracking.style == Flexible && !tracking.targetInside) return false;
    Point distance;
    if (IsTargetInRect(distance)) return false;
    const Vector2 centre = trackedAgent.AsAgent().GetCentreInWorld();
    const int32_t id = FindMetaRoomAt(centre);
    if (id < 0) return false;
    if (id == GetMetaRoomId()) {
        ScrollBy({-distance.x, -distance.y});
        return true;
    }
    // Only the Hard style follows the agent into the metaroom noted as the last one.
    if (tracking.style != Hard && id == tracking.lastMetaRoomId) return false;
    // With the agent in the middle: at the edge of the view it would be lost again at once.
    return ShowMetaRoomWithId(id, {RoundToInteger(centre.x), RoundToInteger(centre.y)}, true);
}

void RemoteCamera::Tick() {
    if (!StepPan(GetTickInterval())) FollowTrackedAgent();
    CheckTracking();
}

// When the position lies outside the metarooms, the origin of the background decides; the result
// may still be negative.
int32_t RemoteCamera::GetMetaRoomId() const {
    const int32_t id = FindMetaRoomAt({float(position.x), float(position.y)});
    if (id >= 0) return id;
    const Point origin = sprite->GetBackground().origin;
    return FindMetaRoomAt({float(origin.x), float(origin.y)});
}
