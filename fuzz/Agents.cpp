/*
 * Feeds damaged agents to the archive reader and then uses whatever comes out. MakeSeeds builds
 * two agents that refer to each other, and Save turns them into plain bytes behind a version
 * number. Run goes the other way: it packs the bytes into an archive, reads it, updates the
 * agents, saves the first one again and kills them all. Both work in one global world that
 * PrepareWorld sets up once, so each must remove its agents before it returns.
 */
#include <cstring>
#include <sstream>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "common/Catalogue.h"
#include "fuzz/Fuzzer.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "script/compiler/MacroScript.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/language/DispatchTables.h"
#include "script/language/LanguageAssembly.h"
#include "script/scriptorium/Scriptorium.h"
#include "world/World.h"

// Saved agents with anything in them: wires, passengers, and scripts that call others and wait. The input is what an
// archive holds after decompression, behind its version. Whoever is read must also live on, be saved again, and end.

namespace {

void PrepareWorld() {
    // The world is made at most once, so later calls cost nothing. The language tables must be
    // filled before the scripts below are compiled.
    if (theWorld) return;
    Catalogue messages;
    messages.AddDir("games/meadow/catalogue", "en");
    theCatalogue.Swap(messages);
    RegisterLanguageTables(theZELKDescription, {});
    FillDispatchTables(theZELKDescription);
    theWorld = std::make_unique<World>();
    // Script 1000 calls 1001, which has a wait in its middle. An agent can thus be saved while a
    // call is still unfinished.
    for (const auto& [event, source] : {std::pair(1000, "seta va00 ownr addv ov01 1 call 1001 va00 2 addv ov02 1"),
                                        {1001, "sets va01 \"text\" wait 3 addv ov01 _p2_"},
                                        {int(ScriptEvent::Drop), "addv ov03 1"},
                                        {int(ScriptEvent::Timer), "addv ov04 1"}}) {
        std::unique_ptr<MacroScript> script = ZELKCompiler().Compile(source);
        script->SetClassifier({2, 0, 0, event});
        theWorld->GetScriptorium().InstallScript(script);
    }
}

// Writes the agent to an archive and reads that back byte by byte, which yields the contents
// without the packing. The version goes in front in four bytes, since Run needs it to build an
// equal archive.
std::string Save(const Agent& agent, int32_t version) {
    std::stringstream bytes;
    QuillarksArchive writer(bytes, version);
    writer.WriteObject(&agent);
    writer.Close();
    QuillarksArchive reader(bytes);
    std::string payload(reinterpret_cast<const char*>(&version), sizeof version);
    try {
        // The loop has no other way out: the exception at the end of the data is the normal
        // finish.
        for (;;) payload.push_back(reader.Get<char>());
    } catch (const QuillarksArchive::Exception&) {
    }
    return payload;
}

Agent& AddAgent(int32_t species) {
    auto* const agent = new Agent;
    agent->classifier = Classifier(2, 3, species);
    agent->unplaced = false;
    agent->timerRate = 2;
    return *agent;
}

std::vector<std::string> MakeSeeds() {
    QuillarksArchive::SetCompressionLevel(0);
    PrepareWorld();
    Agent& carrier = AddAgent(1);
    Agent& passenger = AddAgent(2);
    // Saved before anything is attached, as a small and simple seed. The later three hold the
    // wires, the passenger and the running scripts, in different versions.
    std::vector<std::string> seeds = {Save(carrier, QuillarksArchive::CompatibleVersion)};
    auto input = std::make_unique<InputPort>(carrier.GetSelfHandle(), "in", "", Vector2{1, 2}, 1000);
    auto output = std::make_unique<OutputPort>(passenger.GetSelfHandle(), "out", "", Vector2{3, 4});
    // Connected before the ports are handed over. Moving the pointers leaves the ports themselves
    // at their addresses.
    input->ConnectTo(*output);
    carrier.ports.SetInput(1, std::move(input));
    passenger.ports.SetOutput(0, std::move(output));
    carrier.PickUp(passenger.GetSelfHandle());
    // The passenger refers back to its carrier, so the saved agents form a circle.
    passenger.namedVariables[ZELKVar("home")].SetAgent(carrier.GetSelfHandle());
    carrier.ExecuteScriptForEvent(1000, ZELKVar(passenger.GetSelfHandle()), ZELKVar(1), ZELKVar("two"));
    for (int tick = 0; tick < 2; ++tick) carrier.Update();
    const int32_t versions[] = {QuillarksArchive::CompatibleVersion, Since::FloorContact,
                                QuillarksArchive::CurrentVersion};
    for (const int32_t version : versions) seeds.push_back(Save(carrier, version));
    for (const AgentHandle& agent : {passenger.GetSelfHandle(), carrier.GetSelfHandle()})
        GetAgentManager().KillAgent(agent);
    GetAgentManager().FlushRemovals();
    return seeds;
}

void Run(const std::string& input) {
    PrepareWorld();
    int32_t version = 0;
    // Copies no more than there is. Missing bytes stay zero, so an empty input gives version 0 and
    // is turned down below.
    std::memcpy(&version, input.data(), std::min(input.size(), sizeof version));
    if (version < 1 || version > QuillarksArchive::CurrentVersion) return;
    std::stringstream bytes;
    QuillarksArchive writer(bytes, version);
    // Without the check, an input of 3 bytes would make the unsigned subtraction 3 - 4 wrap round
    // to a huge length.
    if (input.size() > sizeof version) writer.WriteBytes(input.data() + sizeof version, input.size() - sizeof version);
    writer.Close();

    std::vector<AgentHandle> agents;
    QuillarksArchive reader(bytes);
    // Stays false when reading breaks off. Such agents are neither updated nor saved, but they are
    // still collected and killed below.
    bool isWhole = false;
    try {
        reader.SkipObject<PersistentObject>();
        isWhole = true;
    } catch (const BasicException&) {
    }
    for (PersistentObject* const agent : reader.GetAgentsRead())
        agents.emplace_back(static_cast<AgentIdentity*>(agent));
    for (int tick = 0; isWhole && tick < 5; ++tick)
        for (const AgentHandle& agent : agents)
            if (agent.IsValid() && !agent.Get()->halted) agent.Get()->Update();
    // The result is dropped; what counts is that an agent can be saved after its updates.
    if (isWhole && !agents.empty() && agents[0].IsValid()) Save(*agents[0].Get(), QuillarksArchive::CurrentVersion);
    for (const AgentHandle& agent : agents) {
        if (!agent.IsValid()) continue;
        agent.Get()->StopAllScripts();
        GetAgentManager().KillAgent(agent);
    }
    GetAgentManager().FlushRemovals();
}

const FuzzTarget target("agents", MakeSeeds, Run);

}  // namespace
