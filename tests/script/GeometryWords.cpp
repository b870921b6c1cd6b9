/*
 * Runs short scripts that read and change an agent's place, size, range, plane and handle points,
 * and compares everything they write with one string. Values are written without separators, so an
 * expected string is the results run together in script order. An error's text stands where the
 * value would have been, and the script goes on after it.
 */
#include "agents/kinds/SimpleAgent.h"
#include "tests/agents/KindTest.h"
#include "world/map/Map.h"

namespace {

// Two agents of kinds 5 1 1 (at 20, 30, 11 wide and 4 high) and 5 1 2 (a compound one).
class GeometryWords : public KindTest {
  protected:
    GeometryWords() {
        // Both handles are member initialisers, so the agents exist before this body runs.
        simple.AsAgent().MoveTo({20, 30});
        compound.AsAgent().MoveTo({80, 90});
    }
    static void CheckSimple(std::initializer_list<Case> cases) { CheckWith("rtar 5 1 1 ", cases); }

    const AgentHandle simple = GetAgentManager().CreateSimpleAgent({5, 1, 1}, look);
    const AgentHandle compound = GetAgentManager().CreateCompoundAgent({5, 1, 2}, look);
};

TEST_F(GeometryWords, TellPlaceAndSize) {
    // Left 20 and top 30 with 11 by 4 give right 31, bottom 34 and the centre 25.5, 32.
    CheckSimple({{"outv posl outv post outv posr outv posb", "20.00000030.00000031.00000034.000000"},
                 {"outv posx outv posy outv phgt", "25.50000032.0000004"}});
    const std::string missing = Fail(RunError::NoTarget);
    for (const char* word : {"posx", "posy", "posl", "post", "posr", "posb", "phgt", "disq null", "pose", "plne",
                             "rnge", "pupt 0 1", "puhl 0 1"})
        EXPECT_EQ(RunThrough("outv " + std::string(word)), missing) << word;
}

TEST_F(GeometryWords, MeasureAcrossTheSeam) {
    const std::string both = "seta va00 ncls null 5 1 1 seta va01 ncls null 5 1 2 targ va00 ";
    // 60 across and 60 down give 60 * 60 + 60 * 60 = 7200, so disq is the square of the distance.
    Check({{both + "outv relx va00 va01 outv rely va00 va01 outv relx va01 va00", "60.00000060.000000-60.000000"},
           {both + "outv disq va01 outv disq va00", "7200.0000000.000000"},
           {both + "outv disq null outv relx null va00 outv relx va00 null outv rely va00 null",
            "[AHE0001: Attempt to access NULL handle]" + Fail(RunError::NoAgent) + Fail(RunError::NoAgent) +
                Fail(RunError::NoAgent)}});
    EXPECT_EQ(RunThrough("mapk mapd 4000 2000 setv va00 addm 0 0 1000 500 \"\" setv va00 addr 0 0 1000 0 0 400 400"),
              "");
    EXPECT_TRUE(theWorld->GetMap().SetMetaRoomWrap(0, true));
    compound.AsAgent().MoveTo({980, 90});
    // 980 - 20 = 960, but across the seam of the 1000 wide metaroom it is 960 - 1000 = -40. disq
    // takes the same short way: 40 * 40 + 60 * 60 = 5200.
    Check({{both + "outv relx va00 va01 outv disq va01", "-40.0000005200.000000"}});
    EXPECT_TRUE(theWorld->GetMap().SetMetaRoomWrap(0, false));
    Check({{both + "outv relx va00 va01", "960.000000"}});
}

TEST_F(GeometryWords, SetRangeAndPlane) {
    const std::string refused = Fail(RunError::OutOfRange);
    // A refused value leaves the old one: 1.5 survives 1, 46000 and -7. The limits themselves are
    // refused.
    CheckSimple({{"outv rnge rnge 1.5 rnge 1 rnge 46000 rnge -7 outv rnge",
                  "500.000000" + refused + refused + refused + "1.500000"},
                 {"rnge 45999 outv rnge outv plne plne 7 outv plne", "45999.0000001007"}});
    // This reads as 100, 9, 0, -1, 4, 9: with part 3 chosen, setting the plane has no effect, and
    // part 0 keeps its 9.
    Check({{"rtar 5 1 2 outv plne plne 9 outv plne part 3 plne 5 outv plne outv pose outv phgt part 0 outv plne",
            "10090-149"}});
}

TEST_F(GeometryWords, SetHandlePoints) {
    // A last argument of 1 reads x, and the other values tried read y. Pose -1 sets the point for
    // the poses together, so pose 4 then has 5 and 6.
    CheckSimple(
        {{"outv pupt -1 1 outv puhl -1 1 outv puhl 0 2", "051"},
         {"pupt 0 3 4 outv pupt 0 1 outv pupt 0 2 outv pupt -1 7 outv pupt 1 1", "3440"},
         {"puhl -1 5 6 outv puhl 4 1 outv puhl 4 0 outv puhl 5 1", "565"},
         {"pupt 0 -1 -1 outv pupt 0 1 puhl 5 1 1 pupt -2 1 1", "0" + Fail(RunError::NoPose) + Fail(RunError::NoPose)}});
    // For images that there are, whatever the script says.
    Check({{"new: simp 2 3 5 \"door\" 10000000 2 1 puhl 3 1 1 puhl 4 1 1", Fail(RunError::NoPose)}});
    // The agent without images has none.
    Check({{"rtar 2 3 4 pupt -1 3 4 outv pupt -1 1 pupt 0 3 4", "0" + Fail(RunError::NoPose)}});
}

}  // namespace
