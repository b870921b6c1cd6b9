/*
 * Fills a ZELKDescription with the words of the language in one dialect, and with the version,
 * category and script names that go with them. RegisterLanguageTables adds the main tables first
 * and the sub-command tables behind them. The commands, the integer functions and the PAT:
 * commands pass through InDialect, which merges the lists of words, sorts them by number and
 * applies the matching entries of dialectChanges. RegisterNetworkWords appends the tables of NET:,
 * and when called afterwards it leaves the numbers of the other tables as they are.
 */
#include "script/language/LanguageAssembly.h"

#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <string_view>
#include <vector>

#include "common/Numbers.h"
#include "script/language/HtmlDocumentation.h"
#include "script/language/words/WordTables.h"
#include "script/language/ZELKDescription.h"

namespace {

// By WordCategory.
constexpr std::string_view categoryNames[] = {
    "No Need to Document",
    "Agents",
    "Brain",
    "Camera",
    "CD Player",
    "Compounds",
    "Quillarks",
    "Debug",
    "Files",
    "Flow",
    "Genetics",
    "History",
    "Input",
    "Map",
    "Motion",
    "Net",
    "Ports",
    "Resources",
    "Scripts",
    "Sounds",
    "Time",
    "Variables",
    "Vehicles",
    "World",
};
// Catches a category that was added without a name. The order of the names is not checked and must
// follow the enum.
static_assert(std::size(categoryNames) == size_t(WordCategory::Count));

// What a dialect changes in a word. The functions behind these words read their operands by the dialect too.
struct DialectChange {
    TableKind kind;
    // Empty for a word of a main table, else the word before it. It must equal the parentName
    // given to InDialect, or the change is passed over.
    std::string_view parentName;
    std::string_view name;
    bool dialects[3];  // by their numbers
    std::string_view parameterTypes;
    std::string_view parameterNames;
    std::string_view helpText;  // empty: stays as it is
};

// Types and names pair up by position, so both texts of an entry change together: for DULL, the
// first i is part_id, s is sprite_file, and the seventh letter, i, is number_of_images.
constexpr DialectChange dialectChanges[] = {
    {CommandTable, "", "SCLE", {false, true, false}, "if", "pose scaleBy", ""},
    {CommandTable, "", "OUTL", {true, true, false}, "iiiii", "onOroff red green blue thickness", ""},
    {CommandTable,
     "",
     "VOLM",
     {false, true, false},
     "ii",
     "volume module",
     "Set the overall volume of the MIDI player and the sound effects.  Send 0 as the second parameter to affect just "
     "the MIDI, 1 to affect just the sound effects and anything else to affect both modules.  The MIDI volume runs "
     "from 0 (silent, which also mutes the player) to 100 (loudest); the sound effects volume runs from -10000 "
     "(silent) to 0 (loudest)."},
    {IntegerTable,
     "",
     "VOLM",
     {false, true, false},
     "i",
     "module",
     "Returns the volume the @#VOLM@ command last set for the MIDI player (module 0) or the sound effects (module 1)."},
    {CommandTable,
     "PAT:",
     "DULL",
     {false, false, true},
     "isiddii",
     "part_id sprite_file first_image rel_x rel_y rel_plane number_of_images",
     ""},
};

// Works on copies, so the tables of words stay unchanged and can serve another dialect.
std::vector<CommandDescription> InDialect(std::initializer_list<WordTable> tables, Dialect dialect, TableKind kind,
                                          std::string_view parentName = "") {
    std::vector<CommandDescription> words;
    for (const WordTable& table : tables) words.insert(words.end(), table.begin(), table.end());
    // A word's id is also its position in the table, but the lists are split by subject, so their
    // numbers can interleave once joined. Ids must differ within a table: std::sort keeps no fixed
    // order among equal ones.
    std::sort(words.begin(), words.end(), [](const auto& a, const auto& b) { return a.id < b.id; });
    for (const DialectChange& change : dialectChanges) {
        // The dialect is an index into an array of three here, so unknown values must have been
        // replaced before the call.
        if (change.kind != kind || change.parentName != parentName || !change.dialects[size_t(dialect)]) continue;
        for (CommandDescription& word : words) {
            if (word.name != change.name) continue;
            word.parameterTypes = change.parameterTypes;
            word.parameterNames = change.parameterNames;
            if (!change.helpText.empty()) word.helpText = change.helpText;
        }
    }
    return words;
}

std::vector<std::string> CollectScriptNames() {
    // One name for each number from 0 to 255; numbers without an event keep an empty one.
    std::vector<std::string> names(256);
    const DocumentationTable& events = GetScriptNumbersTable();
    // Rows 0 and 1 hold the title and the headings. A later empty row stands for repeated headings
    // and has no cells to read.
    for (size_t row = 2; row < events.size(); ++row) {
        if (events[row].empty()) continue;
        // With at, a number outside 0 to 255 throws instead of writing past the end; a negative
        // one becomes huge in the cast.
        std::string& name = names.at(size_t(ReadInteger(events[row][0])));
        // The name cell may carry the marks of a link target: "@NAME@" is stored as "NAME".
        std::copy_if(events[row][1].begin(), events[row][1].end(), std::back_inserter(name),
                     [](char letter) { return letter != '@'; });
    }
    return names;
}

}  // namespace

void RegisterLanguageTables(ZELKDescription& description, const LanguageSettings& settings) {
    // Any other value falls back to Standard, which keeps the index into DialectChange::dialects
    // in range.
    const bool isKnown = settings.dialect == Dialect::Mossbrook || settings.dialect == Dialect::Brinelings;
    const Dialect dialect = isKnown ? settings.dialect : Dialect::Standard;
    description.AddTable(CommandTable,
                         InDialect({theFlowWords, theVariableWords, theAgentWords, theDrawingWords, theMotionWords,
                                    theCreatureWords, theWorldWords, theCameraWords, theSoundAndFileWords},
                                   dialect, CommandTable));
    description.AddTable(IntegerTable, InDialect({theIntegerFunctions}, dialect, IntegerTable));
    // The variables and the float, string and agent functions go in as they are, since no entry of
    // dialectChanges has their kinds. An entry for one of them would take effect only if its list
    // went through InDialect too.
    description.AddTable(VariableTable, theVariables);
    description.AddTable(FloatTable, theFloatFunctions);
    description.AddTable(StringTable, theStringFunctions);
    description.AddTable(AgentTable, theAgentFunctions);

    // In this order: tables are numbered as they come, and compiled code names a word that takes a sub-command by its
    // place behind the others.
    description.AddSubcommandTable(CommandTable, "NEW:", theNewCommands);
    // The main tables take the numbers 0 to 5 and NEW: takes 6, so this one is 7.
    description.AddSubcommandTable(CommandTable, "MESG", theMesgCommands);
    description.AddSubcommandTable(CommandTable, "STIM", theStimCommands);
    description.AddSubcommandTable(CommandTable, "URGE", theUrgeCommands);
    description.AddSubcommandTable(CommandTable, "SWAY", theSwayCommands);
    description.AddSubcommandTable(CommandTable, "ORDR", theOrdrCommands);
    description.AddSubcommandTable(CommandTable, "GIDS", theGidsCommands);
    description.AddSubcommandTable(CommandTable, "PRT:", thePrtCommands);
    // The parent's name is given twice: the first names the table's word, the second lets
    // InDialect find the change to DULL.
    description.AddSubcommandTable(CommandTable, "PAT:", InDialect({thePatCommands}, dialect, CommandTable, "PAT:"));
    description.AddSubcommandTable(CommandTable, "DBG:", theDbgCommands);
    description.AddSubcommandTable(CommandTable, "BRN:", theBrnCommands);
    description.AddSubcommandTable(CommandTable, "MON:", theMonCommands);
    // A word that is both a command and a function has a separate table for each kind, with
    // numbers of its own.
    description.AddSubcommandTable(IntegerTable, "MON:", theMonIntegers);
    description.AddSubcommandTable(CommandTable, "PRAY", thePrayCommands);
    description.AddSubcommandTable(IntegerTable, "PRAY", thePrayIntegers);
    description.AddSubcommandTable(StringTable, "PRAY", thePrayStrings);
    description.AddSubcommandTable(CommandTable, "GENE", theGeneCommands);
    description.AddSubcommandTable(CommandTable, "FILE", theFileCommands);
    description.AddSubcommandTable(IntegerTable, "FILE", theFileIntegers);
    description.AddSubcommandTable(CommandTable, "HIST", theHistCommands);
    description.AddSubcommandTable(IntegerTable, "HIST", theHistIntegers);
    description.AddSubcommandTable(StringTable, "HIST", theHistStrings);
    // These stand apart from the PRT: commands above. Moving them there would renumber all tables
    // in between.
    description.AddSubcommandTable(IntegerTable, "PRT:", thePrtIntegers);
    description.AddSubcommandTable(StringTable, "PRT:", thePrtStrings);
    description.AddSubcommandTable(AgentTable, "PRT:", thePrtAgents);
    description.AddSubcommandTable(CommandTable, "_CD_", theCDCommands);
    description.AddSubcommandTable(IntegerTable, "_CD_", theCDIntegers);
    description.AddSubcommandTable(IntegerTable, "PAT:", thePatIntegers);

    description.versionText = settings.engineVersion;
    // Without modules, the version stands alone, with no empty brackets behind it.
    if (!settings.modules.empty()) description.versionText += " (" + settings.modules + ")";
    description.categoryNames.assign(std::begin(categoryNames), std::end(categoryNames));
    description.scriptNames = CollectScriptNames();
}

void RegisterNetworkWords(ZELKDescription& description) {
    description.AddSubcommandTable(CommandTable, "NET:", theNetCommands);
    description.AddSubcommandTable(IntegerTable, "NET:", theNetIntegers);
    description.AddSubcommandTable(StringTable, "NET:", theNetStrings);
}
