#pragma once

#include <string_view>

// Does the program itself ask for the texts of this tag? Without them it does not start, stops at the next creature, or
// lets packages bring what it would refuse. All other texts are for scripts.
bool IsNeededByProgram(std::string_view tag);
