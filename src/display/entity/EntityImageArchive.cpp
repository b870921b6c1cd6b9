/*
 * Stores an image in an archive, reads it back, and makes a substitute where the archive knows no
 * tints. Writing, reading and the question of what an older archive would lose all walk the one
 * list in ListFields, so its order is the order of the stored data. While reading, the galleries
 * are taken in the middle of that walk, as soon as the fields they depend on are there. Only after
 * the walk does Read set damaged values right and put tint, shader, layers and camera into effect.
 * A gallery that cannot be taken is reported and does not stop the reading.
 */
#include <algorithm>
#include <cmath>
#include <set>
#include <typeinfo>

#include "common/Dialect.h"
#include "common/ErrorReport.h"
#include "common/FlightRecorder.h"
#include "display/cameras/MainCamera.h"
#include "display/entity/ClonedEntityImage.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/TintedGalleryCache.h"
#include "display/images/PixelFormats.h"
#include "display/images/Resampling.h"
#include "display/scene/Sprite.h"
#include "persistence/Since.h"
#include "persistence/StoredFields.h"
#include "world/World.h"

namespace {

constexpr char errorSource[] = "EntityImage::Read";

// Where an EntityImageException was raised.
constexpr int32_t noGalleryName = 1163;

// Archives of Brinelings had one effect for each image, by a number.
bool HasOldEffect(const QuillarksArchive& archive) {
    // From BlockSizes on, up to but not including Effects, where ListFields stores each effect by
    // fields of its own. Writer and reader both ask here, so they agree on whether the record is
    // there.
    return archive.GetVersion() >= Since::BlockSizes && archive.GetVersion() < Since::Effects &&
           theDialect == Dialect::Brinelings;
}

// The underlying type matters: WriteOldEffect passes the enumerator itself to the archive, and
// ReadOldEffect takes an int32_t.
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
void MakeFinite(float& value) {
    // 0 and not 1, because CheckStoredValues keeps a scale only when it is above 0.
    if (!std::isfinite(value)) value = 0;
}

// It meant something else before. Images of that time may get another one from their effect.
void ForgetOldAlpha(EntityImage& image, const QuillarksArchive& archive) {
    // Runs right after the two alpha fields were read and before ReadOldEffect. Any later, and it
    // would wipe out the alpha which that effect has just set.
    if (archive.GetVersion() < Since::PresentAlpha && theDialect != Dialect::Mossbrook) image.SetAlpha(0, false);
}

}  // namespace

// Runs take and turns both ways of failing, a false result and a BasicException, into a message.
// Other exceptions pass through to the caller of Read.
void EntityImage::TakeStoredGallery(const FilePath& name, const std::function<bool()>& take) {
    std::string message;
    try {
        // Photographs that agents show may have gone with another world.
        if (theWorld && theWorld->IsReading() && !name.Exists())
            World::BringBackPhotograph(StripExtension(name.GetName()));
        if (take()) return;
        message = BuildErrorMessage("display_engine", 1, errorSource, name.GetName());
    } catch (const BasicException& exception) {
        message = exception.what();
    }
    // Nobody reads more than a few.
    constexpr size_t mostMessages = 20;
    // Lives as long as the program, so a file that was reported for one world stays silent in the
    // next. The name goes in before the size is compared: the 20th file still gets a message, the
    // 21st goes to the log only.
    static std::set<std::string> reported;
    if (!reported.insert(name.GetName()).second) return;
    if (reported.size() <= mostMessages)
        ShowErrorMessage(message, errorSource);
    else
        FlightRecorder::Log(FlightRecorder::Error, "%s", message);
}

// --- The image ---

template <typename Self, typename Walk>
void EntityImage::ListFields(Self& image, Walk& walk) {
    // Self is const when writing. The unique_ptr does not pass that on, so the same line serves
    // all three walks.
    Sprite& sprite = *image.sprite;
    Look& look = sprite.look;
    walk.Field(sprite.plane);
    walk.Field(image.position);
    walk.Field(sprite.cameraShy);
    walk.Field(image.galleryName);
    walk.Other(image, &EntityImage::WriteBaseImage, &EntityImage::ReadBaseImage);
    walk.Field(image.currentImage);
    walk.Field(image.poseImage);
    walk.Field(image.imageCount);
    walk.Field(image.auxImage1);
    walk.Field(image.auxImage2);
    walk.Field(image.galleryByName);
    walk.Field(image.blockSize, Since::BlockSizes);
    // Needs galleryName, baseImage and galleryByName, so it must stay below them. The fields
    // further down, such as imageSize, are read later and replace what taking the gallery has set.
    walk.AfterReading(image, &EntityImage::TakeStoredFile);
    walk.Other(image, &EntityImage::WriteOverlays, &EntityImage::ReadOverlays, &EntityImage::HasFurtherOverlays);
    walk.Field(image.overlayImage);
    walk.Numbers(image.animation);
    walk.Field(image.animationLength);
    walk.Field(image.animationPosition);
    walk.Field(image.animationRate);
    walk.Field(image.animationTick);
    walk.Field(image.imageSize);
    walk.Field(image.linked);
    // In Mossbrook every archive that Read accepts has the two alpha fields, in the other dialects
    // only those from AlphaValues on.
    walk.Field(look.faded, theDialect == Dialect::Mossbrook ? Since::Oldest : Since::AlphaValues);
    walk.Field(look.transparency, theDialect == Dialect::Mossbrook ? Since::Oldest : Since::AlphaValues);
    walk.AfterReading(image, &ForgetOldAlpha);
    walk.Field(image.tinted, Since::Tints);
    walk.Detail(image.tint, Since::Tints);
    walk.Field(look.rotation, Since::Effects);
    walk.Field(look.scaled, Since::Effects);
    walk.Detail(look.scale, Since::Effects, 1);
    walk.Field(look.sized, Since::Effects);
    walk.Detail(look.targetWidth, Since::Effects);
    walk.Detail(look.targetHeight, Since::Effects);
    walk.Field(look.shadowed, Since::Effects);
    walk.Detail(look.shadowTransparency, Since::Effects);
    walk.Detail(look.shadowOffsetX, Since::Effects);
    walk.Detail(look.shadowOffsetY, Since::Effects);
    walk.Field(look.outlined, Since::Effects);
    walk.Detail(look.outlineRed, Since::Effects);
    walk.Detail(look.outlineGreen, Since::Effects);
    walk.Detail(look.outlineBlue, Since::Effects);
    walk.Detail(look.outlineRadius, Since::OutlineWidths, 1);
    walk.Field(look.pivoted, Since::Pivots);
    walk.Detail(look.pivotX, Since::Pivots);
    walk.Detail(look.pivotY, Since::Pivots);
    walk.Other(image, &EntityImage::WriteOldEffect, &EntityImage::ReadOldEffect);
    walk.Field(look.shader, Since::Shaders);
}

bool EntityImage::Write(QuillarksArchive& archive) const {
    FieldWriter writer(archive);
    ListFields(*this, writer);
    return true;
}

// Since it walks the same list as Write, a field added there with its version is considered here
// too.
bool EntityImage::NeedsExtendedFormat() const {
    FieldLosses losses;
    ListFields(*this, losses);
    return losses.any;
}

bool EntityImage::Read(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    // Left before anything is taken from the archive, so the image is unchanged.
    if (version < Since::Oldest) return false;
    FieldReader reader(archive);
    ListFields(*this, reader);
    CheckStoredValues();

    ApplyTint();
    sprite->ApplyShader();
    ShowLayers();
    if (linked)
        LinkToCamera(false);
    else
        GetMainCamera().RemoveEntityImage(this, true);
    return true;
}

// Later code relies on these ranges, for instance when it uses animationPosition as an index. A
// length of 5 with position 9 gives position 4; a length of 0 gives position 0. An impossible
// image size is the one value that ends the reading.
void EntityImage::CheckStoredValues() {
    animationLength = std::clamp(animationLength, 0, int32_t(animation.size()));
    animationPosition = std::clamp(animationPosition, 0, std::max(animationLength - 1, 0));
    animationRate = std::max(animationRate, 1);
    if (!IsPossibleImageSize(imageSize)) throw QuillarksArchive::Exception("Damaged size of an image");

    Look& look = sprite->look;
    look.rotation %= 360;
    // Must come before the test of the scale: infinity is above 0 and would pass it. A pivot only
    // moves to 0 and stays switched on.
    for (float* const value : {&look.scale, &look.pivotX, &look.pivotY}) MakeFinite(*value);
    look.scaled = look.scaled && look.scale > 0;
    look.sized = look.sized && look.targetWidth > 0 && look.targetHeight > 0;
}

// Such archives have no pixels: a clone copies them from the file again, from its own first image on.
void EntityImage::WriteBaseImage(QuillarksArchive& archive) const {
    const bool isOldForm = theDialect == Dialect::Brinelings && archive.GetVersion() < Since::NoBrinelingsForm;
    archive.Write(isOldForm ? GetBaseImage() : baseImage);
}

void EntityImage::ReadBaseImage(QuillarksArchive& archive) {
    archive.Read(baseImage);
}

void EntityImage::TakeStoredFile(QuillarksArchive& /*archive*/) {
    const bool hasName = !galleryName.GetName().empty();
    // Thrown outside TakeStoredGallery, so unlike a missing file this does end the reading.
    if (!hasName && NeedsGallery())
        throw EntityImageException(BuildErrorMessage("display_engine", 15, errorSource), noGalleryName);
    if (galleryByName && hasName)
        TakeStoredGallery(galleryName, [this] { return SetGallery(galleryName, baseImage, 0, false); });
}

// --- Images on top ---

void EntityImage::WriteOverlays(QuillarksArchive& archive) const {
    if (archive.GetVersion() >= Since::OverlayKeys) return archive.Write(overlayGalleryNames);
    const auto overlay = overlayGalleryNames.find(0);
    const bool hasOverlay = overlay != overlayGalleryNames.end() && !sprite->overlayGalleries.empty();
    // Without an overlay an empty path is still written, since the reader takes one in any case
    // and then ignores it.
    archive.Write(hasOverlay ? overlay->second : FilePath());
    if (theDialect == Dialect::Mossbrook) archive.Write(FilePath());  // unused
}

void EntityImage::ReadOverlays(QuillarksArchive& archive) {
    if (archive.GetVersion() >= Since::OverlayKeys) {
        for (uint32_t left = archive.ReadCount(); left > 0; --left) {
            const auto key = archive.Get<int32_t>();
            TakeStoredOverlay(archive.Get<FilePath>(), key);
        }
    } else {
        TakeStoredOverlay(archive.Get<FilePath>(), 0);
        if (theDialect == Dialect::Mossbrook) archive.Get<FilePath>();  // unused
    }
}

void EntityImage::TakeStoredOverlay(const FilePath& name, int32_t key) {
    if (name.GetName().empty()) return;
    // Noted before the gallery is taken: if the file is missing, the name is kept and can be
    // written again.
    overlayGalleryNames[key] = name;
    if (!galleryByName) return;
    TakeStoredGallery(name, [&] {
        // Gives no result, so only an exception counts as a failure here.
        SetOverlayGallery(name, key);
        return true;
    });
}

// Key 0 is known to every archive.
bool EntityImage::HasFurtherOverlays() const {
    return std::ranges::any_of(overlayGalleryNames, [](const auto& entry) { return entry.first != 0; });
}

// --- The one effect of Brinelings ---

void EntityImage::WriteOldEffect(QuillarksArchive& archive) const {
    if (!HasOldEffect(archive)) return;
    const Look& look = sprite->look;
    archive.Write(true);
    // There is room for one effect, so stretching goes before scaling, and scaling before the
    // shadow. An image both stretched and shadowed gets 110, and ReadOldEffect then passes over
    // the shadow values.
    archive.Write(look.sized ? OldStretch : look.scaled ? OldScale : look.shadowed ? OldShadow : NoOldEffect);
    archive.Write(currentImage);
    archive.Write(look.scaled);
    archive.Write(look.scale);
    archive.Write(int16_t(0));  // alpha stands with the image
    archive.Write(int16_t(look.shadowTransparency));
    archive.Write(look.shadowOffsetX);
    archive.Write(look.shadowOffsetY);
    // Read back as uint16_t with the same bits: 40000 is written as -25536 and comes back as
    // 40000.
    archive.Write(int16_t(look.targetWidth));
    archive.Write(int16_t(look.targetHeight));
}

// Takes every value before it looks at the effect, so that the archive stands at the next field
// whichever case applies.
void EntityImage::ReadOldEffect(QuillarksArchive& archive) {
    if (!HasOldEffect(archive) || !archive.Get<bool>()) return;
    const auto effect = archive.Get<int32_t>();
    archive.Get<int32_t>();  // the current image once more
    archive.Get<bool>();     // whether it is scaled: the effect tells that
    const auto scale = archive.Get<float>();
    const auto alpha = archive.Get<uint16_t>();
    const auto shadow = archive.Get<uint16_t>();
    const auto shadowOffset = archive.Get<Point>();
    const auto width = archive.Get<uint16_t>();
    const auto height = archive.Get<uint16_t>();
    // Each has a second number, less by a hundred.
    switch (effect < 100 ? effect + 100 : effect) {
        // A stored 1 becomes 101 and arrives here as well. Numbers without a case, 100 among them,
        // change nothing.
        case OldAlpha:
        case OldAlpha2:
            SetAlpha(alpha, true);
            break;
        case OldScale:
            SetScale(scale, true);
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
            // Set directly, without SetStretch: a width or height of 0 makes CheckStoredValues
            // switch the stretching off.
            sprite->look.sized = true;
            sprite->look.targetWidth = width;
            sprite->look.targetHeight = height;
            break;
        default:
            break;
    }
}

// --- The copy for archives without tints ---

std::unique_ptr<PersistentObject> EntityImage::GetWriteSubstitute(QuillarksArchive& archive) const {
    const int32_t version = archive.GetVersion();
    // In Brinelings the agents themselves store their tints there.
    if (version >= Since::Tints || !tinted || (version < Since::NoBrinelingsForm && theDialect == Dialect::Brinelings))
        return nullptr;
    // The exact class is asked for, as a plain clone could not hold what a derived class adds.
    if (typeid(*this) != typeid(EntityImage) || !sprite->gallery) return nullptr;
    TintManager manager;
    manager.BuildTintTable(tint.red, tint.green, tint.blue, uint8_t(tint.rotation), uint8_t(tint.swap));
    if (manager.GetParameters().neutral) return nullptr;

    // The clone starts at the lowest image in use, and its numbers are moved down by that much.
    // With base 10, pose 4 and current image 6 it starts at 4, and stores pose 0 and current image
    // 2.
    const uint32_t first = std::min({baseImage, poseImage, currentImage});
    if (first >= GetGalleryCount()) return nullptr;
    std::unique_ptr<ClonedEntityImage> clone;
    try {
        clone = std::make_unique<ClonedEntityImage>(galleryName, sprite->plane, position, first,
                                                    GetGalleryCount() - first, blockSize);
    } catch (const BasicException&) {
        return nullptr;
    }
    // The clone has pixels of its own, so the shared gallery keeps its colours. The field tinted
    // is not copied, because the tint is in the pixels now.
    TintGallery(*clone->sprite->gallery, manager);
    clone->TakeLook(*this);
    clone->currentImage = currentImage - first;
    clone->poseImage = poseImage - first;
    // Keeps the unsigned difference from wrapping: 0 with a first image of 4 gives 0.
    clone->auxImage1 = std::max(auxImage1, first) - first;
    clone->auxImage2 = std::max(auxImage2, first) - first;
    clone->overlayImage = overlayImage;
    // Frames count from the pose, which has been moved already, so they are copied unchanged.
    clone->animation = animation;
    clone->animationLength = animationLength;
    clone->animationPosition = animationPosition;
    clone->animationRate = animationRate;
    clone->animationTick = animationTick;
    clone->imageSize = imageSize;
    clone->linked = linked;
    return clone;
}
