/*
 * Lets the male in TARG try to mate with the creature he attends to. If she is of his kind and
 * both are fertile, her receptiveness decides by a draw whether she conceives. Further draws, with
 * chances from the game variables, settle how many children there are and whether they are
 * identical. Their genomes are then put into the mother's slots.
 */
#include <algorithm>

#include "common/Random.h"
#include "creature/Creature.h"
#include "creature/faculties/ReproductiveFaculty.h"
#include "creature/genome/Genome.h"
#include "creature/genome/GenomeSlots.h"
#include "script/commands/Handlers.h"
#include "script/machine/ScriptTime.h"
#include "world/World.h"

namespace {

// One draw, whatever the chance. A chance of 0 never comes true.
bool Happens(float chance) {
    // Of a 32-bit draw this leaves an even number up to 65534, so the quotient stays below 1 and a
    // chance of 1 is sure to come true. A chance of 0.5 does so for draws up to 32766.
    return chance > float((NextRandom() >> 16) & ~1u) / 65535.0f;
}

float GetChance(const char* variable) {
    return GetWorld().gameVariables.Get(variable).GetFloat();
}

int32_t DrawChildCount() {
    const int32_t most = GetWorld().gameVariables.GetInteger("engine_multiple_birth_maximum");
    if (!Happens(GetChance("engine_multiple_birth_first_chance"))) return 1;
    int32_t count = 2;
    // The limit is tested first, so no draw is made once it is reached. It comes from a game
    // variable and may be large, hence the look at the script's time in each round.
    while (count < most && Happens(GetChance("engine_multiple_birth_subsequent_chance"))) {
        ++count;
        CheckScriptTime();
    }
    // The first draw may have given 2 although the limit is 1 or less. The result is then 1, and
    // it is not less than that for any limit.
    return std::min(count, std::max(most, 1));
}

// The children lie in the mother's slots from 1 on.
void Conceive(GenomeSlots& mother, const ReproductiveFaculty& motherFaculty, const GenomeSlots& father,
              const ReproductiveFaculty& fatherFaculty) {
    const int32_t count = DrawChildCount();
    const bool areIdentical = Happens(GetChance("engine_multiple_birth_identical_chance"));
    for (int32_t child = 1; child <= count; ++child) {
        CheckScriptTime();
        // Twins are made from slot 1, so the first child has to be crossed before them, even when
        // all are to be identical.
        if (areIdentical && child > 1)
            mother.AddTwin(child, 1, father);
        else
            mother.Cross(child, mother, 0, father, 0, motherFaculty.GetChanceOfMutation(),
                         motherFaculty.GetDegreeOfMutation(), fatherFaculty.GetChanceOfMutation(),
                         fatherFaculty.GetDegreeOfMutation(), true);
    }
}

// With IT, wherever that is.
void Command_MATE(ZELKMachine& machine) {
    const auto male = GetTargetCreature(machine);
    const AgentHandle it = male->GetItAgent();
    if (!it.IsValid()) return;
    const Classifier& kind = male->GetClassifier();
    // Anything but a female of his own family and genus ends the attempt here, before it costs him
    // his fertility.
    if (!(it.AsAgent().GetClassifier() == Classifier(kind.Family(), kind.Genus(), Genome::Female))) return;

    Creature& female = it.AsCreature();
    ReproductiveFaculty& maleFaculty = male->GetReproductiveFaculty();
    const ReproductiveFaculty& femaleFaculty = female.GetReproductiveFaculty();
    // Once tried, he has to wait, also when a genome turns out to be damaged.
    const struct Exhaustion {
        // Runs on every way out from here on, by return or by exception, and after Conceive has
        // used his faculty.
        ~Exhaustion() { faculty.LoseFertility(); }
        ReproductiveFaculty& faculty;
    } exhaustion{maleFaculty};
    GenomeSlots& slots = female.GetGenomeSlots();
    // A genome in slot 1 means that she already carries a child, which a new one would overwrite.
    if (!femaleFaculty.IsFertile() || !maleFaculty.IsFertile() || !slots.Get(1).empty()) return;
    if (Happens(femaleFaculty.GetReceptiveness())) Conceive(slots, femaleFaculty, male->GetGenomeSlots(), maleFaculty);
}

const RegisterHandlers registration = {{"MATE", Command_MATE}};

}  // namespace
