#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "agents/AgentHandle.h"
#include "creature/faculties/Faculty.h"
#include "creature/language/VocabWord.h"

class CreatureNames;
struct Stimulus;
struct UnderstoodSentence;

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
    enum SpecialWord : int32_t {
        Praise = 0,
        Blame = 1,
        Look = 2,
        AllIsWell = 4,
        Like = 5,
        Dislike = 6,
        Love = 7,
        Hate = 8,
        FirstOpening = 9,
        SecondOpening = 10,
        Ill = 11,
    };

    // The agent categories must be known.
    LinguisticFaculty();

    const char* GetClassName() const override { return "LinguisticFaculty"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    // Babble for every word.
    void Init() override;
    void Update() override;

    int32_t GetWordCount(int32_t type) const { return int32_t(vocabulary[size_t(type)].size()); }
    VocabWord& GetWord(int32_t type, int32_t index) { return vocabulary[size_t(type)][size_t(index)]; }
    const VocabWord& GetWord(int32_t type, int32_t index) const { return vocabulary[size_t(type)][size_t(index)]; }
    // Perfectly, or as well as a creature of its age gets it.
    void LearnWord(int32_t type, int32_t index, const std::string& text, bool isPerfect);
    // "learn noun 3 red ball", "perfect verb 1 push". False when the text is no such command.
    bool LearnFromCommand(const std::string& text);

    // --- Speech.cpp ---

    // At once.
    void SpeakSentence(const std::string& text);
    // The delay counts updates of faculties. Dropped when too many wait.
    void QueueSentence(const std::string& text, bool isBroadcast, int32_t delay, int32_t verb, int32_t noun, bool flag);
    void SayDecision();
    // Drive -1 for the strongest.
    void SayNeed(int32_t drive, int32_t delay, bool flag);
    void SayOpinion(const AgentHandle& about, int32_t delay, bool flag);
    // The catalogue's tag with the words that creatures of a genus say before they have learnt any.
    static const char* GetBabbleTag(int32_t genus);
    // The order of words in the catalogue's language, and back.
    static std::string LocaliseSyntax(const std::string& pattern);
    static std::string DelocaliseSyntax(const std::string& pattern);

    // --- SentenceParser.cpp ---

    // False when it knows no word of it. On the way it learns from the speaker.
    bool UnderstandSentence(const Stimulus& speech, std::string_view text, CreatureNames& names,
                            UnderstoodSentence& understood);

    // An order that waits until the creature looks at the thing. Neurons of "verb" and "noun"; -1 for none.
    struct PendingOrder {
        int32_t verb = -1;
        int32_t noun = -1;
        float verbAmount = 0;
        float nounAmount = 0;
    };
    PendingOrder pendingOrder;

  private:
    struct Sentence {
        std::string text;
        int32_t verb;
        int32_t noun;
        bool isBroadcast;  // other creatures hear it
        int32_t delay;
        bool flag;
    };
    struct Match {
        int32_t type = -1;
        int32_t index = -1;
    };

    // Speech.cpp
    void DeliverOrder();
    bool SpeakNextSentence();
    void SaySomething();
    AgentHandle FindPartner() const;
    bool PrepareVoice();
    void AppendOwnName(std::string& sentence);
    std::string DescribeAgent(const AgentHandle& about) const;
    std::string GetQuantifier(float share) const;
    bool HasOwnName() const;

    // SentenceParser.cpp
    size_t GetLongestWord(CreatureNames& names) const;
    bool FindWord(std::string_view phrase, Match& match);
    void LearnFromSpeaker(const Stimulus& speech, const UnderstoodSentence& understood);

    std::array<std::vector<VocabWord>, TypeCount> vocabulary;
    std::deque<Sentence> speechQueue;
    int32_t speechDelay = 0;  // before the first one is spoken
    bool voiceReady = false;
    int32_t voiceAge = -1;  // the life stage for which the voice was chosen
};
