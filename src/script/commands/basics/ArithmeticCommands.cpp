#include <cmath>
#include <functional>

#include "common/Numbers.h"
#include "script/commands/Handlers.h"

// Numbers changed in place. An integer stays one as long as it meets integers only; it wraps around. These commands and
// the loops are most of what scripts do.
namespace {

// The result of the operation on the variable and the operand. Whether the variable counts as an integer is settled
// before the operand is read; its value is taken afterwards, for the operand may have changed it. What is no number
// counts as the float 0.
template <auto combineIntegers, auto combineFloats>
void Combine(ZELKMachine& machine) {
    const VariableOperand destination = machine.FetchVariableOperand();
    const bool isInteger = destination.variable->IsInteger();
    const NumberOperand operand = machine.FetchNumber();
    ZELKVar& variable = machine.Confirm(destination);
    if (!isInteger)
        variable.SetFloat(combineFloats(variable.GetFloat(), operand.AsFloat()));
    else if (operand.isInteger)
        variable.SetInteger(combineIntegers(variable.GetInteger(), operand.integer));
    else
        variable.SetFloat(combineFloats(float(variable.GetInteger()), operand.real));
}

// For integers only. Both values are taken as they are read.
template <auto combine>
void CombineIntegers(ZELKMachine& machine) {
    const VariableOperand destination = machine.FetchVariableOperand();
    if (!destination.variable->IsInteger()) ThrowRunError(RunError::NotAnInteger);
    const int32_t value = destination.variable->GetInteger();
    const int32_t operand = machine.FetchInteger();
    ZELKVar& variable = machine.Confirm(destination);
    variable.SetInteger(combine(value, operand));
}

// With 64 bits, because the smallest integer divided by -1 is too large for 32.
int32_t Divide(int32_t dividend, int32_t divisor) {
    if (divisor == 0) ThrowRunError(RunError::DivisionByZero);
    return int32_t(int64_t(dividend) / divisor);
}
float DivideFloats(float dividend, float divisor) {
    if (divisor == 0) ThrowRunError(RunError::DivisionByZero);
    return dividend / divisor;
}
int32_t Modulo(int32_t dividend, int32_t divisor) {
    if (divisor == 0) ThrowRunError(RunError::DivisionByZero);
    return int32_t(int64_t(dividend) % divisor);
}

void Command_SETV(ZELKMachine& machine) {
    const VariableOperand destination = machine.FetchVariableOperand();
    const NumberOperand value = machine.FetchNumber();
    ZELKVar& variable = machine.Confirm(destination);
    if (value.isInteger)
        variable.SetInteger(value.integer);
    else
        variable.SetFloat(value.real);
}

void Command_NEGV(ZELKMachine& machine) {
    ZELKVar& variable = machine.FetchVariable();
    if (variable.IsInteger())
        variable.SetInteger(WrappingSubtract(0, variable.GetInteger()));
    else if (variable.IsFloat())
        variable.SetFloat(-variable.GetFloat());
    else
        ThrowRunError(RunError::NotANumber);
}

void Command_ABSV(ZELKMachine& machine) {
    ZELKVar& variable = machine.FetchVariable();
    if (variable.IsInteger()) {
        const int32_t value = variable.GetInteger();
        variable.SetInteger(value < 0 ? WrappingSubtract(0, value) : value);
    } else if (variable.IsFloat()) {
        variable.SetFloat(std::fabs(variable.GetFloat()));
    } else {
        ThrowRunError(RunError::NotANumber);
    }
}

void Command_NOTV(ZELKMachine& machine) {
    ZELKVar& variable = machine.FetchVariable();
    if (!variable.IsInteger()) ThrowRunError(RunError::NotAnInteger);
    variable.SetInteger(~variable.GetInteger());
}

const RegisterHandlers registration = {
    {"SETV", Command_SETV},
    {"ADDV", Combine<WrappingAdd, std::plus<>{}>},
    {"SUBV", Combine<WrappingSubtract, std::minus<>{}>},
    {"MULV", Combine<WrappingMultiply, std::multiplies<>{}>},
    {"DIVV", Combine<Divide, DivideFloats>},
    {"MODV", CombineIntegers<Modulo>},
    {"ANDV", CombineIntegers<std::bit_and<>{}>},
    {"ORRV", CombineIntegers<std::bit_or<>{}>},
    {"NEGV", Command_NEGV},
    {"ABSV", Command_ABSV},
    {"NOTV", Command_NOTV},
};

}  // namespace
