/*
 * Checks the script words that read or set what surrounds the agents: pace, scrolling, game
 * variables, names, time, input and sprite files. Scripts change global objects here, so the
 * fixture makes a new world for each test and afterwards puts back the tick intervals and scroll
 * flags. The tests that touch the time zone or the mouse clear up at their own end.
 */
#include "app/input/InputQueue.h"
#include "common/AuthorSettings.h"
#include "common/GameClock.h"
#include "common/UserSettings.h"
#include "display/images/SpriteFileReader.h"
#include "tests/display/SpriteBytes.h"
#include "tests/persistence/GameFolder.h"
#include "tests/script/ScriptTest.h"
#include "world/World.h"

namespace {

class EngineWords : public ScriptTest {
  protected:
    EngineWords() { theWorld = std::make_unique<World>(); }
    ~EngineWords() override {
        theWorld.reset();
        theClock.myBaseTickInterval = theClock.myWorldTickInterval = 50;
        theUserSettings.myScrollFlags = 15;
    }
};

}  // namespace

TEST_F(EngineWords, SetThePaceOfTheGame) {
    // Values out of range are brought into it: buzz 0 gives 1, wspd 5000 gives 1000 and wspd -3
    // gives 1.
    Check({
        {"buzz 0 outv buzz buzz 20 outv buzz", "120"},
        {"wspd 0 outv wspd outs \" \" wspd 5000 outv wspd outs \" \" wspd -3 outv wspd", "50 1000 1"},
        {"wpau 1 outv wpau wpau 2 outv wpau", "10"},
    });
    theClock.myTickDurations.fill(30);
    // With each tick at 30, pace is 30 / 50 = 0.6 and then 30 / 100 = 0.3.
    Check({{"buzz 50 wspd 50 outv pace wspd 100 outv pace", "0.6000000.300000"}});
}

TEST_F(EngineWords, SetHowTheViewScrolls) {
    const std::vector<uint8_t> upSpeeds = theUserSettings.myScrollUpSpeeds;
    // The flags go through an AND, then an XOR: (15 & 0) ^ 6 = 6, (6 & -1) ^ 2 = 4, (4 & 15) ^ 0 =
    // 4. An empty list leaves the speeds alone.
    Check({{"outv scol 0 6 [] [0 3 9] outv scol -1 2 [] [] outv scol 15 0 [] []", "644"}});
    EXPECT_EQ(theUserSettings.myScrollUpSpeeds, upSpeeds);
    EXPECT_EQ(theUserSettings.myScrollDownSpeeds, (std::vector<uint8_t>{0, 3, 9}));
}

TEST_F(EngineWords, TakeUpGameVariables) {
    Check({{"setv game \"engine_LengthOfDayInMinutes\" 7 setv game \"engine_plane_for_lines\" 5 rgam", ""}});
    EXPECT_EQ(theWorld->lengthOfDayInMinutes, 7);
    EXPECT_EQ(theAuthorSettings.myPlaneForLines, 5);
}

TEST_F(EngineWords, NameWorldAndGame) {
    theWorld->name = "Meadow";
    theWorld->uniqueId = "id";
    Check({{"outs wnam outs wuid outs buty outv vmnr", "MeadowidLook, it just IS, okay!296"}});
}

TEST_F(EngineWords, TellTheTimeOnTheWall) {
    // In POSIX notation this zone is two hours ahead of UTC, so time 0 reads 02:00. As an unsigned
    // 32-bit time, -1 falls in 2106.
    setenv("TZ", "XYZ-2", 1);
    tzset();
    Check({
        {"outs rtif 0 \"%Y-%m-%d %H:%M\" outs rtif -1 \"|%Y\"", "1970-01-01 02:00|2106"},
        {"outs rtif 0 \"\" outs rtif 0 \"%4096d\"", ""},
    });
    // Midnight may come in between.
    const auto getDate = [] { return RunThrough("outs rtif rtim \"%d %m\""); };
    const std::string before = getDate();
    // Numbers print without padding, so the script adds the zero itself, 7 becoming 07, to match
    // %d and %m.
    const std::string date = RunThrough(
        "doif dayt < 10 outs \"0\" endi outv dayt outs \" \" doif mont < 10 outs \"0\" "
        "endi outv mont");
    EXPECT_TRUE(date == before || date == getDate());
    unsetenv("TZ");
    tzset();
}

TEST_F(EngineWords, TellWhatTheUserDoes) {
    theInputQueue.PostTranslatedChar(0xE9);
    // The expected text is split after \xE9 because the A would otherwise count as another hex
    // digit.
    Check({{"outs char outs tran 65 outx tran 0 outx tran 256",
            "\xE9"
            "A\"\"\"\""}});
    theInputQueue.PostMouseMove({0, 0});
    // Three clears push earlier movement out of the average. The next move is then spread over
    // three: 30 / 3 = 10 and -6 / 3 = -2.
    for (int i = 0; i < 3; ++i) theInputQueue.Clear();
    theInputQueue.PostMouseMove({30, -6});
    Check({{"outv movx outv movy", "10.000000-2.000000"}});
    theInputQueue.PostMouseMove({0, 0});
    for (int i = 0; i < 3; ++i) theInputQueue.Clear();
}

TEST_F(EngineWords, CountTheImagesOfSpriteFiles) {
    const GameFolder game;
    std::filesystem::create_directory("Images");
    testing::internal::CaptureStdout();
    ASSERT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
    testing::internal::GetCapturedStdout();
    const SpriteImage image = MakePlainImage(1, {7});
    game.Write("Images/three.s16", MakeSpriteFile(SpriteHas565Pixels, {image, image, image}));
    Check({{"outv fmct \"three\" outv fmct \"none\" outv fmct \"../Images/three\"", "300"}});
}
