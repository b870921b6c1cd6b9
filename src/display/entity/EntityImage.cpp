/*
 * Keeps track of which gallery image an entity shows and passes this, with place, effects,
 * overlays and lines, to the sprite that is drawn. baseImage is where the entity's images begin in
 * the gallery, poseImage is what poses and animation frames are added to, and currentImage is the
 * one on show. A change of image goes through UpdateImage, which fills layer 0, takes over the
 * bitmap's size and renews the sprite's bound. Galleries are shared and can be cut into cells at
 * any time, after which OnGalleryChanged brings the indices back into range. The dialect decides
 * whether a missing image is refused or replaced.
 */
#include "display/entity/EntityImage.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "agents/manager/AgentManager.h"
#include "common/AuthorSettings.h"
#include "common/Dialect.h"
#include "common/ErrorReport.h"
#include "display/cameras/MainCamera.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/GallerySaving.h"
#include "display/images/Bitmap.h"
#include "display/images/SpriteFileReader.h"
#include "display/scene/Sprite.h"
#include "persistence/PersistentObjectFactory.h"
#include "world/World.h"

namespace {

const RegisterPersistent<EntityImage> registration("EntityImage");

// Where an EntityImageException was raised.
constexpr int32_t noGallery = 195;

// The world's edge for places beyond it.
int32_t Add(int32_t place, int32_t distance) {
    // The sum is made in 64 bits and then clamped: 2147483600 + 100 gives 2147483647 rather than a
    // negative edge.
    constexpr std::numeric_limits<int32_t> limits;
    return int32_t(std::clamp<int64_t>(int64_t(place) + distance, limits.min(), limits.max()));
}

// The standard dialect refuses images that do not exist; the older ones show the first instead.
bool RefusesMissingImages() {
    return theDialect == Dialect::Standard;
}

}  // namespace

EntityImage::EntityImage() : sprite(std::make_unique<Sprite>()) {}

EntityImage::EntityImage(const FilePath& gallery, int32_t newImageCount, int32_t newPlane, Point newPosition,
                         uint32_t newBaseImage, int32_t auxImage)
    : sprite(std::make_unique<Sprite>()),
      position(newPosition),
      galleryName(gallery.InLowerCase()),
      currentImage(newBaseImage),
      poseImage(newBaseImage),
      imageCount(uint32_t(newImageCount)),
      auxImage1(newBaseImage) {
    sprite->plane = newPlane;
    // Without a name there is no gallery, and Init is not reached: the image is not linked to the
    // camera either.
    if (galleryName.GetName().empty()) return;
    // The image count is left at 0 here, because Init sets it from newImageCount right after.
    if (!EntityImage::SetGallery(galleryName, newBaseImage, 0, true)) {
        throw EntityImageException(
            BuildErrorMessage("display_engine", 1, "EntityImage::EntityImage", galleryName.GetFullPath()), noGallery);
    }
    Init(newPlane, newPosition, newBaseImage, auxImage, newImageCount);
}

EntityImage::~EntityImage() {
    // The camera was given a plain pointer to this object, so it has to let go before the members
    // are destroyed.
    GetMainCamera().RemoveEntityImage(this, true);
    ClearLines();
}

void EntityImage::Init(int32_t newPlane, Point newPosition, uint32_t newBaseImage, int32_t auxImage,
                       int32_t newImageCount) {
    const uint32_t available = GetGalleryCount();
    // A count of 0 stands for the rest of the gallery: with 10 images and base 4 that is 6. Taking
    // the smaller value keeps a base of 12 at 0 instead of wrapping around.
    imageCount = newImageCount != 0 ? uint32_t(newImageCount) : available - std::min(available, newBaseImage);
    animationLength = 0;
    sprite->plane = newPlane;
    position = newPosition;
    baseImage = poseImage = currentImage = newBaseImage;
    auxImage2 = uint32_t(auxImage);
    // The base stays as it was asked for; only pose and current image fall back to 0. A gallery
    // that still waits to be cut is left out, since its count is not yet the final one.
    if (!RefusesMissingImages() && available > 0 && newBaseImage >= available && !sprite->gallery->awaitingSplit)
        currentImage = poseImage = 0;
    UpdateImage();
    LinkToCamera(false);
}

// --- Place ---

Rect EntityImage::MakeArea(Point corner, Size size) {
    return {corner.x, corner.y, Add(corner.x, size.width), Add(corner.y, size.height)};
}

// Has to follow each change of position, image size or an effect that alters the covered area,
// because this is how the sprite learns of it.
void EntityImage::UpdateBound() {
    sprite->SetBound(MakeArea(position, imageSize));
}

void EntityImage::SetPosition(Point newPosition) {
    position = newPosition;
    UpdateBound();
}

void EntityImage::SetPlane(int32_t newPlane) {
    // Written before the image is added again, so that the camera finds the new plane.
    sprite->plane = newPlane;
    if (!linked) return;
    MainCamera& camera = GetMainCamera();
    camera.ReaddEntityImage(this);
    for (const auto& line : lines) {
        line->plane = newPlane;
        camera.RemoveDrawable(line.get());
        camera.AddDrawable(line.get());
    }
}

void EntityImage::SetFloating(int32_t value, const Agent* agent) {
    // The agent is taken over even when the value is the same; only a new value marks the sprite
    // as changed.
    sprite->agent = agent;
    if (sprite->floating == value) return;
    sprite->floating = value;
    sprite->MarkChanged();
}

void EntityImage::SetCameraShy(bool isShy) {
    sprite->cameraShy = isShy;
}

int32_t EntityImage::GetPlane() const {
    return sprite->plane;
}

void EntityImage::LinkToCamera(bool force) {
    // Images with galleryByName off, such as those with pixels of their own, are linked only by a
    // caller that forces it.
    if (!force && !galleryByName) return;
    GetMainCamera().AddEntityImage(this);
    for (const auto& line : lines) GetMainCamera().AddDrawable(line.get());
    linked = true;
}

void EntityImage::Unlink() {
    // Keeps the state from before this call. A second call in a row overwrites it with false.
    wasLinked = linked;
    GetMainCamera().RemoveEntityImage(this, true);
    for (const auto& line : lines) GetMainCamera().RemoveDrawable(line.get());
    linked = false;
}

// --- Gallery and images ---

uint32_t EntityImage::GetGalleryCount() const {
    return sprite->gallery ? sprite->gallery->imageCount : 0;
}

bool EntityImage::IsOwnImage(uint64_t image) const {
    // Added in 64 bits, so a large base cannot wrap. Only the upper end is tested: with base 10
    // and 5 images, 14 passes and 15 does not.
    return image < uint64_t(baseImage) + imageCount;
}

bool EntityImage::IsRefused(uint64_t image) const {
    // Callers pass sums in 64 bits. A negative one has become a huge number by then, and so fails
    // the test of the range.
    if (!RefusesMissingImages()) return false;
    // Scripts go on while the gallery's file is missing.
    return !IsOwnImage(image) || (sprite->gallery && image >= sprite->gallery->imageCount);
}

void EntityImage::TakeGallery(GalleryShare gallery) {
    sprite->tint = {};
    // The layers give up the old gallery's bitmaps while the sprite still holds that gallery; the
    // assignment below may destroy it.
    if (sprite->gallery) sprite->ReleaseGalleryBitmaps(*sprite->gallery);
    sprite->gallery = std::move(gallery);
}

bool EntityImage::SplitGallery() {
    Gallery* const gallery = sprite->gallery.get();
    if (!gallery || !gallery->SplitIntoCells(blockSize)) return false;
    // Others may show the same gallery, and their indices and counts refer to the images from
    // before the cut.
    GetAgentManager().RefreshAgentGalleries(*gallery);
    return true;
}

// A picture that others have cut already tells the size.
void EntityImage::TakeCellSize() {
    const Gallery& gallery = *sprite->gallery;
    // A size that has been set in full wins over that of the gallery.
    if (blockSize.width != 0 && blockSize.height != 0) return;
    if (gallery.isBmp && gallery.cellSize.width != 0 && gallery.cellSize.height != 0) blockSize = gallery.cellSize;
}

bool EntityImage::SetGallery(const FilePath& name, uint32_t newBaseImage, uint32_t newImageCount, bool resetPose) {
    // Two spellings are one gallery.
    FilePath newName = name.InLowerCase();
    const std::string path = newName.GetName().empty() ? "" : World::FindImage(newName);
    if (path.empty()) return false;
    // The body of a creature may be made anew under the same name.
    if (!sprite->gallery || sprite->gallery->name != path || sprite->gallery->ownerId != 0) {
        // Before the old one goes: they may be the same in two forms.
        GalleryShare gallery = AcquireGallery(path);
        if (!gallery) return false;
        TakeGallery(std::move(gallery));
    }
    tinted = false;
    tint = {};
    sprite->tint = {};
    baseImage = newBaseImage;
    galleryName = std::move(newName);
    // Has to come before the image count is read below, since cutting changes it.
    SplitGallery();
    TakeCellSize();

    const Gallery& gallery = *sprite->gallery;
    // A count of 0 takes all images from the base on, but only if the pose is reset: 20 images and
    // base 12 give 8. Otherwise the old count stays.
    if (newImageCount != 0)
        imageCount = newImageCount;
    else if (resetPose && baseImage < gallery.imageCount)
        imageCount = gallery.imageCount - baseImage;
    if (resetPose) currentImage = baseImage;
    if (!RefusesMissingImages() && !gallery.awaitingSplit && gallery.imageCount > 0) {
        // With 8 images and base 2, a current image of 9 becomes 2. If the base itself is missing,
        // image 0 is used.
        const uint32_t substitute = baseImage < gallery.imageCount ? baseImage : 0;
        for (uint32_t* const image : {&currentImage, &poseImage})
            if (*image >= gallery.imageCount) *image = substitute;
    }
    try {
        UpdateImage();
    } catch (const Gallery::GalleryException&) {
        // The image that was shown is missing here: the first one stands in, but the caller has to know.
        OnGalleryChanged(sprite->gallery.get());
        throw;
    }
    return true;
}

void EntityImage::SetBlockSize(Size size) {
    if (size.width <= 0 || size.height <= 0) return;
    blockSize = size;
    // It may not belong to an agent yet.
    if (SplitGallery())
        OnGalleryChanged(sprite->gallery.get());
    else
        UpdateImage();
}

// False means that the change concerned another gallery. Otherwise the count becomes all images
// from the base on, even if a smaller one was asked for before. If a gallery shrinks to 6 images
// while the base is 8, the base becomes 0, the count 6, and indices of 6 or more become 0.
bool EntityImage::OnGalleryChanged(Gallery* gallery) {
    if (sprite->gallery.get() != gallery) return false;
    if (gallery) TakeCellSize();
    if (const uint32_t count = GetGalleryCount(); count > 0) {
        if (baseImage >= count) baseImage = 0;
        imageCount = count - baseImage;
        for (uint32_t* const image : {&poseImage, &currentImage, &auxImage1, &auxImage2})
            if (*image >= count) *image = baseImage;
    }
    UpdateImage();
    return true;
}

void EntityImage::ReleaseGalleryBitmaps(const Gallery& gallery) {
    sprite->ReleaseGalleryBitmaps(gallery);
}

std::shared_ptr<Bitmap> EntityImage::FindPoseBitmap(int32_t pose) const {
    // Unlike ShowPose this asks neither dialect nor image count, only whether the gallery has the
    // image. Without a gallery the count is 0, so the pointer is not followed.
    const int64_t image = int64_t(poseImage) + pose;
    return image >= 0 && image < GetGalleryCount() ? sprite->gallery->GetBitmap(uint32_t(image)) : nullptr;
}

bool EntityImage::UsesWideFormat() const {
    return sprite->gallery && (sprite->gallery->flags & SpriteHasPngData) != 0;
}

void EntityImage::SaveGallery(const FilePath& path) const {
    if (sprite->gallery) ::SaveGallery(*sprite->gallery, path.GetPathForNewFile());
}

bool EntityImage::PutOnLayer(const Gallery& gallery, uint32_t image, size_t layer) {
    // Before the cut, a number past the count may belong to a later cell, so image 0 stands in for
    // it.
    std::shared_ptr<Bitmap> bitmap =
        gallery.GetBitmap(gallery.awaitingSplit && image >= gallery.imageCount ? 0 : image);
    // The layer keeps its former bitmap when there is no new one.
    if (!bitmap) return false;
    sprite->layers[layer].bitmap = std::move(bitmap);
    return true;
}

void EntityImage::ShowLayers() {
    // The size is that of the bitmap the sprite shows now, which may be an overlay. Without a
    // bitmap the last size stays.
    if (const Bitmap* const bitmap = sprite->GetCurrentBitmap()) imageSize = {bitmap->GetWidth(), bitmap->GetHeight()};
    UpdateBound();
}

void EntityImage::UpdateImage() {
    if (sprite->gallery) PutOnLayer(*sprite->gallery, currentImage, 0);
    ShowLayers();
}

bool EntityImage::ShowPose(int32_t pose) {
    const int64_t image = int64_t(poseImage) + pose;
    if (IsRefused(uint64_t(image)) || (RefusesMissingImages() && pose < 0)) return false;
    // Choosing a pose ends a running animation, which would replace the image at its next step.
    animationLength = 0;
    currentImage = uint32_t(image);
    UpdateImage();
    return true;
}

bool EntityImage::SetBase(uint32_t pose) {
    if (IsRefused(uint64_t(baseImage) + pose)) return false;
    // The new pose has to be in place for the test, as CanAnimate adds the frames to poseImage.
    // With base 10 and pose 4, a frame of 3 needs image 17. If one is refused, the old pose
    // returns.
    const uint32_t oldPoseImage = std::exchange(poseImage, baseImage + pose);
    if (CanAnimate({animation.data(), size_t(animationLength)})) return true;
    poseImage = oldPoseImage;
    return false;
}

// --- Animation ---

bool EntityImage::CanAnimate(std::span<const uint8_t> frames) const {
    // SetAnimation turns these lists into no animation at all, so there are no images to check.
    if (frames.empty() || frames.size() > animation.size() || frames[0] == LoopMarker) return true;
    for (size_t i = 0; i < frames.size(); ++i) {
        // The marker ends the frames. A number after it is the position to go on from, which has
        // to lie before the marker: 0, 1, 2, LoopMarker, 1 repeats frames 1 and 2. Without a
        // number it starts over.
        if (frames[i] == LoopMarker) return i + 1 == frames.size() || frames[i + 1] < i;
        if (IsRefused(uint64_t(poseImage) + frames[i])) return false;
    }
    return true;
}

void EntityImage::SetAnimation(const uint8_t* frames, size_t count) {
    // Cleared first, so a list that is not accepted still stops the animation that was running.
    animationLength = 0;
    if (!frames || count == 0 || count > animation.size() || frames[0] == LoopMarker) return;
    std::copy_n(frames, count, animation.begin());
    animationLength = int32_t(count);
    animationPosition = 0;
}

void EntityImage::SetAnimationRate(uint8_t rate) {
    if (rate == 0) return;
    animationRate = rate;
    animationTick = 0;
}

void EntityImage::StepAnimation() {
    if (animationLength == 0) return;
    // Counted without a sign, so that it may wrap after a very long time without undefined
    // behaviour.
    animationTick = int32_t(uint32_t(animationTick) + 1);
    // A rate of 3 shows frames at ticks 3, 6 and 9. The lower bound of 1 prevents a division by 0.
    if (uint32_t(animationTick) % uint32_t(std::max(animationRate, 1)) != 0) return;

    const auto getFrame = [this] { return animation[size_t(animationPosition)]; };
    if (getFrame() == LoopMarker) {
        // The jump and the frame it leads to belong to the same step, so looping costs no extra
        // tick. A missing target, or one beyond the list, means the beginning.
        const int32_t target = animationPosition + 1 < animationLength ? animation[size_t(animationPosition) + 1] : 0;
        animationPosition = target < animationLength ? target : 0;
    }
    ShowFrame(getFrame());
    // At the end of a list without a marker the animation stops, and its last frame stays on show.
    if (++animationPosition >= animationLength) animationLength = 0;
}

void EntityImage::TurnAnimation(uint32_t newFacing) {
    if (std::exchange(facing, newFacing) == newFacing) return;
    // The position already points to the next frame, so the one on show is the one before it.
    if (animationLength > 0 && animationPosition > 0) ShowFrame(animation[size_t(animationPosition) - 1]);
}

void EntityImage::ShowFrame(uint8_t frame) {
    const auto exists = [this](uint32_t image) { return IsOwnImage(image) && !IsRefused(image); };
    const uint32_t image = poseImage + frame, turned = image + facing;
    // The turned image comes first, then the frame without facing, then the base. With poseImage
    // 10, frame 2 and facing 8 it tries 20, then 12.
    currentImage = exists(turned) ? turned : exists(image) ? image : baseImage;
    UpdateImage();
}

// --- Images on top ---

void EntityImage::SetOverlayGallery(const FilePath& name, int32_t key) {
    if (name.GetName().empty()) return;
    const std::string path = World::FindImage(name.InLowerCase());
    if (path.empty()) return;
    overlayGalleryNames[key] = name;
    const auto present = sprite->overlayGalleries.find(key);
    if (present != sprite->overlayGalleries.end() && present->second->name == path) return;
    GalleryShare gallery = AcquireGallery(path);
    if (!gallery) return;
    // As in TakeGallery, the layers let go of the old gallery before its entry is replaced.
    if (present != sprite->overlayGalleries.end()) sprite->ReleaseGalleryBitmaps(*present->second);
    sprite->overlayGalleries[key] = std::move(gallery);
}

bool EntityImage::SetOverlayImage(int32_t index, int32_t layer, int32_t key) {
    // -1 shows the entity's own image again. The answer is false here too, as no overlay is on
    // show.
    if (index == -1) {
        overlayImage = -1;
        sprite->ShowLayer(0);
        return false;
    }
    const auto gallery = sprite->overlayGalleries.find(key);
    if (gallery == sprite->overlayGalleries.end() || layer < 0 || layer >= int32_t(Sprite::LayerCount)) return false;
    // Nothing is switched before the bitmap is found, so a missing image leaves the present
    // overlay visible.
    if (!PutOnLayer(*gallery->second, uint32_t(index), size_t(layer))) return false;
    overlayImage = index;
    sprite->ShowLayer(size_t(layer));
    ShowLayers();
    return true;
}

void EntityImage::RemoveOverlayImage(size_t layer) {
    if (layer >= Sprite::LayerCount) return;
    // Layer 0 holds the entity's own image, which is restored rather than removed.
    if (layer == 0) return UpdateImage();
    sprite->layers[layer].bitmap.reset();
    sprite->layers[layer].shown = false;
    ShowLayers();
}

void EntityImage::TakeOverlaysAndLines(EntityImage& old) {
    // Moved rather than copied: the old image's destructor takes its remaining lines from the
    // camera, and these have to survive it.
    lines = std::move(old.lines);
    overlayGalleryNames = std::move(old.overlayGalleryNames);
    overlayImage = old.overlayImage;
    sprite->overlayGalleries = std::move(old.sprite->overlayGalleries);
    // Layer 0 stays behind, since it belongs to the new image's own gallery.
    std::move(old.sprite->layers.begin() + 1, old.sprite->layers.end(), sprite->layers.begin() + 1);
}

// --- Effects ---

void EntityImage::SetScale(float factor, bool on) {
    // Scripts divide by numbers that have come close to 0.
    if (!std::isfinite(factor)) factor = 0;
    // A factor of 0 or less switches scaling off, whatever the caller asked for.
    sprite->look.scaled = on && factor > 0;
    sprite->look.scale = factor;
    UpdateBound();
}

void EntityImage::SetStretch(Size size, bool on) {
    // A side of 0 stands for that of the present image: 80 x 0 for an image of 40 x 60 becomes 80
    // x 60.
    if (on && size.width == 0) size.width = imageSize.width;
    if (on && size.height == 0) size.height = imageSize.height;
    sprite->look.sized = on && size.width > 0 && size.height > 0;
    sprite->look.targetWidth = size.width;
    sprite->look.targetHeight = size.height;
    UpdateBound();
}

void EntityImage::SetShadow(int32_t transparency, Point offset, bool on) {
    sprite->look.shadowed = on;
    sprite->look.shadowTransparency = transparency;
    sprite->look.shadowOffsetX = offset.x;
    sprite->look.shadowOffsetY = offset.y;
    UpdateBound();
}

// Needs no new bound: like mirroring and flipping, fading covers the same area.
void EntityImage::SetAlpha(int32_t transparency, bool on) {
    sprite->look.faded = on;
    sprite->look.transparency = transparency;
}

void EntityImage::SetRotation(uint16_t degrees) {
    // Whole turns are dropped: 450 becomes 90.
    sprite->look.rotation = degrees % 360;
    UpdateBound();
}

void EntityImage::SetRotationPivot(const std::optional<Vector2>& pivot) {
    sprite->look.pivoted = pivot.has_value();
    sprite->look.pivotX = pivot ? pivot->x : 0;
    sprite->look.pivotY = pivot ? pivot->y : 0;
    UpdateBound();
}

void EntityImage::SetOutline(uint8_t red, uint8_t green, uint8_t blue, int32_t width) {
    sprite->look.outlined = true;
    sprite->look.outlineRed = red;
    sprite->look.outlineGreen = green;
    sprite->look.outlineBlue = blue;
    sprite->look.outlineRadius = width;
    UpdateBound();
}

void EntityImage::ClearOutline() {
    SetOutline(0, 0, 0, 1);
    sprite->look.outlined = false;
    // Needed once more, because the call inside SetOutline still counted the outline as on.
    UpdateBound();
}

void EntityImage::SetMirrored(bool on) {
    sprite->look.mirror = on;
}

void EntityImage::SetFlipped(bool on) {
    sprite->look.flip = on;
}

void EntityImage::SetShader(const std::string& name, const std::optional<ShaderParameters>& parameters) {
    AppliedShader& shader = sprite->look.shader;
    shader.name = name;
    shader.parameters = name.empty() ? std::nullopt : parameters;
    // Taking the shader away also resets its bleed, while changing to another shader keeps the one
    // that was set.
    if (name.empty()) shader.bleed = AppliedShader::DefaultBleed;
    sprite->ApplyShader();
}

void EntityImage::SetShaderBleed(const ShaderBleed& bleed) {
    // -1 is the least value kept: -5 becomes -1.
    sprite->look.shader.bleed = {std::max(bleed.left, -1), std::max(bleed.top, -1), std::max(bleed.right, -1),
                                 std::max(bleed.bottom, -1)};
    sprite->ApplyShader();
}

int32_t EntityImage::GetLargestShaderBleed() const {
    const ShaderBleed& bleed = sprite->GetEffectiveBleed();
    return std::max({bleed.left, bleed.top, bleed.right, bleed.bottom});
}

const Look& EntityImage::GetLook() const {
    return sprite->look;
}

void EntityImage::SetLook(const Look& look) {
    // Compared before the look is overwritten; afterwards the two would be equal and a new shader
    // would not be applied.
    const bool changesShader = look.shader != sprite->look.shader;
    sprite->look = look;
    if (changesShader) sprite->ApplyShader();
    UpdateBound();
}

void EntityImage::TakeLook(const EntityImage& other) {
    // The setters mark the sprite as changed, apply the shader and renew the bound, which copying
    // the fields would not do.
    SetFloating(other.sprite->floating, other.sprite->agent);
    SetCameraShy(other.sprite->cameraShy);
    SetLook(other.sprite->look);
}

// TakeGallery clears the sprite's tint, so this has to be called again after a change of gallery.
// With tinted off, the default parameters undo an earlier tint.
void EntityImage::ApplyTint() {
    sprite->tint = tinted ? TintParameters(tint.red, tint.green, tint.blue, uint8_t(tint.rotation), uint8_t(tint.swap))
                          : TintParameters();
}

// --- Lines ---

void EntityImage::AddLine(Point from, Point to, const LineStyle& style) {
    auto line = GetMainCamera().CreateLine(from, to, style, theAuthorSettings.myPlaneForLines);
    if (!line) return;
    // An entity out of the camera must not have its lines drawn. LinkToCamera adds them later.
    if (!linked) GetMainCamera().RemoveDrawable(line.get());
    lines.push_back(std::move(line));
}

void EntityImage::ClearLines() {
    // The camera was given plain pointers, so it has to drop the lines before they are destroyed.
    for (const auto& line : lines) GetMainCamera().RemoveDrawable(line.get());
    lines.clear();
}
