/*
 * Reads a command's operands from the script's code: a tag word tells the kind, and behind it
 * stands a literal or the number of a function or variable. Functions fetch their own operands
 * through the same methods, so the calls nest as the expression does. Each fetch moves ip on, so a
 * handler has to fetch its operands in the order in which they were written. The handlers at the
 * end are reached through the dispatch tables.
 */
#include "agents/Agent.h"
#include "script/language/HandlerRegistry.h"
#include "script/machine/ZELKMachine.h"

// Once the script has ended, code points at NoCode and a tag read from it means nothing. So that
// is checked first, lest an operand be blamed for it.
void ZELKMachine::ThrowBadOperand(RunError error) const {
    CheckScriptEnded();
    ThrowRunError(error);
}

std::string ZELKMachine::CallStringFunction() {
    // Holds only until the function fetches an operand that is itself a function or a variable,
    // which overwrites it.
    currentFunctionIndex = FetchWord();
    std::string text;
    Find(dispatch.stringFunctions, currentFunctionIndex)(*this, text);
    // The function may have set off a script that took the machine over. Then its text is dropped
    // and no further operand is read.
    CheckScriptEnded();
    return text;
}

// The text ends at its first zero byte. StringLiteralSize gives the whole room it takes in the
// code, so that ip lands on the next operand.
std::string ZELKMachine::FetchStringLiteral() {
    std::string text = reinterpret_cast<const char*>(code + ip);
    ip += int32_t(StringLiteralSize(text.size()));
    return text;
}

// A literal integer has no case here and would end as NotANumber: that tag has to be dealt with
// before.
NumberOperand ZELKMachine::FetchOtherNumber() {
    switch (OperandTag(FetchWord())) {
        case OperandTag::Float:
            return NumberOperand(FetchRaw<float>());
        case OperandTag::IntegerFunction:
            return NumberOperand(CallFunction(dispatch.integerFunctions));
        case OperandTag::FloatFunction:
            return NumberOperand(CallFunction(dispatch.floatFunctions));
        case OperandTag::Variable: {
            const ZELKVar& variable = FetchVariableByIndex();
            if (variable.IsInteger()) return NumberOperand(variable.GetInteger());
            if (variable.IsFloat()) return NumberOperand(variable.GetFloat());
            // A variable of another type fails with the same error as a wrong tag.
            [[fallthrough]];
        }
        default:
            ThrowBadOperand(RunError::NotANumber);
    }
}

// The text of a variable is copied, so later operands can change the variable without altering
// what was fetched.
std::string ZELKMachine::FetchString() {
    switch (OperandTag(FetchWord())) {
        case OperandTag::String:
            return FetchStringLiteral();
        case OperandTag::StringFunction:
            return CallStringFunction();
        case OperandTag::Variable: {
            const ZELKVar& variable = FetchVariableByIndex();
            if (variable.IsString()) return variable.GetString();
            [[fallthrough]];
        }
        default:
            ThrowBadOperand(RunError::NotAString);
    }
}

AgentHandle ZELKMachine::FetchAgent() {
    switch (OperandTag(FetchWord())) {
        case OperandTag::AgentFunction:
            return CallFunction(dispatch.agentFunctions);
        case OperandTag::Variable: {
            const ZELKVar& variable = FetchVariableByIndex();
            if (variable.IsAgent()) return variable.GetAgent();
            [[fallthrough]];
        }
        default:
            ThrowBadOperand(RunError::NotAnAgent);
    }
}

// deepestNesting says how many levels of lists the value may have. With 2, a list of lists of
// numbers passes: the outer list is read with 2, the inner with 1, the numbers with 0. A third
// level would be read with 0 and fails.
ZELKVar ZELKMachine::FetchValue(int32_t deepestNesting) {
    switch (OperandTag(FetchWord())) {
        case OperandTag::Integer:
            return ZELKVar(FetchRaw<int32_t>());
        case OperandTag::Float:
            return ZELKVar(FetchRaw<float>());
        case OperandTag::String:
            return ZELKVar(FetchStringLiteral());
        case OperandTag::Variable: {
            const ZELKVar& variable = FetchVariableByIndex();
            // No variable holds a deeper list than a command may take: only elements of literals can be too deep.
            if (deepestNesting < ZELKVar::DeepestList && variable.IsNestedDeeperThan(deepestNesting))
                ThrowRunError(RunError::ListTooDeep);
            return variable;
        }
        case OperandTag::IntegerFunction:
            return ZELKVar(CallFunction(dispatch.integerFunctions));
        case OperandTag::FloatFunction:
            return ZELKVar(CallFunction(dispatch.floatFunctions));
        case OperandTag::StringFunction:
            return ZELKVar(CallStringFunction());
        case OperandTag::AgentFunction:
            return ZELKVar(CallFunction(dispatch.agentFunctions));
        case OperandTag::List:
            return FetchListLiteral(deepestNesting);
        default:
            ThrowBadOperand(RunError::NotComparable);
    }
}

ZELKVar ZELKMachine::FetchListLiteral(int32_t deepestNesting) {
    // Whatever the code claims.
    constexpr uint32_t reservedAhead = 4096;
    const auto count = FetchRaw<uint32_t>();
    if (count > ZELKVar::LongestList) ThrowRunError(RunError::ListTooLong);
    // Holds for an empty list as well: with 0 levels left, no list is allowed at all.
    if (deepestNesting <= 0) ThrowRunError(RunError::ListTooDeep);
    ZELKVar::List elements;
    // A count of 1,000,000 reserves room for 4096 at first; the rest is only taken as elements are
    // really read.
    elements.reserve(std::min(count, reservedAhead));
    for (uint32_t i = 0; i < count; ++i) elements.push_back(FetchValue(deepestNesting - 1));
    return ZELKVar(std::move(elements));
}

ZELKVar& ZELKMachine::FetchVariableByIndex() {
    currentFunctionIndex = FetchWord();
    // VA00 to VA99 have the numbers 0 to 99, and most operands are one of them.
    if (currentFunctionIndex < LocalVariableCount) return localVariables[currentFunctionIndex];
    return Find(dispatch.variables, currentFunctionIndex)(*this);
}

// The notes are forgotten first, so that those of an earlier operand do not stick to this one, and
// read after the fetch. IsStillThere later compares runCount: if it is 5 here, a removal noted as
// 6 concerns this variable, one noted as 5 or before does not.
VariableOperand ZELKMachine::FetchOtherVariable() {
    ForgetVariableNotes();
    ZELKVar& variable = FetchVariableByIndex();
    return {&variable, containerRoot, namedVariableAccess, elementDepth, containerChangeCount, runCount};
}

// The bytes stay in the script's code and are not copied. An odd count is followed by one byte of
// padding: 3 bytes move ip by 4, and so do 4.
const uint8_t* ZELKMachine::FetchBytes(int32_t& count) {
    count = FetchRaw<int32_t>();
    if (count < 0) ThrowBadOperand(RunError::NotComparable);
    const uint8_t* const bytes = code + ip;
    ip += count + (count & 1);
    return bytes;
}

void ZELKMachine::CheckCreatureTarg() {
    if (!targ.IsValid()) ThrowInvalidAgentHandle(RunError::NoTarget);
    if (!targ.IsCreature()) ThrowInvalidAgentHandle(RunError::TargetNotACreature);
}

// Words for what the machine itself holds.
namespace {

void Command_TARG(ZELKMachine& machine) {
    // If the fetch throws, the old target stays.
    machine.targ = machine.FetchAgent();
}
void Command_LOCK(ZELKMachine& machine) {
    machine.locked = true;
}
// Locks are not counted: one UNLK ends any number of LOCKs.
void Command_UNLK(ZELKMachine& machine) {
    machine.locked = false;
}

AgentHandle AgentRV_TARG(ZELKMachine& machine) {
    return machine.targ;
}
AgentHandle AgentRV_OWNR(ZELKMachine& machine) {
    return machine.ownr;
}
AgentHandle AgentRV__IT_(ZELKMachine& machine) {
    return machine.it;
}

ZELKVar& Variable_FROM(ZELKMachine& machine) {
    return machine.from;
}
ZELKVar& Variable__P1_(ZELKMachine& machine) {
    return machine.p1;
}
ZELKVar& Variable__P2_(ZELKMachine& machine) {
    return machine.p2;
}
ZELKVar& Variable_VAxx(ZELKMachine& machine) {
    // Needs the variable's number still in currentFunctionIndex, as FetchVariableByIndex leaves
    // it.
    return machine.localVariables[machine.currentFunctionIndex];
}

// TARG stands here twice, as command and as agent function; the handlers' signatures tell them
// apart.
const RegisterHandlers registration = {
    {"TARG", Command_TARG},  {"LOCK", Command_LOCK},  {"UNLK", Command_UNLK},  {"TARG", AgentRV_TARG},
    {"OWNR", AgentRV_OWNR},  {"_IT_", AgentRV__IT_},  {"FROM", Variable_FROM}, {"_P1_", Variable__P1_},
    {"_P2_", Variable__P2_}, {"VAxx", Variable_VAxx},
};

}  // namespace
