/*
 * Builds the full name of a word and the two orders in which lists of words are sorted.
 */
#include "script/language/CommandDescription.h"

#include <tuple>

std::string CommandDescription::GetFullName() const {
    std::string fullName;
    // Parent "NEW:" and name "SIMP" give "NEW: SIMP"; the default tableIndex of -1 gives the name
    // alone.
    if (tableIndex >= TableKindCount) fullName.append(parentName).append(" ");
    return fullName.append(name);
}

bool CommandDescription::LessByName(const CommandDescription& a, const CommandDescription& b) {
    const int order = a.GetFullName().compare(b.GetFullName());
    if (order != 0) return order < 0;
    const auto getRank = [](const CommandDescription& word) {
        return word.tableIndex < TableKindCount ? word.tableIndex : CommandTable;
    };
    return getRank(a) < getRank(b);
}

bool CommandDescription::LessByCategory(const CommandDescription& a, const CommandDescription& b) {
    return a.category != b.category ? a.category < b.category : LessByName(a, b);
}
