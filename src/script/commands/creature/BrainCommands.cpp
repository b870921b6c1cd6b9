/*
 * Lets scripts set single values in a creature's brain, and writes its lobes and tracts as bytes.
 * The setters find the component and the place in it, check the new value, and store it only when
 * all of that has passed. The commands for a single lobe, tract, neuron or dendrite collect its
 * bytes in a string and write it with an end mark. DMPB announces sizes that are constants here,
 * so whoever changes what a dump holds must change them too.
 */
#include <cmath>
#include <ostream>

#include "creature/brain/Brain.h"
#include "creature/Creature.h"
#include "script/commands/creature/BrainDump.h"
#include "script/commands/Handlers.h"

// Single values of a brain set by hand, and its parts as bytes for tools that show them.
namespace {

// --- Finding things by their numbers ---

// A run error when the number is none of a place in the container.
template <typename Container>
auto& GetPlace(Container& container, int32_t number, RunError error) {
    // The negative case must be out before the conversion to size_t. With 3 places, the numbers 0
    // to 2 pass. The error comes from the caller, so each command reports its own.
    if (number < 0 || size_t(number) >= container.size()) ThrowRunError(error);
    return container[size_t(number)];
}

// No value of a brain leaves this range.
void CheckValue(float value, RunError error) {
    // Written as a negation because of NaN, for which each comparison is false: it is refused
    // here, while a test for more than 1 would let it pass. Both -1 and 1 are allowed.
    if (!(std::fabs(value) <= 1)) ThrowRunError(error);
}

// --- Setting ---

// The number of a lobe or tract, of something in it, of a value of that, and the new value.
struct StateOperands {
    explicit StateOperands(ZELKMachine& machine)
        : component(machine.FetchInteger()),
          item(machine.FetchInteger()),
          state(machine.FetchInteger()),
          value(machine.FetchFloat()) {}

    // The fields are initialised in the order in which they stand here, and each fetches one
    // operand. Another order would mix up the operands, whatever the constructor's list says.
    int32_t component;
    int32_t item;
    int32_t state;
    float value;
};

void Command_BRN_SETN(ZELKMachine& machine) {
    const StateOperands operands(machine);
    const auto creature = GetTargetCreature(machine);
    constexpr RunError error = RunError::CannotSetNeuron;
    // A wrong lobe, neuron, state or value all give the same error, so a script cannot tell from
    // it which operand was wrong.
    Lobe& lobe = *GetPlace(creature->GetBrain().GetLobes(), operands.component, error);
    float& state = GetPlace(GetPlace(lobe.neurons, operands.item, error).states, operands.state, error);
    CheckValue(operands.value, error);
    state = operands.value;
}

void Command_BRN_SETD(ZELKMachine& machine) {
    const StateOperands operands(machine);
    const auto creature = GetTargetCreature(machine);
    constexpr RunError error = RunError::CannotSetDendrite;
    Tract& tract = *GetPlace(creature->GetBrain().GetTracts(), operands.component, error);
    float& weight = GetPlace(GetPlace(tract.dendrites, operands.item, error).weights, operands.state, error);
    // The last check before the only write, so a refused command leaves the weight as it was.
    CheckValue(operands.value, error);
    weight = operands.value;
}

// The lines of the rule of initialisation, then those of the other one.
template <typename Component>
void SetRuleValue(ZELKMachine& machine, const std::vector<Component*>& (Brain::*getComponents)() const,
                  RunError error) {
    const int32_t number = machine.FetchInteger();
    const int32_t line = machine.FetchInteger();
    const float value = machine.FetchFloat();
    const auto creature = GetTargetCreature(machine);
    // The pointer to a member function chooses between lobes and tracts, which lets SETL and SETT
    // share all the checks.
    Component& component = *GetPlace((creature->GetBrain().*getComponents)(), number, error);
    // Both rules are numbered as one list: line EntryCount is the first line of the second rule,
    // and 2 * EntryCount is the first number refused.
    if (line < 0 || line >= 2 * SVRule::EntryCount) ThrowRunError(error);
    CheckValue(value, error);
    component.SetRuleValue(line, value);
}
void Command_BRN_SETL(ZELKMachine& machine) {
    SetRuleValue(machine, &Brain::GetLobes, RunError::CannotSetLobeRule);
}
void Command_BRN_SETT(ZELKMachine& machine) {
    SetRuleValue(machine, &Brain::GetTracts, RunError::CannotSetTractRule);
}

// --- Writing ---

void AppendRule(std::string& dump, const SVRule& rule) {
    for (int32_t number = 0; number < SVRule::EntryCount; ++number) {
        const SVRule::Entry& entry = rule.GetEntry(number);
        // The loop variable makes each of the three a number of 32 bits, whatever type the entry
        // keeps it in.
        for (const int32_t value : {entry.opcode, entry.operandType, entry.operandIndex}) AppendBytes(dump, value);
        AppendBytes(dump, entry.value);
    }
}

void AppendNeuron(std::string& dump, const Lobe& lobe, int32_t number) {
    // The inputs lie beside the neurons under the same numbers. Nothing is checked here: DumpLobe
    // counts within the lobe, and DMPN tests the number beforehand.
    const Neuron& neuron = lobe.neurons[size_t(number)];
    AppendBytes(dump, lobe.inputs[size_t(number)]);
    AppendBytes(dump, neuron.id);
    AppendBytes(dump, neuron.states);
}

std::string DumpLobe(const Lobe& lobe) {
    std::string dump;
    for (const int32_t value : {lobe.id, lobe.GetSpareIndex(), lobe.token, lobe.updateTime, lobe.x, lobe.y, lobe.width,
                                lobe.height, lobe.red, lobe.green, lobe.blue, lobe.tissue})
        AppendBytes(dump, value);
    AppendRule(dump, lobe.initRule);
    AppendRule(dump, lobe.updateRule);
    for (int32_t neuron = 0; neuron < lobe.GetNeuronCount(); ++neuron) AppendNeuron(dump, lobe, neuron);
    // Comes after the neurons, so its place in the dump depends on how many there are.
    AppendBytes(dump, lobe.initRuleAlways);
    return dump;
}

std::string DumpTract(const Tract& tract) {
    std::string dump;
    AppendBytes(dump, tract.id);
    AppendBytes(dump, tract.updateTime);
    for (const Tract::End* const end : {&tract.source, &tract.destination}) {
        for (const int32_t value : {end->lobe->id, end->first, end->last}) AppendBytes(dump, value);
        // A single byte, unlike the three numbers before it.
        AppendBytes(dump, uint8_t(end->dendriteCount));
    }
    AppendBytes(dump, tract.migratory);
    AppendBytes(dump, tract.randomCount);
    AppendRule(dump, tract.initRule);
    AppendRule(dump, tract.updateRule);
    // The count stands before the dendrites, so a reader knows how many follow before the last
    // value.
    AppendBytes(dump, int32_t(tract.dendrites.size()));
    for (const Dendrite& dendrite : tract.dendrites) AppendDendrite(dump, dendrite);
    AppendBytes(dump, tract.initRuleAlways);
    return dump;
}

void Write(ZELKMachine& machine, const std::string& dump) {
    GetOutput(machine) << dump << brainDumpEnd;
}

// How many lobes and tracts there are, and how many bytes each of their dumps takes without its end.
void Command_BRN_DMPB(ZELKMachine& machine) {
    // These must fit what DumpLobe, AppendNeuron and DumpTract write. The twelve numbers at the
    // start of a lobe take 48 of the 561 bytes; the rest is for its two rules and the last flag. A
    // lobe with 10 neurons is announced with 561 + 40 * 10 = 961.
    constexpr size_t lobeSize = 561, neuronSize = 40, tractSize = 553;
    const auto creature = GetTargetCreature(machine);
    std::ostream& output = GetOutput(machine);
    const Brain& brain = creature->GetBrain();
    std::string text;
    // Each number is written in digits and ended by a zero byte, so 961 takes four bytes.
    const auto append = [&](size_t number) { text += std::to_string(number) + '\0'; };
    append(brain.GetLobes().size());
    append(brain.GetTracts().size());
    // The sizes follow the order of the containers, so the position of a size is also the number
    // that DMPL or DMPT takes.
    for (const Lobe* const lobe : brain.GetLobes()) append(lobeSize + neuronSize * lobe->neurons.size());
    for (const Tract* const tract : brain.GetTracts()) append(tractSize + dendriteDumpSize * tract->dendrites.size());
    // The text is a std::string and is written by its length, so the zero bytes in it go out as
    // well.
    output << text << "END DUMP V1.1";
}

void Command_BRN_DMPL(ZELKMachine& machine) {
    const auto creature = GetTargetCreature(machine);
    // The stream is not used here. The call puts whatever GetOutput checks ahead of reading the
    // number.
    GetOutput(machine);
    const int32_t number = machine.FetchInteger();
    Write(machine, DumpLobe(*GetPlace(creature->GetBrain().GetLobes(), number, RunError::NoLobe)));
}
void Command_BRN_DMPT(ZELKMachine& machine) {
    const auto creature = GetTargetCreature(machine);
    GetOutput(machine);
    const int32_t number = machine.FetchInteger();
    Write(machine, DumpTract(*GetPlace(creature->GetBrain().GetTracts(), number, RunError::NoTract)));
}

void Command_BRN_DMPN(ZELKMachine& machine) {
    const int32_t number = machine.FetchInteger();
    const int32_t neuron = machine.FetchInteger();
    const auto creature = GetTargetCreature(machine);
    GetOutput(machine);
    const Lobe& lobe = *GetPlace(creature->GetBrain().GetLobes(), number, RunError::NoNeuron);
    // Called only for its check, since AppendNeuron takes the number as it is.
    GetPlace(lobe.neurons, neuron, RunError::NoNeuron);
    std::string dump;
    AppendNeuron(dump, lobe, neuron);
    Write(machine, dump);
}
void Command_BRN_DMPD(ZELKMachine& machine) {
    const int32_t number = machine.FetchInteger();
    const int32_t dendrite = machine.FetchInteger();
    const auto creature = GetTargetCreature(machine);
    GetOutput(machine);
    const Tract& tract = *GetPlace(creature->GetBrain().GetTracts(), number, RunError::NoDendrite);
    std::string dump;
    // A wrong number throws before Write is reached, so no part of a dump goes out.
    AppendDendrite(dump, GetPlace(tract.dendrites, dendrite, RunError::NoDendrite));
    Write(machine, dump);
}

const RegisterHandlers registration = {
    {"BRN: SETN", Command_BRN_SETN}, {"BRN: SETD", Command_BRN_SETD}, {"BRN: SETL", Command_BRN_SETL},
    {"BRN: SETT", Command_BRN_SETT}, {"BRN: DMPB", Command_BRN_DMPB}, {"BRN: DMPL", Command_BRN_DMPL},
    {"BRN: DMPT", Command_BRN_DMPT}, {"BRN: DMPN", Command_BRN_DMPN}, {"BRN: DMPD", Command_BRN_DMPD},
};

}  // namespace
