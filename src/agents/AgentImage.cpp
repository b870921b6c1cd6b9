#include <algorithm>

#include "agents/Agent.h"
#include "display/entity/EntityImage.h"
#include "display/galleries/Gallery.h"
#include "script/machine/ZELKMachine.h"

// An agent of no further kind has no picture: the kinds that have one answer for their parts.

bool Agent::IsPartValid(int32_t) const {
    return true;
}
bool Agent::ShowPose(int32_t, int32_t) {
    return true;
}
int32_t Agent::GetPose(int32_t) const {
    return 0;
}
bool Agent::SetBase(int32_t, int32_t) {
    return true;
}
int32_t Agent::GetBase(int32_t) const {
    return -1;
}
int32_t Agent::GetAbsoluteBase(int32_t) const {
    return -1;
}
bool Agent::SetAnimation(std::span<const uint8_t>, int32_t) {
    return true;
}
bool Agent::SetFrameRate(int32_t, int32_t) {
    return true;
}
bool Agent::IsAnimationOver(int32_t) const {
    return true;
}
float Agent::GetPartWidth(int32_t) const {
    return width;
}
float Agent::GetPartHeight(int32_t) const {
    return height;
}
int32_t Agent::GetPlane(int32_t) const {
    return 0;
}
void Agent::SetPlane(int32_t, int32_t) {}
int32_t Agent::GetStoredPlane() const {
    return 0;
}
void Agent::ApplyPlane(int32_t) {}
int32_t Agent::GetClickMessage(Point) {
    return -1;
}
void Agent::DrawLine(Point, Point, const LineStyle&) {}
void Agent::ResetLines() {}
void Agent::Tint(TintManager*, int32_t, bool) {}
void Agent::GetTint(TintAmounts&, int32_t) const {}
bool Agent::CloneImage(bool) {
    return false;
}
void Agent::Unclone(int32_t) {}
void Agent::SetShader(const std::string&, const ShaderParameters&, int32_t) {}
std::string Agent::GetShader(int32_t) const {
    return {};
}
void Agent::SetShaderBleed(const ShaderBleed&, int32_t) {}
int32_t Agent::GetShaderBleed(int32_t) const {
    return 0;
}
bool Agent::HasShader() const {
    return false;
}
void Agent::UpdateShaders() {}
void Agent::ScaleOwnImage(int32_t, float, int32_t) {}

// --- With one image ---

bool Agent::IsOnScreen() const {
    return false;
}
void Agent::Show() {}
void Agent::Hide() {}
bool Agent::IsShown() const {
    return false;
}
void Agent::SetCameraShy(bool) {}
void Agent::SetGallery(const FilePath&, int32_t, int32_t) {}
std::string Agent::GetGalleryName(int32_t) const {
    return {};
}
void Agent::SaveGallery(const FilePath&) const {}
bool Agent::UsesWideImageFormat() const {
    return false;
}
void Agent::GalleryReloaded(Gallery&) {}
void Agent::GalleryReleasing(Gallery&) {}
bool Agent::SaveImageAsBitmap(int32_t, const std::string&, int32_t) const {
    return false;
}
bool Agent::SaveImageAsPng(int32_t, const std::string&, int32_t) const {
    return false;
}
void Agent::SetBlock(int32_t, int32_t, int32_t) {}
void Agent::SetMirrored(bool isMirrored) {
    if (image) mirrored = isMirrored;
}
void Agent::SetFlipped(bool isFlipped) {
    if (image) flipped = isFlipped;
}
bool Agent::SetTransparencyAware(bool isAware, int32_t) {
    preciseHit = isAware;
    return true;
}
void Agent::SetScale(float factor, bool isOn, int32_t) {
    if (image) image->SetScale(factor, isOn);
}
float Agent::GetScale(int32_t) const {
    return 1;
}
void Agent::SetStretch(int32_t stretchedWidth, int32_t stretchedHeight, bool isOn, int32_t) {
    if (image) image->SetStretch({stretchedWidth, stretchedHeight}, isOn);
}
void Agent::SetAlpha(int32_t, bool, int32_t) {}
void Agent::SetShadow(int32_t transparency, int32_t offsetX, int32_t offsetY, bool isOn) {
    if (image) image->SetShadow(transparency, {offsetX, offsetY}, isOn);
}
void Agent::SetOutline(uint8_t, uint8_t, uint8_t, int32_t) {}
void Agent::ClearOutline() {}
void Agent::SetRotation(int32_t, int32_t) {}
int32_t Agent::GetRotation(int32_t) const {
    return 0;
}
void Agent::SetRotationPivot(Vector2, int32_t) {}
void Agent::ClearRotationPivot(int32_t) {}
bool Agent::IsRotationPivotOn(int32_t) const {
    return false;
}
float Agent::GetRotationPivotX(int32_t) const {
    return -1;
}
float Agent::GetRotationPivotY(int32_t) const {
    return -1;
}

// --- What old archives cannot hold ---

static bool IsNewKind(const ZELKVar& value) {
    return value.IsList() || value.IsBlob();
}

static bool HoldsNewKind(const ZELKMachine& machine) {
    return IsNewKind(machine.from) || IsNewKind(machine.p1) || IsNewKind(machine.p2) ||
           std::ranges::any_of(machine.localVariables, IsNewKind);
}

bool Agent::NeedsExtendedFormat() const {
    constexpr int32_t highestOldProperty = 19;
    constexpr size_t longestOldSoundName = 4;
    const auto holdsNewKind = [](const auto& machine) { return HoldsNewKind(*machine); };
    const auto isNamedNewKind = [](const auto& variable) { return IsNewKind(variable.second); };
    return requestedEmission.property > highestOldProperty || appliedEmission.property > highestOldProperty ||
           floatsWithCamera || held || soundAttenuation != 0 || threat != 0 || soundRangeMultiple != 1 ||
           soundName.size() > longestOldSoundName || std::ranges::any_of(variables, IsNewKind) ||
           std::ranges::any_of(namedVariables, isNamedNewKind) || std::ranges::any_of(machineStack, holdsNewKind) ||
           std::ranges::any_of(machinePool, holdsNewKind) || (image && image->HasDrawingEffects());
}
