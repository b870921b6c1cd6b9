/*
 * Exercises the sound manager from the outside: starting, fading, delaying and replacing sounds,
 * losing the output, and loading or refusing files. Time is counted in calls of Update and not in
 * seconds, so fades, delays and forgetting come at exact counts. The fixture's bell is the usual
 * sample, and its users tells how many channels hold it, which also covers sounds that are held
 * but not heard. Samples found by name belong to the manager and may go once they are unused for a
 * while.
 */
#include "sound/SoundManager.h"

#include <SDL3/SDL_events.h>
#include <SDL3/SDL_stdinc.h>

#include <thread>
#include <utility>

#include "app/input/EventHandler.h"
#include "common/GameClock.h"
#include "sound/SoundDevice.h"
#include "sound/SoundRecovery.h"
#include "tests/sound/SoundTest.h"

namespace {

class SoundManagerTest : public SoundTest {
  protected:
    SoundManagerTest() {
        // Five seconds: longer than any test.
        game.Write("Sounds/bell.wav", MakeWave(std::vector<int16_t>(40'000, 100)));
        manager = std::make_unique<SoundManager>();
        bell = manager->FindOrLoadSample("bell");
    }
    // theClock is shared by the tests, so one that ends early must not leave it at its fastest and
    // silence those that follow.
    ~SoundManagerTest() override { theClock.myFastestTicks = false; }

    SoundHandle Start(int32_t volume, bool isControlled) {
        return manager->StartChannel(*bell, volume, 0, true, isControlled);
    }
    void Update(int times) {
        for (int i = 0; i < times; ++i) manager->Update();
    }

    std::unique_ptr<SoundManager> manager;
    SoundSample* bell = nullptr;
};

TEST_F(SoundManagerTest, FindsFilesHoweverTheyAreWritten) {
    for (const char* const file : {"Half.wav", "VOLL.WAV", "caf\xC3\xA9.wav"})
        game.Write(std::string("Sounds/") + file, MakeWave(std::vector<int16_t>(100, 100)));
    // The last name has its accented letter as the single byte E9, the file on disk as the UTF-8
    // pair C3 A9.
    for (const char* const name : {"half", "Voll", "caf\xE9"}) EXPECT_TRUE(manager->FindOrLoadSample(name)) << name;
    game.Set(MachineConfig(), "Sounds Directory", "SOUNDS\\");
    DirectoryManager::ReadFromConfigurationFiles();
    EXPECT_TRUE(manager->FindOrLoadSample("HALF"));
}

TEST_F(SoundManagerTest, ControlledSoundsTakeTheChannelOfTheQuietestOther) {
    ASSERT_TRUE(bell);
    // This is the quietest sound of all, but as a controlled one it is not given up for another.
    const SoundHandle controlled = Start(-9000, true);
    const SoundHandle quiet = Start(-4000, false);
    const SoundHandle alsoQuiet = Start(-4000, false);
    while (bell->users < SoundManager::ChannelCount) ASSERT_NE(Start(-1000, false), noSound);
    EXPECT_EQ(Start(0, false), noSound);
    EXPECT_EQ(Start(-5000, true), noSound) << "all others are louder";
    // Being louder than -4000 it gets a channel, that of the first of the two equally quiet ones.
    // At -5000 the one before had nothing quieter to replace.
    const SoundHandle thief = Start(-3000, true);
    EXPECT_TRUE(manager->IsChannelPlaying(thief));
    EXPECT_FALSE(manager->IsChannelPlaying(quiet));
    EXPECT_TRUE(manager->IsChannelPlaying(alsoQuiet));

    // What is done with the old handle must not touch the new sound.
    manager->StopChannel(quiet);
    manager->FadeOut(quiet);
    EXPECT_TRUE(manager->IsChannelPlaying(thief));

    // Fading makes even a controlled sound replaceable, so -9000 is enough here though the
    // uncontrolled ones are louder.
    manager->FadeOut(controlled);
    EXPECT_NE(Start(-9000, true), noSound);
    EXPECT_FALSE(manager->IsChannelPlaying(controlled)) << "one that fades is not missed";
    manager->StopAll();
    EXPECT_EQ(bell->users, 0);
}

// The sound server was started anew.
TEST_F(SoundManagerTest, GoesOnWhenTheOutputIsBack) {
    // HandleEvent and RecoverSound reach the manager through the global, so the fixture's own is
    // moved there; bell stays valid because its owner lives on.
    theSoundManager = std::move(manager);
    const SoundHandle controlled = theSoundManager->StartChannel(*bell, 0, 0, true, true);
    const SoundHandle other = theSoundManager->StartChannel(*bell, 0, 0, true, false);
    SDL_Event event{};
    event.type = SDL_EVENT_AUDIO_DEVICE_REMOVED;
    HandleEvent(event);
    while (theSoundManager->IsChannelPlaying(controlled)) RecoverSound();
    theSoundManager->Update();
    EXPECT_TRUE(theSoundManager->IsChannelPlaying(controlled));
    EXPECT_FALSE(theSoundManager->IsChannelPlaying(other));
    theSoundManager.reset();
}

TEST_F(SoundManagerTest, BeginsWhatWasStartedWhileTheOutputWasAway) {
    const std::shared_ptr<SoundDevice> device = SoundDevice::Share();
    device->Close();
    const SoundHandle controlled = Start(0, true);
    const SoundHandle other = Start(0, false);
    Update(3);
    EXPECT_FALSE(manager->IsChannelPlaying(controlled));
    ASSERT_TRUE(device->Open());
    Update(1);
    EXPECT_TRUE(manager->IsChannelPlaying(controlled));
    EXPECT_FALSE(manager->IsChannelPlaying(other));
    EXPECT_EQ(bell->users, 1);
}

TEST_F(SoundManagerTest, FadesWithinAMomentOfUpdates) {
    // The counts fit steps of a sixteenth of the way to -10000, at least 1: from -2000 that is
    // 8000 / 16 = 500 and 16 updates, from -9985 it is 1 and 15 updates. At -9990 or below FadeOut
    // ends the sound itself, without an Update.
    const struct {
        int32_t volume;
        int updates;
    } cases[] = {{-2000, 16}, {-9985, 15}, {-9990, 0}, {0, 16}, {-20000, 0}};
    for (const auto& [volume, updates] : cases) {
        const SoundHandle sound = Start(volume, true);
        manager->FadeOut(sound);
        if (updates > 0) {
            Update(updates - 1);
            EXPECT_TRUE(manager->IsChannelPlaying(sound)) << volume;
            Update(1);
        }
        EXPECT_FALSE(manager->IsChannelPlaying(sound)) << volume;
    }
}

TEST_F(SoundManagerTest, DelaysCountUpdates) {
    manager->PlaySound("bell", 3, 0, 0);
    manager->PlaySound("bell", 1, 0, 0);
    manager->PlaySound("missing", 1, 0, 0);
    // A delay of n lets n updates pass and starts on the next one: 1 starts on the second, 3 on
    // the fourth. A delay below 0 starts at once, without an Update. A missing file is passed
    // over.
    const int users[] = {0, 1, 1, 2};
    for (const int expected : users) {
        Update(1);
        EXPECT_EQ(bell->users, expected);
    }
    manager->PlaySound("bell", -5, 0, 0);
    EXPECT_EQ(bell->users, 3);
}

// What plays can be ended and silenced.
TEST_F(SoundManagerTest, OnlyDelaysWaitInAPause) {
    manager->PlaySound("bell", 1, 0, 0);
    const SoundHandle loop = Start(0, true);
    manager->FadeOut(loop);
    // Sixteen updates are a whole fade from volume 0. The delayed bell has not moved meanwhile and
    // needs its full two updates afterwards.
    for (int i = 0; i < 16; ++i) manager->Update(true);
    EXPECT_FALSE(manager->IsChannelPlaying(loop));
    EXPECT_EQ(bell->users, 0);
    Update(2);
    EXPECT_EQ(bell->users, 1);
}

// The effects of a world that runs as fast as it can would be a din.
TEST_F(SoundManagerTest, FastestTicksAreSilent) {
    theClock.myFastestTicks = true;
    // Both get a handle, but Update then keeps only the controlled one, unheard: users counts it
    // although it is not playing. It is heard again when the clock is back to normal.
    const SoundHandle kept = Start(0, true);
    const SoundHandle dropped = Start(0, false);
    EXPECT_NE(dropped, noSound);
    Update(1);
    EXPECT_EQ(bell->users, 1);
    EXPECT_FALSE(manager->IsChannelPlaying(kept));
    theClock.myFastestTicks = false;
    Update(1);
    EXPECT_TRUE(manager->IsChannelPlaying(kept));
}

TEST_F(SoundManagerTest, ForgetsSoundsThatNobodyPlays) {
    // Without the file a sample can only come from memory, so nullptr later means that it was
    // forgotten.
    std::filesystem::remove("Sounds/bell.wav");
    const SoundHandle sound = Start(0, true);
    Update(200);
    EXPECT_EQ(manager->FindOrLoadSample("bell"), bell);
    manager->StopChannel(sound);
    // Time counts from the end of the last use. The 102nd update forgets the sample, and asking
    // for it after 101 does not start the count anew.
    Update(101);
    EXPECT_EQ(manager->FindOrLoadSample("bell"), bell);
    Update(1);
    EXPECT_EQ(manager->FindOrLoadSample("bell"), nullptr);
}

TEST_F(SoundManagerTest, ReadsLongSoundsWhileTheyPlay) {
    std::vector<int16_t> frames(600'000);
    // 30011 keeps the values within int16_t, and being no round number it makes a block read at
    // the wrong place show.
    for (size_t i = 0; i < frames.size(); ++i) frames[i] = int16_t(i % 30'011);
    game.Write("Sounds/long.wav", MakeWave(frames));
    const SoundSample* const sample = manager->FindOrLoadSample("long");
    ASSERT_TRUE(sample);
    // The sample itself holds just the beginning; GetFrames gives the whole once that has been
    // read in the background.
    EXPECT_LT(sample->frameCount, frames.size());
    while (!sample->IsWhole()) std::this_thread::yield();
    const SoundSample& whole = sample->GetFrames();
    ASSERT_EQ(whole.frameCount, frames.size());
    const auto isRight = [&](const SoundSample& read) {
        for (size_t i = 0; i < read.frameCount; ++i)
            if (read.data[2 * i] != float(frames[i]) / 32768 || read.data[2 * i + 1] != read.data[2 * i]) return false;
        return true;
    };
    EXPECT_TRUE(isRight(*sample) && isRight(whole));
    game.Write("Sounds/headless.wav", "WAVEfmt " + MakeWaveBody(frames));
    const SoundSample* const headless = manager->FindOrLoadSample("headless");
    EXPECT_TRUE(headless && headless->frameCount > 0 && isRight(*headless));

    // What describes it may be long, too.
    const std::string notes(1 << 20, 'n');
    // A megabyte of LIST stands before the format, so looking at only the beginning of the file
    // would find no sound.
    const std::string content = "WAVELIST" + Number(uint32_t(notes.size())) + notes + "fmt " + MakeWaveBody({1, 2, 3});
    game.Write("Sounds/notes.wav", "RIFF" + Number(uint32_t(content.size())) + content);
    const SoundSample* const described = manager->FindOrLoadSample("notes");
    ASSERT_TRUE(described);
    EXPECT_EQ(described->frameCount, 3u);

    const std::string wave = MakeWaveBody(frames);
    game.Write("Sounds/long.mng", std::string(12, 'x') + Number(20) + Number(uint32_t(wave.size())) + wave);
    manager->SetMNGFile("long.mng");
    SoundHandle sound = noSound;
    EXPECT_TRUE(manager->PlayMungedWave(0, sound, 0, 0, true));
}

TEST_F(SoundManagerTest, DamagedSoundsAreReportedOnce) {
    game.Write("Sounds/broken.wav", "RIFF");
    testing::internal::CaptureStderr();
    // Case makes no second file, so broken is reported once. The other names fail without a
    // message, even the last, which leads to an existing file but by way of a path.
    for (const char* name : {"broken", "Broken", "missing", "", "../Sounds/bell"})
        EXPECT_FALSE(manager->FindOrLoadSample(name)) << name;
    const std::string report = testing::internal::GetCapturedStderr();
    EXPECT_EQ(report.find("SDL_LoadWAV failed for "), 0u);
    EXPECT_EQ(std::count(report.begin(), report.end(), '\n'), 1) << report;
    EXPECT_TRUE(manager->FindOrLoadSample("BELL"));
}

TEST_F(SoundManagerTest, RefusesFormatsThatMakeNoSense) {
    const struct {
        std::string name;
        // In a WAV header the channel count is 2 bytes at 22 and the sample rate 4 bytes at 24.
        size_t place;
        std::string number;
    } cases[] = {{"channels", 22, Number(256, 2)}, {"rate", 24, Number(1'800'000'001)}};
    for (const auto& each : cases) {
        std::string wave = MakeWave(std::vector<int16_t>(70'000));
        wave.replace(each.place, each.number.size(), each.number);
        game.Write("Sounds/" + each.name + ".wav", wave);
        testing::internal::CaptureStderr();
        EXPECT_FALSE(manager->FindOrLoadSample(each.name));
        EXPECT_TRUE(testing::internal::GetCapturedStderr().ends_with("makes no sense\n")) << each.name;
    }
}

// Forty-eight bytes that claim four gigabytes.
TEST_F(SoundManagerTest, DamagedSoundsTakeNoMoreMemoryThanTheyHave) {
    std::string wave = MakeWave({1, 2});
    const std::string length = Number(4);
    // The last 4 in the file is the length of its data, two frames of 2 bytes.
    wave.replace(wave.rfind(length), length.size(), Number(0xFFFF'FFF0));
    game.Write("Sounds/damaged.wav", wave);
    game.Write("Sounds/headless.wav", wave.substr(wave.find("WAVE")));

    // SDL takes a plain function pointer, so watch cannot capture; it reaches static variables
    // without that.
    static size_t largest = 0;
    static SDL_malloc_func allocate;
    SDL_calloc_func allocateZeros;
    SDL_realloc_func resize;
    SDL_free_func release;
    SDL_GetMemoryFunctions(&allocate, &allocateZeros, &resize, &release);
    const auto watch = [](size_t size) {
        largest = std::max(largest, size);
        return allocate(size);
    };
    SDL_SetMemoryFunctions(watch, allocateZeros, resize, release);
    for (const char* const name : {"damaged", "headless"}) {
        const SoundSample* const sample = manager->FindOrLoadSample(name);
        EXPECT_TRUE(sample && sample->frameCount == 2) << name;
    }
    SDL_SetMemoryFunctions(allocate, allocateZeros, resize, release);
    EXPECT_LT(largest, 1u << 20);
}

// Each of them may be a package of some kilobytes.
TEST_F(SoundManagerTest, SoundsOfHoursDoNotFillTheMemory) {
    constexpr size_t frameCount = 600'000, frameSize = 8;
    const std::string wave = MakeWave(std::vector<int16_t>(frameCount));
    for (const char* const name : {"first", "second"}) game.Write(std::string("Sounds/") + name + ".wav", wave);
    // The limit is 4,800,000 * 10 / 3 = 16,000,000 bytes. Two finished sounds would fit into it,
    // yet the second is not read whole, so the limit covers more than the finished frames.
    const size_t most = std::exchange(SoundSample::mostMemory, frameCount * frameSize * 10 / 3);
    const auto countFrames = [this](const char* name) {
        const SoundSample* const sample = manager->FindOrLoadSample(name);
        while (sample && !sample->IsWhole()) std::this_thread::yield();
        return sample ? sample->GetFrames().frameCount : 0;
    };
    EXPECT_EQ(countFrames("first"), frameCount);
    testing::internal::CaptureStderr();
    EXPECT_LT(countFrames("second"), frameCount);
    EXPECT_TRUE(testing::internal::GetCapturedStderr().ends_with("would be too long\n"));
    Update(102);
    EXPECT_EQ(countFrames("second"), frameCount) << "the first one is forgotten";
    SoundSample::mostMemory = most;
}

TEST_F(SoundManagerTest, MusicIsHeardOnceThereIsRoomForIt) {
    constexpr size_t frameCount = 1000, frameSize = 8;
    const std::vector<int16_t> silence(frameCount);
    game.Write("Sounds/other.wav", MakeWave(silence));
    const std::string wave = MakeWaveBody(silence);
    game.Write("Sounds/tune.mng", std::string(12, 'x') + Number(20) + Number(uint32_t(wave.size())) + wave);
    manager->SetMNGFile("tune.mng");
    // One sound takes 8,000 bytes and the limit is 12,000, so the wave has room only when the
    // other is gone. Its refusal must not be remembered as damage would be.
    const size_t most = std::exchange(SoundSample::mostMemory, frameCount * frameSize * 3 / 2);
    EXPECT_TRUE(manager->FindOrLoadSample("other"));
    SoundHandle sound = noSound;
    testing::internal::CaptureStderr();
    EXPECT_FALSE(manager->PlayMungedWave(0, sound, 0, 0, true));
    EXPECT_TRUE(testing::internal::GetCapturedStderr().ends_with("would be too long\n"));
    Update(102);
    EXPECT_TRUE(manager->PlayMungedWave(0, sound, 0, 0, true)) << "the other one is forgotten";
    SoundSample::mostMemory = most;
}

TEST_F(SoundManagerTest, TellsOnceOfADamagedWaveOfTheMusic) {
    game.Write("Sounds/other.wav", MakeWave({1, 2, 3}));
    game.Write("Sounds/tune.mng", std::string(12, 'x') + Number(20) + Number(4) + "none");
    manager->SetMNGFile("tune.mng");
    testing::internal::CaptureStderr();
    for (int i = 0; i < 3; ++i) {
        SoundHandle sound = noSound;
        // Loading and forgetting another sound in each round makes room, after which a refused
        // wave may be tried again; a damaged one must not be reported again for that.
        EXPECT_TRUE(manager->FindOrLoadSample("other"));
        EXPECT_FALSE(manager->PlayMungedWave(0, sound, 0, 0, true));
        Update(102);
    }
    const std::string said = testing::internal::GetCapturedStderr();
    EXPECT_EQ(std::ranges::count(said, '\n'), 1) << said;
}

TEST_F(SoundManagerTest, ReadsWavesOfTheMusicFile) {
    const std::string wave = MakeWaveBody({1, 2, 3});
    // Five index entries follow the 12 bytes in front. The first is right, the second runs one
    // byte past the end, the third is empty, the fourth would wrap in 32 bits to length - 1 and
    // seem to fit, and the fifth points at the file's own head, which is no wave.
    const uint32_t place = 12 + 5 * 8;
    const auto length = uint32_t(wave.size());
    std::string file(12, 'x');
    for (const auto& [offset, size] :
         {std::pair(place, length), {place, length + 1}, {place, 0u}, {~0u, length}, {0u, 20u}})
        file += Number(offset) + Number(size);
    game.Write("Sounds/tune.mng", file + wave);
    game.Write("Sounds/other.mng", "short");

    SoundHandle sound = noSound;
    const auto play = [&](uint32_t number) {
        testing::internal::CaptureStderr();
        const bool plays = manager->PlayMungedWave(number, sound, 0, 0, true);
        const std::string report = testing::internal::GetCapturedStderr();
        EXPECT_EQ(plays, report.empty());
        return report.substr(0, report.find_first_of(":\n"));
    };
    EXPECT_EQ(play(0), "Munged file pointer is NULL");
    manager->SetMNGFile("tune.mng");
    EXPECT_EQ(play(1), "Munge index out of range");
    EXPECT_EQ(play(2), "Munge index out of range");
    EXPECT_EQ(play(3), "Munge index out of range");
    EXPECT_EQ(play(4), "SDL_LoadWAV_IO in munge wav load failed");
    // 12 + 8 * 0x7FFFFFFF is 0x400000004, which cut to 32 bits would be 4, a place inside the
    // file.
    EXPECT_EQ(play(0x7FFF'FFFF), "Error reading munge index");
    EXPECT_EQ(sound, noSound);
    EXPECT_EQ(play(0), "");
    EXPECT_TRUE(manager->IsChannelPlaying(sound));

    // The file that is open already stays so, even when it is gone.
    std::filesystem::remove("Sounds/tune.mng");
    manager->SetMNGFile("tune.mng");
    EXPECT_TRUE(manager->IsChannelPlaying(sound));
    manager->SetMNGFile("other.mng");
    EXPECT_FALSE(manager->IsChannelPlaying(sound));
    EXPECT_EQ(play(0), "Error reading munge index");
    // A failed change leaves no file open, neither the old one nor the new.
    EXPECT_THROW(manager->SetMNGFile("tune.mng"), SoundManager::SoundException);
    EXPECT_EQ(play(0), "Munged file pointer is NULL");
}

TEST_F(SoundManagerTest, NeedsADevice) {
    // The manager has to let go of the audio subsystem before it is shut down; it is started again
    // below for the tests that follow.
    manager.reset();
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    testing::internal::CaptureStderr();
    EXPECT_THROW(SoundManager(), SoundManager::SoundException);
    EXPECT_NE(testing::internal::GetCapturedStderr(), "");
    SDL_InitSubSystem(SDL_INIT_AUDIO);
    EXPECT_NO_THROW(SoundManager());
}

}  // namespace
