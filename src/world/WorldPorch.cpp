#include <algorithm>
#include <map>
#include <set>
#include <sstream>

#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "common/pray/PrayManager.h"
#include "network/WarpDirectories.h"
#include "persistence/MissingFolders.h"
#include "persistence/QuillarksArchive.h"
#include "platform/Files.h"
#include "world/World.h"

// A creature that comes into the world leaves its package in the porch. Should the world not be saved any more, the
// next load gives the package back to where it lay, and the creature can come again.

namespace {

constexpr char porchBook[] = "WhereTheyCameFrom";

std::string GetFolderOf(const std::string& path) {
    return path.substr(0, path.find_last_of("/:\\") + 1);
}

std::string GetUsualPath(const std::string& fileName) {
    return (fileName.size() > 5 && fileName.ends_with(".warp")
                ? GetWarpInDirectory()
                : DirectoryManager::GetMainDirectory(ExportedQuillarksDirectory, true)) +
           fileName;
}

// What is no package of a creature alone comes back only when it is known where from.
bool IsCreatureFile(const std::string& fileName) {
    return fileName.ends_with(".creature") || fileName.ends_with(".lxcreature");
}

// The old paths of packages, by their names in the porch. Exports that lay in their usual place need none.
using Origins = std::map<std::string, std::string>;

Origins ReadOrigins(const std::string& porch) {
    Origins origins;
    const auto bytes = platform::ReadWholeFile(porch + porchBook);
    if (!bytes) return origins;
    try {
        std::istringstream input(*bytes);
        QuillarksArchive archive(input);
        archive.Read(origins);
    } catch (const BasicException& error) {
        FlightRecorder::Log(FlightRecorder::Error, "%s%s: %s", porch, porchBook, error.what());
    }
    return origins;
}

void WriteOrigins(const std::string& porch, const Origins& origins) {
    if (origins.empty()) {
        platform::DeleteFile(porch + porchBook);
        return;
    }
    std::ostringstream bytes;
    QuillarksArchive archive(bytes, QuillarksArchive::CurrentVersion);
    archive.Write(origins);
    archive.Close();
    platform::WriteWholeFile(porch + porchBook, std::move(bytes).str(), platform::Flush::Later);
}

// The folder of a world may come from anybody: it gives files to no other directories than those that packages come
// from.
bool MayHoldPackages(const std::string& path) {
    const std::string directory = GetFolderOf(path);
    return IsPlainName(path.substr(directory.size())) && !IsAmongSettings(path) &&
           (std::ranges::count(GetPrayManager().resourceDirectories, directory) > 0 || IsWarpInDirectory(directory));
}

// Without a user of the network there is no inbox yet.
void MakeDirectories(const std::string& path) {
    for (size_t end = path.find('/'); end != std::string::npos; end = path.find('/', end + 1))
        platform::MakeDirectory(path.substr(0, end + 1));
}

bool AreSame(const std::string& file, const std::string& other) {
    const auto bytes = platform::ReadWholeFile(file);
    return bytes && bytes == platform::ReadWholeFile(other);
}

// When another file has its name, it comes back under the next free one. Only the same bytes stand for it, but not
// those of a twin that has just been given back. True when the creature does not need the package in the porch any
// more.
bool GiveBack(const std::string& package, const std::string& path, std::set<std::string>& givenBack) {
    const std::string folder = GetFolderOf(path);
    std::string target = path;
    for (int number = 2; !platform::RenameNew(package, target); ++number) {
        if (!platform::GetFileInfo(target)) {
            if (!platform::CopyFile(package, target, false)) return false;
            break;
        }
        if (!givenBack.contains(platform::ResolvePath(target)) && AreSame(package, target)) break;
        target = folder + std::to_string(number) + " " + path.substr(folder.size());
    }
    givenBack.insert(platform::ResolvePath(target));
    return true;
}

}  // namespace

std::string World::MoveToPorch(const std::string& package) {
    const std::string porch = GetFolder("Porch");
    const std::string fileName = package.substr(GetFolderOf(package).size());
    // Others of that name may have come from elsewhere, or been here when the world was last saved.
    std::string place = fileName;
    for (int number = 2; platform::GetFileInfo(porch + place) || std::ranges::count(porchExclusions, place) > 0;
         ++number)
        place = std::to_string(number) + " " + fileName;
    // An earlier one of its name, which has left again, may have come from elsewhere.
    Origins origins = ReadOrigins(porch);
    if (!IsCreatureFile(place) || package != GetUsualPath(place) || origins.contains(place)) {
        origins[place] = package;
        WriteOrigins(porch, origins);
    }
    if (platform::ReplaceFile(package, porch + place, platform::Flush::Later)) return place;
    FlightRecorder::Log(FlightRecorder::Trouble, "Couldn't move %s to the porch", package);
    return {};
}

void World::WelcomeGuest(const std::string& fileName, const std::string& moniker) {
    ExcludeFromPorch(fileName);
    porchGuests.push_back({fileName, moniker});
}

void World::ReturnFromPorch(const std::string& fileName, const std::string& package) {
    platform::ReplaceFile(GetFolder("Porch") + fileName, package, platform::Flush::Later);
}

void World::ForgetGuest(const std::string& moniker) {
    std::erase_if(porchGuests, [&](const Guest& guest) {
        if (guest.moniker != moniker) return false;
        platform::DeleteFile(GetFolder("Porch") + guest.fileName);
        return true;
    });
}

void World::SendGuestsBack() {
    const auto isLost = [this](const std::string& file) {
        const auto guest = std::ranges::find(porchGuests, file, &Guest::fileName);
        return guest != porchGuests.end() && !guest->isSaved;
    };
    // The player may have deleted the world.
    if (std::erase_if(porchExclusions, isLost) > 0 && platform::GetFileInfo(GetDirectory())) ImportPorchFiles(false);
}

void World::ImportPorchFiles(bool isLoaded) {
    const std::string porch = GetFolder("Porch");
    std::vector<std::string> files;
    for (const char* pattern : {"*.creature", "*.lxcreature", "*.warp"}) ListFilesInDirectory(porch, files, pattern);
    const size_t creatureFileCount = files.size();
    Origins origins = ReadOrigins(porch);
    std::erase_if(origins, [&](const auto& origin) {
        if (!IsPlainName(origin.first)) return true;
        const auto package = platform::GetFileInfo(porch + origin.first);
        return !package || package->isDirectory;
    });
    for (const auto& [file, path] : origins)
        if (std::ranges::count(files, file) == 0) files.push_back(file);
    std::set<std::string> givenBack;
    for (size_t i = 0; i < files.size(); ++i) {
        const std::string& file = files[i];
        const auto origin = origins.find(file);
        const std::string path =
            origin != origins.end() && MayHoldPackages(origin->second) ? origin->second : GetUsualPath(file);
        const bool isExcluded = std::ranges::find(porchExclusions, file) != porchExclusions.end();
        // The backup may know nothing of it yet.
        if (isExcluded && !isLoaded) continue;
        if (!isExcluded) {
            if (IsWarpInDirectory(GetFolderOf(path))) MakeDirectories(path);
            // One that cannot be given back waits here.
            if (!GiveBack(porch + file, path, givenBack)) continue;
        }
        // Other packages may hold more than the creature.
        if (!isExcluded || i < creatureFileCount) platform::DeleteFile(porch + file);
        origins.erase(file);
    }
    WriteOrigins(porch, origins);
    // They can be imported at once.
    if (!files.empty()) GetPrayManager().Refresh();
}
