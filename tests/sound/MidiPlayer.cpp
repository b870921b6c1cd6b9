/*
 * Plays small MIDI files through a real player and watches its position to tell which track is
 * playing and whether it started anew. The tests write their songs into the game's folder, wait
 * with PassesOver until a track has got far enough, and then change, mute or interrupt it. Since
 * real time passes, positions are compared with bounds and not with exact values, except for 0,
 * which stands for no playing track.
 */
#include "sound/MidiPlayer.h"

#include <chrono>
#include <functional>
#include <thread>
#include <utility>

#include "tests/sound/SoundTest.h"

namespace {

class MidiPlayerTest : public SoundTest {
  protected:
    // Stops the music while the base class and what it has set up still exist.
    ~MidiPlayerTest() override { player.StopMidi(); }

    bool PassesOver(double milliseconds) {
        // Gives up after 20,000 waits of 5 milliseconds, at least 100 seconds, so that a player
        // that stands still fails the test and does not hang it.
        for (int i = 0; i < 20'000 && player.GetPosition() <= milliseconds; ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        return player.GetPosition() > milliseconds;
    }

    MidiPlayer player;
};

TEST_F(MidiPlayerTest, GoesOnWhereItWasLeft) {
    game.Write("Sounds/first.mid", MakeSong());
    game.Write("Sounds/second.mid", MakeSong());
    player.SetVolume(0);
    player.PlayMidiFile("First", false);
    ASSERT_TRUE(PassesOver(300));
    // A file that does not exist leaves the current track alone.
    player.PlayMidiFile("missing", false);
    player.PlayMidiFile("First", false);
    EXPECT_GT(player.GetPosition(), 300) << "the same track plays on";

    player.SetMidiMuted(true);
    EXPECT_EQ(player.GetPosition(), 0);
    player.PlayMidiFile("second", false);
    player.SetMidiMuted(false);
    ASSERT_TRUE(PassesOver(300)) << "the first track, not the second";

    const auto start = std::chrono::steady_clock::now();
    player.PlayMidiFile("second", true);
    const double position = player.GetPosition();
    const std::chrono::duration<double, std::milli> played = std::chrono::steady_clock::now() - start;
    // Had the second track been the one that passed 300 above, it would go on from there. The time
    // measured around the call allows for a slow machine.
    EXPECT_LT(position, 300 + played.count());
    // With true the track goes on from where it was left; the first one had passed 300.
    player.PlayMidiFile("First", true);
    EXPECT_GE(player.GetPosition(), 300);
}

TEST_F(MidiPlayerTest, IsHeardWhenTheOutputIsBack) {
    game.Write("Sounds/first.mid", MakeSong());
    game.Write("Sounds/second.mid", MakeSong());
    player.SetVolume(0);
    player.PlayMidiFile("first", false);
    // Each case names the track that must play in the end and what happens while the audio output
    // is gone. The player carries over from case to case.
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"first", [] {}},
        {"first", [this] { player.SetMidiMuted(true), player.SetMidiMuted(false); }},
        {"second", [this] { player.PlayMidiFile("second", false); }},
        {"second", [this] { player.SetMidiMuted(true); }},
    };
    for (const auto& [track, change] : cases) {
        ASSERT_TRUE(PassesOver(100)) << track;
        player.Interrupt();
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
        change();
        SDL_InitSubSystem(SDL_INIT_AUDIO);
        player.Continue();
        // Needed for the last case, which leaves the player muted; the others are not muted here
        // anyway.
        player.SetMidiMuted(false);
        ASSERT_TRUE(PassesOver(100)) << track;
        player.PlayMidiFile(track, false);
        EXPECT_GT(player.GetPosition(), 100) << "it plays already";
    }
    player.Interrupt();
    // With the track forgotten, Continue has nothing to take up again.
    player.ForgetTrack();
    player.Continue();
    EXPECT_EQ(player.GetPosition(), 0);
}

TEST_F(MidiPlayerTest, ReportsADamagedFileOnce) {
    game.Write("Sounds/broken.mid", "no music");
    game.Write("Sounds/first.mid", MakeSong());
    player.SetVolume(0);
    player.PlayMidiFile("first", false);
    testing::internal::CaptureStderr();
    player.PlayMidiFile("broken", false);
    player.PlayMidiFile("broken", false);
    const std::string report = testing::internal::GetCapturedStderr();
    EXPECT_EQ(report.find("MCI \"open "), 0u) << report;
    // The search starts behind the first report, so a second one from the repeated call would be
    // found.
    EXPECT_EQ(report.find("MCI", 1), std::string::npos) << report;
    // Unlike a missing file, a damaged one ends the track that was playing.
    EXPECT_EQ(player.GetPosition(), 0);
    player.PlayMidiFile("first", false);
    EXPECT_TRUE(PassesOver(0)) << "the track before can be played again";
}

}  // namespace
