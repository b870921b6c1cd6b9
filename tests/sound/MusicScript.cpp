/*
 * Runs short scripts through the parser and looks at the MusicScore that comes out. Parse turns a
 * parser error into its text, so a test can ask for an empty string or for one exact message.
 * Initialise blocks take effect when the score begins or a track starts, so the tests on values do
 * that before they read a variable.
 */
#include <gtest/gtest.h>

#include "sound/music/MusicEffect.h"
#include "sound/music/MusicLayer.h"
#include "sound/music/MusicParser.h"
#include "sound/music/MusicScore.h"
#include "sound/music/MusicTrack.h"

namespace {

// Empty when the script is sound.
std::string Parse(const std::string& script, MusicScore& score) {
    try {
        MusicParser(script, score).Parse();
        return "";
    } catch (const MusicParser::Error& error) {
        return error.what();
    }
}

}  // namespace

TEST(MusicScript, ComputesWithOneOperationAtATime) {
    // Mod and Div round down, so -1 is -1 * 4 + 3; a divisor or period of 0 gives 0. SineWave(1,4)
    // stands a quarter into its period, where the sine is 1, and CosineWave(2,4) half way, where
    // the cosine is -1.
    const struct {
        const char* expression;
        float value;
    } cases[] = {
        {"-1.25", -1.25f},
        {"two", 2},
        {"Add(two,3)", 5},
        {"Subtract(two,3)", -1},
        {"Multiply(two,-3)", -6},
        {"Divide(3,two)", 1.5f},
        {"Divide(3,0)", 0},
        {"Mod(-1,4)", 3},
        {"Mod(7,0)", 0},
        {"Div(-1,4)", -1},
        {"Div(-1,0)", 0},
        {"Random(5,5)", 5},
        {"SineWave(1,4)", 1},
        {"SineWave(1,0)", 0},
        {"CosineWave(two,4)", -1},
        {"Less(1,two)", 1},
        {"LessEquals(two,2)", 1},
        {"Greater(1,two)", 0},
        {"GreaterEquals(two,2)", 1},
        {"Equals(two,1)", 0},
        {"}", 0},  // whatever is no term counts as 0
    };
    for (const auto& [expression, value] : cases) {
        MusicScore score;
        // 99 is no expected result, so an assignment without effect would show. With "}" the
        // script ends in two braces: the first is read as the term, the second closes the block.
        ASSERT_EQ(Parse("Variable(two,2)Variable(result,99)Initialise{result=" + std::string(expression) + "}", score),
                  "")
            << expression;
        score.Begin();
        EXPECT_NEAR(*score.FindVariable("result", false), value, 1e-6) << expression;
    }
}

TEST(MusicScript, FindsVariablesFromTheInsideOut) {
    MusicScore score;
    // Names ignore case, so A does not replace a, and the track's b hides the outer one: seen = 1
    // + 20. Second_c names a variable of a layer that follows later. It still holds 300 when the
    // track's Initialise reads it, since the layer sets c to Mood only afterwards.
    const std::string script =
        "// A comment goes on\n Nonsense \r\n"
        "Variable(a,1) Variable(A,7) Variable(b,2)\n"
        "Track(One) { Variable(b,20) Variable(seen,0)\r\n"
        "  Initialise { seen=Add(a,b) Volume=Second_c BeatLength=Threat }\n"
        "  LoopLayer(First) { Variable(c,3) }\n"
        "  AleotoricLayer(second) { Variable(c,300) Initialise { c=Mood } } }";
    ASSERT_EQ(Parse(script, score), "");
    ASSERT_EQ(score.tracks.size(), 1u);
    MusicTrack& track = *score.tracks[0];
    ASSERT_EQ(track.layers.size(), 2u);
    score.mood = 0.5f;
    score.threat = 0.25f;
    track.Start(0);
    EXPECT_EQ(*track.FindVariable("SEEN", false), 21) << "the first variable of a name counts";
    EXPECT_EQ(*track.FindVariable("Volume", false), 300);
    EXPECT_EQ(*track.FindVariable("BeatLength", false), 0.25f);
    EXPECT_EQ(*track.FindLayer("SECOND")->FindVariable("c", false), 0.5f);
}

TEST(MusicScript, ReadsEffectsAndNumbersWaves) {
    MusicScore score;
    ASSERT_EQ(Parse("Effect(Echo) { Stage { Volume(0.5) Pan(Random(-1,0)) Delay(2) TempoDelay(0.5) } Stage { } }"
                    "Track(T) { LoopLayer(L) { Wave(low) } AleotoricLayer(A) { Effect(echo) "
                    "Voice { Wave(High) Effect(Echo) Interval(Random(1,2)) Condition(Mood,0,0.5) } "
                    "Voice { Wave(LOW) Volume(1) } } }",
                    score),
              "");
    EXPECT_EQ(score.waves, (std::vector<std::string>{"low", "High"}));
    const MusicEffect* const effect = score.FindEffect("ECHO");
    ASSERT_TRUE(effect);
    ASSERT_EQ(effect->stages.size(), 2u);
    for (int i = 0; i < 100; ++i) {
        // TempoDelay wins over Delay(2) and multiplies the given 0.6: 0.5 * 0.6 = 0.3. A stage
        // without a delay gets the whole 0.6.
        const auto drawn = effect->stages[0].Draw(0.6f);
        EXPECT_EQ(drawn.volume, 0.5f);
        EXPECT_FLOAT_EQ(drawn.delay, 0.3f);
        EXPECT_GE(drawn.pan, -1);
        EXPECT_LT(drawn.pan, 0);
    }
    EXPECT_EQ(effect->stages[1].Draw(0.6f).delay, 0.6f);
}

TEST(MusicScript, SaysWhereItIsWrong) {
    // A track can read an outer variable but not set it, and an effect must be described before it
    // is used. A name such as L_x is judged only when the track has ended, because its layer may
    // follow; so the script cut off at L_ complains of the end instead.
    const struct {
        const char* script;
        const char* problem;
    } cases[] = {
        {"", ""},
        {"Nonsense", "line 1: \"Nonsense\" does not belong here"},
        {"\n\nUpdateRate(1.)", "line 3: \"1.\" stands where a number should be"},
        {"UpdateRate(1.2.3)", "line 1: \"1.2.\" stands where a number should be"},
        {"UpdateRate(- 1)", "line 1: \"-\" stands where a number should be"},
        {"UpdateRate(-1) / x", "line 1: \"/\" does not belong here"},
        {"Initialise { x = 1 }", "line 1: \"x\" cannot be set here"},
        {"Initialise { Mood = 1 }", "line 1: \"Mood\" cannot be set here"},
        {"Variable(x,1) Track(T) { Update { x = 1 } }", "line 1: \"x\" cannot be set here"},
        {"Track(T) { Update { BarCount = 1 } }", "line 1: \"BarCount\" cannot be set here"},
        {"Track(T) { Update { Volume = L_x } }", "line 1: \"L_x\" is no variable"},
        {"Track(T) { Update { Volume = L_", "line 1: the end comes before a \"}\""},
        {"Track(T) { LoopLayer(L) {", "line 1: the end comes before a \"}\""},
        {"Variable(x_y,1)", "line 1: \"x_y\" stands where a name should be"},
        {"Track(T) { AleotoricLayer(A) { Effect(E) } } Effect(E) { }",
         "line 1: \"(\" begins no effect that has been described before"},
        {"Track(T) { LoopLayer(L) { Interval(1) } }", "line 1: \"Interval\" does not belong here"},
        {"Effect(E) { Stage { Pan(x) } }", "line 1: \"x\" stands where a number should be"},
    };
    for (const auto& [script, problem] : cases) {
        MusicScore score;
        EXPECT_EQ(Parse(script, score), problem);
    }
}
