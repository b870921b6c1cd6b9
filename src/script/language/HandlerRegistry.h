#pragma once

#include <initializer_list>
#include <map>
#include <string_view>
#include <utility>

#include "script/language/CommandDescription.h"

// A function and the word that it carries out. The function's signature says which kind of word it is.
struct NamedHandler {
    NamedHandler(std::string_view word, void (*function)(ZELKMachine&)) : word(word), kind(CommandTable) {
        handlers.command = function;
    }
    NamedHandler(std::string_view word, int32_t (*function)(ZELKMachine&)) : word(word), kind(IntegerTable) {
        handlers.integer = function;
    }
    NamedHandler(std::string_view word, float (*function)(ZELKMachine&)) : word(word), kind(FloatTable) {
        handlers.real = function;
    }
    NamedHandler(std::string_view word, void (*function)(ZELKMachine&, std::string&)) : word(word), kind(StringTable) {
        handlers.string = function;
    }
    NamedHandler(std::string_view word, AgentHandle (*function)(ZELKMachine&)) : word(word), kind(AgentTable) {
        handlers.agent = function;
    }
    NamedHandler(std::string_view word, ZELKVar& (*function)(ZELKMachine&)) : word(word), kind(VariableTable) {
        handlers.variable = function;
    }

    std::string_view word;
    TableKind kind;
    CommandHandlers handlers;
};

// All functions that carry out words, by kind and word. Sub-commands stand under their full names, "NEW: SIMP"; the
// numbered variables VA00 to VA99 share one function under "VAxx", and likewise those of "OVxx" and "MVxx".
//
// The words themselves are data and name no function, so the language is whole before all of its functions are.
class HandlerRegistry {
  public:
    using Map = std::multimap<std::pair<TableKind, std::string_view>, CommandHandlers>;

    static void Add(const NamedHandler& handler);
    // All slots are null when nobody carries out the word.
    static CommandHandlers Find(TableKind kind, std::string_view word);
    static const Map& GetAll();
};

// At the end of a file of handlers, at namespace scope:
//     const RegisterHandlers registration = {{"ADDV", Command_ADDV}, {"NEW: SIMP", Command_NEW_SIMP}};
struct RegisterHandlers {
    RegisterHandlers(std::initializer_list<NamedHandler> handlers) {
        for (const NamedHandler& handler : handlers) HandlerRegistry::Add(handler);
    }
};
