/*
 * Keeps the hand in its place, saves and loads it, and answers where it points and where its load
 * hangs. Mouse and hand drive each other: MoveTo pushes the mouse to the hand,
 * UpdateFloatingPosition pulls the hand to the mouse, both just while followsMouse is set. The
 * hotspot is an offset from the position, and the searches and port tests of a click build on it.
 * Read has to take the fields in the order in which Write puts them.
 */
#include "agents/kinds/PointerAgent.h"

#include "agents/manager/AgentManager.h"
#include "app/input/InputQueue.h"
#include "common/Numbers.h"
#include "display/cameras/MainCamera.h"
#include "display/entity/EntityImage.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

const RegisterPersistent<PointerAgent> registration("PointerAgent");

constexpr int32_t topmostPlane = 0x7FFFFFFF;

}  // namespace

PointerAgent::PointerAgent() {
    linePhase = 8;
    // The flag is added to those the base constructor has set, and left out when that one failed.
    if (constructionError.empty()) kindFlags |= PointerAgentKind;
}

PointerAgent::PointerAgent(const Classifier& kind, const FilePath& gallery, int32_t imageCount, int32_t firstImage)
    : SimpleAgent(kind, gallery, imageCount, firstImage, topmostPlane, true) {
    if (constructionError.empty()) kindFlags |= PointerAgentKind;
}

bool PointerAgent::Write(QuillarksArchive& archive) const {
    if (!SimpleAgent::Write(archive)) return false;
    // The port pointers may outlive their ports, so a wire whose origin is gone is written as no
    // wire: false and three nulls.
    const bool hasWire = HasWireOrigin();
    const Port* const origin = chosenInput ? static_cast<const Port*>(chosenInput) : chosenOutput;
    archive.Write(hotspot);
    archive.Write(hasWire);
    archive.WriteObject(hasWire ? chosenInput : nullptr);
    archive.WriteObject(hasWire ? chosenOutput : nullptr);
    archive.WriteObject(hasWire ? origin : nullptr);
    archive.Write(wireAgent);
    archive.Write(holdsHands);
    archive.Write(handHolder);
    archive.Write(handlesClicks);
    archive.Write(buttonMode);
    archive.Write(lastAction);
    archive.Write(name);
    return true;
}

bool PointerAgent::Read(QuillarksArchive& archive) {
    if (!SimpleAgent::Read(archive)) return false;
    archive.Read(hotspot);
    // The mark for a wire is taken off the archive and dropped, since the ports that follow tell
    // the same.
    archive.Get<bool>();
    archive.ReadObject(chosenInput);
    archive.ReadObject(chosenOutput);
    // Should both ends arrive, the input wins, for a wire begins at one port at most.
    if (chosenInput) chosenOutput = nullptr;
    archive.SkipObject<Port>();  // one of the two again
    archive.Read(wireAgent);
    archive.Read(holdsHands);
    archive.Read(handHolder);
    archive.Read(handlesClicks);
    archive.Read(buttonMode);
    archive.Read(lastAction);
    archive.Read(name);
    // Taking the handle out first keeps it from standing twice in the camera's list.
    GetMainCamera().RemoveFloatingAgent(selfHandle);
    GetMainCamera().AddFloatingAgent(selfHandle);
    return true;
}

void PointerAgent::MakeGarbage() {
    GetMainCamera().RemoveFloatingAgent(selfHandle);
    handHolder.Clear();
    SimpleAgent::MakeGarbage();
}

// --- Place ---

void PointerAgent::MoveTo(Vector2 newPosition) {
    SimpleAgent::MoveTo(newPosition);
    if (!followsMouse) return;
    const Point mouse = GetMainCamera().WorldToScreen(newPosition);
    // The mouse is set only when its pixel differs, as a move of less than a pixel needs no new
    // position.
    if (mouse != theInputQueue.GetMousePosition()) theInputQueue.SetMousePosition(mouse);
}

void PointerAgent::MoveDependents(Vector2 delta, uint32_t pass) {
    SimpleAgent::MoveDependents(delta, pass);
    if (Agent* const holder = holdsHands ? handHolder.Get() : nullptr) holder->MoveAsDependent(delta, pass);
}

void PointerAgent::UpdateFloatingPosition() {
    const bool isHeld = holdsHands && handHolder.IsValid();
    if (isHeld) return;
    const Point mouse = theInputQueue.GetMousePosition();
    // This is the base's MoveTo on purpose: the hand's own would set the mouse again from the
    // place just read from it.
    if (followsMouse) SimpleAgent::MoveTo(GetMainCamera().ScreenToWorldF({float(mouse.x), float(mouse.y)}));
    if (Agent* const passenger = carried.Get()) passenger->MoveCarried();
}

Vector2 PointerAgent::GetPlaceOnScreen() const {
    const bool isAtMouse = followsMouse && !(holdsHands && handHolder.IsValid());
    const Point place = isAtMouse ? theInputQueue.GetMousePosition() : GetMainCamera().WorldToScreen(position);
    return {float(place.x), float(place.y)};
}

Vector2 PointerAgent::GetCarryPoint(int32_t pose, bool isRelative) const {
    Vector2 point;
    if (image) {
        // Pose -1 stands for the one on show: with base image 10 and current image 12 it is place
        // 2. Any other negative pose becomes a huge number and fails the size test below. A
        // missing point, or one of (-1, -1), leaves the offset at zero.
        const auto place = size_t(pose == -1 ? image->currentImage - image->baseImage : uint32_t(pose));
        if (place < carryPoints.size() && carryPoints[place] != Vector2{-1, -1}) point = carryPoints[place];
    }
    // The hand keeps its size on the screen, and what lies in the world does not.
    const Agent* const passenger = carried.Get();
    if (!(passenger && passenger->held)) point = point * MainCamera::GetInterfacePixel();
    return isRelative ? point : position + point;
}

void PointerAgent::LetGo() {
    if (theWorld->pointerCarriesBetweenMetaRooms) return;
    if (Agent* const passenger = carried.Get()) passenger->RequestDrop(selfHandle, ZELKVar(), ZELKVar(), true);
}

int32_t PointerAgent::GetCarriedPlane() const {
    // What is carried lies 100 planes below the hand, so at the topmost plane 2147483647 it gets
    // 2147483547.
    return image ? WrappingSubtract(image->GetPlane(), 100) : -1;
}

Vector2 PointerAgent::GetHotspot() const {
    return MapToWorld(position + hotspot);
}

OwnPoint PointerAgent::GetHotspotFor(const Agent& agent) const {
    return agent.MapFrom(*this, position + hotspot);
}

AgentHandle PointerAgent::FindAgentUnderHotspot() const {
    return GetAgentManager().FindUnderHotspot(*this, 0, 0, false);
}

// Its pixels are tinted, whatever its image was before.
void PointerAgent::Tint(TintManager* tint, int32_t part, bool currentFrameOnly) {
    // An image that still shares its gallery by name gets its own pixels first, or the tint could
    // reach others that show the same gallery.
    if (image && image->galleryByName) SimpleAgent::CloneImage(false);
    SimpleAgent::Tint(tint, part, currentFrameOnly);
}
