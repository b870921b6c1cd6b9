/*
 * Tests the muting of effects and music through World's Mute and through the saved game variables.
 * The fixture starts SDL audio and makes one sound manager for each, and GetState turns their two
 * flags into the same bits that Mute returns. Tests that remove the music manager must rely on the
 * result of Mute alone, because GetState needs both managers.
 */
#include <SDL3/SDL_init.h>
#include <SDL3/SDL_timer.h>

#include "common/AuthorSettings.h"
#include "sound/MidiPlayer.h"
#include "sound/SoundManager.h"
#include "tests/sound/WaveBytes.h"
#include "tests/world/WorldTest.h"

namespace {

// Bits, so that the two flags can be joined with a bitwise or.
enum State : int32_t { Nothing = 0, Effects = 1, Music = 2, Everything = 3 };

class MutedSound : public WorldTest {
  protected:
    MutedSound() {
        SDL_InitSubSystem(SDL_INIT_AUDIO);
        theSoundManager = std::make_unique<SoundManager>();
        theMusicSoundManager = std::make_unique<SoundManager>();
    }
    ~MutedSound() override {
        // The player is global, so its muting and its song would otherwise reach into the next
        // test.
        theMidiPlayer.SetMidiMuted(false);
        theMidiPlayer.StopMidi();
        theAuthorSettings.myUseMidiMusicSystem = false;
        theMusicSoundManager.reset();
        // The managers go before the audio subsystem they were made under.
        theSoundManager.reset();
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
    static int32_t GetState() {
        return (theSoundManager->IsMuted() ? Effects : Nothing) | (theMusicSoundManager->IsMuted() ? Music : Nothing);
    }
};

}  // namespace

TEST_F(MutedSound, IsChangedByTwoMasks) {
    const struct {
        int32_t andMask;
        int32_t eorMask;
        // Each step starts from the state before it: (state & andMask) ^ eorMask. From Music,
        // masks 3 and 3 give (2 & 3) ^ 3 = 1, Effects.
        int32_t state;
    } steps[] = {{3, 0, Nothing}, {0, 3, Everything}, {3, 0, Everything}, {2, 0, Music},
                 {1, 2, Music},   {3, 3, Effects},    {1, 2, Everything}, {0, 0, Nothing}};
    for (const auto& [andMask, eorMask, state] : steps) {
        EXPECT_EQ(theWorld->Mute(andMask, eorMask), state);
        EXPECT_EQ(GetState(), state);
    }
    // What is not there makes no sound.
    theMusicSoundManager.reset();
    // The masks change nothing, but a missing manager counts as muted.
    EXPECT_EQ(theWorld->Mute(3, 0), Music);
}

TEST_F(MutedSound, IsThatOfMidiMusicToo) {
    theAuthorSettings.myUseMidiMusicSystem = true;
    theMusicSoundManager.reset();
    game.Write("Sounds/song.mid", MakeSong());
    theMidiPlayer.SetVolume(0);
    theMidiPlayer.PlayMidiFile("song", false);
    const auto plays = [] {
        // The song starts with some delay, so this waits up to 100 seconds for the position to
        // leave 0.
        for (int i = 0; i < 20'000 && theMidiPlayer.GetPosition() == 0; ++i) SDL_Delay(5);
        return theMidiPlayer.GetPosition() > 0;
    };
    EXPECT_EQ(theWorld->Mute(3, 0), Nothing);
    ASSERT_TRUE(plays());
    EXPECT_EQ(theWorld->Mute(1, 2), Music);
    EXPECT_EQ(theMidiPlayer.GetPosition(), 0);
    EXPECT_EQ(theWorld->Mute(3, 2), Nothing);
    ASSERT_TRUE(plays());
    theWorld->gameVariables.Get("engine_mute").SetInteger(1);
    // Masks 3 and 0 keep both bits as they are, so it is engine_mute that silences the song here.
    theWorld->Mute(3, 0);
    EXPECT_EQ(theMidiPlayer.GetPosition(), 0);
}

TEST_F(MutedSound, ComesBackWithTheWorld) {
    const auto load = [](int32_t options) {
        theWorld->gameVariables.Get("engine_mute_options").SetInteger(options);
        theWorld->ApplySoundSettings();
        return GetState();
    };
    for (int32_t before = Nothing; before <= Everything; ++before) {
        for (int32_t saved = Nothing; saved <= Everything; ++saved) {
            // The and mask 0 clears the old state, so this sets exactly the wanted one and all 16
            // pairs are tried.
            theWorld->Mute(0, before);
            EXPECT_EQ(load(saved), saved) << "after state " << before;
        }
    }
    // 5 lies beyond the two bits. It is not cut down to 1, Effects, but leaves nothing muted.
    EXPECT_EQ(load(5), Nothing);
}
