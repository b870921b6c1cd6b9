/*
 * Exercises variables that scripts reach by name, those of the world and those of the program:
 * making, changing, walking through and deleting them. Both kinds live in globals, so the fixture
 * replaces them before and after each test. Other tests check that a write notices when its target
 * has gone, and what still works without a world.
 */
#include "tests/script/ScriptTest.h"
#include "world/GameVariables.h"
#include "world/World.h"

namespace {

class NamedVariables : public ScriptTest {
  protected:
    NamedVariables() {
        // World variables go with this object, but the program's outlive it and have to be emptied
        // separately.
        theWorld = std::make_unique<World>();
        theZureVariables = GameVariables("ZURE");
    }
    ~NamedVariables() override {
        theWorld.reset();
        theZureVariables = GameVariables("ZURE");
    }
};

}  // namespace

TEST_F(NamedVariables, BelongToTheWorldOrToTheProgram) {
    const std::string walk = "sets va00 \"\" loop outs va00 outs \",\" sets va00 ";
    // The same script runs for both kinds, with their words for access, deletion and the next
    // name.
    for (const auto& [word, remove, next] : {std::tuple("game ", "delg ", "gamn "), {"zure ", "dele ", "eamn "}}) {
        const std::string variable = word;
        // A variable is made on first use as the number 0, so adds finds no string in "a". Names
        // are told apart by case: reading "B" makes a new one at 0, while "b" goes from 1 to 2.
        EXPECT_EQ(RunThrough("setv " + variable + "\"b\" 1 adds " + variable + "\"a\" \"x\" sets " + variable +
                             "\"a\" \"x\" outv " + variable + "\"B\" addv " + variable + "\"b\" 1 outv " + variable +
                             "\"b\""),
                  "[A string was expected: VTOS makes one of a number]02");
        // Starting from an empty name, the walk runs in order with capitals first, and gives an
        // empty name at the end.
        EXPECT_EQ(RunThrough("sets va00 \"\" reps 4 sets va00 " + std::string(next) + "va00 outs va00 outs \",\" repe"),
                  "B,a,b,,");
        // Deleting a name that does not exist does no harm. After "B" now comes "b", and asking
        // for what follows the deleted "a" gives nothing.
        EXPECT_EQ(RunThrough(std::string(remove) + "\"a\" " + remove + "\"none\" outs " + next + "\"B\" outs " + next +
                             "\"a\""),
                  "b");
    }
    Check({{"setv game \"\" 1 setv zure \"\" 1",
            "[Empty string GAME variables not allowed][Empty string ZURE variables not allowed]"}});
}

TEST_F(NamedVariables, MayBeGoneBeforeTheyAreWritten) {
    // Raising the count while testvalue is evaluated acts as if a script had freed a container in
    // between. The write must then be refused, which leaves the 0 and the {1} as they were.
    event = [](ZELKMachine& machine) { ++machine.containerChangeCount; };
    const std::string freed =
        "[The list element or named variable being accessed was freed by ZELK run while evaluating another operand]";
    Check({
        {"setv game \"a\" testvalue outv game \"a\"", freed + "0"},
        {"setm zure \"a\" {1} setv elem zure \"a\" 0 testvalue outm zure \"a\"", freed + "{1}"},
    });
}

// The world remembers where this variable is.
TEST_F(NamedVariables, AreMadeAnewAfterTheyWereDeleted) {
    EXPECT_EQ(RunThrough("setv game \"engine_metabolic_fairness\" 5"), "");
    EXPECT_EQ(theWorld->GetMetabolicFairness(), 5);
    EXPECT_EQ(RunThrough("delg \"engine_metabolic_fairness\""), "");
    // The remembered place must not outlive the variable: asked again, the world finds a new one
    // at 0 and not the old 5.
    EXPECT_EQ(theWorld->GetMetabolicFairness(), 0);
}

TEST_F(NamedVariables, NeedAWorld) {
    theWorld.reset();
    // Four words need the world and fail one by one without ending the script; the program's
    // variable still reads as 0.
    Check({{"outv game \"a\" outs gamn \"\" delg \"a\" outv wtik outv zure \"a\"",
            "[No world is loaded][No world is loaded][No world is loaded][No world is loaded]0"}});
}
