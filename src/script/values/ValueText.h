#pragma once

#include <cstdint>
#include <iosfwd>
#include <string>

class Classifier;
class DebugInfo;
class ZELKVar;

// Any value as people read it, for tools and logs. Long lists are cut short: 1,000 elements of each list, 10,000 in
// all.
void WriteValueText(std::ostream& output, const ZELKVar& value);

// In front of a line of the debug log: "[family genus species event place] ", where the place is that in the script's
// source. All are -1 when no script runs.
std::string MakeContextTag(const Classifier* script, const DebugInfo* debugInfo, int32_t codeOffset);
