/*
 * Answers tools that watch a creature's mind. A monitor on the creature can be opened and shut,
 * and its events and chemicals read; a creature without one still gives an answer, written by
 * static functions of CreatureMonitor. The instincts and stored responses come straight from the
 * brain and need no monitor. All handlers work on the creature in TARG, and those that give text
 * write it to the script's output.
 */
#include <algorithm>
#include <limits>

#include "creature/brain/Brain.h"
#include "creature/brain/Instinct.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/Creature.h"
#include "creature/CreatureMonitor.h"
#include "script/commands/Handlers.h"
#include "script/machine/ResponseStream.h"

// A creature's mind for tools that watch it: texts of fields, each of which ends with "|".
namespace {

using Field = CreatureMonitor::Field;

// --- The observer ---

void Command_MON_OPEN(ZELKMachine& machine) {
    GetTargetCreature(machine)->OpenMonitor();
}
void Command_MON_SHUT(ZELKMachine& machine) {
    GetTargetCreature(machine)->CloseMonitor();
}
int32_t IntegerRV_MON_SESN(ZELKMachine& machine) {
    const auto creature = GetTargetCreature(machine);
    // 0 stands for a creature that nobody observes.
    return creature->monitor ? creature->monitor->GetSession() : 0;
}

// Whole events only: a tool's response has an end.
int32_t GetRoom(const std::ostream& output) {
    // The cast gives null for any other kind of stream, which then counts as having room for as
    // much as an int32_t can say.
    const auto* const response = dynamic_cast<const ResponseStream*>(&output);
    constexpr auto any = size_t(std::numeric_limits<int32_t>::max());
    // Limited before it is narrowed: a reserve of 5000000000 bytes would otherwise turn into
    // 705032704.
    return int32_t(response ? std::min(response->Reserve(), any) : any);
}

void Command_MON_EVNT(ZELKMachine& machine) {
    const int32_t cursor = machine.FetchInteger();
    const int32_t mostBytes = machine.FetchInteger();
    if (cursor < 0 || mostBytes < 0) ThrowRunError(RunError::OutOfRange);
    std::ostream& output = GetOutput(machine);
    const auto creature = GetTargetCreature(machine);
    // The cursor goes into this answer too, so the tool gets one of the usual kind and no error.
    if (!creature->monitor) return CreatureMonitor::WriteNoEvents(output, cursor);
    creature->monitor->Touch();
    // The smaller limit counts, the tool's own or what the response can still take.
    creature->monitor->WriteEvents(output, cursor, std::min(mostBytes, GetRoom(output)));
}

void Command_MON_CHEM(ZELKMachine& machine) {
    constexpr int32_t all = -1;
    const int32_t chemical = machine.FetchInteger();
    // Valid are -1, which asks for all chemicals, and 0 up to one less than ChemicalCount.
    if (chemical < all || chemical >= Biochemistry::ChemicalCount) ThrowRunError(RunError::NoChemical);
    std::ostream& output = GetOutput(machine);
    const auto creature = GetTargetCreature(machine);
    if (!creature->monitor) return CreatureMonitor::WriteNoChemicals(output);
    creature->monitor->Touch();
    creature->monitor->WriteChemicals(output, chemical);
}

// --- What the brain holds, observed or not ---

// In the order in which it will dream them.
void Command_MON_INSQ(ZELKMachine& machine) {
    std::ostream& output = GetOutput(machine);
    const auto creature = GetTargetCreature(machine);
    const Brain& brain = creature->GetBrain();
    const auto& instincts = brain.GetInstincts();
    // The answer is put together here and written in one go at the end, so an exception on the way
    // leaves no half of it in the output.
    std::string text = "MONINSQ1|";
    Field(brain.IsDreaming()).Print(text);
    Field(int32_t(instincts.size())).Print(text);
    // Runs from the back, because the instinct at the end of the list is the next to be dreamt.
    for (auto instinct = instincts.rbegin(); instinct != instincts.rend(); ++instinct) {
        InstinctReport report;
        (*instinct)->FillReport(report);
        // The lists of a report run in parallel, with three fields for each lobe. How many lobes
        // there are is not written, so a tool has to know that number to find where the next
        // instinct starts.
        for (size_t i = 0; i < report.lobes.size(); ++i)
            for (const Field& field :
                 {Field::Token(report.lobes[i]), Field(report.storedNeurons[i]), Field(report.neurons[i])})
                field.Print(text);
        for (const Field& field : {Field(report.decision), Field(report.drive), Field(report.amount)})
            field.Print(text);
    }
    output << text;
}

void Command_MON_KNOW(ZELKMachine& machine) {
    std::ostream& output = GetOutput(machine);
    const auto creature = GetTargetCreature(machine);
    const std::vector<Brain::StoredResponse>& responses = creature->GetBrain().GetStoredResponses();
    std::string text = "MONKNOW1|";
    // The number of responses comes first, and three fields for each of them follow. A brain
    // without any gives "MONKNOW1|0|".
    Field(int32_t(responses.size())).Print(text);
    for (const Brain::StoredResponse& response : responses)
        for (const Field& field : {Field(response.attention), Field(response.decision), Field(response.strength)})
            field.Print(text);
    output << text;
}

const RegisterHandlers registration = {
    {"MON: OPEN", Command_MON_OPEN}, {"MON: SHUT", Command_MON_SHUT}, {"MON: SESN", IntegerRV_MON_SESN},
    {"MON: EVNT", Command_MON_EVNT}, {"MON: CHEM", Command_MON_CHEM}, {"MON: INSQ", Command_MON_INSQ},
    {"MON: KNOW", Command_MON_KNOW},
};

}  // namespace
