/*
 * Stores the words in numbered tables and keeps a hash index beside each one for lookup by name.
 * AddTable appends words and then rebuilds the index of that table, and AddSubcommandTable calls
 * it twice, for the parent word and for its sub-commands. The vectors of tables and indices always
 * grow together. FindByName returns pointers into the tables, and adding words can move them, so
 * the tables should be complete before such pointers are kept.
 */
#include "script/language/ZELKDescription.h"

#include <algorithm>
#include <bit>

#include "common/Characters.h"
#include "common/Exceptions.h"
#include "common/Format.h"
#include "script/language/HandlerRegistry.h"

ZELKDescription theZELKDescription;

namespace {

// The sizes are compared first because std::equal reads as many letters from b as a has.
bool AreEqualIgnoringCase(std::string_view a, std::string_view b) {
    return a.size() == b.size() &&
           std::equal(a.begin(), a.end(), b.begin(), [](char x, char y) { return ToUpper(x) == ToUpper(y); });
}

// Hashes the capital form of each letter, so that names which AreEqualIgnoringCase takes as equal
// start their search at the same place. Both functions have to treat case alike, or FindByName
// would miss words.
uint32_t Hash(std::string_view name) {
    uint32_t hash = 2166136261u;
    for (const char letter : name) hash = (hash ^ uint8_t(ToUpper(letter))) * 16777619u;
    // Callers keep only the low bits of the hash, so the high bits are mixed into them here.
    return hash ^ (hash >> 15);
}

}  // namespace

// Can be called several times for one table: the numbering goes on where the last call stopped. On
// a wrong number it throws midway, with the words before it already in the table and the index not
// yet rebuilt.
void ZELKDescription::AddTable(int32_t tableIndex, std::span<const CommandDescription> words,
                               const CommandDescription* parent) {
    // A gap leaves empty tables: with six tables, index 8 makes nine, and 6 and 7 stay empty. Both
    // vectors get the same size because FindByName checks the index against the tables alone.
    if (size_t(tableIndex) >= tables.size()) {
        tables.resize(size_t(tableIndex) + 1);
        indices.resize(tables.size());
    }
    Table& table = tables[size_t(tableIndex)];
    table.reserve(table.size() + words.size());
    // Taken by value: the fields set below belong to the stored copy, and the caller's words stay
    // as they were.
    for (CommandDescription word : words) {
        // With three words in the table, the next must have number 3. UpdateIndex relies on this
        // too, since it stores numbers and FindByName uses them as positions.
        if (size_t(word.id) != table.size())
            throw BasicException(FormatText("The word %s has the number %d but the place %d.", word.name, word.id,
                                            int32_t(table.size())));
        word.tableIndex = tableIndex;
        // A sub-command learns its parent's name and table but gets no functions here. Without a
        // parent the table index is read as a kind for the search, so such words belong in the
        // tables by kind.
        if (parent) {
            word.parentName = parent->name;
            word.parentTableIndex = parent->tableIndex;
        } else {
            word.handlers = HandlerRegistry::Find(TableKind(tableIndex), word.name);
        }
        table.push_back(word);
    }
    UpdateIndex(tableIndex);
}

// The parent word takes the next free number of its kind's table, which is what AddTable demands
// of it.
void ZELKDescription::AddSubcommandTable(TableKind kind, std::string_view name,
                                         std::span<const CommandDescription> subcommands) {
    CommandDescription parent(int32_t(GetTable(kind).size()), name, "*", "subcommand", WordCategory::Undocumented, "X");
    // The new table goes behind all others, but never among those reserved for the kinds. With six
    // kinds, two existing tables give index 6 and nine give index 9.
    parent.subTableIndex = std::max<int32_t>(int32_t(tables.size()), TableKindCount);
    // The index of the sub-table has to be set before this call, because AddTable stores a copy of
    // the parent.
    AddTable(kind, {&parent, 1});
    // AddTable set the table index only in its own copy. The sub-commands read it from this one.
    parent.tableIndex = kind;
    AddTable(parent.subTableIndex, subcommands, &parent);
}

// Starts at the place given by the hash and steps on, wrapping round at the end, until the name
// matches or a free place shows that it is not there. UpdateIndex leaves free places in every
// index, so the loop ends.
const CommandDescription* ZELKDescription::FindByName(int32_t tableIndex, std::string_view name) const {
    // A table that was only created to fill a gap has an index without places, for which the mask
    // below would be useless. A negative table index turns into a huge number and is refused as
    // well.
    if (size_t(tableIndex) >= tables.size() || indices[size_t(tableIndex)].empty()) return nullptr;
    const Table& table = tables[size_t(tableIndex)];
    const Index& index = indices[size_t(tableIndex)];
    const size_t mask = index.size() - 1;
    for (size_t place = Hash(name) & mask; index[place] >= 0; place = (place + 1) & mask) {
        const CommandDescription& word = table[size_t(index[place])];
        if (AreEqualIgnoringCase(word.name, name)) return &word;
    }
    return nullptr;
}

// Returns a reference, so the empty table for an unknown index has to be static.
// AddSubcommandTable relies on it: the first word of a kind whose table does not exist yet gets
// number 0.
const ZELKDescription::Table& ZELKDescription::GetTable(int32_t tableIndex) const {
    static const Table none;
    return size_t(tableIndex) < tables.size() ? tables[size_t(tableIndex)] : none;
}

// Builds the index anew from the whole table, since the place of a word depends on the number of
// places, which grows with the table.
void ZELKDescription::UpdateIndex(int32_t tableIndex) {
    const Table& table = tables[size_t(tableIndex)];
    Index& index = indices[size_t(tableIndex)];
    // Three words ask for 7 places and get 8, four ask for 9 and get 16, and an empty table gets a
    // single free one. More than half stay free, which keeps searches short and makes sure that
    // they end.
    index.assign(std::bit_ceil(2 * table.size() + 1), -1);
    // In order of numbers: of several words with one name, the first is met first.
    for (const CommandDescription& word : table) {
        size_t place = Hash(word.name) & (index.size() - 1);
        while (index[place] >= 0) place = (place + 1) & (index.size() - 1);
        // The number serves as the position in the table, which AddTable has checked.
        index[place] = word.id;
    }
}
