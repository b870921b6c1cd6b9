/*
 * Gives creature tests a world in which creatures can be made, named and looked up. The
 * constructor sets up texts and a plain genome; a test then adds what it needs, such as a room,
 * the meadling files or genomes with chosen genes, and makes creatures with AddCreature. From a
 * creature's moniker its history and life events can be reached.
 */
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "app/App.h"
#include "creature/body/BodyPartFiles.h"
#include "creature/CreatureAgent.h"
#include "creature/genome/Genome.h"
#include "creature/genome/GenomeSlots.h"
#include "creature/histories/CreatureHistories.h"
#include "platform/Process.h"
#include "tests/creature/GenomeText.h"
#include "tests/script/TargetTest.h"
#include "world/map/Map.h"

// A world with the texts of the sample game, the genetics file "pip" and creatures without a skeleton.
class CreatureTest : public TargetTest {
  protected:
    CreatureTest() {
        // The catalogue that is already there makes way for those of the sample game, and only the
        // refresh afterwards brings the new texts into use.
        std::filesystem::remove("Catalogue/game.catalogue");
        for (const char* const name : {"meadow", "words"})
            std::filesystem::copy(GetSourcePath("games/meadow/catalogue/" + std::string(name) + ".catalogue"),
                                  "Catalogue");
        EXPECT_TRUE(GetApp().RefreshCatalogue());
        // Asks for the name at each call, so that directories follow when a test renames or
        // replaces the world.
        DirectoryManager::SetCurrentWorldName([] { return theWorld->name; });
        WriteGenome("pip");
    }

    // The whole of the sample game's creatures, as genetics file "meadling".
    static void InstallMeadlings() {
        // The files lie beside the test program. Those a test has written already are kept, and
        // the caches are cleared last because they may know the folders as they were before.
        const auto made = std::filesystem::path(platform::GetProgramPath()).parent_path() / "games/meadow";
        for (const char* const folder : {"Images", "Body Data", "Overlay Data", "Genetics"})
            std::filesystem::copy(
                made / folder, folder,
                std::filesystem::copy_options::recursive | std::filesystem::copy_options::skip_existing);
        ClearBodyPartFileCaches();
    }
    // From 1000 to 2000, both ways.
    static void AddRoom() {
        int32_t metaRoom = 0, room = 0;
        theWorld->GetMap().AddMetaRoom(1000, 1000, 1000, 1000, "", metaRoom);
        theWorld->GetMap().AddRoom(metaRoom, 1000, 2000, 1000, 1000, 2000, 2000, room);
    }
    void WriteGenome(const std::string& name, const std::vector<TestGene>& genes = {}, int genus = 0) {
        game.Write("Genetics/" + name + ".gen", MakeGenomeFile(genes, genus));
    }
    // With a genome of its own from the file.
    AgentHandle AddCreature(int32_t sex = Genome::Female, const std::string& genome = "pip", int32_t family = 4) {
        // The genome reaches the creature through slot 1 of an egg, so the egg may be killed only
        // after the creature has been made from it.
        Agent& egg = AddAgent({2, 3, 4});
        EXPECT_TRUE(egg.GetGenomeSlots().Load(1, "Genetics/" + genome + ".gen", genome + ".gen"));
        const AgentHandle creature =
            GetAgentManager().CreateCreatureAgent(family, egg.GetSelfHandle(), 1, sex, 1, look);
        GetAgentManager().KillAgent(egg.GetSelfHandle());
        creature.AsCreature().MoveTo({100, 100});
        GetAgentManager().RegisterCreature(creature);
        return creature;
    }
    static std::string GetMoniker(const AgentHandle& creature) { return creature.AsCreature().GetMoniker(); }
    // A reference into the current world: tests change the history through it, but must copy what
    // they need beyond a change of world.
    static CreatureHistory& GetHistory(const std::string& moniker) {
        return theWorld->GetHistories().GetHistory(moniker);
    }
    static std::vector<int32_t> GetEvents(const std::string& moniker) {
        std::vector<int32_t> types;
        for (const LifeEvent& event : GetHistory(moniker).events) types.push_back(event.type);
        return types;
    }
};
