/*
 * Moves, draws and stores one image of a compound agent together with the images that a derived
 * part puts in front of it. The agent hands down its position, plane and layer, and ForEachImage
 * passes most changes on to the image and then to what GetFrontImages returns. Poses, animation
 * and tints reach only the part's own image here, so parts with fronts extend those methods. Read
 * takes the fields in the order in which Write puts them, and both depend on the archive's
 * version.
 */
#include "agents/parts/CompoundPart.h"

#include "agents/kinds/CompoundAgent.h"
#include "agents/kinds/PointerAgent.h"
#include "common/Numbers.h"
#include "display/entity/EntityImage.h"
#include "display/entity/ImageReplacement.h"
#include "display/scene/Sprite.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<CompoundPart> registration("CompoundPart");

// Until a part has its agent. Nobody sees it there.
constexpr Point nowhere = {-7654, -7654};

}  // namespace

CompoundPart::CompoundPart() = default;

CompoundPart::CompoundPart(const FilePath& gallery, int32_t firstImage, Vector2 offset, int32_t relativePlane,
                           int32_t imageCount)
    : image(
          std::make_unique<EntityImage>(gallery, imageCount, relativePlane, nowhere, uint32_t(firstImage), firstImage)),
      offset(offset),
      relativePlane(relativePlane) {}

CompoundPart::~CompoundPart() = default;

bool CompoundPart::Write(QuillarksArchive& archive) const {
    archive.Write(offset);
    archive.Write(relativePlane);
    archive.Write(image);
    archive.WriteObject(agent);
    archive.Write(pixelHitTest);
    archive.Write(image && (!image->galleryByName || archive.WasSubstituted(*image)));
    WriteOldTint(archive, image.get());
    if (archive.GetVersion() >= Since::PartMirrors) {
        archive.Write(mirroredInAgent);
        archive.Write(flippedInAgent);
    }
    return true;
}

bool CompoundPart::NeedsExtendedFormat() const {
    return mirroredInAgent || flippedInAgent || (image && image->NeedsExtendedFormat());
}

bool CompoundPart::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    // Each read moves the archive on, so values that are not kept have to be read as well, and in
    // this order.
    archive.Read(offset);
    archive.Read(relativePlane);
    archive.Read(image);
    // The agent that reads its parts says so itself: no other one counts.
    CompoundAgent* stored;
    archive.ReadObject(stored);
    archive.Read(pixelHitTest);
    // Whether the image has pixels of its own: it knows that itself.
    if (archive.GetVersion() >= Since::OwnPixelsMark) archive.Get<bool>();
    // Only now, since the tint goes to the image that was read above.
    if (TintManager tint; ReadOldTint(archive, tint)) Tint(&tint, false);
    if (archive.GetVersion() >= Since::PartMirrors) {
        archive.Read(mirroredInAgent);
        archive.Read(flippedInAgent);
    }
    return true;
}

// --- With its agent ---

template <typename Visit>
void CompoundPart::ForEachImage(Visit visit) const {
    if (image) visit(*image);
    for (EntityImage* const front : GetFrontImages())
        if (front) visit(*front);
}

// Agents on the screen place themselves at every tick, though they hardly ever move.
void CompoundPart::FollowAgent(Vector2 agentPosition) {
    // Leaves an image alone that is already in its place, which is the usual case.
    const auto place = [](EntityImage* each, Point corner) {
        if (each && each->position != corner) each->SetPosition(corner);
    };
    // Rounded apart: parts keep their distance from one another wherever the agent is.
    place(image.get(), {WrappingAdd(RoundToInteger(agentPosition.x), RoundToInteger(offset.x)),
                        WrappingAdd(RoundToInteger(agentPosition.y), RoundToInteger(offset.y))});
    // Images in front round the sum instead. With the agent at 10.4 and an offset of 5.4, the
    // image goes to 10 + 5 = 15 and a front to 15.8, rounded to 16.
    const Vector2 corner = agentPosition + offset;
    for (EntityImage* const front : GetFrontImages())
        place(front, {RoundToInteger(corner.x), RoundToInteger(corner.y)});
}

void CompoundPart::FollowPlane(int32_t mainPlane) {
    // Fronts get the same plane as the image. The sum wraps round instead of overflowing.
    ForEachImage([plane = WrappingAdd(mainPlane, relativePlane)](EntityImage& each) { each.SetPlane(plane); });
}

void CompoundPart::SetFloating(int32_t layer) {
    ForEachImage([this, layer](EntityImage& each) { each.SetFloating(layer, agent); });
}

void CompoundPart::Animate() {
    if (image) image->StepAnimation();
}

FloatRect CompoundPart::GetArea() const {
    if (!image) return {};
    // With such a look, imageSize does not tell what is drawn, so the sprite's bound counts. Its
    // right and bottom lie one past the last pixel: 10 to 50 becomes 10 to 49.
    if (image->GetLook().ChangesExtent()) {
        const Rect drawn = image->sprite->GetBound();
        return {float(drawn.left), float(drawn.top), float(drawn.right - 1), float(drawn.bottom - 1)};
    }
    // Taken from the agent's exact position, not from the rounded one of the image. A part without
    // an agent counts from the origin.
    const Vector2 corner = (agent ? agent->position : Vector2()) + offset;
    return {corner.x, corner.y, corner.x + float(image->imageSize.width), corner.y + float(image->imageSize.height)};
}

Rect CompoundPart::GetImageArea() const {
    if (!image) return {};
    if (image->GetLook().ChangesExtent()) {
        const Rect drawn = image->sprite->GetBound();
        return {drawn.left, drawn.top, drawn.right - 1, drawn.bottom - 1};
    }
    // Here the image's own rounded position counts, so that the area matches what is on the
    // screen.
    return {image->position.x, image->position.y, WrappingAdd(image->position.x, image->imageSize.width),
            WrappingAdd(image->position.y, image->imageSize.height)};
}

std::optional<OwnPoint> CompoundPart::FindPointer(const AgentHandle& pointer) const {
    if (!pointer.IsValid() || !agent) return std::nullopt;
    // A pointer agent touches with its hotspot, another agent that stands in for it with its
    // position.
    if (pointer.IsPointerAgent()) return pointer.AsPointerAgent().GetHotspotFor(*agent);
    return agent->MapFrom(pointer.AsAgent(), pointer.AsAgent().position);
}

// --- Looks ---

void CompoundPart::ChangeImages(bool withFronts, const std::function<void(EntityImage&)>& change) {
    if (withFronts)
        ForEachImage(change);
    else if (image)
        change(*image);
    // Called once after all the images, and also when the part has none.
    OnImageChanged();
}

void CompoundPart::Show() {
    ForEachImage([](EntityImage& each) { each.LinkToCamera(true); });
}

void CompoundPart::Hide() {
    ForEachImage([](EntityImage& each) { each.Unlink(); });
}

bool CompoundPart::ShowPose(int32_t pose) {
    return image && image->ShowPose(pose);
}

bool CompoundPart::SetAnimation(std::span<const uint8_t> poses) {
    // Checked before anything is set: refused poses leave the running animation as it is.
    if (!image || !image->CanAnimate(poses)) return false;
    image->SetAnimation(poses.data(), poses.size());
    return true;
}

void CompoundPart::Tint(TintManager* tint, bool currentFrameOnly) {
    TintImage(image, tint, currentFrameOnly);
}

void CompoundPart::DrawMirrored(bool on) {
    ChangeImages(true, [on](EntityImage& each) { each.SetMirrored(on); });
}

void CompoundPart::DrawFlipped(bool on) {
    ChangeImages(true, [on](EntityImage& each) { each.SetFlipped(on); });
}
