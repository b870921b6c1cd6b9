/*
 * Builds worlds, saves them as payloads, and loads any payload as a world. PrepareGame lays out a
 * small game folder and the language once. MakeSeeds then fills two worlds, one by FillWorld and
 * one by AddKinds, so that the payloads contain links of many sorts between agents. Run starts
 * from a new world each time, since Read fills the global one; if that succeeds, the world runs
 * for four ticks and is saved, and in either case it is thrown away.
 */
#include <filesystem>
#include <fstream>
#include <sstream>

#include "agents/kinds/PointerAgent.h"
#include "agents/kinds/Vehicle.h"
#include "agents/manager/AgentManager.h"
#include "agents/parts/CompoundPart.h"
#include "app/App.h"
#include "fuzz/Fuzzer.h"
#include "fuzz/GameFolder.h"
#include "fuzz/Payload.h"
#include "script/compiler/MacroScript.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/language/DispatchTables.h"
#include "script/language/LanguageAssembly.h"
#include "script/scriptorium/Scriptorium.h"
#include "tests/display/SpriteBytes.h"
#include "tests/world/GameTexts.h"
#include "world/World.h"

// World files with anything in them. A world that is accepted must also stand being played and saved.

namespace {

void PrepareGame() {
    static bool isReady = false;
    if (isReady) return;
    isReady = true;
    std::filesystem::create_directories("fuzz-game/Catalogue");
    std::filesystem::create_directories("fuzz-game/My Worlds/Pond");
    std::filesystem::copy("games/meadow/catalogue/engine.catalogue", "fuzz-game/Catalogue",
                          std::filesystem::copy_options::overwrite_existing);
    std::ofstream("fuzz-game/Catalogue/game.catalogue") << MakeGameTexts();
    std::filesystem::create_directories("fuzz-game/Images");
    // Each file holds two images of 4 by 4 pixels. AddKinds names the same number of images for
    // "door".
    for (const char* const name : {"hand", "door"})
        std::ofstream("fuzz-game/Images/" + std::string(name) + ".s16", std::ios::binary)
            << MakeSpriteFile(1, std::vector(2, MakePlainImage(4, std::vector<uint16_t>(16, 5))));
    // The folder must be complete before the game is pointed at it and the catalogue is read
    // again.
    UseFuzzGame();
    GetApp().RefreshCatalogue();
    RegisterLanguageTables(theZELKDescription, {});
    FillDispatchTables(theZELKDescription);
}

void MakeWorld() {
    // The old world has to go first. The assignment below alone would construct the new one while
    // theWorld still points to the old.
    theWorld.reset();
    theWorld = std::make_unique<World>();
    theWorld->ResetToNewWorld();
    theWorld->name = "Pond";
}

Agent& AddAgent(const Classifier& kind) {
    // Not deleted by the caller: the agent holds a handle to itself from its constructor on, so
    // the reference stays valid until the agent is removed.
    auto* const agent = new Agent;
    agent->classifier = kind;
    agent->MoveTo({100, 100});
    GetAgentManager().RegisterAgent(agent->GetSelfHandle());
    return *agent;
}

// Agents that know one another in every way.
void FillWorld() {
    // The first script waits and counts to an end. The second has a condition that cannot hold, so
    // it does not end by itself.
    for (const char* const source : {"wait 2 setv va00 5 reps va00 addv va01 1 repe", "loop wait 1 untl 1 = 2"}) {
        // Goes on across calls, so no event is given twice. The first call uses 1001 and 1002,
        // each also as the species of the agent that runs the script.
        static int32_t event = 1000;
        std::unique_ptr<MacroScript> script = ZELKCompiler().Compile(source);
        script->SetClassifier({2, 0, 0, ++event});
        theWorld->GetScriptorium().InstallScript(script);
        Agent& agent = AddAgent({2, 1, event});
        agent.ExecuteScriptForEvent(event, ZELKVar(), ZELKVar(1), ZELKVar("two"));
    }
    Agent& carrier = AddAgent({2, 1, 1});
    Agent& carried = AddAgent({2, 1, 2});
    carrier.PickUp(carried.GetSelfHandle());
    // The same agent is also held by a variable and, in the next line, by a list under a name, so
    // its handle is saved from several places.
    carrier.variables[1].SetAgent(carried.GetSelfHandle());
    carrier.namedVariables[ZELKVar("friend")].SetList({ZELKVar(carried.GetSelfHandle()), ZELKVar(1.5f)});
    carrier.ports.SetOutput(1, std::make_unique<OutputPort>(carrier.GetSelfHandle(), "out", "", Vector2()));
    carried.ports.SetInput(0, std::make_unique<InputPort>(carried.GetSelfHandle(), "in", "", Vector2(), 1000));
    // Both ports have to be set before this line, which dereferences them.
    carried.ports.GetInput(0)->ConnectTo(*carrier.ports.GetOutput(1));
    // One message is due at once, one soon and one much later, so that some are still waiting when
    // the world is saved.
    for (const int32_t delay : {0, 1, 100})
        theWorld->WriteMessage(carrier.GetSelfHandle(), carried.GetSelfHandle(), 1001, ZELKVar(delay), {}, delay);
    theWorld->SetSelectedCreature(carrier.GetSelfHandle());
    theWorld->shaderEffects.push_back({carried.GetSelfHandle(), "mist", {}, 0, 0});
}

// A lift with a passenger, a house of several parts, and a wire between them.
void AddKinds() {
    const AgentHandle lift = GetAgentManager().CreateVehicle({2, 2, 1}, {"door", 2, 0, 100});
    const AgentHandle house = GetAgentManager().CreateCompoundAgent({2, 2, 2}, {"door", 2, 0, 200});
    const AgentHandle passenger = GetAgentManager().CreateSimpleAgent({2, 2, 3}, {"door", 2, 0, 300});
    for (const AgentHandle& agent : {lift, house, passenger}) agent.AsAgent().MoveTo({100, 100});
    // The numbers leave a gap, as there is no part 2. The input ports below do the same with 0 and
    // 2, and only port 2 is connected.
    for (const int32_t number : {1, 3})
        house.AsCompoundAgent<CompoundAgent>().AddPart(
            number, std::make_unique<CompoundPart>(GalleryFilePath("door"), 0, Vector2{5, 5}, number, 2));
    // The cabin gets its size before the passenger is picked up.
    lift.AsVehicle<Vehicle>().cabin = {0, 0, 50, 50};
    lift.AsAgent().PickUp(passenger);
    const auto addOutput = [](const AgentHandle& agent) {
        agent.AsAgent().ports.SetOutput(0, std::make_unique<OutputPort>(agent, "out", "", Vector2()));
    };
    addOutput(lift);
    addOutput(house);
    for (const int32_t number : {0, 2})
        house.AsAgent().ports.SetInput(number, std::make_unique<InputPort>(house, "in", "", Vector2(), 1000));
    house.AsAgent().ports.GetInput(2)->ConnectTo(*lift.AsAgent().ports.GetOutput(0));
}

std::string SaveWorld(int32_t version) {
    return SavePayload([](QuillarksArchive& archive) { theWorld->Write(archive); }, version);
}

std::vector<std::string> MakeSeeds() {
    PrepareGame();
    MakeWorld();
    // Taken while the world is still empty. With two versions of each filled world there are five
    // seeds.
    std::vector<std::string> seeds = {SaveWorld(QuillarksArchive::CurrentVersion)};
    FillWorld();
    // The older version is written as well, so that the reading of both is covered.
    for (const int32_t version : {QuillarksArchive::CompatibleVersion, QuillarksArchive::CurrentVersion})
        seeds.push_back(SaveWorld(version));
    MakeWorld();
    AddKinds();
    for (const int32_t version : {QuillarksArchive::CompatibleVersion, QuillarksArchive::CurrentVersion})
        seeds.push_back(SaveWorld(version));
    return seeds;
}

bool ReadWorld(const std::string& payload) {
    std::istringstream bytes(WrapPayload(payload));
    try {
        QuillarksArchive archive(bytes);
        // A world can be refused in two ways, by the returned value or by an exception, and
        // ReadWorld makes false of both. The world may then be half filled, and Run must not play
        // it.
        return theWorld->Read(archive, int32_t(payload.size()));
    } catch (const BasicException&) {
        return false;
    }
}

void Run(const std::string& input) {
    PrepareGame();
    MakeWorld();
    if (ReadWorld(input)) {
        for (int i = 0; i < 4; ++i) GetApp().RunTick();
        SaveWorld(QuillarksArchive::CurrentVersion);
    }
    // Also drops what a refused payload has left behind.
    theWorld.reset();
}

const FuzzTarget target("world", MakeSeeds, Run, 500);

}  // namespace
