#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "agents/AgentHandle.h"
#include "creature/faculties/Faculty.h"
#include "creature/language/VocabWord.h"

// The words that a creature knows, what it says, and what it makes of what it hears.
class LinguisticFaculty : public Faculty {
  public:
    enum WordType : int32_t {
        Verb = 0,
        Noun = 1,
        Drive = 2,
        Special = 3,
        Qualifier = 4,
        Personal = 5,  // its own name
        NiceDrive = 6,
        TypeCount = 7,
    };

    LinguisticFaculty();

    const char* GetClassName() const override { return "LinguisticFaculty"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void Init() override;
    void Update() override;

    int32_t GetWordCount(int32_t type) const { return int32_t(vocabulary[size_t(type)].size()); }
    VocabWord& GetWord(int32_t type, int32_t index) { return vocabulary[size_t(type)][size_t(index)]; }
    // Perfectly, or as well as a creature of its age gets it.
    void LearnWord(int32_t type, int32_t index, const std::string& text, bool perfect);
    // False when the text is no command to learn a word.
    bool LearnFromCommand(const std::string& text);

    // At once.
    void SpeakSentence(const std::string& text);
    // The delay counts updates of faculties. Dropped when too many wait.
    void QueueSentence(const std::string& text, bool broadcast, int32_t delay, int32_t verb, int32_t noun, bool flag);
    void SayDecision();
    // Drive -1 for the strongest.
    void SayNeed(int32_t drive, int32_t delay, bool flag);
    void SayOpinion(const AgentHandle& agent, int32_t delay, bool flag);

  private:
    std::array<std::vector<VocabWord>, TypeCount> vocabulary;
};
