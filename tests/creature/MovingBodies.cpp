/*
 * Moves skeletal creatures by vehicle, speed, sudden jumps and the hand, and checks where their
 * feet, parts and sprites end up. The fixture hands each test one creature that already rests in a
 * room. Time passes through Tick, which updates that one creature; tests that need the world's
 * clock or a second creature advance those themselves.
 */
#include <algorithm>
#include <cstdlib>
#include <limits>

#include "agents/kinds/PointerAgent.h"
#include "agents/kinds/Vehicle.h"
#include "common/FlightRecorder.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/engine/Lines.h"
#include "display/scene/DrawIndex.h"
#include "display/scene/Sprite.h"
#include "platform/Files.h"
#include "tests/creature/SkeletonTest.h"

// Skeletal creatures that others move, or that move fast.
namespace {

class MovingBodies : public SkeletonTest {
  protected:
    // Only what is in view gets a line.
    class SizedEngine : public DisplayEngine {
      public:
        SizedEngine() { layout.Fit({.size = {400, 300}, .pixels = {400, 300}, .fixedSize = {}}); }
    };

    // Member initialisers run before this body, so the creature already exists when the engine is
    // set.
    MovingBodies() { SetDisplayEngine(std::make_unique<SizedEngine>()); }
    ~MovingBodies() override { SetDisplayEngine(nullptr); }
    void Tick(int count) {
        for (; count > 0; --count) Update(creature);
    }

    SkeletalCreature& creature = MakeSkeleton();
    const AgentHandle held = creature.GetSelfHandle();
};

}  // namespace

TEST_F(MovingBodies, RestInAMovingVehicle) {
    const AgentHandle made = GetAgentManager().CreateVehicle({4, 1, 1}, look);
    Vehicle& lift = made.AsVehicle();
    lift.cabin = {0, 0, 200, 100};
    lift.MoveTo({400, 250});
    lift.PickUp(held);
    Tick(50);
    ASSERT_TRUE(creature.IsResting());
    // Installed after the creature has come to rest, so that its landing in the cabin cannot leave
    // a note. A note found at the end would come from the ride.
    Install(ScriptEvent::Collision, "testnote 6", creature.GetClassifier());
    const Vector2 foot = creature.GetDownFoot();
    for (int tick = 0; tick < 5; ++tick) {
        lift.MoveTo(lift.GetPosition() - Vector2{0, 2});
        EXPECT_TRUE(creature.IsResting());
        Tick(1);
    }
    // Five moves of 2 upwards carry the foot up by exactly 10.
    EXPECT_EQ(creature.GetDownFoot(), foot - (Vector2{0, 10}));
    EXPECT_EQ(TakeNotes(), std::vector<int32_t>());
}

TEST_F(MovingBodies, ComeBackFromBeyondTheSeam) {
    ASSERT_TRUE(theWorld->GetMap().SetMetaRoomWrap(0, true));
    // By so much that nothing of it is left on this side.
    creature.attributes = 0;
    // The meta room is 1000 wide, so 930 + 150 = 1080 lies beyond the seam and comes back as 80.
    // MoveToSafePlace folds its target in the same way: 1300 becomes 300.
    creature.MoveDownFoot({930, 300});
    creature.velocity = {150, 0};
    Tick(1);
    EXPECT_EQ(creature.GetMetaRoom(), 0);
    EXPECT_FLOAT_EQ(creature.GetDownFoot().x, 80);
    EXPECT_TRUE(creature.MoveToSafePlace({1300, 390}));
    EXPECT_NEAR(creature.GetDownFoot().x, 300, 5);
}

// In step, with one foot right above the other.
TEST_F(MovingBodies, StandOnTheirLowerFoot) {
    std::string points;
    // Both hips lie at x = 5, one at y = 9 and the other at y = 6. Poses 1, 5, 9 and 13 have the
    // first hip lower, the others the second, which puts the feet 3 apart.
    for (int pose = 0; pose < 16; ++pose)
        points += pose % 4 == 1 ? "5 0 5 9 5 6 2 2 8 2 0 8 " : "5 0 5 6 5 9 2 2 8 2 0 8 ";
    game.Write("Body Data/b00a.att", points);
    // The fixture's creature was built from the earlier torso file, so cached points have to go
    // before the walker is made.
    ClearBodyPartFileCaches();
    SkeletalCreature& walker = MakeSkeleton(
        {{CreatureGene, PoseGene, 0, "\1XX0XXXXXXXXXXXX"}, {CreatureGene, PoseGene, 0, "\2XX1XXXXXXXXXXXX"}});
    const Vector2 foot = walker.GetDownFoot();
    for (const std::string pose : {"1", "2", "1"}) {
        EXPECT_EQ(Ask(walker, "pose " + pose), "");
        for (int tick = 0; tick < 20; ++tick) {
            Update(walker);
            EXPECT_EQ(walker.GetDownFoot(), foot) << pose;
        }
        EXPECT_EQ(walker.GetUpFoot(), foot - (Vector2{0, 3})) << pose;
    }
}

// They try again for years.
TEST_F(MovingBodies, SayOnceThatNoPlaceFits) {
    const int32_t mask = FlightRecorder::GetMask();
    // The mask is put back before the assertions, because a failing ASSERT_NE leaves the test at
    // once and would keep the changed mask for later tests.
    FlightRecorder::Close();
    FlightRecorder::SetMask(FlightRecorder::Error);
    creature.attributes = 0;
    creature.MoveDownFoot({-3000, -3000});
    for (int tick = 0; tick < 300; ++tick) {
        // Tick does not advance the world's clock itself, so it is moved on here along with the
        // creature.
        ++theWorld->worldTick;
        Tick(1);
    }
    FlightRecorder::Close();
    FlightRecorder::SetMask(mask);
    const std::string log = platform::ReadWholeFile("quillarks_engine_logfile.txt").value_or("");
    const size_t first = log.find("Emergency escape");
    ASSERT_NE(first, std::string::npos);
    EXPECT_EQ(log.find("Emergency escape", first + 1), std::string::npos);
}

// Scripts may put them anywhere.
TEST_F(MovingBodies, HoldTogetherFarAway) {
    creature.attributes = 0;
    // A reference, so that it shows the torso's new place after each jump.
    const Point& torso = creature.GetBodyPart(BodyPart::TorsoPart)->position;
    // 3e9 is more than an int32_t holds (2147483647), and infinity has no integer value at all.
    for (const float far : {3e9f, -3e9f, std::numeric_limits<float>::infinity()}) {
        creature.MoveDownFoot({far, far});
        for (int32_t part = 0; part < BodyPart::PartCount; ++part) {
            const Point& place = creature.GetBodyPart(part)->position;
            // Widened to 64 bits before subtracting, since two far-off int32_t values could
            // overflow.
            EXPECT_LT(std::abs(int64_t(place.x) - torso.x) + std::abs(int64_t(place.y) - torso.y), 100) << part;
        }
    }
}

TEST_F(MovingBodies, FollowTheHandThatTheyHold) {
    const AgentHandle pointer = MakePointer();
    Message message;
    message.from = ZELKVar(pointer);
    creature.HandleHoldHands(message);
    const Vector2 foot = creature.GetDownFoot();
    pointer.AsAgent().Displace({-100, 0});
    EXPECT_EQ(creature.GetDownFoot(), foot - (Vector2{100, 0}));
    // Once control stops, the second displacement of the pointer must leave the foot where the
    // first one took it.
    creature.StopDirectControl(pointer, ZELKVar(), ZELKVar());
    pointer.AsAgent().Displace({-100, 0});
    EXPECT_EQ(creature.GetDownFoot(), foot - (Vector2{100, 0}));
}

TEST_F(MovingBodies, ShowLinesBeforeTheirBody) {
    const Vector2 foot = creature.GetDownFoot();
    const Point from = {int32_t(foot.x), int32_t(foot.y)};
    GetMainCamera().MoveTo({from.x - 10, from.y - 10});
    creature.DrawLine(from, {from.x + 5, from.y + 5}, {});
    // The plane changes after the line was added, so the line has to keep its place in front of
    // the body through the change.
    creature.SetPlane(500, 0);
    std::vector<DrawIndex::Entry> drawn;
    DrawIndex::Get().Update();
    DrawIndex::Get().Find({0, 0, 4000, 2000}, drawn);
    std::sort(drawn.begin(), drawn.end());
    const auto body = std::ranges::find(drawn, creature.GetBodyPart(BodyPart::TorsoPart)->sprite.get(),
                                        [](const auto& entry) { return entry.object; });
    const auto line = std::ranges::find_if(drawn, [](const auto& entry) { return entry.object->IsLine(); });
    ASSERT_TRUE(body != drawn.end() && line != drawn.end());
    EXPECT_LT(body - drawn.begin(), line - drawn.begin());
}

// From a stranger.
TEST_F(MovingBodies, MayCarryOneAnother) {
    SkeletalCreature& other = MakeSkeleton();
    creature.carried = other.GetSelfHandle();
    other.carried = held;
    // The two carry each other, so a plane handed on from carrier to carried would go round for
    // ever unless the walk stops. It still has to reach the other creature once.
    creature.SetPlane(1500, 0);
    EXPECT_EQ(other.GetMainImage()->GetPlane(), 1500);
    creature.carried.Clear();
    other.carried.Clear();
}
