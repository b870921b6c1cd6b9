#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "script/language/CommandDescription.h"

class ZELKDescription;

// Every word of the language, and behind them one record for each family of numbered variables: "VAxx" for VA00 to
// VA99. The words that are not documented are there too: see CommandDescription::IsDocumented.
std::vector<CommandDescription> CollectDescriptions(const ZELKDescription& language);

// A line with name, kind and parameters, then the help text without its markup.
std::string PlainTextDescription(const CommandDescription& word);

// "command", "integer" ...: what the word is, or the word before it.
std::string_view GetKindName(const CommandDescription& word);
// The operands that scripts write, with the names of their types.
struct Parameter {
    std::string_view name;
    std::string_view type;
};
std::vector<Parameter> ListParameters(const CommandDescription& word);
