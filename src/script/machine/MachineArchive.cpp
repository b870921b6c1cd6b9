/*
 * Stores a script machine in an archive and restores it from there. Write and Read go through the
 * same fields in the same order, and Read leaves out or converts what older versions stored
 * differently. The place in the script and the run state are first kept aside while reading. The
 * machine is set to finish its script at once, and it gets its real place back after the script,
 * the variables and the waiting command have been checked.
 */
#include <algorithm>
#include <iterator>

#include "agents/Agent.h"
#include "display/cameras/Camera.h"
#include "persistence/Since.h"
#include "persistence/StoredFields.h"
#include "script/machine/ZELKMachine.h"

// The order of the fields is that of stored worlds. A machine that waits is found again by the name of its command,
// whatever number that has when it is read.

const Camera* ZELKMachine::GetCameraToWrite(const QuillarksArchive& archive) const {
    // The cached camera comes first, and its owner is looked up from it; without one, the camera
    // is found through cameraAgent and cameraPart.
    const AgentHandle owner = cameraCache ? FindCameraOwner(cameraCache).agent : cameraAgent;
    // An agent that is copied alone leaves the cameras of others behind.
    if (!owner.IsValid() || (archive.GetCloneMode() != QuillarksArchive::CloneOff && !(owner == ownr))) return nullptr;
    return cameraCache ? cameraCache : owner.AsAgent().GetPartCamera(cameraPart);
}

bool ZELKMachine::Write(QuillarksArchive& archive) const {
    archive.Write(ip);
    archive.Write(instructionStart);
    archive.Write(runState);
    archive.Write(locked);
    archive.Write(targ);
    archive.Write(ownr);
    archive.Write(from);
    archive.Write(it);
    archive.WriteObject(GetCameraToWrite(archive));
    archive.Write(partNumber);
    archive.Write(p1);
    archive.Write(p2);
    archive.WriteObject(script);
    archive.Write(integerStack);
    archive.Write(agentStack);
    archive.Write(stringStack);
    archive.WriteCount(localVariables.size());
    for (const ZELKVar& variable : localVariables) archive.Write(variable);
    const std::vector<std::string>& names = dispatch.commandNames;
    // The opcode matters only while the machine is blocking, otherwise 0 stands in for it. An
    // opcode beyond the table is stored as an empty name.
    const size_t command = IsBlocking() ? currentOpcode : 0;
    archive.Write(command < names.size() ? names[command] : std::string());
    return true;
}

bool ZELKMachine::NeedsExtendedFormat() const {
    return NeedsNewerArchive(from) || NeedsNewerArchive(p1) || NeedsNewerArchive(p2) ||
           NeedsNewerArchive(localVariables);
}

bool ZELKMachine::Read(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    if (version < Since::Oldest) return false;
    StopScript();
    const auto place = archive.Get<int32_t>();
    archive.Read(instructionStart);
    const auto storedState = archive.Get<RunState>();
    archive.Read(locked);
    archive.Read(targ);
    archive.Read(ownr);
    // Older archives hold the sender as a plain agent, newer ones as a value of any kind, such as
    // a user id in a string.
    if (version < Since::AnySender) {
        AgentHandle sender;
        archive.Read(sender);
        from.SetAgent(sender);
    } else {
        archive.Read(from);
    }
    archive.Read(it);
    archive.ReadObject(cameraCache);
    archive.Read(partNumber);
    archive.Read(p1);
    archive.Read(p2);
    MacroScript* storedScript;
    const bool hasOwner = archive.ReadOrAdoptObject(storedScript);
    if (storedScript) {
        script = storedScript;
        script->AddUse();
        // It came with its agent, not with the world's scripts.
        if (!hasOwner) script->BelongToMachines();
        // It ends here, unless everything else turns out to be sound.
        ip = script->GetStatements().GetLast();
        runState = RunState::Running;
    }
    archive.Read(integerStack);
    archive.Read(agentStack);
    if (version >= Since::StringStacks) archive.Read(stringStack);
    const uint32_t count = archive.ReadCount();
    // More than 100 would be written past the end of the array; fewer are accepted.
    if (count > localVariables.size()) throw QuillarksArchive::Exception("KXA0024: too many variables of a script");
    // The index operator also raises the count of used variables, so that a later Reset clears
    // those read here.
    for (uint32_t i = 0; i < count; ++i) archive.Read(localVariables[i]);
    const auto& names = dispatch.commandNames;
    const auto command = std::find(names.rbegin(), names.rend(), archive.Get<std::string>());
    const bool isCommandKnown = command != names.rend();
    // The search runs backwards, so the last of several equal names is taken. With 5 names and a
    // match at index 3, the distance to rend is 4, and 4 - 1 gives 3.
    if (isCommandKnown) currentOpcode = uint16_t(std::distance(command, names.rend()) - 1);

    if (!script) {
        // For what a script has left behind.
        runState = RunState::Running;
        StopScript();
        return true;
    }
    const bool isWaiting = storedState == RunState::Blocking;
    // In these cases ip stays on the last statement, so the script ends. A waiting machine can't
    // go on without its command.
    if (storedState == RunState::Stopped || place < 0 || (isWaiting && !isCommandKnown)) return true;
    const StatementMap& statements = script->GetStatements();
    // If no statement starts at the stored place, the script goes on with the next one that does.
    ip = statements.Contains(place) ? place : statements.FindNext(place);
    if (!statements.Contains(instructionStart)) instructionStart = ip;
    if (isWaiting) runState = RunState::Blocking;
    return true;
}
