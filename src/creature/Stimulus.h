#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "agents/AgentHandle.h"

class Agent;

// What reaches creatures from outside: a pat, a sound, a sentence, an urge, a change of their chemistry.
struct Stimulus {
    enum Mode : int32_t { Hear = 0, See = 1, Touch = 2, OneCreature = 3 };
    // The bits of features. From DirectChemical on, one for each chemical.
    enum Feature : uint8_t {
        ScalesWithStrength = 1,
        ActsAsleep = 4,
        ConcernsSource = 8,
        DirectChemical = 16,  // past the drives: nothing is learnt from it
    };

    // To every creature that perceives the source, or to the one that is named. With nounFromSource the source's
    // category becomes the noun.
    void Send(bool nounFromSource);

    int32_t number = -1;  // of one in the creature's own genes; -1 when this record says it all
    int32_t mode = -1;
    int32_t action = -1;  // the event of the script that causes it
    AgentHandle source;
    AgentHandle creature;    // for one creature
    float significance = 0;  // the urge to attend to the noun, a category of agents
    float intensity = 0;     // the urge to do the verb, an action
    int32_t noun = -1;
    int32_t verb = -1;
    std::string text;         // what is said
    bool speechFlag = false;  // set by creatures that speak
    uint8_t features = 0;
    std::array<int32_t, 4> chemicals{};  // 0 for none
    std::array<float, 4> amounts{};
    float strength = 1;
    bool silent = false;  // nothing is learnt from it

  private:
    bool Reaches(const Agent& listener) const;
};
