/*
 * Carries a stimulus through to its effects on the creature. StimulateFromGene completes a copy of
 * a table entry and hands it to ProcessStimulus, where stimuli sent directly also enter. There the
 * life state decides whether it is applied, halved, dropped or only wakes the creature. Speech,
 * attention, decision and up to four chemicals follow, and a chemical behind a drive may also feed
 * the lobes for learning. A working copy is changed on the way, while the original is kept for the
 * record.
 */
#include <algorithm>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "creature/AgentCategories.h"
#include "creature/brain/Brain.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/CreatureFacultyInterface.h"
#include "creature/CreatureMonitor.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/faculties/MotorFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "creature/language/SentenceParser.h"
#include "world/World.h"

namespace {

// What became of a change that a drive might learn from.
enum ChemicalOutcome : int32_t {
    // These numbers go into the record of the monitor. A 0 there means that nothing was applied in
    // that slot.
    ChangedByFeature = 1,  // past the drives
    ChangedSilently = 2,
    NoDrive = 3,
    NoSource = 4,
    LearntAwake = 5,
    LearntAsleep = 6,
    OtherAction = 7,
    OtherThing = 8,
    OtherActionAndThing = 9,
};

Classifier GetKind(const AgentHandle& agent) {
    return agent.IsValid() ? agent.AsAgent().GetClassifier() : Classifier();
}

}  // namespace

void SensoryFaculty::StimulateFromGene(const AgentHandle& source, int32_t number, int32_t action, float strength,
                                       bool silent) {
    if (uint32_t(number) >= stimuli.size()) return;
    // A copy, so that source, strength and noun of this one event do not change the entry that the
    // genes made.
    Stimulus stimulus = stimuli[size_t(number)];
    stimulus.number = number;
    stimulus.source = source;
    stimulus.action = action;
    stimulus.strength = strength;
    stimulus.silent = silent;
    stimulus.creature = agent->GetSelfHandle();
    // The noun becomes the category of the source only if another agent caused it; otherwise the
    // one in the table stays. A source that is gone gives -1.
    if ((stimulus.features & Stimulus::ConcernsSource) && !(source == agent->GetSelfHandle()))
        stimulus.noun = GetCategoryOfAgent(source);
    ProcessStimulus(stimulus);
}

void SensoryFaculty::ProcessStimulus(const Stimulus& original, CreatureNames* names) {
    if (creature->GetLifeFaculty().IsDead()) return;
    Stimulus stimulus = original;
    constexpr uint8_t scales = Stimulus::ScalesWithStrength | Stimulus::ConcernsSource;
    // Both features are needed for scaling. At strength 2 a significance of 0.4 becomes 0.8 and
    // one of 0.6 becomes 1. The clamp also means that a scaled stimulus can never force attention
    // or a decision below, which takes more than 1.
    if ((stimulus.features & scales) == scales) {
        stimulus.significance = std::clamp(stimulus.significance * stimulus.strength, 0.0f, 1.0f);
        stimulus.intensity = std::clamp(stimulus.intensity * stimulus.strength, 0.0f, 1.0f);
    }
    // Not a mere question: it can wake the creature, so it must be called once for each stimulus.
    const Outcome outcome = GetOutcome(stimulus);
    std::array<AppliedChemical, 4> chemicals;
    // A stimulus that wakes the creature has no other effect. The record gets four empty slots.
    if (outcome == Dropped || outcome == WokenUp) return RecordStimulus(original, stimulus, outcome, chemicals);
    if (outcome == HalfApplied) {
        // Only these two are halved; the chemicals keep their full amounts. It happens before the
        // test for forcing, so 1.5 becomes 0.75 and no longer forces, while 3 still does.
        stimulus.significance /= 2;
        stimulus.intensity /= 2;
    }

    // Its own words and those without a living source are not heard as speech.
    if (!stimulus.text.empty() && stimulus.source.IsValid() && !(stimulus.source == agent->GetSelfHandle())) {
        CreatureNames ownNames;
        HandleSpeech(stimulus, names ? *names : ownNames);
    }

    Brain& brain = creature->GetBrain();
    MotorFaculty& motor = creature->GetMotorFaculty();
    // Above 1 the noun is forced on the motor faculty instead of going to the lobe. Exactly 1 is
    // still an ordinary input.
    if (stimulus.significance > 1)
        motor.forcedAttention = stimulus.noun;
    else
        brain.AddLobeInput("noun", stimulus.noun, stimulus.significance);
    // The verb is the number of an action script: forcedDecision takes it as it is, but the lobe
    // needs it turned into a neuron.
    if (stimulus.intensity > 1)
        motor.forcedDecision = stimulus.verb;
    else
        brain.AddLobeInput("verb", Brain::ActionScriptToNeuron(stimulus.verb), stimulus.intensity);

    const Classifier kind = GetKind(stimulus.source);
    // Has to live until the loop below is done, so that those changes count as caused by this
    // stimulus.
    const ChemicalSourceScope scope(monitor, ChemicalSource::FromStimulus, stimulus.number, kind.Family(), kind.Genus(),
                                    kind.Species());
    for (size_t slot = 0; slot < chemicals.size(); ++slot)
        if (stimulus.chemicals[slot] != 0) chemicals[slot] = ApplyChemical(stimulus, slot);
    RecordStimulus(original, stimulus, outcome, chemicals);
}

// Only the awake take notice of everything.
SensoryFaculty::Outcome SensoryFaculty::GetOutcome(const Stimulus& stimulus) {
    LifeFaculty& life = creature->GetLifeFaculty();
    const LifeFaculty::LifeState state = life.GetLifeState();
    if (state == LifeFaculty::Awake || state == LifeFaculty::Zombie) return Applied;
    // Tested before the name, so a stimulus that acts during sleep is applied at half and does not
    // wake the creature, even if it contains its name.
    if (stimulus.features & Stimulus::ActsAsleep) return HalfApplied;
    const bool isSleeping = state == LifeFaculty::Asleep || state == LifeFaculty::Dreaming;
    // Only real sleep can be ended by the name. In any other state that is not awake the stimulus
    // is dropped.
    if (!isSleeping || !HearsOwnName(stimulus.text)) return Dropped;
    life.SetAsleep(false);
    return WokenUp;
}

SensoryFaculty::AppliedChemical SensoryFaculty::ApplyChemical(const Stimulus& stimulus, size_t slot) {
    Biochemistry& chemistry = creature->GetBiochemistry();
    AppliedChemical applied;
    applied.chemical = stimulus.chemicals[slot];
    // Strength may enlarge the amount only up to a full change: 0.6 at strength 2 gives 1, not
    // 1.2.
    applied.amount = std::clamp(stimulus.amounts[slot] * stimulus.strength, -1.0f, 1.0f);
    const float before = chemistry.GetConcentration(applied.chemical);
    // The slots have consecutive bits, starting with DirectChemical for slot 0.
    const bool isDirect = stimulus.features & (Stimulus::DirectChemical << slot);
    if (isDirect || stimulus.silent) {
        chemistry.AddConcentration(applied.chemical, applied.amount);
        // Nothing is learnt on this path; the drive is looked up only for the record.
        const auto drive = std::ranges::find(driveChemicals, applied.chemical);
        applied.result = {isDirect ? ChangedByFeature : ChangedSilently,
                          drive == driveChemicals.end() ? -1 : int32_t(drive - driveChemicals.begin()), -1, -1};
    } else {
        applied.result = ApplyStimulusChemical(applied.chemical, applied.amount, stimulus.action, stimulus.source);
    }
    // Measured from the chemistry, so the record can show both the amount asked for and the change
    // that came of it.
    applied.change = chemistry.GetConcentration(applied.chemical) - before;
    return applied;
}

SensoryFaculty::ChemicalResult SensoryFaculty::ApplyStimulusChemical(int32_t chemical, float amount, int32_t action,
                                                                     const AgentHandle& source) {
    // The chemical changes before any test, so every return below skips only the learning. A
    // caller must not add the amount itself.
    if (chemical != 0) creature->GetBiochemistry().AddConcentration(chemical, amount);
    const auto found = std::ranges::find(driveChemicals, chemical);
    if (found == driveChemicals.end()) return {NoDrive, -1, -1, action};
    const auto drive = int32_t(found - driveChemicals.begin());
    if (!source.IsValid()) return {NoSource, drive, -1, action};

    const bool isAwake = creature->GetLifeFaculty().IsAwake();
    const int32_t expected = theAgentCategories.GetExpectedScript(creature->GetMotorFaculty().decision);
    // What the creature itself or the pointer causes is exempt from the test below and is learnt
    // from directly.
    const bool isOther = !(source == agent->GetSelfHandle()) && !source.IsPointerAgent();
    if (isAwake && isOther && theWorld->gameVariables.GetInteger("engine_synchronous_learning") == 1) {
        // It learns only from what it has done itself.
        const bool isExpected = action != -1 && expected != -1 && action == expected;
        // The action must match the script of its current decision, and -1 on either side never
        // matches. The source must also be what it attends to: the right action on another agent
        // gives OtherThing, a wrong one on the right agent OtherAction.
        const bool isIt = source == creature->GetItAgent();
        if (!isExpected) return {isIt ? OtherAction : OtherActionAndThing, drive, expected, action};
        if (!isIt) return {OtherThing, drive, expected, action};
    }
    // The amount keeps its sign, so a falling drive gives a negative input. Awake it goes to one
    // lobe, otherwise to another, at the neuron of the drive.
    creature->GetBrain().AddLobeInput(isAwake ? "resp" : "prox", drive, amount);
    return {isAwake ? LearntAwake : LearntAsleep, drive, expected, action};
}

void SensoryFaculty::RecordStimulus(const Stimulus& stimulus, const Stimulus& applied, Outcome outcome,
                                    const std::array<AppliedChemical, 4>& chemicals) const {
    if (!monitor) return;
    const Classifier kind = GetKind(stimulus.source);
    const uint32_t source = stimulus.source.IsValid() ? stimulus.source.AsAgent().uniqueId : 0;
    // The order is the format of the event: 16 fields here, then 7 for each of the 4 chemicals, 44
    // in all. Significance and intensity are as sent; the last two flags tell whether the values
    // left after scaling and halving exceed 1.
    std::vector<CreatureMonitor::Field> fields = {stimulus.number,
                                                  source,
                                                  kind.Family(),
                                                  kind.Genus(),
                                                  kind.Species(),
                                                  stimulus.action,
                                                  stimulus.noun,
                                                  stimulus.significance,
                                                  stimulus.verb,
                                                  stimulus.intensity,
                                                  int32_t(stimulus.features),
                                                  stimulus.strength,
                                                  stimulus.silent,
                                                  int32_t(outcome),
                                                  applied.significance > 1,
                                                  applied.intensity > 1};
    // Unused slots are written too, with their defaults, so that the record has the same length
    // for every outcome.
    for (const AppliedChemical& change : chemicals)
        fields.insert(fields.end(), {change.chemical, change.amount, change.change, change.result.outcome,
                                     change.result.drive, change.result.expectedAction, change.result.action});
    monitor->Record(CreatureMonitor::StimulusEvent, fields.data(), fields.size());
}
