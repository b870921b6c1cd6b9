#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class AgentHandle;
class ZELKMachine;
class ZELKVar;

// The six main tables of words. Compiled code names a word by its table and its number there. Tables from 6 up hold the
// sub-commands of one word each.
enum TableKind : int32_t {
    CommandTable = 0,
    IntegerTable = 1,
    VariableTable = 2,
    FloatTable = 3,
    StringTable = 4,
    AgentTable = 5,
    TableKindCount
};

// The function that carries out a word: the one slot that fits the word's table is set.
struct CommandHandlers {
    void (*command)(ZELKMachine&) = nullptr;
    int32_t (*integer)(ZELKMachine&) = nullptr;
    float (*real)(ZELKMachine&) = nullptr;
    void (*string)(ZELKMachine&, std::string&) = nullptr;
    AgentHandle (*agent)(ZELKMachine&) = nullptr;
    ZELKVar& (*variable)(ZELKMachine&) = nullptr;

    bool operator==(const CommandHandlers&) const = default;
};

// What a word is about. The reference lists the words by these, and shows their names (see LanguageAssembly.cpp).
enum class WordCategory : int32_t {
    Undocumented = 0,
    Agents,
    Brain,
    Camera,
    CDPlayer,
    Compounds,
    Quillarks,
    Debug,
    Files,
    Flow,
    Genetics,
    History,
    Input,
    Map,
    Motion,
    Net,
    Ports,
    Resources,
    Scripts,
    Sounds,
    Time,
    Variables,
    Vehicles,
    World,
    Count
};

// How the compiler pairs the words that open and close blocks.
enum class BlockCode : int32_t {
    None = 0,
    Doif,
    Elif,
    Else,
    Endi,
    Enum,
    Esee,
    Etch,
    Next,
    Reps,
    Repe,
    Loop,
    Untl,
    Ever,
    Subr,
    Epas,
    Econ,
    Elst
};

// Words that only this edition of the engine has are marked in the files for outside tools.
enum class Edition : bool { Any = false, LXOnly = true };

// One word of the language: a command, a function that gives a value, a variable, or a sub-command such as SIMP in
// "NEW: SIMP". All texts are literals, so records are copied freely.
//
// Help texts are pieces of HTML. "@#NAME@" links to another word, or to a heading of the reference's further tables.
// The text "X" keeps a word out of every list.
//
// Letters of parameterTypes: i integer, f float, d either of them, s string, a agent, v variable, m anything, c
// condition, b byte-string, # label, * sub-command; '-' stands for an operand that no script writes, such as the place
// to jump to.
struct CommandDescription {
    constexpr CommandDescription() = default;
    constexpr CommandDescription(int32_t id, std::string_view name, std::string_view parameterTypes,
                                 std::string_view parameterNames, WordCategory category, std::string_view helpText,
                                 BlockCode blockCode, Edition edition = Edition::Any)
        : id(id),
          name(name),
          parameterTypes(parameterTypes),
          blockCode(blockCode),
          parameterNames(parameterNames),
          category(category),
          helpText(helpText),
          lxOnly(edition == Edition::LXOnly) {}
    constexpr CommandDescription(int32_t id, std::string_view name, std::string_view parameterTypes,
                                 std::string_view parameterNames, WordCategory category, std::string_view helpText,
                                 Edition edition = Edition::Any)
        : CommandDescription(id, name, parameterTypes, parameterNames, category, helpText, BlockCode::None, edition) {}

    // "NEW: SIMP" for a sub-command, else the name alone.
    std::string GetFullName() const;
    // The main table that the word, or the word before it, belongs to.
    int32_t GetKind() const { return tableIndex < TableKindCount ? tableIndex : parentTableIndex; }
    bool IsDocumented() const { return helpText != "X"; }

    // By full name, then by table, where sub-commands count as commands.
    static bool LessByName(const CommandDescription& a, const CommandDescription& b);
    static bool LessByCategory(const CommandDescription& a, const CommandDescription& b);

    int32_t id = -1;  // the number in compiled code: the position in its table
    std::string_view name;
    std::string_view parameterTypes;
    BlockCode blockCode = BlockCode::None;
    int32_t subTableIndex = 0;      // of the table with the word's sub-commands; 0 for none
    std::string_view parentName;    // of a sub-command: the word before it
    int32_t parentTableIndex = -1;  // and that word's table
    std::string_view parameterNames;
    WordCategory category = WordCategory::Undocumented;
    std::string_view helpText;
    int32_t tableIndex = -1;
    CommandHandlers handlers;
    bool lxOnly = false;
};
