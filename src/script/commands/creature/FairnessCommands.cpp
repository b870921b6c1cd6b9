/*
 * Reports which reactions and emitters a fair metabolism suppresses in the target creature. METS
 * gives their number and DBG: METL writes a list with one entry for each into a variable. Both go
 * through GetSuppressions, which refreshes the records first, so they describe the creature as it
 * is at the call.
 */
#include "creature/chemistry/Biochemistry.h"
#include "creature/Creature.h"
#include "script/commands/Handlers.h"

// What a fair metabolism keeps from running in a creature.
namespace {

const std::vector<SuppressionRecord>& GetSuppressions(const HeldAgent<Creature>& creature) {
    Biochemistry& chemistry = creature->GetBiochemistry();
    // Has to come before the records are read, or they could describe an earlier state.
    chemistry.RefreshFairness();
    return chemistry.GetSuppressions();
}

int32_t IntegerRV_METS(ZELKMachine& machine) {
    return int32_t(GetSuppressions(GetTargetCreature(machine)).size());
}

// --- As a list for scripts: names, each with its value behind it ---

template <typename... Values>
void Append(ZELKVar::List& list, const Values&... values) {
    (list.push_back(ZELKVar(values)), ...);
}

// Two parts, chemical 3 with amount 1 and chemical 5 with amount 2, become ((3, 1), (5, 2)). No
// parts give an empty list.
ZELKVar MakeList(const std::vector<SuppressionRecord::Part>& parts) {
    ZELKVar::List list;
    for (const SuppressionRecord::Part& part : parts) {
        ZELKVar::List pair;
        Append(pair, part.chemical, part.amount);
        list.push_back(ZELKVar(std::move(pair)));
    }
    return ZELKVar(std::move(list));
}

// The names are literals, so the views stay valid after the return. Scripts see these words, and a
// change to one breaks comparisons with it.
std::string_view GetReasonName(SuppressionRecord::Reason reason) {
    switch (reason) {
        case SuppressionRecord::FuelFree:
            return "fuel-free-atp-reaction";
        case SuppressionRecord::Renewable:
            return "renewable-atp-source";
    }
    return "unknown";
}

// Names and values alternate in one flat list, so a script finds a value right behind its name.
// Which names occur depends on the kind, which therefore comes first.
ZELKVar Describe(const SuppressionRecord& record) {
    const std::string_view reason = GetReasonName(record.reason);
    ZELKVar::List entry;
    switch (record.kind) {
        case SuppressionRecord::OfReaction:
            Append(entry, "kind", "reaction", "organ", record.organ, "index", record.index, "reason", reason, "inputs",
                   MakeList(record.inputs), "outputs", MakeList(record.outputs));
            break;
        case SuppressionRecord::OfEmitter: {
            // Three bare numbers without names; only their order tells organ, tissue and locus
            // apart.
            ZELKVar::List source;
            Append(source, record.sourceOrgan, record.sourceTissue, record.sourceLocus);
            Append(entry, "kind", "emitter", "organ", record.organ, "index", record.index, "reason", reason, "source",
                   ZELKVar(std::move(source)), "chemical", record.chemical, "gain", record.amount);
            break;
        }
        case SuppressionRecord::OfNeuroemitterOutput:
            Append(entry, "kind", "neuroemitter-output", "index", record.index, "output", record.output, "reason",
                   reason, "chemical", record.chemical, "amount", record.amount);
            break;
    }
    return ZELKVar(std::move(entry));
}

void Command_DBG_METL(ZELKMachine& machine) {
    const VariableOperand destination = machine.FetchVariableOperand();
    ZELKVar::List list;
    for (const SuppressionRecord& record : GetSuppressions(GetTargetCreature(machine)))
        list.push_back(Describe(record));
    ZELKVar report(std::move(list));
    // The variable is confirmed only when the report is complete, just before it is needed.
    ZELKVar& variable = machine.Confirm(destination);
    // A destination inside a list has used up part of the permitted depth: with a limit of 8 and
    // an element at depth 2, the report may be 6 deep. Checked before the assignment, so the old
    // value survives the error.
    if (report.IsNestedDeeperThan(ZELKVar::DeepestList - destination.elementDepth))
        ThrowRunError(RunError::ListTooDeep);
    variable = std::move(report);
}

const RegisterHandlers registration = {{"METS", IntegerRV_METS}, {"DBG: METL", Command_DBG_METL}};

}  // namespace
