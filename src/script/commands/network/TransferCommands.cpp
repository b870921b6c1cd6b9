#include "common/FileNames.h"
#include "common/pray/PrayManager.h"
#include "creature/Creature.h"
#include "creature/CreatureExport.h"
#include "network/NetworkImplementation.h"
#include "platform/Files.h"
#include "platform/LateWrites.h"
#include "script/commands/files/PrayMakeCommands.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

// Creatures and packages for another user. They are written beside their place in the outbox, which takes them away as
// soon as they lie there.
namespace {

constexpr int32_t noSuchUser = 2;

std::string GetOutboxPath(const std::string& user) {
    const std::string path = GetNetworkModule().manager.MakeOutboxFileName(user);
    if (path.empty()) ThrowNetworkError(noSuchUser, user);
    return path;
}

int32_t IntegerRV_EXPO(ZELKMachine& machine) {
    CreatureExport creatureExport;
    creatureExport.type = machine.FetchString();
    creatureExport.path = GetOutboxPath(machine.FetchString());
    creatureExport.isItsOwn = machine.targ == machine.ownr;
    creatureExport.isWarp = true;
    const auto creature = GetTargetCreature(machine);
    const std::string moniker = creature->GetMoniker();
    const CreatureExport::Result result = creatureExport.Run(creature.GetHandle());
    // Not before: should the game be killed now, the creature comes back from the porch, or is on its way.
    if (result == CreatureExport::Done) GetWorld().ForgetGuest(moniker);
    GetNetworkModule().manager.SendOutbox();
    return result;
}

int32_t IntegerRV_MAKE(ZELKMachine& machine) {
    const bool isWorldJournal = machine.FetchInteger() == 0;
    std::string sourceName = machine.FetchString();
    SanitiseFileName(sourceName);
    const std::string user = machine.FetchString();
    ZELKVar& reportVariable = machine.FetchVariable();

    const JournalFolder journal = GetJournalFolder(isWorldJournal);

    const std::string path = GetOutboxPath(user);
    const std::string unfinished = platform::MakeUnfinishedPath(path);
    std::string report;
    bool isMade = RunEmbeddedPrayBuilder(journal, sourceName, unfinished, report);
    if (const std::string obstacle = isMade ? NetManager::FindObstacle(unfinished, path) : ""; !obstacle.empty()) {
        report += "The package cannot be sent: " + obstacle + "\n";
        isMade = false;
    }
    reportVariable.SetString(report);
    if (!isMade || !platform::RenameNew(unfinished, path)) {
        platform::DeleteFile(unfinished);
        return 1;
    }
    GetNetworkModule().manager.SendOutbox();
    return 0;
}

// Who has sent the package that holds the resource: as the server has said, not the package.
void StringRV_FROM(ZELKMachine& machine, std::string& value) {
    const std::string resource = machine.FetchString();
    const PrayManager& packages = GetPrayManager();
    value.clear();
    if (packages.CheckChunk(resource) == PrayManager::Missing) return;
    const std::string& path = packages.GetChunkParentFile(resource);
    if (FileExtension(path) == NetManager::WarpExtension) value = UserIdTextFromFileName(path);
}

const RegisterHandlers registration = {
    {"NET: EXPO", IntegerRV_EXPO},
    {"NET: MAKE", IntegerRV_MAKE},
    {"NET: FROM", StringRV_FROM},
};

}  // namespace
