/*
 * Numbers the worlds on disk and finds a world's password by its number, from memory, its archive
 * or its one-shot script. A number is a place in worldNames, which ListWorlds fills anew, so it
 * holds only while the folders stay the same.
 */
#include <fstream>

#include "common/ErrorReport.h"
#include "persistence/DirectoryManager.h"
#include "persistence/MissingFolders.h"
#include "persistence/QuillarksArchive.h"
#include "platform/Files.h"
#include "script/scriptorium/ZlkInstaller.h"
#include "world/World.h"

int32_t World::ListWorlds() {
    worldNames.clear();
    ListSubdirectories(DirectoryManager::GetMainDirectory(WorldsDirectory), worldNames);
    std::erase_if(worldNames, [](const std::string& world) {
        return world == "Startup" || world == "startup" || IsFolderBesideWorlds(world);
    });
    return int32_t(worldNames.size());
}

std::string World::GetPassword(int32_t worldNumber) {
    // With three worlds, 0 to 2 pass and 3 gives an empty password.
    if (worldNumber < 0 || worldNumber >= ListWorlds()) return {};
    const std::string& world = worldNames[size_t(worldNumber)];
    if (world == name && !password.empty()) return password;

    const std::string directory = FilePath(world, WorldsDirectory).GetFullPath() + "/";
    const std::string archiveName = GetWorldArchiveName();
    // The first of these that opens decides: if reading it fails, the error is shown and the
    // result is empty, with no try at the next.
    for (const std::string& candidate : {archiveName, std::string(LegacyArchiveName), archiveName + ".bak"}) {
        std::ifstream file(platform::ResolvePath(directory + candidate), std::ios::binary);
        if (!file) continue;
        try {
            QuillarksArchive archive(file);
            return archive.Get<std::string>();
        } catch (const BasicException& error) {
            ShowExceptionError(error, "World::GetPassword");
        } catch (const std::exception&) {
            ShowCatalogueError("archive_error", 4, "World::GetPassword");
        }
        return {};
    }
    // A world that is still to be filled may bring its password along.
    if (!platform::GetFileInfo(directory + OneShotScript)) return {};
    // The script stays on disk here, as InstallNewBootstrapFolders still has to install it and
    // then deletes it.
    ZlkInstaller().InstallFile(directory + OneShotScript);
    const ZELKVar* const variable = gameVariables.Find("engine_password");
    return variable && variable->IsString() ? variable->GetString() : std::string();
}
