/*
 * Checks the functions through which words get at the target and owner of a machine. They must
 * throw when the agent is absent or dead, or of another kind than the word needs. GetError turns
 * what is thrown into a text, so that a table of cases can be compared.
 */
#include <gmock/gmock.h>

#include "script/commands/Handlers.h"
#include "tests/agents/AgentTest.h"

namespace {

// The tests that the functions of words share.
class Targets : public AgentTest {
  protected:
    template <typename Action>
    static std::string GetError(Action action) {
        try {
            action();
        } catch (const InvalidAgentHandle& error) {
            // The prefix tells the two exception types apart, so a right message thrown as the
            // wrong type still fails.
            return std::string("agent: ") + error.what();
        } catch (const ZELKMachineRunError& error) {
            return error.what();
        }
        return "";
    }

    ZELKMachine machine;
};

}  // namespace

TEST_F(Targets, MustLive) {
    const auto getErrors = [&] {
        return GetError([&] { GetTarget(machine); }) + "; " + GetError([&] { GetOwner(machine); });
    };
    const std::string missing =
        "agent: " + GetRunErrorText(RunError::NoTarget) + "; agent: " + GetRunErrorText(RunError::NoOwner);
    EXPECT_EQ(getErrors(), missing);
    machine.targ = machine.ownr = handle;
    EXPECT_EQ(&*GetTarget(machine), &agent);
    EXPECT_EQ(&*GetOwner(machine), &agent);
    GetAgentManager().KillAgent(handle);
    // A handle to a killed agent must give the same errors as an empty one.
    EXPECT_EQ(getErrors(), missing);
}

TEST_F(Targets, MustBeOfTheKindThatACommandNeeds) {
    machine.targ = handle;
    const struct {
        AgentKind kind;
        std::function<void()> get;
        std::string error;
    } cases[] = {
        {CompoundAgentKind, [&] { GetTargetCompound<Agent>(machine); }, GetRunErrorText(RunError::NotCompound)},
        {VehicleKind, [&] { GetTargetVehicle<Agent>(machine); }, GetRunErrorText(RunError::NotAVehicle)},
        {CreatureKind, [&] { GetTargetCreature<Agent>(machine); },
         "agent: " + GetRunErrorText(RunError::TargetNotACreature)},
    };
    for (const auto& [kind, get, error] : cases) {
        // The flags alone decide here: the same agent is refused without the flag and accepted
        // once it is added. The functions are asked for a plain Agent, so no real vehicle or
        // creature is needed.
        agent.kindFlags = AnyAgentKind;
        EXPECT_EQ(GetError(get), error);
        agent.kindFlags = AnyAgentKind | kind;
        EXPECT_EQ(GetError(get), "");
    }
}
