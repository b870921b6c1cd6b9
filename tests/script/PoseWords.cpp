/*
 * Sets poses, bases and animations by script, and checks the answers and the errors for values out
 * of range. The last test also runs an installed script tick by tick, to see when over lets it go
 * on.
 */
#include <gmock/gmock.h>

#include "tests/script/TargetTest.h"

using PoseWords = TargetTest;

TEST_F(PoseWords, ShowImages) {
    // Poses count from the base: with base 2, pose 2 exists and pose 3 does not. A refused base
    // leaves the old one.
    CheckSimple(
        {{"base 2 pose 2 outv base outv abba", "21"},
         {"base 2 pose 3 pose -1", Fail(RunError::NoPoseOfPart, 3, 0, 2) + Fail(RunError::NoPoseOfPart, -1, 0, 2)},
         {"base 6 outv base", Fail(RunError::NoBase, 6, 0) + "0"},
         {"targ null pose 1 outv base", Fail(RunError::NoTarget) + Fail(RunError::NoTarget)}});
    CheckCompound({{"part 3 pose 0 base 1 outv base outv abba",
                    Fail(RunError::NoPoseOfPart, 0, 3, -1) + Fail(RunError::NoBase, 1, 3) + "-1-1"}});
}

TEST_F(PoseWords, Animate) {
    // over cannot wait in a script run this way, but after an empty animation there is nothing to
    // wait for. Poses 0 to 99 fit only without repeating; then the error is merely that the images
    // are missing.
    CheckSimple({{"anim [1 2 255 0] over", Fail(RunError::CannotWait)},
                 {"anim [1] anim [] over outv 1", "1"},
                 {"anim [9]", Fail(RunError::BadAnimation, 0, 0)},
                 {"anms \"3 4 * and so on\" anms \"\" anms \"1 x 2\" anms \"1 300\" anms \"-1\" anms \"1 9\"",
                  Fail(RunError::NotAnAnimation, "") + Fail(RunError::NotAnAnimation, "1 x 2") +
                      Fail(RunError::PoseOutOfRange) + Fail(RunError::PoseOutOfRange) +
                      Fail(RunError::BadAnimationText, "1 9", 0, 0)},
                 {"anmr 4 4 0 anmr 3 1 1 anmr 0 255 0 anmr -1 3 0 anmr 0 99 1 anmr 0 99 0",
                  Fail(RunError::AnimationPoseOutOfRange, 255) + Fail(RunError::AnimationPoseOutOfRange, -1) +
                      Fail(RunError::AnimationTooLong, 100) + Fail(RunError::BadAnimation, 0, 0)},
                 {"frat 0 frat 256 frat 255", Fail(RunError::BadFrameRate, 0) + Fail(RunError::BadFrameRate, 256)}});
}

TEST_F(PoseWords, WaitForTheEndOfAnAnimation) {
    const AgentHandle made = GetAgentManager().CreateSimpleAgent({2, 3, 6}, look);
    Install(1000, "anim [1 2 3] over testnote 1 anim [1 2 255] over testnote 2", {2, 3, 6});
    Start(made.AsAgent(), 1000);
    std::vector<int32_t> ends;
    for (int32_t tick = 0; tick < 20; ++tick) {
        Update(made.AsAgent());
        // Packs tick and note into one number: 31 is note 1 in tick 3.
        for (const int32_t note : TakeNotes()) ends.push_back(10 * tick + note);
        // The 255 repeats the second animation, so over waits until a plain pose replaces it; note
        // 2 follows in tick 11.
        if (tick == 10) made.AsAgent().ShowPose(0, 0);
    }
    EXPECT_THAT(ends, testing::ElementsAre(31, 112));
}
