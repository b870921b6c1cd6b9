/*
 * Places and moves an agent by script through a small map and checks where it ends up, or which
 * error it gets and that it stayed put. What counts is how the agent moves: whether it collides,
 * floats or walks as a creature. The map's metaroom wraps, so positions are brought back into its
 * width. Further tests cover permeability, velocity and physics, and the words are also run
 * without a target.
 */
#include "display/cameras/MainCamera.h"
#include "tests/agents/AgentTest.h"
#include "world/map/Map.h"

namespace {

// An agent 100 pixels wide in a metaroom that wraps, 1000 pixels wide. Both rooms end at 400; the door between them, at
// 500, lets pass whoever needs no more than 50.
class MovementWords : public AgentTest {
  protected:
    // The script prints the ids of the two rooms, 0 and 1, and the tests count on them. Wrapping
    // is switched on afterwards, once the metaroom exists.
    MovementWords() {
        EXPECT_EQ(RunThrough("mapk mapd 4000 2000 setv va00 addm 0 0 1000 500 \"\" outv addr 0 0 500 0 0 400 400 "
                             "outv addr 0 500 1000 0 0 400 400 door 0 1 50"),
                  "01");
        EXPECT_TRUE(map.SetMetaRoomWrap(0, true));
        agent.SetWidth(100);
        agent.SetHeight(20);
    }
    // Whoever says TARG means the agent.
    static void CheckTarget(std::initializer_list<Case> cases) { CheckWith("rtar 2 3 4 ", cases); }

    Map& map = theWorld->GetMap();
};

TEST_F(MovementWords, PlaceAgentsInMetaRoomsThatWrap) {
    // Positions are of the left edge, but the middle decides about wrapping. At 960 the middle is
    // 1010, past the seam, so 1000 is taken off and the edge lands at -40. At 2500 two widths are
    // taken off.
    CheckTarget({{"mvto 1200 100 outv posl outv post", "200.000000100.000000"},
                 {"mvto -150 100 outv posl", "850.000000"},
                 {"mvby 250 -10 outv posl outv post", "100.00000090.000000"},
                 {"mvto 960 0 outv posl", "-40.000000"},
                 {"mvto 2500 1000 outv posl", "500.000000"},
                 {"mvby 0 0 outv posl", "500.000000"}});
    EXPECT_TRUE(map.SetMetaRoomWrap(0, false));
    CheckTarget({{"mvto 1200 100 outv posl mvby 100 0 outv posl", "1200.0000001300.000000"}});
}

// Its middle would lie beyond the seam, and the agent comes from elsewhere.
TEST_F(MovementWords, TestPlacesAsTheyPlaceAgents) {
    // A second metaroom, which does not wrap, for the agent to come from. Placed at 970, its
    // middle would be at 1020, so it goes to -30 and tmvt agrees. Moving by -1530 from 2500 names
    // the same 970, yet tmvb answers 0.
    EXPECT_EQ(RunThrough("setv va00 addm 2000 0 1000 500 \"\" outv addr va00 2000 3000 0 0 400 400"), "2");
    agent.attributes = Agent::SufferCollisions;
    for (const std::string word : {"mvto", "mvsf"})
        CheckTarget(
            {{"mvto 2500 100 outv tmvt 970 100 outv tmvb -1530 0 " + word + " 970 100 outv posl", "10-30.000000"}});
}

TEST_F(MovementWords, LeaveAgentsWhereTheyAreWhenTheyDoNotFit) {
    agent.attributes = Agent::SufferCollisions;
    // The agent is 20 high and the floor is at 400, so a top of 390 puts its lower edge at 410. A
    // refused move leaves the old position. mvsf looks for a place nearby instead, and fails where
    // there is none.
    CheckTarget({{"mvto 200 100.5 mvto 200 390 outv post", Fail(RunError::NoRoomThere, 200., 390.) + "100.500000"},
                 {"mvby 10 299.5 outv posl", Fail(RunError::NoRoomThere, 210., 400.) + "200.000000"},
                 {"outv tmvt 200 390 outv tmvt 200 200 outv tmvb 0 299.5 outv tmvb 0 0", "0101"},
                 {"mvsf 200 390 outv tmvb 0 0 doif post > 370 outv 1 endi", "11"},
                 {"mvsf 3000 1500", Fail(RunError::NoSafePlace, 3000., 1500.)}});
    // Without collisions mvto goes to the place although tmvt still says that it does not fit.
    agent.attributes = 0;
    CheckTarget({{"outv tmvt 200 390 mvto 200 390 outv post", "0390.000000"}});

    agent.SetMovementStatus(Agent::Floating);
    // mvsf is not for floating agents, and the position stays at 390.
    CheckTarget({{"mvsf 200 100 outv post", Fail(RunError::NotFree) + "390.000000"}});
    agent.SetMovementStatus(Agent::Autonomous);
    // A creature on its feet cannot be put somewhere by mvto or flto, and tmvt raises the same
    // error. Once it floats, below, mvto works.
    agent.kindFlags |= SkeletalCreatureKind;
    CheckTarget(
        {{"mvto 1 1 flto 1 1 outv tmvt 1 1 outv post",
          Fail(RunError::MovedByFoot) + Fail(RunError::MovedByFoot) + Fail(RunError::MovedByFoot) + "390.000000"}});
    agent.SetMovementStatus(Agent::Floating);
    CheckTarget({{"mvto 1 1 outv post", "1.000000"}});
}

TEST_F(MovementWords, PlaceAgentsForGood) {
    // Moving by an offset does not count as placing; going to a stated position does.
    agent.unplaced = true;
    CheckTarget({{"mvby 10 10", ""}});
    EXPECT_TRUE(agent.unplaced);
    for (const char* source : {"mvto 100 100", "flto 100 100", "mvsf 100 100"}) {
        // Set anew for each word, as the one before has cleared it.
        agent.unplaced = true;
        CheckTarget({{source, ""}});
        EXPECT_FALSE(agent.unplaced) << source;
    }
}

TEST_F(MovementWords, PlaceFloatingAgents) {
    agent.SetMovementStatus(Agent::Floating);
    // flto counts from the corner of the view, so mvto to that corner must read as an offset of 0
    // 0.
    const Point view = GetMainCamera().GetPosition();
    const std::string toView = "mvto " + std::to_string(view.x) + " " + std::to_string(view.y);
    const std::string offset = " outv fltx outs \" \" outv flty";
    CheckTarget({{"flto 0 0" + offset, "0.000000 0.000000"},
                 {"flto 30 40" + offset, "30.000000 40.000000"},
                 {toView + offset, "0.000000 0.000000"},
                 {"mvby 5 6" + offset + " outv movs", "5.000000 6.0000002"}});
    // With another agent, from that one's corner.
    AddAgent({2, 3, 5}, {300, 200});
    // The other agent's corner is at 300 200, so an offset of 10 20 means 310 220 in the world,
    // and mvto 290 200 reads as -10 0.
    CheckTarget({{"frel ncls null 2 3 5 flto 10 20" + offset, "10.000000 20.000000"},
                 {"outv posl outv post mvto 290 200" + offset, "310.000000220.000000-10.000000 0.000000"}});
}

TEST_F(MovementWords, SetPermeability) {
    // Permeability is held between 1 and 100.
    CheckTarget({{"perm 0 outv perm perm -5 outv perm perm 100 outv perm perm 250 outv perm", "11100100"}});
    // Across the door.
    agent.attributes = Agent::SufferCollisions;
    // From 450 to 550 the agent stands across the door at 500. With 40 it may pass, but 250 is
    // more than the door's 50: the error is raised, and the value is still set, held at 100.
    agent.MoveTo({450, 100});
    CheckTarget({{"perm 40 outv perm perm 250 outv perm", "40" + Fail(RunError::NotPermeable, 250) + "100"}});
    // An agent not yet placed stands in no door, so 60 is accepted.
    agent.unplaced = true;
    CheckTarget({{"perm 60 outv perm", "60"}});
}

TEST_F(MovementWords, SetVelocities) {
    agent.resting = true;
    // Giving a velocity wakes a resting agent, even when it is 0 0. velx prints as a whole number,
    // 2.6 as 3, whereas fvlx keeps the fraction.
    CheckTarget({{"outv fall velo 0 0 outv fall", "01"},
                 {"velo 1.5 -2 outv fvlx outv fvly", "1.500000-2.000000"},
                 {"setv velx 2.6 outv fvlx outv velx addv vely 5 outv fvly", "2.60000033.000000"}});
    agent.resting = true;
    CheckTarget({{"setv vely 1 outv fall", "1"}});
}

TEST_F(MovementWords, TellPhysics) {
    agent.SetFriction(30);
    agent.SetElasticity(40);
    agent.SetAerodynamics(50);
    agent.MoveTo({200, 100});
    // The lower edge is at 120 and the floor at 400, so obst 3 measures about 280. In direction 7
    // nothing is near, and the distance comes out huge.
    CheckTarget({{"outv fric outv elas outv aero outv accg outv wall outv movs", "3040500.300000-10"},
                 {"doif obst 3 > 279 and obst 3 < 281 outv 1 endi doif obst 7 > 100000 outv 2 endi", "12"}});
}

TEST_F(MovementWords, NeedATarget) {
    const std::string missing = Fail(RunError::NoTarget);
    for (const char* source :
         {"mvto 1 1", "flto 1 1", "mvby 1 1", "mvsf 1 1", "velo 1 1", "perm 1", "setv velx 1", "outv tmvt 1 1",
          "outv tmvb 1 1", "outv tmvf 1 1", "outv obst 1", "outv fall", "outv fvlx", "outv movs", "outv fltx"})
        EXPECT_EQ(RunThrough(source), missing) << source;
    // tmvf asks for more than a target: it must be a creature.
    CheckTarget({{"outv tmvf 1 1", Fail(RunError::TargetNotACreature)}});
}

}  // namespace
