#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "agents/AgentHandle.h"
#include "creature/faculties/Faculty.h"
#include "creature/Stimulus.h"

class Agent;
class CreatureNames;
class Map;
struct UnderstoodSentence;

// Tells the brain what the creature perceives, applies the stimuli that reach it, and remembers whom it has met.
class SensoryFaculty : public Faculty {
  public:
    static constexpr int32_t StimulusCount = 99;

    // Of one chemical changed by a stimulus: what was learnt from it.
    struct ChemicalResult {
        int32_t outcome = 0;
        int32_t drive = -1;
        int32_t expectedAction = -1;
        int32_t action = -1;
    };

    SensoryFaculty();

    const char* GetClassName() const override { return "SensoryFaculty"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void ReadFromGenome(Genome& genome) override;
    void Update() override;
    void ClearAgentReferences() override;
    // It remembers as many creatures as the brain has room for.
    void SizeToFriendOrFoeLobe();

    // -1 for an agent that fits into none. Kept with the agent.
    static int32_t GetCategoryOfAgent(const AgentHandle& agent);
    // The agent that stands for a category in what the creature sees; null for none.
    AgentHandle GetRepresentative(int32_t category) const;
    // The agent that spoke becomes that of its category; -1 when the creature cannot see it, or is not awake.
    int32_t MakeRepresentative(const AgentHandle& speaker);
    int32_t MakeCreatureRepresentative(const AgentHandle& speaker);
    // How it chooses among what it sees of a category. Nothing happens for others, which answer 0.
    void SetCategoryAlgorithm(int32_t category, int32_t algorithm) {
        if (uint32_t(category) < categoryAlgorithms.size()) categoryAlgorithms[size_t(category)] = algorithm;
    }
    int32_t GetCategoryAlgorithm(int32_t category) const {
        return uint32_t(category) < categoryAlgorithms.size() ? categoryAlgorithms[size_t(category)] : 0;
    }

    void UpdateFriendOrFoe(const AgentHandle& met);
    // Both 0 for a stranger.
    void GetFriendOrFoeOpinion(const AgentHandle& other, float& liking, float& strength);

    // One of its genes, by number. Nothing happens when there is no such stimulus.
    void StimulateFromGene(const AgentHandle& source, int32_t number, int32_t action, float strength, bool silent);
    // The names are those of all creatures, for whoever sends one stimulus to many.
    void ProcessStimulus(const Stimulus& stimulus, CreatureNames* names = nullptr);
    // Changes a chemical so that the creature learns from the change, when a drive stands behind it.
    ChemicalResult ApplyStimulusChemical(int32_t chemical, float amount, int32_t action, const AgentHandle& source);

    const Stimulus& GetStimulus(int32_t number) const { return stimuli[size_t(number)]; }
    int32_t GetDriveCount() const { return int32_t(driveChemicals.size()); }
    // -1 for a drive that does not exist.
    int32_t GetDriveChemical(int32_t drive) const {
        return uint32_t(drive) < driveChemicals.size() ? driveChemicals[size_t(drive)] : -1;
    }

    // A creature that it remembers, at the place of its neuron in the lobe of friends and foes.
    struct Acquaintance {
        AgentHandle agent;
        std::string moniker;  // empty when the place was never used
        int32_t since = 0;    // the creature's own age in ticks then
    };
    std::vector<Acquaintance> acquaintances;
    std::vector<AgentHandle> representatives;  // by category

  private:
    struct AppliedChemical {
        int32_t chemical = 0;
        float amount = 0;
        float change = 0;
        ChemicalResult result;
    };

    void LoadCategoryAlgorithms();

    // SensoryUpdate.cpp
    void FeedSituation();
    float GetNearnessOfMate() const;
    void FeedIt();
    void FeedSmells();
    void ChooseRepresentatives();
    AgentHandle ChooseRepresentative(int32_t category, const AgentHandle& previous);
    AgentHandle ChooseFromNearest(const std::vector<AgentHandle>& seen) const;
    void FeedCategoryPosition(int32_t category);
    float GetHorizontalDistance(const Agent& other) const;

    // FriendOrFoe.cpp
    Acquaintance* FindAcquaintance(const AgentHandle& other);
    Acquaintance* FindFreePlace();
    void MarkOpinion(const Acquaintance& acquaintance, int32_t state, float value);
    void PrimeKinship(const Acquaintance& acquaintance);
    void MarkActions(const AgentHandle& met, const char* tag);

    // StimulusHandling.cpp
    enum Outcome : int32_t { Applied = 0, HalfApplied = 1, Dropped = 2, WokenUp = 3 };
    Outcome GetOutcome(const Stimulus& stimulus);
    AppliedChemical ApplyChemical(const Stimulus& stimulus, size_t slot);
    // As it was sent, and by what became of it here.
    void RecordStimulus(const Stimulus& stimulus, const Stimulus& applied, Outcome outcome,
                        const std::array<AppliedChemical, 4>& chemicals) const;

    // HeardSpeech.cpp
    bool HearsOwnName(const std::string& text) const;
    void HandleSpeech(const Stimulus& stimulus, CreatureNames& names);
    void ObeySentence(const Stimulus& stimulus, const UnderstoodSentence& sentence);
    void Reply(const Stimulus& stimulus, const UnderstoodSentence& sentence, CreatureNames& names);

    std::vector<int32_t> driveChemicals;
    std::vector<int32_t> categoryAlgorithms;
    std::array<Stimulus, StimulusCount> stimuli;
    bool addedThisUpdate = false;  // it gets to know one creature at a time

    // What it sees while it chooses representatives, by category; and the nearest of one category.
    std::vector<std::vector<AgentHandle>> seenByCategory;
};
