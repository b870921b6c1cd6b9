/*
 * Checks the script words that read and change the histories of creatures, which are kept by
 * moniker and outlast the creatures themselves. Some histories here belong to no creature at all:
 * asking the fixture for a moniker is enough to make one. Cases in one list share the world, so
 * later ones build on the events that earlier ones added. The last test follows image files
 * through saving and loading, as they go when no history needs them.
 */
#include <gmock/gmock.h>

#include "creature/language/LinguisticFaculty.h"
#include "display/galleries/MadeImages.h"
#include "tests/creature/CreatureTest.h"

namespace {

class HistoryWords : public CreatureTest {};

}  // namespace

TEST_F(HistoryWords, TellLives) {
    const AgentHandle creature = AddCreature();
    GetHistory("a").warpVeteran = true;
    const std::string noEvent = Fail(RunError::NoLifeEvent);
    // The first line reads as 0, -1, 0, -1, 1. Three events are then added, with the indices 0 to
    // 2, so -1 and 3 are refused. find looks strictly after the given index: -7 finds 1, 1 finds
    // 2, and 2 finds nothing, which is -1. finr looks strictly before it, with -1 meaning from the
    // end: -1 gives 2, 2 gives 1, 0 gives -1.
    Check({
        {"outv hist coun \"a\" outv hist gend \"a\" outv hist gnus \"a\" outv hist vari \"a\" outv hist wvet \"a\"",
         "0-10-11"},
        {"hist evnt \"a\" 100 \"b\" \"c\" hist evnt \"a\" 4 \"\" \"\" hist evnt \"a\" 4 \"\" \"\" outv hist coun \"a\"",
         "3"},
        {"outv hist type \"a\" 0 outs hist mon1 \"a\" 0 outs hist mon2 \"a\" 0 outs hist wnam \"a\" 0 outv hist cage "
         "\"a\" 0 outv hist tage \"a\" 0",
         "100bcMeadow-1-1"},
        {"outv hist type \"a\" -1", noEvent},
        {"outv hist type \"a\" 3", noEvent},
        {"hist utxt \"a\" 3 \"x\"", noEvent},
        {"hist utxt \"a\" 1 \"x\" outs hist utxt \"a\" 1", "x"},
        {"outv hist find \"a\" 4 -7 outv hist find \"a\" 4 1 outv hist find \"a\" 4 2 outv hist find \"a\" 4 "
         "2147483647",
         "12-1-1"},
        {"outv hist finr \"a\" 4 -1 outv hist finr \"a\" 4 2 outv hist finr \"a\" 4 100 outv hist finr \"a\" 4 0",
         "212-1"},
    });
}

TEST_F(HistoryWords, GoThroughAllHistories) {
    // Made in the order b, a, but visited in the order of their monikers.
    for (const char* const moniker : {"b", "a"}) GetHistory(moniker);
    // An empty or unknown moniker starts at the first history, or with prev at the last, and going
    // past the end gives "". Asking about "x" makes no history for it, as next after "b" is still
    // empty.
    Check({
        {"outs hist next \"\" outs hist next \"a\" outs hist next \"b\" outs hist next \"x\"", "aba"},
        {"outs hist prev \"\" outs hist prev \"b\" outs hist prev \"a\" outs hist prev \"x\"", "bab"},
        {"outv hist coun \"x\" outv ooww \"x\" outs hist next \"b\"", "00"},
    });
}

TEST_F(HistoryWords, NameAndForgetCreatures) {
    const AgentHandle creature = AddCreature();
    const std::string moniker = "\"" + GetMoniker(creature) + "\"";
    EXPECT_EQ(RunThrough("hist name " + moniker + " \"Ann\" outs hist name " + moniker + " outv ooww " + moniker),
              "Ann2");
    // It has yet to learn to say it.
    const VocabWord& name = creature.AsCreature().GetLinguisticFaculty().GetWord(LinguisticFaculty::Personal, 0);
    EXPECT_EQ(name.word, "ann");
    EXPECT_LT(name.strength, 1);
    // A history cannot be wiped while its creature lives.
    EXPECT_EQ(RunThrough("hist wipe " + moniker), Fail(RunError::HistoryInUse));
    GetAgentManager().KillAgent(creature);
    // Its genome is known, but nobody has it any more.
    EXPECT_EQ(RunThrough("outv ooww " + moniker + " hist wipe " + moniker + " outv hist coun " + moniker), "70");
}

TEST_F(HistoryWords, ReleasePhotographs) {
    const std::string files[] = {"Images/picture.s32", "Images/picture.s16"};
    for (const std::string& file : files) {
        game.Write(file);
        RememberMadeImage(file);
    }
    for (const char* const moniker : {"a", "b"}) GetHistory(moniker).AddEvent(LifeEvent::Photographed);
    // A picture still in use has to survive both rounds, and a released one has to be gone after
    // them.
    const auto saveTwice = [&] {
        for (int time = 0; time < 2; ++time) {
            ASSERT_TRUE(theWorld->Save());
            ASSERT_TRUE(Load()) << loadError;
        }
    };
    const std::string show = "hist foto \"a\" 0 \"picture\" ";
    // Setting the same picture twice must count once, or the single release below would leave the
    // files behind.
    EXPECT_EQ(RunThrough(show + show + "outs hist foto \"a\" 0"), "picture");
    saveTwice();
    for (const std::string& file : files) EXPECT_TRUE(Exists(file));
    // It stays as long as another creature is on it.
    EXPECT_EQ(RunThrough("hist foto \"b\" 0 \"picture\" hist foto \"a\" 0 \"\" outs hist foto \"a\" 0"), "");
    saveTwice();
    for (const std::string& file : files) EXPECT_TRUE(Exists(file));
    // With this the last history that shows the picture is gone, so both formats of the file are
    // removed.
    EXPECT_EQ(RunThrough("hist wipe \"b\""), "");
    saveTwice();
    for (const std::string& file : files) EXPECT_FALSE(Exists(file));
}
