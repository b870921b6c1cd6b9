/*
 * Brings a world into memory from its archive, or makes a new one, and then lets agents and
 * modules know that it is there. World::Load tries the usual archive, the one under the legacy
 * name and the backup in that order, and only when none of them exists does it fill the world from
 * the bootstrap folders. Failures on the way are thrown as exceptions. The name must be set before
 * anything else, as all paths are built from it. What is noted here about the file that was read
 * decides later how a save treats the old files.
 */
#include <strings.h>

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <unordered_set>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "common/ConfigFile.h"
#include "common/ErrorReport.h"
#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "common/TickRequests.h"
#include "creature/body/BodyPartFiles.h"
#include "creature/histories/CreatureHistories.h"
#include "display/cameras/MainCamera.h"
#include "display/galleries/MadeImages.h"
#include "network/ModuleInterface.h"
#include "persistence/QuillarksArchive.h"
#include "platform/Dialogs.h"
#include "platform/Files.h"
#include "platform/KnownFiles.h"
#include "platform/LateWrites.h"
#include "platform/SystemInfo.h"
#include "platform/Threads.h"
#include "script/scriptorium/ZlkInstaller.h"
#include "world/World.h"
#include "world/WorldHooks.h"

// Of a program that was killed.
static void DeleteUnfinishedFiles(const std::string& directory) {
    platform::DeleteUnfinishedFiles(directory);
    std::vector<std::string> folders;
    ListSubdirectories(directory, folders);
    for (const std::string& folder : folders) platform::DeleteUnfinishedFiles(directory + folder);
}

// True for a directory that exists but cannot be listed. The caller puts errno into its message,
// so the failed listing has to stay the last thing done here.
static bool IsLocked(const std::string& directory) {
    const auto info = platform::GetFileInfo(directory);
    return info && info->isDirectory && !platform::ListDirectory(directory, "*");
}

// There is one button, and the escape key stands for it too: the player can only take note.
static void ReportLostPlay(const std::string& text) {
    FlightRecorder::Log(FlightRecorder::Error, "%s", text);
    platform::Question question;
    question.title = MachineConfig().GetString("Game Name");
    question.text = text;
    question.buttons = {"Continue"};
    question.escapeButton = 0;
    AskInWindow(question);
}

// Saving uses this name as well, and the names of the backup and the unfinished file begin with
// it. With another string, worlds that exist would no longer be found under it.
const char* GetWorldArchiveName() {
    return MachineConfig().GetString("Game Name") == "Brinelings" ? "RozUvaRozOruZeveRezuzIdUdeZovede"
                                                                  : "VozudOvaRidAzevUzUdeDozev";
}

// With a detail it reads "Could not open world archive 'a/b': reason"; without one, the colon goes
// too.
std::string World::FormatFileError(const char* message, const std::string& path, const std::string& detail) {
    return std::string(message) + " '" + path + "'" + (detail.empty() ? "" : ": " + detail);
}

// Ends with a slash, so that callers can append a file name directly.
std::string World::GetDirectory() const {
    return FilePath(name, WorldsDirectory).GetFullPath() + "/";
}

// False means only that a load had already begun; what goes wrong later is thrown. With useBackup
// the two primary files are passed over, even when they are there.
bool World::Load(const std::string& worldName, bool useBackup, bool treatVersion59As60) {
    if (loading) {
        ShowCatalogueError("archive_error", 11, "World::Load");
        return false;
    }
    loading = true;
    // Both still speak of the world before. The flag stays false for a new world and for one from
    // its backup, so that the first save does not put another file in the place of that backup.
    loadedFromPrimaryArchive = false;
    ownFile = {};
    // Scripts name worlds: none may lead out of their directory.
    if (!IsPlainName(worldName)) throw BasicException(FormatFileError("Could not open world archive", worldName));
    // However it is written, the folder is the same. A game that was saved there would come up at each start, and no
    // way would lead to the others.
    name = strcasecmp(worldName.c_str(), "Startup") == 0 ? "Startup" : worldName;
    // The start-up world gets folders of its own when it is first played; the game may come with an empty one.
    const bool hasBeenPlayed =
        ListWorlds() > 0 || DirectoryManager::HasSubdirectory(FilePath("Startup", WorldsDirectory).GetFullPath(), true);
    MainCamera& camera = GetMainCamera();
    camera.SetDrawWithoutPresenting(true);
    camera.Tick();
    // hasBeenPlayed has to be found before this, since a folder made here could count as a world.
    platform::MakeDirectory(GetDirectory());
    // It may lead to what somebody has played: no new world takes its place.
    if (!IsStartup() && !platform::GetFileInfo(GetDirectory()) && errno == ELOOP)
        throw BasicException(FormatFileError("Only the folder of all worlds may be a link, not", GetDirectory()));
    DeleteUnfinishedFiles(GetDirectory());
    // With the texts, packages and bodies of this world.
    GetWorldHooks().refreshTexts();
    ClearBodyPartFileCaches();
    if (!HasListOfMadeImages()) StartListOfMadeImages(hasBeenPlayed);

    const std::string path = GetDirectory() + GetWorldArchiveName();
    const std::string legacyPath = GetDirectory() + LegacyArchiveName;
    const std::string backupPath = path + ".bak";
    // Save writes under this name first and then renames. A file that is still here means that a
    // save did not get to its end.
    const std::string unfinishedPath = path + ".tmp";
    bool isFromBackup = false;
    if (!useBackup && platform::Exists(path)) {
        LoadFromFile(path, treatVersion59As60);
        loadedFromPrimaryArchive = true;
    } else if (!useBackup && platform::Exists(legacyPath)) {
        LoadFromFile(legacyPath, treatVersion59As60);
        loadedFromPrimaryArchive = true;
    } else if (useBackup || platform::Exists(backupPath)) {
        // When the backup was asked for and is missing, this throws; no new world is begun in its
        // place.
        LoadFromFile(backupPath, treatVersion59As60);
        isFromBackup = true;
        FlightRecorder::Log(FlightRecorder::Error, "World '%s' was loaded from its backup", name);
    } else {
        // Whatever is in there, a new world would take its place.
        if (!IsStartup() && IsLocked(GetDirectory()))
            throw BasicException(FormatFileError("Could not open world archive", path, platform::GetErrorText(errno)));
        FillNewWorld();
    }

    // The settings come from what has just been loaded, and they are applied before scripts hear
    // of the world below.
    ApplyWorldSettings();
    ApplySoundSettings();
    camera.SetDrawWithoutPresenting(false);
    theTickRequests.myViewResized = true;
    GetAgentManager().BroadcastEvent(ScriptEvent::WorldLoaded, ZELKVar(AgentHandle()));
    for (ModuleInterface* const module : theModules) module->WorldLoaded();
    camera.Refresh();

    // One message at most: a save that was cut off goes first, even if the backup had to be used
    // as well.
    if (!useBackup && platform::Exists(unfinishedPath))
        ReportLostPlay("The last save of the world \"" + name +
                       "\" was cut off. What was played since the save before it is missing.");
    else if (isFromBackup)
        ReportLostPlay("The file of the world \"" + name +
                       "\" is missing or damaged. The game goes on from its backup, which is older.");
    // Deleted only now, as it was the sign for the message above. Had loading failed, it would
    // still be there for the next try.
    platform::DeleteFile(unfinishedPath);
    return true;
}

// Worlds show photographs of one another, and one of them may have put them away.
static void BringBackPhotographs(const CreatureHistories& histories) {
    // Starts with all photographs that the histories show and strikes out those with a file, so
    // that the directories are read once and not searched for each picture.
    std::unordered_set<std::string> missing = histories.GetShownPhotos();
    if (missing.empty()) return;
    // There may be thousands, and nearly all of them are there.
    std::vector<std::string> files;
    ListFilesInDirectory(DirectoryManager::GetMainDirectory(ImagesDirectory, true), files, "*");
    std::string ofWorld;
    if (DirectoryManager::GetWorldDirectoryVersion(ImagesDirectory, ofWorld, false))
        ListFilesInDirectory(ofWorld, files, "*");
    // The set holds names without extension: "abc.xyz" strikes out "abc". A name without a dot is
    // taken whole.
    for (const std::string& file : files) missing.erase(file.substr(0, file.rfind('.')));
    std::ranges::for_each(missing, World::BringBackPhotograph);
}

// Opens, checks and reads one archive, then puts the files around the world in order.
void World::LoadFromFile(const std::string& path, bool treatVersion59As60) {
    std::ifstream file(platform::ResolvePath(path), std::ios::binary);
    const auto info = platform::GetFileInfo(path);
    // On some systems a stream opens a directory without complaint, so the file information is
    // asked too.
    if (!file || !info || info->isDirectory)
        throw BasicException(FormatFileError("Could not open world archive", path));
    // InstallFile compares this with what lies at the path when the world is saved. A file that it
    // does not know is renamed and kept, not replaced.
    ownFile = platform::FileIdentity(path);
    QuillarksArchive archive(file, treatVersion59As60);
    archiveVersion = archive.GetVersion();
    archive.SetProgressCallback([](int32_t count) { GetWorldHooks().advanceProgress(uint32_t(count)); });
    bool isRead = false;
    // The result comes back through the captured variable, which is tested once the call has
    // returned.
    platform::RunOnLargeStack([&] { isRead = Read(archive, int32_t(info->size)); });
    if (!isRead) throw BasicException(FormatFileError("Could not read world archive", path));
    // All this has to follow the reading: the histories name the photographs, and porchExclusions
    // tells which packages in the porch belong to creatures that are already in this world.
    SendStrayFilesToBasement();
    MovePendingFilesToAttic();
    BringBackPhotographs(GetHistories());
    ImportPorchFiles();
}

// The start-up world gets the switcher's folder alone, or the whole bootstrap directory if there
// is no such folder.
void World::FillNewWorld() {
    if (IsStartup()) {
        // What chooses the world to go on with.
        const std::string directory = DirectoryManager::GetMainDirectory(BootstrapDirectory);
        const std::string switcher = directory + SwitcherFolder + "/";
        ZlkInstaller().InstallFolder(platform::Exists(switcher) ? switcher : directory);
    } else {
        // The switcher belongs to the start-up world, so here it counts as applied before the
        // others are installed.
        appliedBootstrapFolders = {SwitcherFolder};
        InstallNewBootstrapFolders();
    }
    SendStrayFilesToBasement();
    ImportPorchFiles();
    if (Agent* const pointer = GetAgentManager().GetPointer().Get()) pointer->Show();
}
