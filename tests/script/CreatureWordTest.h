#pragma once

#include <string>

#include "tests/creature/FacultyTest.h"

// Scripts that begin with a creature as their target.
class CreatureWordTest : public FacultyTest {
  protected:
    static std::string Ask(const Agent& target, const std::string& source) {
        const std::string output = FacultyTest::Ask(target.GetSelfHandle(), source);
        std::erase(notes, 0);
        return output;
    }
    // One after the other: later ones see what earlier ones have changed.
    static void CheckFor(const Agent& target, std::initializer_list<Case> cases) {
        for (const auto& [source, output] : cases) EXPECT_EQ(Ask(target, source), output) << source;
    }

    // A lobe with one row of neurons. They take their inputs for their states, and the strongest is elected.
    static TestGene MakeLobe(std::string name, int neurons, int tissue = 0) {
        constexpr size_t colours = 4, unused = 7, rule = 48;
        name += {0, 1, 0, 0, 0, 0, char(neurons), 1};
        name.append(colours, 0);
        name += {char(tissue), 0};
        name.append(unused + rule, 0);
        name += {2, 3, 0, 42, 0, 0};
        return {BrainGene, LobeGene, 0, name.append(rule - 6, 0)};
    }
    // One dendrite from each neuron of a lobe to each of another with as many.
    static TestGene MakeTract(const std::string& from, const std::string& to) {
        constexpr size_t settings = 10, rules = 96;
        const std::string neurons = {0, 0, 0, 99, 0, 1};
        std::string data = std::string(2, 0) + from + neurons + to + neurons;
        return {BrainGene, TractGene, 0, data.append(settings + rules, 0)};
    }
};
