/*
 * Watches how HasPictureChanged answers while scripts alter a paused world: each call also
 * remembers the picture, so a second call without a change says no.
 */
#include "display/cameras/StillPicture.h"

#include "tests/display/CameraTest.h"

TEST_F(CameraTest, KnowsWhenAPausedWorldNeedNotBeDrawnAgain) {
    const SpriteImage image = MakePlainImage(2, {1, 2});
    game.Write("Images/steps.s16", MakeSpriteFile(1, {image, image}));
    Show(plain, {0, 2000});
    RunThrough("new: simp 2 3 5 \"steps\" 2 0 100 mvto 100 2100 seta game \"step\" targ");
    HasPictureChanged();
    EXPECT_TRUE(HasPictureChanged()) << "a living world is always drawn";
    theWorld->paused = true;
    // The first call in the pause still says yes; only after it does a quiet world count as
    // unchanged.
    EXPECT_TRUE(HasPictureChanged());
    EXPECT_FALSE(HasPictureChanged());
    for (const char* const change :
         {"pose 1", "mvby 1 0", "alph 100 1", "tint 1 2 3 4 5", "line 100 2100 150 2150 9 9 9 0 0", "show 0",
          "new: simp 2 3 5 \"steps\" 2 0 100 mvto 120 2100", "new: simp 2 3 5 \"steps\" 2 0 100 attr 48 flto 9 9"}) {
        EXPECT_EQ(RunThrough(std::string("targ game \"step\" ") + change), "");
        EXPECT_TRUE(HasPictureChanged()) << change;
        EXPECT_FALSE(HasPictureChanged()) << change;
    }
    RunThrough("new: simp 2 3 5 \"steps\" 2 0 100 mvto 2500 2100");
    EXPECT_FALSE(HasPictureChanged()) << "far away";

    // Across the seam.
    Show(round, {2900, 2000});
    HasPictureChanged();
    EXPECT_FALSE(HasPictureChanged());
    // The object stands 890 units left of the view's corner and is seen only because this world
    // goes round.
    RunThrough("new: simp 2 3 5 \"steps\" 2 0 100 mvto 2010 2100");
    EXPECT_TRUE(HasPictureChanged());
}
