/*
 * Runs the brain for one update, awake or dreaming. Awake, the components simply run; in a dream
 * each update takes one instinct off the list, and once none are left it tests one drive after
 * another until the last ends the dream. Both kinds of dream step clear the lobes, add inputs, run
 * the components and then read which neuron "decn" has elected.
 */
#include <utility>

#include "creature/brain/Brain.h"
#include "creature/brain/BrainMonitorSink.h"
#include "creature/brain/Instinct.h"
#include "creature/brain/Lobe.h"

void Brain::AddLobeInput(std::string_view lobe, int32_t neuron, float amount) {
    GetLobe(lobe).AddInput(neuron, amount);
}

void Brain::RunComponents() {
    // The sink is shared by all brains, so the former one is put back after the run, and
    // components of another brain do not report here.
    BrainMonitorSink* const previousSink = std::exchange(BrainComponent::currentMonitorSink, monitorSink);
    for (const auto& component : components) component->Update();
    BrainComponent::currentMonitorSink = previousSink;
}

void Brain::SetSignalChemical(int32_t chemical, float level) {
    // The report carries the change, not the level: from 0 to 1 it is 1, and setting 1 again
    // reports 0.
    const float previous = std::exchange(chemicals[chemical], level);
    if (monitorSink) monitorSink->ReportChemicalChange(chemical, level - previous);
}

void Brain::SetDreaming(bool on) {
    dreaming = on;
    if (on) {
        // The levels must stand before the run, because the rules read them during it. Afterwards
        // the two swap. When a dream is switched off, both go to 0 and nothing runs.
        SetSignalChemical(dreamStartChemical, 1);
        SetSignalChemical(dreamingChemical, 0);
        RunComponents();
    }
    SetSignalChemical(dreamStartChemical, 0);
    SetSignalChemical(dreamingChemical, on ? 1.0f : 0.0f);
}

// Clears state 0 alone. The other states, and inputs not yet used, stay.
void Brain::ClearLobes() {
    for (Lobe* const lobe : lobes)
        for (Neuron& neuron : lobe->neurons) neuron.states[0] = 0;
}

void Brain::Update() {
    if (!dreaming) return RunComponents();
    // What the creature thinks of others does not change in its sleep.
    Lobe& opinions = GetLobe("forf");
    // Only state 0 is kept and put back. The number of neurons does not change in between, so the
    // indices still fit.
    std::vector<float> savedOpinions;
    for (const Neuron& neuron : opinions.neurons) savedOpinions.push_back(neuron.states[0]);
    instincts.empty() ? TestDrive() : ReplayInstinct();
    for (size_t i = 0; i < savedOpinions.size(); ++i) opinions.neurons[i].states[0] = savedOpinions[i];
}

void Brain::ReplayInstinct() {
    // It leaves the list before the run, so it is dreamt of once, but lives to the end of the
    // method for the report.
    const std::unique_ptr<Instinct> instinct = std::move(instincts.back());
    instincts.pop_back();

    ClearLobes();
    for (const Instinct::Input& input : instinct->inputs) {
        // For "verb" the instinct holds an action script, which must become a neuron first. An
        // action without one gives -1, which AddInput ignores.
        const int32_t neuron = input.lobe == "verb" ? ActionScriptToNeuron(input.neuron) : input.neuron;
        if (input.lobe == "noun") {
            AddLobeInput("visn", input.neuron, 0.1f);
            AddLobeInput("smel", input.neuron, 1);
        }
        AddLobeInput(input.lobe, neuron, 1);
    }
    AddLobeInput("verb", instinct->decision, 1);
    RunComponents();

    // An elected index is never negative, so an instinct whose decision is -1 is never reinforced.
    const int32_t decisionTaken = GetLobe("decn").GetSpareIndex();
    const bool isReinforced = decisionTaken == instinct->decision;
    if (isReinforced) {
        // An amount of -0.8 arrives as -0.4. The second run lets the components react to it while
        // the situation is still in their states.
        AddLobeInput("resp", instinct->drive, instinct->amount * 0.5f);
        RunComponents();
    }

    if (!monitorSink) return;
    InstinctReport report;
    instinct->FillReport(report);
    report.decisionTaken = decisionTaken;
    report.reinforced = isReinforced;
    report.remaining = int32_t(instincts.size());
    monitorSink->ReportInstinct(report);
}

void Brain::TestDrive() {
    const int32_t driveCount = GetLobe("driv").GetNeuronCount();
    // Without drives there is nothing to ask, and this also keeps the index below valid.
    if (testedDrive < 0 || testedDrive >= driveCount) return;
    if (storedResponses.size() < size_t(driveCount)) storedResponses.resize(size_t(driveCount));

    ClearLobes();
    // Every neuron gets the same input, so that no thing is favoured and the drive alone makes the
    // difference.
    for (float& input : GetLobe("noun").inputs) input += 0.5f;
    for (float& input : GetLobe("visn").inputs) input += 0.1f;
    AddLobeInput("driv", testedDrive, 1);
    RunComponents();

    const Lobe& decisions = GetLobe("decn");
    StoredResponse& response = storedResponses[size_t(testedDrive)];
    response = {GetLobe("attn").GetSpareIndex(), decisions.GetSpareIndex(),
                decisions.GetState(decisions.GetSpareIndex(), 0)};
    if (monitorSink)
        monitorSink->ReportDreamKnowledge(testedDrive, response.attention, response.decision, response.strength);

    if (++testedDrive == driveCount) {
        dreaming = false;
        testedDrive = 0;
    }
    // What the question has stirred up must not reach the next update.
    ClearLobes();
}
