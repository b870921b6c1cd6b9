/*
 * Checks what the player's view does when the metaroom or the selected creature changes, and what
 * agents are told about it. The world queues its events as broadcasts; TakeEvents delivers them,
 * and small scripts write their parameters into the notes that the tests compare. The new metaroom
 * or creature is noted first, the former one second.
 */
#include <gmock/gmock.h>

#include "agents/ScriptEvents.h"
#include "display/cameras/MainCamera.h"
#include "tests/display/SpriteBytes.h"
#include "tests/world/WorldTest.h"
#include "world/map/Map.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Two metarooms; an agent notes the events about them and about the selected creature.
class View : public WorldTest {
  protected:
    View() {
        for (const std::string name : {"meadow", "pond"})
            game.Write("Backgrounds/" + name + ".blk", MakeBackground(7, std::vector<uint16_t>(7 * 5)));
        theWorld->GetMap().AddMetaRoomBackground(0, "Meadow");
        theWorld->GetMap().SetMetaRoomBackground(0, "Meadow");
        theWorld->GetMap().AddMetaRoom(2000, 0, 800, 600, "pond", pond);
        // One agent notes the first parameter and the other the second, so a change gives two
        // notes, the new id and then the old one.
        InstallScript({2, 1, 1, ScriptEvent::MetaRoomChanged}, "testnote _p1_");
        InstallScript({2, 1, 2, ScriptEvent::MetaRoomChanged}, "testnote _p2_");
        for (const int32_t species : {1, 2}) AddAgent({2, 1, species});
    }
    // Returns only what this delivery noted. Calling it without looking at the result gets rid of
    // events from the preparations.
    std::vector<int32_t> TakeEvents() {
        notes.clear();
        GetAgentManager().DeliverQueuedBroadcasts();
        // Scripts that have started end in the agents' next update.
        GetAgentManager().ForEachAgent([](Agent& agent) { agent.StopAllScripts(); });
        return notes;
    }

    int32_t pond = -1;
    const MainCamera& camera = GetMainCamera();
};

}  // namespace

TEST_F(View, ReturnsToWhereItWasInEachMetaRoom) {
    ASSERT_TRUE(theWorld->SetMetaRoom(0, 0, 100, 50));
    TakeEvents();
    ASSERT_TRUE(theWorld->SetMetaRoom(pond, 0, 2100, 60));
    EXPECT_EQ(theWorld->GetMap().GetCurrentMetaRoomId(), pond);
    EXPECT_EQ(camera.GetPosition(), (Point{2100, 60}));
    EXPECT_THAT(TakeEvents(), ElementsAre(pond, 0));
    // With -1 for both coordinates the camera goes back to where it last was in that metaroom.
    ASSERT_TRUE(theWorld->SetMetaRoom(0, 0, -1, -1));
    EXPECT_EQ(camera.GetPosition(), (Point{100, 50}));
    EXPECT_THAT(TakeEvents(), ElementsAre(0, pond));

    // Moving within the current metaroom shifts the camera but is no change to tell of.
    ASSERT_TRUE(theWorld->SetMetaRoom(0, 0, 110, 50));
    EXPECT_THAT(TakeEvents(), IsEmpty());
    EXPECT_FALSE(theWorld->SetMetaRoom(7, 0, 0, 0));
    EXPECT_EQ(theWorld->GetMap().GetCurrentMetaRoomId(), 0);
    // Without a background there is nothing to show.
    theWorld->GetMap().GetMetaRoom(pond)->background.clear();
    // The call succeeds, yet the camera stays where it was.
    ASSERT_TRUE(theWorld->SetMetaRoom(pond, 0, 2200, 0));
    EXPECT_EQ(camera.GetPosition(), (Point{110, 50}));
}

// Every agent hears of the new one, and of the one before.
TEST_F(View, TellsWhichCreatureIsSelected) {
    // Notes 0 for a missing creature, otherwise its ov01, which is set to 1 and 2 below.
    InstallScript({2, 1, 1, ScriptEvent::SelectedCreatureChanged},
                  "inst doif _p1_ eq null testnote 0 else targ _p1_ testnote ov01 endi "
                  "doif _p2_ eq null testnote 0 else targ _p2_ testnote ov01 endi");
    AgentHandle creatures[2];
    for (const int32_t i : {0, 1}) {
        creatures[i] = AddAgent({4, 1, 1}).GetSelfHandle();
        // AddAgent makes no creature of it, so the flag is set by hand.
        creatures[i].AsAgent().kindFlags |= CreatureKind;
        creatures[i].AsAgent().variables[1] = ZELKVar(i + 1);
    }
    theWorld->SetSelectedCreature(creatures[0]);
    EXPECT_THAT(TakeEvents(), ElementsAre(1, 0));
    theWorld->SetSelectedCreature(creatures[1]);
    EXPECT_THAT(TakeEvents(), ElementsAre(2, 1));
    GetAgentManager().KillAgent(creatures[0]);
    EXPECT_THAT(TakeEvents(), IsEmpty());
    GetAgentManager().KillAgent(creatures[1]);
    EXPECT_FALSE(theWorld->GetSelectedCreature().IsValid());
    // The selection is empty now, and the former creature no longer exists when the event arrives,
    // so both count as null.
    EXPECT_THAT(TakeEvents(), ElementsAre(0, 0));
}
