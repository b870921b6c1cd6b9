/*
 * Counts a creature's age, leads it through its stages of life and keeps the state that tells
 * whether it is awake, asleep or dead. Update drives the ageing: a trigger locus or a lack of the
 * life chemical asks for the next stage, which begins once the creature is prepared for it and
 * otherwise waits in pendingAgeUps. Passing the last stage, like the death locus, leads through
 * DieOf to Die. Other changes of state go through SetLifeState, while Die makes its own, because
 * it runs scripts that may remove the creature midway.
 */
#include "creature/faculties/LifeFaculty.h"

#include <algorithm>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "creature/brain/Brain.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/chemistry/Loci.h"
#include "creature/Creature.h"
#include "creature/CreatureMonitor.h"
#include "creature/faculties/MotorFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "creature/histories/CreatureHistories.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "world/World.h"

namespace {

const RegisterPersistent<LifeFaculty> registration("LifeFaculty");

// Has to match how often Update is called, or ageInTicks would no longer be in ticks.
constexpr int32_t ticksBetweenUpdates = 4;
constexpr int32_t unconsciousPose = 58;
constexpr int32_t agesWithoutLife = 2;  // a bit of the setting for a fair metabolism

}  // namespace

bool LifeFaculty::Write(QuillarksArchive& archive) const {
    Faculty::Write(archive);
    archive.WriteFloatRefTarget(asleep);
    archive.WriteFloatRefTarget(dieTrigger);
    for (const float& trigger : ageTriggers) archive.WriteFloatRefTarget(trigger);
    for (const int32_t value : {sex, stage, variant, ageInTicks}) archive.Write(value);
    archive.Write(int16_t(lifeState));
    archive.Write(born);
    return true;
}

bool LifeFaculty::Read(QuillarksArchive& archive) {
    if (!Faculty::Read(archive)) return false;
    archive.ReadFloatRefTarget(asleep);
    archive.ReadFloatRefTarget(dieTrigger);
    for (float& trigger : ageTriggers) archive.ReadFloatRefTarget(trigger);
    for (int32_t* const value : {&sex, &stage, &variant, &ageInTicks}) archive.Read(*value);
    // Keeps a bad value from indexing outside ageTriggers. StageCount itself is allowed: it means
    // that the last stage is over, and Update tests for it before using the index.
    stage = std::clamp(stage, 0, StageCount);
    lifeState = LifeState(std::clamp<int16_t>(archive.Get<int16_t>(), Zombie, Dead));
    archive.Read(born);
    return true;
}

float* LifeFaculty::GetLocusAddress(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) {
    if (organ != Locus::CreatureOrgan) return nullptr;
    // Trigger n ends stage n, as Update looks only at the trigger of the present stage.
    if (tissue == Locus::Somatic && kind == ReceptorLocus && locus >= 0 && locus < StageCount)
        return &ageTriggers[size_t(locus)];
    if (tissue == Locus::Immune && locus == 0) return &dieTrigger;
    if (tissue == Locus::Sensorimotor && kind == EmitterLocus && locus == 1) return &asleep;
    return nullptr;
}

// --- Ageing ---

void LifeFaculty::Update() {
    if (!IsDead() && born) ageInTicks += ticksBetweenUpdates;
    // Dreaming gives 0 here, as only the state Asleep counts.
    asleep = lifeState == Asleep ? 1.0f : 0.0f;

    if (pendingAgeUps > 0) {
        // Until the creature is prepared, the rest of the update waits too, including the triggers
        // below.
        if (!creature->PrepareForLifeStage(stage + 1)) return;
        --pendingAgeUps;
        AgeUp();
    }
    if (stage >= StageCount) {
        // AgeUp may have caused this death a moment ago; Die then returns at once.
        DieOf(OfOldAge);
    } else if (ageTriggers[size_t(stage)] != 0 || HasRunOutOfLife()) {
        RequestAgeUp();
    }
    if (dieTrigger > 0) DieOf(OfDeathReceptor);
}

bool LifeFaculty::HasRunOutOfLife() const {
    // The setting counts by its bit: 2 and 3 have it, 1 has not. While this holds, Update keeps
    // asking for further stages, so the creature ages its way to death instead of dying on the
    // spot.
    return born && !IsDead() && (theWorld->GetMetabolicFairness() & agesWithoutLife) &&
           creature->GetBiochemistry().GetConcentration(Biochemistry::LifeChemical) < 1.0f / 255;
}

void LifeFaculty::ForceAgeing() {
    if (stage < StageCount)
        RequestAgeUp();
    else
        DieOf(OfOldAge);
}

void LifeFaculty::RequestAgeUp() {
    if (creature->PrepareForLifeStage(stage + 1))
        AgeUp();
    else if (pendingAgeUps < StageCount)
        ++pendingAgeUps;
}

// The genes of the next stage come on top of all earlier ones. Behind the last stage there is only death.
void LifeFaculty::AgeUp() {
    ++stage;
    creature->ReadFromGenome();
    // Stage was raised above, so going from 2 to 3 records 2 and 3.
    if (monitor) monitor->Record(CreatureMonitor::AgeingEvent, {stage - 1, stage});
    theWorld->GetHistories().GetHistory(creature->GetMoniker()).AddEvent(LifeEvent::Aged);
    if (stage >= StageCount) DieOf(OfOldAge);
}

// --- Waking, sleeping, dying ---

void LifeFaculty::SetAsleep(bool isAsleep) {
    // Neither a zombie nor a dead creature can be put to sleep or woken. Waking does nothing to an
    // unconscious one either.
    if (lifeState == Zombie || IsDead()) return;
    if (isAsleep)
        SetLifeState(Asleep);
    else if (lifeState == Asleep || lifeState == Dreaming)
        SetLifeState(Awake);
}

void LifeFaculty::SetLifeState(LifeState state) {
    const LifeState previous = lifeState;
    if (state == previous) return;
    if (previous == Awake) AbandonDecision();
    if (state == Unconscious) {
        agent->StopAllScripts();
        agent->ShowPose(unconsciousPose, 0);
    }
    if (state == Awake && (previous == Asleep || previous == Dreaming)) {
        creature->GetMotorFaculty().involuntaryAction = -1;
        agent->StopAllScripts();
    }
    if (state == Dreaming) creature->GetBrain().SetDreaming(true);
    if (previous == Dreaming) creature->GetBrain().SetDreaming(false);
    lifeState = state;
    // Takes the new state from lifeState, so it must follow the assignment.
    RecordLifeState(previous);
}

void LifeFaculty::AbandonDecision() {
    creature->GetMotorFaculty().decision = -1;
    creature->SetItIgnored(true);
    creature->StopAnimation();
}

void LifeFaculty::RecordLifeState(LifeState previous) const {
    if (!monitor) return;
    // A cause lent by DieOf goes first; a negative one means none, and then it counts whether a
    // script is running.
    const int32_t cause = monitor->lifeStateCause >= 0 ? monitor->lifeStateCause : CreatureMonitor::IsScriptRunning();
    monitor->Record(CreatureMonitor::LifeStateEvent, {int32_t(previous), int32_t(lifeState), cause});
}

void LifeFaculty::DieOf(Cause cause) {
    // RecordLifeState finds the cause in the monitor, so it is put there just for the length of
    // Die.
    const int32_t previousCause = monitor ? std::exchange(monitor->lifeStateCause, cause) : -1;
    Die();
    if (monitor) monitor->lifeStateCause = previousCause;
}

void LifeFaculty::Die() {
    if (IsDead()) return;
    const AgentHandle self = agent->GetSelfHandle();
    creature->StopBeingLed();
    if (const AgentHandle carrier = agent->GetCarrier(); carrier.IsValid()) carrier.AsAgent().Drop(self);
    // These run scripts.
    if (!self.IsValid() || IsDead()) return;

    const AgentHandle& pointer = GetAgentManager().GetPointer();
    for (const AgentHandle& handle : GetAgentManager().GetCreatures()) {
        if (!handle.IsCreature()) continue;
        auto& acquaintances = handle.AsCreature().GetSensoryFaculty().acquaintances;
        const auto known = std::ranges::find(acquaintances, self, &SensoryFaculty::Acquaintance::agent);
        // The entry that stood for the dead one now holds the pointer, so looking up the dead
        // creature finds nothing.
        if (known != acquaintances.end()) *known = {pointer, "", 0};
    }

    const LifeState previous = lifeState;
    if (previous == Awake) AbandonDecision();
    if (previous == Dreaming) creature->GetBrain().SetDreaming(false);
    // Set before the script of dying runs, so that a call of Die from there returns at once.
    lifeState = Dead;
    RecordLifeState(previous);
    agent->StopAllScripts();
    agent->ExecuteScriptForEventFromAgent(ScriptEvent::Die, self, ZELKVar(), ZELKVar());
    // That script may have removed the creature, which the next lines still need.
    if (!self.IsValid()) return;
    creature->SetEyesOpen(0);
    theWorld->GetHistories().GetHistory(creature->GetMoniker()).AddEvent(LifeEvent::Died);
}
