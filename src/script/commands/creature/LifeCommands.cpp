/*
 * Lets scripts read and change how a creature lives: whether it is a zombie, asleep or
 * unconscious, how old it is, whether it is born and which creature is selected. Most handlers
 * work on the creature in TARG through its LifeFaculty, while CREA and TOVI take an agent as
 * operand. Those that change its state or age read their number first and then open a ScriptScope,
 * under which the change is made. Birth also writes to the histories of the child and both
 * parents.
 */
#include <algorithm>

#include "creature/Creature.h"
#include "creature/CreatureMonitor.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/histories/CreatureHistories.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

// What is written here is the script's doing: a monitor notes that.
namespace {

// --- Waking and sleeping ---

constexpr int32_t zombiePose = 58;

// A zombie decides nothing; it moves as scripts of others make it.
void Command_ZOMB(ZELKMachine& machine) {
    const bool isZombie = machine.FetchInteger() > 0;
    // Lives until the function returns, so it covers every change below. It has to be opened
    // before the first of them.
    const CreatureMonitor::ScriptScope scope(machine);
    const auto creature = GetTargetCreature(machine);
    LifeFaculty& life = creature->GetLifeFaculty();
    if (life.IsDead()) return;
    // Switching off works only on a zombie. ZOMB 0 on a creature that sleeps leaves it asleep,
    // where setting the state regardless would wake it.
    if (isZombie || life.GetLifeState() == LifeFaculty::Zombie)
        life.SetLifeState(isZombie ? LifeFaculty::Zombie : LifeFaculty::Awake);
    // A creature that turns itself into a zombie runs this very command in a script of its own,
    // which stopping all its scripts would cut off.
    if (isZombie && !(machine.ownr == machine.targ)) {
        creature->StopAllScripts();
        creature->ShowPose(zombiePose, 0);
    }
}

void Command_ASLP(ZELKMachine& machine) {
    const bool isAsleep = machine.FetchInteger() > 0;
    const CreatureMonitor::ScriptScope scope(machine);
    GetTargetCreature(machine)->GetLifeFaculty().SetAsleep(isAsleep);
}

void Command_UNCS(ZELKMachine& machine) {
    const bool isUnconscious = machine.FetchInteger() > 0;
    const CreatureMonitor::ScriptScope scope(machine);
    const auto creature = GetTargetCreature(machine);
    LifeFaculty& life = creature->GetLifeFaculty();
    // There is one life state at a time, so a zombie that became unconscious would no longer be a
    // zombie.
    if (life.IsDead() || life.GetLifeState() == LifeFaculty::Zombie) return;
    if (isUnconscious || life.GetLifeState() == LifeFaculty::Unconscious)
        life.SetLifeState(isUnconscious ? LifeFaculty::Unconscious : LifeFaculty::Awake);
}

template <LifeFaculty::LifeState... states>
int32_t IntegerRV_IsInState(ZELKMachine& machine) {
    const LifeFaculty::LifeState state = GetTargetCreature(machine)->GetLifeFaculty().GetLifeState();
    // Gives 1 if the state is one of those listed, else 0. ASLP lists two, so a creature that
    // dreams counts as asleep.
    return ((state == states) || ...);
}

// --- Growing up ---

void Command_AGES(ZELKMachine& machine) {
    // Zero or less does nothing, and a huge number costs no more than StageCount steps.
    const int32_t times = machine.FetchInteger();
    const CreatureMonitor::ScriptScope scope(machine);
    // Nobody can live longer.
    for (int32_t step = 0; step < std::min(times, LifeFaculty::StageCount); ++step) {
        // Fetched anew at each step, because ageing may change what is in TARG. If no creature is
        // left there, this throws.
        const auto creature = GetTargetCreature(machine);
        creature->GetLifeFaculty().ForceAgeing();
        if (creature->GetLifeFaculty().GetStage() >= LifeFaculty::StageCount) return;
    }
}

int32_t IntegerRV_CAGE(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetLifeFaculty().GetStage();
}
int32_t IntegerRV_TAGE(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetLifeFaculty().GetAgeInTicks();
}
int32_t IntegerRV_BVAR(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetLifeFaculty().variant;
}

void Command_BORN(ZELKMachine& machine) {
    const auto creature = GetTargetCreature(machine);
    // Birth is entered in three histories, so a second one would double the events there.
    if (creature->GetLifeFaculty().born) ThrowRunError(RunError::AlreadyBorn);
    creature->GetLifeFaculty().born = true;

    CreatureHistories& histories = GetWorld().GetHistories();
    const std::string child = creature->GetMoniker();
    CreatureHistory& history = histories.GetHistory(child);
    std::string mother = creature->GetMotherMoniker();
    std::string father = creature->GetFatherMoniker();
    // This rests on the event types up to Spliced being those that name both parents. If the
    // history starts with another type or is empty, the monikers from the genes have to do.
    if (!history.events.empty() && history.events[0].type <= LifeEvent::Spliced) {
        // Genes have no room for all of a long moniker.
        mother = history.events[0].moniker1;
        father = history.events[0].moniker2;
    }
    // The child's event is added before the parents' histories are fetched. That may make new
    // ones, and the reference to the child's is not used after it.
    history.AddEvent(LifeEvent::Born, mother, father);
    // Each parent's event names the child first and then the other parent.
    histories.GetHistory(mother).AddEvent(LifeEvent::ChildBorn, child, father);
    histories.GetHistory(father).AddEvent(LifeEvent::ChildBorn, child, mother);
}

// --- Which creature ---

int32_t IntegerRV_CREA(ZELKMachine& machine) {
    return machine.FetchAgent().IsCreature();
}

void Command_TOVI(ZELKMachine& machine) {
    const AgentHandle creature = machine.FetchAgent();
    // An invalid handle passes and is handed on as the selection; only an existing agent that is
    // no creature is refused.
    if (creature.IsValid() && !creature.IsCreature()) ThrowRunError(RunError::NotACreature);
    GetWorld().SetSelectedCreature(creature);
}

const RegisterHandlers registration = {
    {"ZOMB", Command_ZOMB},   {"ZOMB", IntegerRV_IsInState<LifeFaculty::Zombie>},
    {"ASLP", Command_ASLP},   {"ASLP", IntegerRV_IsInState<LifeFaculty::Asleep, LifeFaculty::Dreaming>},
    {"UNCS", Command_UNCS},   {"UNCS", IntegerRV_IsInState<LifeFaculty::Unconscious>},
    {"AGES", Command_AGES},   {"CAGE", IntegerRV_CAGE},
    {"TAGE", IntegerRV_TAGE}, {"BVAR", IntegerRV_BVAR},
    {"BORN", Command_BORN},   {"CREA", IntegerRV_CREA},
    {"TOVI", Command_TOVI},
};

}  // namespace
