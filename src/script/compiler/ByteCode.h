#pragma once

#include <cstddef>
#include <cstdint>

// The layout of compiled scripts: 16-bit words and 32-bit values, little-endian, and strings; every item begins at an
// even offset. A statement is the number of its command and then its operands, in the order of its parameters. The
// last statement is a STOP.

// In front of every operand that may be of several kinds. Functions and variables follow with their number in their
// table, and then with operands of their own.
enum class OperandTag : uint16_t {
    Integer = 0,  // 32 bits
    Float = 1,    // 32 bits
    String = 2,   // see StringLiteralSize
    Variable = 3,
    IntegerFunction = 4,
    StringFunction = 5,
    AgentFunction = 6,
    FloatFunction = 7,
    List = 8,  // the number of elements in 32 bits, then each with its tag
};

// A condition is a comparison, then a connector, and so on until the connector that ends it. A comparison has its
// operator between its operands.
enum class Comparison : uint16_t { Equal = 1, NotEqual, Greater, Less, GreaterOrEqual, LessOrEqual };
enum class Connector : uint16_t { End = 0, And = 1, Or = 2 };

// Commands that the compiler writes by itself.
constexpr uint16_t gotoOpcode = 16;
constexpr uint16_t stopOpcode = 17;

// The text is followed by one or two zero bytes.
constexpr size_t StringLiteralSize(size_t length) {
    return (length & ~size_t(1)) + 2;
}

// Where the evaluation of a condition may go on when its result is settled: from the start of a comparison to the
// connector behind it. Offsets into the code.
struct ShortCircuit {
    int32_t from;
    int32_t to;
};
