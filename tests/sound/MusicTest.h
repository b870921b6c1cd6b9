#pragma once

#include <memory>
#include <string>
#include <vector>

#include "sound/music/MusicFile.h"
#include "sound/music/MusicManager.h"
#include "sound/SoundManager.h"
#include "tests/sound/SoundTest.h"

// A game with music files. All their waves last longer than any test.
class MusicTest : public SoundTest {
  protected:
    MusicTest() {
        WriteMusic("music.mng", "");
        theMusicSoundManager = std::make_unique<SoundManager>();
    }
    ~MusicTest() override { theMusicSoundManager.reset(); }

    void WriteMusic(const std::string& name, const std::string& script) {
        const std::string wave = MakeWave(std::vector<int16_t>(40'000, 8000));
        game.Write("Sounds/" + name, MusicFile::Make(script, {wave, wave}));
    }

    // How many sounds are heard, of those on the first channels.
    static int CountSounds() {
        int count = 0;
        for (int32_t channel = 0; channel < 20; ++channel)
            for (int32_t use = 0; use < 100; ++use) count += theMusicSoundManager->IsChannelPlaying(channel | use << 8);
        return count;
    }
};
