/*
 * Moves a single track through time that each test gives as plain seconds. Make parses the items
 * into a track and adds a NotingLayer, which keeps the last moment that the track passed on.
 * Volume and beats are read from there, the script's own variables through FindVariable. Start
 * sets a track back, so one track can serve several runs.
 */
#include "sound/music/MusicTrack.h"

#include <gtest/gtest.h>

#include "sound/music/MusicLayer.h"
#include "sound/music/MusicParser.h"
#include "sound/music/MusicScore.h"

namespace {

// Notes what its track tells it.
class NotingLayer : public MusicLayer {
  public:
    void Update(const MusicMoment& moment) override { last = moment; }
    void Stop() override { last.volume = 0; }

    MusicMoment last;
};

class MusicTrackTest : public testing::Test {
  protected:
    MusicTrack& Make(const std::string& items) {
        script = "Track(T) {" + items + "}";
        MusicParser(script, score).Parse();
        auto noting = std::make_unique<NotingLayer>();
        // The track owns the layer; this pointer stays valid because score lives as long as the
        // fixture.
        layer = noting.get();
        score.tracks[0]->layers.push_back(std::move(noting));
        return *score.tracks[0];
    }

    std::string script;
    MusicScore score;
    NotingLayer* layer = nullptr;
};

}  // namespace

TEST_F(MusicTrackTest, CountsBeatsAndBars) {
    MusicTrack& track = Make("BeatLength(0.5) BarLength(4)");
    const auto get = [&](const char* name) { return *track.FindVariable(name, false); };
    track.Start(10);
    for (int beat = 1; beat <= 9; ++beat) {
        track.Update(1, 10 + beat * 0.5 - 0.1);
        EXPECT_EQ(layer->last.beatCount, beat - 1);
        track.Update(1, 10 + beat * 0.5);
        EXPECT_EQ(layer->last.beatCount, beat);
        EXPECT_EQ(get("CurrentBeat"), beat % 4);
        EXPECT_EQ(get("BarCount"), beat / 4);
    }
    // After a pause, one beat an update.
    for (int i = 0; i < 4; ++i) track.Update(1, 16);
    EXPECT_EQ(layer->last.beatCount, 12);
    track.Start(20);
    track.Update(1, 20.2);
    EXPECT_EQ(layer->last.beatCount, 0);
}

TEST_F(MusicTrackTest, FadesFromTheVolumeThatItHas) {
    MusicTrack& track = Make("Volume(0.5) FadeIn(2) FadeOut(4)");
    const auto hear = [&](double time) {
        track.Update(0.8f, time);
        return layer->last.volume;
    };
    // Full volume is 0.5 * 0.8 = 0.4, and half of FadeIn gives 0.2. FadeOut then falls at the
    // speed for the full way, 0.4 in 4 s, so 0.2 takes 2 s.
    track.Start(0);
    EXPECT_FLOAT_EQ(hear(0), 0);
    EXPECT_FLOAT_EQ(hear(1), 0.2f);
    track.FadeOut(1);
    EXPECT_FLOAT_EQ(hear(1), 0.2f) << "no jump";
    track.FadeOutQuickly(1.5);
    EXPECT_FLOAT_EQ(hear(2), 0.1f) << "it fades already";
    EXPECT_FALSE(track.IsStopped());
    EXPECT_FLOAT_EQ(hear(3), 0) << "half the way in half the time";
    EXPECT_TRUE(track.IsStopped());

    track.Start(10);
    EXPECT_FLOAT_EQ(hear(13), 0.4f);
    track.FadeOutQuickly(13);
    EXPECT_FLOAT_EQ(hear(13.25), 0.3f);
    hear(14);
    EXPECT_TRUE(track.IsStopped());
}

TEST_F(MusicTrackTest, MayNotFadeAtAll) {
    MusicTrack& track = Make("FadeIn(-1) FadeOut(0)");
    track.Start(0);
    track.Update(1, 0);
    EXPECT_EQ(layer->last.volume, 1);
    track.FadeOut(1);
    EXPECT_TRUE(track.IsStopped());
}

TEST_F(MusicTrackTest, UpdatesItsVariablesAtItsRate) {
    MusicTrack& track = Make("Variable(count,5) UpdateRate(0.5) Update { count=Add(count,1) }");
    const float& count = *track.FindVariable("count", false);
    track.Start(0);
    // Updates fall due at 0, 0.5, 1, 1.5 and 2 s, hence 5. At 4 s four more are due, and the other
    // six calls change nothing.
    for (int i = 0; i <= 40; ++i) track.Update(1, i * 0.05);
    EXPECT_EQ(count, 5 + 5);
    // Late updates are made up for, one at a time.
    for (int i = 0; i < 10; ++i) track.Update(1, 4);
    EXPECT_EQ(count, 10 + 4);
    track.Start(5);
    EXPECT_EQ(count, 5);
}
