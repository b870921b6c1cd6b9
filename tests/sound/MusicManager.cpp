/*
 * Plays whole scenes against the music manager with a clock that the tests move by hand. Begin
 * puts a new sound manager and then a new music manager in place, Request asks for a track, and
 * Update advances both managers in steps of 50 ms. A test then compares the current track's name
 * with the number of sounds heard, since the two change at different moments. The last test
 * listens to real output through SDL's disk driver.
 */
#include "sound/music/MusicManager.h"

#include <SDL3/SDL_hints.h>

#include <chrono>
#include <cmath>
#include <cstring>
#include <sstream>
#include <thread>

#include "persistence/QuillarksArchive.h"
#include "platform/Files.h"
#include "tests/sound/MusicTest.h"

namespace {

class MusicManagerTest : public MusicTest {
  protected:
    MusicManagerTest() {
        WriteMusic("music.mng",
                   "Variable(Shared,1)"
                   "Track(Day) { FadeIn(1) FadeOut(1) LoopLayer(L) { Wave(a) } }"
                   "Track(Night) { FadeIn(1) FadeOut(1) LoopLayer(L) { Wave(b) } }"
                   "Track(Shed) { FadeIn(1) FadeOut(1) }");
        WriteMusic("other.mng", "Variable(Shared,2) Track(Far) { FadeIn(1) LoopLayer(L) { Wave(a) } }");
    }

    void Update(double seconds) {
        // Repeated subtraction of 0.05 leaves a tiny rest, so the loop ends below 0.01 and not at
        // 0: 0.1 gives two steps, 0.9 gives eighteen.
        for (; seconds > 0.01; seconds -= 0.05) {
            time += 50;
            music->Update(time);
            theMusicSoundManager->Update();
        }
    }
    // Requests the track, and gives what plays after the time.
    std::string Request(const std::string& track, double seconds) {
        music->RequestTrack(track);
        Update(seconds);
        return music->GetCurrentTrackName();
    }
    // As the program does it at start.
    void Begin() {
        // The sound manager is replaced first, so a music manager left from an earlier Begin is
        // destroyed when the new sound manager is already in place.
        theMusicSoundManager = std::make_unique<SoundManager>();
        music = std::make_unique<MusicManager>();
        EXPECT_TRUE(music->LoadScrambled());
        music->Start();
    }

    std::unique_ptr<MusicManager> music;
    uint64_t time = 1000;
};

}  // namespace

TEST_F(MusicManagerTest, ChangesTracksOneAfterTheOther) {
    Begin();
    EXPECT_EQ(Request("day", 0.1), "Day");
    EXPECT_EQ(CountSounds(), 1);
    Update(2);
    // The name changes at once, the sound only when Day's FadeOut of 1 s is over: after 0.9 s
    // Night is current, yet one sound is counted and not two.
    EXPECT_EQ(Request("Night", 0.9), "Night");
    EXPECT_EQ(CountSounds(), 1) << "the old track is still fading";
    EXPECT_EQ(Request("missing", 0.05), "Night");
    Update(2);
    EXPECT_EQ(CountSounds(), 1);

    // Back before it is gone.
    EXPECT_EQ(Request("Day", 0.5), "Day");
    EXPECT_EQ(Request("Night", 0.1), "Night");
    Update(2);
    EXPECT_EQ(CountSounds(), 1);
    EXPECT_EQ(Request("Shed", 0.1), "Shed");
    EXPECT_EQ(Request("Silence", 3), "");
    EXPECT_EQ(CountSounds(), 0) << "the track that waited is not heard";

    Request("Day", 1);
    music->Stop();
    Update(1);
    EXPECT_EQ(CountSounds(), 0);
    music->Start();
    Update(0.1);
    EXPECT_EQ(CountSounds(), 1);
    music->Reset();
    EXPECT_EQ(music->GetCurrentTrackName(), "");
    EXPECT_EQ(Request("Day", 0.1), "Day") << "another world does not turn it off";
}

TEST_F(MusicManagerTest, ChangesFiles) {
    Begin();
    EXPECT_EQ(Request("Other.MNG\\Far", 0.1), "Far") << "at once, since nothing plays";
    Update(2);
    // Far gives no FadeOut of its own and is not gone after 1 s, so no track is current; Day
    // follows within the next 2 s. A request without a file name means music.mng.
    EXPECT_EQ(Request("Day", 1), "") << "its file is not open before the other track has faded out";
    Update(2);
    EXPECT_EQ(music->GetCurrentTrackName(), "Day");
    // The last request counts, also when the one before it was for another file.
    Request("other.mng\\Far", 0.1);
    EXPECT_EQ(Request("Night", 5), "Night");
    Request("other.mng\\Far", 0.1);
    EXPECT_EQ(Request("Silence", 5), "");
    EXPECT_EQ(CountSounds(), 0);
}

TEST_F(MusicManagerTest, IsSilentWithoutASoundFile) {
    game.Write("Sounds/damaged.mng", "This has never been a music file.");
    WriteMusic("wrong.mng", "Track(Early) { } Track(Late) { Nonsense }");
    Begin();
    testing::internal::CaptureStderr();
    EXPECT_EQ(Request("missing.mng\\Far", 1), "");
    EXPECT_EQ(Request("missing.mng\\Far", 1), "");
    EXPECT_EQ(Request("damaged.mng\\Far", 1), "");
    EXPECT_EQ(Request("wrong.mng\\Early", 1), "Early") << "what had been read is there";
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "SoundManager::SetMNGFile() failed: missing.mng\n"
              "Damaged music file damaged.mng: the script lies outside the file\n"
              "Damaged music file wrong.mng: line 1: \"Nonsense\" does not belong here\n");
    EXPECT_EQ(Request("Day", 5), "Day");
    testing::internal::CaptureStderr();
    // Dya comes back after other requests and is still reported once, while Silence and none are
    // accepted without a message.
    for (const char* const track : {"Dya", "Silence", "none", "Dya", "Night"}) Request(track, 0.1);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "There is no music track \"Dya\" in music.mng\n");
}

TEST_F(MusicManagerTest, GlidesToMoodAndThreat) {
    WriteMusic("music.mng",
               "Track(Day) { AleotoricLayer(Sad) { Interval(99) Voice { Wave(a) Condition(Mood,0,0.01) } }"
               "AleotoricLayer(Happy) { Interval(99) Voice { Wave(a) Condition(Mood,1,1) } }"
               "AleotoricLayer(Afraid) { Interval(99) Voice { Wave(b) Condition(Threat,1,1) } } }");
    Begin();
    Request("Day", 0.05);
    music->SetMood(1);
    music->SetThreat(1);
    // Sad sounds from the start and plays on. Happy and Afraid need exactly 1, so a glide must end
    // on 1 and not just near it. Counted 0.45, 0.95 and 1.45 s after the change, the two arrive
    // one after the other.
    const int sounds[] = {1, 2, 3};
    for (const int expected : sounds) {
        Update(0.45);
        EXPECT_EQ(CountSounds(), expected);
        Update(0.05);
    }
}

TEST_F(MusicManagerTest, IsStoredByWhatPlays) {
    Begin();
    Request("Night", 0.1);
    music->SetVolume(0.5f);
    std::stringstream stored;
    QuillarksArchive writer(stored, QuillarksArchive::CompatibleVersion);
    EXPECT_TRUE(music->Write(writer));
    // This lone 2 stands where a second record would begin; the second Read must refuse it and
    // leave what the first one restored.
    writer.Write(int32_t(2));
    writer.Close();
    Begin();
    QuillarksArchive reader(stored);
    EXPECT_TRUE(music->Read(reader));
    EXPECT_FALSE(music->Read(reader)) << "another version";
    Update(0.1);
    EXPECT_EQ(music->GetCurrentTrackName(), "Night");
    EXPECT_EQ(music->GetVolume(), 0.5f);
}

// What a device would be given: the waves are one steady level, so that every jump of it is a click.
TEST_F(MusicManagerTest, HasNeitherClicksNorGaps) {
    const std::string wave = MakeWave(std::vector<int16_t>(100, 16384));
    // The updates flip even between 1 and 0, so Volume jumps between 1.3 and 0.3. The wave's level
    // is 16384 / 32768 = 0.5; a highest sample of 0.5 shows that 1.3 counts as full volume, or it
    // would reach 0.65.
    game.Write("Sounds/music.mng",
               MusicFile::Make("Track(Day) { FadeIn(0.2) LoopLayer(L) { Rate(0) Wave(a) Variable(even,0)"
                               "Update { even=Subtract(1,even) Volume=Add(0.3,even) } } }",
                               {wave}));
    theMusicSoundManager.reset();
    // SDL picks its audio driver when the subsystem starts, so it is shut down once the sound
    // manager is gone and started again after the hints are set.
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "disk", SDL_HINT_OVERRIDE);
    SDL_SetHintWithPriority(SDL_HINT_AUDIO_DISK_OUTPUT_FILE, "heard", SDL_HINT_OVERRIDE);
    ASSERT_TRUE(SDL_InitSubSystem(SDL_INIT_AUDIO));
    Begin();
    music->RequestTrack("Day");
    for (int i = 0; i < 30; ++i) {
        Update(0.05);
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
    }
    theMusicSoundManager.reset();
    SDL_ResetHint(SDL_HINT_AUDIO_DRIVER);
    SDL_ResetHint(SDL_HINT_AUDIO_DISK_OUTPUT_FILE);

    const std::string bytes = platform::ReadWholeFile("heard").value();
    std::vector<float> heard(bytes.size() / sizeof(float));
    std::memcpy(heard.data(), bytes.data(), heard.size() * sizeof(float));
    while (!heard.empty() && heard.back() == 0) heard.pop_back();  // the end of the sound manager
    float highest = 0, largestJump = 0;
    bool hasGap = false;
    for (size_t i = 2; i < heard.size(); ++i) {
        highest = std::max(highest, heard[i]);
        largestJump = std::max(largestJump, std::fabs(heard[i] - heard[i - 2]));
        // Silence counts as a gap only after the level has once passed 0.1, which leaves out the
        // time before the fade-in.
        hasGap |= highest > 0.1f && heard[i] < 0.01f;
    }
    EXPECT_NEAR(highest, 0.5, 0.01);
    // At less than 0.004 a frame, a swing of 0.5 has to be spread over more than 125 frames.
    EXPECT_LT(largestJump, 0.004f);
    EXPECT_FALSE(hasGap);
}
