/*
 * Runs the script words that deal with vehicles, their cabins and passengers, and with dropping
 * and floating, against a small scene built anew for each test. Scripts go through Check with the
 * output they should give, or run as a script of the vehicle itself when a word needs an owner.
 * The tests then look at the agents directly. Taking passengers in by script is only asked for at
 * first, so those tests deliver the world's messages before they look.
 */
#include "agents/kinds/Vehicle.h"
#include "tests/agents/KindTest.h"

namespace {

// A vehicle of kind 4 1 1 at (300, 200) with a cabin 200 wide and 100 high, three agents of kinds 5 1 1, 2 and 1 in
// it, and a fourth one of kind 5 1 1 far away.
class VehicleWords : public KindTest {
  protected:
    VehicleWords() {
        car.MoveTo({300, 200});
        Check({{"rtar 4 1 1 cabn 0 0 200 100", ""}});
    }
    static AgentHandle AddBox(const Classifier& kind, Vector2 place) {
        Agent& box = AddAgent(kind, place);
        box.SetWidth(10);
        box.SetHeight(10);
        return box.GetSelfHandle();
    }
    // Picks up in a fixed order and leaves out boxes that already have a carrier, so it can be
    // called again to fill up after some were dropped. Passengers are listed in the order in which
    // they came in.
    void Board() {
        for (const AgentHandle& box : {first, second, third})
            if (!box.AsAgent().GetCarrier().IsValid()) car.PickUp(box);
    }
    static std::vector<int32_t> GetKinds(const std::vector<AgentHandle>& agents) {
        std::vector<int32_t> kinds;
        for (const AgentHandle& listed : agents) kinds.push_back(listed.AsAgent().GetSpecies());
        return kinds;
    }
    // As a script of the vehicle.
    std::vector<int32_t> RunAsVehicle(const std::string& source) {
        Install(1000, "inst " + source, {4, 1, 1});
        Start(car, 1000);
        return TakeNotes();
    }

    // Members are set up in the order of their declaration: the vehicle must exist before car can
    // refer to it, and both come before the constructor's body, which moves the car and sets its
    // cabin.
    const AgentHandle made = GetAgentManager().CreateVehicle({4, 1, 1}, look);
    Vehicle& car = made.AsVehicle();
    const AgentHandle first = AddBox({5, 1, 1}, {305, 201});
    const AgentHandle second = AddBox({5, 1, 2}, {400, 250});
    const AgentHandle third = AddBox({5, 1, 1}, {450, 250});
    const AgentHandle distant = AddBox({5, 1, 1}, {900, 250});
};

TEST_F(VehicleWords, SetTheCabin) {
    // The edges are kept as given, even with the left one beyond the right one. In the second
    // script cabv reads -1 at first, then 2, and -1 again after it was set back, which together
    // print as "-12-1".
    Check({{"rtar 4 1 1 cabn 10 20 5 1 outv cabl outs \" \" outv cabt outs \" \" outv cabr outs \" \" outv cabb",
            "10 20 5 1"},
           {"rtar 4 1 1 outv cabv cabv 2 outv cabv cabv -1 outv cabv cabw 3", "-12-1"}});
    EXPECT_EQ(car.cabinCapacity, 3);
    // Edges are read by cutting off the fraction: -2.7 gives -2. The 1 behind it is the cabin
    // plane before a script has set it.
    car.cabin.left = -2.7f;
    Check({{"rtar 4 1 1 outv cabl outv cabp", "-21"}});
    car.cabin = {0, 0, 200, 100};
    car.PickUp(first);
    Check({{"rtar 4 1 1 cabp 30 outv cabp", "30"}});
    // The plane for passengers is not the number that the script set: 30 comes out as 130.
    EXPECT_EQ(car.GetCarriedPlane(), 130);
}

TEST_F(VehicleWords, NeedAVehicle) {
    const std::string wrongKind = Fail(RunError::NotAVehicle);
    // Each word is tried without a target and then with one that is not a vehicle, since the two
    // give different errors.
    for (const char* source : {"cabn 1 1 1 1", "outv cabl", "outv cabt", "outv cabr", "outv cabb", "cabp 1",
                               "outv cabp", "cabw 1", "cabv 1", "outv cabv", "gpas 0 0 0 0", "dpas 0 0 0"}) {
        EXPECT_EQ(RunThrough(source), Fail(RunError::NoTarget)) << source;
        EXPECT_EQ(RunThrough("rtar 2 3 4 " + std::string(source)), wrongKind) << source;
    }
    // One script gives the same error four times, so it goes on after each. A null vehicle is
    // reported like an agent of the wrong kind.
    Check({{"rtar 2 3 4 spas null targ rpas null targ spas targ targ rpas targ null",
            wrongKind + wrongKind + wrongKind + wrongKind},
           {"rtar 4 1 1 epas 0 0 0 stop next", Fail(RunError::NoOwner)}});
    // With a null target the body of the loop is not entered, even though the script has an owner:
    // only the 1 is noted.
    EXPECT_EQ(RunAsVehicle("targ null testnote 1 epas 0 0 0 testnote 2 next"), std::vector{1});
}

TEST_F(VehicleWords, TakeOnePassengerAtATime) {
    const std::string both = "rtar 4 1 1 seta va00 targ rtar 5 1 2 ";
    // Right after spas the passenger still has no carrier. It is in the vehicle once the messages
    // are delivered, whereas rpas further down takes effect within the script.
    Check({{both + "spas va00 targ spas va00 null doif carr = null outv 1 endi", "1"}});
    theWorld->DeliverMessages();
    EXPECT_EQ(GetKinds(car.passengers), std::vector{2});
    // Another one is not in there.
    Check({{both + "rpas va00 null rpas va00 ncls null 5 1 1 doif carr = va00 outv 1 endi rpas va00 targ "
                   "doif carr = null outv 2 endi",
            "12"}});
    EXPECT_TRUE(car.passengers.empty());
}

TEST_F(VehicleWords, TakeAllPassengersOfAKind) {
    // The body is smaller than the cabin.
    Check({{"rtar 4 1 1 gpas 5 0 0 0", ""}});
    theWorld->DeliverMessages();
    EXPECT_EQ(GetKinds(car.passengers), std::vector{1});
    // Whoever is held stays there.
    agent.MoveTo({350, 250});
    agent.PickUp(third);
    // The last operand chooses the area: with 0 only the box that touches the body was taken, with
    // 1 the whole cabin counts, so the second box joins the first. Zeros in the kind match
    // anything.
    Check({{"rtar 4 1 1 gpas 5 0 0 1", ""}});
    theWorld->DeliverMessages();
    EXPECT_EQ(GetKinds(car.passengers), (std::vector{1, 2}));
    EXPECT_EQ(third.AsAgent().GetCarrier(), handle);
    EXPECT_FALSE(distant.AsAgent().GetCarrier().IsValid());
}

TEST_F(VehicleWords, DropPassengersOfAKind) {
    Board();
    Check({{"rtar 4 1 1 dpas 5 1 1", ""}});
    EXPECT_EQ(GetKinds(car.passengers), std::vector{2});
    Board();
    Check({{"rtar 4 1 1 dpas 0 0 0", ""}});
    EXPECT_TRUE(car.passengers.empty());
    // One that comes back at once does not keep the command going.
    Board();
    Install(ScriptEvent::LostCarriedAgent, "inst testevent 1", {4, 1, 1});
    // The script for a lost agent calls this and puts the box straight back. A command that looked
    // for passengers until none was left would never end.
    ScriptTest::event = [&](ZELKMachine&) { car.PickUp(first); };
    Check({{"rtar 4 1 1 dpas 5 1 1", ""}});
    EXPECT_EQ(GetKinds(car.passengers).front(), 2);
    // This has to come before DropAll, or the event could bring the box back again. It also leaves
    // no callback behind that refers to members of this test.
    ScriptTest::event = [](ZELKMachine&) {};
    car.DropAll();
}

TEST_F(VehicleWords, VisitPassengers) {
    Board();
    // The visit goes from the last passenger to the first. After the loop the target is the owner
    // again, which the final 0 shows.
    EXPECT_EQ(RunAsVehicle("epas 5 0 0 testnote spcs testnote unid next doif targ = ownr testnote 0 endi"),
              (std::vector{1, int32_t(third.AsAgent().uniqueId), 2, int32_t(second.AsAgent().uniqueId), 1,
                           int32_t(first.AsAgent().uniqueId), 0}));
    EXPECT_EQ(RunAsVehicle("epas 6 0 0 testnote 1 next testnote 2"), std::vector{2});
}

TEST_F(VehicleWords, LetGo) {
    Board();
    Check({{"rtar 4 1 1 drop", ""}});
    // A vehicle lets go of one passenger for each drop, so two of three are left.
    EXPECT_EQ(car.passengers.size(), 2u);
    agent.PickUp(distant);
    Check({{"rtar 2 3 4 drop doif held = null outv 1 endi drop", "1"}, {"drop", Fail(RunError::NoTarget)}});

    const AgentHandle pointer = MakePointer();
    pointer.AsAgent().PickUp(distant);
    // With this setting on, the pointer keeps what it holds when told to drop it. The same script
    // lets go once it is off.
    theWorld->pointerCarriesBetweenMetaRooms = true;
    Check({{"targ pntr drop doif held <> null outv 1 endi", "1"}});
    theWorld->pointerCarriesBetweenMetaRooms = false;
    Check({{"targ pntr drop doif held = null outv 1 endi", "1"}});
}

TEST_F(VehicleWords, FloatWithOthers) {
    Agent& floater = distant.AsAgent();
    // Stepping back from the first box of kind 5 1 1 wraps round to the last one, so va01 is the
    // distant box, and va00 is the one of kind 5 1 2.
    const std::string anchor = "seta va00 ncls null 5 1 2 seta va01 pcls ncls null 5 1 1 5 1 1 targ va01 ";
    Check({{anchor + "doif frel = null outv 1 endi frel va00 frel va00 doif frel = va00 outv 2 endi", "12"}});
    // Floating relative to the same agent twice must enter the box only once.
    EXPECT_EQ(second.AsAgent().floatDependents, std::vector{distant});
    Check({{anchor + "frel null doif frel = null outv 1 endi", "1"}});
    EXPECT_TRUE(second.AsAgent().floatDependents.empty());
    // Round in a circle.
    floater.SetMovementStatus(Agent::Floating);
    // The agent floats relative to itself, so moving it must not follow the chain of dependents
    // without end.
    Check({{anchor + "frel targ mvto 10 10 doif frel = targ outv 1 endi", "1"},
           {"frel null outv 1 frel null targ frel",
            "[AHE0001: Attempt to access NULL handle]1[AHE0001: Attempt to access NULL handle]" +
                Fail(RunError::NoTarget)}});
}

}  // namespace
