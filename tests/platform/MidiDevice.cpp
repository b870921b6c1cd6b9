/*
 * Plays a tiny song built in memory through the MIDI device and checks its states from opening to
 * the end. Playback runs on by itself, so the tests wait for a state to come about instead of
 * counting on exact times. SDL's audio is started and ended in the middle of the playing test, as
 * the device has to cope with both.
 */
#include "platform/MidiDevice.h"

#include <gtest/gtest.h>
#include <SDL3/SDL.h>

#include <chrono>
#include <functional>
#include <thread>

#include "tests/Support.h"

using namespace platform;

namespace {

// One note on the piano, of 48 ticks at 96 ticks to the half second.
std::string MakeSong() {
    // The length is given because the text contains zero bytes, which would otherwise end it. The
    // 48 ticks last 250 milliseconds.
    const std::string track(
        "\x00\xC0\x00"
        "\x00\x90\x3C\x60"
        "\x30\x80\x3C\x00"
        "\x00\xFF\x2F\x00",
        15);
    // Adds the last of the four length bytes by itself, so a track must stay below 256 bytes.
    return std::string("MThd\0\0\0\6\0\0\0\1\0\x60MTrk\0\0\0", 21) + char(track.size()) + track;
}

bool WaitUntil(const std::function<bool()>& condition) {
    // Gives up after at least 200 seconds and then asks once more.
    for (int i = 0; i < 20'000 && !condition(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return condition();
}

}  // namespace

TEST(MidiDevice, KnowsWhetherASongIsHeard) {
    EXPECT_TRUE(HasInstrumentsFor(MakeSong()));
    std::string silence = MakeSong();
    // A note struck with a force of 0 means its end in MIDI, so nothing sounds.
    silence.replace(silence.find("\x3C\x60"), 2, std::string("\x3C\0", 2));
    EXPECT_FALSE(HasInstrumentsFor(silence));
    EXPECT_FALSE(HasInstrumentsFor("no music at all"));
}

TEST(MidiDevice, PlaysToTheEndAndAgain) {
    const TestFolder folder;
    folder.Write("Song.mid", MakeSong());
    // Cuts the song three bytes into its track, which still claims 15.
    folder.Write("broken.mid", MakeSong().substr(0, 25));
    folder.Write("text.mid", "no music at all");
    MidiDevice device;
    std::string detail;
    EXPECT_FALSE(device.Open(folder / "song.mid", detail)) << "SDL's audio has not been started";
    EXPECT_NE(detail, "");
    ASSERT_TRUE(SDL_Init(SDL_INIT_AUDIO));
    for (const char* bad : {"missing.mid", "broken.mid", "text.mid"}) {
        detail.clear();
        EXPECT_FALSE(device.Open(folder / bad, detail)) << bad;
        EXPECT_NE(detail, "");
    }
    device.PlayFrom(0);
    EXPECT_EQ(device.GetPosition(), 0);

    device.SetVolume(0);
    ASSERT_TRUE(device.Open(folder / "SONG.MID", detail)) << detail;
    EXPECT_TRUE(device.IsStopped());
    device.PlayFrom(0);
    EXPECT_FALSE(device.IsStopped());
    EXPECT_TRUE(WaitUntil([&] { return device.GetPosition() > 0; }));
    EXPECT_TRUE(WaitUntil([&] { return device.IsStopped(); }));
    const double length = device.GetPosition();
    EXPECT_GE(length, 250);
    device.PlayFrom(200);
    EXPECT_FALSE(device.IsStopped());
    EXPECT_GE(device.GetPosition(), 200);
    EXPECT_TRUE(WaitUntil([&] { return device.IsStopped(); }));
    EXPECT_NEAR(device.GetPosition(), length, 1);
    // A position far beyond any song has to lead to a stop, not to endless playing.
    device.PlayFrom(1e300);
    EXPECT_TRUE(WaitUntil([&] { return device.IsStopped(); }));
    device.PlayFrom(0);
    SDL_Quit();
    device.Close();
    EXPECT_TRUE(device.IsStopped());
}
