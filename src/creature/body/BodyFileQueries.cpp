/*
 * Tells whether a creature uses a given image, body data or overlay file, and loads its clothes
 * anew. Both queries reduce the name to its lowercase stem and compare it with the stems of the
 * files found for the creature's parts as they are now, so directory and extension play no part in
 * the comparison. A name with an empty stem matches nothing.
 */
#include <algorithm>

#include "common/FileNames.h"
#include "creature/body/SkeletalCreature.h"
#include "creature/faculties/LifeFaculty.h"

namespace {

// "Images/A04A.C16" gives "a04a".
std::string GetStem(std::string name) {
    // Without a slash find_last_of gives npos, and npos + 1 wraps to 0, so nothing is erased.
    name.erase(0, name.find_last_of("/\\") + 1);
    name.resize(std::min(name.find('.'), name.size()));
    ToLowerInPlace(name);
    return name;
}

}  // namespace

bool SkeletalCreature::UsesBodyFile(const std::string& fileName, int32_t directoryKind) const {
    const std::string wanted = GetStem(fileName);
    if (wanted.empty()) return false;
    const int32_t age = GetLifeFaculty().GetStage();
    for (int32_t part = 0; part < PartCount; ++part) {
        if (directoryKind != BodyDataDirectory) {
            if (GetStem(FindPartFile(part, age)) == wanted) return true;
            continue;
        }
        BodyPartKind kind = GetPartKind(part, age);
        BodyPartFileCode code = FindClosestBodyPartFile(kind, "att", BodyDataDirectory);
        kind.genus = kind.variant = 0;
        if (code == 0) code = FindClosestBodyPartFile(kind, "att", BodyDataDirectory);
        if (code != 0 && GetStem(GetBodyPartFileName(code, "att", NoDirectory)) == wanted) return true;
    }
    return false;
}

bool SkeletalCreature::UsesOverlayFile(const std::string& fileName) const {
    const std::string wanted = GetStem(fileName);
    bool isUsed = false;
    ForEachPart([&](const BodyPart& part) {
        if (!part.overlay || wanted.empty()) return;
        // The stored file counts as well as the worn one, since RestoreStoredClothing can put it
        // back on.
        for (const BodyPartOverlay::Layer& layer : part.overlay->layers)
            for (const int32_t file : {layer.file, layer.storedFile}) {
                std::string extension;
                const BodyPartFileCode code = FindClosestBodyPartFileOfTypes(part.kind, GetBodyImageExtensions(),
                                                                             OverlayDataDirectory, extension, file);
                isUsed |= code != 0 && GetStem(GetBodyPartFileName(code, extension, NoDirectory, file)) == wanted;
            }
    });
    return isUsed;
}

void SkeletalCreature::ReloadOverlays() {
    ForEachPart([](BodyPart& part) {
        // This comes first because it creates a missing overlay and loads the clothes that the
        // layers are then applied from.
        part.ApplyClothing();
        if (part.overlay) part.overlay->ApplyLayers(part.pose);
    });
}
