#include <algorithm>

#include "agents/Agent.h"
#include "display/entity/EntityImage.h"
#include "display/entity/ImageReplacement.h"
#include "display/galleries/Gallery.h"
#include "display/images/Bitmap.h"
#include "display/scene/Sprite.h"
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
int32_t Agent::StepClickCycle() {
    if (clickIndex < 0) return clickAction;
    clickAction = -1;
    // Some may be left out, or all.
    for (size_t tries = 0; clickAction == -1 && tries < clickMessages.size(); ++tries) {
        clickAction = clickMessages[size_t(clickIndex)];
        clickIndex = (clickIndex + 1) % int32_t(clickMessages.size());
    }
    return clickAction;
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
    return image && EntityImage::IsAreaOnScreen(image->position, image->imageSize);
}
void Agent::Show() {
    if (image) image->LinkToCamera(true);
}
void Agent::Hide() {
    if (image) image->Unlink();
}
bool Agent::IsShown() const {
    return image && image->linked;
}
void Agent::SetCameraShy(bool isShy) {
    if (image) image->SetCameraShy(isShy);
}

void Agent::SetGallery(const FilePath& file, int32_t firstImage, int32_t) {
    if (!image || image->galleryName.GetName() == file.InLowerCase().GetName()) return;
    if (!ReplaceGallery(*image, file, uint32_t(firstImage))) return;
    AddDefaultHandlePoints();
    SetCameraShy(TestAttributes(CameraShy) != 0);
    RefreshDrawingLayer();
    if (TestAttributes(Rotatable | Presence)) ShowFacing();
}
std::string Agent::GetGalleryName(int32_t) const {
    return image ? image->galleryName.GetName() : std::string();
}
void Agent::SaveGallery(const FilePath& file) const {
    if (image) image->SaveGallery(file);
}
bool Agent::UsesWideImageFormat() const {
    const EntityImage* const main = GetMainImage();
    return main && main->UsesWideFormat();
}
void Agent::GalleryReloaded(Gallery& gallery) {
    if (!image || !image->OnGalleryChanged(&gallery)) return;
    TakeImageSize();
    pickUpPoints.resize(image->imageCount, {-1, -1});
    carryPoints.resize(image->imageCount, {-1, -1});
}
void Agent::GalleryReleasing(Gallery& gallery) {
    if (image) image->ReleaseGalleryBitmaps(gallery);
}

// False only when the file cannot be written: without such an image there is nothing to write.
bool Agent::SaveImageAsBitmap(int32_t pose, const std::string& fileName, int32_t) const {
    const std::shared_ptr<Bitmap> bitmap = image ? image->FindPoseBitmap(pose) : nullptr;
    return !bitmap || bitmap->SaveAsBmp(fileName, image->GetDrawnTint());
}
bool Agent::SaveImageAsPng(int32_t pose, const std::string& fileName, int32_t) const {
    const std::shared_ptr<Bitmap> bitmap = image ? image->FindPoseBitmap(pose) : nullptr;
    return !bitmap || bitmap->SaveAsPng(fileName, image->GetDrawnTint());
}

void Agent::TakeImageSize() {
    const EntityImage* const main = GetMainImage();
    if (!main) return;
    // Asked every tick, and mostly it is the same.
    if (width != float(main->imageSize.width)) SetWidth(float(main->imageSize.width));
    if (height != float(main->imageSize.height)) SetHeight(float(main->imageSize.height));
}
void Agent::SetBlock(int32_t blockWidth, int32_t blockHeight, int32_t) {
    if (!image) return;
    image->SetBlockSize({blockWidth, blockHeight});
    TakeImageSize();
}
void Agent::SetMirrored(bool isMirrored) {
    if (!image) return;
    image->SetMirrored(isMirrored);
    mirrored = isMirrored;
}
void Agent::SetFlipped(bool isFlipped) {
    if (!image) return;
    image->SetFlipped(isFlipped);
    flipped = isFlipped;
}
bool Agent::SetTransparencyAware(bool isAware, int32_t) {
    preciseHit = isAware;
    return true;
}
void Agent::SetScale(float factor, bool isOn, int32_t) {
    if (image) image->SetScale(factor, isOn);
}
float Agent::GetScale(int32_t) const {
    const DrawOptions* const options = GetDrawOptions();
    return options && options->scaled && options->scale > 0 ? options->scale : 1;
}
void Agent::SetStretch(int32_t stretchedWidth, int32_t stretchedHeight, bool isOn, int32_t) {
    if (image) image->SetStretch({stretchedWidth, stretchedHeight}, isOn);
}
void Agent::SetAlpha(int32_t transparency, bool isOn, int32_t) {
    if (image) image->SetAlpha(transparency, isOn);
}
void Agent::SetShadow(int32_t transparency, int32_t offsetX, int32_t offsetY, bool isOn) {
    if (image) image->SetShadow(transparency, {offsetX, offsetY}, isOn);
}
void Agent::SetOutline(uint8_t red, uint8_t green, uint8_t blue, int32_t thickness) {
    if (image) image->SetOutline(red, green, blue, thickness);
}
void Agent::ClearOutline() {
    if (image) image->ClearOutline();
}
void Agent::SetRotation(int32_t degrees, int32_t) {
    if (image) image->SetRotation(uint16_t((degrees % 360 + 360) % 360));
}
int32_t Agent::GetRotation(int32_t) const {
    const DrawOptions* const options = GetDrawOptions();
    return options ? options->rotation : 0;
}
void Agent::SetRotationPivot(Vector2 pivot, int32_t) {
    if (image) image->SetRotationPivot(pivot);
}
void Agent::ClearRotationPivot(int32_t) {
    if (image) image->SetRotationPivot({});
}
bool Agent::IsRotationPivotOn(int32_t) const {
    const DrawOptions* const options = GetDrawOptions();
    return options && options->pivoted;
}
float Agent::GetRotationPivotX(int32_t) const {
    const DrawOptions* const options = GetDrawOptions();
    return options ? options->pivotX : image ? 0 : -1;
}
float Agent::GetRotationPivotY(int32_t) const {
    const DrawOptions* const options = GetDrawOptions();
    return options ? options->pivotY : image ? 0 : -1;
}
// Null without a sprite.
const DrawOptions* Agent::GetDrawOptions() const {
    return image && image->sprite ? &image->sprite->options : nullptr;
}
