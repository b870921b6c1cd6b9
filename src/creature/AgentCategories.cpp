/*
 * Fills the tables of AgentCategories from the catalogue and answers lookups in them. Read pairs
 * lists by position: a name belongs to the classifier with the same index, and a decision is
 * itself the index of its scripts. Until Read has succeeded once, the tables are empty and the
 * lookups find nothing.
 */
#include "creature/AgentCategories.h"

#include <algorithm>
#include <string_view>

#include "common/Catalogue.h"
#include "common/Characters.h"
#include "common/Numbers.h"

namespace {

// "3 9 0": family, genus and species. What is missing counts as 0.
Classifier ReadClassifier(std::string_view text) {
    const auto readNext = [&] {
        while (!text.empty() && IsSpace(text.front())) text.remove_prefix(1);
        const int32_t number = ReadInteger(text);
        while (!text.empty() && !IsSpace(text.front())) text.remove_prefix(1);
        // Drops what is left of the word, so that the next call starts at the next one: "3x 9"
        // gives 3, then 9.
        return number;
    };
    const int32_t family = readNext();
    const int32_t genus = readNext();
    return {family, genus, readNext()};
}

std::vector<AgentCategories::WordChange> ReadWordChanges(const Catalogue& catalogue) {
    constexpr std::string_view tag = "vocab_convert_chunks";
    if (!catalogue.HasTag(tag)) {
        return {{"ph", "f"},  {"ss", "s"},   {"sh", "th"}, {"s", "th"},  {"th", "d"},  {"j", "d"},
                {"r", "w"},   {"ion", "un"}, {"in", "im"}, {"nn", "n"},  {"rr", "r"},  {"ea", "ee"},
                {"ai", "ay"}, {"v", "w"},    {"ck", "k"},  {"ng", "nk"}, {"oa", "ow"}, {"or", "aw"}};
    }
    std::vector<AgentCategories::WordChange> changes;
    // Two texts in a row make one change. With five texts, the pairs start at 0 and 2, and the
    // last text is left out.
    for (int32_t i = 0; i + 1 < catalogue.GetCount(tag); i += 2)
        changes.push_back({catalogue.GetText(tag, i), catalogue.GetText(tag, i + 1)});
    return changes;
}

}  // namespace

bool AgentCategories::Read(const Catalogue& catalogue) {
    constexpr std::string_view names = "Agent Categories";
    constexpr std::string_view classifiers = "Agent Classifiers";
    if (catalogue.GetCount(names) != catalogue.GetCount(classifiers)) return false;

    // Everything is gathered here and moved over at the end, so a text that throws halfway leaves
    // the old tables whole.
    AgentCategories read;
    for (int32_t i = 0; i < catalogue.GetCount(names); ++i)
        read.categories.push_back({ReadClassifier(catalogue.GetText(classifiers, i)), catalogue.GetText(names, i)});
    for (int32_t i = 0; i < DecisionCount; ++i) {
        const int32_t script = ReadInteger(catalogue.GetText("Action Script To Neuron Mappings", i));
        read.scripts.push_back(script);
        // Several decisions may share a script; the last one then answers for it. If 2 and 5 both
        // have script 16, ScriptToDecision(16) gives 5, though DecisionToScript gives 16 for both.
        read.decisions[script] = i;
        read.expectedScripts.push_back(ReadInteger(catalogue.GetText("Decision Offsets to Expected Agent Script", i)));
    }
    read.wordChanges = ReadWordChanges(catalogue);
    *this = std::move(read);
    return true;
}

// The order in the catalogue matters: a broad pattern hides any narrower one that comes after it.
int32_t AgentCategories::Find(const Classifier& agent) const {
    const auto fits = [&](const Category& category) { return category.pattern.Matches(agent); };
    const auto category = std::find_if(categories.begin(), categories.end(), fits);
    return category == categories.end() ? -1 : int32_t(category - categories.begin());
}

std::string AgentCategories::GetName(int32_t category) const {
    return category >= 0 && category < GetCount() ? categories[size_t(category)].name : std::string();
}

int32_t AgentCategories::ScriptToDecision(int32_t script) const {
    const auto decision = decisions.find(script);
    return decision == decisions.end() ? -1 : decision->second;
}
