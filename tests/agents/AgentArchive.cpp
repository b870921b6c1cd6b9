/*
 * Stores agents in an archive and checks what comes back. Save turns an agent into bytes, Load
 * turns bytes into a new agent, and Copy joins the two for the archive version asked for.
 * FillFields gives the fields values that differ from those of a new agent, so that a dropped or
 * exchanged field shows. Tests that read an agent back end the copy themselves with MakeGarbage,
 * while one test takes the way through a whole saved world.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "agents/AgentTransfer.h"
#include "agents/manager/AgentManager.h"
#include "creature/genome/GenomeSlots.h"
#include "creature/language/Voice.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "tests/agents/AgentTest.h"
#include "tests/persistence/ArchiveObjects.h"

using testing::ElementsAre;

namespace {

// Works on bytes in memory. Save and Load both set CloneAlone, and the mode has to stay the same
// at both ends.
class AgentArchive : public AgentTest {
  protected:
    static std::string Save(const Agent& saved, int32_t version = QuillarksArchive::CurrentVersion) {
        std::ostringstream stream;
        QuillarksArchive archive(stream, version);
        archive.SetCloneMode(QuillarksArchive::CloneAlone);
        archive.WriteObject(&saved);
        // The archive outlives the return expression, so without an explicit Close the string
        // would be taken while the archive is still open.
        archive.Close();
        return stream.str();
    }
    // Gives the one agent that was stored. On damaged bytes it throws BasicException, after the
    // agents already read have been discarded, so a test may go on after a failure.
    static AgentHandle Load(const std::string& bytes) {
        std::istringstream stream(bytes);
        QuillarksArchive archive(stream);
        archive.SetCloneMode(QuillarksArchive::CloneAlone);
        AgentHandle read;
        // Damaged archives hold others as well, or end within an agent.
        const auto discardAllBut = [&archive](const AgentHandle& kept) {
            // Agents that were read without being the wanted one have no other owner here. A found
            // handle that reads as null equals an empty one.
            for (const AgentHandle& found : AgentManager::GetAgentsRead(archive))
                if (!(found == kept)) DiscardAgent(found);
        };
        try {
            archive.Read(read);
        } catch (const BasicException&) {
            // An empty handle equals no living agent, so everything that was read goes before the
            // exception travels on.
            discardAllBut({});
            throw;
        }
        discardAllBut(read);
        return read;
    }
    AgentHandle Copy(int32_t version = QuillarksArchive::CurrentVersion) { return Load(Save(agent, version)); }

    // Every stored field of the agent has a value of its own that it has not at first.
    void FillFields();
};

// Numbers are handed out in one run over all groups: updateCount gets 101, spritesPerRotation as
// the 18th gets 118, and the floats go on from there as halves, width with 119 / 2 = 59.5. Halves
// are exact in a float, so they can be compared without tolerance.
void AgentArchive::FillFields() {
    int32_t next = 100;
    const auto number = [&next] { return ++next; };
    for (int32_t* const field :
         {&agent.updateCount, &agent.timerCounter, &agent.timerRate, &agent.clickAction, &agent.elasticity,
          &agent.friction, &agent.aerodynamics, &agent.permeability, &agent.lastWall, &agent.clickIndex,
          &agent.clickMessages[0], &agent.clickMessages[1], &agent.clickMessages[2], &agent.category,
          &agent.soundAttenuation, &agent.threat, &agent.motion.rotationCount, &agent.motion.spritesPerRotation})
        *field = number();
    for (float* const field :
         {&agent.width, &agent.height, &agent.previousWidth, &agent.previousHeight, &agent.range, &agent.gravity,
          &agent.frictionFactor, &agent.elasticityFactor, &agent.aerodynamicFactor, &agent.soundRangeMultiple,
          &agent.coreWidth, &agent.coreHeight, &agent.motion.sidewaysVelocity, &agent.motion.forwardVelocity,
          &agent.motion.presenceRadius, &agent.motion.angularDamping, &agent.motion.sidewaysDamping,
          &agent.motion.forwardDamping})
        *field = float(number()) / 2;
    for (Vector2* const field :
         {&agent.position, &agent.floatOffset, &agent.velocity, &agent.corePosition, &agent.motion.presenceCentre})
        *field = {float(number()), float(number())};
    for (bool* const field : {&agent.showsBoundingBox, &agent.resting, &agent.unplaced, &agent.halted,
                              &agent.hasDebugLines, &agent.mirrored, &agent.flipped, &agent.soundLoops, &agent.kept,
                              &agent.showsCore, &agent.floatsWithCamera, &agent.held})
        *field = true;
    // Running is already set in a new agent, so here false is the telling value.
    agent.running = agent.onFloor = agent.preciseHit = false;
    agent.attributes = Agent::Carryable | Agent::Mouseable;
    agent.permissions = Agent::MayHit;
    agent.inputMask = 5;
    // Replaces the 110 that the first loop gave it, so it has to stay below that loop.
    agent.clickIndex = 2;
    agent.boundingBoxColour = {9, 8, 7};
    agent.pickUpPoints = {{1, 2}, {-1, -1}};
    agent.carryPoints = {{3, 4}};
    agent.coreRectangle = {1, 2, 3, 4};
    agent.requestedEmission = {25, 0.5f, false};
    agent.emissionState = Agent::EmissionState::Emitting;
    agent.variables[0].SetString("first");
    // Points to the agent itself, as the owner of the port below does, to show whether such
    // references are turned towards the copy.
    agent.variables[99].SetAgent(handle);
    agent.namedVariables[ZELKVar("name")].SetFloat(1.5f);
    agent.GetGenomeSlots().Restore({"001-abcd", ""});
    agent.soundName = "waterfall";
    agent.motion.facing.Set(1);
    agent.motion.angularVelocity.Set(2);
    agent.motion.viewArc.Set(3);
    agent.ports.SetInput(1, std::make_unique<InputPort>(handle, "in", "", Vector2{1, 2}, 1000));
}

TEST_F(AgentArchive, GivesBackWhatWasStored) {
    FillFields();
    const AgentHandle read = Copy();
    ASSERT_TRUE(read.IsValid());
    // The same bytes tell that every field is the same; a few are looked at, in case one is never written.
    EXPECT_EQ(Save(read.AsAgent()), Save(agent));
    const Agent& copy = read.AsAgent();
    EXPECT_EQ(copy.GetClassifier(), agent.GetClassifier());
    EXPECT_EQ(copy.kindFlags, agent.kindFlags);
    // A reference to the stored agent itself must lead to the copy, not back to the original.
    EXPECT_TRUE(copy.variables[99].GetAgent() == read);
    EXPECT_TRUE(copy.ports.GetInput(1)->owner == read);
    EXPECT_EQ(copy.soundRangeMultiple, agent.soundRangeMultiple);
    EXPECT_EQ(copy.genomeSlots->Get(0), "001-abcd");
    EXPECT_EQ(copy.coreRectangle, agent.coreRectangle);
    read.AsAgent().MakeGarbage();
}

// They would come back as NULL.
TEST_F(AgentArchive, ForgetsNamesThatHaveDied) {
    const AgentHandle other = AddAgent({2, 3, 5}).GetSelfHandle();
    // One name is about to die and one is the agent's own handle, so exactly one of the two
    // entries may survive.
    for (const AgentHandle& name : {other, handle}) agent.namedVariables[ZELKVar(name)].SetInteger(5);
    GetAgentManager().KillAgent(other);
    const AgentHandle read = Copy();
    // The size is asked first, since looking up a missing name with the brackets adds an entry.
    EXPECT_EQ(read.AsAgent().namedVariables.size(), 1u);
    EXPECT_EQ(read.AsAgent().namedVariables[ZELKVar(read)].GetInteger(), 5);
    read.AsAgent().MakeGarbage();
}

TEST_F(AgentArchive, OldVersionsHoldLess) {
    FillFields();
    // A short name with a capital: the compatible version gives it back as "rain", while the
    // longer "waterfall" comes back empty from the version used further down.
    agent.soundName = "Rain";
    const AgentHandle old = Copy(QuillarksArchive::CompatibleVersion);
    const Agent& copy = old.AsAgent();
    // FillFields had set this to false. The compatible version does not hold the field, so the
    // reader's own default appears; the later version below does give back false.
    EXPECT_TRUE(copy.onFloor);
    EXPECT_FALSE(copy.floatsWithCamera || copy.held);
    EXPECT_EQ(copy.soundAttenuation, 0);
    EXPECT_EQ(copy.threat, 0);
    EXPECT_EQ(copy.soundRangeMultiple, 1);
    EXPECT_EQ(copy.requestedEmission.property, -1);
    EXPECT_EQ(copy.soundName, "rain");
    EXPECT_EQ(copy.category, agent.category);
    old.AsAgent().MakeGarbage();

    agent.soundName = "waterfall";
    const AgentHandle newer = Copy(Since::FloorContact);
    EXPECT_EQ(newer.AsAgent().soundName, "");
    EXPECT_FALSE(newer.AsAgent().onFloor);
    EXPECT_EQ(newer.AsAgent().requestedEmission.property, 25);
    newer.AsAgent().MakeGarbage();
}

// A field that is stored without asking for the version of the archive makes every earlier world unreadable.
TEST_F(AgentArchive, KeepsTheFormOfEveryVersion) {
    // Measured after unpacking, because a packed size depends on the content as well. The agent is
    // as the fixture makes it, without FillFields, so a change to the fixture's agent can move
    // these numbers too.
    const std::pair<int32_t, size_t> sizes[] = {{QuillarksArchive::CompatibleVersion, 3584}, {Since::SoundRange, 3608}};
    for (const auto& [version, size] : sizes) EXPECT_EQ(UnpackArchive(Save(agent, version)).size(), size) << version;
}

// Exports are in the compatible version unless the agent says that it needs more. Whatever is stored here is changed,
// one after the other: a new field is among them without being named.
TEST_F(AgentArchive, KnowsWhatTheCompatibleVersionLeavesOut) {
    const std::string whole = Save(agent), compatible = Save(agent, QuillarksArchive::CompatibleVersion);
    std::string payload = UnpackArchive(whole);
    int32_t lostCount = 0;
    // Flips the lowest bit of one byte at a time, leaving out the first int32_t. Many changed
    // payloads cannot be read or change nothing that is stored again; those are passed over.
    for (size_t place = sizeof(int32_t); place < payload.size(); ++place) {
        payload[place] ^= 1;
        AgentHandle changed;
        try {
            changed = Load(PackArchive(payload));
        } catch (const BasicException&) {
        }
        // The same flip again restores the byte, after success and failure alike, so that each
        // round differs from the whole in a single byte.
        payload[place] ^= 1;
        if (!changed.IsValid()) continue;
        Agent& copy = changed.AsAgent();
        copy.onFloor = agent.onFloor;  // found out anew wherever it comes to
        // The change shows in the full form but not in the compatible one, so an export in the
        // latter would lose it.
        if (Save(copy) != whole && Save(copy, QuillarksArchive::CompatibleVersion) == compatible) {
            ++lostCount;
            EXPECT_TRUE(copy.NeedsExtendedFormat()) << "lost: what stands at " << place << " of " << payload.size();
        }
        copy.MakeGarbage();
    }
    // Without this the test would also pass if no change had ever reached the comparison.
    EXPECT_GT(lostCount, 0);
}

TEST_F(AgentArchive, ScriptsGoOnWhereTheyWaited) {
    Install(1000, "testnote 1 wait 5 testnote 2");
    Start(agent, 1000);
    Update(agent);
    const AgentHandle read = Copy();
    // The original waits in the same script. Once it is stopped, the note 2 can only come from the
    // copy.
    agent.StopAllScripts();
    ASSERT_TRUE(read.AsAgent().IsRunningScript());
    for (int tick = 0; tick < 8; ++tick) Update(read.AsAgent());
    EXPECT_THAT(TakeNotes(), ElementsAre(1, 2));
    EXPECT_FALSE(read.AsAgent().IsRunningScript());
    read.AsAgent().MakeGarbage();
}

TEST_F(AgentArchive, ScriptsGoOnInALoadedWorld) {
    // The called script waits while its caller is unfinished, so both have to be stored. After the
    // 3, the caller reads ov05 of the agent kept in va01, which gives 4 only if that reference has
    // survived too.
    Install(1000, "inst testnote 1 seta va01 _p1_ call 1001 0 0 targ va01 testnote ov05");
    Install(1001, "testnote 2 wait 5 testnote 3");
    Agent& other = AddAgent({2, 3, 5});
    other.variables[5].SetInteger(4);
    agent.ExecuteScriptForEventFromAgent(1000, handle, ZELKVar(other.GetSelfHandle()), ZELKVar());
    Update(agent);
    // Loading puts other objects in place of these, so the agent is found again by its number.
    const uint32_t id = agent.uniqueId;
    ASSERT_TRUE(theWorld->Save());
    EXPECT_THAT(TakeNotes(), ElementsAre(1, 2));

    // Named with its class because the fixture's own Load, which takes bytes, hides it.
    ASSERT_TRUE(WorldTest::Load()) << loadError;
    Agent& loaded = GetAgentManager().FindByUniqueId(id).AsAgent();
    for (int tick = 0; tick < 10; ++tick) Update(loaded);
    EXPECT_THAT(TakeNotes(), ElementsAre(3, 4));
    EXPECT_FALSE(loaded.IsRunningScript());
}

TEST_F(AgentArchive, SmellsAreRegisteredAnew) {
    agent.requestedEmission = agent.appliedEmission = {6, 0.5f, true};
    agent.appliedEmissionRoom = 3;
    agent.emissionState = Agent::EmissionState::Emitting;
    const AgentHandle read = Copy();
    // The copy was never registered in room 3. It falls back from Emitting to ChangeRequested,
    // with no room, so that the emission is applied again.
    EXPECT_EQ(read.AsAgent().emissionState, Agent::EmissionState::ChangeRequested);
    EXPECT_FALSE(read.AsAgent().appliedEmission.isRegistered);
    EXPECT_EQ(read.AsAgent().appliedEmissionRoom, -1);
    read.AsAgent().MakeGarbage();
}

}  // namespace
