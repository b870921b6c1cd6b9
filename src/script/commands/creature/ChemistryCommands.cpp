/*
 * Lets scripts read and change the chemicals, drives, life state, loci and organs of the target
 * creature. A handler takes its operands from the machine, resolves the target and passes the work
 * on to the biochemistry, the senses or the life faculty. With an observer attached, CHEM and DRIV
 * compare the concentration before and after the change and record the difference under the
 * running script's classifier. A chemical out of range is an error in CHEM but ignored in DRIV,
 * while a bad organ number means a random organ to INJR and -1 from ORGI and ORGF.
 */
#include <cmath>

#include "common/Random.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/chemistry/Organ.h"
#include "creature/Creature.h"
#include "creature/CreatureMonitor.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "script/commands/Handlers.h"

// Chemicals, organs, and life as it hangs on them. An observer of the creature hears which script has changed what.
namespace {

// The kind of script that runs.
Classifier GetScriptKind(const ZELKMachine& machine) {
    // A machine may have no script. The default classifier then stands in, so that callers can
    // read its four parts without a test of their own.
    const MacroScript* const script = machine.GetScript();
    return script ? script->GetClassifier() : Classifier();
}

// --- Chemicals ---

void CheckChemical(int32_t chemical) {
    if (chemical < 0 || chemical >= Biochemistry::ChemicalCount) ThrowRunError(RunError::NoChemical);
}

// Chemical 0 passes CheckChemical as a valid number, but adding to it does nothing.
void AdjustChemical(Biochemistry& chemistry, int32_t chemical, float adjustment) {
    if (chemical != 0) chemistry.AddConcentration(chemical, adjustment);
}

// Scripts use this on whatever is there: only creatures take notice.
void Command_CHEM(ZELKMachine& machine) {
    const int32_t chemical = machine.FetchInteger();
    const float adjustment = machine.FetchFloat();
    // Both operands are already fetched here, so a target that is no creature ends the command
    // with nothing left unread. It also ends it before the chemical is checked: a bad number is an
    // error only for creatures.
    if (!machine.targ.IsCreature()) return;
    CheckChemical(chemical);
    const auto creature = GetTargetCreature(machine);
    Biochemistry& chemistry = creature->GetBiochemistry();
    CreatureMonitor* const monitor = creature->monitor.get();
    // Without an observer nobody needs the source or the old value, so the change is made at once.
    if (!monitor) return AdjustChemical(chemistry, chemical, adjustment);

    const CreatureMonitor::ScriptScope scriptScope(machine);
    const Classifier kind = GetScriptKind(machine);
    // Has to live until the end of the function, so that the change below happens inside it.
    const ChemicalSourceScope sourceScope(monitor, ChemicalSource::ChemicalCommand, kind.Family(), kind.Genus(),
                                          kind.Species(), kind.Event());
    // The event carries the wanted and the real change: if an adjustment of 0.3 takes the chemical
    // from 0.9 to 1.0, it records 0.3 and 0.1.
    const float before = chemistry.GetConcentration(chemical);
    AdjustChemical(chemistry, chemical, adjustment);
    if (chemical != 0)
        monitor->Record(CreatureMonitor::ChemicalEvent,
                        {chemical, adjustment, chemistry.GetConcentration(chemical) - before});
}
// Unlike the command, this has no quiet way out for other targets, and the chemical is checked
// before the target is resolved.
float FloatRV_CHEM(ZELKMachine& machine) {
    const int32_t chemical = machine.FetchInteger();
    CheckChemical(chemical);
    return GetTargetCreature(machine)->GetBiochemistry().GetConcentration(chemical);
}

// The creature learns from the change, as if the script's owner had caused it.
void Command_DRIV(ZELKMachine& machine) {
    const int32_t drive = machine.FetchInteger();
    const float adjustment = machine.FetchFloat();
    // NaN is dropped here, before it can get into a concentration or into what the creature
    // learns.
    if (!machine.targ.IsCreature() || std::isnan(adjustment)) return;
    const auto creature = GetTargetCreature(machine);
    SensoryFaculty& senses = creature->GetSensoryFaculty();
    // Scripts count drives, the biochemistry counts chemicals. A drive that leads to no valid
    // chemical ends the command without an error.
    const int32_t chemical = senses.GetDriveChemical(drive);
    if (chemical < 0 || chemical >= Biochemistry::ChemicalCount) return;

    const CreatureMonitor::ScriptScope scriptScope(machine);
    const Classifier kind = GetScriptKind(machine);
    CreatureMonitor* const monitor = creature->monitor.get();
    const ChemicalSourceScope sourceScope(monitor, ChemicalSource::DriveCommand, kind.Family(), kind.Genus(),
                                          kind.Species(), kind.Event());
    const Biochemistry& chemistry = creature->GetBiochemistry();
    const float before = chemistry.GetConcentration(chemical);
    // The event number and the script's owner go along, so that the senses can tie the change to
    // an action and an agent. The result serves only the observer's record.
    const SensoryFaculty::ChemicalResult result =
        senses.ApplyStimulusChemical(chemical, adjustment, kind.Event(), machine.ownr);
    if (monitor)
        monitor->Record(CreatureMonitor::DriveEvent,
                        {drive, chemical, adjustment, chemistry.GetConcentration(chemical) - before, result.outcome,
                         result.drive, result.expectedAction, result.action});
}

// --- Life ---

void Command_INJR(ZELKMachine& machine) {
    const auto creature = GetTargetCreature(machine);
    int32_t number = machine.FetchInteger();
    const float tenths = machine.FetchFloat();
    const Biochemistry& chemistry = creature->GetBiochemistry();
    const int32_t count = chemistry.GetOrganCount();
    // Has to come before the random choice, which would otherwise get the range 0 to -1.
    if (count == 0) return;
    // With 5 organs, 0 to 4 name one of them; -1 or 5 leaves the choice to chance.
    if (number < 0 || number >= count) number = RandomInteger(0, count - 1);
    Organ& organ = chemistry.GetOrgan(number);
    // The injury is measured against the initial life force, not against what is left: 5 tenths of
    // an initial 0.8 injure by 0.4, however weak the organ is by now.
    if (!std::isnan(tenths)) organ.Injure(tenths * organ.initialLifeForce / 10);
}

void Command_DEAD(ZELKMachine& machine) {
    // Opened before the death, so that what Die sets off still falls within this script's scope.
    const CreatureMonitor::ScriptScope scope(machine);
    const auto creature = GetTargetCreature(machine);
    creature->GetLifeFaculty().Die();
}
int32_t IntegerRV_DEAD(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetLifeFaculty().IsDead();
}

void Command_DREA(ZELKMachine& machine) {
    const bool dreams = machine.FetchInteger() != 0;
    const CreatureMonitor::ScriptScope scope(machine);
    const auto creature = GetTargetCreature(machine);
    LifeFaculty& life = creature->GetLifeFaculty();
    const LifeFaculty::LifeState state = life.GetLifeState();
    // Keeps the dead and zombies as they are; the branch below would otherwise set them dreaming.
    if (state == LifeFaculty::Zombie || state == LifeFaculty::Dead) return;
    // A value other than 0 asks for dreaming from whatever state is left, even from waking. 0 only
    // takes a dreamer back to sleep and leaves other states alone.
    if (dreams)
        life.SetLifeState(LifeFaculty::Dreaming);
    else if (state == LifeFaculty::Dreaming)
        life.SetLifeState(LifeFaculty::Asleep);
}
int32_t IntegerRV_DREA(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetLifeFaculty().GetLifeState() == LifeFaculty::Dreaming;
}

// --- Loci ---

struct LocusOperand {
    // Held together with the address, which was got from this creature and is used after
    // FetchLocus has returned.
    HeldAgent<Creature> creature;
    float* address;
};
LocusOperand FetchLocus(ZELKMachine& machine) {
    const int32_t kind = machine.FetchInteger();
    const int32_t organ = machine.FetchInteger();
    const int32_t tissue = machine.FetchInteger();
    const int32_t locus = machine.FetchInteger();
    const auto creature = GetTargetCreature(machine);
    return {creature, creature->GetLocusAddress(kind, organ, tissue, locus)};
}
void Command_LOCI(ZELKMachine& machine) {
    const LocusOperand locus = FetchLocus(machine);
    // The value stands behind the four numbers of the locus in the script, so it must be fetched
    // after them.
    const float value = machine.FetchFloat();
    if (!std::isnan(value)) *locus.address = value;
}
float FloatRV_LOCI(ZELKMachine& machine) {
    // The temporary operand lasts to the end of this expression, so the creature is still held
    // while the value is read.
    return *FetchLocus(machine).address;
}

// --- Organs ---

int32_t IntegerRV_ORGN(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetBiochemistry().GetOrganCount();
}

// Null when there is no such organ.
const Organ* GetTargetOrgan(ZELKMachine& machine, int32_t number) {
    const Biochemistry& chemistry = GetTargetCreature(machine)->GetBiochemistry();
    return number >= 0 && number < chemistry.GetOrganCount() ? &chemistry.GetOrgan(number) : nullptr;
}
int32_t IntegerRV_ORGI(ZELKMachine& machine) {
    const int32_t number = machine.FetchInteger();
    const int32_t data = machine.FetchInteger();
    const Organ* const organ = GetTargetOrgan(machine, number);
    // -1 sets a missing organ or an unknown data number apart from a true count of 0.
    if (!organ || data < 0 || data > 2) return -1;
    return data == 0 ? organ->receptorCount : int32_t(data == 1 ? organ->emitters.size() : organ->reactions.size());
}
float FloatRV_ORGF(ZELKMachine& machine) {
    const int32_t number = machine.FetchInteger();
    const int32_t data = machine.FetchInteger();
    const Organ* const organ = GetTargetOrgan(machine, number);
    return organ && data >= 0 && data < Organ::DataCount ? organ->GetData(data) : -1;
}

// A word may stand twice, once as a command and once as a value. The two handlers differ in their
// signatures.
const RegisterHandlers registration = {
    {"CHEM", Command_CHEM}, {"CHEM", FloatRV_CHEM},   {"DRIV", Command_DRIV},   {"INJR", Command_INJR},
    {"DEAD", Command_DEAD}, {"DEAD", IntegerRV_DEAD}, {"DREA", Command_DREA},   {"DREA", IntegerRV_DREA},
    {"LOCI", Command_LOCI}, {"LOCI", FloatRV_LOCI},   {"ORGN", IntegerRV_ORGN}, {"ORGI", IntegerRV_ORGI},
    {"ORGF", FloatRV_ORGF},
};

}  // namespace
