/*
 * Checks the words for an agent's facing, velocity, damping, core and voice. Scripts are run with
 * the fixture's agent as TARG, and the tests compare what they print and sometimes the agent's own
 * fields. Values outside a word's range are wrapped or clamped, and the cases show which. The last
 * test runs the words without a target.
 */
#include "common/Catalogue.h"
#include "tests/agents/AgentTest.h"

namespace {

class MotionWords : public AgentTest {
  protected:
    MotionWords() {
        // With a width of 20 and a height of 40 the middle is at x 110 and the lower edge at y 90.
        // The circle angl measures from has half the width as its radius, so its middle is at y
        // 80.
        agent.MoveTo({100, 50});
        agent.SetWidth(20);
        agent.SetHeight(40);
    }
    static void CheckTarget(std::initializer_list<Case> cases) { CheckWith("rtar 2 3 4 ", cases); }
};

TEST_F(MotionWords, Turn) {
    // Angles are parts of a full turn: spin 1.25 becomes 0.25 and -0.25 becomes 0.75. Angle 0
    // points up, so vecy gives -1 there, as y grows downwards.
    CheckTarget({{"outv spin outv varc", "0.0000000.125000"},
                 {"spin 0.25 outv spin spin 1.25 outv spin spin -0.25 outv spin", "0.2500000.2500000.750000"},
                 {"avel 1 outv avel avel 0.1 outv avel varc 0.5 outv varc", "0.0000000.1000000.500000"},
                 {"outv vecx 0.25 outv vecy 0 outv vecy 0.5", "1.000000-1.0000001.000000"}});
    // The velocity in the world stays; seen from the new facing it is another one.
    agent.velocity = {3, -2};
    // Facing right, 3 goes forwards and 2 sideways. Facing up, it is 2 forwards and -3 sideways,
    // since sideways counts positive to the left.
    CheckTarget({{"spin 0.25 outv fvel outv svel spin 0 outv fvel outv svel", "3.0000002.0000002.000000-3.000000"}});
    // From the middle of the circle on the agent's lower edge, at 110 and 80.
    CheckTarget({{"outv angl 110 0 outv angl 200 80 outv angl 110 90 outv angl 0 80 outv angl 110 80",
                  "0.0000000.2500000.5000000.7500000.000000"}});
}

TEST_F(MotionWords, SetVelocitiesAndDamping) {
    // Damping is held between 0 and 1, so 2 becomes 1 and -1 becomes 0.
    CheckTarget({{"fvel 2.5 svel -1 outv fvel outv svel", "2.500000-1.000000"},
                 {"admp 2 fdmp 0.5 sdmp -1 outv admp outv fdmp outv sdmp", "1.0000000.5000000.000000"},
                 {"rotn 3.4 16", ""}});
    // The 3.4 sprites given to rotn end up as the whole number 3.
    EXPECT_EQ(agent.motion.spritesPerRotation, 3);
    EXPECT_EQ(agent.motion.rotationCount, 16);
}

TEST_F(MotionWords, SetTheCore) {
    // core puts both pairs in order: 10 0 becomes 0 10, and 20 5.5 becomes 5.5 20. tcor merely
    // asks, so the core is the same afterwards.
    CheckTarget({{"outs core core 10 0 20 5.5 outs core", "0 0 0 00 10 5.5 20"},
                 {"dcor 5 outv tcor 0 10 0 10 outv tcor 0 3000 0 10 outs core", "100 10 5.5 20"}});
    EXPECT_TRUE(agent.showsCore);
    // The core is kept relative to the agent: 100 and 5.5 make 105.5, and the width is 20 less
    // 5.5.
    EXPECT_EQ(agent.corePosition, (Vector2{105.5f, 50}));
    EXPECT_EQ(agent.coreWidth, 14.5f);
    CheckTarget({{"dcor 0", ""}});
    EXPECT_FALSE(agent.showsCore);
}

TEST_F(MotionWords, GiveAVoice) {
    std::string texts = "ARRAY \"Letters\" 81\n";
    for (int entry = 0; entry < 81; ++entry) texts += "\"1\"\n";
    for (const char* tag : {"DefaultVoice", "Tovi Male Baby"}) {
        // A voice has 65 entries: the name of its letter table, then two for each of 32 sounds.
        texts += "ARRAY \"" + std::string(tag) + "\" 65\n\"Letters\"\n";
        for (int sound = 0; sound < 32; ++sound) texts += "\"\" \"1\"\n";
    }
    theCatalogue.ReadText(texts, "voices");
    // An agent has no voice at first, and an unknown name gives it DefaultVoice.
    CheckTarget({{"outs vois sezz \"hello\" vois \"Nobody\" outs vois", "DefaultVoice"},
                 {"voic 1 1 3 outs vois voic 1 1 0 outs vois vois \"Tovi Male Baby\" outs vois",
                  "Tovi Male BabyDefaultVoiceTovi Male Baby"}});
}

TEST_F(MotionWords, NeedATarget) {
    for (const char* source :
         {"spin 1",     "avel 1",     "varc 1",      "fvel 1",      "svel 1",        "admp 1",
          "fdmp 1",     "sdmp 1",     "rotn 1 1",    "dcor 1",      "core 1 1 1 1",  "vois \"a\"",
          "voic 1 1 1", "sezz \"a\"", "outv vecx 1", "outv vecy 1", "outv angl 1 1", "outv tcor 1 1 1 1",
          "outs core",  "outs vois",  "outv spin"})
        EXPECT_EQ(RunThrough(source), Fail(RunError::NoTarget)) << source;
    // call fails for want of an owner, not of a target.
    Check({{"call 1 2 3", Fail(RunError::NoOwner)}});
}

}  // namespace
