/*
 * Guards the vocabulary of the script language: the tables of words with their numbers, operands,
 * help texts and functions. Assemble registers the tables for a dialect, and GetLanguage keeps one
 * standard description, with the network words added, which the tests share. Many tests walk over
 * all its words with ForEachWord and compare what they gather with lists written out here. Words
 * that came after the counts in knownCounts are let through where the lists only fix the older
 * ones.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <zlib.h>

#include <algorithm>
#include <set>
#include <span>
#include <sstream>

#include "script/language/HandlerRegistry.h"
#include "script/language/HtmlDocumentation.h"
#include "script/language/LanguageAssembly.h"
#include "script/language/ZELKDescription.h"

namespace {

// Builds a new description at each call, so the dialect test can hold several that differ. The
// network words are not in it.
ZELKDescription Assemble(Dialect dialect = Dialect::Standard, const std::string& modules = "") {
    ZELKDescription description;
    RegisterLanguageTables(description, {dialect, "2.296 (LX 7.16)", modules});
    return description;
}

const ZELKDescription& GetLanguage() {
    static const ZELKDescription language = [] {
        ZELKDescription description = Assemble();
        // Comes after the other tables, so the sub-tables of NET: get the highest numbers. The
        // test of the sub-commands counts on that order.
        RegisterNetworkWords(description);
        return description;
    }();
    return language;
}

// Sub-commands lie in tables of their own, so this reaches them as well as the words that lead to
// them.
template <typename Check>
void ForEachWord(const Check& check) {
    for (const ZELKDescription::Table& table : GetLanguage().GetTables())
        for (const CommandDescription& word : table) check(word);
}

std::vector<std::string> Split(std::string_view text) {
    // The braces matter: with round brackets this line would declare a function and not a stream.
    std::istringstream words{std::string(text)};
    return {std::istream_iterator<std::string>(words), {}};
}

// How many words each table has had since scripts are saved. New ones come behind them.
constexpr size_t knownCounts[] = {284, 174, 311, 73, 49, 24, 5, 2,  4,  4, 4, 4, 5, 8, 13, 18, 9, 6, 1,
                                  2,   12,  5,   5,  8,  1,  5, 18, 10, 3, 1, 1, 6, 3, 2,  12, 6, 5};

// Numbers start at 0, so with 284 known words in table 0 the last old one is JECT with 283, and a
// word numbered 284 is new. Words in a table behind the known ones are new whatever their number.
bool IsNew(const CommandDescription& word) {
    const auto table = size_t(word.tableIndex);
    return table >= std::size(knownCounts) || size_t(word.id) >= knownCounts[table];
}

// Gives -1 for a name that is not in the table. No word has that number, so the comparison fails
// and shows the name.
int32_t GetId(int32_t table, std::string_view name) {
    const CommandDescription* const word = GetLanguage().FindByName(table, name);
    return word ? word->id : -1;
}

}  // namespace

// Saved scripts are compiled anew when they are read, and refused when their code is not as long as it was: words stay,
// with the same operands.
TEST(Vocabulary, KeepsTheWordsOfSavedScripts) {
    std::string words;
    for (size_t i = 0; i < std::size(knownCounts); ++i) {
        const ZELKDescription::Table& table = GetLanguage().GetTable(int32_t(i));
        // Must stop the test here, since taking the first words of a table that has become too
        // short would read past its end.
        ASSERT_GE(table.size(), knownCounts[i]) << "a word of table " << i << " is gone";
        for (const CommandDescription& word : std::span(table).first(knownCounts[i]))
            words.append(word.name).append(" ").append(word.parameterTypes).append("\n");
    }
    // The checksum covers name and operand types of the known words in order, one to a line.
    // Renaming, moving or retyping one of them changes it, while a word added at the end of a
    // table does not.
    EXPECT_EQ(crc32(0, reinterpret_cast<const Bytef*>(words.data()), uInt(words.size())), 0xF28A8328);
}

TEST(Vocabulary, HasAllWordsAtTheirNumbers) {
    // Variables are numbered in blocks of a hundred: VA from 0, OV from 100 and MV from 200, so
    // OV37 is 137 and MV05 is 205. The single variables start at 300.
    const struct {
        int32_t table;
        std::string_view name;
        int32_t id;
    } cases[] = {
        // The compiler writes these by number.
        {CommandTable, "NEXT", 8},
        {CommandTable, "GOTO", 16},
        {CommandTable, "STOP", 17},
        {CommandTable, "ELST NEXT", 134},
        {CommandTable, "TARG", 20},
        {CommandTable, "OUTL", 249},
        {CommandTable, "JECT", 283},
        {IntegerTable, "TOUC", 20},
        {IntegerTable, "VOLM", 164},
        {IntegerTable, "FMCT", 173},
        {FloatTable, "DIST", 25},
        {FloatTable, "VARC", 72},
        {StringTable, "ZELK", 21},
        {AgentTable, "TARG", 0},
        // These families have one function each, which goes by the number.
        {VariableTable, "VA00", 0},
        {VariableTable, "VA99", 99},
        {VariableTable, "OV37", 137},
        {VariableTable, "MV05", 205},
        {VariableTable, "VELX", 300},
        {VariableTable, "ZURE", 310},
    };
    for (const auto& [table, name, id] : cases) EXPECT_EQ(GetId(table, name), id) << name;
}

TEST(Vocabulary, KeepsSubcommandsInTheOrderOfTheirOperations) {
    const struct {
        int32_t kind;
        std::string_view parent;
        std::string_view names;
    } cases[] = {
        {CommandTable, "NEW:", "SIMP COMP VHCL CREA CRAG"},
        {CommandTable, "MESG", "WRIT WRT+"},
        {CommandTable, "STIM", "SHOU SIGN TACT WRIT"},
        {CommandTable, "URGE", "SHOU SIGN TACT WRIT"},
        {CommandTable, "SWAY", "SHOU SIGN TACT WRIT"},
        {CommandTable, "ORDR", "SHOU SIGN TACT WRIT"},
        {CommandTable, "GIDS", "ROOT FMLY GNUS SPCS DUMP"},
        {CommandTable, "PRT:", "INEW IZAP ONEW OZAP JOIN SEND BANG KRAK"},
        {CommandTable, "PAT:", "DULL BUTT TEXT FIXD CMRA GRPH KILL MOVE TXTC FXDC CHAR MIRA FLIP"},
        {CommandTable,
         "DBG:", "PAWS PLAY TOCK FLSH POLL OUTV OUTS PROF CPRO HTML ASRT WTIK TACK CTAG SPRO OUTM METL SHDR"},
        {CommandTable, "BRN:", "SETN SETD SETL SETT DMPB DMPL DMPT DMPN DMPD"},
        {CommandTable, "MON:", "OPEN SHUT EVNT CHEM INSQ KNOW"},
        {IntegerTable, "MON:", "SESN"},
        {CommandTable, "PRAY", "REFR GARB"},
        {IntegerTable, "PRAY", "COUN AGTI DEPS FILE TEST INJT EXPO IMPO MAKE KILL SIZE EXPV"},
        {StringTable, "PRAY", "PREV NEXT AGTS BACK FORE"},
        {CommandTable, "GENE", "CROS MOVE KILL LOAD CLON"},
        {CommandTable, "FILE", "OOPE OCLO OFLU IOPE ICLO JDEL GLOB EXEC"},
        {IntegerTable, "FILE", "EXST"},
        {CommandTable, "HIST", "EVNT UTXT NAME WIPE FOTO"},
        {IntegerTable, "HIST",
         "COUN TYPE WTIK TAGE RTIM CAGE GEND GNUS VARI WVET FIND FINR SEAN TIME YEAR DATE MUTE CROS"},
        {StringTable, "HIST", "MON1 MON2 UTXT WNAM WUID NAME NEXT PREV FOTO NETU"},
        {IntegerTable, "PRT:", "ITOT OTOT FROM"},
        {StringTable, "PRT:", "NAME"},
        {AgentTable, "PRT:", "FRMA"},
        {CommandTable, "_CD_", "INIT PLAY STOP PAWS EJCT SHUT"},
        {IntegerTable, "_CD_", "FRQL FRQM FRQH"},
        {IntegerTable, "PAT:", "MIRA FLIP"},
        {CommandTable, "NET:", "LINE WHON WHOF WHOD WRIT HEAR HEAD PASS WHOZ RUSO UNIK STAT"},
        {IntegerTable, "NET:", "LINE EXPO ULIN MAKE ERRA RAWE"},
        {StringTable, "NET:", "USER FROM HOST PASS WHAT"},
    };
    // Sub-tables are numbered on from the main tables, in the order of the rows above, so the rows
    // must not be rearranged. PAT: as a command is the ninth row and gets TableKindCount + 8,
    // which is the 14 that the dialect test looks in.
    int32_t expectedTable = TableKindCount;
    for (const auto& [kind, parentName, names] : cases) {
        SCOPED_TRACE(parentName);
        const CommandDescription* const parent = GetLanguage().FindByName(kind, parentName);
        ASSERT_TRUE(parent);
        EXPECT_EQ(parent->subTableIndex, expectedTable++);
        // A word that leads to sub-commands takes only the "*" and has no help text of its own.
        // The help is with the sub-commands.
        EXPECT_EQ(parent->parameterTypes, "*");
        EXPECT_FALSE(parent->IsDocumented());
        EXPECT_FALSE(parent->lxOnly);
        std::vector<std::string> found;
        for (const CommandDescription& word : GetLanguage().GetTable(parent->subTableIndex)) {
            // A new sub-command need not be in the list above, but it still has to pass the checks
            // below.
            if (!IsNew(word)) found.emplace_back(word.name);
            EXPECT_EQ(word.GetFullName(), std::string(parentName) + " " + std::string(word.name));
            EXPECT_EQ(word.GetKind(), kind);
            // The description itself holds no functions for sub-commands. They are looked up in
            // the registry by kind and full name.
            EXPECT_EQ(word.handlers, CommandHandlers());
        }
        EXPECT_EQ(found, Split(names));
    }
}

TEST(Vocabulary, PairsBlocksByCode) {
    std::string names;
    // Going through the codes from 1 upwards gives the names in the order of BlockCode. Two words
    // with one code would show up as an extra name.
    for (int32_t code = 1; code <= int32_t(BlockCode::Elst); ++code)
        ForEachWord([&](const CommandDescription& word) {
            if (int32_t(word.blockCode) == code) names.append(word.name).append(" ");
        });
    EXPECT_EQ(names, "DOIF ELIF ELSE ENDI ENUM ESEE ETCH NEXT REPS REPE LOOP UNTL EVER SUBR EPAS ECON ELST ");
}

TEST(Vocabulary, DescribesEveryParameter) {
    ForEachWord([](const CommandDescription& word) {
        SCOPED_TRACE(word.GetFullName());
        const std::vector<std::string> names = Split(word.parameterNames);
        // Each operand type needs a name, except for '-', which stands for none. The types "ii"
        // therefore go with two names.
        EXPECT_EQ(size_t(std::count_if(word.parameterTypes.begin(), word.parameterTypes.end(),
                                       [](char type) { return type != '-'; })),
                  names.size());
        EXPECT_EQ(word.parameterTypes.find_first_not_of("#*-abcdfimsv"), std::string_view::npos);
        // Names that do not fit into four letters cannot be written in a script.
        EXPECT_TRUE(word.name.size() == 4 || word.name == "ELST NEXT");
        // Names are parted by white space alone, so a comma or full stop would become part of a
        // name.
        EXPECT_EQ(word.parameterNames.find_first_of(",."), std::string_view::npos);
    });
}

TEST(Vocabulary, MarksTheWordsOfThisEdition) {
    // The first column is the number of the kind, followed by the parent word for sub-commands.
    // Joined with a name it gives the same text as the kind and full name of a word, such as "0
    // PAT: CHAR".
    const struct {
        std::string_view table;
        std::string_view names;
    } cases[] = {
        {"0",
         "ADDF ADDL ANMR BLCK BMPS DELL DYED EFOO EXPR GALT IMGE INSL OUTL OUTM PNGS POPF POPL PRNT ELST REVL ROTA "
         "ROTP RSET RUTE SCLE SCRL SETL SETM SHAD SHDB SHDF SHDM SHDR SN32 SNAW SNDR SNDW SRTL STOL STRC STRE SWAP "
         "THRT TNTC TNTO TOBL TOLT UISC VOLU WRAP WSPD WZOM"},
        {"1",
         "BRAT BRDC BRED EFOO FMCT FNDL HOTA INVO LENL METS ONTV PATH PATL PHGT PWTH ROTA ROTP SHDB SHOW THRT VOLU "
         "WEAR WRAP WSPD"},
        {"2", "ELEM"},
        {"3",
         "DIST DSQP FVLX FVLY HEDX HEDY OBRY OBSP PRTB PRTL PRTR PRTT PRTX PRTY RFPS RNDF SCLE SLPE SNDR UISC WDEL "
         "WZOM"},
        {"4", "CHAR LANG LTOS SHDF SHDM SHDR TRAN WILC"},
        {"5", "FRBL FREL HOTR PNEA"},
        {"0 PAT:", "CHAR FLIP FXDC MIRA TXTC"},
        {"1 PAT:", "FLIP MIRA"},
        {"0 DBG:", "CTAG METL OUTM SHDR SPRO"},
        {"0 FILE", "EXEC"},
        {"1 FILE", "EXST"},
        {"1 PRAY", "SIZE EXPV"},
        {"0 GIDS", "DUMP"},
        {"0 MON:", "OPEN SHUT EVNT CHEM INSQ KNOW"},
        {"1 MON:", "SESN"},
    };
    std::set<std::string> expected;
    for (const auto& [table, names] : cases)
        for (const std::string& name : Split(names)) expected.insert(std::string(table) + " " + name);
    // The set swallows a name that is listed twice, so the count shows such a slip in the lists
    // above.
    ASSERT_EQ(expected.size(), 135u);

    std::set<std::string> marked;
    ForEachWord([&](const CommandDescription& word) {
        // New words may carry the mark without being listed. An old word that gains or loses it
        // makes the sets differ.
        if (word.lxOnly && !IsNew(word)) marked.insert(std::to_string(word.GetKind()) + " " + word.GetFullName());
    });
    EXPECT_EQ(marked, expected);
}

TEST(Vocabulary, FollowsTheDialect) {
    // The three entries of types and lastParameter belong to the dialects in the order of the loop
    // below. SCLE swaps its two operands in the second dialect, and OUTL loses its last one in the
    // third, so that it ends with "blue".
    const struct {
        int32_t kind;
        std::string_view name;
        std::string_view types[3];
        std::string_view lastParameter[3];
    } cases[] = {
        {CommandTable, "SCLE", {"fi", "if", "fi"}, {"yesOrNo", "scaleBy", "yesOrNo"}},
        {CommandTable, "OUTL", {"iiiii", "iiiii", "iiii"}, {"thickness", "thickness", "blue"}},
        {CommandTable, "VOLM", {"ii", "ii", "ii"}, {"volume", "module", "volume"}},
        {IntegerTable, "VOLM", {"i", "i", "i"}, {"channel", "module", "channel"}},
        {14, "DULL", {"isiddi", "isiddi", "isiddii"}, {"rel_plane", "rel_plane", "number_of_images"}},
    };
    for (const Dialect dialect : {Dialect::Standard, Dialect::Mossbrook, Dialect::Brinelings}) {
        // The value of the dialect serves as index into the arrays of three, so a further dialect
        // needs a further entry in each row.
        const auto number = size_t(dialect);
        const ZELKDescription language = Assemble(dialect);
        for (const auto& each : cases) {
            SCOPED_TRACE(std::string(each.name) + " in dialect " + std::to_string(number));
            const CommandDescription* const word = language.FindByName(each.kind, each.name);
            ASSERT_TRUE(word);
            EXPECT_EQ(word->parameterTypes, each.types[number]);
            EXPECT_EQ(Split(word->parameterNames).back(), each.lastParameter[number]);
        }
        // The operand types of VOLM are the same in all three dialects. Only the names and the
        // help text tell that one of them counts modules.
        const bool hasModules = dialect == Dialect::Mossbrook;
        EXPECT_EQ(language.FindByName(CommandTable, "VOLM")->helpText.find("second parameter") != std::string::npos,
                  hasModules);
        EXPECT_EQ(language.FindByName(IntegerTable, "VOLM")->helpText.find("(module 1)") != std::string::npos,
                  hasModules);
    }
}

TEST(Vocabulary, NamesVersionCategoriesAndEvents) {
    EXPECT_EQ(Assemble().versionText, "2.296 (LX 7.16)");
    // The names of modules follow the version in brackets. Without modules the brackets are left
    // out too.
    EXPECT_EQ(Assemble(Dialect::Standard, "netzandor 3").versionText, "2.296 (LX 7.16) (netzandor 3)");

    const ZELKDescription& language = GetLanguage();
    ASSERT_EQ(language.categoryNames.size(), size_t(WordCategory::Count));
    EXPECT_EQ(language.categoryNames[size_t(WordCategory::CDPlayer)], "CD Player");
    EXPECT_EQ(language.categoryNames[size_t(WordCategory::World)], "World");
    ForEachWord([](const CommandDescription& word) {
        // The category and the help text have to agree in both directions. Variables are the
        // exception: they may lack a help text and still must not be in the category of
        // undocumented words.
        EXPECT_EQ(word.category == WordCategory::Undocumented, !word.IsDocumented() && word.tableIndex != VariableTable)
            << word.GetFullName();
    });

    ASSERT_EQ(language.scriptNames.size(), 256u);
    EXPECT_EQ(language.scriptNames[0], "Deactivate");
    EXPECT_EQ(language.scriptNames[9], "Timer");
    EXPECT_EQ(language.scriptNames[11], "");
    EXPECT_EQ(language.scriptNames[120], "Selected Creature Changed");
    EXPECT_EQ(language.scriptNames[255], "Agent Exception");
    // There is a place for each of the 256 script numbers, and those without a name hold an empty
    // string, as number 11 does. Exactly 98 are named.
    EXPECT_EQ(std::count(language.scriptNames.begin(), language.scriptNames.end(), ""), 256 - 98);
}

// Authors read the help texts as plain text and as a page of HTML.
TEST(Vocabulary, HasHelpTextsWhoseMarkupHolds) {
    // Gathers what a reference in a help text may point to: documented words, the three families
    // of variables, and the places that the documentation tables provide.
    std::set<std::string, std::less<>> places = {"OVxx", "VAxx", "MVxx"};
    ForEachWord([&](const CommandDescription& word) {
        if (word.IsDocumented()) places.insert(word.GetFullName());
    });
    for (const DocumentationTable* const table : GetDocumentationTables()) {
        places.emplace(table->front().front());
        // A cell such as "@name@" marks a place and is entered without its signs. One that starts
        // with "@#" is a reference to a place and is left out.
        for (const auto& row : *table)
            for (const std::string_view cell : row)
                if (cell.size() > 2 && cell.front() == '@' && cell[1] != '#')
                    places.emplace(cell.substr(1, cell.size() - 2));
    }
    // The whole text between the angle brackets is compared, so "table" without its border, or a
    // tag with another attribute, is refused.
    const std::set<std::string, std::less<>> tags = {"p",      "br", "b",   "/b", "i",   "/i", "table border=1",
                                                     "/table", "tr", "/tr", "th", "/th", "td", "/td"};
    ForEachWord([&](const CommandDescription& word) {
        SCOPED_TRACE(word.GetFullName());
        std::string_view text = word.helpText;
        EXPECT_FALSE(text.empty());
        // Allows only printable ASCII, which leaves out line breaks and tabs as well.
        EXPECT_TRUE(std::all_of(text.begin(), text.end(), [](char letter) { return letter >= ' ' && letter <= '~'; }));
        size_t mark = 0;
        while ((mark = text.find_first_of("@<")) != std::string_view::npos) {
            const bool isReference = text[mark] == '@';
            // A reference ends at the next '@' and a tag at the next '>'. In "see @#DOIF@ now" the
            // mark is at 4 and the end at 10, so the inside is "#DOIF" and DOIF is looked up.
            const size_t end = text.find(isReference ? '@' : '>', mark + 1);
            // An unclosed mark ends the check of this word only, because the assertion returns
            // from the lambda and the walk goes on.
            ASSERT_NE(end, std::string_view::npos);
            const std::string_view inside = text.substr(mark + 1, end - mark - 1);
            if (isReference) {
                ASSERT_TRUE(inside.starts_with('#'));
                EXPECT_TRUE(places.contains(inside.substr(1))) << inside;
            } else {
                EXPECT_TRUE(tags.contains(inside)) << inside;
            }
            // The closing sign has to go as well, or the '@' at the end of a reference would be
            // taken for the start of the next.
            text.remove_prefix(end + 1);
        }
    });
}

TEST(Vocabulary, EveryRegisteredFunctionHasOneWord) {
    std::set<std::pair<TableKind, std::string>> words;
    ForEachWord([&](const CommandDescription& word) { words.emplace(TableKind(word.GetKind()), word.GetFullName()); });
    // The numbered variables of a family share one function, registered under the family's name
    // and not under VA00 and so on.
    for (const char* const family : {"VAxx", "OVxx", "MVxx"}) words.emplace(VariableTable, family);

    const HandlerRegistry::Map& handlers = HandlerRegistry::GetAll();
    for (const auto& [key, functions] : handlers) {
        if (key.second.starts_with("test")) continue;  // registered by tests of the registry
        EXPECT_TRUE(words.contains({key.first, std::string(key.second)})) << key.second;
        // The map can hold several functions under one key, so a name registered twice shows only
        // in the count.
        EXPECT_EQ(handlers.count(key), 1u) << key.second << " has several functions";
    }
}

TEST(Vocabulary, EveryWordIsCarriedOut) {
    // Collects the names first, so that one failure shows all the words without a function and not
    // just the first.
    std::string missing;
    ForEachWord([&](const CommandDescription& word) {
        // Table 0 is a main table and cannot belong to a parent word, so 0 means that there are no
        // sub-commands.
        if (word.subTableIndex != 0) return;  // the machine goes on to the sub-command
        // Find gives empty handlers when nothing is registered under the kind and full name, hence
        // the comparison with a default object.
        if (HandlerRegistry::Find(TableKind(word.GetKind()), word.GetFullName()) == CommandHandlers())
            missing += " " + word.GetFullName() + ",";
    });
    EXPECT_EQ(missing, "") << "Without a function, scripts stop with an error there";
}
