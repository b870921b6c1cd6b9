/*
 * Compiles small sources and checks the result as text, as errors and as debug data. Most tests
 * are tables of sources: List turns a compiled script back into a listing, while FindError reduces
 * a failure to a catalogue number and a place in the source. The number before each listed
 * statement is its code offset, and jump targets, short circuits and debug positions are measured
 * on the same scale. The suite loads the catalogue and the language just once, so a test that
 * changes them has to put them back.
 */
#include "script/compiler/ZELKCompiler.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common/Catalogue.h"
#include "script/compiler/DebugInfo.h"
#include "script/compiler/MacroScript.h"
#include "tests/script/CodeListing.h"
#include "tests/script/SourceWriter.h"
#include "tests/Support.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;
using testing::StartsWith;

namespace {

// Each test gets a fresh fixture, but the rows within one test share the same compiler, so a row
// also runs on whatever the rows before it have left behind.
class Compiler : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        LoadEngineCatalogue();
        LoadLanguage();
    }

    // A source that fails yields the description of its error, so a mismatch in a table shows why
    // the source was refused.
    std::string List(std::string_view source) {
        const std::unique_ptr<MacroScript> script = compiler.Compile(source);
        return script ? CodeListing(theZELKDescription, *script).GetText() : compiler.DescribeError(source);
    }
    // The number of the error's text in the catalogue, and its place in the source.
    std::pair<int32_t, int32_t> FindError(std::string_view source) {
        // The pair -1 means that the source compiled, and -2 below that no catalogue text fits;
        // neither can be mistaken for an expected error.
        if (compiler.Compile(source)) return {-1, -1};
        // Goes from the highest number down and stops at the first fit, so where two texts begin
        // alike the higher number is reported.
        for (int32_t error = 21; error >= 0; --error) {
            const std::string& text = theCatalogue.GetText("orderise", error);
            // The error's text already has the token filled in, so only the part before the quoted
            // placeholder can be compared. Without a placeholder, find gives npos and substr keeps
            // the whole text.
            if (compiler.GetErrorText().starts_with(text.substr(0, text.find("\"%s\""))))
                return {error, compiler.GetErrorPosition()};
        }
        return {-2, -2};
    }

    ZELKCompiler compiler;
};

}  // namespace

TEST_F(Compiler, WritesStatementsWithTheirOperands) {
    // Offsets show the room that each operand takes: SETV with a variable and a number fills 10.
    // Strings are rounded up to an even size, so OUTS takes 6 for both "" and "a", and 8 for both
    // "ab" and "abc". An escaped zero ends a string early.
    const std::pair<const char*, const char*> cases[] = {
        {"", "0 STOP\n"},
        {"  * nothing", "0 STOP\n"},
        {"setv va00 5 SetV VA99 -1.5", "0 SETV v:VA00 5\n10 SETV v:VA99 -1.50000\n20 STOP\n"},
        {"outs \"\" outs \"ab\" outs \"abc\" outs \"a\\0b\"",
         "0 OUTS \"\"\n6 OUTS \"ab\"\n14 OUTS \"abc\"\n22 OUTS \"a\"\n28 STOP\n"},
        {"anim [1 2 255] anim []", "0 ANIM [ 1 2 255 ]\n10 ANIM [ ]\n16 STOP\n"},
        {"new: simp 1 2 3 \"a\" 4 5 6", "0 NEW: SIMP 1 2 3 \"a\" 4 5 6\n44 STOP\n"},
        {"setm va00 {1 2.5 \"x\" {} ownr posx}", "0 SETM v:VA00 { 1 2.50000 \"x\" { } a:OWNR f:POSX }\n40 STOP\n"},
        {"setv elem va00 1 game \"x\"", "0 SETV v:ELEM v:VA00 1 v:GAME \"x\"\n20 STOP\n"},
        // A command may be written as a string.
        {"\"stop\"", "0 STOP\n2 STOP\n"},
        // Of two functions with one name, the place decides.
        {"doif face = 1 endi sets va00 face", "0 DOIF >20 i:FACE = 1 ;\n20 ENDI\n22 SETS v:VA00 s:FACE\n30 STOP\n"},
    };
    for (const auto& [source, listing] : cases) EXPECT_EQ(List(source), listing) << source;
}

TEST_F(Compiler, KnowsEveryWord) {
    SourceWriter writer(theZELKDescription, 1);
    for (int round = 0; round < 20; ++round) {
        for (const CommandDescription& command : theZELKDescription.GetTable(CommandTable)) {
            const std::string source = writer.WriteStatement(command);
            // The writer gives an empty source for a command that it cannot write, and such
            // commands are passed over.
            if (source.empty()) continue;
            // Only the name at offset 0 is compared; the operands are whatever the writer chose.
            EXPECT_THAT(List(source), StartsWith("0 " + std::string(command.name))) << source;
        }
    }
}

TEST_F(Compiler, ComparesWithWhatTheLeftSideIs) {
    // The listing's prefix shows which kind of function was picked on either side, such as f: for
    // POSX and a: for NULL. Comparisons spelled as words and as signs both end up as signs.
    const std::pair<const char*, const char*> cases[] = {
        {"doif posx gt 1.5 endi", "f:POSX > 1.50000 ;"},
        {"doif \"a\" ne vtos 1 endi", "\"a\" <> s:VTOS 1 ;"},
        {"doif targ eq null endi", "a:TARG = a:NULL ;"},
        {"doif va00 <= \"a\" endi", "v:VA00 <= \"a\" ;"},
        {"doif {1} = {2} endi", "{ 1 } = { 2 } ;"},
        {"doif 1 = 1 and va00 = 2 or 3 >= 4 endi", "1 = 1 and v:VA00 = 2 or 3 >= 4 ;"},
    };
    for (const auto& [source, condition] : cases) EXPECT_THAT(List(source), HasSubstr(condition)) << source;

    // A lone comparison joins nothing, so there is nothing to skip.
    EXPECT_TRUE(compiler.Compile("doif 1 = 1 endi")->GetShortCircuits().empty());
    const auto joined = compiler.Compile("loop untl 1 = 1 and 2 = 2 or 3 = 3");
    ASSERT_EQ(joined->GetShortCircuits().size(), 2u);
    // Each entry spans the comparison after a joining word. LOOP and UNTL take 2 each, the first
    // comparison 14 and AND 2, so `2 = 2` runs from 20 to 34; OR takes 2 more, and `3 = 3` runs
    // from 36 to 50.
    EXPECT_EQ(joined->GetShortCircuits()[0].from, 20);
    EXPECT_EQ(joined->GetShortCircuits()[0].to, 34);
    EXPECT_EQ(joined->GetShortCircuits()[1].from, 36);
    EXPECT_EQ(joined->GetShortCircuits()[1].to, 50);
}

TEST_F(Compiler, LeadsJumpsToTheirPlaces) {
    // The number after > is where a jump leads. A failed DOIF goes to the next branch, here 28,
    // while a GOTO written before each ELIF and ELSE takes a finished branch past ENDI, to 66. A
    // jump to a label lands behind its SUBR, and labels differ by case: Fred is 14 and fred is 18.
    const std::pair<const char*, const char*> cases[] = {
        {"doif 1 eq 1 elif 2 eq 2 stop else endi",
         "0 DOIF >28 1 = 1 ;\n22 GOTO >66\n28 ELIF >58 2 = 2 ;\n50 STOP\n52 GOTO >66\n58 ELSE >64\n64 ENDI\n66 STOP\n"},
        {"enum 1 2 3 next", "0 ENUM >24 1 2 3\n24 NEXT\n26 STOP\n"},
        {"elst va00 va01 va02 next", "0 ELST >14 v:VA00 v:VA01 v:VA02\n12 ELST NEXT\n14 STOP\n"},
        {"econ ownr next", "0 ECON >10 a:OWNR\n10 NEXT\n12 STOP\n"},
        {"reps 3 loop untl 1 = 1 loop ever repe",
         "0 REPS 3\n8 LOOP\n10 UNTL 1 = 1 ;\n28 LOOP\n30 EVER\n32 REPE\n34 STOP\n"},
        {"gsub Fred goto fred subr Fred retn subr fred",
         "0 GSUB >14\n6 GOTO >18\n12 SUBR\n14 RETN\n16 SUBR\n18 STOP\n"},
    };
    for (const auto& [source, listing] : cases) EXPECT_EQ(List(source), listing) << source;
}

TEST_F(Compiler, SaysWhatIsWrongAndWhere) {
    // A closing word with no block open is error 12. Inside the wrong kind of block the number
    // depends on the word: 13 for ENDI, 14 for NEXT, 15 for EVER and 16 for REPE.
    const struct {
        const char* source;
        int32_t error;
        // Counted from 0. Where something is missing at the end, it is the length of the source,
        // as 4 for `subr`.
        int32_t position;
    } cases[] = {
        {"stop \"a", 0, 5},
        {"outs \"a", 0, 5},
        {"seta va00 1.1.1", 0, 10},
        {"doif 'ab' = 1 endi", 0, 5},
        {" frob", 1, 1},
        {"stop 12", 1, 5},
        {"doif 1 = 1 ", 2, 11},
        {"outs 5", 3, 5},
        {"new: frob", 4, 5},
        // On the left of a comparison, the integer function of this name is found first.
        {"doif prt: name 1 = \"a\" endi", 4, 10},
        {"setv ownr 1", 5, 5},
        {"setv va00 ownr", 6, 10},
        {"setv va00 1.1.1", 6, 10},
        {"seta va00 5", 7, 10},
        {"doif 1 endi", 8, 7},
        {"gsub 5", 9, 5},
        {"subr", 9, 4},
        {"stop gsub fred stop", 11, 10},
        // Only DOIF has an end to which ELSE could jump.
        {"reps 3 else repe", 11, 7},
        {"elif 1 = 1", 12, 0},
        {"else", 12, 0},
        {"endi", 12, 0},
        {"next", 12, 0},
        {"repe", 12, 0},
        {"untl 1 = 1", 12, 0},
        {"ever", 12, 0},
        {"loop endi", 13, 5},
        {"enum 0 0 0 endi", 13, 11},
        {"reps 3 next", 14, 7},
        {"doif 1 = 1 ever", 15, 11},
        {"enum 0 0 0 repe", 16, 11},
        {"subr a subr a", 17, 12},
        // The ends of blocks have names too, from _block_0 on.
        {"subr _block_0 doif 1 = 1 endi", 17, 25},
        {"anim 1", 18, 5},
        {"anim [1 2 256]", 19, 10},
        {"anim [-1]", 19, 6},
        {"anim [1 2.5]", 21, 8},
        {"anim [1", 21, 7},
        {"setm va00 [1]", 20, 10},
        {"setm va00 {1", 20, 12},
        {"doif nope = 1 endi", 20, 5},
    };
    for (const auto& [source, error, position] : cases) EXPECT_THAT(FindError(source), Pair(error, position)) << source;
}

TEST_F(Compiler, DescribesErrorsWithTheCataloguesTexts) {
    const std::string source = "outs \"hello\"\ngsub fred";
    EXPECT_EQ(compiler.Compile(source), nullptr);
    // A missing label can only be known at the end of the source, yet the mark stands before the
    // name where it was used.
    EXPECT_EQ(compiler.DescribeError(source), compiler.GetErrorText() + "\n [outs \"hello\"\ngsub {@}fred]");
    EXPECT_THAT(compiler.GetErrorText(), HasSubstr("\"fred\""));
    // The token that could not be used.
    compiler.Compile("stop frob");
    EXPECT_THAT(compiler.GetErrorText(), HasSubstr("\"frob\""));
    // Far too long a token, and marks for the formatter in it.
    compiler.Compile(std::string(100000, '%') + "s");
    EXPECT_LE(compiler.GetErrorText().size(), 1023u);

    // Without its texts, the catalogue's tag has to appear in the message instead.
    theCatalogue.Clear();
    compiler.Compile("frob");
    EXPECT_THAT(compiler.GetErrorText(), HasSubstr("orderise"));
    // The catalogue is shared and SetUpTestSuite will not run again, so later tests would
    // otherwise look for texts that are gone.
    LoadEngineCatalogue();
}

TEST_F(Compiler, StartsAnewWithEachScript) {
    // Each of these stops with something pending: an open block and a known label, a jump without
    // a target, or unclosed lists. Were the label kept, `subr a` in the next source would count as
    // a duplicate.
    for (const char* const broken : {"subr a doif 1 = 1", "gsub a", "setm va00 {{{"}) {
        EXPECT_EQ(compiler.Compile(broken), nullptr);
        EXPECT_EQ(List("subr a doif 1 = 1 else endi"),
                  "0 SUBR\n2 DOIF >30 1 = 1 ;\n24 GOTO >38\n30 ELSE >36\n36 ENDI\n38 STOP\n");
    }
}

TEST_F(Compiler, LimitsHowDeepOperandsNest) {
    const auto lists = [](size_t count) {
        return "setm va00 " + std::string(count, '{') + "va01" + std::string(count, '}');
    };
    const auto functions = [](size_t count) {
        std::string source = "setv va00 ";
        for (size_t i = 0; i < count; ++i) source += "sin_ ";
        return source + "1";
    };
    EXPECT_TRUE(compiler.Compile(lists(1000)));
    EXPECT_TRUE(compiler.Compile(functions(1000)));
    // The lower count is the first one past the limit. The higher one has to fail at the same
    // place, which shows that reading stops there instead of going deeper.
    for (const size_t count : {1001, 100000}) {
        // The text before the braces is 10 characters long, so the 1001st brace stands at 10 +
        // 1000 = 1010.
        EXPECT_THAT(FindError(lists(count)), Pair(20, 1010));
        EXPECT_EQ(FindError(functions(count)).first, 20);
    }
    EXPECT_THAT(FindError("setm va00 " + std::string(100000, '}')), Pair(20, 10));
}

TEST_F(Compiler, KnowsWhereEachStatementStands) {
    const auto script = compiler.Compile("  setv va00 1 * one\n doif 1 = 1 else endi");
    EXPECT_EQ(script->GetDebugInfo()->source, "  setv va00 1 * one\n doif 1 = 1 else endi");
    // Pairs of code offset and source place. The first line has 20 characters with its line break,
    // so `doif` after one space stands at 21. The entry for `else` is 32, the GOTO written before
    // it, and not 38, where ELSE itself lies. The closing STOP has no entry, as no source stands
    // for it.
    EXPECT_THAT(script->GetDebugInfo()->positions, ElementsAre(Pair(0, 2), Pair(10, 21), Pair(32, 32), Pair(44, 37)));
}
