#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>

#include "script/values/ZELKVar.h"

class QuillarksArchive;

// Variables that scripts and the engine know by name: those of a world (GAME), and those that live as long as the
// program runs (ZURE). Names are exact.
class GameVariables {
  public:
    // The word of the language that stands for the table, for error texts.
    explicit GameVariables(std::string word) : word(std::move(word)) {}

    // Made as the integer 0 when there is none. The variable keeps its place until it is deleted. Throws for an empty
    // name.
    ZELKVar& Get(std::string_view name);
    // Null when there is none.
    const ZELKVar* Find(std::string_view name) const;
    void Delete(std::string_view name);
    // Made when there is none, as for Get; what is no number counts as 0.
    int32_t GetInteger(std::string_view name);
    float GetFloat(std::string_view name);

    // The first name after the empty text, then each next one, and in the end the empty text again.
    std::string GetNextName(std::string_view previous) const;

    void Write(QuillarksArchive& archive) const;
    // Adds to what is there; a stored value replaces that of the same name.
    void Read(QuillarksArchive& archive);

  private:
    std::string word;
    std::map<std::string, ZELKVar, std::less<>> variables;
};

// ZURE: they live from world to world, and end with the program.
inline GameVariables theZureVariables{"ZURE"};
