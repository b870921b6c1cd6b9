/*
 * Tests agents made of several parts, and vehicles that carry other agents. The first half adds
 * parts to a compound agent and checks that position, plane, mirroring and visibility reach them
 * from the agent, and that archives bring them back. The second half puts passengers into a lift
 * and follows what is handed on to them: place, plane, speed and, once they are dropped or the
 * lift is gone, their freedom. Both fixtures create their agent in a member initializer, so it
 * exists when the constructor's body moves it.
 */
#include "agents/kinds/CompoundAgent.h"

#include "agents/kinds/Vehicle.h"
#include "agents/parts/CompoundPart.h"
#include "common/Dialect.h"
#include "display/entity/EntityImage.h"
#include "display/images/TintManager.h"
#include "display/scene/Sprite.h"
#include "tests/agents/KindTest.h"

namespace {

class CompoundAgents : public KindTest {
  protected:
    CompoundAgents() { house.MoveTo({100, 100}); }
    // The flags are set before the part is handed over, so that the agent takes it in with them.
    // The answer is false if the agent refuses the number.
    static bool AddPart(CompoundAgent& agent, int32_t number, Vector2 offset, int32_t plane, int32_t flags = 1) {
        auto part = std::make_unique<CompoundPart>(GalleryFilePath("door"), 0, offset, plane, 2);
        part->flags = flags;
        return agent.AddPart(number, std::move(part));
    }

    // Must stay ahead of the reference below, which is bound to the agent behind this handle.
    const AgentHandle made = GetAgentManager().CreateCompoundAgent({2, 3, 5}, look);
    CompoundAgent& house = made.AsCompoundAgent<CompoundAgent>();
};

class Vehicles : public KindTest {
  protected:
    Vehicles() {
        lift.MoveTo({100, 100});
        lift.cabin = {0, 0, 60, 50};
        agent.SetWidth(20);
        agent.SetHeight(10);
    }
    AgentHandle AddPassenger() {
        const AgentHandle added = GetAgentManager().CreateSimpleAgent({2, 3, 7}, look);
        lift.PickUp(added);
        return added;
    }

    const AgentHandle made = GetAgentManager().CreateVehicle({2, 3, 6}, look);
    Vehicle& lift = made.AsVehicle<Vehicle>();
};

}  // namespace

TEST_F(CompoundAgents, PlaceTheirParts) {
    EXPECT_TRUE(AddPart(house, 3, {5, 6}, 10));
    // A number that is taken is refused, and so is one as high as 10001.
    EXPECT_FALSE(AddPart(house, 3, {}, 0));
    EXPECT_FALSE(AddPart(house, 10001, {}, 0));
    // The count is the highest number plus one, gaps included: parts 0 and 3 make 4, although 1
    // and 2 do not exist.
    EXPECT_EQ(house.GetPartCount(), 4);
    EXPECT_FALSE(house.IsPartValid(2));
    house.MoveTo({200, 100});
    EXPECT_EQ(house.GetPart(3)->image->position, (Point{205, 106}));
    house.SetPlane(500, 0);
    EXPECT_EQ(house.GetPart(3)->image->GetPlane(), 510);
    // GetPlane gives the part's plane relative to the agent, so 10, where its image stands at 500
    // + 10.
    EXPECT_EQ(house.GetPlane(3), 10);
    // ApplyPlane leaves the stored plane alone, unlike SetPlane.
    house.ApplyPlane(700);
    EXPECT_EQ(house.GetStoredPlane(), 500);
    // Part 3 begins at (205, 106) and lies over the body, so it is found first. Where there is no
    // part the answer is -1.
    EXPECT_EQ(house.GetPartAt(Vector2{207, 107}), 3);
    EXPECT_EQ(house.GetPartAt(Vector2{201, 101}), 0);
    EXPECT_EQ(house.GetPartAt(Vector2{300, 101}), -1);
}

TEST_F(CompoundAgents, LeaveClicksToTheirButtons) {
    AddPart(house, 1, {50, 0}, 1, CompoundPart::AnyPart | CompoundPart::Button);
    house.clickIndex = 0;
    house.clickMessages = {0, 1, 2};
    // The click on the button answers -1 but still uses up its turn, so message 1 is passed over
    // and the next click on the body gives 2.
    EXPECT_EQ(house.GetClickMessage({101, 101}), 0);
    EXPECT_EQ(house.GetClickMessage({151, 101}), -1);
    EXPECT_EQ(house.GetClickMessage({101, 101}), 2);
}

TEST_F(CompoundAgents, CombineMirrorsAndEffects) {
    AddPart(house, 2, {}, 1);
    house.GetPart(2)->mirroredInAgent = true;
    house.SetMirrored(true);
    EXPECT_TRUE(house.GetPart(0)->image->sprite->look.mirror);
    // Mirrored in the agent and again with the agent, the part is back as it was.
    EXPECT_FALSE(house.GetPart(2)->image->sprite->look.mirror);
    // Part -1 stands for all parts when setting, and 370 degrees come back as 10.
    EXPECT_EQ(Ask(made, "part -1 rota 370 part 2 outv rota"), "10");
    // The output is two numbers without a gap: 2.000000 for part -1, which reads the scale just
    // given to part 0, and 1.000000 for part -2.
    EXPECT_EQ(Ask(made, "part 0 scle 2 1 part -1 outv scle part -2 outv scle"), "2.0000001.000000");
    // A part that does not exist counts as finished, so nobody waits for it.
    EXPECT_TRUE(house.IsAnimationOver(77));
    // The failed change of gallery must leave the agent shown.
    EXPECT_THROW(house.SetGallery(GalleryFilePath("gate"), 0, 0), BasicException);
    EXPECT_TRUE(house.IsShown());
}

TEST_F(CompoundAgents, GiveNewPartsTheirLooks) {
    house.SetMirrored(true);
    house.SetFlipped(true);
    AddPart(house, 1, {}, 1);
    EXPECT_TRUE(house.GetPart(1)->image->linked);
    EXPECT_TRUE(house.GetPart(1)->image->sprite->look.mirror);
    EXPECT_TRUE(house.GetPart(1)->image->sprite->look.flip);
    house.Hide();
    // Added to a hidden agent, the part stays out of the scene until the agent is shown.
    AddPart(house, 2, {}, 1);
    EXPECT_FALSE(house.GetPart(2)->image->linked);
    house.Show();
    EXPECT_TRUE(house.GetPart(2)->image->linked);
}

TEST_F(CompoundAgents, ComeBackFromAnArchive) {
    AddPart(house, 1, {1, 2}, 3);
    AddPart(house, 3, {4, 5}, 6);
    // Just the flag is set, so the copy's look must have been worked out from it.
    house.GetPart(3)->flippedInAgent = true;
    const AgentHandle copy = Copy(house);
    ASSERT_TRUE(copy.IsCompoundAgent());
    const auto& read = copy.AsCompoundAgent<CompoundAgent>();
    ASSERT_EQ(read.GetPartCount(), 4);
    // The gap at 2 survives, so the later parts keep their numbers.
    EXPECT_FALSE(read.GetPart(2));
    EXPECT_EQ(read.GetPart(3)->offset, (Vector2{4, 5}));
    EXPECT_EQ(read.GetPart(3)->agent, &read);
    EXPECT_TRUE(read.GetPart(3)->image->sprite->look.flip);
    GetAgentManager().KillAgent(made);
    EXPECT_FALSE(made.IsValid());
}

// There the agents store them, and not the images.
TEST_F(CompoundAgents, KeepTheirTintsInBrinelings) {
    EXPECT_TRUE(AddPart(house, 1, {}, 1));
    const AgentHandle door = GetAgentManager().CreateSimpleAgent({2, 3, 7}, look);
    TintManager tint;
    tint.BuildTintTable(10, 20, 30, 40, 50);
    theDialect = Dialect::Brinelings;
    // Part 1 of the compound agent and the simple agent's single image, each stored and read with
    // its tint.
    for (const auto& [agent, part] : {std::pair(made, 1), std::pair(door, 0)}) {
        agent.AsAgent().Tint(&tint, part, false);
        TintAmounts amounts;
        Copy(agent.AsAgent(), QuillarksArchive::CompatibleVersion).AsAgent().GetTint(amounts, part);
        EXPECT_EQ(amounts, (TintAmounts{10, 20, 30, 40, 50})) << part;
    }
    // Part 0 of the house was not tinted, and must not take over the tint of part 1.
    TintAmounts untinted;
    Copy(house, QuillarksArchive::CompatibleVersion).AsAgent().GetTint(untinted, 0);
    EXPECT_EQ(untinted, TintAmounts());
    // The dialect is global, so it is set back for the tests that follow. Failed EXPECTs do not
    // end the test, so they do not skip this line.
    theDialect = Dialect::Standard;
}

TEST_F(Vehicles, TakeInWhatFits) {
    EXPECT_TRUE(lift.CanCarry(handle));
    // The cabin is 60 wide and wants a pixel free on both sides: 58 fits, 59 does not.
    agent.SetWidth(59);
    EXPECT_FALSE(lift.CanCarry(handle));
    agent.SetWidth(58);
    EXPECT_TRUE(lift.CanCarry(handle));
    agent.SetWidth(20);
    lift.cabinCapacity = 2;
    // The order matters: the second passenger gets plane 102 and moves down to 101 once the first
    // has left, which is then back on 100.
    const AgentHandle first = AddPassenger(), second = AddPassenger();
    EXPECT_FALSE(lift.CanCarry(handle));
    EXPECT_EQ(second.Get()->GetPlane(0), 102);
    lift.Drop(first);
    EXPECT_EQ(second.Get()->GetPlane(0), 101);
    EXPECT_EQ(first.Get()->GetPlane(0), 100);
    EXPECT_EQ(lift.GetCarried(), second);
    // Without a limit, each on a plane of its own.
    lift.cabinCapacity = -1;
    EXPECT_TRUE(lift.CanCarry(handle));
}

// Whoever turns goes by the speeds along its facing.
TEST_F(Vehicles, SendWhoeverLeavesOnItsWay) {
    for (const uint32_t turning : {0u, uint32_t(Agent::Rotatable), uint32_t(Agent::Presence)}) {
        const AgentHandle passenger = AddPassenger();
        passenger.Get()->attributes = Agent::SufferCollisions | turning;
        for (const Vector2 speed : {Vector2{}, Vector2{6, -3}}) {
            lift.velocity = speed;
            // In the first round the passenger is already aboard, so picking it up again must do
            // no harm.
            lift.PickUp(passenger);
            lift.Drop(passenger);
            Update(*passenger.Get());
            // Compared with a tolerance, since speeds turned into the facing and back are not
            // exact.
            EXPECT_NEAR(passenger.Get()->velocity.x, speed.x, 0.001f) << turning;
            EXPECT_NEAR(passenger.Get()->velocity.y, speed.y, 0.001f) << turning;
        }
    }
}

TEST_F(Vehicles, TakeAlongWhatTheirPassengersHold) {
    const AgentHandle passenger = AddPassenger();
    passenger.AsAgent().PickUp(handle);
    // Taken after the passenger has picked the agent up, since that may have moved it.
    const Vector2 place = agent.position;
    lift.velocity = {5, 0};
    lift.unplaced = false;
    Update(lift);
    EXPECT_EQ(agent.position, place + (Vector2{5, 0}));
}

TEST_F(Vehicles, CarryTheirPassengers) {
    agent.MoveTo({500, 500});
    lift.PickUp(handle);
    // Centred and one pixel above the floor of the cabin: 100 + (60 - 20) / 2 = 120, and 100 + 50
    // - 10 - 1 = 139.
    EXPECT_EQ(agent.position, (Vector2{120, 139}));
    EXPECT_EQ(agent.movementStatus, Agent::InVehicle);
    lift.MoveTo({110, 95});
    EXPECT_EQ(agent.position, (Vector2{130, 134}));
    const AgentHandle copy = Copy(lift);
    ASSERT_TRUE(copy.IsVehicle());
    EXPECT_EQ(copy.AsVehicle<Vehicle>().passengers.size(), 1u);
    EXPECT_EQ(copy.AsVehicle<Vehicle>().cabin, lift.cabin);
    // Emptied by hand, so that what follows concerns the first lift alone.
    copy.AsVehicle<Vehicle>().passengers.clear();
    GetAgentManager().KillAgent(made);
    // The passenger outlives its vehicle and is on its own again.
    EXPECT_TRUE(handle.IsValid());
    EXPECT_FALSE(agent.carrier.IsValid());
    EXPECT_EQ(agent.movementStatus, Agent::Autonomous);
}

// From a stranger: two that travel in one another, each many times.
TEST_F(Vehicles, PassThingsOnOnlySoFar) {
    const AgentHandle other = GetAgentManager().CreateVehicle({2, 3, 8}, look);
    Vehicle& second = other.AsVehicle<Vehicle>();
    // Without a limit, each step from one vehicle to the other would lead to five more and never
    // come to an end. The calls below must return, and reach the other vehicle on the way.
    lift.passengers.assign(5, other);
    second.passengers.assign(5, made);
    lift.carrier = other;
    second.carrier = made;
    lift.movementStatus = second.movementStatus = Agent::InVehicle;
    lift.SetCameraShy(true);
    EXPECT_TRUE(second.GetMainImage()->sprite->cameraShy);
    lift.SetPlane(7, 0);
    lift.RefreshDrawingLayer();

    const AgentHandle copy = Copy(lift);
    ASSERT_TRUE(copy.IsVehicle());
    // The five entries for one passenger are read back as one.
    EXPECT_EQ(copy.AsVehicle<Vehicle>().passengers.size(), 1u);
    // The ring is undone before the vehicles are destroyed.
    for (Vehicle* const vehicle : {&lift, &second, &copy.AsVehicle<Vehicle>()}) {
        vehicle->passengers.clear();
        vehicle->carrier.Clear();
    }
}
