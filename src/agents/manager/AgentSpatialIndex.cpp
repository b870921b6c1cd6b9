/*
 * Keeps the cells up to date as agents come, move and go, and finds the cells around a point. Each
 * agent remembers the key of its cell and its slot there, so it can leave without a search. These
 * two must always match the cell's contents.
 */
#include "agents/manager/AgentSpatialIndex.h"

#include <cstdlib>

// Only the first character counts; unset or empty means on.
bool AgentSpatialIndex::ReadSwitch() {
    const char* const value = std::getenv("OZM_SIM_INDEX");
    return !value || value[0] != '0';
}

void AgentSpatialIndex::AddAgent(Agent& agent) {
    if (agent.indexEntry.isIndexed) return;
    agent.indexEntry.isIndexed = true;
    agent.indexEntry.serial = nextSerial++;
    EnterCell(agent);
    ++agentCount;
}

void AgentSpatialIndex::RemoveAgent(Agent& agent) {
    if (!agent.indexEntry.isIndexed) return;
    LeaveCell(agent);
    agent.indexEntry.isIndexed = false;
    --agentCount;
}

// Serial and agent count stay as they are, so a move does not change the order of search results.
void AgentSpatialIndex::ChangeCell(Agent& agent) {
    LeaveCell(agent);
    EnterCell(agent);
}

void AgentSpatialIndex::EnterCell(Agent& agent) {
    const Classifier& kind = agent.GetClassifier();
    const uint64_t key = GetCellKey(agent);
    auto found = cells.find(key);
    if (found == cells.end()) {
        if (spareCell.empty()) {
            found = cells.try_emplace(key).first;
        } else {
            // The emptied cell is used again under a new key, which saves an allocation. The key
            // was just found missing, so the insertion succeeds.
            spareCell.key() = key;
            found = cells.insert(std::move(spareCell)).position;
        }
    }
    Cell& cell = found->second;
    agent.indexEntry.cell = key;
    agent.indexEntry.slot = int32_t(cell.size());
    cell.push_back({&agent, kind.Family(), kind.Genus(), kind.Species()});
}

void AgentSpatialIndex::LeaveCell(const Agent& agent) {
    const auto found = cells.find(agent.indexEntry.cell);
    Cell& cell = found->second;
    Entry& gap = cell[size_t(agent.indexEntry.slot)];
    // The last entry fills the gap and its agent learns the new slot: A, B, C without A becomes C,
    // B. If the leaving agent is the last, it is copied onto itself and then dropped.
    gap = cell.back();
    gap.agent->indexEntry.slot = agent.indexEntry.slot;
    cell.pop_back();
    if (cell.empty()) spareCell = cells.extract(found);
}

bool AgentSpatialIndex::FindCells(Vector2 centre, float range, std::vector<const Cell*>& found) const {
    found.clear();
    const float reach = std::fabs(range) + 1;
    const Vector2 first = {centre.x - reach, centre.y - reach};
    const Vector2 last = {centre.x + reach, centre.y + reach};
    for (const float coordinate : {first.x, first.y, last.x, last.y})
        if (std::isnan(coordinate)) return false;
    const int64_t firstColumn = GetCellNumber(first.x);
    const int64_t lastColumn = GetCellNumber(last.x);
    const int64_t firstRow = GetCellNumber(first.y);
    const int64_t lastRow = GetCellNumber(last.y);
    // With more cells than agents, asking all agents is less work. Range 500 around (1000, 1000)
    // spans columns and rows 1 to 5, so 25 cells.
    if ((lastColumn - firstColumn + 1) * (lastRow - firstRow + 1) > agentCount) return false;
    for (int64_t row = firstRow; row <= lastRow; ++row)
        for (int64_t column = firstColumn; column <= lastColumn; ++column)
            if (const Cell* const cell = FindCell(MakeCellKey(int32_t(column), int32_t(row)))) found.push_back(cell);
    return true;
}
