#include <algorithm>
#include <cmath>
#include <set>
#include <typeinfo>

#include "common/Dialect.h"
#include "common/ErrorReport.h"
#include "display/cameras/MainCamera.h"
#include "display/entity/ClonedEntityImage.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/TintedGalleryCache.h"
#include "display/images/PixelFormats.h"
#include "display/scene/Sprite.h"
#include "persistence/QuillarksArchive.h"

namespace {

constexpr char errorSource[] = "EntityImage::Read";

// Where an EntityImageException was raised.
constexpr int32_t noGalleryName = 1163;

// Archives of Brinelings had one effect for each image, by a number.
bool HasOldEffect(const QuillarksArchive& archive) {
    return archive.GetVersion() >= Since::BlockSizes && archive.GetVersion() < Since::Effects &&
           myDialect == Dialect::Brinelings;
}

enum OldEffect : int32_t {
    OldAlpha = 101,
    OldAlpha2 = 102,
    OldScale = 103,
    OldShadow = 104,
    OldShadow2 = 105,
    OldMirror = 108,
    OldFlip = 109,
    OldStretch = 110,
    NoOldEffect = 100,
};

// Scripts could scale by a number that is none, and worlds hold it. It costs the image its effect.
float ReadFinite(QuillarksArchive& archive) {
    const auto value = archive.Get<float>();
    return std::isfinite(value) ? value : 0;
}

}  // namespace

void EntityImage::TakeStoredGallery(const FilePath& name, const std::function<bool()>& take) {
    std::string message;
    try {
        if (take()) return;
        message = BuildErrorMessage("display_engine", 1, errorSource, name.GetName());
    } catch (const BasicException& exception) {
        message = exception.what();
    }
    static std::set<std::string> reported;
    if (reported.insert(name.GetName()).second) ShowErrorMessage(message, errorSource);
}

// --- The image ---

bool EntityImage::Write(QuillarksArchive& archive) const {
    const int32_t version = archive.GetVersion();
    archive.Write(plane);
    archive.Write(position);
    archive.Write(cameraShy);
    archive.Write(galleryName);
    // Such archives have no pixels: a clone copies them from the file again, from its own first image on.
    archive.Write(myDialect == Dialect::Brinelings && version < Since::NoBrinelingsForm ? GetBaseImage() : baseImage);
    archive.Write(currentImage);
    archive.Write(poseImage);
    archive.Write(imageCount);
    archive.Write(auxImage1);
    archive.Write(auxImage2);
    archive.Write(galleryByName);
    archive.Write(blockSize);
    if (version >= Since::OverlayKeys) {
        archive.Write(overlayGalleryNames);
    } else {
        const auto overlay = overlayGalleryNames.find(0);
        const bool hasOverlay = overlay != overlayGalleryNames.end() && sprite && !sprite->overlayGalleries.empty();
        archive.Write(hasOverlay ? overlay->second : FilePath());
        if (myDialect == Dialect::Mossbrook) archive.Write(FilePath());  // unused
    }
    archive.Write(overlayImage);
    for (const uint8_t frame : animation) archive.Write(int32_t(frame));
    archive.Write(animationLength);
    archive.Write(animationPosition);
    archive.Write(animationRate);
    archive.Write(animationTick);
    archive.Write(imageSize);
    archive.Write(linked);
    archive.Write(alphaEnabled);
    archive.Write(alphaValue);
    if (version >= Since::Tints) {
        archive.Write(tinted);
        archive.Write(tint);
    }
    if (version >= Since::Effects) WriteEffects(archive);
    if (HasOldEffect(archive)) WriteOldEffect(archive);
    if (version >= Since::Shaders) WriteShader(archive);
    return true;
}

bool EntityImage::Read(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    if (version < Since::Oldest) return false;
    archive.Read(plane);
    archive.Read(position);
    archive.Read(cameraShy);
    archive.Read(galleryName);
    const bool hasName = !galleryName.GetName().empty();
    if (!hasName && NeedsGallery())
        throw EntityImageException(BuildErrorMessage("display_engine", 15, errorSource), noGalleryName);
    archive.Read(baseImage);
    archive.Read(currentImage);
    archive.Read(poseImage);
    archive.Read(imageCount);
    archive.Read(auxImage1);
    archive.Read(auxImage2);
    archive.Read(galleryByName);
    if (version >= Since::BlockSizes) archive.Read(blockSize);
    if (galleryByName && hasName)
        TakeStoredGallery(galleryName, [this] { return SetGallery(galleryName, baseImage, 0, false); });

    const auto takeOverlay = [this](const FilePath& name, int32_t key) {
        if (name.GetName().empty()) return;
        overlayGalleryNames[key] = name;
        if (!galleryByName) return;
        TakeStoredGallery(name, [&] {
            SetOverlayGallery(name, key);
            return true;
        });
    };
    if (version >= Since::OverlayKeys) {
        for (uint32_t left = archive.ReadCount(); left > 0; --left) {
            const auto key = archive.Get<int32_t>();
            takeOverlay(archive.Get<FilePath>(), key);
        }
    } else {
        takeOverlay(archive.Get<FilePath>(), 0);
        if (myDialect == Dialect::Mossbrook) archive.Get<FilePath>();  // unused
    }
    archive.Read(overlayImage);
    for (uint8_t& frame : animation) frame = uint8_t(archive.Get<int32_t>());
    animationLength = std::clamp(archive.Get<int32_t>(), 0, int32_t(animation.size()));
    animationPosition = std::clamp(archive.Get<int32_t>(), 0, std::max(animationLength - 1, 0));
    animationRate = std::max(archive.Get<int32_t>(), 1);
    archive.Read(animationTick);
    archive.Read(imageSize);
    if (std::min(imageSize.width, imageSize.height) < 0 || std::max(imageSize.width, imageSize.height) > maxPictureSide)
        throw QuillarksArchive::Exception("Damaged size of an image");
    archive.Read(linked);
    if (version >= Since::AlphaValues || myDialect == Dialect::Mossbrook) {
        archive.Read(alphaEnabled);
        archive.Read(alphaValue);
        // They meant something else before.
        if (version < Since::PresentAlpha && myDialect != Dialect::Mossbrook) {
            alphaEnabled = false;
            alphaValue = 0;
        }
        SetAlpha(alphaValue, alphaEnabled);
    }
    if (version >= Since::Tints) {
        archive.Read(tinted);
        archive.Read(tint);
        ApplyTint();
    }
    if (version >= Since::Effects) ReadEffects(archive);
    if (HasOldEffect(archive)) ReadOldEffect(archive);
    if (version >= Since::Shaders) ReadShader(archive);

    SetCameraShy(cameraShy);
    ShowLayers();
    if (linked)
        LinkToCamera(false);
    else
        GetMainCamera().RemoveEntityImage(this, true);
    return true;
}

// --- Effects ---

void EntityImage::WriteEffects(QuillarksArchive& archive) const {
    const DrawOptions options = sprite ? sprite->options : DrawOptions();
    archive.Write(options.rotation);
    archive.Write(options.scaled);
    archive.Write(options.scale);
    archive.Write(options.sized);
    archive.Write(options.targetWidth);
    archive.Write(options.targetHeight);
    archive.Write(options.shadowed);
    archive.Write(options.shadowTransparency);
    archive.Write(options.shadowOffsetX);
    archive.Write(options.shadowOffsetY);
    archive.Write(options.outlined);
    archive.Write(options.outlineRed);
    archive.Write(options.outlineGreen);
    archive.Write(options.outlineBlue);
    if (archive.GetVersion() >= Since::OutlineWidths) archive.Write(options.outlineRadius);
    if (archive.GetVersion() >= Since::Pivots) {
        archive.Write(options.pivoted);
        archive.Write(options.pivotX);
        archive.Write(options.pivotY);
    }
}

void EntityImage::ReadEffects(QuillarksArchive& archive) {
    DrawOptions& options = sprite->options;
    options.rotation = archive.Get<uint16_t>() % 360;
    archive.Read(scaled);
    options.scale = ReadFinite(archive);
    options.scaled = scaled && options.scale > 0;
    archive.Read(options.sized);
    archive.Read(options.targetWidth);
    archive.Read(options.targetHeight);
    options.sized = options.sized && options.targetWidth > 0 && options.targetHeight > 0;
    archive.Read(options.shadowed);
    archive.Read(options.shadowTransparency);
    archive.Read(options.shadowOffsetX);
    archive.Read(options.shadowOffsetY);
    archive.Read(options.outlined);
    archive.Read(options.outlineRed);
    archive.Read(options.outlineGreen);
    archive.Read(options.outlineBlue);
    options.outlineRadius = archive.GetVersion() >= Since::OutlineWidths ? archive.Get<int32_t>() : 1;
    if (archive.GetVersion() >= Since::Pivots) {
        archive.Read(options.pivoted);
        options.pivotX = ReadFinite(archive);
        options.pivotY = ReadFinite(archive);
    }
}

void EntityImage::WriteOldEffect(QuillarksArchive& archive) const {
    archive.Write(sprite != nullptr);
    if (!sprite) return;
    const DrawOptions& options = sprite->options;
    archive.Write(options.sized ? OldStretch : options.scaled ? OldScale : options.shadowed ? OldShadow : NoOldEffect);
    archive.Write(currentImage);
    archive.Write(scaled);
    archive.Write(options.scale);
    archive.Write(int16_t(0));  // alpha stands with the image
    archive.Write(int16_t(options.shadowTransparency));
    archive.Write(options.shadowOffsetX);
    archive.Write(options.shadowOffsetY);
    archive.Write(int16_t(options.targetWidth));
    archive.Write(int16_t(options.targetHeight));
}

void EntityImage::ReadOldEffect(QuillarksArchive& archive) {
    if (!archive.Get<bool>()) return;
    const auto effect = archive.Get<int32_t>();
    archive.Get<int32_t>();  // the current image once more
    archive.Read(scaled);
    const float scale = ReadFinite(archive);
    const auto alpha = archive.Get<uint16_t>();
    const auto shadow = archive.Get<uint16_t>();
    const auto shadowOffset = archive.Get<Point>();
    const auto width = archive.Get<uint16_t>();
    const auto height = archive.Get<uint16_t>();
    // Each has a second number, less by a hundred.
    switch (effect < 100 ? effect + 100 : effect) {
        case OldAlpha:
        case OldAlpha2:
            sprite->alphaEnabled = true;
            sprite->alphaValue = alpha;
            break;
        case OldScale:
            sprite->options.scaled = scale > 0;
            sprite->options.scale = scale;
            break;
        case OldShadow:
        case OldShadow2:
            SetShadow(shadow, shadowOffset, true);
            break;
        case OldMirror:
            SetMirrored(true);
            break;
        case OldFlip:
            SetFlipped(true);
            break;
        case OldStretch:
            sprite->options.sized = width != 0 && height != 0;
            sprite->options.targetWidth = width;
            sprite->options.targetHeight = height;
            break;
        default:
            break;
    }
}

void EntityImage::WriteShader(QuillarksArchive& archive) const {
    const ShaderParameters parameters = shaderParameters.value_or(ShaderParameters{});
    archive.Write(shaderName);
    archive.WriteBytes(parameters.data(), 8 * sizeof(float));
    if (archive.GetVersion() >= Since::SixteenParameters) archive.WriteBytes(&parameters[8], 8 * sizeof(float));
    if (archive.GetVersion() >= Since::ShaderBleeds) archive.Write(shaderBleed);
    if (archive.GetVersion() >= Since::AllParameters) archive.WriteBytes(&parameters[16], 48 * sizeof(float));
}

void EntityImage::ReadShader(QuillarksArchive& archive) {
    ShaderParameters parameters{};
    archive.Read(shaderName);
    archive.ReadBytes(parameters.data(), 8 * sizeof(float));
    if (archive.GetVersion() >= Since::SixteenParameters) archive.ReadBytes(&parameters[8], 8 * sizeof(float));
    if (archive.GetVersion() >= Since::ShaderBleeds) archive.Read(shaderBleed);
    if (archive.GetVersion() >= Since::AllParameters) archive.ReadBytes(&parameters[16], 48 * sizeof(float));
    shaderParameters.reset();
    if (std::ranges::any_of(parameters, [](float value) { return value != 0; })) shaderParameters = parameters;
    ApplyShader();
}

// --- The copy for archives without tints ---

std::unique_ptr<PersistentObject> EntityImage::GetWriteSubstitute(QuillarksArchive& archive) const {
    const int32_t version = archive.GetVersion();
    // In Brinelings the agents themselves store their tints there.
    if (version >= Since::Tints || !tinted || (version < Since::NoBrinelingsForm && myDialect == Dialect::Brinelings))
        return nullptr;
    if (typeid(*this) != typeid(EntityImage) || !sprite || !sprite->gallery) return nullptr;
    TintManager manager;
    manager.BuildTintTable(tint.red, tint.green, tint.blue, uint8_t(tint.rotation), uint8_t(tint.swap));
    if (manager.GetParameters().neutral) return nullptr;

    const uint32_t first = std::min({baseImage, poseImage, currentImage});
    if (first >= GetGalleryCount()) return nullptr;
    std::unique_ptr<ClonedEntityImage> clone;
    try {
        clone = std::make_unique<ClonedEntityImage>(galleryName, plane, position, first, GetGalleryCount() - first);
    } catch (const BasicException&) {
        return nullptr;
    }
    clone->SetBlockSize(blockSize);
    TintGallery(*clone->sprite->gallery, manager);
    clone->cameraShy = cameraShy;
    clone->currentImage = currentImage - first;
    clone->poseImage = poseImage - first;
    clone->auxImage1 = std::max(auxImage1, first) - first;
    clone->auxImage2 = std::max(auxImage2, first) - first;
    clone->overlayImage = overlayImage;
    clone->animation = animation;
    clone->animationLength = animationLength;
    clone->animationPosition = animationPosition;
    clone->animationRate = animationRate;
    clone->animationTick = animationTick;
    clone->imageSize = imageSize;
    clone->linked = linked;
    clone->alphaEnabled = alphaEnabled;
    clone->alphaValue = alphaValue;
    // Some of these archives know the effects.
    clone->scaled = scaled;
    clone->sprite->options = sprite->options;
    return clone;
}
