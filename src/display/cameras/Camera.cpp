/*
 * Keeps a rectangular view of one metaroom, decides where it may stand, and has it drawn with its
 * background, sprites and shaders. A new background is loaded into the hidden layer and swapped
 * in, which leaves it pending: until ChangeMetaRoom or PlayTransition clears that, Render draws
 * only without presenting. Before each drawing PrepareView renews the wrap settings, moves the
 * view to its own position again so that it is kept within its limits, and sets the metaroom's
 * shader.
 */
#include "display/cameras/Camera.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iostream>

#include "agents/Agent.h"
#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "common/Numbers.h"
#include "common/UserSettings.h"
#include "display/cameras/CameraSprite.h"
#include "display/engine/DisplayEngine.h"
#include "display/entity/EntityImage.h"
#include "display/scene/Sprite.h"
#include "persistence/PersistentObjectFactory.h"
#include "platform/TextEncoding.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

const RegisterPersistent<Camera> registration("Camera");

// Without a background nothing else bounds the view.
constexpr int32_t endOfWorld = 1 << 29;

// Mostly a script has mistyped it: its author looks at the terminal.
void ReportMissingBackground(const std::string& name) {
    const std::string message =
        "The background \"" + name + "\" is missing or damaged: the window shows none, or the old one";
    FlightRecorder::Log(FlightRecorder::Error, "%s", message);
    std::cerr << platform::EnsureUtf8(message) << std::endl;
}

}  // namespace

Camera::Camera() : sprite(std::make_unique<CameraSprite>(*this)) {}
// Defined here, where CameraSprite is complete: the header only declares it, and unique_ptr needs
// the whole type to delete it.
Camera::~Camera() = default;

void Camera::Create(int32_t width, int32_t height, const std::string& backgroundName) {
    if (!backgroundName.empty()) {
        background = ResolveBackgroundFile(backgroundName);
        if (!background.Exists()) {
            FlightRecorder::Log(FlightRecorder::Always,
                                "Camera::Create: default background '%s' not found, starting without one",
                                background.GetFullPath());
            background = {};
        }
    }
    BackgroundLayer& layer = sprite->GetBackground();
    layer.origin = {};
    layer.view = position;
    if (layer.SetImage(background)) {
        layer.sizeFromImage = true;
        layer.UpdateSize();
    }
    viewSize = maximumSize = {width, height};
    UpdateViewRect();
}

// --- View ---

Size Camera::GetDisplaySize() const {
    return GetDisplayEngine().GetSurfaceSize();
}

Size Camera::GetViewSize() const {
    const Size visible = sprite->GetBackground().GetVisibleSize(GetDisplaySize());
    // One size of -1 is enough to drop the maximum in both directions.
    if (maximumSize.width == -1 || maximumSize.height == -1) return visible;
    const auto limit = [](int32_t length, int32_t maximum) {
        // A length of 0 means that nothing is known to limit it, so the maximum counts: with a
        // maximum of 640, lengths of 800, 500 and 0 give 640, 500 and 640.
        return maximum < length || length == 0 ? maximum : length;
    };
    return {limit(visible.width, maximumSize.width), limit(visible.height, maximumSize.height)};
}

void Camera::UpdateViewRect() {
    const Size size = GetViewSize();
    // With a maximum of -1 viewSize is left alone, and only viewRect follows the display.
    if (maximumSize.width != -1 && maximumSize.height != -1) viewSize = size;
    viewRect = {position.x, position.y, position.x + size.width, position.y + size.height};
    sprite->handler.view = viewRect;
    BackgroundLayer& layer = sprite->GetBackground();
    layer.view = {position.x - layer.origin.x, position.y - layer.origin.y};
}

Point Camera::ClampPosition(Point wanted) const {
    const BackgroundLayer& layer = sprite->GetBackground();
    const Point origin = layer.origin;
    const Size size = GetViewSize();
    // A background at 100 that is 1000 long lets a view of 800 stand from 100 to 300, so 500
    // becomes 300. When the view is longer than the background, the outer max wins and the view
    // stands at the start. The sums are made in 64 bits, so that places near the ends of the range
    // do not overflow.
    const auto clamp = [](int64_t place, int64_t first, int64_t length, int64_t view) {
        if (length == 0) return int32_t(std::clamp<int64_t>(place, -endOfWorld, endOfWorld));
        return int32_t(std::max(std::min(place, first + length - view), first));
    };
    const WrapBand band = FindWrapBand();
    // A wrapping metaroom has no left or right edge to stop at: the place is folded back into the
    // band instead. The height is limited in either case.
    wanted.x = band.Wraps() ? band.Fold(wanted.x) : clamp(wanted.x, origin.x, layer.pixelSize.width, size.width);
    wanted.y = clamp(wanted.y, origin.y, layer.pixelSize.height, size.height);
    return wanted;
}

bool Camera::IsInView(const DrawableObject& object, const Rect& area) const {
    const DrawableObjectHandler& handler = sprite->handler;
    const WrapCopies copies = handler.FindCopies(object, area);
    const int64_t shift = copies.first * handler.wrap.period;
    // A first copy after the last one means that there is none. Otherwise the area is tested where
    // the first copy lies, and edges that just touch count as in view.
    return copies.first <= copies.last && area.left + shift <= handler.view.right &&
           area.right + shift >= handler.view.left && area.top <= handler.view.bottom &&
           area.bottom >= handler.view.top;
}

float Camera::WrapX(Vector2 point, double centre) const {
    const WrapBand band = FindWrapBand();
    if (!band.Wraps()) return point.x;
    const int32_t id = FindMetaRoomAt(point);
    // A point in another metaroom has no copies in this one and stays as it is. A point in no
    // metaroom at all (-1) is still wrapped.
    if (id >= 0 && id != GetMetaRoomId()) return point.x;
    return float(band.FindNearest(point.x, centre));
}

float Camera::FoldX(float x) const {
    const MetaRoom* const metaRoom = FindMetaRoom(GetMetaRoomId());
    return metaRoom && metaRoom->wraps ? metaRoom->FoldX(x) : x;
}

Point Camera::GetCentre() const {
    // Half the width is added to the left edge, rather than halving the sum of both edges, which
    // could overflow far out.
    return {FindWrapBand().Fold(viewRect.left + (viewRect.right - viewRect.left) / 2),
            viewRect.top + (viewRect.bottom - viewRect.top) / 2};
}

int32_t Camera::GetMetaRoomId() const {
    return theWorld ? theWorld->GetMap().GetCurrentMetaRoomId() : -1;
}

const MetaRoom* Camera::FindMetaRoom(int32_t id) {
    return theWorld ? theWorld->GetMap().GetMetaRoom(id) : nullptr;
}

int32_t Camera::FindMetaRoomAt(Vector2 point) {
    int32_t id = -1;
    return theWorld && theWorld->GetMap().FindMetaRoomAtPoint(point.x, point.y, id) ? id : -1;
}

Rect Camera::GetArea(const MetaRoom& metaRoom) {
    // A script may put a metaroom anywhere. Nothing that is shown lies as far out as that, and no distance overflows.
    static constexpr int64_t farthest = 1'000'000'000;
    const auto place = [](int64_t value) { return int32_t(std::clamp(value, -farthest, farthest)); };
    const int64_t left = RoundToInteger(metaRoom.bounds.left);
    const int64_t top = RoundToInteger(metaRoom.bounds.top);
    // The last column is part of the rectangle: a left edge of 100 and a width of 1000 give 1099.
    // Each edge is limited on its own, after the sum was made in 64 bits.
    return {place(left), place(top), place(left + RoundToInteger(metaRoom.width) - 1),
            place(top + RoundToInteger(metaRoom.height) - 1)};
}

void Camera::SetupWrap() {
    const WrapBand band = FindWrapBand();
    sprite->handler.wrap = band;
    // Both layers get the same settings, so they hold whichever of the two is on show after a
    // swap.
    for (BackgroundLayer* const layer : {&sprite->GetBackground(), &sprite->GetHiddenBackground()}) {
        layer->wraps = band.Wraps();
        layer->wrapWidth = band.period;
    }
}

// --- Backgrounds ---

FilePath Camera::ResolveBackgroundFile(const std::string& name) {
    std::string stem = name;
    ToLowerInPlace(stem);
    // The order decides when a picture exists in several forms: the first one found wins. If there
    // is none, the name ending in .blk is returned all the same, so callers must be ready for a
    // file that does not exist.
    for (const char* const extension : {".blk32", ".blk", ".bmp"})
        if (FilePath file(stem + extension, BackgroundsDirectory); file.Exists()) return file;
    return FilePath(stem + ".blk", BackgroundsDirectory);
}

FilePath Camera::ResolveStoredBackground(const FilePath& stored) {
    const std::string& name = stored.GetName();
    if (name.empty() || stored.Exists()) return stored;
    const size_t dot = name.rfind('.');
    // A dot counts only with something on both sides of it: "hill.bmp" is looked up as "hill",
    // while "hill." and ".bmp" keep their whole name. The stored file comes back unchanged when no
    // form of it is found.
    const bool hasExtension = dot != std::string::npos && dot > 0 && dot + 1 < name.size();
    const FilePath found = ResolveBackgroundFile(hasExtension ? name.substr(0, dot) : name);
    return found.Exists() ? found : stored;
}

bool Camera::ShowMetaRoom(const std::string& newBackground, const Rect& metaRoom, Point newPosition, bool centre) {
    const FilePath file = ResolveBackgroundFile(newBackground);
    // Loading into the hidden layer leaves the one on show untouched if the file turns out to be
    // unusable.
    BackgroundLayer& layer = sprite->GetHiddenBackground();
    if (!layer.SetImage(file)) {
        ReportMissingBackground(newBackground);
        return false;
    }
    layer.origin = {metaRoom.left, metaRoom.top};
    layer.area = {metaRoom.right - metaRoom.left, metaRoom.bottom - metaRoom.top};
    layer.sizeFromImage = false;
    layer.clipToImage = true;
    layer.UpdateSize();
    const BackgroundLayer& shown = sprite->GetBackground();
    // Compared before the swap, while the old and the new layer are still in their own places.
    const bool isSameMetaRoom = shown.origin == layer.origin && shown.area == layer.area;
    sprite->SwapBackgrounds();
    previousBackground = background;
    background = file;
    backgroundPending = true;

    const Point positionBefore = position;
    // A remote camera belongs to the metaroom where it stands. Not to the one that it comes from: that may wrap.
    position = layer.origin;
    needsRedraw = true;
    // The wrap settings come before the view's size is asked for below, because a layer that wraps
    // does not limit the width.
    SetupWrap();
    if (newPosition == Point{}) {
        newPosition = layer.origin;
    } else if (centre) {
        const Size size = GetViewSize();
        // With a view 800 wide, a wanted middle of 1000 gives a left edge of 600. MoveTo then
        // corrects a place too near the edge.
        newPosition = {newPosition.x - size.width / 2, newPosition.y - size.height / 2};
    }
    MoveTo(newPosition);
    // Before another picture of the same place a pan goes on.
    if (!isSameMetaRoom || position != positionBefore) EndPan();
    return true;
}

// The transition number is not used here: the new view is drawn at once, without presenting it.
void Camera::ChangeMetaRoom(const std::string& newBackground, const Rect& metaRoom, Point newPosition, int32_t,
                            bool centre) {
    if (!ShowMetaRoom(newBackground, metaRoom, newPosition, centre)) return;
    backgroundPending = false;
    Render(true, true);
}

void Camera::PlayTransition(int32_t transition) {
    DisplayEngine& engine = GetDisplayEngine();
    if (!theUserSettings.myScreenTransitions || transition < 0 || transition > 6) transition = 0;
    // The new view is drawn first, without presenting it, so that the engine has it at hand for
    // the transition. This gets past the pending background, which is still set at this point.
    if (transition != 0) Render(true, true);
    // Cleared before the plain drawing further down, which would otherwise return at once when it
    // is to be presented.
    backgroundPending = false;
    const auto play = [&] {
        switch (transition) {
            case 1:
                return engine.PlayHorizontalCurtainTransition();
            case 2:
                return engine.PlayGalleryZoomTransition();
            case 3:
                return engine.PlayShrinkTransition(engine.GetLogicalWidth() / 2, engine.GetLogicalHeight() / 2);
            case 4:
                return engine.PlayStripeTransition();
            case 5:
                return engine.PlayWipeTransition();
            case 6:
                return engine.PlayVerticalCurtainTransition();
            default:
                return false;
        }
    };
    // Reached for transition 0, and also when the engine reports that it could not play the one
    // chosen, so the new view appears either way.
    if (!play()) Render(true, drawWithoutPresenting);
    engine.EndTransition();
}

// The new picture may have another size. Layers are matched by the gallery they hold, hidden one
// included, and moving to the present position fits the view to the new limits.
void Camera::BackgroundReloaded(const Gallery& gallery) {
    for (BackgroundLayer* const layer : {&sprite->GetBackground(), &sprite->GetHiddenBackground()})
        if (layer->GetImage() == &gallery) layer->UpdateSize();
    MoveTo(position);
    needsRedraw = true;
}

// --- Drawing ---

void Camera::PrepareView() {
    // Wrapping changes the width of the view and the limits of its position, so it is settled
    // before the move.
    SetupWrap();
    MoveTo(position);
    UpdateMetaRoomShader();
}

void Camera::Render(bool, bool withoutPresenting) {
    if (frozen || (backgroundPending && !withoutPresenting)) return;
    // A remote camera without a picture must not draw into the window.
    if (IsRemote() && !sprite->GetTarget()) return;
    PrepareView();
    // Scripts may run, and agents may come and go meanwhile.
    for (size_t i = 0; i < floatingAgents.size(); ++i) {
        // The handle is copied and the list walked by index, because an agent added meanwhile may
        // make the vector move its elements.
        const AgentHandle floating = floatingAgents[i];
        if (Agent* const agent = floating.Get()) agent->FollowView();
    }
    // Dead handles go only after the loop, so that no index shifts while agents are being called.
    std::erase_if(floatingAgents, [](const AgentHandle& agent) { return !agent.IsValid(); });
    if (!withoutPresenting) UpdateAgentShaders();
    GetDisplayEngine().RenderView(*sprite, withoutPresenting, sprite->GetTarget());
}

void Camera::UpdateMetaRoomShader() {
    static const std::string none;
    const MetaRoom* const metaRoom = FindMetaRoom(GetMetaRoomId());
    GetDisplayEngine().SetViewShader(metaRoom ? metaRoom->shaderName : none,
                                     metaRoom ? &metaRoom->shaderParameters : nullptr);
}

void Camera::UpdateAgentShaders() {
    if (!theWorld) return;
    std::vector<ShaderEffect>& effects = theWorld->shaderEffects;
    // Reading the flag also clears it, so one request leads to one new list.
    bool hasChanged = std::exchange(theWorld->shaderEffectsChanged, false);
    // Effects without an owner must go before the loop below, which uses the owner without a test
    // for null.
    if (std::erase_if(effects, [](const ShaderEffect& effect) { return !effect.owner.IsValid(); }) > 0)
        hasChanged = true;
    for (ShaderEffect& effect : effects) {
        const Agent& owner = *effect.owner.Get();
        if (std::exchange(effect.plane, owner.GetPlane(0)) != effect.plane) hasChanged = true;
        effect.agentNumber = owner.uniqueId;
    }
    // The engine keeps the list that it was given last, so nothing is sent when all is as before.
    if (!hasChanged) return;

    // The plane decides, and the agent's number settles ties: plane 5 with agent 12 comes before
    // plane 5 with agent 30, and both before plane 6 with agent 1.
    std::ranges::sort(effects, [](const ShaderEffect& a, const ShaderEffect& b) {
        return a.plane != b.plane ? a.plane < b.plane : a.agentNumber < b.agentNumber;
    });
    std::vector<FullscreenShader> shaders;
    for (const ShaderEffect& effect : effects) shaders.push_back({effect.shaderName, effect.parameters});
    GetDisplayEngine().SetFullscreenShaders(shaders);
}

bool Camera::Refresh() {
    const bool hasMoved = FollowTrackedAgent();
    // Set whether or not the view has moved, since what is drawn in it may have changed.
    needsRedraw = true;
    return hasMoved;
}

void Camera::AddDrawable(DrawableObject* drawable) {
    if (drawable) sprite->handler.Add(*drawable);
}

void Camera::RemoveDrawable(DrawableObject* drawable) {
    if (drawable) sprite->handler.Remove(*drawable);
}

// The image itself must not be null, but it may be without a sprite: AddDrawable passes over a
// null one.
void Camera::AddEntityImage(EntityImage* image) {
    AddDrawable(image->sprite.get());
}

void Camera::RemoveEntityImage(EntityImage* image, bool stopTracking) {
    // Tracking ends only when this is the main image of the tracked agent; the loss of any other
    // image leaves it alone.
    if (const Agent* const tracked = trackedAgent.Get(); tracked && stopTracking && tracked->GetMainImage() == image)
        StopTracking();
    RemoveDrawable(image->sprite.get());
}

void Camera::ReaddEntityImage(EntityImage* image) {
    // Taken out and put in again, so that the handler files the sprite anew. Passing false keeps
    // the tracking of its agent alive through this.
    RemoveEntityImage(image, false);
    AddEntityImage(image);
}
