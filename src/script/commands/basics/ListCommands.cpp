#include <algorithm>
#include <functional>
#include <optional>

#include "script/commands/Handlers.h"

// Lists are values like numbers: whoever stores one gets a copy of its own. A command tests everything before it
// changes anything.
namespace {

using ListIteration = ZELKMachine::ListIteration;

ZELKVar::List& GetList(ZELKVar& variable) {
    if (!variable.IsList()) ThrowRunError(RunError::NotAList);
    return variable.GetList();
}

// For a command that reads more operands after the list. These may change the variable: ask for the list afterwards,
// by GetList(machine.Confirm(operand)).
VariableOperand FetchListOperand(ZELKMachine& machine) {
    const VariableOperand operand = machine.FetchVariableOperand();
    GetList(*operand.variable);
    return operand;
}

// May the variable hold the value? It may lie deep in other lists itself.
void CheckNesting(const VariableOperand& place, const ZELKVar& value) {
    if (value.IsNestedDeeperThan(ZELKVar::DeepestList - place.elementDepth)) ThrowRunError(RunError::ListTooDeep);
}

// --- Making and changing ---

void Command_SETL(ZELKMachine& machine) {
    const VariableOperand destination = machine.FetchVariableOperand();
    if (destination.elementDepth >= ZELKVar::DeepestList) ThrowRunError(RunError::ListTooDeep);
    destination.variable->SetList();
}

void Command_SETM(ZELKMachine& machine) {
    const VariableOperand destination = machine.FetchVariableOperand();
    ZELKVar value = machine.FetchValue();
    ZELKVar& variable = machine.Confirm(destination);
    CheckNesting(destination, value);
    variable = std::move(value);
}

void Insert(const VariableOperand& place, ZELKVar::List& list, size_t index, ZELKVar value) {
    if (list.size() >= ZELKVar::LongestList) ThrowRunError(RunError::ListTooLong);
    if (value.IsNestedDeeperThan(ZELKVar::DeepestList - 1 - place.elementDepth)) ThrowRunError(RunError::ListTooDeep);
    list.insert(list.begin() + ptrdiff_t(index), std::move(value));
}

void Command_ADDL(ZELKMachine& machine) {
    const VariableOperand operand = FetchListOperand(machine);
    ZELKVar value = machine.FetchValue();
    ZELKVar::List& list = GetList(machine.Confirm(operand));
    Insert(operand, list, list.size(), std::move(value));
}
void Command_ADDF(ZELKMachine& machine) {
    const VariableOperand operand = FetchListOperand(machine);
    ZELKVar value = machine.FetchValue();
    Insert(operand, GetList(machine.Confirm(operand)), 0, std::move(value));
}
void Command_INSL(ZELKMachine& machine) {
    const VariableOperand operand = FetchListOperand(machine);
    const int32_t index = machine.FetchInteger();
    ZELKVar value = machine.FetchValue();
    ZELKVar::List& list = GetList(machine.Confirm(operand));
    if (index < 0 || size_t(index) > list.size()) ThrowRunError(RunError::OutsideList);
    Insert(operand, list, size_t(index), std::move(value));
}

void CheckIndex(const ZELKVar::List& list, int32_t index) {
    if (index < 0 || size_t(index) >= list.size()) ThrowRunError(RunError::OutsideList);
}

void Command_DELL(ZELKMachine& machine) {
    const VariableOperand operand = FetchListOperand(machine);
    const int32_t index = machine.FetchInteger();
    ZELKVar::List& list = GetList(machine.Confirm(operand));
    CheckIndex(list, index);
    list.erase(list.begin() + index);
}

void Command_SRTL(ZELKMachine& machine) {
    const VariableOperand operand = FetchListOperand(machine);
    const bool isDescending = machine.FetchInteger() != 0;
    ZELKVar::List& list = GetList(machine.Confirm(operand));
    std::sort(list.begin(), list.end(),
              [&](const ZELKVar& a, const ZELKVar& b) { return isDescending ? b.Less(a) : a.Less(b); });
}

void Command_REVL(ZELKMachine& machine) {
    ZELKVar::List& list = GetList(machine.FetchVariable());
    std::reverse(list.begin(), list.end());
}

// --- Reading ---

int32_t IntegerRV_LENL(ZELKMachine& machine) {
    return int32_t(GetList(machine.FetchVariable()).size());
}

int32_t IntegerRV_FNDL(ZELKMachine& machine) {
    const VariableOperand operand = FetchListOperand(machine);
    const ZELKVar value = machine.FetchValue();
    const ZELKVar::List& list = GetList(machine.Confirm(operand));
    const auto found = std::find_if(list.begin(), list.end(), [&](const ZELKVar& each) { return each.Equals(value); });
    return found == list.end() ? -1 : int32_t(found - list.begin());
}

ZELKVar& Variable_ELEM(ZELKMachine& machine) {
    const VariableOperand operand = FetchListOperand(machine);
    const int32_t index = machine.FetchInteger();
    ZELKVar::List& list = GetList(machine.Confirm(operand));
    CheckIndex(list, index);
    // The index may have left notes of its own.
    machine.containerRoot = operand.containerRoot ? operand.containerRoot : operand.variable;
    machine.namedVariableAccess = operand.isNamed;
    machine.elementDepth = operand.elementDepth + 1;
    return list[size_t(index)];
}

// --- Elements that are taken out, and loops ---

// Are both the same variable, or is one of them somewhere in the list that the other one holds?
bool Overlap(const VariableOperand& a, const VariableOperand& b) {
    const auto findRoot = [](const VariableOperand& each) {
        return each.containerRoot ? each.containerRoot : each.variable;
    };
    if (findRoot(a) != findRoot(b)) return false;
    const int32_t levels = b.elementDepth - a.elementDepth;
    if (levels == 0) return a.variable == b.variable;
    return levels > 0 ? a.variable->Contains(b.variable, levels) : b.variable->Contains(a.variable, -levels);
}

template <bool isFirst>
void Pop(ZELKMachine& machine) {
    const VariableOperand result = machine.FetchVariableOperand();
    const VariableOperand source = machine.FetchVariableOperand();
    ZELKVar& variable = machine.Confirm(result);
    ZELKVar::List& list = GetList(*source.variable);
    if (list.empty()) ThrowRunError(RunError::EmptyList);
    if (Overlap(result, source)) ThrowRunError(RunError::PoppedIntoItsList);
    const auto popped = isFirst ? list.begin() : list.end() - 1;
    CheckNesting(result, *popped);
    // It stays in the list if the variable does not take it.
    variable = std::move(*popped);
    list.erase(popped);
}

// --- ELST ---

// Reads the operands of ELST, which happens anew for every round, and sets the loop variables to the element with that
// index. Until NEXT the stack of integers holds the places behind the loop and of the operands, and the index.
void RunRound(ZELKMachine& machine, int32_t exit, uint32_t index, const std::optional<ListIteration>& lastRound) {
    const int32_t operands = machine.GetPlace();
    const VariableOperand item = machine.FetchVariableOperand();
    const VariableOperand position = machine.FetchVariableOperand();
    const VariableOperand source = machine.FetchVariableOperand();
    const int32_t block = machine.GetPlace();
    // There the script goes on when the loop is over, and after an error too.
    machine.JumpTo(exit);
    machine.Confirm(item);
    machine.Confirm(position);
    const ZELKVar::List& list = GetList(*source.variable);
    if (Overlap(item, position) || Overlap(item, source) || Overlap(position, source))
        ThrowRunError(RunError::LoopVariableIsList);
    const ListIteration round = {operands, int32_t(list.size()), source.variable->GetListNumber()};
    if (lastRound && (lastRound->listNumber != round.listNumber || lastRound->length != round.length))
        ThrowRunError(RunError::ListLengthChanged);
    if (index >= list.size()) return;

    CheckNesting(item, list[index]);
    *item.variable = list[index];
    position.variable->SetInteger(int32_t(index));
    machine.PushIntegers(exit, operands, int32_t(index));
    machine.listIterationStack.push_back(round);
    machine.JumpTo(block);
}

void Command_ELST(ZELKMachine& machine) {
    const int32_t exit = machine.FetchOffset();
    RunRound(machine, exit, 0, {});
}

// What the compiler makes of a NEXT that closes ELST.
void Command_ELST_NEXT(ZELKMachine& machine) {
    const int32_t exit = machine.GetPlace();
    const uint32_t lastIndex = uint32_t(machine.GetTopInteger());
    const int32_t operands = machine.GetTopInteger(2);
    machine.PopIntegers(3);
    // A world that was loaded in the middle of the loop knows nothing of the last round.
    std::vector<ListIteration>& iterations = machine.listIterationStack;
    std::optional<ListIteration> lastRound;
    if (!iterations.empty() && iterations.back().codeOffset == operands) {
        lastRound = iterations.back();
        iterations.pop_back();
    }

    constexpr int32_t sizeBeforeOperands = sizeof(uint16_t) + sizeof(int32_t);
    machine.ReturnTo(operands - sizeBeforeOperands);
    if (ZELKMachine::dispatch.commands[machine.FetchWord()] != Command_ELST) ThrowRunError(RunError::NotComparable);
    machine.FetchOffset();
    RunRound(machine, exit, lastIndex + 1, lastRound);
}

const RegisterHandlers registration = {
    {"SETL", Command_SETL},  {"SETM", Command_SETM},   {"ADDL", Command_ADDL},
    {"ADDF", Command_ADDF},  {"INSL", Command_INSL},   {"DELL", Command_DELL},
    {"POPL", Pop<false>},    {"POPF", Pop<true>},      {"SRTL", Command_SRTL},
    {"REVL", Command_REVL},  {"LENL", IntegerRV_LENL}, {"FNDL", IntegerRV_FNDL},
    {"ELEM", Variable_ELEM}, {"ELST", Command_ELST},   {"ELST NEXT", Command_ELST_NEXT},
};

}  // namespace
