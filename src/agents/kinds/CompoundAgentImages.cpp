/*
 * Carries out what is asked of an agent's looks: visibility, poses, galleries, tints, shaders,
 * drawing effects and lines. Changes mostly go through ForParts or ChangeImages, which turn a part
 * number into a visit to that part, or to all existing parts for EveryPart. Questions mostly go
 * through FindImage or FindOptions and have a fallback answer for when nothing is found. Part 0
 * counts for more than itself, because the agent's size and its handle points depend on it, so
 * methods that change its image bring those up to date as well.
 */
#include <algorithm>
#include <utility>

#include "agents/kinds/CompoundAgent.h"
#include "agents/parts/CompoundPart.h"
#include "display/entity/EntityImage.h"
#include "display/entity/ImageReplacement.h"
#include "display/galleries/Gallery.h"
#include "display/images/Bitmap.h"
#include "display/scene/Sprite.h"

// --- Finding parts ---

namespace {

constexpr int32_t EveryPart = -1;

int32_t FirstForAll(int32_t part) {
    // A question about every part can have only one answer, and part 0 gives it.
    return part == EveryPart ? 0 : part;
}

}  // namespace

EntityImage* CompoundAgent::FindImage(int32_t part) const {
    const CompoundPart* const found = GetPart(part);
    return found ? found->image.get() : nullptr;
}

const DrawOptions* CompoundAgent::FindOptions(int32_t part) const {
    const EntityImage* const image = FindImage(FirstForAll(part));
    // Null has two meanings here: there is no image, or the image has no sprite at present. The
    // pivot getters below tell the two apart.
    return image && image->sprite ? &image->sprite->options : nullptr;
}

// A number without a part is passed over silently. The method is const but still hands out
// changeable parts, as const does not reach through the owning pointers. The visitor must not add
// or remove parts, because the loop walks the vector itself.
template <typename Visit>
void CompoundAgent::ForParts(int32_t number, Visit visit) const {
    if (number != EveryPart) {
        if (CompoundPart* const part = GetPart(number)) visit(*part);
        return;
    }
    for (const auto& part : parts)
        if (part) visit(*part);
}

template <typename Change>
void CompoundAgent::ChangeImages(int32_t number, Change change) const {
    ForParts(number, [&change](CompoundPart& part) {
        if (!part.image) return;
        change(*part.image);
        // Told after each change, so that the part can bring whatever depends on its image up to
        // date. Changing an image directly would leave this out.
        part.OnImageChanged();
    });
}

// --- Being seen ---

bool CompoundAgent::IsOnScreen() const {
    // One part in view is enough. Only place and size are compared, so the answer does not tell
    // whether the agent is shown; that is for IsShown.
    return std::ranges::any_of(parts, [](const auto& part) {
        return part && part->image && EntityImage::IsAreaOnScreen(part->image->position, part->image->imageSize);
    });
}

void CompoundAgent::Show() {
    ForParts(EveryPart, [](CompoundPart& part) { part.Show(); });
}

void CompoundAgent::Hide() {
    ForParts(EveryPart, [](CompoundPart& part) { part.Hide(); });
}

bool CompoundAgent::IsShown() const {
    const EntityImage* const main = FindImage(0);
    // Part 0 speaks for the whole agent: without its image the agent counts as hidden, even if
    // other parts are there.
    return main && main->linked;
}

void CompoundAgent::SetCameraShy(bool isShy) {
    ForParts(EveryPart, [isShy](CompoundPart& part) { part.SetCameraShy(isShy); });
}

Camera* CompoundAgent::GetPartCamera(int32_t part) const {
    const CompoundPart* const found = GetPart(part);
    return found ? found->GetCamera() : nullptr;
}

int32_t CompoundAgent::FindPartWithCamera(const Camera* camera) const {
    // Without this, a null camera would match the first part that has no camera.
    if (!camera) return -1;
    const auto found =
        std::ranges::find_if(parts, [camera](const auto& part) { return part && part->GetCamera() == camera; });
    return found == parts.end() ? -1 : int32_t(found - parts.begin());
}

// --- Poses ---

bool CompoundAgent::ShowPose(int32_t pose, int32_t part) {
    if (!GetPart(part) || !GetPart(part)->ShowPose(pose)) return false;
    if (part == 0) TakeImageSize();
    return true;
}

int32_t CompoundAgent::GetPose(int32_t part) const {
    const EntityImage* const image = FindImage(part);
    // Images are counted in steps: a base is counted from baseImage, and a pose from poseImage,
    // where the current base starts. With poseImage 10 and currentImage 12, the pose is 2.
    return image ? int32_t(image->currentImage - image->poseImage) : -1;
}

bool CompoundAgent::SetBase(int32_t base, int32_t part) {
    EntityImage* const image = FindImage(part);
    return image && image->SetBase(uint32_t(base));
}

int32_t CompoundAgent::GetBase(int32_t part) const {
    const EntityImage* const image = FindImage(part);
    // With baseImage 4 and poseImage 10, the base is 6. It is relative, unlike the result of
    // GetAbsoluteBase.
    return image ? int32_t(image->poseImage - image->baseImage) : -1;
}

int32_t CompoundAgent::GetAbsoluteBase(int32_t part) const {
    const EntityImage* const image = FindImage(part);
    return image ? int32_t(image->GetBaseImage()) : -1;
}

bool CompoundAgent::SetAnimation(std::span<const uint8_t> poses, int32_t part) {
    // An image found also proves that the part exists, so GetPart cannot be null after it.
    return FindImage(part) && GetPart(part)->SetAnimation(poses);
}

bool CompoundAgent::SetFrameRate(int32_t rate, int32_t part) {
    if (!FindImage(part)) return false;
    GetPart(part)->SetFrameRate(rate);
    return true;
}

bool CompoundAgent::IsAnimationOver(int32_t part) const {
    const EntityImage* const image = FindImage(part);
    // A part without an image counts as finished, so nobody waits for an animation that cannot
    // run.
    return !image || image->IsAnimationOver();
}

float CompoundAgent::GetPartWidth(int32_t part) const {
    const EntityImage* const image = FindImage(part);
    // Without an image the answer is the width of the whole agent, not 0.
    return image ? float(image->imageSize.width) : width;
}

float CompoundAgent::GetPartHeight(int32_t part) const {
    const EntityImage* const image = FindImage(part);
    return image ? float(image->imageSize.height) : height;
}

// --- Galleries ---

void CompoundAgent::SetGallery(const FilePath& file, int32_t firstImage, int32_t part) {
    EntityImage* const image = FindImage(part);
    // The name is compared in lower case, so another spelling of the same gallery changes nothing.
    // In that case firstImage is ignored too. Handle points are made anew only when the
    // replacement has worked and it was for part 0, since they belong to the images of that part.
    if (image && image->galleryName.GetName() != file.InLowerCase().GetName() &&
        ReplaceGallery(*image, file, uint32_t(firstImage)) && part == 0)
        AddDefaultHandlePoints();
    // From here on everything runs whenever the part exists, even if the gallery has stayed the
    // same. A replaced image has to get the agent's camera shyness and facing again.
    if (!GetPart(part)) return;
    SetCameraShy(TestAttributes(CameraShy) != 0);
    if (TestAttributes(Rotatable | Presence)) ShowFacing();
}

std::string CompoundAgent::GetGalleryName(int32_t part) const {
    const EntityImage* const image = FindImage(part);
    return image ? image->galleryName.GetName() : std::string();
}

void CompoundAgent::SaveGallery(const FilePath& file) const {
    if (const EntityImage* const main = FindImage(0)) main->SaveGallery(file);
}

void CompoundAgent::GalleryReloaded(Gallery& gallery) {
    for (int32_t number = 0; number < GetPartCount(); ++number) {
        CompoundPart* const part = GetPart(number);
        // The order of these tests matters: OnGalleryChanged has to be called for each existing
        // part, and only after that is part 0 singled out for the agent's own data.
        if (!part || !part->OnGalleryChanged(gallery) || number != 0) continue;
        TakeImageSize();
        // Keeps one point for each image. Points already there stay, new images get -1, -1, and
        // surplus points are cut off: going from 3 images to 5 adds two such entries.
        pickUpPoints.resize(part->image->imageCount, {-1, -1});
        carryPoints.resize(part->image->imageCount, {-1, -1});
    }
}

void CompoundAgent::GalleryReleasing(Gallery& gallery) {
    ForParts(EveryPart, [&gallery](CompoundPart& part) { part.ReleaseGalleryBitmaps(gallery); });
}

bool CompoundAgent::SaveImageAsBitmap(int32_t pose, const std::string& fileName, int32_t part) const {
    const EntityImage* const image = FindImage(part);
    const std::shared_ptr<Bitmap> bitmap = image ? image->FindPoseBitmap(pose) : nullptr;
    // Having no bitmap to save counts as success, so false can only come from SaveAsBmp. A bitmap
    // is found only through an image, which is why image can be used here without another test.
    return !bitmap || bitmap->SaveAsBmp(fileName, image->GetDrawnTint());
}

bool CompoundAgent::SaveImageAsPng(int32_t pose, const std::string& fileName, int32_t part) const {
    const EntityImage* const image = FindImage(part);
    const std::shared_ptr<Bitmap> bitmap = image ? image->FindPoseBitmap(pose) : nullptr;
    return !bitmap || bitmap->SaveAsPng(fileName, image->GetDrawnTint());
}

void CompoundAgent::SetBlock(int32_t blockWidth, int32_t blockHeight, int32_t part) {
    if (CompoundPart* const found = GetPart(part)) found->SetBlockSize({blockWidth, blockHeight});
    // Another block size can change the extent of part 0, and the agent's size has to follow.
    if (part == 0) TakeImageSize();
}

// --- Tints and shaders ---

void CompoundAgent::Tint(TintManager* tint, int32_t part, bool currentFrameOnly) {
    if (CompoundPart* const found = GetPart(part)) found->Tint(tint, currentFrameOnly);
}

void CompoundAgent::GetTint(TintAmounts& amounts, int32_t part) const {
    const EntityImage* const image = FindImage(part);
    // The amounts stay untouched when there is no tint, so the caller must fill in its defaults
    // beforehand.
    if (image && image->tinted) amounts = image->tint;
}

void CompoundAgent::Unclone(int32_t part) {
    if (CompoundPart* const found = GetPart(part)) found->Unclone();
}

void CompoundAgent::SetShader(const std::string& name, const ShaderParameters& parameters, int32_t part) {
    ForParts(part, [&](CompoundPart& found) { found.SetShader(name, parameters); });
}

std::string CompoundAgent::GetShader(int32_t part) const {
    const EntityImage* image = FindImage(part);
    // EveryPart is -1, which as an unsigned number lies beyond the end of the vector, so the
    // lookup above finds nothing. The loop then takes the first part that has an image. That image
    // settles the answer, even if its shader name is empty.
    for (int32_t number = 0; part == EveryPart && !image && number < GetPartCount(); ++number)
        image = FindImage(number);
    return image ? image->shaderName : std::string();
}

void CompoundAgent::SetShaderBleed(const ShaderBleed& bleed, int32_t part) {
    ForParts(part, [&bleed](CompoundPart& found) { found.SetShaderBleed(bleed); });
}

int32_t CompoundAgent::GetShaderBleed(int32_t part) const {
    // Starting at 0 also covers the case that no part is visited, and keeps a negative value from
    // being returned.
    int32_t largest = 0;
    ForParts(part, [&largest](const CompoundPart& found) { largest = std::max(largest, found.GetShaderBleed()); });
    return largest;
}

bool CompoundAgent::HasShader() const {
    return std::ranges::any_of(
        parts, [](const auto& part) { return part && part->image && !part->image->shaderName.empty(); });
}

void CompoundAgent::UpdateShaders() {
    ForParts(EveryPart, [](CompoundPart& part) { part.UpdateShader(); });
}

// --- Effects ---

void CompoundAgent::SetMirrored(bool isMirrored) {
    mirrored = isMirrored;
    ForParts(EveryPart, [isMirrored](CompoundPart& part) { part.SetMirrored(isMirrored != part.mirrored); });
}

void CompoundAgent::SetFlipped(bool isFlipped) {
    flipped = isFlipped;
    ForParts(EveryPart, [isFlipped](CompoundPart& part) { part.SetFlipped(isFlipped != part.flipped); });
}

bool CompoundAgent::SetTransparencyAware(bool isAware, int32_t part) {
    CompoundPart* const found = GetPart(part);
    if (found) found->pixelHitTest = isAware;
    return found != nullptr;
}

void CompoundAgent::SetScale(float factor, bool isOn, int32_t part) {
    ChangeImages(part, [=](EntityImage& image) { image.SetScale(factor, isOn); });
}

float CompoundAgent::GetScale(int32_t part) const {
    const DrawOptions* const options = FindOptions(part);
    // Gives the scale that is in force, not the stored one: a stored 2 with scaling switched off
    // comes back as 1. A factor that is not above 0 is also reported as 1.
    return options && options->scaled && options->scale > 0 ? options->scale : 1;
}

void CompoundAgent::SetStretch(int32_t stretchedWidth, int32_t stretchedHeight, bool isOn, int32_t part) {
    ChangeImages(part, [=](EntityImage& image) { image.SetStretch({stretchedWidth, stretchedHeight}, isOn); });
}

void CompoundAgent::SetAlpha(int32_t transparency, bool isOn, int32_t part) {
    // Goes to the part and not to its image, so that parts without an image are reached as well,
    // unlike with scale and stretch.
    ForParts(part, [=](CompoundPart& found) { found.SetAlpha(transparency, isOn); });
}

void CompoundAgent::SetShadow(int32_t transparency, int32_t offsetX, int32_t offsetY, bool isOn) {
    // Shadow and outline take no part number: they are set on all images of the agent alike.
    ChangeImages(EveryPart, [=](EntityImage& image) { image.SetShadow(transparency, {offsetX, offsetY}, isOn); });
}

void CompoundAgent::SetOutline(uint8_t red, uint8_t green, uint8_t blue, int32_t thickness) {
    ChangeImages(EveryPart, [=](EntityImage& image) { image.SetOutline(red, green, blue, thickness); });
}

void CompoundAgent::ClearOutline() {
    ChangeImages(EveryPart, [](EntityImage& image) { image.ClearOutline(); });
}

void CompoundAgent::SetRotation(int32_t degrees, int32_t part) {
    // The remainder keeps the sign of its left side in C++, so 360 is added before the second one.
    // -90 becomes 270, 450 becomes 90 and 720 becomes 0. The result lies between 0 and 359 and
    // fits the 16 bits.
    const auto angle = uint16_t((degrees % 360 + 360) % 360);
    ChangeImages(part, [angle](EntityImage& image) { image.SetRotation(angle); });
}

int32_t CompoundAgent::GetRotation(int32_t part) const {
    const DrawOptions* const options = FindOptions(part);
    return options ? options->rotation : 0;
}

void CompoundAgent::SetRotationPivot(Vector2 pivot, int32_t part) {
    ChangeImages(part, [pivot](EntityImage& image) { image.SetRotationPivot(pivot); });
}

void CompoundAgent::ClearRotationPivot(int32_t part) {
    ChangeImages(part, [](EntityImage& image) { image.SetRotationPivot({}); });
}

bool CompoundAgent::IsRotationPivotOn(int32_t part) const {
    const DrawOptions* const options = FindOptions(part);
    return options && options->pivoted;
}

float CompoundAgent::GetRotationPivotX(int32_t part) const {
    const DrawOptions* const options = FindOptions(part);
    // Three cases: the stored pivot when there are options, 0 for an image without a sprite, and
    // -1 when there is no image at all.
    return options ? options->pivotX : FindImage(FirstForAll(part)) ? 0 : -1;
}

float CompoundAgent::GetRotationPivotY(int32_t part) const {
    const DrawOptions* const options = FindOptions(part);
    return options ? options->pivotY : FindImage(FirstForAll(part)) ? 0 : -1;
}

// --- Lines ---

void CompoundAgent::DrawLine(Point from, Point to, const LineStyle& style) {
    // Lines belong to part 0 alone, whichever part they cross. The flag below is set even when
    // that part is missing.
    if (CompoundPart* const main = GetPart(0)) main->DrawLine(from, to, style);
    hasDebugLines = true;
}

void CompoundAgent::ResetLines() {
    if (CompoundPart* const main = GetPart(0)) main->ResetLines();
}
