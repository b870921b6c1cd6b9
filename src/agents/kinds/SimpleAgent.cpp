#include "agents/kinds/SimpleAgent.h"

#include "common/Numbers.h"
#include "display/entity/ClonedEntityImage.h"
#include "display/entity/ImageReplacement.h"
#include "display/images/TintManager.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"

namespace {

const RegisterPersistent<SimpleAgent> registration("SimpleAgent");

Point RoundPoint(Vector2 place) {
    return {RoundToInteger(place.x), RoundToInteger(place.y)};
}

}  // namespace

SimpleAgent::SimpleAgent() {
    if (constructionError.empty()) kindFlags = AnyAgentKind | SimpleAgentKind;
}

SimpleAgent::SimpleAgent(const Classifier& kind, const FilePath& gallery, int32_t imageCount, int32_t firstImage,
                         int32_t plane, bool hasOwnPixels)
    : SimpleAgent() {
    if (!constructionError.empty()) return;
    classifier = Classifier(kind.Family(), kind.Genus(), kind.Species());
    const Point place = RoundPoint(position);
    try {
        if (hasOwnPixels)
            image =
                std::make_unique<ClonedEntityImage>(gallery, plane, place, uint32_t(firstImage), uint32_t(imageCount));
        else
            image = std::make_unique<EntityImage>(gallery, imageCount, plane, place, uint32_t(firstImage), 0);
        storedPlane = plane;
        AddDefaultHandlePoints();
        TakeImageSize();
    } catch (const BasicException& exception) {
        constructionError = exception.what();
    } catch (...) {
        constructionError = "NLE0008: Unknown exception caught in simple agent constructor";
    }
}

bool SimpleAgent::Write(QuillarksArchive& archive) const {
    if (!Agent::Write(archive)) return false;
    archive.Write(storedPlane);
    WriteNoOldTint(archive);
    archive.Write(image && (!image->galleryByName || archive.WasSubstituted(*image)));
    return true;
}

bool SimpleAgent::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest || !Agent::Read(archive)) return false;
    archive.Read(storedPlane);
    if (TintManager tint; ReadOldTint(archive, tint)) Tint(&tint, 0, false);
    // Whether the image has pixels of its own: it knows that itself.
    if (archive.GetVersion() >= Since::OwnPixelsMark) archive.Get<bool>();
    return true;
}

void SimpleAgent::Update() {
    Agent::Update();
    if (!image) return;
    image->StepAnimation();
    TakeImageSize();
}

void SimpleAgent::MoveTo(Vector2 newPosition) {
    Agent::MoveTo(newPosition);
    if (image) image->SetPosition(RoundPoint(newPosition));
}

// --- Poses ---

bool SimpleAgent::ShowPose(int32_t pose, int32_t) {
    if (!image || !image->ShowPose(pose)) return false;
    TakeImageSize();
    return true;
}

int32_t SimpleAgent::GetPose(int32_t) const {
    return image ? int32_t(image->currentImage - image->poseImage) : -1;
}

bool SimpleAgent::SetBase(int32_t base, int32_t) {
    return image && image->SetBase(uint32_t(base));
}

int32_t SimpleAgent::GetBase(int32_t) const {
    return image ? int32_t(image->poseImage - image->baseImage) : -1;
}

int32_t SimpleAgent::GetAbsoluteBase(int32_t) const {
    return image ? int32_t(image->GetBaseImage()) : -1;
}

bool SimpleAgent::SetAnimation(std::span<const uint8_t> poses, int32_t) {
    if (!image || !image->CanAnimate(poses)) return false;
    image->SetAnimation(poses.data(), poses.size());
    return true;
}

bool SimpleAgent::SetFrameRate(int32_t rate, int32_t) {
    if (!image) return false;
    image->SetAnimationRate(uint8_t(rate));
    return true;
}

bool SimpleAgent::IsAnimationOver(int32_t) const {
    return !image || image->IsAnimationOver();
}

// --- Planes ---

int32_t SimpleAgent::GetPlane(int32_t) const {
    return image ? image->plane : 0;
}

void SimpleAgent::SetPlane(int32_t plane, int32_t) {
    storedPlane = plane;
    ApplyPlane(plane);
}

void SimpleAgent::ApplyPlane(int32_t plane) {
    if (!image) return;
    image->SetPlane(plane);
    ApplyPlaneTo(carried, GetCarriedPlane());
}

// --- Lines and clicks ---

void SimpleAgent::DrawLine(Point from, Point to, const LineStyle& style) {
    if (image) image->AddLine(from, to, style);
}

void SimpleAgent::ResetLines() {
    if (image) image->ClearLines();
}

int32_t SimpleAgent::GetClickMessage(Point) {
    return StepClickCycle();
}
