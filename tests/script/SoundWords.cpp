#include <SDL3/SDL_init.h>

#include <utility>

#include "common/Dialect.h"
#include "sound/MidiPlayer.h"
#include "sound/music/MusicManager.h"
#include "sound/SoundManager.h"
#include "tests/display/CameraTest.h"
#include "tests/sound/WaveBytes.h"

namespace {

// An agent in view, which is the target, and two sounds of five seconds.
class SoundWords : public CameraTest {
  protected:
    SoundWords() {
        game.Set(MachineConfig(), "Sounds Directory", "Sounds/");
        for (const std::string name : {"bell", "drum"})
            game.Write("Sounds/" + name + ".wav", MakeWave(std::vector<int16_t>(40'000, 100)));
        game.Write("Sounds/jingle.mid", "no music");
        DirectoryManager::ReadFromConfigurationFiles();
        SDL_InitSubSystem(SDL_INIT_AUDIO);
        theSoundManager = std::make_unique<SoundManager>();
        Show(plain, {100, 2100});
        agent.MoveTo({200, 2200});
        AddTestWords();
        event = [this](ZELKMachine& machine) { machine.targ = agent.GetSelfHandle(); };
    }
    ~SoundWords() override {
        Forget();
        theDialect = Dialect::Standard;
        theMusicManager.reset();
        agent.StopControlledSound(false);
        theSoundManager.reset();
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
    static std::string Ask(const std::string& source) { return RunThrough("testevent 0 " + source); }
    static void CheckAll(std::initializer_list<Case> cases) { CheckWith("testevent 0 ", cases); }
    static int32_t CountUsers(const std::string& name) { return theSoundManager->FindOrLoadSample(name)->users; }

    Agent& agent = AddAgent({2, 3, 4});
};

}  // namespace

TEST_F(SoundWords, TestTargetAndFile) {
    const std::string noTarget = Fail(RunError::NoTarget);
    for (const std::string word : {"snde", "sndq", "sndc", "sndl"}) {
        const std::string delay = word == "sndq" ? " 0" : "";
        EXPECT_EQ(RunThrough(word + " \"missing\"" + delay), noTarget);
        for (const std::string name : {"missing", "", "../Sounds/bell"})
            EXPECT_EQ(Ask(word + " \"" + name + "\"" + delay), Fail(RunError::NoSound, name + ".wav"));
    }
    for (const std::string word : {"stpc", "fade", "sndw", "volu 1", "sndr 1.0", "thrt 1", "outv volu", "outv thrt"})
        EXPECT_EQ(RunThrough(word), noTarget) << word;
    EXPECT_EQ(CountUsers("bell"), 0);
}

TEST_F(SoundWords, PlayWhatIsHeardFromThere) {
    EXPECT_EQ(Ask("snde \"bell\" snde \"BELL\" sndq \"drum\" 2"), "");
    EXPECT_EQ(CountUsers("bell") + CountUsers("BELL"), 2);
    EXPECT_EQ(CountUsers("drum"), 0);
    for (int i = 0; i < 3; ++i) theSoundManager->Update();
    EXPECT_EQ(CountUsers("drum"), 1);

    agent.MoveTo({200, 100});
    EXPECT_EQ(Ask("snde \"drum\" sndq \"drum\" 0"), "");
    EXPECT_EQ(CountUsers("drum"), 1);
}

TEST_F(SoundWords, ControlOneSound) {
    const std::string blocks = Fail(RunError::CannotWait);
    EXPECT_EQ(Ask("sndw sndl \"bell\" sndw"), blocks);
    EXPECT_EQ(Ask("sndc \"drum\" sndw"), blocks);
    EXPECT_EQ(CountUsers("drum"), 1);
    for (int i = 0; i < 16; ++i) theSoundManager->Update();
    EXPECT_EQ(CountUsers("bell"), 0) << "it has faded";
    EXPECT_EQ(Ask("stpc sndw"), "");
    EXPECT_EQ(CountUsers("drum"), 0);

    // Out of hearing only a loop is kept for later.
    agent.MoveTo({200, 100});
    EXPECT_EQ(Ask("sndc \"drum\" sndw"), "");
    EXPECT_EQ(Ask("sndl \"drum\" sndc \"bell\" sndw"), blocks);
    EXPECT_EQ(agent.soundName, "drum");
    EXPECT_EQ(Ask("fade sndw"), "");
}

TEST_F(SoundWords, LoopWhatFoundNoRoomOnceThereIsSome) {
    const size_t most = std::exchange(SoundSample::mostMemory, 0);
    EXPECT_EQ(Ask("sndc \"drum\" sndw sndl \"bell\""), "");
    SoundSample::mostMemory = most;
    game.Write("Sounds/damaged.wav", "RIFF");
    EXPECT_EQ(Ask("sndl \"damaged\""), "");
    for (int i = 0; i < 5; ++i) agent.Update();
    EXPECT_EQ(CountUsers("bell"), 1);
}

TEST_F(SoundWords, LeaveNoSoundOfAnAgentThatIsGone) {
    Agent& other = AddAgent({2, 3, 4}, {200, 2200});
    event = [&](ZELKMachine& machine) { machine.targ = other.GetSelfHandle(); };
    EXPECT_EQ(Ask("sndl zelk 1 0 0 0 \"kill targ outs \\\"bell\\\"\" 0 1 va99 outm targ"), "NULL");
    EXPECT_EQ(CountUsers("bell"), 0);
}

TEST_F(SoundWords, SayHowSoundsAreAndHowTheMusicFeels) {
    CheckAll({{"volu -20000 outv volu volu 3 outv volu volu -70 outv volu", "-100000-70"},
              {"sndr -2.0 outv sndr sndr 2.5 outv sndr", "0.0000002.500000"},
              {"thrt 300 outv thrt", "255"}});
    EXPECT_TRUE(GetAgentManager().GetThreatSet().contains(agent.uniqueId));
    EXPECT_EQ(Ask("thrt -1 outv thrt"), "0");
    EXPECT_FALSE(GetAgentManager().GetThreatSet().contains(agent.uniqueId));
}

TEST_F(SoundWords, SetVolumes) {
    Check({{"volm 0 -3000 outv volm 0 volm 0 -20000 outv volm 0 volm 0 5 outv volm 0", "-3000-100000"},
           {"volm 1 -5000 outv volm 1 outv volm 2", "-5000-5000"},
           {"volm 7 -5000 outv volm 7", "0"}});
    EXPECT_EQ(theMidiPlayer.GetVolume(), 25);
    RunThrough("volm 2 -9999");
    EXPECT_EQ(theMidiPlayer.GetVolume(), 1);
    RunThrough("volm 1 -10000");
    EXPECT_EQ(theMidiPlayer.GetVolume(), 0);
    theMusicManager = std::make_unique<MusicManager>();
    EXPECT_EQ(RunThrough("volm 2 -2500 outv volm 2"), "-2500");
    EXPECT_EQ(theMusicManager->GetVolume(), 0.75f);

    theDialect = Dialect::Mossbrook;
    Check({{"volm 20 0 outv volm 0 outv game \"engine_mute\"", "200"},
           {"volm -700 1 outv volm 0 outv volm 1", "20-700"},
           {"volm 0 2 outv volm 0 outv volm 1 outv game \"engine_mute\"", "001"}});
    EXPECT_EQ(theMidiPlayer.GetVolume(), 89);
    RunThrough("volm 50 0");
    EXPECT_EQ(theMidiPlayer.GetVolume(), 100);
}

TEST_F(SoundWords, NeedNoSoundManager) {
    theSoundManager.reset();
    CheckAll({{"snde \"bell\" sndl \"bell\" sndw sndq \"bell\" 1 stpc midi \"missing\" volm 0 -5 outv volm 0", "0"},
              {"snde \"missing\"", Fail(RunError::NoSound, "missing.wav")}});
    EXPECT_EQ(agent.soundName, "");
}

TEST_F(SoundWords, GiveMusicToPlaces) {
    const std::string nowhere = Fail(RunError::NoMetaRoom);
    Check({{"rmsc 2500 2300 \"Day\" outs rmsc 2500 2300 rclr 2500 2300 outs rmsc 2500 2300", "Daynone"},
           {"mmsc 500 2300 \"Night\" outs mmsc 10 2010 outs mmsc 2500 2300 mclr 500 2300 outs mmsc 500 2300",
            "Nightnone"},
           {"rmsc 500 2300 \"Day\" rclr -1 2300 outs rmsc 500 2300", nowhere + nowhere + nowhere},
           {"outv mapw rclr mapw 2300", std::to_string(int(theWorld->GetMap().GetWidth())) + nowhere},
           {"mmsc 1500 2300 \"Day\" mclr 1500 2300 outs mmsc -5 2300", nowhere + nowhere + nowhere}});
}

TEST_F(SoundWords, ChooseMusic) {
    testing::internal::CaptureStderr();
    Check({{"midi \"missing\" midi \"../jingle\"",
            Fail(RunError::NoSound, "missing.mid") + Fail(RunError::NoSound, "../jingle.mid")},
           {"midi \"jingle\" midi \"\" strk 5 \"Day\"", ""}});
    EXPECT_NE(testing::internal::GetCapturedStderr(), "") << "the damaged file has been opened";
    EXPECT_EQ(theWorld->musicHoldTicks, 0);
    theMusicManager = std::make_unique<MusicManager>();
    RunThrough("strk 5 \"\"");
    EXPECT_EQ(theWorld->musicHoldTicks, 0) << "nothing plays already";
    RunThrough("strk 5 \"Day\"");
    EXPECT_EQ(theWorld->musicHoldTicks, 5);

    Check({{"outv mute 0 1 outv game \"engine_mute_options\" outv mute 3 0 outv mute 0 0", "1130"},
           {"_cd_ init _cd_ play 1 2 _cd_ paws 1 _cd_ stop _cd_ ejct _cd_ shut outv _cd_ frql outv _cd_ frqh", "00"}});
}
