#pragma once

#include <filesystem>
#include <vector>

#include "app/App.h"
#include "common/Catalogue.h"
#include "creature/Creature.h"
#include "creature/genome/GenomeSlots.h"
#include "tests/agents/KindTest.h"
#include "tests/creature/GenomeText.h"

// The sample game's creatures in a small world. They have the bodies of ordinary agents, and the genes that a test
// gives them.
class CreatureTest : public KindTest {
  protected:
    CreatureTest() {
        std::filesystem::remove("Catalogue/game.catalogue");
        std::filesystem::copy(GetSourcePath("games/meadow/catalogue/meadow.catalogue"), "Catalogue");
        std::string words = "ARRAY \"Learnt Personals\" 1 \"nobody\"\n";
        for (const char* const tag : {"Default Speak", "Default Tovi Speak"}) {
            words += "ARRAY \"" + std::string(tag) + "\" 28\n";
            for (int i = 0; i < 28; ++i) words += "\"babble" + std::to_string(i) + "\"\n";
        }
        game.Write("Catalogue/speak.catalogue", words);
        EXPECT_TRUE(GetApp().RefreshCatalogue());
        game.Write("Genetics/none.gen", "");
    }

    // Born already, of family 4 and genus 1.
    Creature& MakeCreature(const std::vector<TestGene>& genes = {}, int32_t sex = 1) {
        const std::string moniker = "creature" + std::to_string(++count);
        game.Write("Genetics/" + moniker + ".gen", MakeGenomeFile(genes));
        Agent& mother = AddAgent({2, 7, 1});
        mother.GetGenomeSlots().Set(1, moniker);
        const AgentHandle creature = GetAgentManager().CreateCreatureAgent(4, mother.GetSelfHandle(), 1, sex, 1, look);
        GetAgentManager().RegisterCreature(creature);
        return creature.AsCreature();
    }
    // Creatures have their turn once in four ticks.
    static void Live(Creature& creature, int32_t turns) {
        for (int32_t tick = 0; tick < 4 * turns; ++tick) creature.Update();
    }

  private:
    int32_t count = 0;
};
