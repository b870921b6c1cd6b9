/*
 * Runs a script that turns a blob into an agent, then lets the world go on with the result.
 * MakeSeeds saves an agent that refers to itself in several ways, and Run places such bytes,
 * damaged or not, in a variable of a script machine. PrepareWorld must come first in both, because
 * compiling needs the language tables and agents need the world.
 */
#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/Catalogue.h"
#include "fuzz/Fuzzer.h"
#include "fuzz/Payload.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/language/DispatchTables.h"
#include "script/language/LanguageAssembly.h"
#include "script/machine/ZELKMachine.h"
#include "world/World.h"

// Agents that scripts bring back from variables, with anything in them. Whoever comes back must live on, and end.

namespace {

void PrepareWorld() {
    if (theWorld) return;
    Catalogue messages;
    messages.AddDir("games/meadow/catalogue", "en");
    theCatalogue.Swap(messages);
    RegisterLanguageTables(theZELKDescription, {});
    FillDispatchTables(theZELKDescription);
    theWorld = std::make_unique<World>();
}

std::vector<std::string> MakeSeeds() {
    QuillarksArchive::SetCompressionLevel(0);
    PrepareWorld();
    auto* const agent = new Agent;
    const AgentHandle held = agent->GetSelfHandle();
    agent->classifier = Classifier(2, 3, 4);
    agent->unplaced = false;
    agent->timerRate = 2;
    agent->movementStatus = Agent::Carried;
    agent->ports.SetInput(1, std::make_unique<InputPort>(held, "in", "", Vector2{1, 2}, 1000));
    agent->ports.SetOutput(0, std::make_unique<OutputPort>(held, "out", "", Vector2{3, 4}));
    // Both ports belong to the same agent, so the wire leads back to where it starts. The variable
    // and the dependents below also name the agent itself.
    agent->ports.GetInput(1)->ConnectTo(*agent->ports.GetOutput(0));
    agent->variables[3].SetAgent(held);
    agent->floatDependents = {held};
    std::vector<std::string> seeds;
    for (const int32_t version : {QuillarksArchive::CompatibleVersion, QuillarksArchive::CurrentVersion})
        seeds.push_back(SavePayload(
            [&held](QuillarksArchive& archive) {
                archive.SetCloneMode(QuillarksArchive::CloneAlone);
                archive.Write(held);
            },
            version));
    agent->MakeGarbage();
    return seeds;
}

void Run(const std::string& input) {
    PrepareWorld();
    int32_t version = 0;
    std::memcpy(&version, input.data(), std::min(input.size(), sizeof version));
    if (version < 1 || version > QuillarksArchive::CurrentVersion) return;

    // Compiled on the first input that gets this far and kept for the later ones.
    static const std::unique_ptr<MacroScript> script = ZELKCompiler().Compile("targ frbl va00");
    {
        ZELKMachine machine;
        machine.StartScript(*script, {}, ZELKVar(AgentHandle()), ZELKVar(), ZELKVar());
        // This is the variable that the script reads as va00, so it has to be filled before the
        // machine runs.
        machine.localVariables[0].SetBlob(WrapPayload(input));
        try {
            machine.UpdateVM(ZELKMachine::NoLimit);
        } catch (const ZELKMachineRunError&) {
        }
    }
    // The script leaves no handle here, so the loop goes over all agents in the world.
    for (int tick = 0; tick < 5; ++tick)
        GetAgentManager().ForEachAgent([](Agent& agent) {
            if (!agent.halted) agent.Update();
        });
    GetAgentManager().ForEachAgent([](Agent& agent) {
        agent.StopAllScripts();
        GetAgentManager().KillAgent(agent.GetSelfHandle());
    });
    // Completes the removals, so that the next input does not meet agents of this one.
    GetAgentManager().FlushRemovals();
}

const FuzzTarget target("blobs", MakeSeeds, Run);

}  // namespace
