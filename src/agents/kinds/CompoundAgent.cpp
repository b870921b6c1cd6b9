#include "agents/kinds/CompoundAgent.h"

#include <algorithm>

#include "agents/parts/CompoundPart.h"
#include "common/Numbers.h"
#include "display/entity/EntityImage.h"
#include "persistence/FilePath.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "world/World.h"

namespace {

const RegisterPersistent<CompoundAgent> registration("CompoundAgent");

bool Holds(const FloatRect& area, Vector2 point) {
    return Meet(area, {point.x, point.y, point.x, point.y});
}

}  // namespace

CompoundAgent::CompoundAgent() {
    if (constructionError.empty()) kindFlags = AnyAgentKind | CompoundAgentKind;
}

CompoundAgent::CompoundAgent(const Classifier& kind, const FilePath& gallery, int32_t imageCount, int32_t firstImage,
                             int32_t plane)
    : CompoundAgent() {
    if (!constructionError.empty()) return;
    classifier = Classifier(kind.Family(), kind.Genus(), kind.Species());
    try {
        AddPart(0, std::make_unique<CompoundPart>(gallery, firstImage, Vector2(), plane, imageCount));
        CompoundAgent::SetPlane(plane, 0);
        AddDefaultHandlePoints();
        TakeImageSize();
    } catch (const BasicException& exception) {
        constructionError = exception.what();
    } catch (...) {
        constructionError = "NLE0010: Unknown exception caught in compound agent constructor";
    }
}

CompoundAgent::~CompoundAgent() = default;

bool CompoundAgent::Write(QuillarksArchive& archive) const {
    if (!Agent::Write(archive)) return false;
    archive.Write(parts);
    archive.Write(storedPlane);
    return true;
}

bool CompoundAgent::NeedsExtendedFormat() const {
    return Agent::NeedsExtendedFormat() ||
           std::ranges::any_of(parts, [](const auto& part) { return part && part->NeedsExtendedFormat(); });
}

bool CompoundAgent::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest || !Agent::Read(archive)) return false;
    archive.Read(parts, HighestPart + 1);
    archive.Read(storedPlane);
    for (const auto& part : parts)
        if (part) part->agent = this;
    CompoundAgent::SetCameraShy(TestAttributes(CameraShy) != 0);
    CompoundAgent::SetMirrored(mirrored);
    CompoundAgent::SetFlipped(flipped);
    return true;
}

void CompoundAgent::MakeGarbage() {
    for (size_t number = 1; number < parts.size(); ++number) parts[number].reset();
    // Its last scripts may still ask for its looks.
    Agent::MakeGarbage();
    parts.clear();
}

// --- Parts ---

bool CompoundAgent::AddPart(int32_t number, std::unique_ptr<CompoundPart> part) {
    if (number < 0 || number > HighestPart || GetPart(number)) return false;
    if (size_t(number) >= parts.size()) parts.resize(size_t(number) + 1);
    CompoundPart& added = *(parts[size_t(number)] = std::move(part));
    added.agent = this;
    if (number == 0) {
        storedPlane = GetPlane(0);
    } else {
        added.FollowAgent(position);
        added.FollowPlane(GetPlane(0));
    }
    added.SetCameraShy(TestAttributes(CameraShy) != 0);
    added.SetDrawingLayer(drawingLayer);
    return true;
}

bool CompoundAgent::RemovePart(int32_t number) {
    if (number <= 0 || !GetPart(number)) return false;
    parts[size_t(number)].reset();
    while (!parts.back()) parts.pop_back();
    return true;
}

int32_t CompoundAgent::GetPartAt(Vector2 point) const {
    point = WrapPointToAgent(point);
    for (int32_t number = GetPartCount() - 1; number >= 0; --number)
        if (IsPartValid(number) && Holds(GetPart(number)->GetArea(), point)) return number;
    return -1;
}

bool CompoundAgent::HitTest(Vector2 point, bool precise) const {
    point = WrapPointToAgent(point);
    const Point pixel = {RoundToInteger(point.x), RoundToInteger(point.y)};
    return std::ranges::any_of(parts, [&](const auto& part) {
        if (!part || !part->image) return false;
        return precise || part->pixelHitTest ? !part->image->IsPixelTransparent(pixel) : Holds(part->GetArea(), point);
    });
}

int32_t CompoundAgent::GetClickMessage(Point point) {
    const int32_t message = StepClickCycle();
    const Vector2 place = {float(point.x), float(point.y)};
    const bool isTaken = std::ranges::any_of(parts, [place](const auto& part) {
        return part && part->image && (part->flags & CompoundPart::TakesClicks) && Holds(part->GetArea(), place);
    });
    return isTaken ? -1 : message;
}

// --- Life ---

void CompoundAgent::Update() {
    Agent::Update();
    // Parts may come and go meanwhile.
    for (int32_t number = 0; number < GetPartCount(); ++number)
        if (CompoundPart* const part = GetPart(number)) part->Animate();
    TakeImageSize();
}

void CompoundAgent::HandleOther(const Message& message) {
    // The script may end the agent.
    const AgentHandle self = selfHandle;
    Agent::HandleOther(message);
    for (int32_t number = 0; number < GetPartCount(); ++number) {
        CompoundPart* const part = GetPart(number);
        if (part && (part->flags & CompoundPart::TakesMessages)) part->HandleMessage(message);
    }
}

void CompoundAgent::MoveTo(Vector2 newPosition) {
    Agent::MoveTo(newPosition);
    for (const auto& part : parts)
        if (part) part->FollowAgent(newPosition);
}

// --- Planes ---

int32_t CompoundAgent::GetPlane(int32_t part) const {
    const EntityImage* const main = FindImage(0);
    const EntityImage* const image = FindImage(part);
    if (part == 0 || !main || !image) return image ? image->plane : 0;
    return WrappingSubtract(image->plane, main->plane);
}

void CompoundAgent::SetPlane(int32_t plane, int32_t part) {
    if (!FindImage(part)) return;
    SetPartPlane(plane, part);
    if (part == 0) storedPlane = plane;
}

void CompoundAgent::ApplyPlane(int32_t plane) {
    if (EntityImage* const main = FindImage(0)) main->SetPlane(plane);
    for (size_t number = 1; number < parts.size(); ++number)
        if (parts[number]) parts[number]->FollowPlane(plane);
}

void CompoundAgent::SetPartPlane(int32_t plane, int32_t part) {
    if (part == 0) return CompoundAgent::ApplyPlane(plane);
    if (!FindImage(part)) return;
    FindImage(part)->SetPlane(plane);
    // A plain part keeps the plane that it was made with.
    GetPart(part)->FollowPlane(GetPlane(0));
}

void CompoundAgent::SetDrawingLayer(int32_t layer) {
    for (const auto& part : parts)
        if (part) part->SetDrawingLayer(layer);
}
