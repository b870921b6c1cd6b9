#pragma once

#include <array>
#include <cstdint>
#include <string>

// An instinct, and what came of it when the brain dreamt of it.
struct InstinctReport {
    std::array<std::string, 3> lobes;            // the names; "****" for an unused input
    std::array<int32_t, 3> storedNeurons{};      // as the instinct has them
    std::array<int32_t, 3> neurons{-1, -1, -1};  // as the brain takes them
    int32_t decision = -1;
    int32_t drive = 0;
    float amount = 0;
    bool reinforced = false;  // the brain took the decision
    int32_t decisionTaken = -1;
    int32_t remaining = 0;  // instincts that still wait
};

// How one update of a tract has changed its dendrites for reward, or for punishment.
struct ReinforcementReport {
    struct Entry {
        int32_t dendrite;
        int32_t source;
        int32_t destination;
        float sourceActivity;
        float weightBefore;
        float weightAfter;
    };
    static constexpr int32_t MostEntries = 8;

    int32_t tract = 0;
    int32_t kind = 0;  // 0 reward, 1 punishment
    int32_t chemical = 0;
    float level = 0;
    float threshold = 0;
    float rate = 0;
    int32_t changeCount = 0;
    float changeSum = 0;
    int32_t entryCount = 0;
    std::array<Entry, MostEntries> entries;  // those with the most active sources
};

// Whoever observes a brain. Nothing of the reports lives on after the call.
class BrainMonitorSink {
  public:
    virtual void ReportInstinct(const InstinctReport& report) = 0;
    virtual void ReportDreamKnowledge(int32_t drive, int32_t attention, int32_t decision, float strength) = 0;
    virtual void ReportChemicalChange(int32_t chemical, float change) = 0;
    virtual void ReportReinforcement(const ReinforcementReport& report) = 0;

  protected:
    ~BrainMonitorSink() = default;
};
