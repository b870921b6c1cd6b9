/*
 * Checks how the agent manager finds, numbers, walks and kills agents. The fixture keeps a handle
 * and an id for each agent it adds, and the tests compare results as positions in that list, which
 * stay readable when an agent has died. Find asks the manager in three ways and expects them to
 * agree. Other tests go around Add and register agents of their own, or feed the manager a stored
 * state.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "agents/manager/AgentSpatialIndex.h"
#include "persistence/QuillarksArchive.h"
#include "tests/world/WorldTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Agents are named by the order in which they were made, from 0.
class AgentRegistry : public WorldTest {
  protected:
    Agent& Add(const Classifier& kind, Vector2 position = {100, 100}) {
        Agent& agent = AddAgent(kind, position);
        agents.push_back(agent.GetSelfHandle());
        ids.push_back(agent.uniqueId);
        return agent;
    }
    // Ids are compared and not handles. An agent that Add did not make gets the number ids.size(),
    // which matches no expected list.
    std::vector<int> Number(const std::vector<AgentHandle>& found) const {
        std::vector<int> numbers;
        for (const AgentHandle& agent : found)
            numbers.push_back(int(std::ranges::find(ids, agent.AsAgent().uniqueId) - ids.begin()));
        return numbers;
    }
    std::vector<int> Find(const Classifier& query) const {
        std::vector<AgentHandle> found;
        manager.FindByClassifier(query, found);
        EXPECT_EQ(manager.CountByClassifier(query), found.size());
        // The last turn asks for one place too many and expects an empty handle.
        for (size_t place = 0; place <= found.size(); ++place)
            EXPECT_EQ(manager.GetByClassifier(query, place), place < found.size() ? found[place] : AgentHandle());
        return Number(found);
    }

    AgentManager& manager = GetAgentManager();
    std::vector<AgentHandle> agents;
    std::vector<uint32_t> ids;
};

}  // namespace

TEST_F(AgentRegistry, FindsAgentsByTheirKind) {
    constexpr int32_t highest = -1;  // the greatest of the unsigned numbers that a kind consists of
    for (const Classifier& kind : {Classifier(2, 3, 4), Classifier(3, 0, 0), Classifier(2, 3, 1), Classifier(2, 3, 4),
                                   Classifier(2, 1, 4), Classifier(4, 3, highest), Classifier(highest, 3, 1)})
        Add(kind);
    // A zero matches any number. With zeros only at the end, agents come sorted by kind and,
    // within one kind, oldest first: {2, 3, 0} gives 2 of species 1 before 0 and 3 of species 4. A
    // zero before a given number changes the order to newest first.
    const struct {
        Classifier query;
        std::vector<int> found;
    } cases[] = {
        {{2, 3, 4}, {0, 3}},
        {{2, 3, 0}, {2, 0, 3}},
        {{2, 0, 0}, {4, 2, 0, 3}},
        {{highest, 0, 0}, {6}},
        {{4, 3, highest}, {5}},
        {{0, 0, 0}, {4, 2, 0, 3, 1, 5, 6}},
        {{5, 0, 0}, {}},
        {{2, 4, 0}, {}},
        // The newest first.
        {{2, 0, 4}, {4, 3, 0}},
        {{0, 3, 0}, {6, 5, 3, 2, 0}},
        {{0, 3, 1}, {6, 2}},
        {{0, 0, 4}, {4, 3, 0}},
    };
    for (const auto& [query, found] : cases) EXPECT_EQ(Find(query), found) << query.Format();
}

TEST_F(AgentRegistry, FollowsKills) {
    for (int i = 0; i < 4; ++i) Add({2, 3, 4});
    manager.KillAgent(agents[2]);
    EXPECT_THAT(Find({2, 3, 4}), ElementsAre(0, 1, 3));
    EXPECT_FALSE(manager.FindByUniqueId(ids[2]).IsValid());
    EXPECT_TRUE(manager.FindByUniqueId(ids[3]) == agents[3]);
}

// Every order of kills and births during a walk: those who were there are met once, if they still live.
TEST_F(AgentRegistry, IsWalkedWhileAgentsComeAndGo) {
    for (int i = 0; i < 6; ++i) Add({2, 1, 1});
    std::vector<int> met;
    // The walk starts with the newest, 5, which kills 4 before its turn and adds 6, which is too
    // new to be met. Then 3 kills itself. Removals are flushed at each step, so the walk must not
    // lose its place when entries go.
    manager.ForEachAgent([&](Agent& agent) {
        const int number = Number({agent.GetSelfHandle()}).at(0);
        met.push_back(number);
        if (number == 5) {
            manager.KillAgent(agents[4]);
            Add({2, 1, 1});
        }
        if (number == 3) manager.KillAgent(agents[3]);
        manager.FlushRemovals();
    });
    EXPECT_THAT(met, ElementsAre(5, 3, 2, 1, 0));
    manager.FlushRemovals();
    EXPECT_THAT(Find({2, 1, 0}), ElementsAre(0, 1, 2, 5, 6));
}

TEST_F(AgentRegistry, GivesIdsThatNobodyHas) {
    const uint32_t first = Add({1, 1, 1}).uniqueId;
    const uint32_t second = Add({1, 1, 1}).uniqueId;
    EXPECT_EQ(second, first + 1);
    manager.KillAgent(agents[0]);
    // The first number is free by now but is not given out again.
    EXPECT_EQ(Add({1, 1, 1}).uniqueId, second + 1);
}

TEST_F(AgentRegistry, KnowsThreateningAgentsWhileTheyLive) {
    Agent& agent = *new Agent;
    agent.threat = 5;
    manager.RegisterAgent(agent.GetSelfHandle());
    const uint32_t id = agent.uniqueId;
    EXPECT_TRUE(manager.GetThreatSet().contains(id));
    manager.KillAgent(agent.GetSelfHandle());
    EXPECT_FALSE(manager.GetThreatSet().contains(id));
}

namespace {

// Writes down when it goes; somebody tries to kill it once more just then.
class Witness : public Agent {
  public:
    explicit Witness(std::string& kills, char sign) : kills(kills), sign(sign) {}
    void MakeGarbage() override {
        kills += sign;
        // If a kill under way could begin anew, the sign would be written more than once.
        GetAgentManager().KillAgent(GetSelfHandle());
        Agent::MakeGarbage();
    }

  private:
    std::string& kills;
    const char sign;
};

}  // namespace

TEST_F(AgentRegistry, KillsEveryAgentOnceAndThePointerLast) {
    std::string kills;
    Agent& pointer = *new Witness(kills, 'p');
    pointer.kindFlags |= PointerAgentKind;
    // The casts give the list one element type, without which it could not be deduced.
    for (Agent* const agent :
         {static_cast<Agent*>(new Witness(kills, 'a')), &pointer, static_cast<Agent*>(new Witness(kills, 'b'))})
        manager.RegisterAgent(agent->GetSelfHandle());
    manager.KillAllAgents();
    // The newest goes first, and the pointer waits for the end although it was registered before
    // b.
    EXPECT_EQ(kills, "bap");
    EXPECT_EQ(manager.CountByClassifier({}), 0);
    std::vector<const AgentSpatialIndex::Cell*> cells;
    EXPECT_FALSE(theAgentSpatialIndex.FindCells({100, 100}, 0, cells)) << "an agent is left that a cell could hold";
}

// The numbers of agents that have long gone are used again.
TEST_F(AgentRegistry, GivesNoAgentANumberThatMeansNone) {
    // The fourth stored field is the last number given out. After 0xFFFFFFFD comes 0xFFFFFFFE, but
    // from there the count skips 0xFFFFFFFF and 0 and goes on with 1. Killing the agents after
    // each round frees 1 for the next.
    for (const uint32_t last : {0xFFFFFFFD, 0xFFFFFFFE, 0xFFFFFFFF}) {
        std::ostringstream output;
        QuillarksArchive stored(output, QuillarksArchive::CurrentVersion);
        for (const uint32_t field : {0u, 0u, 0u, last, 0u}) stored.Write(field);
        stored.Close();
        std::istringstream input(output.str());
        QuillarksArchive archive(input);
        ASSERT_TRUE(manager.Read(archive));
        EXPECT_EQ(Add({2, 1, 1}).uniqueId, last == 0xFFFFFFFD ? 0xFFFFFFFE : 1);
        manager.KillAllAgents();
    }
}
