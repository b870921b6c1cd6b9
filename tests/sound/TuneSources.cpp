/*
 * Writes tunes and music as text, has the functions of makegame turn them into files, and checks
 * these through the game's own sound and music managers. Make collects the results in a MadeFolder
 * and then puts them in place, so sources must be written before it and results looked for after
 * it.
 */
#include <cmath>
#include <filesystem>

#include "platform/Files.h"
#include "platform/Process.h"
#include "tests/sound/MusicTest.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

namespace {

// Sounds and music that makegame makes from readable lines.
class TuneSources : public MusicTest {
  protected:
    void Make() {
        MadeFolder made(game / ".", platform::GetProgramPath());
        MakeSounds(game / "source/sounds", made);
        MakeMusic(game / "source/music", made);
        made.PutInPlace();
    }
};

}  // namespace

TEST_F(TuneSources, BecomeSoundsThatCanBeRepeated) {
    game.Write("source/sounds/a.tune",
               "sound brook loop 100\n sine 220 over 100 ms loud 50 rise 50 fade 50\n"
               " sine 220 from 50 over 100 ms loud 50 rise 50 fade 50\n"
               "midi song\n tempo 120\n instrument 11\n note 60 over 2\n note 64 from 2 over 1.5 loud 50\n");
    Make();
    const SoundSample* const brook = theMusicSoundManager->FindOrLoadSample("brook");
    ASSERT_TRUE(brook);
    EXPECT_EQ(brook->frameCount, 2205u);
    float last = brook->data[2 * 2204];
    // The sound loops, so its first frame is compared with its last, number 2204. Each frame takes
    // two values, hence the factor 2.
    for (uint32_t i = 0; i < brook->frameCount; ++i) {
        EXPECT_LT(std::fabs(brook->data[2 * i] - last), 0.04f) << i;
        last = brook->data[2 * i];
    }
    const std::string song = platform::ReadWholeFile("Sounds/song.mid").value();
    EXPECT_EQ(song.substr(0, 14), std::string("MThd\0\0\0\6\0\0\0\1\0\x60", 14));
    // The second note lasts 1.5 beats of 96 ticks, which is 144; MIDI writes that in groups of
    // seven bits as 0x81 0x10, 1 * 128 + 16.
    EXPECT_EQ(song.substr(song.size() - 9), std::string("\x81\x10\x80\x40\0\0\xFF\x2F\0", 9)) << "144 ticks, the end";
}

TEST_F(TuneSources, BecomeMusic) {
    game.Write("source/music/a.tune", "sound low\n sine 100 over 5000\nsound high\n sine 1000 over 5000\n");
    game.Write("source/music/a.music", "// Unix line ends\nTrack(T) {\n LoopLayer(A) { Wave(High) }\n}");
    Make();
    theMusicSoundManager = std::make_unique<SoundManager>();
    MusicManager music;
    ASSERT_TRUE(music.LoadScrambled());
    music.Start();
    music.RequestTrack("T");
    music.Update(1);
    EXPECT_EQ(CountSounds(), 1);
}
