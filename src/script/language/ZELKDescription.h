#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "script/language/CommandDescription.h"

// All words of the language, in numbered tables: 0 to 5 by kind, from 6 up the sub-commands of one word each. A word's
// position in its table is its number in compiled code. Filled once at start, before any script is compiled.
class ZELKDescription {
  public:
    using Table = std::vector<CommandDescription>;

    // Adds words to the end of a table and gives them the functions that are registered for them. Throws when a word's
    // number is not its position. The parent is the word that the sub-commands follow.
    void AddTable(int32_t tableIndex, std::span<const CommandDescription> words,
                  const CommandDescription* parent = nullptr);
    // Adds a word that takes a sub-command, and the table of these.
    void AddSubcommandTable(TableKind kind, std::string_view name, std::span<const CommandDescription> subcommands);

    // The first word of that name; letter case is ignored. Null when there is none. The compiler asks for every word of
    // every script: no scan, no allocation.
    const CommandDescription* FindByName(int32_t tableIndex, std::string_view name) const;

    const std::vector<Table>& GetTables() const { return tables; }
    // Empty when there is no such table.
    const Table& GetTable(int32_t tableIndex) const;

    std::string versionText;
    std::vector<std::string> categoryNames;  // by WordCategory
    std::vector<std::string> scriptNames;    // by event number, empty where it has no name

  private:
    // Places in a table by hashed name; a power of two of them, more than half of them free (-1).
    using Index = std::vector<int32_t>;
    void UpdateIndex(int32_t tableIndex);

    std::vector<Table> tables;
    std::vector<Index> indices;
};

extern ZELKDescription theZELKDescription;
