/*
 * Changes how a simple agent's image looks: tint, scale, shaders, and whether its pixels are its
 * own or shared. The part number is ignored by most of these methods, since there is one image.
 * Without an image the setters do nothing and the getters give neutral answers.
 */
#include "agents/kinds/SimpleAgent.h"
#include "display/entity/EntityImage.h"
#include "display/entity/ImageReplacement.h"
#include "display/galleries/Gallery.h"
#include "display/images/Bitmap.h"
#include "display/images/Resampling.h"
#include "display/scene/Sprite.h"

// --- Tint, and pixels of its own ---

void SimpleAgent::Tint(TintManager* tint, int32_t, bool currentFrameOnly) {
    currentFrameOnly ? TintFirstImage(image, tint) : TintImage(image, tint, false);
}

void SimpleAgent::GetTint(TintAmounts& amounts, int32_t) const {
    // Without a tint the caller's amounts stay as they were.
    if (image && image->tinted) amounts = image->tint;
}

bool SimpleAgent::CloneImage(bool currentFrameOnly) {
    GiveOwnPixels(image, currentFrameOnly);
    return image != nullptr;
}

void SimpleAgent::Unclone(int32_t) {
    GiveSharedPixels(image);
}

void SimpleAgent::ScaleOwnImage(int32_t pose, float factor, int32_t part) {
    // A pose other than -1 sets the scale for display; -1 goes on to change the pixels themselves.
    if (pose != -1) return SetScale(factor, factor > 0, part);
    // Resampling works in place, so the pixels must belong to this agent first.
    if (!CloneImage(false)) return;
    image->animationLength = 0;
    Gallery* const gallery = image->sprite ? image->sprite->gallery.get() : nullptr;
    if (!gallery || gallery->kind == Gallery::BackgroundTiles) return;
    // Each call starts from the bitmaps the last one left: a factor of 2 used twice makes them
    // four times as large.
    for (Bitmap& bitmap : gallery->GetBitmaps()) ResampleBitmap(bitmap, factor);
    image->UpdateImage();
    // The size is read after UpdateImage, so that it is that of the resampled image.
    TakeImageSize();
}

// --- Shaders ---

void SimpleAgent::SetShader(const std::string& name, const ShaderParameters& parameters, int32_t) {
    if (image) image->SetShader(name, parameters);
}

std::string SimpleAgent::GetShader(int32_t) const {
    return image ? image->shaderName : std::string();
}

void SimpleAgent::SetShaderBleed(const ShaderBleed& bleed, int32_t) {
    if (image) image->SetShaderBleed(bleed);
}

int32_t SimpleAgent::GetShaderBleed(int32_t) const {
    return image ? image->GetLargestShaderBleed() : 0;
}

bool SimpleAgent::HasShader() const {
    return image && !image->shaderName.empty();
}

void SimpleAgent::UpdateShaders() {
    if (HasShader()) image->ApplyShader();
}
