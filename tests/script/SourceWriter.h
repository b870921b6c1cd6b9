/*
 * Turns the language's tables of words into random source text. WriteScript draws commands and
 * hands them to WriteStatement, which completes blocks and calls WriteScript again for what stands
 * inside them. Operands come from Write, WriteOperand and WriteFunction, which call each other, so
 * that an operand can itself be a word with operands. The random generator, the nesting depth and
 * the latest label are shared by these calls, so a text depends on the order in which they are
 * made.
 */
#pragma once

#include <random>
#include <string>
#include <string_view>
#include <vector>

#include "script/language/ZELKDescription.h"

// Writes scripts that compile, with all words of the language in them.
class SourceWriter {
  public:
    SourceWriter(const ZELKDescription& language, unsigned seed) : language(language), random(seed) {}

    // Asks for this many statements, but the text can hold fewer, because WriteStatement returns
    // nothing for some commands.
    std::string WriteScript(size_t statements) {
        std::string source;
        const ZELKDescription::Table& commands = language.GetTable(CommandTable);
        while (statements-- > 0) source += WriteStatement(commands[Below(commands.size())]);
        return source;
    }

    // With the rest of its block, when it begins one; nothing for a command that only ends or divides blocks.
    std::string WriteStatement(const CommandDescription& command) {
        // Written before the block code is looked at, so random numbers are used up, and labels
        // perhaps made, even when the result is thrown away.
        const std::string statement = Write(command);
        switch (command.blockCode) {
            case BlockCode::None:
                // Writing the single operand has just set label, so the same name is defined right
                // behind the command and the jump has somewhere to go.
                if (command.parameterTypes == "#") return statement + " subr" + label + "\n";
                return command.name.find(' ') == std::string_view::npos ? statement + "\n" : "";
            case BlockCode::Doif:
                // The condition of the command itself guards an empty part: up to two inner
                // statements follow elif, and the part after else is empty too.
                return statement + "\nelif" + WriteCondition() + "\n" + WriteScript(Below(3)) + "else endi\n";
            case BlockCode::Reps:
                return statement + "\n" + WriteScript(Below(2)) + "repe\n";
            case BlockCode::Loop:
                return statement + "\n" + WriteScript(Below(2)) +
                       (Below(2) ? "ever\n" : "untl" + WriteCondition() + "\n");
            case BlockCode::Enum:
            case BlockCode::Esee:
            case BlockCode::Etch:
            case BlockCode::Epas:
            case BlockCode::Econ:
            case BlockCode::Elst:
                return statement + "\n" + WriteScript(Below(2)) + "next\n";
            case BlockCode::Subr:
                return statement + MakeLabel() + "\n";
            default:
                return "";
        }
    }

  private:
    // From 0 to limit - 1. The limit must not be 0, so a table that is drawn from needs at least
    // one word.
    size_t Below(size_t limit) { return random() % limit; }
    std::string MakeLabel() { return label = " label" + std::to_string(++labelCount); }

    std::string Write(const CommandDescription& word) {
        // Counts the words that are being written around an operand; WriteFunction reads it to
        // stop the nesting.
        ++depth;
        std::string source = " " + std::string(word.name);
        for (const char type : word.parameterTypes) source += WriteOperand(type, word);
        --depth;
        return source;
    }

    // Where a value of any kind may stand, a word must not have several meanings.
    std::string WriteOperand(char type, const CommandDescription& word, bool isAnyValue = false) {
        switch (type) {
            case 'i':
            case 'd':
            case 'f':
                // About one third are whole numbers, half of them negative through the conversion,
                // two ninths are -0.25 and the rest are functions.
                if (Below(3) == 0) return " " + std::to_string(int32_t(random()));
                if (Below(3) == 0) return " -0.25";
                return WriteFunction({FloatTable, IntegerTable, VariableTable}, isAnyValue);
            case 's':
                return Below(2) ? " \"a \\\"text\\\"\"" : WriteFunction({StringTable, VariableTable}, isAnyValue);
            case 'a':
                return WriteFunction({AgentTable, VariableTable}, isAnyValue);
            case 'v':
                return WriteFunction({VariableTable}, false);
            case 'm':
                // Two thirds are plain values. A list is empty half of the time and otherwise
                // holds two further operands, so it leads to a third of a list on average and the
                // nesting dies out.
                if (Below(3) > 0) return WriteOperand("isa"[Below(3)], word, true);
                return Below(2) ? " {" + WriteOperand('m', word) + WriteOperand('m', word) + "}" : " {}";
            case '*': {
                const ZELKDescription::Table& table = language.GetTable(word.subTableIndex);
                return Write(table[Below(table.size())]);
            }
            case '#':
                return MakeLabel();
            case 'b':
                return Below(2) ? " [1 2 255]" : " []";
            case 'c':
                return WriteCondition();
            default:
                return "";
        }
    }

    // The tables are in the order in which they are asked for the word.
    std::string WriteFunction(std::vector<int32_t> tables, bool isAnyValue) {
        // Chosen from the tables that fit the operand, before the list is widened for the count
        // below.
        const int32_t kind = tables[Below(tables.size())];
        const ZELKDescription::Table& table = language.GetTable(kind);
        const CommandDescription& word = table[Below(table.size())];
        if (isAnyValue) tables = {IntegerTable, FloatTable, StringTable, AgentTable, VariableTable};
        int meanings = 0;
        for (const int32_t other : tables) {
            // With a known type, only tables asked earlier can hide the word: an integer word
            // whose name is also in the float table counts 1 and is replaced. With any value, all
            // five tables are counted, the word itself included, so 1 is still unique and 2 is
            // not.
            if (other == kind && !isAnyValue) break;
            meanings += language.FindByName(other, word.name) != nullptr;
        }
        // From the fifth level on, words with operands give way to a variable, which ends the
        // recursion.
        const bool isTooDeep = depth > 4 && !word.parameterTypes.empty();
        return meanings > isAnyValue || isTooDeep ? " va0" + std::to_string(Below(10)) : Write(word);
    }

    std::string WriteCondition() {
        static const char* const comparisons[] = {" eq", " ne", " >", " <", " ge", " <="};
        std::string condition;
        do {
            if (!condition.empty()) condition += Below(2) ? " and" : " OR";
            const CommandDescription none;
            // Both sides get the same type, so that they can be compared.
            const char type = "isa"[Below(3)];
            condition += WriteOperand(type, none, true) + comparisons[Below(6)] + WriteOperand(type, none, true);
        } while (Below(3) == 0);
        return condition;
    }

    // Only referred to: the language must outlive the writer.
    const ZELKDescription& language;
    std::mt19937 random;
    int depth = 0;
    int labelCount = 0;
    std::string label;
};
