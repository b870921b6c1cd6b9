/*
 * Keeps the numbered parts of an agent in a vector of owned pointers, where the index is the part
 * number and a gap is null, and passes on to them what happens to the agent. AddPart brings a new
 * part into line with the agent's place, plane, visibility and mirroring, and Read sets up loaded
 * parts in a similar way. Part 0 is the reference for the others: the agent takes its size from
 * it, and the planes of the other parts count from its plane. Since scripts can change the set of
 * parts, loops that may run them go by number and look each part up again.
 */
#include "agents/kinds/CompoundAgent.h"

#include <algorithm>

#include "agents/parts/CompoundPart.h"
#include "common/Numbers.h"
#include "display/entity/EntityImage.h"
#include "display/entity/ImageReplacement.h"
#include "persistence/FilePath.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "world/World.h"

namespace {

const RegisterPersistent<CompoundAgent> registration("CompoundAgent");

bool Holds(const FloatRect& area, OwnPoint point) {
    // The point is handed over as a rectangle without extent, so Meet alone decides whether the
    // edges count as inside.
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
    // Built anew from three numbers, so anything else that the given classifier holds is left
    // behind.
    classifier = Classifier(kind.Family(), kind.Genus(), kind.Species());
    try {
        // Part 0 has to go in first: SetPlane returns early as long as FindImage(0) is null, and
        // the agent's size comes from this part.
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
    // The limit is a count, not a number: parts 0 to 10000 make 10001 entries.
    archive.Read(parts, HighestPart + 1);
    archive.Read(storedPlane);
    // The parts need their pointer to the agent before the calls below reach them.
    for (const auto& part : parts)
        if (part) part->agent = this;
    CompoundAgent::SetCameraShy(TestAttributes(CameraShy) != 0);
    // The agent's own value is handed back to its setter, which works out afresh how each part is
    // drawn.
    CompoundAgent::SetMirrored(mirrored);
    CompoundAgent::SetFlipped(flipped);
    return true;
}

void CompoundAgent::MakeGarbage() {
    // The slots are emptied but not removed, so part 0 stays in place until the base class is
    // done. When there are no parts left, the loop does nothing.
    for (size_t number = 1; number < parts.size(); ++number) parts[number].reset();
    // Its last scripts may still ask for its looks.
    Agent::MakeGarbage();
    parts.clear();
}

// --- Parts ---

bool CompoundAgent::AddPart(int32_t number, std::unique_ptr<CompoundPart> part) {
    if (number < 0 || number > HighestPart || GetPart(number)) return false;
    // Numbers may be given out of order. With parts 0 and 1 present, adding part 4 makes the
    // vector five long and leaves 2 and 3 null.
    if (size_t(number) >= parts.size()) parts.resize(size_t(number) + 1);
    CompoundPart& added = *(parts[size_t(number)] = std::move(part));
    added.agent = this;
    if (number == 0) {
        storedPlane = GetPlane(0);
    } else {
        // Part 0 has just set the plane that the others count from; every later part is moved to
        // the agent and told that plane.
        added.FollowAgent(position);
        added.FollowPlane(GetPlane(0));
    }
    // The true takes in the fronts of the part as well as its images.
    added.ChangeImages(true, [this](EntityImage& image) {
        image.SetCameraShy(TestAttributes(CameraShy) != 0);
        image.SetFloating(drawingLayer, this);
    });
    // The same result as in SetMirrored: with the agent mirrored, isMirrored != mirroredInAgent
    // comes down to !mirroredInAgent.
    if (mirrored) added.DrawMirrored(!added.mirroredInAgent);
    if (flipped) added.DrawFlipped(!added.flippedInAgent);
    if (number != 0 && !IsShown()) added.Hide();
    return true;
}

bool CompoundAgent::RemovePart(int32_t number) {
    if (number <= 0 || !GetPart(number)) return false;
    // Empty slots at the end are dropped, so that the part count stays one above the highest
    // number in use. With parts 0, 1 and 4, removing 4 also drops slots 3 and 2, and the count
    // becomes 2. The loop relies on part 0, which is refused above, to stop it.
    parts[size_t(number)].reset();
    while (!parts.back()) parts.pop_back();
    return true;
}

int32_t CompoundAgent::GetPartAt(OwnPoint point) const {
    for (int32_t number = GetPartCount() - 1; number >= 0; --number)
        if (IsPartValid(number) && Holds(GetPart(number)->GetArea(), point)) return number;
    return -1;
}

bool CompoundAgent::HitTest(OwnPoint point, bool precise) const {
    const Point pixel = {RoundToInteger(point.x), RoundToInteger(point.y)};
    return std::ranges::any_of(parts, [&](const auto& part) {
        if (!part || !part->image) return false;
        // Either the caller or the part itself can ask for the pixel test. A transparent pixel
        // only rules out this part, and the search goes on with the next.
        return precise || part->pixelHitTest ? !part->image->IsPixelTransparent(pixel) : Holds(part->GetArea(), point);
    });
}

int32_t CompoundAgent::GetClickMessage(Point point) {
    const int32_t message = Agent::GetClickMessage(point);
    const Vector2 place = {float(point.x), float(point.y)};
    const bool isTaken = std::ranges::any_of(parts, [place](const auto& part) {
        return part && part->image && (part->flags & CompoundPart::TakesClicks) && Holds(part->GetArea(), place);
    });
    // A part that takes clicks itself suppresses the agent's message, whatever the base class has
    // chosen.
    return isTaken ? -1 : message;
}

// --- Life ---

void CompoundAgent::Update() {
    Agent::Update();
    // Parts may come and go meanwhile.
    for (int32_t number = 0; number < GetPartCount(); ++number)
        if (CompoundPart* const part = GetPart(number)) part->Animate();
    // Comes after the loop, since animating part 0 may have changed the image that gives the size.
    TakeImageSize();
}

void CompoundAgent::HandleOther(const Message& message) {
    // The script may end the agent.
    const AgentHandle self = selfHandle;
    Agent::HandleOther(message);
    // Count and part are looked up again on each turn, because handling a message can add or
    // remove parts. After MakeGarbage the count is 0 and the loop ends.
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

void CompoundAgent::SetPlane(int32_t plane, int32_t part) {
    EntityImage* const image = FindImage(part);
    if (!image) return;
    if (part == 0) return Agent::SetPlane(plane, part);
    image->SetPlane(plane);
    // A plain part keeps the plane that it was made with.
    GetPart(part)->FollowPlane(GetPlane(0));
}

void CompoundAgent::ApplyPlane(int32_t plane) {
    // Part 0 takes the plane as it is; the others are only told the new base that they count from.
    if (EntityImage* const main = FindImage(0)) main->SetPlane(plane);
    for (size_t number = 1; number < parts.size(); ++number)
        if (parts[number]) parts[number]->FollowPlane(plane);
}

// --- Images ---

EntityImage* CompoundAgent::FindImage(int32_t part) const {
    const CompoundPart* const found = GetPart(part);
    return found ? found->image.get() : nullptr;
}

void CompoundAgent::ChangeImages(int32_t part, Reach reach, const ImageChange& change) {
    if (part == EveryPart) {
        // Calls itself once for each number; a gap matches neither branch and is passed over.
        for (int32_t number = 0; number < GetPartCount(); ++number) ChangeImages(number, reach, change);
    } else if (CompoundPart* const found = GetPart(part)) {
        found->ChangeImages(reach == Reach::ImagesAndFronts, change);
    }
}

void CompoundAgent::SetDrawingLayer(int32_t layer) {
    for (const auto& part : parts)
        if (part) part->SetFloating(layer);
}

void CompoundAgent::Show() {
    for (const auto& part : parts)
        if (part) part->Show();
}

void CompoundAgent::Hide() {
    for (const auto& part : parts)
        if (part) part->Hide();
}

Camera* CompoundAgent::GetPartCamera(int32_t part) const {
    const CompoundPart* const found = GetPart(part);
    return found ? found->GetCamera() : nullptr;
}

int32_t CompoundAgent::FindPartWithCamera(const Camera* camera) const {
    if (!camera) return -1;
    const auto found =
        std::ranges::find_if(parts, [camera](const auto& part) { return part && part->GetCamera() == camera; });
    // The position in the vector is the part number, because gaps keep their slots.
    return found == parts.end() ? -1 : int32_t(found - parts.begin());
}

bool CompoundAgent::ShowPose(int32_t pose, int32_t part) {
    if (!GetPart(part) || !GetPart(part)->ShowPose(pose)) return false;
    if (part == 0) TakeImageSize();
    return true;
}

bool CompoundAgent::SetAnimation(std::span<const uint8_t> poses, int32_t part) {
    return FindImage(part) && GetPart(part)->SetAnimation(poses);
}

void CompoundAgent::Tint(TintManager* tint, int32_t part, bool currentFrameOnly) {
    CompoundPart* const found = GetPart(part);
    if (!found) return;
    // Tinting may put another image object in place of this one, and only then are the fronts
    // raised again. The old pointer is just compared and must not be followed, as its image may be
    // gone.
    const EntityImage* const before = found->image.get();
    found->Tint(tint, currentFrameOnly);
    if (found->image.get() != before) RaiseFronts(part);
}

void CompoundAgent::Unclone(int32_t part) {
    if (CompoundPart* const found = GetPart(part)) GiveSharedPixels(found->image);
}

void CompoundAgent::SetMirrored(bool isMirrored) {
    mirrored = isMirrored;
    // The two settings cancel each other out: a part that is mirrored within a mirrored agent gets
    // true != true, which is false, and is drawn unmirrored.
    for (const auto& part : parts)
        if (part) part->DrawMirrored(isMirrored != part->mirroredInAgent);
}

void CompoundAgent::SetFlipped(bool isFlipped) {
    flipped = isFlipped;
    for (const auto& part : parts)
        if (part) part->DrawFlipped(isFlipped != part->flippedInAgent);
}

void CompoundAgent::SetTransparencyAware(bool isAware, int32_t part) {
    if (CompoundPart* const found = GetPart(part)) found->pixelHitTest = isAware;
}

void CompoundAgent::DrawLine(Point from, Point to, const LineStyle& style) {
    Agent::DrawLine(from, to, style);
    hasDebugLines = true;
}
