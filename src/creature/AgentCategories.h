#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "persistence/Classifier.h"

class Catalogue;

// How creatures see the world, as the catalogue says it: the categories of agents, which are the things that they know;
// the scripts that carry out their decisions; and how they get words wrong while they learn them.
class AgentCategories {
  public:
    static constexpr int32_t DecisionCount = 14;

    struct WordChange {
        std::string from;
        std::string to;
    };

    // Throws Catalogue::Err when a text is missing. False when there are not as many classifiers as names. Nothing has
    // changed in both cases.
    bool Read(const Catalogue& catalogue);

    int32_t GetCount() const { return int32_t(categories.size()); }
    // The first category that the agent fits into; -1 for none.
    int32_t Find(const Classifier& agent) const;
    // Empty when there is no such category.
    std::string GetName(int32_t category) const;

    // These answer -1 when there is none.
    int32_t DecisionToScript(int32_t decision) const { return GetEntry(scripts, decision); }
    int32_t ScriptToDecision(int32_t script) const;
    // The event for which the agent that a decision is about has a script.
    int32_t GetExpectedScript(int32_t decision) const { return GetEntry(expectedScripts, decision); }

    // Of the first place where each one fits, in this order.
    const std::vector<WordChange>& GetWordChanges() const { return wordChanges; }

  private:
    static int32_t GetEntry(const std::vector<int32_t>& table, int32_t decision) {
        return decision >= 0 && size_t(decision) < table.size() ? table[size_t(decision)] : -1;
    }

    struct Category {
        Classifier pattern;
        std::string name;
    };
    std::vector<Category> categories;
    std::vector<int32_t> scripts;  // by decision, as the next one
    std::vector<int32_t> expectedScripts;
    std::unordered_map<int32_t, int32_t> decisions;  // by script
    std::vector<WordChange> wordChanges;
};

inline AgentCategories theAgentCategories;
