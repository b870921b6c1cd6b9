/*
 * Plays damaged music files, music scripts and wave files through one sound manager, which
 * PrepareGame makes at its first call and which later runs share. Two of the three targets go
 * through PlayFile: one passes a whole music file, the other a script that is first joined with
 * sound waves. The third goes through PlayWave, which loads a sample by name, starts it and clears
 * it away again.
 */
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

// Music files with anything in them, music scripts, and the wave files of agents. Whatever has been read is played.

namespace {

constexpr const char* soundFolder = "fuzz-game/Sounds/";

// The script uses two waves, low and high, as many as GetWaves supplies. Its track must be called
// T, since that is the one PlayFile requests.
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
    SDL_InitSubSystem(SDL_INIT_AUDIO);
    std::filesystem::create_directories(soundFolder);
    MachineConfig().Load("fuzz-game/machine.cfg");
    MachineConfig().Set("Main Directory", "./fuzz-game");
    // The sound folder has to exist and be configured before the sound manager is made at the end.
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
            // The time is kept between runs because the music manager is too, so it never goes
            // backwards. One run makes 20 + 8 updates of 50 each: the first ends at 1000 + 1400 =
            // 2400, and the next goes on from there.
            music.Update(time += 50);
            theMusicSoundManager->Update();
        }
    };
    music.Start();
    music.SetThreat(1);
    music.RequestTrack(name + "\\T");
    update(20);
    music.RequestTrack("Silence");
    // These updates let the change away from the track run for a while before Reset cuts it off.
    update(8);
    music.Reset();
    platform::DeleteFile(soundFolder + name);
}

// In each form that recorders write: the number of the form, and what belongs to it.
std::string MakeWaveFile(uint32_t form, uint32_t channels, uint32_t bits, uint32_t blockSize,
                         const std::string& details, const std::string& data) {
    constexpr uint32_t rate = 8000;
    // The size of the details is written even when it is 0, so the format takes 18 bytes without
    // them and 18 + 32 = 50 with the coefficients.
    const std::string format = Number(form, 2) + Number(channels, 2) + Number(rate) + Number(rate * blockSize) +
                               Number(blockSize, 2) + Number(bits, 2) + Number(uint32_t(details.size()), 2) + details;
    const std::string chunks = "WAVEfmt " + Number(uint32_t(format.size())) + format + "fact" + Number(4) + Number(12) +
                               "data" + Number(uint32_t(data.size())) + data;
    // The size counts everything after itself, the word WAVE included.
    return "RIFF" + Number(uint32_t(chunks.size())) + chunks;
}

std::vector<std::string> MakeWaveFiles() {
    enum Form { Plain = 1, MicrosoftAdpcm = 2, Float = 3, ALaw = 6, MuLaw = 7, ImaAdpcm = 17, Extensible = 0xFFFE };
    // A block of 12 bytes holds 12 samples here: 7 bytes of header carry two, and the other 5
    // bytes carry two each. The 7 that follows is the number of coefficient pairs below.
    std::string coefficients = Number(12, 2) + Number(7, 2);
    for (const int value : {256, 0, 512, -256, 0, 0, 192, 64, 240, 0, 460, -208, 392, -232})
        coefficients += Number(uint32_t(value), 2);
    // The extensible form names the real form at the front of this 16-byte identity, here the
    // plain one.
    const std::string identity = Number(Plain) + Number(0x00100000) + Number(0xAA000080) + Number(0x719B3800);
    // These 24 bytes divide evenly into each block size used below: 1, 2, 3, 4 and 12.
    const std::string data = "\1\1\2\2abcdefgh\1\1\2\2ijklmnop";
    return {GetWaves()[0],
            MakeWaveFile(Plain, 2, 8, 2, "", data),
            MakeWaveFile(Plain, 1, 24, 3, "", data),
            MakeWaveFile(Float, 1, 32, 4, "", data),
            MakeWaveFile(ALaw, 1, 8, 1, "", data),
            MakeWaveFile(MuLaw, 1, 8, 1, "", data),
            MakeWaveFile(MicrosoftAdpcm, 1, 4, 12, coefficients, data),
            MakeWaveFile(ImaAdpcm, 1, 4, 12, Number(17, 2), data),
            MakeWaveFile(Extensible, 1, 16, 2, Number(16, 2) + Number(4) + identity, data)};
}

void PlayWave(const std::string& input) {
    PrepareGame();
    // A damaged file is reported once: each one gets a name of its own.
    static uint64_t number = 0;
    const std::string name = std::to_string(++number);
    const std::string path = soundFolder + name + ".wav";
    platform::WriteWholeFile(path, input, platform::Flush::Later);
    SoundManager& sounds = *theMusicSoundManager;
    // A file that is refused gives no sample, and the run goes straight to the cleaning up.
    if (SoundSample* const sample = sounds.FindOrLoadSample(name)) {
        sounds.StartChannel(*sample, 0, 0, true, true);
        sounds.Update();
    }
    // Channels stop before the caches are cleared, so that none is still playing a sample that
    // goes away.
    sounds.StopAll();
    sounds.ClearCaches();
    platform::DeleteFile(path);
}

const FuzzTarget wave("waves", MakeWaveFiles, PlayWave);
const FuzzTarget music(
    "music",
    [] {
        // The second seed is a bare track with no layers and no waves.
        return std::vector{MusicFile::Make(script, GetWaves()), MusicFile::Make("Track(T) { }", {})};
    },
    PlayFile);
// The input is the script alone and Make builds a proper file around it, so damage meets the
// script reader instead of the file's layout.
const FuzzTarget musicScript(
    "musicscript", [] { return std::vector<std::string>{script}; },
    [](const std::string& input) { PlayFile(MusicFile::Make(input, GetWaves())); });

}  // namespace
