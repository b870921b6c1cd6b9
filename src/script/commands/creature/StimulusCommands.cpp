/*
 * Turns script commands into stimuli and sends them to creatures. One template, Send, holds the
 * common path: it fills in the mode and the event of the running script, lets a family function
 * read its operands, sets the source and sends. The STIM, URGE, SWAY and ORDR families differ only
 * in that function, in which agent is the source and in whether an owner is asked for.
 */
#include "creature/CreatureMonitor.h"
#include "creature/Stimulus.h"
#include "script/commands/Handlers.h"

// Each family of commands has the same four: to all who hear, see or touch the sender, or to one creature.
namespace {

using FetchOperands = void (*)(ZELKMachine&, Stimulus&);

template <Stimulus::Mode mode, AgentHandle ZELKMachine::*source, bool needsOwner, FetchOperands fetch>
void Send(ZELKMachine& machine) {
    const CreatureMonitor::ScriptScope scope(machine);
    Stimulus stimulus;
    stimulus.mode = mode;
    stimulus.action = machine.GetScript()->GetClassifier().Event();
    // Operands come from the script in sequence, so the creature has to be fetched before the
    // family function reads the rest.
    if (mode == Stimulus::OneCreature)
        stimulus.creature = machine.FetchAgent();
    else if (needsOwner)
        GetOwner(machine);
    fetch(machine, stimulus);
    stimulus.source = machine.*source;
    stimulus.Send(true);
}

void FetchStim(ZELKMachine& machine, Stimulus& stimulus) {
    stimulus.number = machine.FetchInteger();
    const float strength = machine.FetchFloat();
    // A strength of 0 still sends a stimulus, but a silent one with strength 1; other values pass
    // unchanged.
    stimulus.silent = strength == 0;
    stimulus.strength = stimulus.silent ? 1 : strength;
}

void FetchUrge(ZELKMachine& machine, Stimulus& stimulus) {
    // Only the WRIT form has a noun, and it stands first. Reading it in the other modes would take
    // the significance for it and shift all that follows.
    if (stimulus.mode == Stimulus::OneCreature) stimulus.noun = machine.FetchInteger();
    stimulus.significance = machine.FetchFloat();
    stimulus.verb = machine.FetchInteger();
    stimulus.intensity = machine.FetchFloat();
}

// The chemicals as drives count them: 0 is the first drive, behind the last chemical follows the first one, and 255
// stands for none.
int32_t GetChemicalOfDrive(int32_t drive) {
    // Drive 0 gives chemical 148 and drive 107 gives 255. Drive 108 wraps round to 1, not 0,
    // because 0 is what "none" becomes.
    constexpr int32_t firstDrive = 148, lastChemical = 255, none = 255;
    if (drive == none) return 0;
    return drive <= lastChemical - firstDrive ? drive + firstDrive : drive - (lastChemical - firstDrive);
}

void FetchSway(ZELKMachine& machine, Stimulus& stimulus) {
    // Scripts have to give a pair of drive and amount for each slot, unused ones included.
    for (size_t slot = 0; slot < stimulus.chemicals.size(); ++slot) {
        stimulus.chemicals[slot] = GetChemicalOfDrive(machine.FetchInteger());
        stimulus.amounts[slot] = machine.FetchFloat();
    }
}

void FetchOrdr(ZELKMachine& machine, Stimulus& stimulus) {
    stimulus.text = machine.FetchString();
}

template <Stimulus::Mode mode>
constexpr auto stim = Send<mode, &ZELKMachine::ownr, true, FetchStim>;
template <Stimulus::Mode mode>
constexpr auto urge = Send<mode, &ZELKMachine::targ, true, FetchUrge>;
template <Stimulus::Mode mode>
constexpr auto sway = Send<mode, &ZELKMachine::ownr, true, FetchSway>;
template <Stimulus::Mode mode>
constexpr auto ordr = Send<mode, &ZELKMachine::targ, false, FetchOrdr>;

const RegisterHandlers registration = {
    {"STIM SHOU", stim<Stimulus::Hear>},  {"STIM SIGN", stim<Stimulus::See>},
    {"STIM TACT", stim<Stimulus::Touch>}, {"STIM WRIT", stim<Stimulus::OneCreature>},
    {"URGE SHOU", urge<Stimulus::Hear>},  {"URGE SIGN", urge<Stimulus::See>},
    {"URGE TACT", urge<Stimulus::Touch>}, {"URGE WRIT", urge<Stimulus::OneCreature>},
    {"SWAY SHOU", sway<Stimulus::Hear>},  {"SWAY SIGN", sway<Stimulus::See>},
    {"SWAY TACT", sway<Stimulus::Touch>}, {"SWAY WRIT", sway<Stimulus::OneCreature>},
    {"ORDR SHOU", ordr<Stimulus::Hear>},  {"ORDR SIGN", ordr<Stimulus::See>},
    {"ORDR TACT", ordr<Stimulus::Touch>}, {"ORDR WRIT", ordr<Stimulus::OneCreature>},
};

}  // namespace
