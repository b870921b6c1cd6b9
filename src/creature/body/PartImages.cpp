#include <algorithm>
#include <set>

#include "common/ErrorReport.h"
#include "common/FlightRecorder.h"
#include "creature/body/SkeletalCreature.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/genome/Genome.h"
#include "display/galleries/SharedGallery.h"
#include "world/World.h"

// The images of a body come from seventeen files. They are put together into one gallery, a step at each tick.

namespace {

// A damaged file of the better kind does not matter when there is a plain one beside it.
bool LoadImages(Gallery& gallery, const std::string& path) {
    if (!path.ends_with(".s32")) return gallery.InitBitmaps(path);
    if (gallery.LoadPng32Mapped(path)) return true;
    const std::string other = StripExtension(path) + ".c16";
    if (!platform::GetFileInfo(other) || !gallery.InitBitmaps(other)) return false;
    std::fprintf(stderr, "creature part: corrupt '%s', using '%s' instead\n", path.c_str(), other.c_str());
    return true;
}

// Tells the user once about each file that is damaged.
bool TryToLoadImages(Gallery& gallery, const std::string& path) {
    try {
        if (LoadImages(gallery, path)) return true;
    } catch (const BasicException& error) {
        FlightRecorder::Log(FlightRecorder::Error, "Creature part '%s': %s", path, error.what());
    }
    static std::set<std::string> reported;
    if (reported.insert(path).second) ShowCatalogueError("display_engine", 1, "CreatureGallery::BuildGalleries", path);
    return false;
}

}  // namespace

BodyPartKind SkeletalCreature::GetPartKind(int32_t part, int32_t age) const {
    return {part, genes.genera[size_t(part)], GetLifeFaculty().sex, age, genes.variants[size_t(part)]};
}

std::string SkeletalCreature::FindPartFile(int32_t part, int32_t age) const {
    BodyPartKind kind = GetPartKind(part, age);
    kind.variant = GetPartVariant(part);
    std::string extension;
    BodyPartFileCode code = FindClosestBodyPartFileOfTypes(kind, GetBodyImageExtensions(), ImagesDirectory, extension);
    if (code == 0) {
        kind.genus = kind.variant = 0;
        code = FindClosestBodyPartFileOfTypes(kind, GetBodyImageExtensions(), ImagesDirectory, extension);
    }
    return code == 0 ? std::string() : GetBodyPartFileName(code, extension, ImagesDirectory);
}

// The name that the parts know their images by.
FilePath SkeletalCreature::GetBodyImages(int32_t age) const {
    return {GetMoniker() + std::to_string(age) + ".c16", ImagesDirectory};
}

void SkeletalCreature::StartGrowth(Growth& started, int32_t age) const {
    static uint32_t bodyCount = 0;
    RefreshBodyPartFileCaches();
    const int32_t megabytes = theWorld->gameVariables.GetInteger("engine_creature_template_size_in_mb");
    started = Growth();
    started.age = age;
    started.gallery = std::make_unique<CreatureGallery>(
        DirectoryManager::GetMainDirectory(CreatureDatabaseDirectory, true), uint32_t(std::max(megabytes, 0)),
        GetMoniker() + std::to_string(age) + "-" + std::to_string(++bodyCount));
}

bool SkeletalCreature::LoadPartImages(Growth& growing) const {
    const int32_t part = growing.nextPart;
    Gallery& gallery = growing.gallery->GetPart(size_t(part));
    BodyPartKind kind = GetPartKind(part, growing.age);
    kind.variant = GetPartVariant(part);
    std::string damaged;
    const auto load = [&](BodyPartFileCode code, const std::string& extension) {
        damaged = GetBodyPartFileName(code, extension, ImagesDirectory);
        return TryToLoadImages(gallery, damaged);
    };
    // Its table is made only once.
    if (part == 0) growing.tint = tint;
    if (LoadClosestBodyPartFile(kind, ImagesDirectory, noOverlay, load)) {
        const int32_t worldTint = tintOverrides[size_t(part)];
        growing.gallery->TintPart(size_t(part), worldTint == -1 ? growing.tint : theWorld->GetTint(worldTint));
    } else if (body && !creatureGallery) {
        // It comes out of an archive and has no other body to live on with: only this part of it is missing.
        gallery.MakeBlankImages(part == BodyPart::HeadPart ? CreatureHead::MostImages : BodyPart::MostImages);
    } else {
        enum Text : int32_t { Damaged = 1, Missing = 2 };
        const std::string missing = GetBodyPartFileName(GetFittingBodyPartFile(kind), "c16", NoDirectory);
        growing.failure = FormatText(theCatalogue.GetText("display_engine", damaged.empty() ? Missing : Damaged),
                                     damaged.empty() ? missing : damaged);
        return false;
    }
    ++growing.nextPart;
    return true;
}

// One step. False when no body comes of it.
bool SkeletalCreature::GrowImages(Growth& growing, bool runToEnd) {
    do {
        if (growing.nextPart < PartCount) {
            if (!LoadPartImages(growing)) return false;
        } else if (!growing.isComplete) {
            if (growing.path.empty()) growing.path = GetBodyImages(growing.age).InLowerCase().GetFullPath();
            growing.isComplete =
                SharedGallery::CreateGallery(*growing.gallery, growing.path, uniqueId, growing.firstImages, false);
            if (growing.gallery->HasFailed()) return false;
        }
    } while (runToEnd && !growing.isComplete);
    return true;
}
