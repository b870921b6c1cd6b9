#pragma once

#include <cmath>
#include <cstdint>
#include <limits>
#include <unordered_map>
#include <vector>

#include "agents/Agent.h"
#include "common/Geometry.h"

// The agents of the world by place, in square cells, so that a search for those near a point does not ask all of them.
// Every move of an agent goes through UpdateAgent, and every change of its size.
class AgentSpatialIndex {
  public:
    // With a copy of the agent's kind, which searches compare.
    struct Entry {
        Agent* agent;
        int32_t family;
        int32_t genus;
        int32_t species;

        // 0 in the query stands for any value.
        bool Matches(const Classifier& query) const {
            return (query.Family() == 0 || query.Family() == family) &&
                   (query.Genus() == 0 || query.Genus() == genus) &&
                   (query.Species() == 0 || query.Species() == species);
        }
        // Grows with every agent that is added; moves do not change it.
        uint64_t GetSerial() const { return AgentSpatialIndex::GetSerial(*agent); }
    };
    using Cell = std::vector<Entry>;
    // How far an agent in a cell may reach from its centre. Larger ones are in no cell.
    static constexpr float LongestReach = 256;

    // OZM_SIM_INDEX=0 switches it off, and all searches walk all agents.
    bool IsEnabled() const { return enabled; }
    static uint64_t GetSerial(const Agent& agent) { return agent.indexEntry.serial; }

    void AddAgent(Agent& agent);
    void RemoveAgent(Agent& agent);
    void UpdateAgent(Agent& agent) {
        if (agent.indexEntry.isIndexed && GetCellKey(agent) != agent.indexEntry.cell) ChangeCell(agent);
    }

    // The cells of a square around the point that is at least that large, row by row; callers test the real distance.
    // False when they outnumber the agents, or a coordinate is not a number.
    bool FindCells(Vector2 centre, float range, std::vector<const Cell*>& found) const;
    // The few that every search has to ask: they are very large, their centre is not a number, or they float on the
    // screen and are in front of another place with each zoom. Null for none.
    const Cell* FindOddCell() const { return FindCell(OddCell); }

  private:
    static constexpr int32_t CellBits = 8;  // 256 pixels
    static constexpr uint64_t OddCell = 0x8000000080000000u;

    // What lies beyond the range of integers is in the outermost cells.
    static int32_t GetCellNumber(float coordinate) {
        constexpr float limit = 2147483648.0f;
        const float whole = std::floor(coordinate);
        const int32_t limited = whole < -limit   ? std::numeric_limits<int32_t>::min()
                                : whole >= limit ? std::numeric_limits<int32_t>::max()
                                                 : int32_t(whole);
        return limited >> CellBits;
    }
    static uint64_t MakeCellKey(int32_t column, int32_t row) {
        return uint64_t(uint32_t(column)) << 32 | uint32_t(row);
    }
    static uint64_t GetCellKey(const Agent& agent) {
        const OwnPoint centre = agent.GetCentre();
        const bool isOdd = agent.drawingLayer != 0 || std::isnan(centre.x) || std::isnan(centre.y) ||
                           agent.GetWidth() > 2 * LongestReach || agent.GetHeight() > 2 * LongestReach;
        return isOdd ? OddCell : MakeCellKey(GetCellNumber(centre.x), GetCellNumber(centre.y));
    }
    const Cell* FindCell(uint64_t key) const {
        const auto found = cells.find(key);
        return found == cells.end() ? nullptr : &found->second;
    }
    void ChangeCell(Agent& agent);
    void EnterCell(Agent& agent);
    void LeaveCell(const Agent& agent);

    std::unordered_map<uint64_t, Cell> cells;  // none of them is empty
    decltype(cells)::node_type spareCell;      // the last one that was, for an agent that moves on
    uint64_t nextSerial = 1;
    int64_t agentCount = 0;
    const bool enabled = ReadSwitch();

    static bool ReadSwitch();
};

inline AgentSpatialIndex theAgentSpatialIndex;
