#include "script/commands/files/PrayMakeCommands.h"

#include "common/FileNames.h"
#include "common/pray/PrayBuilder.h"
#include "common/pray/PrayManager.h"
#include "persistence/DirectoryManager.h"
#include "platform/Files.h"
#include "script/commands/Handlers.h"

std::string GetJournalFolder(bool ofWorld) {
    std::string journal;
    if (ofWorld)
        DirectoryManager::GetWorldDirectoryVersion(JournalDirectory, journal, false);
    else
        journal = DirectoryManager::GetMainDirectory(JournalDirectory);
    if (journal.empty()) ThrowRunError(RunError::Message, "Journal Folder not found");
    return journal;
}

bool RunEmbeddedPrayBuilder(const std::string& directory, const std::string& sourcePath, const std::string& outputPath,
                            std::string& report) {
    const auto info = platform::GetFileInfo(directory);
    if (!info || !info->isDirectory) {
        report = "Embedded PRAYBuilder could not change directory to " + directory;
        return false;
    }
    PRAYBuilder builder(sourcePath, outputPath, directory);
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

    const std::string journal = GetJournalFolder(isWorldJournal);
    const std::string packages = isAgentPackage ? DirectoryManager::GetMainDirectory(ResourceFilesDirectory, true)
                                                : DirectoryManager::GetMainDirectory(ExportedQuillarksDirectory);
    if (packages.empty()) ThrowRunError(RunError::Message, "Specified Pray Folder not found");

    std::string report;
    const bool succeeded = RunEmbeddedPrayBuilder(journal, journal + sourceName, packages + packageName, report);
    reportVariable.SetString(report);
    return succeeded ? 0 : 1;
}

// The package goes with everything that it holds.
int32_t IntegerRV_KILL(ZELKMachine& machine) {
    PrayManager& packages = GetPrayManager();
    const std::string resource = machine.FetchString();
    packages.UpdatePackageOf(resource);
    if (packages.CheckChunk(resource) == PrayManager::Missing) return 0;
    const bool isDeleted = platform::DeleteFile(packages.GetChunkParentFile(resource));
    packages.Refresh();
    return isDeleted ? 1 : 0;
}

const RegisterHandlers registration = {{"PRAY MAKE", IntegerRV_MAKE}, {"PRAY KILL", IntegerRV_KILL}};

}  // namespace
