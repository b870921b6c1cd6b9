#include <strings.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <utility>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "creature/genome/GenomeSlots.h"
#include "creature/genome/Moniker.h"
#include "creature/histories/CreatureHistories.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/MadeImages.h"
#include "display/galleries/SharedGallery.h"
#include "platform/Files.h"
#include "world/World.h"

// Genomes and photographs lie in folders that all worlds share. But players copy the folder of a world, put it back and
// give it away, and other worlds give up what this one still needs. So each save puts what is missing with the world's
// belongings, and whoever misses a file later finds it there. Genomes are read there from then on: what others put in
// their place changes no creature.

static std::string GetNameWithoutEnding(const std::string& name) {
    return name.substr(0, name.rfind('.'));
}

static std::string GetNameWithoutFolder(const std::string& path) {
    return path.substr(path.find_last_of("/\\") + 1);
}

// --- When the world is saved ---

World::Keeping World::KeepBelonging(const FilePath& file) {
    const std::string path = FindImage(file);
    // A genome that the world keeps for itself lies in its folder already. A photograph there may be taken anew.
    if (!platform::GetFileInfo(path) || (file.GetCategory() == GeneticsDirectory && path == file.GetPathInWorld()))
        return Keeping::NeedsNothing;
    // There may be thousands more.
    if (belongings.isDiskFull) return Keeping::Fails;
    if (platform::ShareFile(path, GetFolder(BelongingsFolder) + GetNameWithoutFolder(path))) return Keeping::IsDone;
    belongings.isDiskFull = errno == ENOSPC || errno == EDQUOT;
    FlightRecorder::Log(FlightRecorder::Error, "Could not keep '%s' with the world '%s'", path, name);
    return Keeping::Fails;
}

void World::KeepGenome(const std::string& moniker) {
    // Names come from archives.
    if (belongings.genomes.contains(moniker) || !IsPlainName(moniker)) return;
    const FilePath genome = GetGenomeFile(moniker);
    const Keeping keeping = FindOwnCopy(genome).empty() ? KeepBelonging(genome) : Keeping::IsDone;
    if (keeping != Keeping::Fails) belongings.genomes[moniker] = keeping;
}

void World::KeepPhotograph(const std::string& photo) {
    if (belongings.photographs.contains(photo) || !IsPlainName(photo)) return;
    Keeping keeping = Keeping::NeedsNothing;
    for (const FilePath& file : FindPhotographs(photo)) keeping = std::max(keeping, KeepBelonging(file));
    if (keeping != Keeping::Fails) belongings.photographs[photo] = keeping;
}

void World::ListBelongings() {
    const std::string folder = GetFolder(BelongingsFolder);
    if (!belongingsWatch.HasChanged({folder})) return;
    for (auto* const known : {&belongings.genomes, &belongings.photographs})
        std::erase_if(*known, [](const auto& entry) { return entry.second == Keeping::IsDone; });
    std::vector<std::string> files;
    ListFilesInDirectory(folder, files, "*");
    for (const std::string& file : files)
        (file.ends_with(".gen") ? belongings.genomes : belongings.photographs)[GetNameWithoutEnding(file)] =
            Keeping::IsDone;
}

void World::KeepBelongings() {
    ListBelongings();
    belongings.isDiskFull = false;
    const auto keep = [this](const FilePath& file) {
        if (file.GetCategory() == GeneticsDirectory) KeepGenome(GetNameWithoutEnding(file.GetName()));
        if (file.GetCategory() == ImagesDirectory) KeepPhotograph(GetNameWithoutEnding(file.GetName()));
    };
    // They may have the name of an old one.
    for (const FilePath& file : std::exchange(filesRenewed, {})) {
        belongings.genomes.erase(GetNameWithoutEnding(file.GetName()));
        belongings.photographs.erase(GetNameWithoutEnding(file.GetName()));
        keep(file);
    }
    // What was given up waits for the attic, and may be asked for again meanwhile.
    std::ranges::for_each(filesMarkedForAttic, keep);
    std::ranges::for_each(filesPendingAttic, keep);

    GetAgentManager().ForEachAgent([this](const Agent& agent) {
        if (agent.genomeSlots)
            std::ranges::for_each(agent.genomeSlots->GetAll(), [this](const std::string& moniker) {
                if (!moniker.empty()) KeepGenome(moniker);
            });
    });
    for (const auto& [moniker, history] : histories->GetAll())
        for (const LifeEvent& event : history.events)
            if (!event.photo.empty()) KeepPhotograph(event.photo);
    for (const auto& [key, gallery] : GetSharedGalleries()) {
        const std::string image = GetNameWithoutEnding(GetNameWithoutFolder(gallery->name));
        if (!belongings.photographs.contains(image) && IsMadeImage(gallery->name)) KeepPhotograph(image);
    }
}

// --- When it is loaded ---

void World::BringBackFile(const FilePath& file) {
    if (!IsPlainName(file.GetName()) || file.GetCategory() < 0 || file.Exists()) return;
    const std::string worlds = DirectoryManager::GetMainDirectory(WorldsDirectory);
    const std::string path = file.GetPathForNewFile();
    const auto takeFrom = [&](const std::string& world) {
        return std::ranges::any_of(std::array{BelongingsFolder, "Attic", "Basement"}, [&](const char* folder) {
            return platform::ShareFile(worlds + world + "/" + folder + "/" + file.GetName(), path);
        });
    };
    bool isBack = theWorld && takeFrom(theWorld->name);
    if (!isBack) {
        std::vector<std::string> others;
        ListSubdirectories(worlds, others);
        isBack = std::ranges::any_of(others, takeFrom);
    }
    // The world may come from another game.
    if (isBack && file.GetCategory() == ImagesDirectory) RememberMadeImage(path);
}

void World::BringBackPhotograph(const std::string& photo) {
    for (const char* const ending : {".s16", ".s32"}) BringBackFile(FilePath(photo + ending, ImagesDirectory));
}

// --- While it runs ---

// Packages and other worlds may bring another genome of that name. A creature that met it would change as it ages.
std::string World::FindOwnCopy(const FilePath& file) {
    const std::string ownCopy = file.GetPathInWorld();
    std::string belongings;
    if (!ownCopy.empty() || !IsPlainName(file.GetName()) ||
        !DirectoryManager::GetWorldDirectory(BelongingsFolder, belongings, false))
        return ownCopy;
    const std::string kept = belongings + file.GetName();
    return platform::GetFileInfo(kept) ? kept : std::string();
}

// Scripts of other worlds take photographs under the same names. The album goes on showing those that it had.
void World::FindOwnPhotographs() {
    std::unordered_set<std::string> shown;
    for (const std::string& photo : histories->GetShownPhotos()) shown.insert(ToLower(photo));
    const std::string shared = DirectoryManager::GetMainDirectory(ImagesDirectory, true);
    std::string images;
    DirectoryManager::GetWorldDirectoryVersion(ImagesDirectory, images, false);
    // What lies among the images may be newer than the last save.
    for (const std::string& folder : {images, GetDirectory() + BelongingsFolder + "/"}) {
        std::vector<std::string> files;
        ListFilesInDirectory(folder, files, "*");
        for (const std::string& file : files) {
            const std::string photo = GetNameWithoutEnding(file);
            if (!shown.contains(ToLower(photo))) continue;
            // The form that is shown first.
            const std::string present = photo + (platform::GetFileInfo(shared + photo + ".s32") ? ".s32" : ".s16");
            if (platform::FileIdentity(folder + present).IsAt(shared + present))
                ownPhotographs.erase(ToLower(photo));
            else if (IsFreeForScripts(photo))
                ownPhotographs[ToLower(photo)] = folder + file;
        }
    }
}

std::string World::FindImage(const FilePath& image) {
    if (theWorld && image.GetCategory() == ImagesDirectory) {
        const auto own = theWorld->ownPhotographs.find(ToLower(GetNameWithoutEnding(image.GetName())));
        if (own != theWorld->ownPhotographs.end() && platform::GetFileInfo(own->second)) return own->second;
    }
    return image.GetFullPath();
}

void World::RenewImage(const FilePath& image) {
    const std::string photo = ToLower(GetNameWithoutEnding(image.GetName())), path = image.GetPathForNewFile();
    RememberMadeImage(path);
    if (std::ranges::find(filesRenewed, image) == filesRenewed.end()) filesRenewed.push_back(image);
    if (ownPhotographs.contains(photo) || path == image.GetPathInWorld()) ownPhotographs[photo] = path;
}

// --- When another one is deleted ---

std::vector<std::string> World::FindWorldsWithoutBelongings(const std::string& besides) {
    const std::string worlds = DirectoryManager::GetMainDirectory(WorldsDirectory);
    const std::string archive = GetWorldArchiveName();
    std::vector<std::string> names, found;
    ListSubdirectories(worlds, names);
    for (const std::string& world : names) {
        const std::string directory = worlds + world + "/";
        const auto has = [&](const std::string& file) { return platform::GetFileInfo(directory + file).has_value(); };
        if (strcasecmp(world.c_str(), besides.c_str()) != 0 && !has(BelongingsFolder) &&
            (has(archive) || has(archive + ".bak") || has(LegacyArchiveName)))
            found.push_back(directory);
    }
    return found;
}

static void GiveTo(const std::string& heir, const std::string& directory) {
    std::vector<std::string> folders;
    ListSubdirectories(directory, folders);
    platform::MakeDirectory(heir);
    for (const std::string& folder : folders) {
        std::vector<std::string> files;
        for (const char* const pattern : {"*.gen", "*.s16", "*.s32"})
            ListFilesInDirectory(directory + folder + "/", files, pattern);
        for (const std::string& file : files)
            if (!platform::GetFileInfo(heir + file)) platform::ShareFile(directory + folder + "/" + file, heir + file);
    }
}

bool World::Delete(const std::string& world) {
    const std::string directory = FilePath(world, WorldsDirectory).GetFullPath() + "/";
    for (const std::string& other : FindWorldsWithoutBelongings(world)) GiveTo(other + "Attic/", directory);
    return platform::DeleteTree(directory);
}
