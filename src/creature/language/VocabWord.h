#pragma once

#include <cstdint>
#include <string>

// One word of a creature's vocabulary: what it should be, and what the creature makes of it.
struct VocabWord {
    // Taught, perfectly or as well as a creature of that stage of life gets it.
    void Set(const std::string& newWord, int32_t lifeStage, bool isPerfect);
    // Heard, or used by the creature itself, in the place of this word.
    void Hear(const std::string& heard);

    // The first syllable, mostly twice.
    void BabyTalk();
    // With letters that are hard to say replaced by easier ones.
    void ConvertChunks();

    std::string word;
    std::string spoken;
    float strength = 0;  // how well it is known, from 0 to 1
};
