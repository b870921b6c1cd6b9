/*
 * Carries out what is asked of an agent's images: poses, animations, galleries, tints, shaders,
 * mirroring and lines. Most methods reach a part through FindImage, or through ChangeImages where
 * fronts or several parts are meant; the versions here know a single image and ignore the part
 * number. Whatever may alter the size of the main image goes on to TakeImageSize, which brings
 * width and height into line and keeps the agent on its side of a seam.
 */
#include <algorithm>

#include "agents/Agent.h"
#include "display/entity/EntityImage.h"
#include "display/entity/ImageReplacement.h"
#include "display/galleries/Gallery.h"
#include "display/images/Bitmap.h"
#include "display/images/Resampling.h"
#include "display/scene/Sprite.h"
#include "script/machine/ZELKMachine.h"
#include "world/map/Map.h"
#include "world/World.h"

// --- The images: one, unless the kind of agent has its own answer ---

EntityImage* Agent::FindImage(int32_t) const {
    return image.get();
}

void Agent::ChangeImages(int32_t, Reach, const ImageChange& change) {
    if (image) change(*image);
}

// Goes through the parts in order and skips numbers without an image. The result is null when none
// passes the test.
template <typename Test>
const EntityImage* Agent::FindFirstImage(Test test) const {
    for (int32_t part = 0; part < GetPartCount(); ++part)
        if (const EntityImage* const found = FindImage(part); found && test(*found)) return found;
    return nullptr;
}

// --- In view ---

bool Agent::IsOnScreen() const {
    return FindFirstImage([this](const EntityImage& each) { return IsImageOnScreen(each); }) != nullptr;
}

void Agent::Show() {
    if (image) image->LinkToCamera(true);
}

void Agent::Hide() {
    if (image) image->Unlink();
}

bool Agent::IsShown() const {
    const EntityImage* const main = GetMainImage();
    return main && main->linked;
}

void Agent::SetCameraShy(bool isShy) {
    ChangeImages(EveryPart, Reach::ImagesAndFronts, [isShy](EntityImage& each) { each.SetCameraShy(isShy); });
}

// --- Poses ---

bool Agent::ShowPose(int32_t pose, int32_t) {
    // A pose that is refused leaves the size alone.
    if (!image || !image->ShowPose(pose)) return false;
    TakeImageSize();
    return true;
}

int32_t Agent::GetPose(int32_t part) const {
    const EntityImage* const found = FindImage(part);
    // Image numbers count within the gallery, and a pose counts from poseImage: image 17 with a
    // poseImage of 12 is pose 5. GetBase measures poseImage from baseImage in the same way. Both
    // give -1 when there is no such part.
    return found ? int32_t(found->currentImage - found->poseImage) : -1;
}

bool Agent::SetBase(int32_t base, int32_t part) {
    EntityImage* const found = FindImage(part);
    return found && found->SetBase(uint32_t(base));
}

int32_t Agent::GetBase(int32_t part) const {
    const EntityImage* const found = FindImage(part);
    return found ? int32_t(found->poseImage - found->baseImage) : -1;
}

int32_t Agent::GetAbsoluteBase(int32_t part) const {
    const EntityImage* const found = FindImage(part);
    return found ? int32_t(found->GetBaseImage()) : -1;
}

bool Agent::SetAnimation(std::span<const uint8_t> poses, int32_t part) {
    EntityImage* const found = FindImage(part);
    // Checked before anything is set, so the old animation goes on when the new one does not suit
    // the image.
    if (!found || !found->CanAnimate(poses)) return false;
    found->SetAnimation(poses.data(), poses.size());
    return true;
}

bool Agent::IsAnimationOver(int32_t part) const {
    const EntityImage* const found = FindImage(part);
    // A part without an image counts as finished, so that nobody waits for it forever.
    return !found || found->IsAnimationOver();
}

Vector2 Agent::GetPartSize(int32_t part) const {
    const EntityImage* const found = FindImage(part);
    // An agent with a single image is as large as that was in its last tick.
    if (!found || image) return {width, height};
    return {float(found->imageSize.width), float(found->imageSize.height)};
}

void Agent::TakeImageSize() {
    const EntityImage* const main = GetMainImage();
    if (!main) return;
    const Vector2 size = {float(main->imageSize.width), float(main->imageSize.height)};
    // Asked every tick, and mostly it is the same.
    if (size == Vector2{width, height}) return;
    const bool mayCrossSeam =
        movementStatus == Autonomous && theWorld && theWorld->GetMap().GetWrappingMetaRoomCount() > 0;
    // Asked before the size changes, because that moves the middle: growing from 40 to 100 wide
    // shifts it by 30, perhaps out of the metaroom. -1 means that no shift is needed afterwards.
    const int32_t metaRoom = mayCrossSeam ? GetMetaRoom() : -1;
    if (width != size.x) SetWidth(size.x);
    if (height != size.y) SetHeight(size.y);
    // Beside a seam, the middle of another image may lie beyond it.
    if (metaRoom >= 0) ShiftIntoWrapRange(metaRoom);
}

// --- Galleries ---

void Agent::SetGallery(const FilePath& file, int32_t firstImage, int32_t part) {
    EntityImage* const found = FindImage(part);
    if (!found) return;
    // Names are compared with the new one in lower case. When they are equal, ReplaceGallery is
    // not called and firstImage has no effect.
    const bool isReplaced = found->galleryName.GetName() != file.InLowerCase().GetName() &&
                            ReplaceGallery(*found, file, uint32_t(firstImage));
    if (isReplaced) RaiseFronts(part);
    if (isReplaced && found == GetMainImage()) AddDefaultHandlePoints();
    // An agent made of parts puts itself right even when the file stays the same.
    if (image && !isReplaced) return;
    SetCameraShy(TestAttributes(CameraShy) != 0);
    if (image) RefreshDrawingLayer();
    if (TestAttributes(Rotatable | Presence)) ShowFacing();
}

void Agent::RaiseFronts(int32_t part) {
    ChangeImages(part, Reach::ImagesAndFronts, [](EntityImage& each) { each.SetPlane(each.GetPlane()); });
}

std::string Agent::GetGalleryName(int32_t part) const {
    const EntityImage* const found = FindImage(part);
    return found ? found->galleryName.GetName() : std::string();
}

void Agent::GalleryReloaded(Gallery& gallery) {
    const EntityImage* const main = FindImage(0);
    bool isOwn = false;
    ChangeImages(EveryPart, Reach::ImagesAndFronts, [&](EntityImage& each) {
        // The call stands first so that it is made for all the images, not just the main one.
        if (each.OnGalleryChanged(&gallery) && &each == main) isOwn = true;
    });
    // isOwn can be set only by an image that equals main, so main is not null from here on.
    if (!isOwn) return;
    TakeImageSize();
    // Points of images that remain are kept. Going from 4 images to 6 adds two entries of -1, -1,
    // and a smaller gallery drops the last ones.
    pickUpPoints.resize(main->imageCount, {-1, -1});
    carryPoints.resize(main->imageCount, {-1, -1});
}

// A missing part or pose counts as success, here and for PNG. False means that the writing itself
// failed.
bool Agent::SaveImageAsBitmap(int32_t pose, const std::string& fileName, int32_t part) const {
    const EntityImage* const found = FindImage(part);
    const std::shared_ptr<Bitmap> bitmap = found ? found->FindPoseBitmap(pose) : nullptr;
    return !bitmap || bitmap->SaveAsBmp(fileName, found->sprite->GetColourEffects());
}

bool Agent::SaveImageAsPng(int32_t pose, const std::string& fileName, int32_t part) const {
    const EntityImage* const found = FindImage(part);
    const std::shared_ptr<Bitmap> bitmap = found ? found->FindPoseBitmap(pose) : nullptr;
    return !bitmap || bitmap->SaveAsPng(fileName, found->sprite->GetColourEffects());
}

void Agent::SetBlock(int32_t blockWidth, int32_t blockHeight, int32_t part) {
    EntityImage* const found = FindImage(part);
    if (!found) return;
    found->SetBlockSize({blockWidth, blockHeight});
    // Another block size can change how large the image is, and the agent has to follow when it is
    // the main one.
    if (found == GetMainImage()) TakeImageSize();
}

// --- Tint, and pixels of its own ---

void Agent::Tint(TintManager* tint, int32_t, bool currentFrameOnly) {
    currentFrameOnly ? TintFirstImage(image, tint) : TintImage(image, tint, false);
}

// The amounts stay untouched when the part is missing or has no tint, so the caller must fill them
// in beforehand.
void Agent::GetTint(TintAmounts& amounts, int32_t part) const {
    const EntityImage* const found = FindImage(part);
    if (found && found->tinted) amounts = found->tint;
}

void Agent::Unclone(int32_t) {
    GiveSharedPixels(image);
}

bool Agent::CloneImage(bool currentFrameOnly) {
    GiveOwnPixels(image, currentFrameOnly);
    // Tells whether there is an image, not whether pixels were copied.
    return image != nullptr;
}

void Agent::ScaleOwnImage(int32_t pose, float factor) {
    if (!image) return;
    // A single pose is scaled through the image's own setting. Only -1 goes on to resample the
    // pixels themselves.
    if (pose != -1) return image->SetScale(factor, factor > 0);
    // The pixels must be the agent's own first: resampling works on the gallery's bitmaps, and
    // others that share them would change too.
    CloneImage(false);
    image->animationLength = 0;
    Gallery* const gallery = image->sprite->gallery.get();
    // By now the image has been cloned and its animation stopped, even if nothing is resampled.
    if (!gallery || gallery->kind == Gallery::BackgroundTiles) return;
    ResampleBitmaps(gallery->GetBitmaps(), factor);
    // The image has to take up the resampled bitmap before the agent takes its size from it.
    image->UpdateImage();
    TakeImageSize();
}

// --- Shaders ---

void Agent::SetShader(const std::string& name, const ShaderParameters& parameters, int32_t part) {
    ChangeImages(part, Reach::ImagesAndFronts, [&](EntityImage& each) { each.SetShader(name, parameters); });
}

std::string Agent::GetShader(int32_t part) const {
    // For every part together, the first one that has an image speaks for all.
    const EntityImage* const found =
        part == EveryPart ? FindFirstImage([](const EntityImage&) { return true; }) : FindImage(part);
    return found ? found->GetLook().shader.name : std::string();
}

void Agent::SetShaderBleed(const ShaderBleed& bleed, int32_t part) {
    ChangeImages(part, Reach::ImagesAndFronts, [&bleed](EntityImage& each) { each.SetShaderBleed(bleed); });
}

int32_t Agent::GetShaderBleed(int32_t part) const {
    const EntityImage* const found = FindImage(part);
    int32_t largest = found ? found->GetLargestShaderBleed() : 0;
    // The inner calls ask for single parts and skip this loop, so the recursion is one level deep.
    // Parts with bleeds of 3, 8 and 5 give 8.
    for (int32_t each = 0; part == EveryPart && each < GetPartCount(); ++each)
        largest = std::max(largest, GetShaderBleed(each));
    return largest;
}

void Agent::UpdateShaders() {
    ChangeImages(EveryPart, Reach::ImagesAndFronts, [](EntityImage& each) { each.sprite->ApplyShader(); });
}

// --- Mirrors, transparent pixels and lines ---

void Agent::SetMirrored(bool isMirrored) {
    // Without an image the field stays as it is too, so it does not claim a mirroring that was not
    // applied.
    if (!image) return;
    image->SetMirrored(isMirrored);
    mirrored = isMirrored;
}

void Agent::SetFlipped(bool isFlipped) {
    if (!image) return;
    image->SetFlipped(isFlipped);
    flipped = isFlipped;
}

void Agent::SetTransparencyAware(bool isAware, int32_t) {
    // The image is not touched: HitTest reads this field and then tests pixels even when the
    // caller did not ask for it.
    preciseHit = isAware;
}

void Agent::DrawLine(Point from, Point to, const LineStyle& style) {
    if (EntityImage* const main = GetMainImage()) main->AddLine(from, to, style);
}

void Agent::ResetLines() {
    if (EntityImage* const main = GetMainImage()) main->ClearLines();
}
