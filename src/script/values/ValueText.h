#pragma once

#include <cstdint>
#include <iosfwd>
#include <string>

class MacroScript;
class ZELKVar;

// Any value as people read it, for tools and logs. Long lists are cut short: 1,000 elements of each list, 10,000 in
// all.
void WriteValueText(std::ostream& output, const ZELKVar& value);

// In front of a line of the debug log: "[family genus species event place] ", where the place is that in the script's
// source. All -1 without a script.
std::string MakeContextTag(const MacroScript* script, int32_t codeOffset);
