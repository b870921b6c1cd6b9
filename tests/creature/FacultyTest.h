#pragma once

#include "tests/creature/CreatureTest.h"

// Creatures with the genes that a test gives them, which live turn by turn.
class FacultyTest : public CreatureTest {
  protected:
    Creature& MakeCreature(const std::vector<TestGene>& genes = {}, int32_t sex = Genome::Male) {
        WriteGenome("made", genes);
        return AddCreature(sex, "made").AsCreature();
    }
    // Creatures have their turn once in four ticks.
    static void Live(Creature& creature, int32_t turns) {
        for (int32_t tick = 0; tick < 4 * turns; ++tick) creature.Update();
    }
};
