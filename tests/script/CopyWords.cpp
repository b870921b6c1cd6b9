/*
 * Checks the copying of agents, directly with TWIN and by way of a blob with TOBL and FRBL. Copy
 * frames a script with two TESTEVENT calls: the first hands it the original as its target, the
 * second picks up the result from VA99. Further tests look at what a copy shares with its
 * original, at scripts that interfere while the copy is made, and at blobs that must be refused.
 */
#include "agents/kinds/SimpleAgent.h"
#include "creature/genome/GenomeSlots.h"
#include "tests/script/TargetTest.h"

namespace {

class CopyWords : public TargetTest {
  protected:
    // The agent in VA99 when the script has ended.
    static Agent& Copy(const AgentHandle& original, const std::string& source) {
        Agent* copy = nullptr;
        const auto remember = [&](ZELKMachine& machine) {
            // The same callback serves both calls and tells them apart by the target, so the
            // script between them has to keep a valid one. If it lost its target, the second call
            // would set it again and no copy would be found.
            if (!machine.targ.IsValid())
                machine.targ = original;
            else
                copy = machine.localVariables[99].GetAgent().Get();
        };
        event = remember;
        EXPECT_EQ(RunThrough("testevent 0 " + source + " testevent 0"), "");
        // Without a copy the original is returned, which lets a caller notice by comparing the
        // two.
        return copy ? *copy : original.AsAgent();
    }
    static void Damage(ZELKMachine& machine) {
        std::string bytes = machine.localVariables[0].GetBlob();
        // One flipped bit leaves the length as it was, so only a check of the contents can notice
        // it. The blob needs at least 8 bytes for this index.
        bytes[bytes.size() - 8] ^= 1;
        machine.localVariables[0].SetBlob(bytes);
    }

    const AgentHandle door = GetAgentManager().CreateSimpleAgent({2, 3, 5}, look);
};

}  // namespace

TEST_F(CopyWords, TwinAnAgent) {
    door.AsAgent().MoveTo({300, 200});
    door.AsAgent().variables[0].SetAgent(handle);
    door.AsAgent().variables[1].SetAgent(door);
    door.AsAgent().variables[2].SetString("text");
    // The last operand decides what becomes of agents in variables: 0 keeps them, and 1 leaves
    // them out, as the check further down shows.
    Agent& twin = Copy(door, "seta va99 twin targ 0");
    ASSERT_NE(&twin, door.Get());
    EXPECT_EQ(twin.GetClassName(), std::string("SimpleAgent"));
    EXPECT_EQ(twin.position, (Vector2{300, 200}));
    EXPECT_EQ(twin.variables[0].GetAgent(), handle);
    // A variable that holds the original itself leads to the twin in the copy, while one that
    // holds another agent still holds that one.
    EXPECT_EQ(twin.variables[1].GetAgent().Get(), &twin);
    EXPECT_EQ(twin.variables[2].GetString(), "text");
    EXPECT_EQ(GetAgentManager().FindByUniqueId(twin.uniqueId).Get(), &twin);
    EXPECT_EQ(GetAgentManager().FindByUniqueId(door.Get()->uniqueId), door);
    EXPECT_FALSE(Copy(door, "seta va99 twin targ 1").variables[0].GetAgent().IsValid());
    EXPECT_EQ(RunThrough("seta va00 twin null 0"), Fail(RunError::NoAgent));
}

TEST_F(CopyWords, TwinOnlyTheAgentAndNotWhatItCarries) {
    agent.PickUp(door);
    agent.ports.SetOutput(0, std::make_unique<OutputPort>(handle, "", "", Vector2()));
    door.AsAgent().ports.SetInput(0, std::make_unique<InputPort>(door, "", "", Vector2(), 1));
    door.AsAgent().ports.GetInput(0)->ConnectTo(*agent.ports.GetOutput(0));
    Agent& twin = Copy(handle, "seta va99 twin targ 0");
    // The original loses its load as well: TWIN makes it let go before copying, so neither of the
    // two carries the door.
    EXPECT_FALSE(agent.carried.IsValid() || twin.carried.IsValid() || door.Get()->carrier.IsValid());
    EXPECT_FALSE(door.Get()->ports.GetInput(0)->source);
    // The port itself is copied, though its connection was cut.
    EXPECT_TRUE(twin.ports.GetOutput(0));
}

// The original lets go of what holds it: that runs scripts, which may take the variable away.
TEST_F(CopyWords, LeaveTheTwinWhereTheScriptWantsIt) {
    const std::string freed = Fail(RunError::VariableFreed);
    const auto twinInto = [&](const std::string& variable, const std::string& script) {
        // TWIN makes the door's carrier let go, which runs this script after the destination was
        // named but before the twin is stored there. The door is picked up anew each time because
        // the run before has freed it.
        Install(ScriptEvent::Drop, "inst " + script, {2, 3, 5});
        agent.PickUp(door);
        return Ask(door, "setv game \"other\" 1 setm name \"list\" {0 {1 2}} seta " + variable +
                             " twin targ 0 outv type " + variable);
    };
    // Neither other variables nor other lists matter.
    const std::string harmless =
        "delg \"other\" setm va00 {1} setv va00 0 seta va00 twin ownr 1 seta name \"other\" "
        "va00 targ va00 setv name \"a\" 1 kill targ targ ownr deln \"other\"";
    // The answer 3 is the type of a variable that holds an agent, so the twin has arrived.
    for (const char* const variable :
         {"game \"copy\"", "name \"copy\"", "ov05", "elem name \"list\" 0", "elem elem name \"list\" 1 1"})
        EXPECT_EQ(twinInto(variable, harmless), "3") << variable;
    EXPECT_EQ(twinInto("game \"copy\"", "delg \"copy\""), freed + "0");
    // A new variable under the old name is not the one that was meant. The error is raised and the
    // 5 stays, so the type is 0.
    EXPECT_EQ(twinInto("game \"copy\"", "delg \"copy\" setv game \"copy\" 5"), freed + "0");
    EXPECT_EQ(twinInto("name \"copy\"", "targ ownr deln \"copy\""), freed + "0");
    EXPECT_EQ(twinInto("elem name \"list\" 0", "targ ownr setm name \"list\" {3 4}"), freed + "0");
    // Replacing just the inner list is enough to take its elements away.
    EXPECT_EQ(twinInto("elem elem name \"list\" 1 1", "targ ownr setm elem name \"list\" 1 {5 6}"), freed + "0");
}

// The script goes on in both.
TEST_F(CopyWords, TwinAnAgentInTheMiddleOfItsScript) {
    // The running script is copied along with its place, so both agents write 1 and 2 although
    // only one was started.
    Install(1000, "inst seta ov00 twin ownr 0 testnote 1 wait 2 testnote 2");
    Start(agent, 1000);
    const AgentHandle twin = agent.variables[0].GetAgent();
    ASSERT_TRUE(twin.IsValid());
    for (int32_t tick = 0; tick < 5; ++tick) {
        Update(agent);
        Update(twin.AsAgent());
    }
    std::vector<int32_t> notes = TakeNotes();
    // Which agent writes first does not matter here, only that each note comes twice.
    std::ranges::sort(notes);
    EXPECT_EQ(notes, (std::vector<int32_t>{1, 1, 2, 2}));
}

TEST_F(CopyWords, KeepAgentsAsBlobs) {
    agent.PickUp(door);
    door.AsAgent().variables[0].SetAgent(handle);
    const std::string store = "tobl va00 targ ";
    Agent& first = Copy(door, store + "seta va99 frbl va00");
    // Unlike TWIN, TOBL leaves the original with its carrier.
    EXPECT_EQ(door.Get()->carrier, handle);
    EXPECT_NE(first.uniqueId, door.Get()->uniqueId);
    // The door is being carried when it is stored, but nobody carries the copy, so it starts out
    // as autonomous, or as floating if its attributes say so.
    EXPECT_EQ(first.movementStatus, Agent::Autonomous);
    EXPECT_EQ(first.GetPlane(0), 100);
    EXPECT_FALSE(first.variables[0].GetAgent().IsValid());
    door.AsAgent().attributes = Agent::Floatable;
    EXPECT_EQ(Copy(door, store + "seta va99 frbl va00").movementStatus, Agent::Floating);
    // Each FRBL makes another agent, so two from one blob are not equal. A TOBL that fails leaves
    // the variable alone, hence the 5.
    CheckFor(door, {{store + "doif frbl va00 ne frbl va00 outv 1 endi", "1"},
                    {"setv va00 5 tobl va00 null outv va00", Fail(RunError::NoAgent) + "5"}});
}

TEST_F(CopyWords, RefuseWhatHoldsNoAgent) {
    const int32_t before = Agent::GetLiveAgentCount();
    const std::string noBlob = Fail(RunError::NotABlob), damaged = Fail(RunError::DamagedBlob);
    CheckFor(handle, {{"targ frbl 5 targ frbl \"a\" targ frbl null", noBlob + noBlob + noBlob}});
    const ZELKVar genes = [] {
        ZELKVar variable;
        variable.SetBlob("");
        return variable;
    }();
    event = [&](ZELKMachine& machine) { machine.localVariables[0] = genes; };
    EXPECT_EQ(RunThrough("testevent 0 targ frbl va00"), damaged);
    // The first call sets the target; the second comes after TOBL and spoils the stored blob.
    event = [this](ZELKMachine& machine) {
        if (machine.targ.IsValid())
            Damage(machine);
        else
            machine.targ = door;
    };
    door.AsAgent().GetGenomeSlots().Set(0, "moniker");
    EXPECT_EQ(RunThrough("testevent 0 tobl va00 targ testevent 0 targ frbl va00"), damaged);
    // A refused blob must not leave a half-made agent behind.
    EXPECT_EQ(Agent::GetLiveAgentCount(), before);
}
