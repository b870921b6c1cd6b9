/*
 * Checks how words are kept in numbered tables, found by name, joined to their C++ functions and
 * put in order. ZELKDescription takes arrays of word descriptions with AddTable and gives each
 * word the functions registered for its name and its kind of table. The functions registered here
 * stand ready before the tests run, because they are registered while a global object is built.
 * The tests need their addresses only and never call them.
 */
#include <gtest/gtest.h>

#include "common/Exceptions.h"
#include "script/language/HandlerRegistry.h"
#include "script/language/ZELKDescription.h"

namespace {

void Command_Test(ZELKMachine&) {}
int32_t IntegerRV_Test(ZELKMachine&) {
    return 1;
}
void StringRV_Test(ZELKMachine&, std::string&) {}
// It has to return a reference but has no variable to give, so it throws.
ZELKVar& Variable_Test(ZELKMachine&) {
    throw BasicException("never called");
}
// One name can stand for several functions, because the type of each function tells its kind. The
// xx in the last name takes the place of two digits.
const RegisterHandlers testWords = {
    {"test", Command_Test}, {"test", IntegerRV_Test}, {"test", StringRV_Test}, {"testxx", Variable_Test}};

constexpr CommandDescription MakeWord(int32_t id, std::string_view name, WordCategory category = WordCategory::Flow) {
    return {id, name, "", "", category, "Does something."};
}

}  // namespace

TEST(WordTables, FindsTheFirstWordOfANameInAnyCase) {
    ZELKDescription description;
    const CommandDescription first[] = {MakeWord(0, "DOIF"), MakeWord(1, "DRV!"), MakeWord(2, "ELST NEXT")};
    const CommandDescription further[] = {MakeWord(3, "DoIf"), MakeWord(4, "_UP_")};
    description.AddTable(CommandTable, first);
    // The second call goes on with the same table, so its numbers start at 3 and not at 0.
    description.AddTable(CommandTable, further);
    // Only the first word of the array goes in, which is why DRV! is not found among the integers
    // below.
    description.AddTable(IntegerTable, {first, 1});

    // Gives the word's number, or -1 where FindByName returns null.
    const auto find = [&](int32_t table, std::string_view name) {
        const CommandDescription* const word = description.FindByName(table, name);
        return word ? word->id : -1;
    };
    EXPECT_EQ(find(CommandTable, "DOIF"), 0);
    // The later DoIf with number 3 fits as well, but the word added first wins.
    EXPECT_EQ(find(CommandTable, "doif"), 0);
    EXPECT_EQ(find(CommandTable, "drv!"), 1);
    EXPECT_EQ(find(CommandTable, "Elst Next"), 2);
    EXPECT_EQ(find(CommandTable, "_up_"), 4);
    // Only letters have a case: these differ from real names by the same bit.
    EXPECT_EQ(find(CommandTable, "DRV\x01"), -1);
    // The codes of _ and \x7F are 0x5F and 0x7F, and those of ! and \x01 are 0x21 and 0x01. Both
    // pairs differ by 0x20, as a capital does from its small letter, so a comparison that simply
    // ignored that bit would take them for equal.
    EXPECT_EQ(find(CommandTable, "\x7FUP\x7F"), -1);
    EXPECT_EQ(find(CommandTable, "DOI"), -1);
    EXPECT_EQ(find(CommandTable, "DOIFS"), -1);
    EXPECT_EQ(find(CommandTable, ""), -1);
    EXPECT_EQ(find(IntegerTable, "DOIF"), 0);
    EXPECT_EQ(find(IntegerTable, "DRV!"), -1);
    EXPECT_EQ(find(VariableTable, "DOIF"), -1);
    // A table number that does not exist gives no word, just like a table without words.
    EXPECT_EQ(find(-1, "DOIF"), -1);
}

TEST(WordTables, RefusesAWordWithAnotherNumberThanItsPlace) {
    ZELKDescription description;
    // The word at place 1 has number 2 here and number 0 in the next array. A word's number must
    // be its index in the table.
    const CommandDescription gap[] = {MakeWord(0, "DOIF"), MakeWord(2, "ELSE")};
    const CommandDescription twice[] = {MakeWord(0, "DOIF"), MakeWord(0, "ELIF")};
    EXPECT_THROW(description.AddTable(CommandTable, gap), BasicException);
    EXPECT_THROW(description.AddTable(IntegerTable, twice), BasicException);
}

TEST(WordTables, GivesWordsTheFunctionsOfTheirKind) {
    ZELKDescription description;
    const CommandDescription words[] = {MakeWord(0, "test"), MakeWord(1, "none")};
    description.AddTable(CommandTable, words);
    description.AddTable(IntegerTable, words);
    description.AddTable(FloatTable, words);

    EXPECT_EQ(description.GetTable(CommandTable)[0].handlers.command, &Command_Test);
    EXPECT_EQ(description.GetTable(CommandTable)[0].handlers.integer, nullptr);
    EXPECT_EQ(description.GetTable(IntegerTable)[0].handlers.integer, &IntegerRV_Test);
    // No function of the float kind is registered for this name, so the word is taken in with all
    // its handlers empty.
    EXPECT_EQ(description.GetTable(FloatTable)[0].handlers, CommandHandlers());
    EXPECT_EQ(description.GetTable(CommandTable)[1].handlers, CommandHandlers());
}

TEST(WordTables, NumberedVariablesShareAFunction) {
    EXPECT_EQ(HandlerRegistry::Find(VariableTable, "test07").variable, &Variable_Test);
    // Exactly two digits are needed: test07 fits testxx, but test7 does not. The pattern also
    // counts for variables only.
    EXPECT_EQ(HandlerRegistry::Find(VariableTable, "test7").variable, nullptr);
    EXPECT_EQ(HandlerRegistry::Find(CommandTable, "test07").command, nullptr);
}

TEST(WordTables, SortsWordsByNameAndByCategory) {
    ZELKDescription description;
    const CommandDescription commands[] = {MakeWord(0, "TINT"), MakeWord(1, "PRTA", WordCategory::Agents)};
    const CommandDescription integers[] = {MakeWord(0, "TINT")};
    const CommandDescription subcommands[] = {MakeWord(0, "INEW")};
    description.AddTable(CommandTable, commands);
    description.AddTable(IntegerTable, integers);
    description.AddSubcommandTable(CommandTable, "PRT:", subcommands);

    const CommandDescription& tint = description.GetTable(CommandTable)[0];
    const CommandDescription& prta = description.GetTable(CommandTable)[1];
    const CommandDescription& tintValue = description.GetTable(IntegerTable)[0];
    // The subcommands have a table of their own, here number 6. The check of the full name makes
    // sure that it is the right one.
    const CommandDescription& inew = description.GetTable(6)[0];
    ASSERT_EQ(inew.GetFullName(), "PRT: INEW");

    // The full name counts, and in PRT: INEW the colon sorts before the A of PRTA. Of two equal
    // names the command comes before the integer.
    const CommandDescription* const byName[] = {&inew, &prta, &tint, &tintValue};
    // Agents come before Flow, and within one category the order is by name again.
    const CommandDescription* const byCategory[] = {&prta, &inew, &tint, &tintValue};
    for (int i = 0; i < 4; ++i)
        for (int k = 0; k < 4; ++k) {
            // Every pair is compared both ways and each word with itself, where the answer must be
            // false, as sorting requires.
            EXPECT_EQ(CommandDescription::LessByName(*byName[i], *byName[k]), i < k) << i << k;
            EXPECT_EQ(CommandDescription::LessByCategory(*byCategory[i], *byCategory[k]), i < k) << i << k;
        }
}
