#pragma once

#include <cstdint>
#include <string>

#include "agents/AgentHandle.h"

// Takes in a creature that was exported, by the name of the main chunk of its package.
//
// When this world knows another past of it, or has it still, the creature comes back as a clone. Packages come from
// strangers: a damaged one is set aside, and nothing else has changed then.
struct CreatureImport {
    enum Result : int32_t {
        AsItself = 0,
        AsClone = 1,
        NotFound = 2,
        Failed = 4,
    };

    // What Run would answer.
    static Result Ask(const std::string& name);
    // The creature is null when there is none. Unless the package is kept, it goes to the porch of the world.
    static Result Run(const std::string& name, bool keepsPackage, AgentHandle& creature);
};
