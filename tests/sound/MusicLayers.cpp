/*
 * Parses small music scripts and drives their tracks with made-up times, so that no test has to
 * wait. Make builds the track, Start and Update move it along, and the tests then read the layers'
 * variables or count the sounds in play. Fading sounds end through updates of the sound manager,
 * which the track does not need in order to run.
 */
#include "sound/music/MusicLayer.h"

#include <cmath>

#include "sound/music/MusicParser.h"
#include "sound/music/MusicTrack.h"
#include "tests/sound/MusicTest.h"

namespace {

class MusicLayerTest : public MusicTest {
  protected:
    // Of a track without a fade.
    void Make(const std::string& script, const std::string& items) {
        text = script + "Track(T) { FadeIn(-1) " + items + "}";
        MusicParser(text, score).Parse();
        // The score owns the track, so this pointer is good only until the score is cleared or
        // parsed again.
        track = score.tracks[0].get();
    }
    float Get(const char* layer, const char* variable) const {
        // Neither lookup is checked for null, so the layer and the variable must both exist in the
        // script.
        return *track->FindLayer(layer)->FindVariable(variable, false);
    }

    std::string text;
    MusicScore score;
    MusicTrack* track = nullptr;
};

}  // namespace

TEST(MusicLayer, HasALoudnessLawOfItsOwn) {
    const struct {
        float level;
        int32_t volume;
    } cases[] = {{1, 0}, {7, 0}, {0.25f, -2500}, {1e-12f, -5000}, {0, -10000}, {-1, -10000}, {std::nanf(""), -10000}};
    // Levels above 1 count as 1. The faintest sound still gets -5000, while zero, negative levels
    // and NaN drop to -10000.
    for (const auto& [level, volume] : cases) EXPECT_EQ(GetMusicVolume(level), volume) << level;
    EXPECT_EQ(GetMusicPan(-0.5f), -5000);
    EXPECT_EQ(GetMusicPan(1e30f), 10000);
}

TEST_F(MusicLayerTest, ChoosesAVoiceAtEachMoment) {
    Make("", R"(AleotoricLayer(A) { Variable(one,0) Variable(two,0) Variable(never,0) Variable(last,0) Interval(0.5)
        Voice { Update { one=Add(one,1) last=1 } Condition(last,0,2) }
        Voice { Update { two=Add(two,1) last=2 } Interval(0) }
        Voice { Update { never=1 } Condition(last,3,1) } })");
    track->Start(0);
    int changes = 0;
    // The loop covers 50 seconds in steps of 0.05. One round of both voices takes 0.5 + 0.05 =
    // 0.55 seconds, which makes about 91 rounds.
    for (int i = 0; i < 1000; ++i) {
        const float before = Get("A", "last");
        track->Update(1, i * 0.05);
        changes += Get("A", "last") != before;
    }
    // By turns, with gaps of half a second and of an update's span.
    EXPECT_NEAR(Get("A", "one"), 50 / 0.55, 2);
    EXPECT_NEAR(Get("A", "two"), 50 / 0.55, 2);
    // Each voice sets last to its own number, so the sums agree only if no voice ever ran twice in
    // a row.
    EXPECT_EQ(changes, Get("A", "one") + Get("A", "two"));
    EXPECT_EQ(Get("A", "never"), 0);
}

TEST_F(MusicLayerTest, FollowsTheBeat) {
    // The last brace closes the layer, which is opened where this text is added.
    const std::string voice = "Variable(count,0) Voice { Update { count=Add(count,1) } } }";
    Make("", "BeatLength(0.5) AleotoricLayer(Second) { BeatSynch(2) " + voice +
                 "AleotoricLayer(Never) { BeatSynch(-1) " + voice);
    track->Start(0);
    // Two beats of 0.5 seconds make one second, so the count rises at every other beat.
    const int expected[] = {1, 1, 2, 2, 3, 3};
    for (int beat = 0; beat < 6; ++beat) {
        track->Update(1, beat * 0.5);
        // An update between two beats must not start a voice.
        track->Update(1, beat * 0.5 + 0.2);
        EXPECT_EQ(Get("Second", "count"), expected[beat]) << beat;
    }
    EXPECT_EQ(Get("Never", "count"), 0);
}

TEST_F(MusicLayerTest, PlaysLoopsAndRepeats) {
    Make("Effect(Echo) { Stage { Delay(0.3) } Stage { Delay(0.3) } Stage { } }",
         "LoopLayer(L) { Wave(low) } AleotoricLayer(A) { Effect(Echo) Interval(100) Voice { Wave(high) } }");
    track->Start(0);
    EXPECT_EQ(CountSounds(), 1);
    // The loop and the first stage of the echo make 2 sounds, and each later stage adds one. The
    // second stage is already counted at 0.26, a little before its delay of 0.3 is over. The
    // interval of 100 keeps the voice from coming again.
    const struct {
        double time;
        int sounds;
    } cases[] = {{0, 2}, {0.2, 2}, {0.26, 3}, {0.5, 3}, {0.6, 4}, {5, 4}};
    for (const auto& [time, sounds] : cases) {
        track->Update(1, time);
        EXPECT_EQ(CountSounds(), sounds) << time;
    }
    track->Stop();
    EXPECT_EQ(CountSounds(), 1) << "the loop fades";
    // Sixteen updates are enough for the fade to end.
    for (int i = 0; i < 16; ++i) theMusicSoundManager->Update();
    EXPECT_EQ(CountSounds(), 0);

    // What was to come later does not.
    track->Start(10);
    track->Update(1, 10);
    track->Stop();
    track->Start(20);
    // Clearing the score destroys the track while it plays. Its sounds must still come to an end,
    // and track may not be used from here on.
    score.Clear();
    for (int i = 0; i < 16; ++i) theMusicSoundManager->Update();
    EXPECT_EQ(CountSounds(), 0);
}

TEST_F(MusicLayerTest, RunsWithoutSoundOrWaves) {
    Make("Effect(None) { }",
         "LoopLayer(L) { Wave(a) } LoopLayer(Bare) { } AleotoricLayer(A) { Voice { Wave(b) } Voice { } "
         "Voice { Wave(missing) } Voice { Wave(a) Effect(None) } }");
    testing::internal::CaptureStderr();
    for (int run = 0; run < 2; ++run) {
        track->Start(0);
        for (int i = 0; i < 200; ++i) track->Update(1, i);
        track->Stop();
        // The second run does without a sound manager at all.
        theMusicSoundManager.reset();
    }
    const std::string report = testing::internal::GetCapturedStderr();
    // One line in all, however often the voice with the missing wave has its turn.
    EXPECT_EQ(std::count(report.begin(), report.end(), '\n'), 1) << report;
}
