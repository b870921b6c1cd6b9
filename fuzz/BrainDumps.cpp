#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "agents/manager/AgentManager.h"
#include "creature/brain/Brain.h"
#include "creature/brain/Tract.h"
#include "creature/Creature.h"
#include "fuzz/CreatureWorld.h"
#include "fuzz/Fuzzer.h"
#include "persistence/DirectoryManager.h"
#include "platform/Files.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/language/DispatchTables.h"
#include "script/language/LanguageAssembly.h"
#include "script/machine/ZELKMachine.h"
#include "world/World.h"

// What a creature has learnt, as scripts write it to a file and read it back, with anything in it. The creature must be
// able to think on.

namespace {

constexpr const char* name = "mind";

Creature* creature = nullptr;  // lives as long as the world

void RunScript(const std::string& source) {
    const auto script = ZELKCompiler().Compile(source);
    ZELKMachine machine;
    machine.StartScript(*script, {}, ZELKVar(AgentHandle()), ZELKVar(), ZELKVar());
    machine.targ = creature->GetSelfHandle();
    machine.UpdateVM(ZELKMachine::NoLimit);
}

std::string GetPath() {
    std::string directory;
    DirectoryManager::GetWorldDirectoryVersion(JournalDirectory, directory, true);
    return directory + name;
}

void PrepareWorld() {
    if (theWorld) return;
    PrepareCreatureWorld();
    RegisterLanguageTables(theZELKDescription, {});
    FillDispatchTables(theZELKDescription);
    const AgentHandle born = MakePlainCreature();
    GetAgentManager().RegisterAgent(born);
    creature = &born.AsCreature();
}

std::vector<std::string> MakeSeeds() {
    PrepareWorld();
    std::vector<std::string> seeds;
    // That of the smallest tract, so that damage reaches all its parts, and one without a tract.
    const std::vector<Tract*>& tracts = creature->GetBrain().GetTracts();
    const auto isSmaller = [](const Tract* a, const Tract* b) { return a->dendrites.size() < b->dendrites.size(); };
    const auto smallest = std::ranges::min_element(tracts, isSmaller) - tracts.begin();
    for (const ptrdiff_t tract : {smallest, ptrdiff_t(-1)}) {
        RunScript("plmd " + std::to_string(tract) + " \"" + name + "\"");
        seeds.push_back(char(tract) + platform::ReadWholeFile(GetPath()).value_or(""));
    }
    return seeds;
}

// The first byte is the number of the tract.
void Run(const std::string& input) {
    PrepareWorld();
    if (input.empty()) return;
    platform::WriteWholeFile(GetPath(), std::string_view(input).substr(1), platform::Flush::Later);
    RunScript("plmu " + std::to_string(int8_t(input[0])) + " \"" + name + "\"");
    Brain& brain = creature->GetBrain();
    for (int update = 0; update < 3; ++update) brain.Update();
    for (const Tract* const tract : brain.GetTracts())
        for (const Dendrite& dendrite : tract->dendrites)
            for (const float weight : dendrite.weights)
                if (!std::isfinite(weight)) std::abort();
}

const FuzzTarget target("brain-dumps", MakeSeeds, Run);

}  // namespace
