/*
 * Runs the script language's words for arithmetic, conversion and random numbers and compares what
 * they print. Printed values have nothing between them, so an expected text such as 24-73.000000
 * reads 2, 4, -7, 3.000000.
 */
#include "common/Random.h"
#include "tests/common/RandomDraws.h"
#include "tests/script/ScriptTest.h"

namespace {

class Mathematics : public ScriptTest {};

}  // namespace

TEST_F(Mathematics, Calculates) {
    // Angles count in degrees. A half goes to the even neighbour in ftoi: 2.5 gives 2, 3.5 gives
    // 4.
    Check({
        {"outv sin_ 90 outv cos_ 60 outv tan_ 45 outv asin 1 outv acos 0.5 outv atan 1",
         "1.0000000.5000001.00000090.00000060.00000045.000000"},
        {"outv sqrt 2 outv sqrt 0 outv sqrt -1", "1.4142140.000000[A negative number has no square root]"},
        {"outv dist 1 2 4 6 outv dsqp 4 6 1 2", "5.00000025.000000"},
        {"outv ftoi 2.5 outv ftoi 3.5 outv ftoi -7 outv itof 3", "24-73.000000"},
    });
}

TEST_F(Mathematics, TurnsNumbersIntoTextsAndBack) {
    Check({
        {"outs vtos 42 outs \" \" outs vtos -1.5", "42 -1.500000"},
        {"setv va00 stof \"3.4e38\" outs vtos va00 outv va00",
         "339999995214436424907732413799364296704.000000339999995214436424907732413799364296704.000000"},
        {"outv stoi \"  42abc\" outv stoi \"abc\" outv stoi \"-7.9\"", "420-7"},
        {"outv stof \"1.5e2\" outv stof \" -.5 x\" outv stof \"abc\" outv stof \"nancy\" outv stof \"0x10\"",
         "150.000000-0.5000000.0000000.0000000.000000"},
        {"outv stof \"1.5eggs\"", "1.500000"},
    });
}

TEST_F(Mathematics, DrawsRandomNumbers) {
    SeedRandom(0);
    EXPECT_EQ(RunThrough("outv rand 0 1 outv rand 5 5"), "05");
    // Even rand 5 5, which can give nothing but 5, takes a draw.
    EXPECT_EQ(CountDrawsSince(0), 2);
    // The bounds come in the wrong order on purpose. The scripts print just values that fall
    // outside, so empty output means success; rand may reach 10, but rndf must stay below 2.
    Check({
        {"reps 1000 setv va00 rand 10 1 doif va00 < 1 or va00 > 10 outv va00 endi repe", ""},
        {"reps 1000 setv va00 rndf 2 1 doif va00 < 1 or va00 ge 2 outv va00 endi repe", ""},
    });
}
