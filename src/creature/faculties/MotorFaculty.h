#pragma once

#include <array>
#include <cstdint>

#include "agents/AgentHandle.h"
#include "creature/faculties/Faculty.h"

// Turns what the brain chooses into what the creature does: it attends to an agent, and runs the scripts of its
// decisions and of actions that it has no choice about.
class MotorFaculty : public Faculty {
  public:
    static constexpr int32_t InvoluntaryCount = 8;

    struct InvoluntaryAction {
        float level = 0;      // a locus
        uint8_t latency = 0;  // updates before it may start again
    };

    const char* GetClassName() const override { return "MotorFaculty"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void Update() override;
    float* GetLocusAddress(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) override;

    // Is the action done to something?
    static bool NeedsObject(int32_t action);

    // -1 for none, all of them.
    int32_t attention = -1;          // a category of agents
    int32_t decision = -1;           // the number of an action
    int32_t involuntaryAction = -1;  // the one that is going on
    int32_t forcedAttention = -1;    // these two in place of what the brain wants
    int32_t forcedDecision = -1;
    std::array<InvoluntaryAction, InvoluntaryCount> involuntary;

  private:
    void UpdateAttention(const AgentHandle& previousIt);
    bool ActInvoluntarily();
    void Decide(bool hasItChanged);
    bool StartScript(int32_t event);
    bool StartObjectScript(const AgentHandle& it, int32_t action) const;
    void StopActing();
    void RecordDecision(int32_t previous, int32_t outcome, int32_t event) const;
};
