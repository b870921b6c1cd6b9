/*
 * Keeps the layers of clothes on a body part and has the part's image draw them. LoadGallery
 * attaches a file of clothes to the part, SetLayer chooses an outfit from it, and ApplyLayers
 * draws the noted outfits again in a new pose. SetLayer notes an outfit only once the part has
 * taken its image, and the archive stores these notes, not pictures. Drawing goes through the part
 * pointer, which Read does not restore, so SetPart has to come before any drawing.
 */
#include "creature/body/BodyPartOverlay.h"

#include <algorithm>
#include <limits>

#include "common/Dialect.h"
#include "common/FlightRecorder.h"
#include "display/entity/EntityImage.h"
#include "display/galleries/Gallery.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<BodyPartOverlay> registration("BodyPartOverlay");

}  // namespace

void BodyPartOverlay::LoadGallery(const BodyPartKind& kind, int32_t file) {
    LoadClosestBodyPartFile(kind, OverlayDataDirectory, file, [&](BodyPartFileCode code, const std::string& extension) {
        const std::string name = GetBodyPartFileName(code, extension, NoDirectory, file);
        try {
            part->SetOverlayGallery({name, OverlayDataDirectory}, file);
            return true;
        } catch (const BasicException& error) {
            FlightRecorder::Log(FlightRecorder::Error, "Clothes '%s': %s", name, error.what());
            // False sends the search on to the next best file.
            return false;
        }
    });
}

bool BodyPartOverlay::ShowLayer(size_t layer, int32_t set, int32_t pose, int32_t file) {
    constexpr std::numeric_limits<int32_t> limits;
    // Set 3 in pose 5 is image 3 * 16 + 5 = 53. In 32 bits, set 268435456 would wrap round to
    // image 0 and show a wrong outfit; the wide product is clamped instead and stays far out of
    // range.
    const int64_t image = int64_t(set) * PosesPerSet + pose;
    return part->SetOverlayImage(int32_t(std::clamp<int64_t>(image, limits.min(), limits.max())), int32_t(layer), file);
}

bool BodyPartOverlay::SetLayer(int32_t set, int32_t pose, int32_t layer, int32_t file) {
    if (layer < EveryLayer || layer >= int32_t(LayerCount)) return false;
    bool isShown = false;
    for (size_t i = 0; i < LayerCount; ++i) {
        if (layer != EveryLayer && layer != int32_t(i)) continue;
        // Undressing does not count as showing, so the result is false here even though the layer
        // was cleared.
        if (set == Nothing) {
            part->RemoveOverlayImage(i);
            layers[i].set = Nothing;
            layers[i].file = 0;
        } else if (ShowLayer(i, set, pose, file)) {
            // Noted only on success: a refused outfit leaves the layer's old entry standing.
            layers[i].set = set;
            layers[i].file = file;
            isShown = true;
        }
    }
    return isShown;
}

void BodyPartOverlay::ApplyLayers(int32_t pose) {
    for (size_t i = 0; i < LayerCount; ++i) {
        if (layers[i].set == Nothing) continue;
        try {
            ShowLayer(i, layers[i].set, pose, layers[i].file);
        } catch (const Gallery::GalleryException&) {
            // The file has been replaced by one with fewer sets: a creature must be able to go on without this one.
            part->RemoveOverlayImage(i);
        }
    }
}

bool BodyPartOverlay::IsAnythingWorn() const {
    return std::ranges::any_of(layers, [](const Layer& layer) { return layer.set != Nothing; });
}

bool BodyPartOverlay::UsesOtherFiles() const {
    return std::ranges::any_of(layers, [](const Layer& layer) { return layer.file != 0 || layer.storedFile != 0; });
}

bool BodyPartOverlay::Write(QuillarksArchive& archive) const {
    archive.WriteObject(part);
    archive.Write(name);
    for (const Layer& layer : layers) {
        archive.Write(layer.set);
        archive.Write(layer.storedSet);
        // Older archives have no room for file numbers: set 5 of file 2 would be read back as set
        // 5 of file 0. UsesOtherFiles tells whether that matters.
        if (archive.GetVersion() < Since::OverlayFiles) continue;
        archive.Write(layer.file);
        archive.Write(layer.storedFile);
    }
    return true;
}

bool BodyPartOverlay::Read(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    if (version < Since::Oldest) return false;
    archive.SkipObject<EntityImage>();  // the part, which says so itself
    archive.Read(name);
    for (Layer& layer : layers) {
        archive.Read(layer.set);
        // This form has the file between the two sets, so the order of reading differs from the
        // one below.
        if (version < Since::NoMossbrookForm && theDialect == Dialect::Mossbrook) {
            archive.Read(layer.file);
            archive.Read(layer.storedSet);
            archive.Read(layer.storedFile);
        } else if (version >= Since::OverlaySets) {
            archive.Read(layer.storedSet);
            if (version < Since::OverlayFiles) continue;
            archive.Read(layer.file);
            archive.Read(layer.storedFile);
        }
    }
    return true;
}
