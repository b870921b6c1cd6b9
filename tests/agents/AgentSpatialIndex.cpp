/*
 * Checks that the index files agents under square cells of the map, finds the cells around a
 * point, and follows agents that move or are killed. The helpers fill the global index and join
 * the cells of one search into a plain list, so that tests can compare agents and their order. A
 * search can also refuse, and then gives no cells to go by.
 */
#include "agents/manager/AgentSpatialIndex.h"

#include <gmock/gmock.h>

#include <limits>

#include "tests/world/WorldTest.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

constexpr float notANumber = std::numeric_limits<float>::quiet_NaN();
constexpr float endless = std::numeric_limits<float>::infinity();

class SpatialIndex : public WorldTest {
  protected:
    static Agent& AddAt(Vector2 centre) { return AddAgent({2, 1, 1}, centre); }
    static void Move(Agent& agent, Vector2 centre) {
        agent.position = centre;
        theAgentSpatialIndex.UpdateAgent(agent);
    }
    // Takes whole cells without looking at distances, so what it returns can lie well outside the
    // range.
    static std::vector<Agent*> FindNearby(Vector2 centre, float range) {
        std::vector<const AgentSpatialIndex::Cell*> cells;
        EXPECT_TRUE(theAgentSpatialIndex.FindCells(centre, range, cells));
        std::vector<Agent*> found;
        for (const AgentSpatialIndex::Cell* const cell : cells)
            for (const AgentSpatialIndex::Entry& entry : *cell) found.push_back(entry.agent);
        return found;
    }
    // Enough of them far away for searches to go by cells.
    static void AddCrowd() {
        for (int i = 0; i < 100; ++i) AddAt({100'000, 100'000});
    }
};

}  // namespace

TEST_F(SpatialIndex, FindsAgentsInTheCellsAroundAPoint) {
    AddCrowd();
    Agent& left = AddAt({-0.5f, -0.5f});
    Agent& first = AddAt({0, 255.9f});
    Agent& last = AddAt({255.9f, 0});
    Agent& next = AddAt({256, 0});
    // Cells have borders at 0 and 256: 255.9 still belongs to the cell of the point, 256 and -0.5
    // do not.
    EXPECT_THAT(FindNearby({100, 100}, 10), ElementsAre(&first, &last));
    EXPECT_THAT(FindNearby({300, 100}, -10), ElementsAre(&next));
    // From 0.5 to 2.5 is all one cell, yet the agent at -0.5 must be found: the search reaches a
    // little beyond its range.
    EXPECT_THAT(FindNearby({1.5f, 1.5f}, 1), ElementsAre(&left, &first, &last));

    Move(first, {10, 10});
    EXPECT_THAT(FindNearby({100, 100}, 10), ElementsAre(&first, &last));
    Move(first, {300, 10});
    EXPECT_THAT(FindNearby({100, 100}, 10), ElementsAre(&last));
    EXPECT_THAT(FindNearby({300, 100}, 10), ElementsAre(&next, &first));
    GetAgentManager().KillAgent(next.GetSelfHandle());
    EXPECT_THAT(FindNearby({300, 100}, 10), ElementsAre(&first));
    GetAgentManager().KillAgent(first.GetSelfHandle());
    EXPECT_THAT(FindNearby({300, 100}, 10), IsEmpty());
}

TEST_F(SpatialIndex, SaysWhereCellsAreNoHelp) {
    Agent& near = AddAt({0, 0});
    Agent& odd = AddAt({notANumber, 5});
    AddAt({endless, -endless});
    std::vector<const AgentSpatialIndex::Cell*> cells;
    // The first is too wide for three agents: from -1000 to 1000 there are 8 x 8 cells. The others
    // have no finite set of cells.
    for (const auto& [centre, range] : {std::pair<Vector2, float>{{0, 0}, 1000},
                                        {{0, 0}, notANumber},
                                        {{notANumber, 0}, 1},
                                        {{0, 0}, endless},
                                        {{endless, 0}, endless}})
        EXPECT_FALSE(theAgentSpatialIndex.FindCells(centre, range, cells)) << centre.x << " " << range;
    // Only the place that is not a number counts as odd, not the one at infinity.
    ASSERT_EQ(theAgentSpatialIndex.FindOddCell()->size(), 1);
    EXPECT_EQ(theAgentSpatialIndex.FindOddCell()->at(0).agent, &odd);
    Move(odd, {5, 5});
    EXPECT_EQ(theAgentSpatialIndex.FindOddCell(), nullptr);
    // As long as there are as many agents as cells.
    EXPECT_THAT(FindNearby({100, 100}, 10), UnorderedElementsAre(&near, &odd));
}

TEST_F(SpatialIndex, KeepsTheOrderOfAgentsThatMove) {
    Agent& first = AddAt({0, 0});
    Agent& second = AddAt({0, 0});
    Move(first, {1000, 0});
    Move(first, {0, 0});
    // Added again, it must keep its one entry and its old serial.
    theAgentSpatialIndex.AddAgent(first);
    std::vector<const AgentSpatialIndex::Cell*> cells;
    ASSERT_TRUE(theAgentSpatialIndex.FindCells({100, 100}, 0, cells));
    ASSERT_EQ(cells.at(0)->size(), 2);
    // The cell lists agents as they arrived, so the one that came back is last. Its lower serial
    // still tells that it is the older one.
    EXPECT_EQ(cells[0]->at(0).agent, &second);
    EXPECT_LT(cells[0]->at(1).GetSerial(), cells[0]->at(0).GetSerial());
}
