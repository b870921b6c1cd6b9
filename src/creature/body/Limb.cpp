/*
 * Joins body parts into chains and places them by their joints. A limb owns the next one, and
 * hiding, showing, measuring and hanging walk along these links from the limb they are called on.
 * Reexpress renews a single limb, so each one in a chain needs its own call. Joints are looked up
 * by pose, which means that parts must be turned before GetReach or HangFrom is asked.
 */
#include "creature/body/Limb.h"

#include <algorithm>

#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"

namespace {

const RegisterPersistent<Limb> limbRegistration("Limb");
const RegisterPersistent<Body> bodyRegistration("Body");

void ShowNewImages(BodyPart& part, const FilePath& gallery, uint32_t baseImage, int32_t age) {
    // The age goes in first, as both Reexpress methods read the new joints by this kind
    // afterwards.
    part.kind.age = age;
    part.ApplyClothing();
    part.SetGallery(gallery, baseImage, 0, true);
    part.LinkToCamera(true);
}

}  // namespace

// --- Limb ---

Limb::Limb(const FilePath& gallery, int32_t plane, uint32_t baseImage, const BodyPartKind& kind, bool isMirroring,
           std::unique_ptr<Limb> next)
    : BodyPart(gallery, plane, baseImage, kind, isMirroring), next(std::move(next)), joints(ReadLimbAttachments(kind)) {
    angle = 1;
    SetDirection(Facing::East);
}

void Limb::HideChain() {
    for (Limb* limb = this; limb; limb = limb->next.get()) limb->Unlink();
}

void Limb::ShowChain() {
    for (Limb* limb = this; limb; limb = limb->next.get())
        if (limb->wasLinked) limb->LinkToCamera(true);
}

void Limb::Reexpress(const FilePath& gallery, uint32_t newBaseImage, int32_t age) {
    ShowNewImages(*this, gallery, newBaseImage, age);
    joints = ReadLimbAttachments(kind);
}

Vector2 Limb::GetReach() const {
    Vector2 reach;
    for (const Limb* limb = this; limb; limb = limb->next.get()) {
        // The lower joint of one limb is where the next one hangs, so the ways from joint to joint
        // add up: (4, 26) and (-2, 20) give a reach of (2, 46).
        const Point way = limb->joints.Get(LowerJoint, limb->pose) - limb->joints.Get(UpperJoint, limb->pose);
        reach = reach + Vector2{float(way.x), float(way.y)};
    }
    return reach;
}

void Limb::HangFrom(Point place) {
    for (Limb* limb = this; limb; limb = limb->next.get()) {
        // Joints are measured from the corner of the picture. For place (100, 50) and an upper
        // joint at (10, 4) the corner is (90, 46); a lower joint at (14, 30) then hangs the next
        // limb at (104, 76).
        const Point corner = place - limb->joints.Get(UpperJoint, limb->pose);
        limb->SetPosition(corner);
        place = corner + limb->joints.Get(LowerJoint, limb->pose);
    }
}

bool Limb::Write(QuillarksArchive& archive) const {
    if (!BodyPart::Write(archive)) return false;
    // The index within the points runs outermost here, the other way round from Body. Read must
    // keep the same order.
    for (size_t i = 0; i < 16; ++i)
        for (const auto& point : joints.points) archive.Write(point[i]);
    archive.WriteObject(next);
    return true;
}

bool Limb::Read(QuillarksArchive& archive) {
    if (!BodyPart::Read(archive)) return false;
    for (size_t i = 0; i < 16; ++i)
        for (auto& point : joints.points) archive.Read(point[i]);
    archive.ReadObject(next);
    return true;
}

// --- Body ---

Body::Body(const FilePath& gallery, int32_t plane, uint32_t baseImage, const BodyPartKind& kind, bool isMirroring)
    : BodyPart(gallery, plane, baseImage, kind, isMirroring), joints(ReadTorsoAttachments(kind)) {}

void Body::SetDirection(Facing direction) {
    BodyPart::SetDirection(direction);
    // A turn must keep the size of the belly: set 2 in pose 5 is image 37. Set 0 would add nothing
    // to the pose.
    if (imageSet != 0) ShowImage(imageSet * 16 + GetShownPose());
}

void Body::Reexpress(const FilePath& gallery, uint32_t newBaseImage, int32_t age) {
    ShowNewImages(*this, gallery, newBaseImage, age);
    joints = ReadTorsoAttachments(kind);
}

bool Body::Write(QuillarksArchive& archive) const {
    if (!BodyPart::Write(archive)) return false;
    archive.Write(imageSet);
    for (const auto& point : joints.points)
        for (const auto& place : point) archive.Write(place);
    return true;
}

bool Body::Read(QuillarksArchive& archive) {
    if (!BodyPart::Read(archive)) return false;
    // Held to the last full set of sixteen, so that a number from the archive cannot lead
    // SetDirection past the largest body.
    imageSet = std::clamp(archive.Get<int32_t>(), 0, MostImages / 16 - 1);
    for (auto& point : joints.points)
        for (auto& place : point) archive.Read(place);
    return true;
}
