/*
 * Makes creatures from a genome in a slot of an agent and brings them into the world. The operands
 * are read and checked before the target changes. A skeletal creature then grows step by step,
 * within one command for NEW: CREA and over many runs for NEWC, while NEW: CRAG has no growing.
 * Registering the creature and starting its constructor event come last.
 */
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "creature/body/SkeletalCreature.h"
#include "creature/genome/GenomeSlots.h"
#include "script/commands/Handlers.h"

namespace {

// What all words that make a creature begin with. Slots count from 1 here: the first one is the holder's own genome.
struct Birth {
    // The order of these lines is the order of the operands in the script.
    explicit Birth(ZELKMachine& machine) {
        family = machine.FetchInteger();
        geneHolder = machine.FetchAgent();
        slot = machine.FetchInteger();
        sex = machine.FetchInteger();
        variant = machine.FetchInteger();
    }
    // Apart from the constructor, so that NEW: CRAG can read its further operands before anything
    // fails. The holder is checked first because the slot is looked up through it.
    void Check() const {
        if (!geneHolder.IsValid()) ThrowInvalidAgentHandle(RunError::NoAgent);
        if (slot <= 0 || geneHolder.AsAgent().GetGenomeSlots().Get(slot).empty()) ThrowRunError(RunError::NoGenome);
    }
    AgentHandle MakeCreature() const {
        // Only the lowest 8 bits count: 257 becomes 1, and -1 becomes 255.
        return GetAgentManager().CreateCreature(family, geneHolder, slot, sex & 255, variant & 255);
    }

    int32_t family;
    AgentHandle geneHolder;
    int32_t slot;
    int32_t sex;
    int32_t variant;
};

void GrowOneStep(SkeletalCreature& creature) {
    // True means that the step succeeded. Otherwise the creature's own reason, if it has one,
    // follows on a second line of the error.
    if (creature.ExpressOwnSkeletalGenes()) return;
    const std::string& reason = creature.GetGrowthFailure();
    throw ZELKMachineRunError(GetRunErrorText(RunError::NotExpressed) + (reason.empty() ? "" : "\n" + reason));
}

void EnterWorld(const AgentHandle& creature) {
    GetAgentManager().RegisterCreature(creature);
    creature.AsCreature<Agent>().ExecuteScriptForEvent(ScriptEvent::Constructor, ZELKVar(), ZELKVar(), ZELKVar());
}

void Command_NEW_CREA(ZELKMachine& machine) {
    const Birth birth(machine);
    birth.Check();
    // If making the creature fails, the target is empty and not still the old one.
    machine.targ.Clear();
    machine.targ = birth.MakeCreature();
    const AgentHandle creature = machine.targ;
    while (!machine.GetCreatureTarg<SkeletalCreature>().IsGrown()) GrowOneStep(creature.AsSkeletalCreature());
    EnterWorld(creature);
}

void Command_NEW_CRAG(ZELKMachine& machine) {
    const Birth birth(machine);
    AgentAppearance appearance;
    appearance.spriteFile = machine.FetchString();
    appearance.imageCount = machine.FetchInteger();
    appearance.firstImage = machine.FetchInteger();
    appearance.plane = machine.FetchInteger();
    birth.Check();
    machine.partNumber = 0;
    machine.targ.Clear();
    machine.targ = GetAgentManager().CreateCreatureAgent(birth.family, birth.geneHolder, birth.slot, birth.sex,
                                                         birth.variant, appearance);
    EnterWorld(machine.targ);
}

// The same as NEW: CREA in many short steps, so that the world goes on meanwhile.
void Command_NEWC(ZELKMachine& machine) {
    // Only the first run reads operands and makes the creature. Later runs find the machine
    // blocking and take the creature from the target.
    if (!machine.IsBlocking()) {
        const Birth birth(machine);
        birth.Check();
        // First: a script that cannot wait must not use up the genome.
        machine.Block();
        machine.targ.Clear();
        machine.targ = birth.MakeCreature();
        if (const Agent* const maker = machine.ownr.Get()) GetAgentManager().NoteCreatureMaker(*maker);
        return;
    }
    const AgentHandle creature = GetTarget(machine).GetHandle();
    SkeletalCreature& newborn = creature.AsSkeletalCreature();
    if (!newborn.IsGrown()) {
        // One step at most in each run, and none when time is short; the machine stays blocked
        // either way. A creature that needs three steps is made in the first run, grows in the
        // next three if there is time, and enters the world in the fifth.
        if (SkeletalCreature::HasTimeToGrow()) GrowOneStep(newborn);
        return;
    }
    EnterWorld(creature);
    machine.Unblock();
}

const RegisterHandlers registration = {
    {"NEW: CREA", Command_NEW_CREA},
    {"NEW: CRAG", Command_NEW_CRAG},
    {"NEWC", Command_NEWC},
};

}  // namespace
