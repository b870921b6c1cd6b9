#pragma once

#include <cstdint>

// The dialects of the script language, each after the first game that speaks it. What the engine itself did otherwise
// in those games goes by the dialect too: a few rules, and the form of old archives. Settings may name a number beyond
// them.
enum class Dialect : int32_t {
    Standard = 0,
    Mossbrook = 1,
    Brinelings = 2,
};

// That of the game which runs. Settings decide it before anything is loaded.
inline Dialect theDialect = Dialect::Standard;
