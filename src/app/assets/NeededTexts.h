#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class Catalogue;

// Does the program itself ask for the texts of this tag? Without them it does not start, stops at the next creature, or
// lets packages bring what it would refuse. All other texts are for scripts.
bool IsNeededByProgram(std::string_view tag);

// Does the tag say what packages may hold? Each package of the player that breaks such a rule is set aside: none but
// the game makes them.
bool IsRuleForPackages(std::string_view tag);

struct NeededTexts {
    std::string_view tag;
    int32_t count;  // at least so many
};
// Those without which no creature of the genus is born, thinks and learns to speak.
std::vector<NeededTexts> ListTextsOfCreatures(int32_t genus);
// A tag of which the program has fewer texts now than before, or fewer than it needs, or another rule for packages;
// empty when there is none.
std::string FindLostTexts(const Catalogue& before, const Catalogue& now);
