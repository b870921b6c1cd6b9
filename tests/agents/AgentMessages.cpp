/*
 * Hands messages directly to the agent's handlers and checks which scripts run and who carries
 * whom afterwards. Send builds the message with the fixture's agent as receiver; PickUp and
 * AddPicker build on it for the tests of carrying. The scripts leave their event numbers as notes,
 * and TakeNotes empties the list, so each check sees only what has happened since the one before.
 */
#include <gmock/gmock.h>

#include "tests/agents/AgentTest.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class AgentMessages : public AgentTest {
  protected:
    // Straight to the agent, as the world delivers it.
    void Send(void (Agent::*handler)(const Message&), int32_t number, const AgentHandle& from) {
        // No script is started here directly: whether one runs is up to the handler that is
        // called.
        Message message;
        message.from.SetAgent(from);
        message.to = handle;
        message.messageNumber = number;
        message.param1.SetInteger(1);
        Agent& receiver = agent;
        (receiver.*handler)(message);
    }
    // The picker is the sender and the fixture's agent is what gets picked up, the reverse of
    // Agent::PickUp, whose argument is the one to be carried.
    void PickUp(const Agent& picker) { Send(&Agent::HandlePickup, MessageNumber::Pickup, picker.GetSelfHandle()); }
    Agent& AddPicker(uint32_t kindFlags) {
        Agent& picker = AddAgent({1, 2, 3});
        // Replaces the flags instead of adding to them, so callers have to pass AnyAgentKind as
        // well.
        picker.kindFlags = kindFlags;
        return picker;
    }
};

TEST_F(AgentMessages, RunTheirScripts) {
    const struct {
        void (Agent::*handler)(const Message&);
        int32_t number;
        int32_t event;
    } cases[] = {
        {&Agent::HandleActivate1, MessageNumber::Activate1, ScriptEvent::Activate1},
        {&Agent::HandleActivate2, MessageNumber::Activate2, ScriptEvent::Activate2},
        {&Agent::HandleDeactivate, MessageNumber::Deactivate, ScriptEvent::Deactivate},
        {&Agent::HandleHit, MessageNumber::Hit, ScriptEvent::Hit},
        {&Agent::HandleEat, MessageNumber::Eat, ScriptEvent::Eat},
        {&Agent::HandleOther, 95, 95},
        {&Agent::HandleMessage, 1234, 1234},
    };
    // All scripts are there before the first message, so a handler that starts the wrong one
    // leaves a wrong number and not just silence. The last two cases pass the message number on as
    // the event.
    for (const auto& [handler, number, event] : cases) Install(event, "testnote " + std::to_string(event));
    for (const auto& [handler, number, event] : cases) {
        Send(handler, number, {});
        EXPECT_THAT(TakeNotes(), ElementsAre(event));
    }
}

TEST_F(AgentMessages, OfCreaturesShouldFindAScript) {
    Agent& creature = AddPicker(AnyAgentKind | CreatureKind);
    // No script is installed, so the hit finds none. Only a creature as sender brings the
    // complaint. GoogleTest allows one capture at a time, so each must be fetched before the next
    // begins.
    testing::internal::CaptureStderr();
    Send(&Agent::HandleHit, MessageNumber::Hit, creature.GetSelfHandle());
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                HasSubstr("No hit script available for <2, 3, 4> despite BHVR\n"));
    testing::internal::CaptureStderr();
    Send(&Agent::HandleHit, MessageNumber::Hit, handle);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST_F(AgentMessages, AskWhetherTheAgentMayBePickedUp) {
    // Each kind of picker has its own condition: the pointer needs Mouseable, a creature needs the
    // permission MayPickUp, a vehicle needs neither, and other agents need Carryable. The refused
    // rows grant what would suffice for another kind, to show that it does not count.
    const struct {
        uint32_t picker;
        uint32_t attributes;
        uint32_t permissions;
        bool isAllowed;
    } cases[] = {
        {AnyAgentKind | PointerAgentKind, Agent::Mouseable, 0, true},
        {AnyAgentKind | PointerAgentKind, Agent::Carryable, Agent::MayPickUp, false},
        {AnyAgentKind | CreatureKind, 0, Agent::MayPickUp, true},
        {AnyAgentKind | CreatureKind, Agent::Carryable | Agent::Mouseable, 0, false},
        {AnyAgentKind | VehicleKind, 0, 0, true},
        {AnyAgentKind, Agent::Carryable, 0, true},
        {AnyAgentKind, Agent::Mouseable, Agent::MayPickUp, false},
    };
    for (const auto& [kind, attributes, permissions, isAllowed] : cases) {
        Agent& picker = AddPicker(kind);
        agent.attributes = attributes;
        agent.permissions = permissions;
        PickUp(picker);
        EXPECT_EQ(agent.GetCarrier() == picker.GetSelfHandle(), isAllowed) << kind << " " << attributes;
        // Frees the agent for the next row; otherwise that pickup would start with the agent still
        // in the hands of the last picker.
        agent.RequestDrop(handle, ZELKVar(), ZELKVar(), true);
    }
}

TEST_F(AgentMessages, HandTheAgentOn) {
    Agent& first = AddPicker(AnyAgentKind);
    Agent& second = AddPicker(AnyAgentKind | VehicleKind);
    agent.attributes = Agent::Carryable;
    agent.unplaced = true;
    for (const int32_t event :
         {ScriptEvent::Pickup, ScriptEvent::Drop, ScriptEvent::VehiclePickup, ScriptEvent::VehicleDrop})
        Install(event, "testnote " + std::to_string(event));
    PickUp(first);
    EXPECT_FALSE(agent.unplaced);
    PickUp(second);
    EXPECT_TRUE(second.GetCarried() == handle && !first.GetCarried().IsValid());
    // The old carrier's drop comes before the new one's pickup. The kind of the carrier chooses
    // the script, so the vehicle brings VehiclePickup and later VehicleDrop.
    EXPECT_THAT(TakeNotes(), ElementsAre(ScriptEvent::Pickup, ScriptEvent::Drop, ScriptEvent::VehiclePickup));
    Send(&Agent::HandleDrop, MessageNumber::Drop, second.GetSelfHandle());
    EXPECT_THAT(TakeNotes(), ElementsAre(ScriptEvent::VehicleDrop));
    EXPECT_FALSE(agent.GetCarrier().IsValid());
    // Nobody carries the agent any more, so a second drop must run nothing.
    Send(&Agent::HandleDrop, MessageNumber::Drop, second.GetSelfHandle());
    EXPECT_THAT(TakeNotes(), IsEmpty());
}

TEST_F(AgentMessages, NeverMakeACircleOfCarriers) {
    Agent& passenger = AddPicker(AnyAgentKind);
    Agent& rider = AddPicker(AnyAgentKind | CreatureKind);
    // With both set, neither the plain pickers nor the creature could be refused for want of a
    // right; only the circle is left as a reason.
    agent.attributes = Agent::Carryable;
    agent.permissions = Agent::MayPickUp;
    agent.PickUp(passenger.GetSelfHandle());
    passenger.PickUp(rider.GetSelfHandle());
    // Tries the agent itself, the one it carries, and the one carried by that one, so looking just
    // one step down the chain is not enough.
    for (const Agent* const picker : {&agent, &passenger, &rider}) {
        PickUp(*picker);
        EXPECT_FALSE(agent.GetCarrier().IsValid());
    }
}

TEST_F(AgentMessages, MayKillWhoeverTakesPart) {
    Agent& first = AddPicker(AnyAgentKind);
    Agent& second = AddPicker(AnyAgentKind);
    // Handles of its own, because the references to killed agents may not be used afterwards,
    // while these then read as null.
    const AgentHandle firstHeld = first.GetSelfHandle(), secondHeld = second.GetSelfHandle(), held = handle;
    agent.attributes = Agent::Carryable;
    Install(ScriptEvent::Drop, "testevent 1");
    Install(ScriptEvent::GotCarriedAgent, "testevent 2", {1, 2, 3});
    // The first pickup already runs the GotCarriedAgent script, so it needs an event that does
    // nothing.
    ScriptTest::event = [](ZELKMachine&) {};
    PickUp(first);
    // The agent's script for the drop ends the one that wants it.
    ScriptTest::event = [&](ZELKMachine&) { GetAgentManager().KillAgent(secondHeld); };
    // The drop from first happens on the way to second, which is dead when its turn comes. The
    // agent must end up with no carrier at all.
    PickUp(second);
    EXPECT_FALSE(secondHeld.IsValid() || agent.GetCarrier().IsValid());
    // The new carrier's script ends the agent.
    ScriptTest::event = [&](ZELKMachine&) { GetAgentManager().KillAgent(held); };
    // The pickup is already made when this script runs, so first must be rid of the agent again
    // and live on.
    PickUp(first);
    EXPECT_FALSE(held.IsValid() || first.GetCarried().IsValid());
    EXPECT_TRUE(firstHeld.IsValid());
}

}  // namespace
