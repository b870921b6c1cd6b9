/*
 * Keeps the source of a script with a table from code offsets to source offsets, and shows the
 * text around the place of an error. WriteErrorContext looks the place up in the table and hands
 * it to WriteSourceExcerpt, which works on any text.
 */
#include "script/compiler/DebugInfo.h"

#include <algorithm>
#include <ostream>

#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<DebugInfo> registration("DebugInfo");

// How much of the source an excerpt shows.
constexpr size_t lengthBefore = 20;
constexpr size_t wholeLength = 50;

}  // namespace

bool DebugInfo::Write(QuillarksArchive& archive) const {
    // Read has to take the two items in this same order.
    archive.Write(source);
    archive.Write(positions);
    return true;
}

bool DebugInfo::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    archive.Read(source);
    archive.Read(positions);
    return true;
}

int32_t DebugInfo::FindSourceOffset(int32_t codeOffset) const {
    // This is the first entry beyond the offset, so the one before it is wanted. With entries at
    // 0, 6 and 14, offset 10 finds 14 and steps back to 6.
    const auto next = positions.upper_bound(codeOffset);
    return next == positions.begin() ? 0 : std::prev(next)->second;
}

void DebugInfo::WriteErrorContext(int32_t codeOffset, std::ostream& output) const {
    WriteSourceExcerpt(output, FindSourceOffset(codeOffset), source);
}

void WriteSourceExcerpt(std::ostream& output, int32_t position, std::string_view source) {
    // Negative positions become 0 before the cast, which would make them huge; those past the end
    // become the end.
    const size_t place = std::min(size_t(std::max(position, 0)), source.size());
    // Position 30 in a source of 100 characters shows 10 to 60, with dots on both sides.
    const bool hasMoreBefore = place >= lengthBefore;
    const size_t start = hasMoreBefore ? place - lengthBefore : 0;
    const bool hasMoreAfter = source.size() - start >= wholeLength;
    const size_t end = hasMoreAfter ? start + wholeLength : source.size();
    output << (hasMoreBefore ? " ... " : " [") << source.substr(start, place - start) << "{@}"
           << source.substr(place, end - place) << (hasMoreAfter ? " ... " : "]");
}
