/*
 * Turns a world into the content of its file and back. Write and ReadSections go through the same
 * sections in the same order, so a change to one needs its match in the other, with a version test
 * for files that exist already. Read first empties the world, then lets ReadWhole take in
 * everything or discard the agents again, and sets the view last. Failure shows either as false or
 * as an exception, and callers have to reckon with both.
 */
#include <algorithm>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/Dialect.h"
#include "common/ErrorReport.h"
#include "creature/histories/CreatureHistories.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/images/TintManager.h"
#include "network/ModuleInterface.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "script/machine/ZELKMachine.h"
#include "script/scriptorium/Scriptorium.h"
#include "world/map/Map.h"
#include "world/World.h"
#include "world/WorldHooks.h"

// The content of a world file, in its order. Sections have come and gone with the versions; only the present ones are
// written.

void Message::Write(QuillarksArchive& archive) const {
    archive.Write(from);
    archive.Write(to);
    archive.Write(messageNumber);
    archive.Write(param1);
    archive.Write(param2);
    archive.Write(dueTick);
}

void Message::Read(QuillarksArchive& archive) {
    // Older files hold a bare agent handle here, which is put into the variable.
    if (archive.GetVersion() >= Since::AnySender)
        archive.Read(from);
    else
        from.SetAgent(archive.Get<AgentHandle>());
    archive.Read(to);
    archive.Read(messageNumber);
    archive.Read(param1);
    archive.Read(param2);
    archive.Read(dueTick);
}

// Leaves out plane and agentNumber: they are those of the owner, and ReadSections sets
// shaderEffectsChanged so that the camera takes the effects up anew.
void ShaderEffect::Write(QuillarksArchive& archive) const {
    archive.Write(owner);
    archive.Write(shaderName);
    archive.Write(parameters);
}

void ShaderEffect::Read(QuillarksArchive& archive) {
    archive.Read(owner);
    archive.Read(shaderName);
    archive.Read(parameters);
}

void World::Write(QuillarksArchive& archive) const {
    const auto check = [](bool isWritten) {
        if (!isWritten) throw BasicException("World serialisation failed");
    };
    GetWorldHooks().startWritingProgress();
    archive.Write(password);
    // Keeps the place of a number that ReadSections reads and drops. Without it all that follows
    // would shift.
    archive.Write(int32_t(0));
    archive.Write(tintManagers);
    check(scriptorium->Write(archive));
    check(map->Write(archive));
    archive.Write(numberOfSeasons);
    archive.Write(lengthOfSeasonInDays);
    archive.Write(lengthOfDayInMinutes);
    archive.Write(daysInYear);
    archive.Write(worldTick);
    archive.Write(paused);
    archive.Write(selectedCreature);
    archive.Write(gameVariables);
    archive.Write(appliedBootstrapFolders);
    archive.WriteCount(timedMessages.size());
    // The keys are not written: ReadMessages works them out again from dueTick and worldTick.
    for (const auto& [dueTick, message] : timedMessages) archive.Write(message);
    archive.Write(immediateMessages);
    archive.Write(displayFormatCode);
    archive.Write(filesMarkedForAttic);
    archive.Write(filesPendingAttic);
    archive.Write(filesCreated);
    archive.Write(porchExclusions);
    archive.Write(uniqueId);
    archive.Write(*histories);
    GetAgentManager().Write(archive);
    // ReadSections makes the same test, so an archive of an older version must not contain this
    // section.
    if (archive.GetVersion() >= Since::ShaderEffects) archive.Write(shaderEffects);
    check(GetMainCamera().Write(archive));
    for (const ModuleInterface* const module : theModules) {
        if (!module->HasState()) continue;
        archive.Write(module->GetName());
        check(module->Write(archive));
    }
    // The empty name ends the list of modules for ReadModules, so no module with state may have an
    // empty name itself.
    archive.WriteString("");
    GetWorldHooks().endProgress();
}

bool World::Read(QuillarksArchive& archive, int32_t fileSize) {
    // Its destructor clears the flag and ends the progress on every way out, exceptions included.
    const struct InProgress {
        explicit InProgress(bool& flag) : flag(flag) { flag = true; }
        ~InProgress() {
            flag = false;
            GetWorldHooks().endProgress();
        }
        bool& flag;
    } inProgress(reading);

    metabolicFairness = nullptr;
    // Agents go before the queues are emptied, so messages that come up while they go are dropped
    // too.
    GetAgentManager().KillAllAgents();
    immediateMessages.clear();
    timedMessages.clear();
    departed.clear();
    map->Reset();
    // By now the old agents and messages are gone, so a false from here on does not leave the
    // former world intact.
    if (archive.GetVersion() < Since::Oldest) return false;

    GetWorldHooks().startReadingProgress();
    if (!IsStartup()) GetDisplayEngine().StartProgress(fileSize);
    GetWorldHooks().advanceProgress(archive.GetBytesRead());
    if (!ReadWhole(archive)) return false;
    // The guard above does this once more on return, so the hook has to bear a second call.
    GetWorldHooks().endProgress();

    // Only now, when all is known to be there, may scripts run.
    GetAgentManager().FinishReading(archive);
    if (!IsStartup()) InstallNewBootstrapFolders();
    // By its middle: that of a view that was zoomed may lie where the corner cannot.
    const Rect& view = GetMainCamera().GetViewRect();
    // A view from 100 to 900 gives 100 + 800 / 2 = 500. The view is a reference to the camera's
    // own rectangle, and both middles are worked out before SetMetaRoom can move it.
    SetMetaRoom(map->GetCurrentMetaRoomId(), 0, view.left + (view.right - view.left) / 2,
                view.top + (view.bottom - view.top) / 2, true);
    return true;
}

// All or nothing: agents of a damaged file go again.
bool World::ReadWhole(QuillarksArchive& archive) {
    try {
        if (ReadSections(archive)) {
            // Stands inside the try, so that the agents are discarded when this check throws as
            // well.
            archive.CheckRest();
            return true;
        }
    } catch (...) {
        DiscardAgents(archive);
        throw;
    }
    DiscardAgents(archive);
    return false;
}

void World::DiscardAgents(const QuillarksArchive& archive) {
    const std::vector<AgentHandle> agents = AgentManager::GetAgentsRead(archive);
    // They would run scripts when they part from one another.
    for (const AgentHandle& handle : agents) {
        Agent& agent = handle.AsAgent();
        // An agent that was read only in part can have null entries among its machines, which must
        // be out before its scripts are stopped.
        for (auto* const machines : {&agent.machineStack, &agent.machinePool}) std::erase(*machines, nullptr);
        agent.StopAllScripts();
    }
    // Every script is stopped and the scriptorium emptied before the first agent is killed, so
    // that those still left find nothing to run.
    scriptorium->Clear();
    for (const AgentHandle& agent : agents) GetAgentManager().KillAgent(agent);
}

bool World::ReadSections(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    // Tints have three possible places: near the front since EarlyTints, and in older files either
    // after paused, for Mossbrook, or after the camera. Just one of the three reads takes place.
    const bool hasLateTints = version < Since::EarlyTints && theDialect != Dialect::Mossbrook;
    archive.Read(password);
    archive.Get<int32_t>();
    if (version >= Since::EarlyTints) archive.Read(tintManagers);
    if (!scriptorium->Read(archive) || !map->Read(archive)) return false;
    archive.Read(numberOfSeasons);
    archive.Read(lengthOfSeasonInDays);
    archive.Read(lengthOfDayInMinutes);
    archive.Read(daysInYear);
    archive.Read(worldTick);
    archive.Read(paused);
    if (version < Since::EarlyTints && !hasLateTints) archive.Read(tintManagers);
    archive.Read(selectedCreature);
    // Two objects here and sixteen short numbers further down are read only to move the archive
    // past them.
    if (version < Since::NoPlayer)
        for (int i = 0; i < 2; ++i) archive.SkipObject<PersistentObject>();
    archive.Read(gameVariables);
    archive.Read(appliedBootstrapFolders);
    if (version < Since::NoPlayer) archive.Get<std::array<int16_t, 16>>();
    ReadMessages(archive);
    archive.Read(displayFormatCode);
    archive.Read(filesMarkedForAttic);
    archive.Read(filesPendingAttic);
    archive.Read(filesCreated);
    archive.Read(porchExclusions);
    archive.Read(uniqueId);
    archive.Read(*histories);
    FindOwnPhotographs();
    if (!GetAgentManager().Read(archive)) return false;
    if (version >= Since::ShaderEffects) archive.Read(shaderEffects);
    shaderEffectsChanged = true;
    if (!GetMainCamera().Read(archive)) return false;
    if (hasLateTints) archive.Read(tintManagers);
    if (version >= Since::Modules) ReadModules(archive);
    return true;
}

// The key of a timed message is worldTick plus the signed 32-bit distance to dueTick. At tick
// 4294967290 a dueTick of 4 lies 10 ahead and gets the key 4294967300, which sorts it after
// messages due before the clock restarts. So worldTick must have been read before this is called.
void World::ReadMessages(QuillarksArchive& archive) {
    for (uint32_t left = archive.ReadCount(); left > 0; --left) {
        const auto message = archive.Get<Message>();
        MarkAgents(message);
        // A low number may stand for a tick after the clock has begun anew.
        timedMessages.emplace(int64_t(worldTick) + int32_t(message.dueTick - worldTick), message);
    }
    archive.Read(immediateMessages);
    for (const Message& message : immediateMessages) MarkAgents(message);
}

void World::ReadModules(QuillarksArchive& archive) {
    // Names and states take turns, and each name decides which module reads what follows it.
    for (auto name = archive.Get<std::string>(); !name.empty(); archive.Read(name)) {
        const auto module =
            std::ranges::find_if(theModules, [&](const ModuleInterface* known) { return known->GetName() == name; });
        // The file gives no length for a module's state, so that of an unknown module cannot be
        // skipped. The exception ends the loading, and ReadWhole discards the agents.
        if (module == theModules.end()) ThrowErrorMessage("module_error", 1, "World::Read", name);
        (*module)->Read(archive);
    }
}
