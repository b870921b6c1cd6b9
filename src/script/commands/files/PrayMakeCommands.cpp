/*
 * Builds packages from sources in a journal folder and deletes packages from the disk. PRAY MAKE
 * fetches its operands, settles the source and target folders, runs the builder and hands its
 * output to the script. A folder that cannot be named is a run error, while a failed build only
 * gives a number and a report.
 */
#include "script/commands/files/PrayMakeCommands.h"

#include "common/FileNames.h"
#include "common/pray/PrayBuilder.h"
#include "common/pray/PrayManager.h"
#include "persistence/DirectoryManager.h"
#include "persistence/MissingFolders.h"
#include "platform/Files.h"
#include "script/commands/Handlers.h"

JournalFolder GetJournalFolder(bool ofWorld) {
    JournalFolder journal = {"", GetOldJournalDirectory(ofWorld)};
    if (ofWorld)
        DirectoryManager::GetWorldDirectoryVersion(JournalDirectory, journal.path, false);
    else
        journal.path = DirectoryManager::GetMainDirectory(JournalDirectory, true);
    // Callers can thus rely on a path that is not empty, though the folder itself need not exist.
    if (journal.path.empty()) ThrowRunError(RunError::Message, "Journal Folder not found");
    return journal;
}

bool RunEmbeddedPrayBuilder(const JournalFolder& journal, const std::string& sourceName, const std::string& outputPath,
                            std::string& report) {
    const auto& [path, ofOldJournals] = journal;
    const auto info = platform::GetFileInfo(path);
    // With older journals to fall back on, a missing first folder is no error yet.
    if (ofOldJournals.empty() && (!info || !info->isDirectory)) {
        report = "Embedded PRAYBuilder could not change directory to " + path;
        return false;
    }
    // The older folder serves only when the first one lacks the source. Names are appended as they
    // are, so both folders must end with a separator.
    const bool isOld = !ofOldJournals.empty() && !platform::GetFileInfo(path + sourceName);
    PRAYBuilder builder((isOld ? ofOldJournals : path) + sourceName, outputPath, path, ofOldJournals);
    report = std::move(builder.output);
    return builder.succeeded;
}

namespace {

// Scripts read 0 as success here.
int32_t IntegerRV_MAKE(ZELKMachine& machine) {
    const bool isWorldJournal = machine.FetchInteger() == 0;
    const std::string sourceName = FetchFileName(machine);
    const bool isAgentPackage = machine.FetchInteger() == 0;
    const std::string packageName = FetchFileName(machine);
    ZELKVar& reportVariable = machine.FetchVariable();

    const JournalFolder journal = GetJournalFolder(isWorldJournal);
    const std::string packages =
        DirectoryManager::GetMainDirectory(isAgentPackage ? ResourceFilesDirectory : ExportedQuillarksDirectory, true);
    if (packages.empty()) ThrowRunError(RunError::Message, "Specified Pray Folder not found");

    std::string report;
    const bool succeeded = RunEmbeddedPrayBuilder(journal, sourceName, packages + packageName, report);
    // Written after a failure too, so that the script can show the reason.
    reportVariable.SetString(report);
    return succeeded ? 0 : 1;
}

// The package goes with everything that it holds.
int32_t IntegerRV_KILL(ZELKMachine& machine) {
    PrayManager& packages = GetPrayManager();
    const std::string resource = machine.FetchString();
    packages.UpdatePackageOf(resource);
    if (packages.CheckChunk(resource) == PrayManager::Missing) return 0;
    // Here 1 means deleted and 0 means missing or not deleted, the reverse of PRAY MAKE.
    const bool isDeleted = platform::DeleteFile(packages.GetChunkParentFile(resource));
    packages.Refresh();
    return isDeleted ? 1 : 0;
}

const RegisterHandlers registration = {{"PRAY MAKE", IntegerRV_MAKE}, {"PRAY KILL", IntegerRV_KILL}};

}  // namespace
