#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "agents/AgentHandle.h"

// The names that creatures have learnt for themselves. Built when first asked for, so that all who hear one sentence
// can share it.
class CreatureNames {
  public:
    struct Entry {
        AgentHandle creature;
        std::string spoken;
        std::string word;
    };

    const std::vector<Entry>& Get();
    // Of a creature without one of its own.
    static const std::string& GetDefaultName();

  private:
    bool isBuilt = false;
    std::vector<Entry> entries;
};

// What a creature makes of a sentence: the first word of each kind, and the pattern of all of them, a letter each. v is
// a verb, n a noun, d a drive, z its opposite, p the listener's own name, c another creature's, g praise, b blame, o an
// opinion, h how somebody is; 1 and 2 open a question or a request.
struct UnderstoodSentence {
    std::string pattern;
    // Indices into the vocabulary; -1 for none.
    int32_t verb = -1;
    int32_t noun = -1;
    int32_t drive = -1;
    int32_t special = -1;
    AgentHandle creature;  // whose name was heard
};
