/*
 * Makes ports on agents, joins them, sends along them and breaks them, all by script. The
 * fixture's two agents hold each other in ov00, so a script for either can reach the other without
 * searching. Rows given to one agent share its ports, so later rows build on earlier ones. A
 * message sent through a port arrives only when the world delivers it, and then runs the script
 * installed for the receiver.
 */
#include <gmock/gmock.h>

#include "common/Random.h"
#include "tests/common/RandomDraws.h"
#include "tests/script/TargetTest.h"

using testing::ElementsAre;

namespace {

class PortWords : public TargetTest {
  protected:
    PortWords() {
        other.variables[0].SetAgent(handle);
        agent.variables[0].SetAgent(other.GetSelfHandle());
    }
    // Members are made before the body of the constructor above runs, so it can already use this
    // agent.
    Agent& other = AddAgent({2, 3, 5});
};

}  // namespace

TEST_F(PortWords, MakeAndRemovePorts) {
    // Ports may be numbered 0 to 10000, and other numbers are ignored. A second port with the same
    // number replaces the first, so "b" is read. itot and otot give the highest number plus one,
    // not the count: port 3 alone gives 4. Removing port 3 while port 1 remains gives 2, and
    // removing a missing port does nothing.
    CheckFor(handle,
             {{"prt: inew 10001 \"a\" \"\" 0 0 1 prt: inew -1 \"a\" \"\" 0 0 1 outv prt: itot", "0"},
              {"prt: inew 0 \"a\" \"\" 1 2 7 prt: inew 0 \"b\" \"\" 1 2 8 outs prt: name targ 0 0", "b"},
              {"prt: onew 3 \"c\" \"\" 1 2 outv prt: otot outs prt: name targ 1 3 outs prt: name targ 1 2", "4c"},
              {"prt: onew 1 \"d\" \"\" 1 2 prt: ozap 3 outv prt: otot prt: ozap 9 prt: ozap 1 outv prt: otot", "20"},
              {"prt: onew 10000 \"c\" \"\" 1 2 outv prt: otot", "10001"},
              {"outs prt: name null 0 0 prt: izap 0 outv prt: itot", Fail(RunError::NoAgent) + "0"}});
    EXPECT_EQ(RunThrough("prt: izap 0 outv prt: otot prt: krak null 0 0"),
              Fail(RunError::NoTarget) + Fail(RunError::NoTarget) + Fail(RunError::NoTarget));
}

TEST_F(PortWords, ConnectAndSend) {
    const std::string noPort = Fail(RunError::NoPort);
    // Notes both parameters, and 99 if the sender is not the agent in ov00.
    Install(1000, "inst testnote _p1_ testnote _p2_ doif from ne ov00 testnote 99 endi", {2, 3, 5});
    CheckFor(handle,
             {{"prt: onew 1 \"out\" \"\" 0 0 prt: join targ 1 ov00 0 prt: join targ 0 ov00 0", noPort + noPort}});
    // from gives the number of the output joined to an input, here 1, and -1 for an input that
    // does not exist.
    CheckFor(other.GetSelfHandle(),
             {{"prt: inew 2 \"in\" \"\" 0 0 1000 prt: join ov00 1 targ 2", ""},
              {"outv prt: from 2 outv prt: from 1 seta va00 prt: frma 2 doif va00 eq ov00 outv 1 endi", "1-11"}});
    EXPECT_EQ(Ask(handle, "prt: send 1 42 prt: send 0 42"), noPort);
    // Throws away older notes, so that those below come from the delivery alone.
    TakeNotes();
    theWorld->DeliverMessages();
    // 42 and the second parameter 0, without a 99: the sender is the agent whose port was used.
    EXPECT_THAT(TakeNotes(), ElementsAre(42, 0));
    EXPECT_EQ(other.ports.GetInput(2)->signalGlow, InputPort::BrightGlow);

    // Only input 1, which does not exist, is an error. Breaking input 2 again, when nothing is
    // joined to it, is not.
    EXPECT_EQ(Ask(handle, "prt: krak ov00 0 1 prt: krak ov00 0 2 prt: krak ov00 0 2"), noPort);
    // -2 stands for a port that exists but is not joined. The second row breaks the connection
    // from the side of the output.
    CheckFor(other.GetSelfHandle(), {{"outv prt: from 2 seta va00 prt: frma 2 doif va00 eq null outv 1 endi", "-21"},
                                     {"prt: join ov00 1 targ 2 prt: krak ov00 1 1 outv prt: from 2", "-2"}});
}

TEST_F(PortWords, BreakWhenTheyAreBanged) {
    for (Agent* const wired : {&agent, &other})
        Ask(wired->GetSelfHandle(), "prt: inew 0 \"\" \"\" 0 0 1 prt: onew 0 \"\" \"\" 0 0");
    const std::string join = "prt: join targ 0 ov00 0 prt: join ov00 0 targ 0 ";
    // Asks both ends, since each agent has an input fed by the other.
    const std::string count = " outv prt: from 0 targ ov00 outv prt: from 0";
    EXPECT_EQ(Ask(handle, join + "prt: bang 1" + count), "00");
    EXPECT_EQ(Ask(handle, join + "prt: bang 101" + count), "-2-2");
    // One draw for each number.
    SeedRandom(7);
    Ask(handle, "prt: inew 4 \"\" \"\" 0 0 1 prt: bang 0");
    // Input 4 makes five input numbers, 0 to 4, and there is one output, so 6 draws, although
    // inputs 1 to 3 do not exist.
    EXPECT_EQ(CountDrawsSince(7), 6);
}

TEST_F(PortWords, VisitAllAgentsOfAMachine) {
    Agent& third = AddAgent({2, 3, 6});
    Agent* const ring[] = {&agent, &other, &third};
    for (size_t i = 0; i < 3; ++i) {
        // The next of the last agent is the first, which closes the ring.
        Agent& next = *ring[(i + 1) % 3];
        ring[i]->variables[0].SetAgent(next.GetSelfHandle());
        ring[i]->variables[1].SetInteger(int32_t(i));
        next.ports.SetInput(0, std::make_unique<InputPort>(next.GetSelfHandle(), "", "", Vector2(), 1));
        ring[i]->ports.SetOutput(0, std::make_unique<OutputPort>(ring[i]->GetSelfHandle(), "", "", Vector2()));
    }
    // An unjoined agent is a machine of its own. Each row joins one or two more pairs until the
    // ring is closed, and even then each agent is visited once.
    CheckFor(handle,
             {{"econ targ outv ov01 next", "0"},
              {"prt: join targ 0 ov00 0 econ targ outv ov01 next", "10"},
              {"targ ov00 prt: join targ 0 ov00 0 targ ov00 prt: join targ 0 ov00 0 econ targ outv ov01 next", "012"}});
}
