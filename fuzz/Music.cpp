#include <filesystem>

#include <SDL3/SDL_init.h>

#include "common/ConfigFile.h"
#include "fuzz/Fuzzer.h"
#include "persistence/DirectoryManager.h"
#include "platform/Files.h"
#include "sound/music/MusicFile.h"
#include "sound/music/MusicManager.h"
#include "sound/SoundManager.h"
#include "tests/sound/WaveBytes.h"

// Music files with anything in them, and music scripts. Whatever has been read is played.

namespace {

constexpr const char* soundFolder = "fuzz-game/Sounds/";

const char* const script = R"(Variable(calm,0.5) UpdateRate(0.1) Update { calm=SineWave(Mood,3) }
Effect(Echo) { Stage { Volume(0.5) Pan(Random(-1,1)) Delay(0.1) } Stage { TempoDelay(0.5) } }
Track(T) { FadeIn(0.1) FadeOut(0.2) BeatLength(0.3) BarLength(3) Initialise { Volume=Add(calm,0.5) }
  LoopLayer(L) { Wave(low) Rate(0) Pan(0.5) Update { Pan=L_Volume Volume=Mod(CurrentBeat,2) } }
  AleotoricLayer(A) { Effect(Echo) Interval(0.1)
    Voice { Wave(high) Interval(Random(0,0.2)) Condition(BarCount,0,1) } Voice { Update { Volume=Threat } } }
  AleotoricLayer(B) { BeatSynch(1) Voice { Wave(low) Volume(calm) } } })";

const std::vector<std::string>& GetWaves() {
    static const std::vector<std::string> waves = {MakeWave({1, 2, 3, 4}), MakeWave({5, 6})};
    return waves;
}

void PrepareGame() {
    if (theMusicSoundManager) return;
    setenv("OZM_UNATTENDED", "1", 1);
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    SDL_InitSubSystem(SDL_INIT_AUDIO);
    std::filesystem::create_directories(soundFolder);
    MachineConfig().Load("fuzz-game/machine.cfg");
    MachineConfig().Set("Main Directory", "./fuzz-game");
    MachineConfig().Set("Sounds Directory", soundFolder);
    UserConfig().Load("fuzz-game/user.cfg");
    UserConfig().Set("SplitDirectory", "0");
    DirectoryManager::ReadFromConfigurationFiles();
    theMusicSoundManager = std::make_unique<SoundManager>();
}

void PlayFile(const std::string& input) {
    PrepareGame();
    // The file that is open already would not be opened again.
    static uint64_t number = 0;
    const std::string name = std::to_string(++number) + ".mng";
    platform::WriteWholeFile(soundFolder + name, input, platform::Flush::Later);
    static MusicManager music;
    static uint64_t time = 1000;
    const auto update = [](int times) {
        for (; times > 0; --times) {
            music.Update(time += 50);
            theMusicSoundManager->Update();
        }
    };
    music.Start();
    music.SetThreat(1);
    music.RequestTrack(name + "\\T");
    update(20);
    music.RequestTrack("Silence");
    update(8);
    music.Reset();
    platform::DeleteFile(soundFolder + name);
}

const FuzzTarget music(
    "music",
    [] {
        return std::vector{MusicFile::Make(script, GetWaves()), MusicFile::Make("Track(T) { }", {})};
    },
    PlayFile);
const FuzzTarget musicScript(
    "musicscript", [] { return std::vector<std::string>{script}; },
    [](const std::string& input) { PlayFile(MusicFile::Make(input, GetWaves())); });

}  // namespace
