/*
 * Spreads one emission of one property from a room into the rooms around it, in one of three ways.
 * EmitNavigableProperty chooses: a flood level by level for the super-navigable properties,
 * otherwise the classic recursion, which adds up the shares of different ways to a room, or the
 * visited one, which gives a room one share. Each run is an Emission with a number of its own,
 * stamped on the rooms it reaches. A classic run that uses up its budget is undone and replaced by
 * a visited one. In comparison mode both recursions start from the same values, and
 * ReportEmissionComparison prints what was gathered.
 */
#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <limits>

#include "common/Catalogue.h"
#include "common/ConfigFile.h"
#include "common/Format.h"
#include "common/Numbers.h"
#include "world/map/Map.h"

// Navigable properties lead creatures to places: what an agent emits is spread through the rooms around it at once,
// less and less with the distance. All ways of spreading are linear, so that the negated amount takes an emission back.

static constexpr int32_t spreadDepth = 30;

// The configuration is read at the first call only. The reference leads to the one shared object,
// so a change made through it holds from the next emission on.
EmissionSettings& Map::GetEmissionSettings() {
    static EmissionSettings settings = [] {
        int32_t classic = 0;
        int32_t compare = 0;
        UserConfig().GetInteger("ClassicCAEmission", classic);
        UserConfig().GetInteger("CAComparisonMode", compare);
        return EmissionSettings{classic != 0, compare != 0};
    }();
    return settings;
}

// Few games have such properties, and the tag may come with a package later on.
static bool IsSuperNavigable(int32_t property) {
    static constexpr const char* tag = "Super-Navigable CA Indices";
    static std::array<bool, Room::PropertyCount> flags{};
    static bool isRead = false;
    // As long as the tag is missing, each call asks the catalogue again. Once the tag has been
    // read the flags stay as they are.
    if (!isRead && theCatalogue.HasTag(tag)) {
        for (int32_t i = 0; i < theCatalogue.GetCount(tag); ++i) {
            const int32_t index = ReadInteger(theCatalogue.GetText(tag, i));
            if (index >= 0 && index < Room::PropertyCount) flags[index] = true;
        }
        isRead = true;
    }
    // No range check is needed here: the caller has already got rates for this index, and
    // GetPropertyRates gives null for an index out of range.
    return flags[property];
}

namespace {

// One emission of one property.
class Emission {
  public:
    Emission(const Map& map, int32_t property, uint64_t mark) : map(map), property(property), mark(mark) {}

    void Flood(Room& start, float amount, std::vector<Room*>& level, std::vector<Room*>& nextLevel);
    void SpreadClassic(Room& start, float amount, int32_t depth, const Link* arrival);
    // Neighbours that are linked as well may have more ways between them than anybody can wait for.
    bool IsExhausted() const { return roomsLeft <= 0; }
    void TakeBack() const;  // what it has added by then
    void SpreadVisited(Room& start, float amount, int32_t depth, const Link* arrival);

  private:
    float Diffusion(const Room& room) const { return map.GetPropertyRates(room.type, property)->diffusion; }
    // Strength counts in percent, and the diffusion of both rooms weakens the amount. 10 sent
    // through a link of strength 50 between rooms of diffusion 0.8 and 0.5 arrives as 10 * 0.8 *
    // 0.5 * 50 * 0.01 = 2.
    float Share(const Room& from, const Room& to, float amount, int32_t strength) const {
        return amount * Diffusion(from) * Diffusion(to) * float(strength) * 0.01f;
    }
    void Add(Room& room, float amount) const;
    void AddClassic(Room& room, float amount);
    // Every run takes a new number, so marks left by earlier runs count as unmarked and never have
    // to be cleared.
    bool IsMarked(const Room& room) const { return room.emissionMark == mark; }
    // The next room along the floor; null at a closed door or where the floor ends.
    static const Door* FindWayOn(const Room& room, RoomSide side) {
        const Door* const door = room.floorDoors[side];
        return door && door->permeability != 0 ? door : nullptr;
    }
    Room* GetRoomBehind(const Door& door, RoomSide side) const {
        return map.GetRoom(side == LeftSide ? door.firstRoomId : door.secondRoomId);
    }
    void WalkClassic(Room& start, float amount, int32_t depth, const Link* arrival, RoomSide side);
    void WalkVisited(Room& start, float amount, int32_t depth, const Link* arrival, RoomSide side);

    const Map& map;
    const int32_t property;
    const uint64_t mark;
    int32_t roomsLeft = 100'000;  // for the classic way; no map that is fit for it needs as many
};

}  // namespace

// Creatures follow the faintest smell: none may be left by a rounding when all that has been emitted is taken back. And
// infinity could never be taken back.
void Emission::Add(Room& room, float amount) const {
    if (!std::isfinite(amount)) return;
    RoomProperty& smell = room.properties[property];
    // For navigable properties pendingEmission holds what the float could not. With 16777216 in
    // the room, adding 1 leaves the value unchanged and keeps 1 here; adding -1 later then gives
    // exactly 16777216 again, with no remainder.
    const double sum = double(smell.value) + smell.pendingEmission + amount;
    smell.value = float(sum);
    // Once the value is infinite, the remainder would be infinite too, with the opposite sign, and
    // the next sum would not be a number.
    smell.pendingEmission = std::isfinite(smell.value) ? float(sum - smell.value) : 0;
}

// Room by room through all links and doors, each room once.
void Emission::Flood(Room& start, float amount, std::vector<Room*>& level, std::vector<Room*>& nextLevel) {
    start.emissionMark = mark;
    start.floodAmount = amount;
    level.assign(1, &start);
    for (int32_t depth = 1; depth <= spreadDepth && !level.empty(); ++depth) {
        nextLevel.clear();
        // Rooms are taken from the back, links before doors. This order decides which neighbour's
        // share a room gets when several of the same level lead to it, so it affects the values.
        for (size_t i = level.size(); i-- > 0;) {
            Room& room = *level[i];
            Add(room, room.floodAmount);
            // Rooms of the last level still get their amount but pass nothing on. The start is
            // level 1, so the flood ends 29 steps away from it.
            if (depth == spreadDepth) continue;
            const auto pass = [&](int32_t otherId, int32_t strength) {
                Room* const other = map.GetRoom(otherId);
                if (!other || IsMarked(*other)) return;
                // Marked when it is put on the list, not when its turn comes; otherwise a second
                // room of this level could list it again and overwrite its floodAmount.
                other->emissionMark = mark;
                other->floodAmount = Share(room, *other, room.floodAmount, strength);
                nextLevel.push_back(other);
            };
            for (const Link* const link : room.links) pass(link->GetOtherRoomId(room.id), link->strength);
            for (const Door* const door : room.doors) pass(door->GetOtherRoomId(room.id), door->permeability);
        }
        level.swap(nextLevel);
    }
}

void Emission::AddClassic(Room& room, float amount) {
    // The record is saved only before the first addition of this run. Saving it at a later visit
    // would keep part of the emission in what TakeBack restores.
    if (!IsMarked(room)) {
        room.emissionMark = mark;
        room.smellBefore = room.properties[property];
    }
    Add(room, amount);
    // Counts additions, not different rooms: a room reached by three ways costs three.
    --roomsLeft;
}

void Emission::TakeBack() const {
    // Works only while the rooms still carry the mark of this run, so it has to come before
    // another emission. The whole record is restored, including the rounding remainder.
    for (const int32_t id : map.GetRoomIds()) {
        Room& room = *map.GetRoom(id);
        if (IsMarked(room)) room.properties[property] = room.smellBefore;
    }
}

// Through the links and along the floor to both sides, whether the rooms were reached before or not.
void Emission::SpreadClassic(Room& start, float amount, int32_t depth, const Link* arrival) {
    if (IsExhausted()) return;
    AddClassic(start, amount);
    if (depth == 0) return;
    for (const Link* const link : start.links) {
        // Only the very link it came through is barred. A second link between the same two rooms
        // is still followed, and so are longer ways back.
        Room* const other = link == arrival ? nullptr : map.GetRoom(link->GetOtherRoomId(start.id));
        if (other) SpreadClassic(*other, Share(start, *other, amount, link->strength), depth - 1, link);
    }
    WalkClassic(start, amount, depth, arrival, LeftSide);
    WalkClassic(start, amount, depth, arrival, RightSide);
}

void Emission::WalkClassic(Room& start, float amount, int32_t depth, const Link* arrival, RoomSide side) {
    const MetaRoom* const metaRoom = map.GetMetaRoom(start.metaRoomId);
    const bool wraps = metaRoom && metaRoom->wraps;
    std::array<const Room*, spreadDepth + 1> walked;  // only where the floor may lead back to its beginning
    size_t walkedCount = 0;
    const Room* room = &start;
    // Each step along the floor uses up one of the depth. The first room of a walk with depth 30
    // has 29 left and hands these 29 on through its links.
    for (int32_t left = depth - 1; left >= 0 && !IsExhausted(); --left) {
        const Door* const door = FindWayOn(*room, side);
        Room* const next = door ? GetRoomBehind(*door, side) : nullptr;
        if (!next) return;
        if (wraps) {
            // At most 30 rooms are entered here, one for each step, so the array suffices. In a
            // ring of A, B and C the walk from A reaches B and C and stops when A comes up again,
            // so that A gets nothing from its own walk.
            walked[walkedCount++] = room;
            if (std::find(walked.begin(), walked.begin() + walkedCount, next) != walked.begin() + walkedCount) return;
        }
        amount = Share(*room, *next, amount, door->permeability);
        AddClassic(*next, amount);
        for (const Link* const link : next->links) {
            if (left == 0) break;
            Room* const other = link == arrival ? nullptr : map.GetRoom(link->GetOtherRoomId(next->id));
            if (other) SpreadClassic(*other, Share(*room, *other, amount, link->strength), left, link);
        }
        room = next;
    }
}

// The same ways, but each room gets a share only once.
void Emission::SpreadVisited(Room& start, float amount, int32_t depth, const Link* arrival) {
    // This also bounds the work: only a room not reached before leads to further calls, so this
    // way needs no budget. The search goes deep first, so a room keeps the share of the first way
    // that finds it, which need not be the shortest.
    if (IsMarked(start)) return;
    start.emissionMark = mark;
    Add(start, amount);
    if (depth == 0) return;
    for (const Link* const link : start.links) {
        Room* const other = link == arrival ? nullptr : map.GetRoom(link->GetOtherRoomId(start.id));
        if (other) SpreadVisited(*other, Share(start, *other, amount, link->strength), depth - 1, link);
    }
    WalkVisited(start, amount, depth, arrival, LeftSide);
    WalkVisited(start, amount, depth, arrival, RightSide);
}

void Emission::WalkVisited(Room& start, float amount, int32_t depth, const Link* arrival, RoomSide side) {
    const Room* room = &start;
    for (int32_t left = depth; left > 0; --left) {
        const Door* const door = FindWayOn(*room, side);
        Room* const next = door ? GetRoomBehind(*door, side) : nullptr;
        if (!next) return;
        amount = Share(*room, *next, amount, door->permeability);
        // A room that already has its share is still walked through: the amount goes on shrinking,
        // and rooms behind it can be reached. A wrapping floor needs no list of walked rooms,
        // because the depth ends the walk and the marks prevent a second share.
        if (!IsMarked(*next)) {
            next->emissionMark = mark;
            Add(*next, amount);
        }
        if (left == 1) return;
        for (const Link* const link : next->links) {
            Room* const other = link == arrival ? nullptr : map.GetRoom(link->GetOtherRoomId(next->id));
            if (other) SpreadVisited(*other, Share(*room, *other, amount, link->strength), left - 1, link);
        }
        room = next;
    }
}

void Map::EmitNavigableProperty(int32_t roomId, int32_t index, float amount) {
    Room* const room = GetRoom(roomId);
    const PropertyRates* const rate = room ? GetPropertyRates(room->type, index) : nullptr;
    if (!rate) return;
    // ReadPropertyWithoutOwnEmission subtracts the own amount with the same factor of 10, so the
    // two have to change together. A negated amount cancels an earlier one only if rates,
    // connections and the way of spreading are the same as then.
    const float strength = rate->gain * amount * 10;
    const EmissionSettings& settings = GetEmissionSettings();
    // Comes before the settings, so these properties are always flooded and never take part in the
    // comparison.
    if (IsSuperNavigable(index)) {
        Pool<FloodLevels>::Loan levels(floodLevels);
        Emission(*this, index, ++emissionMark).Flood(*room, strength, levels->present, levels->next);
    } else if (settings.compare) {
        CompareEmissions(*room, index, strength);
    } else {
        if (settings.classic) {
            Emission emission(*this, index, ++emissionMark);
            emission.SpreadClassic(*room, strength, spreadDepth, nullptr);
            // Spending the last of the budget on the very last room counts as exhausted as well;
            // the visited way then gives the result.
            if (!emission.IsExhausted()) return;
            emission.TakeBack();
        }
        // The new mark is essential after a classic run was taken back: its rooms still carry the
        // old one and would be skipped as visited.
        Emission(*this, index, ++emissionMark).SpreadVisited(*room, strength, spreadDepth, nullptr);
    }
}

namespace {

struct VariantStatistics {
    int64_t calls = 0;
    int64_t microseconds = 0;
    int64_t rooms = 0;
    // Starts at the greatest number so that the first time measured replaces it. Until then it is
    // no real time, and ReportVariant prints 0 instead.
    int64_t shortest = std::numeric_limits<int64_t>::max();
    int64_t longest = 0;

    void Add(int64_t time, int64_t changedRooms) {
        ++calls;
        microseconds += time;
        rooms += changedRooms;
        shortest = std::min(shortest, time);
        longest = std::max(longest, time);
    }
    double GetAverageTime() const { return calls > 0 ? double(microseconds) / double(calls) : 0; }
    double GetAverageRooms() const { return calls > 0 ? double(rooms) / double(calls) : 0; }
};

struct ComparisonStatistics {
    VariantStatistics classic;
    VariantStatistics visited;
    int64_t divergentCalls = 0;
    // This sum and percentSum grow only with divergent calls, and the report divides them by
    // divergentCalls, not by all calls.
    double differenceSum = 0;
    double greatestDifference = 0;
    double percentSum = 0;
    double greatestPercent = 0;
    // The number of calls at the last report, by which the next one knows whether anything was
    // added.
    int64_t reportedCalls = 0;
};

}  // namespace

static ComparisonStatistics comparison;

static const char* GetPropertyName(int32_t property) {
    static constexpr const char* names[] = {
        "sound",     "light", "heat", "water",  "nutrient", "water2",   "protein",    "carbohydrate", "fat",  "flowers",
        "machinery", "CA11",  "Tovi", "Marrok", "Rusko",    "ToviHome", "MarrokHome", "RuskoHome",    "CA18", "CA19"};
    // The cast turns a negative number into a huge one, so a single comparison covers both ends of
    // the table.
    return size_t(property) < std::size(names) ? names[property] : "extended";
}

// Both ways of spreading, timed and compared. The values of the second one stay.
void Map::CompareEmissions(Room& start, int32_t index, float strength) {
    std::vector<RoomProperty> before;
    // Entry i belongs to roomIds[i]; the loops below rely on this order.
    for (const int32_t id : roomIds) before.push_back(GetRoom(id)->properties[index]);

    struct Outcome {
        double sum = 0;
        int32_t rooms = 0;
    };
    // Runs one variant under a fresh mark, without which the second would take the rooms of the
    // first for visited. Only the spreading is timed, not the counting of changed rooms after it.
    const auto measure = [&](VariantStatistics& statistics, auto spread) {
        Emission emission(*this, index, ++emissionMark);
        const auto begin = std::chrono::steady_clock::now();
        (emission.*spread)(start, strength, spreadDepth, nullptr);
        const std::chrono::nanoseconds time = std::chrono::steady_clock::now() - begin;
        Outcome outcome;
        for (size_t i = 0; i < before.size(); ++i) {
            const float value = GetRoom(roomIds[i])->properties[index].value;
            // The exact comparison is meant to find any change of the stored float. A change that
            // went only into the rounding remainder does not count as a changed room.
            if (value == before[i].value) continue;
            outcome.sum += double(value) - double(before[i].value);
            ++outcome.rooms;
        }
        // Whole microseconds, cut off: 1999 ns count as 1, and anything below 1000 ns as 0.
        statistics.Add(time.count() / 1000, outcome.rooms);
        return outcome;
    };
    const Outcome classic = measure(comparison.classic, &Emission::SpreadClassic);
    // Whole records go back, with their rounding remainders, so that the second variant starts
    // from exactly the same state.
    for (size_t i = 0; i < before.size(); ++i) GetRoom(roomIds[i])->properties[index] = before[i];
    const Outcome visited = measure(comparison.visited, &Emission::SpreadVisited);

    const double difference = std::abs(classic.sum - visited.sum);
    // Against a sum near 0 a percentage would say nothing or divide by zero. It stays 0 then,
    // while the absolute difference still counts.
    const bool hasPercent = std::abs(classic.sum) > 0.0001;
    const double percent = hasPercent ? difference / std::abs(classic.sum) * 100 : 0;
    if (difference > 0.0001) {
        ++comparison.divergentCalls;
        comparison.differenceSum += difference;
        comparison.greatestDifference = std::max(comparison.greatestDifference, difference);
        comparison.percentSum += percent;
        comparison.greatestPercent = std::max(comparison.greatestPercent, percent);
    }
    // Sums of 50 and 40 differ by 10 and by 20%, which counts as divergent above but is not
    // printed, as both limits must be exceeded to count. Sums of 0.5 and 0.3 are printed for their
    // 40%.
    if (difference > 10 || percent > 20)
        DebugPrint(
            "CA DIVERGENCE: Room %d, CA %d (%s): Original=%.2f, Recursive=%.2f (diff=%.2f, %.1f%%), OrigRooms=%d, "
            "RecRooms=%d\n",
            start.id, index, GetPropertyName(index), classic.sum, visited.sum, difference, percent, classic.rooms,
            visited.rooms);
}

static void ReportVariant(const char* title, const VariantStatistics& variant) {
    DebugPrint(title);
    DebugPrint("  Total Calls:        %10lld\n", variant.calls);
    DebugPrint("  Total Time:         %10lld us (%8.2f ms)\n", variant.microseconds,
               double(variant.microseconds) / 1000);
    DebugPrint("  Avg Time/Call:      %10.2f us\n", variant.GetAverageTime());
    DebugPrint("  Min Time:           %10lld us\n", variant.calls > 0 ? variant.shortest : 0);
    DebugPrint("  Max Time:           %10lld us\n", variant.longest);
    DebugPrint("  Total Rooms:        %10lld\n", variant.rooms);
    DebugPrint("  Avg Rooms/Call:     %10.2f\n", variant.GetAverageRooms());
    DebugPrint("\n");
}

void Map::ReportEmissionComparison() {
    const VariantStatistics& classic = comparison.classic;
    const VariantStatistics& visited = comparison.visited;
    // Also returns when nothing has been compared yet, as both are 0 then. Beyond this line there
    // is at least one call, which the division by classic.calls below relies on.
    if (classic.calls == comparison.reportedCalls) return;
    comparison.reportedCalls = classic.calls;
    // From 200 down to 50 is a saving of 75%; a second variant that needs more gives a negative
    // number.
    const auto saving = [](double before, double after) { return before > 0 ? (before - after) / before * 100 : 0; };
    const auto average = [](double sum) {
        return comparison.divergentCalls > 0 ? sum / double(comparison.divergentCalls) : 0;
    };

    DebugPrint("\n");
    DebugPrint("CA EMISSION PERFORMANCE COMPARISON REPORT\n");
    DebugPrint("\n");
    ReportVariant("ORIGINAL Implementation:\n", classic);
    ReportVariant("RECURSIVE_VISITED Implementation:\n", visited);

    DebugPrint("PERFORMANCE COMPARISON:\n");
    DebugPrint("  Time Improvement:   %+10.1f%% (%.2f -> %.2f us/call)\n",
               saving(classic.GetAverageTime(), visited.GetAverageTime()), classic.GetAverageTime(),
               visited.GetAverageTime());
    DebugPrint("  Rooms Reduction:    %+10.1f%% (%.1f -> %.1f rooms/call)\n",
               saving(classic.GetAverageRooms(), visited.GetAverageRooms()), classic.GetAverageRooms(),
               visited.GetAverageRooms());
    const int64_t saved = classic.microseconds - visited.microseconds;
    DebugPrint("  Total Time Saved:   %10lld us (%8.2f ms)\n", saved, double(saved) / 1000);
    DebugPrint("\n");

    DebugPrint("CA VALUE DIVERGENCE (Original vs Recursive):\n");
    DebugPrint("  Calls with Divergence: %7lld / %7lld (%5.1f%%)\n", comparison.divergentCalls, classic.calls,
               double(comparison.divergentCalls) / double(classic.calls) * 100);
    DebugPrint("  Avg Absolute Diff:     %10.6f\n", average(comparison.differenceSum));
    DebugPrint("  Max Absolute Diff:     %10.6f\n", comparison.greatestDifference);
    DebugPrint("  Avg Percent Diff:      %10.2f%%\n", average(comparison.percentSum));
    DebugPrint("  Max Percent Diff:      %10.2f%%\n", comparison.greatestPercent);
    DebugPrint("\n");

    // The greatest percentage decides, not the average, so a single call can change the verdict.
    // Exactly 5 belongs to the middle range and exactly 15 to the last.
    if (comparison.greatestPercent < 5) {
        DebugPrint("ASSESSMENT: CA value divergence is minimal (<5%%) - safe to use RECURSIVE_VISITED\n");
    } else if (comparison.greatestPercent < 15) {
        DebugPrint("ASSESSMENT: CA value divergence is moderate (5-15%%) - may affect gameplay slightly\n");
    } else {
        DebugPrint("ASSESSMENT: CA value divergence is significant (>15%%) - review before using\n");
    }
    DebugPrint("\n");
}
