/*
 * Starts and ends the script of a machine and looks after its streams and camera. StartScript ends
 * the old script through StopScript before it fills the fields that the new one sees, and the
 * destructor goes the same way. StopScript gives back the use of the script and clears the state
 * of the run, apart from what keepsEnvironment holds back.
 */
#include "script/machine/ZELKMachine.h"

#include <istream>
#include <ostream>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "creature/body/SkeletalCreature.h"
#include "persistence/PersistentObjectFactory.h"

namespace {

const RegisterPersistent<ZELKMachine> registration("ZELKMachine");

// Until a creature has grown it is in no list, and only the script that makes it knows it. It ends with that script.
void EndUnfinishedCreature(const AgentHandle& creature) {
    AgentManager& agents = GetAgentManager();
    // An agent that the manager finds under its id is listed and stays, grown or not.
    if (agents.FindByUniqueId(creature.AsAgent().uniqueId) == creature) return;
    if (!creature.AsSkeletalCreature().IsGrown()) agents.KillAgent(creature);
}

}  // namespace

ZELKMachine::ZELKMachine() = default;

ZELKMachine::~ZELKMachine() {
    StopScript();
}

void ZELKMachine::StartScript(MacroScript& newScript, const AgentHandle& owner, const ZELKVar& sender,
                              const ZELKVar& first, const ZELKVar& second) {
    // All of these may belong to the script that ends now.
    newScript.AddUse();
    AgentHandle newOwner = owner;
    ZELKVar newFrom = sender, newP1 = first, newP2 = second;
    StopScript();

    script = &newScript;
    runState = RunState::Running;
    ownr = newOwner;
    targ = std::move(newOwner);
    from = std::move(newFrom);
    p1 = std::move(newP1);
    p2 = std::move(newP2);
    if (const Agent* const agent = ownr.Get()) it = agent->GetAttention();
}

void ZELKMachine::StopScript() {
    if (IsStopped()) return;
    runState = RunState::Stopped;
    ip = 0;
    ipOfSuccessor = 0;
    // From here on HasScriptEnded is true, so a command still in progress throws ScriptEnded at
    // its next check.
    code = NoCode.data();
    if (MacroScript* const ended = std::exchange(script, nullptr)) ended->RemoveUse();

    integerStack.clear();
    agentStack.clear();
    stringStack.clear();
    listIterationStack.clear();
    instantMode = false;
    quantaLeft = 0;
    locked = false;
    ownr.Clear();
    from.SetAgent({});
    it.Clear();
    ChooseCamera({}, 0);
    p1.Reset();
    p2.Reset();
    // This also spares an unfinished creature in TARG, which is handed on with the rest.
    if (keepsEnvironment) return;
    const AgentHandle target = std::move(targ);
    partNumber = 0;
    localVariables.Reset();
    if (target.IsSkeletalCreature()) EndUnfinishedCreature(target);
}

void ZELKMachine::SetOutputStream(std::unique_ptr<std::ostream> stream) {
    // Taken before the call: the order in which arguments are evaluated is open, and a pointer
    // that has been moved from gives null.
    std::ostream* const output = stream.get();
    SetOutput(output, std::move(stream));
}

void ZELKMachine::SetOutput(std::ostream* stream, std::unique_ptr<std::ostream> owned) {
    outputStream = stream;
    ownedOutputStream = std::move(owned);
}

void ZELKMachine::SetInputStream(std::unique_ptr<std::istream> stream) {
    inputStream = std::move(stream);
}

Camera* ZELKMachine::GetCamera() {
    // The search runs once, because ChooseCamera clears cameraCache. When no agent has the camera,
    // the choice falls back to the main one, and the result is null.
    if (cameraCache) {
        const CameraOwner owner = FindCameraOwner(cameraCache);
        ChooseCamera(owner.agent, owner.part);
    }
    const Agent* const agent = cameraAgent.Get();
    return agent ? agent->GetPartCamera(cameraPart) : nullptr;
}

ZELKMachine::CameraOwner ZELKMachine::FindCameraOwner(const Camera* camera) {
    CameraOwner owner;
    GetAgentManager().ForEachAgent([&](const Agent& agent) {
        if (owner.agent.IsValid()) return;
        const int32_t part = agent.FindPartWithCamera(camera);
        if (part >= 0) owner = {agent.GetSelfHandle(), part};
    });
    return owner;
}
