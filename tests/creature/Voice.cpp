/*
 * Feeds a made-up catalogue of three voices to Voice and checks which sounds a text becomes, when
 * they start, which voice is chosen and what survives storage. Speak turns a text into pairs of
 * sound number and start time, which the tests compare.
 */
#include "creature/language/Voice.h"

#include <gmock/gmock.h>

#include <sstream>

#include "common/Catalogue.h"
#include "persistence/QuillarksArchive.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Sound k is called "k" and a letter, and lasts k + 1; sounds 0 and 20 are silent.
class VoiceTest : public testing::Test {
  protected:
    VoiceTest() {
        std::string texts;
        for (const char* tag : {"DefaultVoice", "Marrok Male Child", "Tovi 3 Female Baby"}) {
            // 65 entries: the name of the letter table, then a name and a length for each of 32
            // sounds.
            texts += "ARRAY \"" + std::string(tag) + "\" 65\n\"Letters\"\n";
            for (int sound = 0; sound < 32; ++sound)
                texts += (sound % 20 == 0 ? "\"\"" : "\"k" + std::string(1, char('0' + sound)) + "\"") + "\n\"" +
                         std::to_string(sound + 1) + "\"\n";
        }
        texts += "ARRAY \"Letters\" 81\n";
        // Three runs of 27 entries, with one mask for each run.
        for (int entry = 0; entry < 81; ++entry) texts += "\"" + masks[entry / 27] + "\"\n";
        theCatalogue.Clear();
        theCatalogue.ReadText(texts, "voices");
    }
    ~VoiceTest() override { theCatalogue.Clear(); }

    // The numbers of the sounds and when they start.
    static std::vector<std::pair<int, int>> Speak(Voice& voice, const std::string& text) {
        std::vector<std::pair<int, int>> sounds;
        if (!voice.BeginSpeech(text)) return sounds;
        uint32_t token;
        int32_t start;
        while (voice.NextSound(token, start)) sounds.emplace_back(int(token >> 8) - '0', start);
        return sounds;
    }

    static inline const std::string masks[3] = {"0", "0", "0"};
    Voice voice;
};

TEST_F(VoiceTest, SaysNothingBeforeItIsChosen) {
    EXPECT_THAT(Speak(voice, "hello"), IsEmpty());
    EXPECT_FALSE(voice.Load("Nobody"));
    EXPECT_FALSE(voice.IsLoaded());
    EXPECT_TRUE(voice.Load("DefaultVoice"));
    EXPECT_THAT(Speak(voice, "12, 3!"), IsEmpty());
}

TEST_F(VoiceTest, SoundsEveryOtherLetterInsideAWord) {
    voice.Load("DefaultVoice");
    // .hello.: h stands at the start of a word, l inside, o at its end.
    const int h = (26 + 7 + 4) % 7 + 4, l = (4 + 11 + 11) % 14 + 18, o = (11 + 14 + 26) % 7 + 11;
    EXPECT_THAT(Speak(voice, "Hel-lo"), ElementsAre(std::pair(h, 0), std::pair(l, h + 1), std::pair(o, h + l + 2)));
    // With an edge on both sides: (26 + 0 + 26) % 7 + 4 = 7.
    EXPECT_THAT(Speak(voice, "a"), ElementsAre(std::pair(7, 0)));
}

TEST_F(VoiceTest, ComesToAnEnd) {
    voice.Load("DefaultVoice");
    EXPECT_LT(Speak(voice, std::string(1'000'000, 'a')).size(), 10'000u);
}

TEST_F(VoiceTest, FallsBackToLikeCreatures) {
    // The catalogue holds no more than the three voices above, so these requests have to settle
    // for one of them.
    EXPECT_TRUE(voice.FindCreatureVoice(1, 3, 2, 5));
    EXPECT_EQ(voice.GetName(), "Tovi 3 Female Baby");
    EXPECT_TRUE(voice.SetCreatureVoice(3, 2, 7));
    EXPECT_EQ(voice.GetName(), "Marrok Male Child");
    EXPECT_TRUE(voice.SetCreatureVoice(1, 1, 1));
    EXPECT_EQ(voice.GetName(), "DefaultVoice");
    EXPECT_FALSE(voice.FindCreatureVoice(255, 0, 1, 255));
}

TEST_F(VoiceTest, IsStoredWithoutItsName) {
    voice.Load("DefaultVoice");
    std::stringstream stream;
    {
        QuillarksArchive archive(stream, QuillarksArchive::CurrentVersion);
        archive.Write(voice);
        // A voice that was not loaded is stored too, and has to come back as not loaded without
        // disturbing its neighbour.
        archive.Write(Voice());
        archive.Close();
    }
    QuillarksArchive archive(stream);
    Voice spoken, silent;
    // && reads from left to right, which matches the order in which the voices were written.
    EXPECT_TRUE(spoken.Read(archive) && silent.Read(archive));
    EXPECT_EQ(spoken.GetName(), "Lozenged");
    EXPECT_EQ(Speak(spoken, "hello"), Speak(voice, "hello"));
    EXPECT_FALSE(silent.IsLoaded());
}

}  // namespace
