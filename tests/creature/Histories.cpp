/*
 * Tests what the world remembers of its creatures: how events are added and announced, what status
 * they give a creature that is away, how a history from elsewhere is joined to the one here, and
 * when photographs are deleted. Histories are kept by moniker and come into being when they are
 * first asked for. The tests build them event by event, mostly without announcing them, and save
 * and load the world where files are concerned.
 */
#include <gmock/gmock.h>

#include "creature/genome/GenomeSlots.h"
#include "creature/histories/CreatureHistories.h"
#include "display/galleries/MadeImages.h"
#include "tests/agents/AgentTest.h"

using testing::ElementsAre;

namespace {

class HistoriesTest : public AgentTest {
  protected:
    // Asking creates a missing history, so tests that count histories must not use this
    // beforehand.
    CreatureHistory& Get(const std::string& moniker) { return histories.GetHistory(moniker); }
    static void Add(CreatureHistory& history, std::initializer_list<int32_t> types) {
        for (const int32_t type : types) history.AddEvent(type, "", "", false);
    }
    static std::vector<int32_t> GetTypes(const CreatureHistory& history) {
        std::vector<int32_t> types;
        for (const LifeEvent& event : history.events) types.push_back(event.type);
        return types;
    }

    // Files go once the world that the backup holds does not need them either.
    void SaveAndLoadTwice() {
        // A failed assertion ends this helper alone; the test that called it goes on.
        for (int time = 0; time < 2; ++time) {
            ASSERT_TRUE(theWorld->Save());
            ASSERT_TRUE(Load()) << loadError;
        }
    }

    // This is bound to the world of the setup. The tests here do not use it again after they have
    // loaded a world.
    CreatureHistories& histories = theWorld->GetHistories();
};

}  // namespace

TEST_F(HistoriesTest, AnnounceEvents) {
    theWorld->worldTick = 77;
    Install(ScriptEvent::LifeEvent, "testnote _p2_ doif _p1_ eq \"fern\" testnote 100 endi");
    // The last argument keeps this event quiet, so the script notes nothing for it. Born comes
    // second and is announced with its index, 1, and the moniker, which gives the notes 1 and 100.
    Get("fern").AddEvent(LifeEvent::Spliced, "a", "b", false);
    Get("fern").AddEvent(LifeEvent::Born, "a", "b");
    // An empty moniker gets neither an event nor an announcement.
    Get("").AddEvent(LifeEvent::Born);
    GetAgentManager().DeliverQueuedBroadcasts();
    Update(agent);
    EXPECT_THAT(TakeNotes(), ElementsAre(1, 100));
    EXPECT_TRUE(Get("").events.empty());

    const LifeEvent& event = Get("fern").events[1];
    EXPECT_EQ(event.worldTick, 77);
    EXPECT_GT(event.realTime, 0);
    // No creature with this moniker lives here, so there is no stage to record.
    EXPECT_EQ(event.lifeStage, -1);
    EXPECT_EQ(event.moniker2, "b");
    EXPECT_TRUE(event.unreported);
}

TEST_F(HistoriesTest, FollowEachOtherByMoniker) {
    EXPECT_EQ(histories.NextMoniker(""), "");
    // They are added in the opposite order to show that the answers come sorted: a, aa, b.
    for (const char* const moniker : {"b", "aa", "a"}) Get(moniker);
    EXPECT_EQ(histories.NextMoniker(""), "a");
    EXPECT_EQ(histories.NextMoniker("a"), "aa");
    EXPECT_EQ(histories.NextMoniker("b"), "");
    // "unknown" would sort behind "b", yet the answer is the first moniker: one that is not found
    // starts again from the beginning.
    EXPECT_EQ(histories.NextMoniker("unknown"), "a");
    EXPECT_EQ(histories.GetAll().size(), 3u);
}

TEST_F(HistoriesTest, TellWhereACreatureIs) {
    EXPECT_EQ(histories.OutOfWorldStatus("nobody"), CreatureHistories::Unknown);
    // Asking for the status must not create a history, as Get would.
    EXPECT_EQ(histories.GetAll().size(), 0u);
    const struct {
        std::vector<int32_t> events;
        CreatureHistories::Status status;
    } cases[] = {
        {{}, CreatureHistories::Unknown},
        {{LifeEvent::Born}, CreatureHistories::Unreferenced},
        {{LifeEvent::Born, LifeEvent::Exported, LifeEvent::Aged}, CreatureHistories::Exported},
        {{LifeEvent::WarpedOut, LifeEvent::Imported}, CreatureHistories::Unreferenced},
        {{LifeEvent::Died, LifeEvent::Exported}, CreatureHistories::DeadAndGone},
    };
    for (const auto& [events, status] : cases) {
        Get("a").events.clear();
        for (const int32_t type : events) Add(Get("a"), {type});
        EXPECT_EQ(histories.OutOfWorldStatus("a"), status) << testing::PrintToString(events);
    }
    Get("a").events.clear();
    agent.GetGenomeSlots().Set(1, "a");
    EXPECT_EQ(histories.OutOfWorldStatus("a"), CreatureHistories::InGeneSlot);
}

TEST_F(HistoriesTest, JoinThatOfACreatureThatComesBack) {
    game.Write("Images/birth.s32");
    Add(Get("a"), {LifeEvent::Born, LifeEvent::Exported});
    Get("a").events[0].photo = "birth";
    // From here the two histories part: both hold Born and Exported, then the traveller gains
    // three events and the one at home gains 100.
    CreatureHistory travelled = Get("a");
    travelled.name = "Fern";
    Add(travelled, {LifeEvent::Imported, LifeEvent::Aged, LifeEvent::WarpedOut});
    Add(Get("a"), {100});
    Get("a").events[2].photo = "photo";
    Get("a").unreported = false;

    CreatureHistory other = travelled;
    other.variant = 3;
    // A history is refused when its variant or its first event differs, even if it is shorter than
    // the one here. A refusal leaves the three events as they were.
    EXPECT_FALSE(histories.AcceptHistory("a", other, false));
    other = travelled;
    other.events[0].worldTick = 5;
    EXPECT_FALSE(histories.AcceptHistory("a", other, true));
    other.events.resize(1);
    EXPECT_FALSE(histories.AcceptHistory("a", other, true));
    EXPECT_EQ(Get("a").events.size(), 3u);

    // With false it only tells whether it would accept, so the name is still empty afterwards.
    EXPECT_TRUE(histories.AcceptHistory("a", travelled, false));
    EXPECT_EQ(Get("a").name, "");
    ASSERT_TRUE(histories.AcceptHistory("a", travelled, true));
    EXPECT_EQ(Get("a").name, "Fern");
    EXPECT_FALSE(Get("a").unreported);
    // The shared beginning is kept once, then come the traveller's new events, then those added
    // here meanwhile. Event 100 moves from index 2 to 5 and takes its photo along.
    EXPECT_THAT(GetTypes(Get("a")), ElementsAre(LifeEvent::Born, LifeEvent::Exported, LifeEvent::Imported,
                                                LifeEvent::Aged, LifeEvent::WarpedOut, 100));
    EXPECT_EQ(Get("a").events[5].photo, "photo");
    SaveAndLoadTwice();
    // The joined history still names this picture, so saving must not delete it.
    EXPECT_TRUE(Exists("Images/birth.s32"));
}

TEST_F(HistoriesTest, TakeThoseOfStrangers) {
    CreatureHistory stranger;
    stranger.moniker = "somebody else";
    stranger.name = "Moss";
    ASSERT_TRUE(histories.AcceptHistory("b", stranger, true));
    EXPECT_EQ(Get("b").name, "Moss");
    // The history is filed under the moniker it was accepted for, not under the one it brought.
    EXPECT_EQ(Get("b").moniker, "b");
    EXPECT_FALSE(histories.AcceptHistory("", stranger, true));
    EXPECT_EQ(Get("").moniker, "");
    // One that lives here is no stranger.
    Add(Get("c"), {LifeEvent::Born});
    EXPECT_FALSE(histories.AcceptHistory("c", stranger, true));
}

TEST_F(HistoriesTest, LeaveWithTheirPhotographs) {
    for (const char* const photo : {"photo", "other"}) game.Write(std::string("Images/") + photo + ".s32");
    game.Write("secret.s32");
    RememberMadeImage("Images/photo.s32");
    Add(Get("a"), {LifeEvent::Photographed, LifeEvent::Photographed});
    Get("a").events[0].photo = "photo";
    // Joined to the folder of images this name would lead to secret.s32 outside it, which must
    // outlive the purge.
    Get("a").events[1].photo = "../secret";
    histories.PurgeHistory("a");
    EXPECT_EQ(histories.FindHistory("a"), nullptr);
    // The purge alone does not settle what becomes of the files, so they are checked after saving
    // and loading.
    SaveAndLoadTwice();
    EXPECT_FALSE(Exists("Images/photo.s32"));
    EXPECT_TRUE(Exists("Images/other.s32"));
    EXPECT_TRUE(Exists("secret.s32"));
}
