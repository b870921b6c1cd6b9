/*
 * Tests how the world queues messages between agents and when it delivers or drops them. Send puts
 * a message in the queue with a delay in ticks, the test sets worldTick by hand, and
 * DeliverMessages passes on what is due to the handlers of Listener, which note the numbers in
 * order. Nothing is heard before DeliverMessages is called.
 */
#include <gmock/gmock.h>

#include "agents/ScriptEvents.h"
#include "tests/world/WorldTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Keeps the numbers of the messages that reach it, and may answer each.
class Listener : public Agent {
  public:
    void HandleActivate1(const Message& message) override { Note(message); }
    void HandleEat(const Message& message) override { Note(message); }
    void HandlePickup(const Message& message) override { Note(message); }
    void HandleDrop(const Message& message) override { Note(message); }
    void HandleHoldHands(const Message& message) override { Note(message); }
    void HandleOther(const Message& message) override { Note(message); }

    std::vector<int32_t> heard;
    std::function<void()> answer;

  private:
    void Note(const Message& message) {
        heard.push_back(message.messageNumber);
        // Runs in the middle of a delivery, so an answer that sends or kills changes the queue
        // while it is being worked through.
        if (answer) answer();
    }
};

class Messages : public WorldTest {
  protected:
    // The reference is good only while the agent lives; tests that kill an agent keep its handle
    // instead.
    static Listener& AddListener() {
        auto* const listener = new Listener;
        GetAgentManager().RegisterAgent(listener->GetSelfHandle());
        return *listener;
    }
    static void Send(const Agent& to, int32_t number, int32_t delay = 0, const AgentHandle& from = {}) {
        theWorld->WriteMessage(from, to.GetSelfHandle(), number, {}, {}, delay);
    }
};

}  // namespace

TEST_F(Messages, ArriveInTheOrderInWhichTheyAreDue) {
    Listener& listener = AddListener();
    Send(listener, 90, 2);
    Send(listener, 91, 1);
    Send(listener, 92, 2);
    Send(listener, 93);
    theWorld->DeliverMessages();
    EXPECT_THAT(listener.heard, ElementsAre(93));
    theWorld->worldTick = 1;
    Send(listener, 94);
    theWorld->DeliverMessages();
    theWorld->worldTick = 5;
    theWorld->DeliverMessages();
    // At tick 1 the undelayed 94 goes before 91, which had waited for that tick. 90 and 92 were
    // both due at tick 2 and keep the order of sending, though they are delivered late.
    EXPECT_THAT(listener.heard, ElementsAre(93, 94, 91, 90, 92));
}

TEST_F(Messages, ArriveThoughTheClockBeginsAnewMeanwhile) {
    Listener& listener = AddListener();
    // Two ticks before the 32-bit counter overflows, so 90 would be due at 1 and 91 at 0xFFFFFFFF.
    theWorld->worldTick = 0xFFFFFFFE;
    Send(listener, 90, 3);
    Send(listener, 91, 1);
    theWorld->DeliverMessages();
    EXPECT_THAT(listener.heard, IsEmpty());
    ++theWorld->worldTick;
    // The restart must carry over what is left of each delay: 91 is due at once, and 90 has waited
    // one of its three ticks, so it comes at tick 2 of the new clock, ahead of 92, which was sent
    // later.
    theWorld->RestartClock();
    EXPECT_EQ(theWorld->worldTick, 0u);
    Send(listener, 92, 2);
    theWorld->DeliverMessages();
    EXPECT_THAT(listener.heard, ElementsAre(91));
    theWorld->worldTick = 1;
    theWorld->DeliverMessages();
    EXPECT_THAT(listener.heard, ElementsAre(91));
    theWorld->worldTick = 2;
    theWorld->DeliverMessages();
    EXPECT_THAT(listener.heard, ElementsAre(91, 90, 92));
}

TEST_F(Messages, AskForPermissionWhenACreatureSendsThem) {
    const AgentHandle creature = AddListener().GetSelfHandle();
    // The flag on the sender is what brings the receiver's permissions into play.
    creature.AsAgent().kindFlags |= CreatureKind;
    const AgentHandle other = AddListener().GetSelfHandle();
    Listener& listener = AddListener();
    const auto hear = [&](const AgentHandle& from, uint32_t permissions) {
        listener.heard.clear();
        listener.permissions = permissions;
        for (const int32_t number : {MessageNumber::Activate1, MessageNumber::Pickup, MessageNumber::Drop,
                                     MessageNumber::Eat, MessageNumber::HoldHands})
            Send(listener, number, 0, from);
        theWorld->DeliverMessages();
        return listener.heard;
    };
    EXPECT_THAT(hear(other, 0), ElementsAre(0, 4, 5, 12, 13));
    // Drop (5) and HoldHands (13) need no permission; the other three are let through only by
    // their own bit.
    EXPECT_THAT(hear(creature, 0), ElementsAre(5, 13));
    EXPECT_THAT(hear(creature, Agent::MayEat), ElementsAre(5, 12, 13));
    EXPECT_THAT(hear(creature, Agent::MayPickUp | Agent::MayActivate1), ElementsAre(0, 4, 5, 13));
}

TEST_F(Messages, AreLostOnThoseWhoCannotTakeThem) {
    Listener& paused = AddListener();
    paused.running = false;
    Listener& halted = AddListener();
    halted.halted = true;
    Listener& listener = AddListener();
    const AgentHandle dead = AddListener().GetSelfHandle();
    for (const int32_t delay : {0, 1}) {
        Send(paused, 90, delay);
        Send(halted, 90, delay);
        // Still alive when the messages are written, and killed before they are delivered. As
        // receiver and as sender it makes them void.
        Send(dead.AsAgent(), 90, delay);
        Send(listener, 90, delay, dead);
    }
    GetAgentManager().KillAgent(dead);
    theWorld->worldTick = 1;
    theWorld->DeliverMessages();
    // Once both can listen again nothing more arrives: the messages were dropped at the first
    // delivery, not held back.
    paused.running = true;
    halted.halted = false;
    theWorld->DeliverMessages();
    for (const Listener* const agent : {&paused, &halted, &listener}) EXPECT_THAT(agent->heard, IsEmpty());
}

TEST_F(Messages, AreLostWithAgentsThatGoMeanwhile) {
    Listener& killer = AddListener();
    Listener& listener = AddListener();
    const AgentHandle victim = AddListener().GetSelfHandle();
    for (const int32_t delay : {0, 1}) {
        Send(killer, 90, delay);
        Send(listener, 90, delay, victim);
        Send(listener, 91, delay, killer.GetSelfHandle());
    }
    killer.answer = [&] { GetAgentManager().KillAgent(victim); };
    // Makes both rounds due in one delivery. The killer's 90 comes first and removes the victim
    // before the listener's turn, so only the two 91 from the living killer arrive.
    theWorld->worldTick = 1;
    theWorld->DeliverMessages();
    EXPECT_THAT(listener.heard, ElementsAre(91, 91));
}

// Its scripts may still run then.
TEST_F(Messages, ReachOthersFromAnAgentThatIsGoing) {
    Listener& listener = AddListener();
    const AgentHandle dying = AddListener().GetSelfHandle();
    Send(listener, 90, 0, dying);
    // Drops the 90 already waiting. The 91 sent afterwards still arrives, even though its sender
    // is killed before the delivery.
    theWorld->ForgetMessages(dying);
    Send(listener, 91, 0, dying);
    GetAgentManager().KillAgent(dying);
    theWorld->DeliverMessages();
    EXPECT_THAT(listener.heard, ElementsAre(91));
}

TEST_F(Messages, ThatAnswerOneAnotherDoNotHoldTheTick) {
    Listener& listener = AddListener();
    listener.answer = [&] { Send(listener, 90); };
    for (int i = 0; i < 5000; ++i) Send(listener, 90);
    theWorld->DeliverMessages();
    // One delivery takes the 5000 waiting messages and 4096 more that were sent meanwhile. These
    // 9096 called forth as many answers, of which 9096 - 4096 = 5000 are left for the next
    // delivery.
    EXPECT_EQ(listener.heard.size(), 5000 + 4096);
    // Without answers the second delivery shows exactly what was left over.
    listener.answer = nullptr;
    listener.heard.clear();
    theWorld->DeliverMessages();
    EXPECT_EQ(listener.heard.size(), 5000);
}
