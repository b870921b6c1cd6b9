/*
 * Pulls sound out of SDL audio streams as a device would, so that channels can be checked sample
 * by sample. A channel is given its sample with Take, then CreateStream makes the stream and Hear
 * drains it; SetVolumeAndPan with ApplyVolume changes what follows. MakeSample numbers its frames,
 * so a lost, doubled or swapped frame shows in the result. The last test is for LimitSamples
 * alone, which needs no channel.
 */
#include "sound/SoundChannel.h"

#include <gmock/gmock.h>
#include <SDL3/SDL_audio.h>

#include <cmath>
#include <future>
#include <limits>
#include <thread>

#include "sound/LongSound.h"
#include "sound/SoundDevice.h"
#include "tests/sound/WaveBytes.h"

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

namespace {

// Of frames that count 1, 2, 3 on the left and -1, -2, -3 on the right.
SoundSample MakeSample(uint32_t frameCount) {
    SoundSample sample;
    sample.data = std::make_unique<float[]>(frameCount * 2);
    for (uint32_t i = 0; i < frameCount; ++i) {
        sample.data[2 * i] = float(i + 1);
        sample.data[2 * i + 1] = -float(i + 1);
    }
    sample.frameCount = frameCount;
    sample.sampleRate = 8000;
    return sample;
}

// What a device of the same rate would be given.
std::vector<float> Hear(SoundChannel& channel, size_t frames) {
    // This is the rate of MakeSample, so SDL does not resample and the numbers arrive as they are.
    const SDL_AudioSpec format = {SDL_AUDIO_F32, 2, 8000};
    SDL_SetAudioStreamFormat(channel.GetStream(), nullptr, &format);
    std::vector<float> heard(frames * 2);
    const int bytes = SDL_GetAudioStreamData(channel.GetStream(), heard.data(), int(heard.size() * sizeof(float)));
    heard.resize(size_t(std::max(bytes, 0)) / sizeof(float));
    return heard;
}

}  // namespace

TEST(SoundChannel, VolumePanAndMasterVolumeFollowTheirOwnCurves) {
    // Volume and pan are hundredths of a decibel: -2000 is -20 dB, a factor of 0.1, and pan
    // applies it to the far side. The master fits a square, 0.5 * 0.5 = 0.25 for -5000. The
    // factors multiply, 0.1 * 0.25 = 0.025, and values above 0 do not amplify.
    const struct {
        int32_t volume, pan, master;
        float left, right;
    } cases[] = {
        {0, 0, 0, 1, 1},      {500, 0, 300, 1, 1},         {-2000, 0, 0, 0.1f, 0.1f}, {-12000, 0, 0, 0, 0},
        {-10000, 0, 0, 0, 0}, {0, -2000, 0, 1, 0.1f},      {0, 2000, 0, 0.1f, 1},     {0, 15000, 0, 0, 1},
        {0, -10000, 0, 1, 0}, {0, 0, -5000, 0.25f, 0.25f}, {0, 0, -10000, 0, 0},      {-2000, 0, -5000, 0.025f, 0.025f},
    };
    for (const auto& [volume, pan, master, left, right] : cases) {
        // Declared before the channel, the sample outlives it; the channel still refers to it.
        SoundSample sample = MakeSample(1);
        SoundChannel channel;
        channel.Take(sample, volume, pan, false, false, 0);
        ASSERT_TRUE(channel.CreateStream(master));
        EXPECT_THAT(Hear(channel, 1), Pointwise(FloatNear(1e-5f), {left, -right}))
            << volume << " " << pan << " " << master;
    }
}

TEST(SoundChannel, PlaysToTheEndOrOverAndOver) {
    SoundSample sample = MakeSample(3);
    SoundChannel channel;
    channel.Take(sample, 0, 0, false, false, 0);
    ASSERT_TRUE(channel.CreateStream(0));
    EXPECT_THAT(Hear(channel, 2), ElementsAre(1, -1, 2, -2));
    EXPECT_FALSE(channel.HasEnded()) << "the last frame is still to be heard";
    EXPECT_THAT(Hear(channel, 5), ElementsAre(3, -3));
    EXPECT_TRUE(channel.HasEnded());
    channel.Release();
    EXPECT_EQ(sample.users, 0);

    channel.Take(sample, 0, 0, true, false, 0);
    ASSERT_TRUE(channel.CreateStream(0));
    EXPECT_THAT(Hear(channel, 5), ElementsAre(1, -1, 2, -2, 3, -3, 1, -1, 2, -2));
    EXPECT_FALSE(channel.HasEnded());
    channel.Release();

    // Longer than what is fed at a time.
    SoundSample longSample = MakeSample(5000);
    channel.Take(longSample, 0, 0, false, false, 0);
    ASSERT_TRUE(channel.CreateStream(0));
    const std::vector<float> heard = Hear(channel, 6000);
    EXPECT_EQ(heard, std::vector<float>(longSample.data.get(), longSample.data.get() + 10'000));
    channel.Release();

    SoundSample nothing = MakeSample(0);
    // Repeating nothing must not loop forever in search of a next frame.
    channel.Take(nothing, 0, 0, true, false, 0);
    ASSERT_TRUE(channel.CreateStream(0));
    EXPECT_THAT(Hear(channel, 1), ElementsAre());
}

TEST(SoundChannel, WaitsForTheRestOfALongSound) {
    struct {
        std::string file;
        std::vector<float> heard;
    } cases[] = {
        {MakeWave({1 << 8, 2 << 8, 3 << 8, 4 << 8}), {3.0f / 128, 3.0f / 128, 4.0f / 128, 4.0f / 128}},
        {"damaged", {}},
    };
    for (const auto& [file, expected] : cases) {
        // Holds the loader back on its own thread until the beginning has been heard. The file's
        // frames are n / 128, unlike the whole numbers of the beginning, so the expected 3 / 128
        // proves that playing goes on at the third frame. A damaged file adds nothing, and the
        // sound ends.
        std::promise<void> begin;
        SoundSample sample = MakeSample(2);
        sample.whole = std::make_shared<LongSound>("bell", [&begin, &file] {
            begin.get_future().wait();
            return file;
        });
        SoundChannel channel;
        channel.Take(sample, 0, 0, false, false, 0);
        ASSERT_TRUE(channel.CreateStream(0));
        EXPECT_THAT(Hear(channel, 5), ElementsAre(1, -1, 2, -2));
        EXPECT_THAT(Hear(channel, 5), ElementsAre());
        EXPECT_FALSE(channel.HasEnded());
        begin.set_value();
        while (!sample.IsWhole()) std::this_thread::yield();
        EXPECT_EQ(Hear(channel, 5), expected);
        EXPECT_TRUE(channel.HasEnded());
    }
}

// Its beginning is heard all the same.
TEST(SoundChannel, DoesWithoutTheRestWhenThereIsNoMemory) {
    SoundSample sample = MakeSample(2);
    // A loader that failed must count as whole too, or the wait below would not end; GetFrames
    // then falls back to the beginning.
    sample.whole = std::make_shared<LongSound>("bell", []() -> std::string { throw std::bad_alloc(); });
    while (!sample.IsWhole()) std::this_thread::yield();
    EXPECT_EQ(sample.GetFrames().frameCount, 2u);
}

// In mid-wave a full beginning would click.
TEST(SoundChannel, SwellsWhereItGoesOn) {
    SoundSample sample = MakeSample(4000);
    std::fill_n(sample.data.get(), 8000, 1.0f);
    // Only the left side of frame 1000 differs, which shows where playing begins. The gain starts
    // at 1 / 256 and grows by at most that per frame; the loop looks at the right side, where the
    // 0.5 does not disturb.
    sample.data[2 * 1000] = 0.5f;
    SoundChannel channel;
    channel.Take(sample, 0, 0, true, false, 1000);
    ASSERT_TRUE(channel.CreateStream(0));
    const std::vector<float> heard = Hear(channel, 300);
    ASSERT_EQ(heard.size(), 600u);
    EXPECT_FLOAT_EQ(heard[0], 0.5f / 256) << "from the frame where it goes on";
    for (size_t i = 3; i < heard.size(); i += 2) EXPECT_LE(heard[i] - heard[i - 2], 1.0f / 256);
    EXPECT_EQ(heard.back(), 1);
}

// A jump between two samples would click.
TEST(SoundChannel, GlidesToAnotherVolumeAndPan) {
    SoundSample sample = MakeSample(4000);
    std::fill_n(sample.data.get(), 8000, 1.0f);
    SoundChannel channel;
    channel.Take(sample, SoundManager::Silence, 0, true, false, 0);
    ASSERT_TRUE(channel.CreateStream(0));
    std::vector<float> heard = Hear(channel, 3000);
    EXPECT_EQ(heard.back(), 0);

    const struct {
        int32_t volume, pan, master;
        float left, right;
    } cases[] = {{0, 0, 0, 1, 1}, {-2000, 0, 0, 0.1f, 0.1f}, {0, -10000, 0, 1, 0}, {0, 0, -5000, 0.25f, 0.25f}};
    for (const auto& [volume, pan, master, left, right] : cases) {
        channel.SetVolumeAndPan(volume, pan);
        channel.ApplyVolume(master);
        const std::vector<float> next = Hear(channel, 3000);
        // The pieces are joined so that a jump between two calls is found too. Below 0.01 a frame,
        // going from 0 to 1 takes more than 100 frames.
        heard.insert(heard.end(), next.begin(), next.end());
        EXPECT_NEAR(heard.end()[-2], left, 1e-5) << volume << " " << pan << " " << master;
        EXPECT_NEAR(heard.back(), right, 1e-5) << volume << " " << pan << " " << master;
    }
    float largestJump = 0;
    for (size_t i = 2; i < heard.size(); ++i) largestJump = std::max(largestJump, std::fabs(heard[i] - heard[i - 2]));
    EXPECT_LT(largestJump, 0.01f);
}

TEST(SoundDevice, BendsWhatIsTooLoud) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    // The expected values fit a bend that begins at 0.98 and nears 0.995: an excess e becomes
    // 0.015 * e / (e + 0.015), so 1 has e = 0.02 and gives 0.98 + 0.0086. What is not finite
    // becomes 0.
    std::vector<float> samples = {0.5f, -0.98f, 1, -1, 2, 3e38f, infinity, -infinity, std::nanf("")};
    LimitSamples(samples);
    EXPECT_THAT(samples,
                Pointwise(FloatNear(1e-4f), {0.5f, -0.98f, 0.9886f, -0.9886f, 0.9948f, 0.995f, 0.f, 0.f, 0.f}));
}
