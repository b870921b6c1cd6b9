/*
 * Turns the direction and angle of a body part into one of its sixteen poses, shows the picture
 * for it and keeps the clothes in step. A part that is drawn mirrored has two poses: the true one,
 * which the clothes follow, and the one whose picture is shown. Clothes pass through the overlay,
 * whose layers must be passed on to the sprite after each change, while tints are remembered by
 * file and outfit so that they can be applied again whenever the clothes are loaded. Reading takes
 * the fields in the very order of writing and loads the clothes last.
 */
#include "creature/body/BodyPart.h"

#include <algorithm>

#include "common/Dialect.h"
#include "common/FlightRecorder.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/GallerySaving.h"
#include "display/scene/Sprite.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "world/World.h"

namespace {

const RegisterPersistent<BodyPart> registration("BodyPart");

// Where the pictures for each direction begin.
enum FirstPose : int32_t { EastPose = 0, WestPose = 4, SouthPose = 8, NorthPose = 12 };

// Left and right ones of these differ: they have west pictures of their own.
bool IsNeverMirrored(int32_t part) {
    // The range relies on the four arm parts having the consecutive numbers 8 to 11.
    return (part >= BodyPart::LeftHumerus && part <= BodyPart::RightRadius) || part == BodyPart::LeftEar ||
           part == BodyPart::RightEar;
}

}  // namespace

BodyPart::BodyPart(const FilePath& gallery, int32_t plane, uint32_t baseImage, const BodyPartKind& kind,
                   bool isMirroring)
    : EntityImage(gallery, 0, plane, {0, 0}, baseImage, 0),
      kind(kind),
      isMirroring(isMirroring),
      baseFileAge(kind.age) {
    // The age is fixed in baseFileAge before this call, so later changes to kind.age don't alter
    // which file is looked for.
    UpdateBaseFileName(kind.variant);
    ApplyClothing();
}

void BodyPart::TakeStoredGallery(const FilePath&, const std::function<bool()>& take) {
    try {
        take();
    } catch (const BasicException&) {
        // As above.
    }
    // The body of the creature that this one is a copy of: it may go at any time.
    if (sprite->gallery && sprite->gallery->ownerId != 0) TakeGallery(nullptr);
}

void BodyPart::ShowImage(int32_t image) {
    // Not every body grows a belly, and not all ears move: a file may hold one set of pictures, or fewer than there are
    // poses.
    if (uint32_t(image) >= imageCount) image %= ImagesPerSet;
    // With 16 pictures, image 37 becomes 37 % 16 = 5, the same pose in the only set. If the file
    // has just 10, image 28 becomes 12, which is still too high, and the first picture is shown. A
    // negative number turns into a huge unsigned one and so never gets past the count.
    currentImage = uint32_t(image) < imageCount ? baseImage + uint32_t(image) : baseImage;
    UpdateImage();
}

int32_t BodyPart::GetShownPose() const {
    return sprite->look.mirror ? mirroredPose : pose;
}

// Facing west with angle 2 gives pose 6 and mirroredPose 2, the matching east picture. The clothes
// get the true pose, 6, even when the part itself is shown mirrored.
void BodyPart::SetDirection(Facing direction) {
    switch (direction) {
        case Facing::South:
            pose = mirroredPose = SouthPose + angle;
            break;
        case Facing::East:
            pose = mirroredPose = EastPose + angle;
            break;
        case Facing::West:
            pose = WestPose + angle;
            mirroredPose = EastPose + angle;
            break;
        default:
            pose = mirroredPose = NorthPose + angle;
            break;
    }
    // Angles 4 and 5 aren't offsets within a direction, so the sums made above are replaced.
    // Facing north always gives the north picture and facing south always the south one; only from
    // the side does the angle decide.
    if (angle >= TowardsViewer) {
        const bool isAway = direction == Facing::North || (angle == AwayFromViewer && direction != Facing::South);
        pose = mirroredPose = isAway ? NorthPose : SouthPose;
    }
    // This must come before GetShownPose, which picks between the two poses by the sprite's mirror
    // flag.
    SetMirrored(direction == Facing::West && isMirroring && !IsNeverMirrored(kind.part));
    if (kind.part != HeadPart) ShowImage(GetShownPose());
    if (!overlay) return;
    overlay->ApplyLayers(pose);
    MirrorLayers();
}

// Clothes have west pictures of their own.
void BodyPart::MirrorLayers() {
    if (!overlay) return;
    for (size_t i = 0; i < BodyPartOverlay::LayerCount; ++i)
        sprite->layers[i].neverMirrored = overlay->layers[i].set != BodyPartOverlay::Nothing;
}

void BodyPart::UpdateBaseFileName(int32_t variant) {
    // Works on a copy, so that the part's own kind stays as it is. When no file is found, the
    // former name is kept.
    BodyPartKind shown = kind;
    shown.age = baseFileAge;
    shown.variant = variant;
    if (const BodyPartFileCode code = FindClosestBodyPartFile(shown, "c16", ImagesDirectory)) {
        baseFileName = GetBodyPartFileName(code, "", NoDirectory);
        // An empty extension still leaves the dot, as in "a04a.", and this cuts it off.
        baseFileName.resize(baseFileName.rfind('.'));
    }
}

// --- Clothes ---

void BodyPart::ApplyClothing() {
    if (!overlay) overlay = std::make_unique<BodyPartOverlay>(this);
    overlay->LoadGallery(kind, 0);
    for (const auto& [place, tint] : clothingTints) {
        // Caught for each tint by itself, so that one that fails is logged and the others are
        // still applied.
        try {
            ApplyClothingTint(tint, place.second, place.first);
        } catch (const BasicException& error) {
            FlightRecorder::Log(FlightRecorder::Error, "Tinted clothes: %s", error.what());
        }
    }
}

void BodyPart::Wear(int32_t set, int32_t layer, int32_t file) {
    if (!overlay) return;
    if (set != BodyPartOverlay::Nothing) overlay->LoadGallery(kind, file);
    overlay->SetLayer(set, pose, layer, file);
    MirrorLayers();
}

void BodyPart::StoreClothing() {
    if (!overlay) return;
    for (BodyPartOverlay::Layer& layer : overlay->layers) {
        layer.storedSet = layer.set;
        layer.storedFile = layer.file;
    }
}

void BodyPart::RestoreStoredClothing() {
    if (!overlay) return;
    for (size_t i = 0; i < BodyPartOverlay::LayerCount; ++i) {
        // A copy, so that the stored values are at hand whatever SetLayer does to the layer.
        const BodyPartOverlay::Layer layer = overlay->layers[i];
        if (layer.storedSet != BodyPartOverlay::Nothing) overlay->LoadGallery(kind, layer.storedFile);
        overlay->SetLayer(layer.storedSet, pose, int32_t(i), layer.storedFile);
        overlay->layers[i].set = layer.storedSet;
        overlay->layers[i].file = layer.storedFile;
    }
    MirrorLayers();
}

void BodyPart::TintClothing(int32_t tint, int32_t set, int32_t file) {
    // Only a tint that could be applied is remembered. A second one for the same file and outfit
    // replaces the first.
    if (overlay && ApplyClothingTint(tint, set, file)) clothingTints[{file, set}] = tint;
}

// The overlay must exist. False means that the file has no gallery or that the outfit is negative,
// which is ruled out before the conversion to unsigned. Outfit n covers the images from n *
// PosesPerSet up to the one before (n + 1) * PosesPerSet.
bool BodyPart::ApplyClothingTint(int32_t tint, int32_t set, int32_t file) {
    overlay->LoadGallery(kind, file);
    const auto gallery = sprite->overlayGalleries.find(file);
    if (gallery == sprite->overlayGalleries.end() || set < 0) return false;
    const uint32_t first = uint32_t(set) * BodyPartOverlay::PosesPerSet;
    return TintOverlayImages(*gallery->second, first, first + BodyPartOverlay::PosesPerSet - 1,
                             theWorld->GetTint(tint));
}

bool BodyPart::NeedsExtendedFormat() const {
    return EntityImage::NeedsExtendedFormat() || !clothingTints.empty() || (overlay && overlay->UsesOtherFiles());
}

// --- Saved form ---

bool BodyPart::Write(QuillarksArchive& archive) const {
    if (!EntityImage::Write(archive)) return false;
    for (const int32_t value : {angle, pose, kind.part, kind.genus, kind.sex, kind.variant, kind.age})
        archive.Write(value);
    archive.Write(reserved);
    archive.WriteObject(overlay);
    archive.Write(baseFileName);
    // The part number goes out a second time. Read takes both, and the later one stands, so
    // neither can be dropped alone.
    archive.Write(kind.part);
    archive.Write(isMirroring);
    if (archive.GetVersion() < Since::ClothingTints) return true;
    // Each entry is file, outfit, tint, in the order in which Read takes them.
    archive.WriteCount(clothingTints.size());
    for (const auto& [place, tint] : clothingTints)
        for (const int32_t value : {place.first, place.second, tint}) archive.Write(value);
    return true;
}

bool BodyPart::Read(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    const bool isOldForm = version < Since::NoMossbrookForm && theDialect == Dialect::Mossbrook;
    if (version < Since::Oldest || !EntityImage::Read(archive)) return false;
    archive.Read(angle);
    archive.Read(pose);
    // As unsigned numbers, negative values fail the same comparison: the angle must be 0 to 5 and
    // the pose 0 to 15.
    archive.CheckRange(uint32_t(angle) <= uint32_t(AwayFromViewer) && uint32_t(pose) < 16u);
    mirroredPose = isOldForm ? archive.Get<int32_t>() & 15 : pose;
    for (int32_t* const value : {&kind.part, &kind.genus, &kind.sex, &kind.variant, &kind.age}) archive.Read(*value);
    archive.Read(reserved);
    archive.ReadObject(overlay);
    if (overlay) overlay->SetPart(this);
    archive.Read(baseFileName);
    UpdateBaseFileName(kind.variant);
    archive.Read(kind.part);
    archive.CheckRange(uint32_t(kind.part) < uint32_t(PartCount));
    archive.Read(isMirroring);
    if (isOldForm) {
        // Passes over values that aren't kept: a count of 3 means 7 integers. They must be
        // consumed for what follows in the archive to be read from the right place.
        for (uint32_t count = 2 * archive.ReadCount() + 1; count > 0; --count) archive.Get<int32_t>();
    } else if (version >= Since::ClothingTints) {
        for (uint32_t count = archive.ReadCount(); count > 0; --count) {
            const auto file = archive.Get<int32_t>();
            const auto set = archive.Get<int32_t>();
            archive.Read(clothingTints[{file, set}]);
        }
    }
    // Only now are both the kind and the tints known, which loading and tinting need.
    ApplyClothing();
    return true;
}
