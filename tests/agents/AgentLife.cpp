/*
 * Follows agents from their making through carrying, floating and moving to their end. KillAgent
 * makes handles read as null at once and parts the agent from those around it; FlushRemovals then
 * completes the removal. The scripts leave notes, whose order shows who is told first. Several
 * tests set both ends of a link by hand, floatTarget on one side and floatDependents on the other,
 * because the two have to agree.
 */
#include <gmock/gmock.h>

#include "creature/genome/GenomeSlots.h"
#include "tests/agents/AgentTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using AgentLife = AgentTest;

// Carried agents have no picture: they lie with the upper middle at the carrier's corner.
constexpr Vector2 HeldAt(Vector2 carrier, float width, float height) {
    // For a carrier at (500, 500) and an agent of 40 by 20 this gives (480, 495).
    return {carrier.x - width / 2, carrier.y - height / 4};
}

TEST_F(AgentLife, EndsWithTheLastHandle) {
    const int32_t before = Agent::GetLiveAgentCount();
    {
        auto* const fresh = new Agent;
        // Both references exist before the test has taken a handle of its own.
        EXPECT_EQ(fresh->referenceCount, 2);
        EXPECT_TRUE(fresh->unplaced && fresh->running && fresh->GetSelfHandle().IsValid());
        EXPECT_EQ(fresh->position, (Vector2{-9876, -9876}));
        const AgentHandle held = fresh->GetSelfHandle();
        GetAgentManager().RegisterAgent(held);
        GetAgentManager().KillAgent(held);
        EXPECT_FALSE(held.IsValid());
        // Held still exists here, but reads as null and so must not keep the agent alive past the
        // block.
        GetAgentManager().FlushRemovals();
    }
    EXPECT_EQ(Agent::GetLiveAgentCount(), before);
    // One that nobody has taken into the world, as archives drop it.
    delete new Agent;
    EXPECT_EQ(Agent::GetLiveAgentCount(), before);
}

TEST_F(AgentLife, LeavesNothingBehind) {
    Agent& other = AddAgent({2, 3, 5});
    agent.variables[5].SetAgent(other.GetSelfHandle());
    agent.namedVariables[ZELKVar("friend")].SetAgent(other.GetSelfHandle());
    // Counted with the two variables but before the messages, so the end must show two fewer: the
    // variables and both messages have let go.
    const int32_t uses = other.referenceCount;
    theWorld->WriteMessage(handle, other.GetSelfHandle(), 1000);
    theWorld->WriteMessage(other.GetSelfHandle(), handle, 1000, {}, {}, 10);
    // The receiver of the first message has a script for it, yet no note may come, since the
    // sender is dead by the time of delivery.
    Install(1000, "testnote 1", {2, 3, 5});

    const AgentHandle held = handle;
    GetAgentManager().KillAgent(held);
    theWorld->DeliverMessages();
    EXPECT_EQ(other.referenceCount, uses - 2);
    EXPECT_THAT(TakeNotes(), IsEmpty());
}

TEST_F(AgentLife, PartsFromWhoeverCarriesItOrFloatsWithIt) {
    Agent& carrier = AddAgent({2, 3, 5}, {500, 500});
    Agent& passenger = AddAgent({2, 3, 6});
    Agent& follower = AddAgent({2, 3, 7});
    agent.SetWidth(40);
    agent.SetHeight(20);
    carrier.PickUp(handle);
    agent.PickUp(passenger.GetSelfHandle());
    EXPECT_EQ(agent.position, HeldAt({500, 500}, 40, 20));
    // The passenger was given no size, so it lies exactly at the corner of its carrier.
    EXPECT_EQ(passenger.position, agent.position);
    EXPECT_EQ(agent.GetMovementStatus(), Agent::Carried);
    follower.floatTarget = handle;
    agent.floatDependents.push_back(follower.GetSelfHandle());
    Install(ScriptEvent::Drop, "testnote 1");
    Install(ScriptEvent::LostCarriedAgent, "testnote 2", {2, 3, 5});
    Install(ScriptEvent::Drop, "testnote 3", {2, 3, 6});

    GetAgentManager().KillAgent(AgentHandle(handle));
    // The carrier hears of its loss first, then the dying agent still runs its own drop script,
    // and its passenger is dropped last.
    EXPECT_THAT(TakeNotes(), ElementsAre(2, 1, 3));
    EXPECT_FALSE(carrier.GetCarried().IsValid() || passenger.GetCarrier().IsValid() || follower.floatTarget.IsValid());
    EXPECT_EQ(passenger.GetMovementStatus(), Agent::Autonomous);
}

TEST_F(AgentLife, MayBeTakenTwice) {
    // The script that tells the carrier of its loss kills what was lost.
    Agent& carrier = AddAgent({2, 3, 5});
    carrier.PickUp(handle);
    Install(ScriptEvent::LostCarriedAgent, "testevent 1", {2, 3, 5});
    // Here from is the lost agent, so KillAgent is entered again for an agent that is already
    // being killed.
    ScriptTest::event = [](ZELKMachine& machine) { GetAgentManager().KillAgent(machine.from.GetAgent()); };
    const AgentHandle held = handle;
    GetAgentManager().KillAgent(held);
    EXPECT_FALSE(held.IsValid());
    // A single note: the inner call must not tell the carrier a second time.
    EXPECT_THAT(TakeNotes(), ElementsAre(1));
    GetAgentManager().FlushRemovals();
}

TEST_F(AgentLife, MovesWithAllThatHangsOnIt) {
    Agent& passenger = AddAgent({2, 3, 5});
    Agent& follower = AddAgent({2, 3, 6}, {300, 300});
    agent.PickUp(passenger.GetSelfHandle());
    // In a circle: each moves once.
    follower.floatTarget = handle;
    agent.floatDependents.push_back(follower.GetSelfHandle());
    // Closes the ring. A move that simply followed the dependents would go round without end or
    // add the step more than once.
    agent.floatTarget = follower.GetSelfHandle();
    follower.floatDependents.push_back(handle);
    agent.movementStatus = follower.movementStatus = Agent::Floating;
    agent.Displace({10, 5});
    EXPECT_EQ(agent.position, (Vector2{110, 105}));
    EXPECT_EQ(passenger.position, (Vector2{110, 105}));
    EXPECT_EQ(follower.position, (Vector2{310, 305}));
}

TEST_F(AgentLife, KeepsItsCoreWithItsPlaceAndSize) {
    agent.SetWidth(40);
    agent.SetHeight(20);
    EXPECT_EQ(agent.coreWidth, 40);
    // The corners may come in reverse: 30 and 10 give a width of 20, 15 and 5 a height of 10. From
    // then on the core no longer follows the agent's width.
    agent.SetCoreRectangle({30, 15, 10, 5});
    EXPECT_EQ(agent.coreWidth, 20);
    EXPECT_EQ(agent.coreHeight, 10);
    agent.SetWidth(50);
    EXPECT_EQ(agent.coreWidth, 20);
    agent.MoveTo({200, 300});
    // The core keeps its offset of (10, 5) from the agent's corner; MoveCoreTo below takes the
    // same offset off again.
    EXPECT_EQ(agent.corePosition, (Vector2{210, 305}));
    agent.MoveCoreTo({200, 300});
    EXPECT_EQ(agent.position, (Vector2{190, 295}));
    // An empty rectangle gives the core back to the agent's own size.
    agent.SetCoreRectangle({});
    EXPECT_EQ(agent.coreWidth, 50);
}

TEST_F(AgentLife, NamesItsVariablesOneAfterTheOther) {
    // The brackets alone create the entries. The walk goes in sorted order, not in the order of
    // adding.
    for (const char* name : {"b", "", "a"}) agent.namedVariables[ZELKVar(name)];
    const auto next = [&](const ZELKVar& previous) {
        ZELKVar name = previous;
        agent.NextVariableName(name);
        return name.GetString();
    };
    // The empty string is a stored name here and also the answer for the end, so the walk has to
    // go past it. A name that is not stored, or one that is a number, ends the walk as well.
    EXPECT_EQ(next(ZELKVar("")), "a");
    EXPECT_EQ(next(ZELKVar("a")), "b");
    EXPECT_EQ(next(ZELKVar("b")), "");
    EXPECT_EQ(next(ZELKVar("c")), "");
    EXPECT_EQ(next(ZELKVar(5)), "");
}

}  // namespace
