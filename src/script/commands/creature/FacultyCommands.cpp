/*
 * Gives scripts direct access to the faculties and the brain of the target creature: switching
 * them on and off, running single updates, choosing how a category is represented, and feeding in
 * instincts and lobe inputs. SOUL and STEP reach a faculty by number through FindFaculty, while
 * MOTR and MIND go straight to the motor faculty and the brain. The switches only set a flag that
 * the faculty or brain keeps. DSEE is the exception, as it needs no target and changes a setting
 * shared by the whole program.
 */
#include <algorithm>

#include "common/AuthorSettings.h"
#include "creature/brain/Brain.h"
#include "creature/brain/Instinct.h"
#include "creature/brain/Lobe.h"
#include "creature/Creature.h"
#include "creature/faculties/MotorFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "script/commands/Handlers.h"
#include "script/machine/ScriptTime.h"

// Faculties switched on, off and forward by hand, for whoever looks for a fault in a creature's mind.
namespace {

// --- Any faculty ---

// Null for a number that is none.
Faculty* FindFaculty(const HeldAgent<Creature>& creature, int32_t id) {
    // The range is checked before GetFaculty sees the number; callers test for null instead of
    // checking it again.
    return id >= 0 && id < Faculty::Count ? &creature->GetFaculty(id) : nullptr;
}

void Command_SOUL(ZELKMachine& machine) {
    const int32_t id = machine.FetchInteger();
    const bool isActive = machine.FetchInteger() != 0;
    // A number that is no faculty is passed over without an error.
    if (Faculty* const faculty = FindFaculty(GetTargetCreature(machine), id)) faculty->active = isActive;
}
int32_t IntegerRV_SOUL(ZELKMachine& machine) {
    const int32_t id = machine.FetchInteger();
    const Faculty* const faculty = FindFaculty(GetTargetCreature(machine), id);
    // 1 for on, 0 for off, and -1 for a number that is no faculty.
    return faculty ? faculty->active : -1;
}

void Command_STEP(ZELKMachine& machine) {
    const int32_t id = machine.FetchInteger();
    const auto creature = GetTargetCreature(machine);
    // Updates once, at once, in the middle of the script. The active flag is not consulted here.
    if (Faculty* const faculty = FindFaculty(creature, id)) faculty->Update();
}

void Command_MOTR(ZELKMachine& machine) {
    const bool isActive = machine.FetchInteger() != 0;
    GetTargetCreature(machine)->GetMotorFaculty().active = isActive;
}
int32_t IntegerRV_MOTR(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetMotorFaculty().active;
}

void Command_MIND(ZELKMachine& machine) {
    const bool isActive = machine.FetchInteger() != 0;
    GetTargetCreature(machine)->GetBrain().active = isActive;
}
int32_t IntegerRV_MIND(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetBrain().active;
}

// --- What it sees ---

// The same for all creatures.
void Command_DSEE(ZELKMachine& machine) {
    theAuthorSettings.myShowAttentionHighlight = machine.FetchInteger() != 0;
}

AgentHandle AgentRV_SEEN(ZELKMachine& machine) {
    const int32_t category = machine.FetchInteger();
    return GetTargetCreature(machine)->GetSensoryFaculty().GetRepresentative(category);
}

void Command_CALG(ZELKMachine& machine) {
    const int32_t category = machine.FetchInteger();
    // Has to be fetched after the category, as that is their order in the script.
    const int32_t algorithm = machine.FetchInteger();
    GetTargetCreature(machine)->GetSensoryFaculty().SetCategoryAlgorithm(category, algorithm);
}
int32_t IntegerRV_CALG(ZELKMachine& machine) {
    const int32_t category = machine.FetchInteger();
    return GetTargetCreature(machine)->GetSensoryFaculty().GetCategoryAlgorithm(category);
}

// --- What goes into the brain ---

void Command_DOIN(ZELKMachine& machine) {
    const auto creature = GetTargetCreature(machine);
    const int32_t count = machine.FetchInteger();
    // All instincts and drives have had their turn long before.
    constexpr int32_t mostUpdates = 1000;
    Brain& brain = creature->GetBrain();
    // Has to be set before the first update, so that the whole run counts as dreaming.
    brain.SetDreaming(true);
    // Ends the dreaming in its destructor, and so also when an update or the time check throws.
    // Without it an aborted script would leave the brain dreaming.
    const struct Awakening {
        ~Awakening() { brain.SetDreaming(false); }
        Brain& brain;
    } awakening{brain};
    // A count of 5000 gives 1000 updates; 0 or less gives none, though dreaming is still switched
    // on and off.
    for (int32_t update = 0; update < std::min(count, mostUpdates); ++update) {
        brain.Update();
        // Asked after each update, because a single DOIN can keep the script busy for a long time.
        CheckScriptTime();
    }
}

void Command_ADIN(ZELKMachine& machine) {
    const int32_t decision = machine.FetchInteger();
    const int32_t category = machine.FetchInteger();
    const float strength = machine.FetchFloat();
    const int32_t drive = machine.FetchInteger();
    Brain& brain = GetTargetCreature(machine)->GetBrain();
    // The constructor takes its values in another order than the script gives them: decision comes
    // first in the script but category first here, and strength comes before drive there but last
    // here. The brain takes ownership of the instinct, which is itself built with a reference to
    // that brain.
    brain.AddInstinct(std::make_unique<Instinct>(brain, category, decision, drive, strength));
}

void Command_SPNL(ZELKMachine& machine) {
    const std::string lobe = machine.FetchString();
    const int32_t neuron = machine.FetchInteger();
    const auto creature = GetTargetCreature(machine);
    // The last operand is fetched only here, after the target is resolved. It is the only fetch
    // among the arguments, so their order of evaluation does not matter.
    creature->GetBrain().AddLobeInput(lobe, neuron, machine.FetchFloat());
}

const RegisterHandlers registration = {
    {"SOUL", Command_SOUL},   {"SOUL", IntegerRV_SOUL}, {"STEP", Command_STEP},   {"MOTR", Command_MOTR},
    {"MOTR", IntegerRV_MOTR}, {"MIND", Command_MIND},   {"MIND", IntegerRV_MIND}, {"DSEE", Command_DSEE},
    {"SEEN", AgentRV_SEEN},   {"CALG", Command_CALG},   {"CALG", IntegerRV_CALG}, {"DOIN", Command_DOIN},
    {"ADIN", Command_ADIN},   {"SPNL", Command_SPNL},
};

}  // namespace
