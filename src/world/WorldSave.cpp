#include <cerrno>
#include <fstream>
#include <new>

#include "common/ConfigFile.h"
#include "common/ErrorReport.h"
#include "common/FlightRecorder.h"
#include "persistence/QuillarksArchive.h"
#include "platform/Files.h"
#include "platform/LateWrites.h"
#include "platform/Threads.h"
#include "world/map/Map.h"
#include "world/World.h"
#include "world/WorldHooks.h"

// A world is written beside its file and replaces it when all is on the disk: the world itself, and the genomes,
// photographs and other files that were made since the last save, for which nobody has waited until now. Whatever
// happens meanwhile, the old file or the new one is there, whole, and with all that it counts on.

static constexpr char source[] = "World::Save";

bool WantsCompatibleSaves() {
    int32_t isWanted = 0;
    UserConfig().GetInteger("CompatibleSaves", isWanted);
    return isWanted != 0;
}

namespace {

// At work while the world is written.
class OtherFiles {
  public:
    OtherFiles() : isStarted(thread.Start([this] { Flush(); })) {}
    ~OtherFiles() { thread.Join(); }
    OtherFiles(const OtherFiles&) = delete;
    OtherFiles& operator=(const OtherFiles&) = delete;

    void Finish() {
        if (isStarted)
            thread.Join();
        else
            Flush();
        if (error != 0)
            throw BasicException("Could not write the files that belong to the world: system error " +
                                 std::to_string(error));
    }

  private:
    void Flush() {
        try {
            error = platform::FlushWrites() ? 0 : errno;
        } catch (const std::bad_alloc&) {
            error = ENOMEM;
        }
    }

    int error = 0;
    platform::Thread thread;
    bool isStarted;
};

}  // namespace

bool World::Save() {
    if (name.empty()) {
        ShowCatalogueError("archive_error", 7, source);
        return false;
    }
    if (WantsCompatibleSaves() && map->GetWrappingMetaRoomCount() > 0) {
        ShowErrorMessage(
            "Compatible saves cannot represent horizontally wrapping metarooms. Disable CompatibleSaves or disable "
            "wrapping before saving.",
            source);
        return false;
    }

    const std::string path = GetDirectory() + GetWorldArchiveName();
    const std::string temporaryPath = path + ".tmp";
    // Those that have gone from the porch stand in the last file: until it is replaced, no other package may have such
    // a name.
    const std::vector<std::string> porchExclusionsBefore = porchExclusions;
    bool isSaved = false;
    try {
        // The player may have moved or deleted them.
        platform::MakeDirectory(DirectoryManager::GetMainDirectory(WorldsDirectory, true));
        platform::MakeDirectory(GetDirectory());
        KeepBelongings();
        OtherFiles otherFiles;
        RemoveForgottenMessages();
        LeaveOutShownPhotographs(filesMarkedForAttic);
        std::erase_if(porchExclusions, [porch = GetFolder("Porch")](const std::string& file) {
            return !platform::GetFileInfo(porch + file);
        });
        WriteFile(temporaryPath);
        otherFiles.Finish();
        InstallFile(temporaryPath, path);
        isSaved = true;
        for (Guest& guest : porchGuests) guest.isSaved = true;
        // What has changed there by now is known: the next save need not list it.
        belongingsWatch.HasChanged({GetFolder(BelongingsFolder)});
    } catch (const std::exception& error) {
        platform::DeleteFile(temporaryPath);
        ShowExceptionError(error, source);
    } catch (...) {
        platform::DeleteFile(temporaryPath);
        ShowCatalogueError("archive_error", 3, source);
    }
    if (!isSaved) porchExclusions = porchExclusionsBefore;
    GetWorldHooks().endProgress();
    return isSaved;
}

void World::WriteFile(const std::string& path) const {
    // The password stands in it.
    std::ofstream file;
    if (platform::CreatePrivateFile(path)) file.open(platform::ResolvePath(path), std::ios::binary);
    if (!file.is_open()) throw BasicException(FormatFileError("Could not create temporary world archive", path));
    // The archive, too: it measures the stack on which it is made.
    platform::RunOnLargeStack([&] {
        QuillarksArchive archive(
            file, WantsCompatibleSaves() ? QuillarksArchive::CompatibleVersion : QuillarksArchive::CurrentVersion);
        Write(archive);
        archive.Close();
    });
    file.close();
    if (!file) throw BasicException(FormatFileError("Could not close temporary world archive", path));
}

// One that this world neither came from nor was saved in may be the only copy of what somebody has played: it was put
// back while the game runs, lies on a disk that was not there at the start, or could not be read then.
// Gives its new name, or nothing.
static std::string KeepStrangeFile(const std::string& path) {
    const std::string name = path + ".kept";
    std::string newPath = name;
    for (int number = 1; !platform::RenameNew(path, newPath); ++number) {
        if (errno != EEXIST) return {};
        newPath = name + "." + std::to_string(number);
    }
    FlightRecorder::Log(FlightRecorder::Error, "A file that the world was not saved in is now %s", newPath);
    return newPath;
}

// The first save after a world was loaded keeps the file that it came from.
void World::InstallFile(const std::string& temporaryPath, const std::string& path) {
    const auto replace = [](const char* failure, const std::string& from, const std::string& to) {
        if (platform::ReplaceFile(from, to)) return;
        throw BasicException(FormatFileError(failure, to, "system error " + std::to_string(errno)));
    };
    const auto old = platform::GetFileInfo(path);
    const std::string legacyPath = GetDirectory() + LegacyArchiveName;
    const std::string& oldPath = old ? path : legacyPath;
    std::string keptPath;
    if (old && !old->isDirectory && !ownFile.IsAt(path)) {
        keptPath = KeepStrangeFile(path);
        if (keptPath.empty())
            throw BasicException(FormatFileError("Could not keep", path, "system error " + std::to_string(errno)));
    } else if (loadedFromPrimaryArchive && platform::GetFileInfo(oldPath)) {
        // When it has gone, the world that lives is all that is left.
        keptPath = path + ".bak";
        replace("Could not update world backup", oldPath, keptPath);
    }
    try {
        replace("Could not install new world archive", temporaryPath, path);
    } catch (const BasicException&) {
        if (!keptPath.empty() && !platform::ReplaceFile(keptPath, path))
            FlightRecorder::Log(FlightRecorder::Error, "World save rollback failed for '%s': system error %d", path,
                                errno);
        throw;
    }
    loadedFromPrimaryArchive = false;
    ownFile = platform::FileIdentity(path);
}
