/*
 * Turns compiled scripts into text that tests can compare, and checks the structure of the code on
 * the way. The constructor does all the work: it reads statement after statement, and ReadWord
 * follows the parameter types of each word, calling itself, ReadValue, ReadByteString and
 * ReadCondition for what is nested. They share one read position and one text stream, so the order
 * of the calls is the order of the code. Jumps and short circuits are checked last, when the
 * places they may lead to are known.
 */
#pragma once

#include <cstdint>
#include <cstring>
#include <set>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "script/compiler/ByteCode.h"
#include "script/compiler/MacroScript.h"
#include "script/language/ZELKDescription.h"

// Compiled code as text, one statement a line behind its offset: "0 SETV VA00 5". Functions have their kind in front
// (i: f: s: a: v:), places to jump to are ">24", and a condition ends with ";". Reads the code as a machine does, and
// throws when that is not possible.
class CodeListing {
  public:
    // The language and the code are read only in here; GetText needs nothing but the finished
    // text.
    CodeListing(const ZELKDescription& language, const MacroScript& script)
        : language(language), code(script.GetCode()) {
        while (at < code.size()) {
            statements.insert(int32_t(at));
            text << at;
            ReadWord(CommandTable, "");
            text << "\n";
        }
        // Jumps may lead forwards, so they can be checked only after the last statement has been
        // read. A jump to the very end of the code fails too, as no statement starts there.
        for (const int32_t jump : jumps)
            if (!statements.contains(jump)) throw std::runtime_error("a jump to no statement");
        int32_t last = 0;
        // Short circuits have to be in order, lead forwards and end at a connector. The next one
        // may start behind that connector at the earliest: after one from 4 to 12, it is 14 or
        // later.
        for (const auto& [from, to] : script.GetShortCircuits()) {
            if (from < last || to <= from || !connectors.contains(to)) throw std::runtime_error("a bad short circuit");
            last = to + 2;
        }
    }

    std::string GetText() const { return text.str(); }

  private:
    template <typename T>
    T Take() {
        T value;
        if (at % 2 != 0 || at + sizeof value > code.size()) throw std::runtime_error("the code ends too early");
        std::memcpy(&value, code.data() + at, sizeof value);
        at += sizeof value;
        return value;
    }

    void ReadWord(int32_t table, const char* kind) {
        // The number of a word is its place in the table, and at() throws if there is none.
        const CommandDescription& word = language.GetTable(table).at(Take<uint16_t>());
        text << " " << kind << word.name;
        for (const char type : word.parameterTypes) {
            if (std::strchr("dfisam", type)) {
                const OperandTag tag = ReadValue();
                // The digits are the numbers of the operand tags that the parameter accepts. Only
                // m also takes 8. A wrong kind is found after the operand has been read.
                const char* const allowed = type == 'm'   ? "012345678"
                                            : type == 's' ? "235"
                                            : type == 'a' ? "36"
                                                          : "01347";
                if (!std::strchr(allowed, '0' + int(tag))) throw std::runtime_error("an operand of a wrong kind");
            } else if (type == 'v') {
                ReadWord(VariableTable, "v:");
            } else if (type == '*') {
                // The word is only a prefix here, and the real command follows from its own table.
                ReadWord(word.subTableIndex, "");
            } else if (type == '-' || type == '#') {
                jumps.push_back(Take<int32_t>());
                text << " >" << jumps.back();
            } else if (type == 'b') {
                ReadByteString();
            } else if (type == 'c') {
                ReadCondition();
            }
        }
    }

    OperandTag ReadValue() {
        const auto tag = Take<OperandTag>();
        switch (tag) {
            case OperandTag::Integer:
                text << " " << Take<int32_t>();
                break;
            case OperandTag::Float:
                text << " " << std::showpoint << Take<float>();
                break;
            case OperandTag::String: {
                // A string has no length in the code and ends at its zero byte.
                const std::string string(reinterpret_cast<const char*>(&code.at(at)));
                text << " \"" << string << "\"";
                // Skips the zero byte and, if needed, one more to stay even: a text of 3 moves on
                // by 4, and one of 4 by 6.
                at += string.size() + (string.size() % 2 == 0 ? 2 : 1);
                break;
            }
            case OperandTag::Variable:
                ReadWord(VariableTable, "v:");
                break;
            case OperandTag::IntegerFunction:
                ReadWord(IntegerTable, "i:");
                break;
            case OperandTag::StringFunction:
                ReadWord(StringTable, "s:");
                break;
            case OperandTag::AgentFunction:
                ReadWord(AgentTable, "a:");
                break;
            case OperandTag::FloatFunction:
                ReadWord(FloatTable, "f:");
                break;
            case OperandTag::List:
                text << " {";
                // Elements carry their own tags, so they can be of different kinds or lists
                // themselves.
                for (auto left = Take<int32_t>(); left > 0; --left) ReadValue();
                text << " }";
                break;
            default:
                throw std::runtime_error("an unknown tag");
        }
        return tag;
    }

    void ReadByteString() {
        text << " [";
        const auto count = Take<int32_t>();
        for (int32_t i = 0; i < count; ++i) text << " " << int(code.at(at++));
        // The padding byte exists only behind an odd count. The test of the count comes first so
        // that nothing is skipped otherwise.
        if (count % 2 != 0 && code.at(at++) != 0) throw std::runtime_error("no padding");
        text << " ]";
    }

    void ReadCondition() {
        static const char* const operators[] = {"=", "<>", ">", "<", ">=", "<="};
        while (true) {
            ReadValue();
            // Operators are counted from 1 in the code, so 3 is ">".
            text << " " << operators[size_t(Take<uint16_t>()) - 1];
            ReadValue();
            // Noted before the connector is taken, because short circuits name the offset at which
            // it begins.
            connectors.insert(int32_t(at));
            const auto connector = Take<Connector>();
            text << (connector == Connector::End ? " ;" : connector == Connector::And ? " and" : " or");
            if (connector == Connector::End) return;
        }
    }

    const ZELKDescription& language;
    const std::vector<uint8_t>& code;
    // Offset in bytes of what is read next.
    size_t at = 0;
    std::ostringstream text;
    // Offsets at which statements begin, the only valid targets of jumps.
    std::set<int32_t> statements;
    std::set<int32_t> connectors;
    std::vector<int32_t> jumps;
};
