#include <strings.h>

#include <algorithm>
#include <sstream>
#include <unordered_set>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "creature/genome/GenomeSlots.h"
#include "creature/genome/Moniker.h"
#include "creature/histories/CreatureHistories.h"
#include "display/galleries/MadeImages.h"
#include "display/galleries/SharedGallery.h"
#include "persistence/QuillarksArchive.h"
#include "platform/Files.h"
#include "world/World.h"

// Folders of a world keep what is not in use: the attic what the world has given up, the basement what it made while it
// was not saved afterwards. What is in use lies in folders that all worlds share, and with the world's belongings.
//
// None of these steps may lose a file: it is moved over another one of its name, or stays where it is.

static constexpr char basementList[] = "ClimbingOutOfTheBasement";

// Names come from archives.
static bool IsFileOfGame(const FilePath& file) {
    return IsPlainName(file.GetName()) && file.GetCategory() >= 0 && file.GetCategory() < DirectoryKindCount;
}

// Worlds share the folders of the game. When this one has made a copy of its own, that in the shared folder belongs to
// another.
static std::string GetPathOfWorld(const FilePath& file) {
    const std::string ownCopy = file.GetPathInWorld();
    return ownCopy.empty() ? file.GetFullPath() : ownCopy;
}

// Worlds make photographs and genomes. The lists come from archives: whatever they name, a file that belongs to the
// game itself stays where it is.
static bool MayBeMoved(const FilePath& file) {
    if (!IsFileOfGame(file)) return false;
    return file.GetCategory() == ImagesDirectory ? IsMadeImage(GetPathOfWorld(file))
                                                 : file.GetCategory() == GeneticsDirectory && IsMoniker(file.GetName());
}

static std::string GetNameWithoutEnding(const FilePath& file) {
    return file.GetName().substr(0, file.GetName().rfind('.'));
}

// What was given up may have come back since then, with its creature. All agents are looked through for all files at
// once: there may be thousands of both.
static void LeaveOutGenomesInUse(std::vector<FilePath>& files) {
    if (files.empty()) return;
    std::unordered_set<std::string> inUse;
    GetAgentManager().ForEachAgent([&inUse](const Agent& agent) {
        if (agent.genomeSlots) inUse.insert(agent.genomeSlots->GetAll().begin(), agent.genomeSlots->GetAll().end());
    });
    std::erase_if(files, [&inUse](const FilePath& file) {
        return file.GetCategory() == GeneticsDirectory && inUse.contains(GetNameWithoutEnding(file));
    });
}

// In the same way: several lives may show a photograph that one of them has given up.
void World::LeaveOutShownPhotographs(std::vector<FilePath>& files) const {
    if (files.empty()) return;
    const std::unordered_set<std::string> shown = histories->GetShownPhotos();
    std::erase_if(files, [&](const FilePath& file) {
        return file.GetCategory() == ImagesDirectory && shown.contains(GetNameWithoutEnding(file));
    });
}

std::string World::GetFolder(const char* folder) const {
    // The player may have moved or deleted that of the world.
    platform::MakeDirectory(GetDirectory());
    std::string path;
    DirectoryManager::GetWorldDirectory(folder, path, true, name);
    return path;
}

void World::MarkFileForAttic(const FilePath& file) {
    if (!file.Exists()) return;
    // Each entry would take another copy.
    std::erase(filesMarkedForAttic, file);
    std::erase(filesPendingAttic, file);
    filesMarkedForAttic.push_back(file);
    // What was put away when the world gave it up before does not stand for it.
    std::string attic;
    if (MayBeMoved(file) && DirectoryManager::GetWorldDirectory("Attic", attic, false, name))
        platform::DeleteFile(attic + file.GetName());
}

bool World::HasGivenUp(const FilePath& file) const {
    return std::ranges::find(filesMarkedForAttic, file) != filesMarkedForAttic.end() ||
           std::ranges::find(filesPendingAttic, file) != filesPendingAttic.end();
}

void World::RecordCreatedFile(const FilePath& file) {
    if (!file.Exists()) return;
    if (file.GetCategory() == ImagesDirectory)
        RenewImage(file);
    else
        filesRenewed.push_back(file);
    if (std::erase(filesMarkedForAttic, file) + std::erase(filesPendingAttic, file) > 0) return;
    filesCreated.push_back(file);
    WriteBasementList();
}

// So that the next load knows them, should this world never be saved.
void World::WriteBasementList() const {
    std::ostringstream bytes;
    QuillarksArchive archive(bytes, QuillarksArchive::CurrentVersion);
    archive.Write(filesCreated);
    archive.Write(name);
    archive.Close();
    platform::WriteWholeFile(GetFolder("Basement") + basementList, std::move(bytes).str(), platform::Flush::Later);
}

// Into a folder of the world. Where other worlds may count on the file, it also stays, unless it is the world's own:
// who comes again with other genes would find the name taken.
static bool PutAway(const FilePath& file, const std::string& path, const std::string& folder, bool stays) {
    const std::string target = folder + file.GetName();
    return stays && path != file.GetPathInWorld() ? platform::ShareFile(path, target)
                                                  : platform::ReplaceFile(path, target, platform::Flush::Later);
}

void World::SendStrayFilesToBasement() {
    const std::string basement = GetFolder("Basement");
    if (const auto bytes = platform::ReadWholeFile(basement + basementList)) {
        std::vector<FilePath> files;
        try {
            std::istringstream input(*bytes);
            QuillarksArchive archive(input);
            archive.Read(files);
            // Who copies a world while it runs copies its list as well. But the files are needed where they were made.
            // Earlier lists have no name.
            if (archive.GetVersion() > QuillarksArchive::CompatibleVersion &&
                strcasecmp(archive.Get<std::string>().c_str(), name.c_str()) != 0)
                files.clear();
        } catch (const BasicException& error) {
            FlightRecorder::Log(FlightRecorder::Error, "List of new files of world '%s': %s", name, error.what());
        }
        LeaveOutGenomesInUse(files);
        const bool stay = !FindWorldsWithoutBelongings(name).empty();
        for (const FilePath& file : files)
            if (MayBeMoved(file) && std::ranges::find(filesCreated, file) == filesCreated.end())
                PutAway(file, GetPathOfWorld(file), basement, stay);
        platform::DeleteFile(basement + basementList);
    }
    filesCreated.clear();
}

void World::MovePendingFilesToAttic() {
    const std::string attic = GetFolder("Attic");
    std::vector<FilePath> pending = std::exchange(filesMarkedForAttic, {});
    LeaveOutShownPhotographs(filesPendingAttic);
    LeaveOutGenomesInUse(filesPendingAttic);
    const bool stay = !filesPendingAttic.empty() && !FindWorldsWithoutBelongings(name).empty();
    for (const FilePath& file : filesPendingAttic) {
        if (!MayBeMoved(file)) continue;
        std::string path = GetPathOfWorld(file);
        // What lies in the shared folder may be another genome or photograph, on which other worlds count.
        const std::string own = FindOwnCopy(file);
        if (!own.empty() && platform::ReadWholeFile(own) != platform::ReadWholeFile(path)) path = own;
        if (IsImageFileInUse(path)) pending.push_back(file);
        // Until the world is saved again, each load finds the same list. What was put away once and lies there anew is
        // another world's.
        else if (!platform::GetFileInfo(attic + file.GetName()) && PutAway(file, path, attic, stay))
            platform::DeleteFile(GetDirectory() + BelongingsFolder + "/" + file.GetName());
    }
    filesPendingAttic = std::move(pending);
}
