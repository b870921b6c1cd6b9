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
        InstallScript({2, 1, 1, ScriptEvent::MetaRoomChanged}, "testnote _p1_");
        InstallScript({2, 1, 2, ScriptEvent::MetaRoomChanged}, "testnote _p2_");
        InstallScript({2, 1, 1, ScriptEvent::SelectedCreatureChanged}, "testnote 120");
        for (const int32_t species : {1, 2}) AddAgent({2, 1, species});
    }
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
    ASSERT_TRUE(theWorld->SetMetaRoom(0, 0, -1, -1));
    EXPECT_EQ(camera.GetPosition(), (Point{100, 50}));
    EXPECT_THAT(TakeEvents(), ElementsAre(0, pond));

    ASSERT_TRUE(theWorld->SetMetaRoom(0, 0, 110, 50));
    EXPECT_THAT(TakeEvents(), IsEmpty());
    EXPECT_FALSE(theWorld->SetMetaRoom(7, 0, 0, 0));
    EXPECT_EQ(theWorld->GetMap().GetCurrentMetaRoomId(), 0);
    // Without a background there is nothing to show.
    theWorld->GetMap().GetMetaRoom(pond)->background.clear();
    ASSERT_TRUE(theWorld->SetMetaRoom(pond, 0, 2200, 0));
    EXPECT_EQ(camera.GetPosition(), (Point{110, 50}));
}

TEST_F(View, ForgetsASelectedCreatureThatDies) {
    const AgentHandle creature = AddAgent({4, 1, 1}).GetSelfHandle();
    creature.AsAgent().kindFlags |= CreatureKind;
    theWorld->SetSelectedCreature(creature);
    EXPECT_THAT(TakeEvents(), ElementsAre(120));
    GetAgentManager().KillAgent(AddAgent({4, 1, 1}).GetSelfHandle());
    EXPECT_THAT(TakeEvents(), IsEmpty());
    GetAgentManager().KillAgent(creature);
    EXPECT_FALSE(theWorld->GetSelectedCreature().IsValid());
    EXPECT_THAT(TakeEvents(), ElementsAre(120));
}
