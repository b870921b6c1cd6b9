#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "common/Geometry.h"
#include "common/Pool.h"
#include "persistence/PersistentObject.h"
#include "world/map/MapRecords.h"

struct CornerBounce;
struct StanceFrame;
struct SweepContact;

// The rooms that hold one point, in the order in which the map lists them.
struct RoomsAtPoint {
    static constexpr int32_t Capacity = 10;
    std::array<Room*, Capacity> rooms{};
    int32_t count = 0;
    int32_t chosenId = -1;  // the one room that the point is said to be in
};

// A room seen across the seam of a wrapping metaroom: the offset is added to its x values.
struct RoomWithOffset {
    Room* room = nullptr;
    float offset = 0;
};

// The outline of a body as three or four straight edges, and the rectangle around it.
struct ShapeOutline {
    // A box is as wide as the lines that join the middles of its sides.
    static ShapeOutline OfBox(Vector2 topLeft, float width, float height);
    static ShapeOutline OfStance(const StanceFrame& stance);

    std::array<Vector2, 4> starts;
    std::array<Vector2, 4> ends;
    int32_t edgeCount = 4;
    FloatRect bounds;
};

// Where a creature's feet find ground.
struct FloorUnderFeet {
    Vector2 point;
    const Door* floor = nullptr;
    bool isSecondFoot = false;
    bool hasNoFloor = false;
};

// How fast rooms of one type take up, lose and pass on one property, each from 0 to 1.
struct PropertyRates {
    float gain = 0;
    float loss = 0;
    float diffusion = 0;
    float rootOfDiffusion = 0;
};

// A question for a way through the rooms. Doors below the least permeability are closed; rooms of the avoided types are
// not entered.
struct RouteQuery {
    int32_t sourceId = -1;
    int32_t destinationId = -1;
    int32_t minimumPermeability = 0;
    const std::set<int32_t>& avoidedTypes;
};

// How navigable properties spread from where they are emitted. Read once from the user's settings.
struct EmissionSettings {
    bool classic = false;  // along every path, so that rooms may gain several shares
    bool compare = false;  // run both ways each time, and report how they differ
};

// The geometry of the world: metarooms, rooms, doors and links, and the properties that spread between rooms. Used on
// the thread that updates the world.
class Map : public PersistentObject {
  public:
    Map();
    ~Map() override;
    Map(const Map&) = delete;
    Map& operator=(const Map&) = delete;

    const char* GetClassName() const override { return "Map"; }
    bool Write(QuillarksArchive& archive) const override;
    // Into an empty map. False for a version that is too old and for damaged data; the map is empty then.
    bool Read(QuillarksArchive& archive) override;

    // Destroys all metarooms, rooms, doors and links. Reset then returns the rest to the state of a new map, but for
    // the property rates, which stay.
    void Clear();
    void Reset();

    // Size and grid.
    float GetWidth() const { return width; }
    float GetHeight() const { return height; }
    // Both do nothing and answer false for a size that does not reach beyond all metarooms, or that no grid can cover.
    bool SetSize(int32_t newWidth, int32_t newHeight);
    bool SetGridCellSize(float size);

    // Records. Any number may be asked for; null when there is no such record.
    MetaRoom* GetMetaRoom(int32_t id) const {
        return uint32_t(id) < metaRooms.size() ? metaRooms[uint32_t(id)].get() : nullptr;
    }
    Room* GetRoom(int32_t id) const { return uint32_t(id) < rooms.size() ? rooms[uint32_t(id)].get() : nullptr; }
    // -1 when there is none.
    int32_t GetHighestMetaRoomId() const { return int32_t(metaRooms.size()) - 1; }
    int32_t GetHighestRoomId() const { return int32_t(rooms.size()) - 1; }
    // In the order in which they were added.
    const std::vector<int32_t>& GetMetaRoomIds() const { return metaRoomIds; }
    const std::vector<int32_t>& GetRoomIds() const { return roomIds; }
    const std::vector<std::unique_ptr<Door>>& GetDoors() const { return doors; }
    // The metaroom that the main view shows, -1 for none.
    int32_t GetCurrentMetaRoomId() const { return currentMetaRoomId; }
    void SetCurrentMetaRoomId(int32_t id) { currentMetaRoomId = id; }
    int32_t GetWrappingMetaRoomCount() const { return wrappingMetaRoomCount; }
    // Never 0, and another one after each change of rooms or of what they join.
    uint32_t GetTopologyStamp() const { return topologyStamp; }

    // Editing. All answer false, and change nothing unless they say so, for ids that name nothing and values out of
    // range.
    bool AddMetaRoom(int32_t x, int32_t y, int32_t newWidth, int32_t newHeight, const std::string& background,
                     int32_t& id);
    // Only without rooms.
    bool DeleteMetaRoom(int32_t id);
    bool AddRoom(int32_t metaRoomId, int32_t left, int32_t right, int32_t leftCeiling, int32_t rightCeiling,
                 int32_t leftFloor, int32_t rightFloor, int32_t& id);
    // False also when the seam of a wrapping metaroom does not close any more; the room is deleted all the same.
    bool DeleteRoom(int32_t id);
    bool SetRoomType(int32_t roomId, int32_t type);
    bool SetDoorPermeability(int32_t roomA, int32_t roomB, int32_t permeability);
    // The first one that both rooms share; null for none.
    Door* FindDoor(int32_t roomA, int32_t roomB) const;
    Link* FindLink(int32_t roomA, int32_t roomB) const;
    // Makes, changes, or with strength 0 removes the link.
    bool SetLinkStrength(int32_t roomA, int32_t roomB, int32_t strength);
    // New metarooms and rooms get the lowest free id from here on.
    bool SetFirstIds(int32_t firstMetaRoomId, int32_t firstRoomId);
    // Joins the left and right edge of a metaroom, or parts them. False when the rooms at the edges do not allow it;
    // the metaroom does not wrap then.
    bool SetMetaRoomWrap(int32_t id, bool wraps);
    bool AddMetaRoomBackground(int32_t id, const std::string& background);
    // Only one that was added before.
    bool SetMetaRoomBackground(int32_t id, const std::string& background);

    // Room properties.
    static bool IsNavigableProperty(int32_t index);
    // Updates one property in all rooms and goes on to the next.
    void StepRoomProperties();
    int32_t GetNextPropertyIndex() const { return nextPropertyIndex; }
    // Null when the type or the property does not exist.
    const PropertyRates* GetPropertyRates(int32_t roomType, int32_t index) const;
    bool SetPropertyRates(int32_t roomType, int32_t index, float gain, float loss, float diffusion);
    // As scripts and creatures see it: navigable properties are brought into the range from 0 to 1.
    bool GetRoomProperty(int32_t roomId, int32_t index, float& value) const;
    bool SetRoomProperty(int32_t roomId, int32_t index, float value);
    // Keeps the value between 0 and 1. Not for navigable properties.
    bool AdjustRoomProperty(int32_t roomId, int32_t index, float change);
    // Takes effect in the property's next step. Not for navigable properties.
    bool AddPendingEmission(int32_t roomId, int32_t index, float amount);
    // The room itself when no neighbour beats it. Directions: 0 main left and right neighbours, 2 all neighbours and
    // linked rooms, others all neighbours.
    bool FindHighestNeighbour(int32_t roomId, int32_t index, int32_t directions, int32_t& foundId) const;
    bool FindLowestNeighbour(int32_t roomId, int32_t index, int32_t directions, int32_t& foundId) const;

    // Navigable properties reach all rooms around at once. A negative amount takes an emission back.
    void EmitNavigableProperty(int32_t roomId, int32_t index, float amount);
    // What an agent in the room that emits the property itself finds there of others.
    bool ReadPropertyWithoutOwnEmission(int32_t roomId, int32_t index, float ownAmount, float& value) const;
    // Before all agents emit anew.
    void ClearNavigableProperties();
    static EmissionSettings& GetEmissionSettings();

    // Routes. The world's tick tells the age of remembered answers.
    // The room after the source; the source itself when that is the destination; -1 when there is no way.
    int32_t FindNextRoomOnRoute(const RouteQuery& query, uint32_t worldTick);
    // In rooms, both ends included; -1 when there is no way.
    int32_t FindRouteLength(const RouteQuery& query, uint32_t worldTick);
    // From source to destination; empty when there is no way.
    void FindRoute(const RouteQuery& query, uint32_t worldTick, std::vector<int32_t>& route);
    // The first wanted room in any direction, which may be the source; -1 for none. The destination does not matter.
    int32_t FindNearestRoom(const RouteQuery& query, const std::function<bool(int32_t)>& isWanted);

    // What lies at a point.
    bool FindRoomsAtPoint(Vector2 point, RoomsAtPoint& found) const;
    // In a wrapping metaroom the point may lie any number of widths to the side.
    bool FindRoomsAtPointInMetaRoom(int32_t metaRoomId, Vector2 point, RoomsAtPoint& found) const;
    // False when there is none.
    bool FindMetaRoomAtPoint(float x, float y, int32_t& metaRoomId) const;
    // The shortest way from one x to the other, across the seam if the metaroom wraps.
    float WrappedDeltaX(int32_t metaRoomId, float fromX, float toX) const;
    float WrappedDeltaXBetweenPoints(Vector2 from, Vector2 to, float fromX, float toX) const;
    // The room with its nearest neighbours to both sides, five at most.
    void GatherRoomsAroundPoint(Vector2 point, std::vector<RoomWithOffset>& gathered) const;
    // All rooms of a wrapping metaroom that meet the rectangle, once for every repeat that does.
    void GatherWrappedRooms(int32_t metaRoomId, const FloatRect& area, std::vector<RoomWithOffset>& gathered);
    // A list for the two above, whose memory serves again and again.
    using RoomListLoan = Pool<std::vector<RoomWithOffset>>::Loan;
    RoomListLoan BorrowRoomList() { return RoomListLoan(roomLists); }
    bool GetMetaRoomLocation(int32_t id, Point& position, Size& size) const;
    // The shifts at which a view sees an object of the metaroom.
    bool WrapRepeatOffsets(int32_t metaRoomId, float low, float high, float viewLow, float viewHigh,
                           std::vector<float>& offsets) const;

    // Walls in the way. A door blocks whoever needs a greater permeability than it has.
    // The distance from the start, or -1 when the line is free. With a metaroom, only what belongs to that counts.
    float FirstBarrierAlongSegment(Vector2 start, Vector2 end, int32_t permeability, int32_t metaRoomId = -1);
    // The same, across the seam of a wrapping metaroom.
    float DistanceToFirstBarrier(Vector2 start, Vector2 end, int32_t permeability);
    bool IsShapeClear(const ShapeOutline& shape, int32_t permeability, int32_t metaRoomId);
    bool FindClearPlaceForBox(Vector2 topLeft, float boxWidth, float boxHeight, int32_t permeability,
                              int32_t metaRoomId, Vector2& place);
    // Gives the new place of foot B, or of foot A.
    bool FindClearPlaceForStance(const StanceFrame& stance, bool wantsFootB, int32_t permeability, int32_t metaRoomId,
                                 Vector2& place);
    // True when the move meets a wall.
    bool SweepBox(Vector2 topLeft, float boxWidth, float boxHeight, Vector2 motion, int32_t permeability,
                  int32_t metaRoomId, SweepContact& contact);
    bool SweepStance(const StanceFrame& stance, Vector2 motion, int32_t permeability, int32_t metaRoomId,
                     SweepContact& contact);
    // The axis, when there is one, takes the place of a single door's direction.
    void BounceAtCorner(Vector2 corner, Vector2 motion, const Vector2* axis, int32_t permeability, int32_t metaRoomId,
                        CornerBounce& bounce) const;
    // How far a body must move to be clear of the walls inside its span.
    bool FindWallPushOut(std::span<const RoomWithOffset> gathered, int32_t permeability, const FloatRect& span,
                         bool towardsRightWalls, float& shift) const;
    void FindFloorUnderFeet(Vector2 firstFoot, Vector2 secondFoot, std::span<const RoomWithOffset> gathered,
                            int32_t permeability, bool prefersLaterPieces, FloorUnderFeet& found) const;

  private:
    // Cells of the room grid, the last ones included.
    struct GridArea {
        int32_t firstColumn = 0;
        int32_t firstRow = 0;
        int32_t lastColumn = -1;
        int32_t lastRow = -1;
    };
    // The two doors of a seam, which name the same rooms.
    struct SeamPair {
        Door* rightEdge = nullptr;
        Door* leftEdge = nullptr;
        Door* GetTwin(const Door& door) const { return &door == rightEdge ? leftEdge : rightEdge; }
    };
    // Kept while a seam is built anew.
    struct SeamPermeability {
        int32_t firstRoomId;
        int32_t secondRoomId;
        float top;
        float bottom;
        int32_t permeability;
    };
    struct RouteKey {
        int32_t sourceId;
        int32_t destinationId;
        int32_t minimumPermeability;
        int32_t avoidSet;
        bool operator==(const RouteKey&) const = default;
    };
    struct RouteKeyHash {
        size_t operator()(const RouteKey& key) const;
    };
    struct RouteEntry {
        int32_t nextRoomId = -1;  // -1: there is no way
        int32_t roomsLeft = -1;   // to the destination, both ends included
        uint32_t worldTick = 0;
    };
    // What a search works with, by room id: the last search that reached the room, and the room before it.
    struct RouteSearch {
        uint64_t stamp = 0;
        std::vector<uint64_t> stamps;
        std::vector<int32_t> previousRoomIds;
        std::vector<int32_t> queue;
        std::vector<int32_t> route;  // that was found
    };
    // The rooms that an emission has reached last, and those that it reaches next.
    struct FloodLevels {
        std::vector<Room*> present;
        std::vector<Room*> next;
    };
    // What the property step needs of a room, and of a door or link.
    struct StepRoom {
        float level;  // after gain and loss, before the exchange
        float value;
        float rootOfDiffusion;
        float keptShare;
    };
    struct StepExchange {
        int32_t first;  // places in the list of rooms
        int32_t second;
        float firstRate;
        float secondRate;
    };

    // The grid: square cells, each with the rooms whose bounds meet it. Empty cells cost memory too: where there would
    // be more than this, the cells become larger.
    static constexpr int64_t MaxGridCells = 1 << 20;
    static int32_t CountGridLines(float extent, float cellSize);
    static int64_t CountGridCells(float mapWidth, float mapHeight, float cellSize);
    static bool IsSizeValid(float mapWidth, float mapHeight, float cellSize);
    void BuildRoomGrid();
    void AddRoomToGrid(const Room& room);
    void RemoveRoomFromGrid(const Room& room);
    // False when there is no cell, as for a coordinate that is not a number.
    bool FindGridCells(const FloatRect& area, GridArea& cells) const;
    bool FindGridCells(const Room& room, GridArea& cells) const;
    std::vector<int32_t>& GetGridCell(int32_t column, int32_t row) {
        return grid[size_t(column) + size_t(row) * size_t(gridColumns)];
    }
    const std::vector<int32_t>& GetGridCell(int32_t column, int32_t row) const {
        return grid[size_t(column) + size_t(row) * size_t(gridColumns)];
    }
    // Goes through the rooms of the cells that meet the area, each once, column by column, until one is the right one.
    // False when none is.
    template <typename IsRight>
    bool FindRoomInCells(const FloatRect& area, IsRight isRight);
    // The rooms with doors that can stop a body on its way through the area. False when it stays away from all walls.
    bool GatherRoomsInReach(const FloatRect& swept, int32_t permeability, int32_t metaRoomId,
                            std::vector<RoomWithOffset>& gathered);

    // Doors, and what follows from them.
    void BuildDoorIndex();
    Door& AddDoor();
    void DestroyDoors(std::vector<Door*>& removed);
    void BuildRoomSide(Room& room, RoomSide side, Vector2 start, Vector2 end, const std::vector<Room*>& nearby);
    void FindSideNeighbours(Room& room) const;
    void ComputeTransferRates(Room& room);
    // All that a room derives from its doors but the lists of its neighbours.
    void RenewRoom(Room& room);
    std::vector<Room*> FindAdjacentRooms(const Room& room) const;
    std::vector<Room*> FindTouchingRooms(const MetaRoom& metaRoom, const FloatRect& bounds) const;
    void RebuildNeighbours(const MetaRoom& metaRoom);
    void RemoveLink(Link& link);
    void TopologyChanged();
    void ForgetRoutes();
    void SurveyMetaRooms();

    // The joined edges of wrapping metarooms.
    bool BuildSeams(const MetaRoom& metaRoom, bool connect);
    void RemoveSeams(const MetaRoom& metaRoom);
    void SaveSeamPermeabilities(const MetaRoom& metaRoom);
    static int32_t FindSavedPermeability(const std::vector<SeamPermeability>& saved, int32_t firstRoomId,
                                         int32_t secondRoomId, float y);
    void BuildSeamTable();
    bool ValidateSeams(const MetaRoom& metaRoom) const;
    bool IsSeamValid(const MetaRoom& metaRoom, const SeamPair& seam) const;

    void CompareEmissions(Room& start, int32_t index, float strength);
    static void ReportEmissionComparison();
    void LayOutPropertyStep();
    template <typename IsBetter>
    bool FindBestNeighbour(int32_t roomId, int32_t index, int32_t directions, int32_t& foundId,
                           IsBetter isBetter) const;

    template <typename IsWanted>
    int32_t SearchRooms(RouteSearch& search, const RouteQuery& query, IsWanted isWanted) const;
    bool SearchRoute(RouteSearch& search, const RouteQuery& query) const;
    RouteKey MakeRouteKey(const RouteQuery& query);
    RouteEntry SearchAndRemember(RouteSearch& search, const RouteQuery& query, RouteKey key, uint32_t worldTick);
    RouteEntry FindRouteEntry(const RouteQuery& query, uint32_t worldTick);
    void TrimRouteCache();

    bool ReadRecords(QuillarksArchive& archive);
    bool AreRecordsSound() const;
    bool JoinRecords();
    void FindPropertiesInUse();

    // By id; null where there is none. The last entry always exists.
    std::vector<std::unique_ptr<Room>> rooms;
    std::vector<std::unique_ptr<MetaRoom>> metaRooms;
    std::vector<int32_t> roomIds;
    std::vector<int32_t> metaRoomIds;
    std::vector<std::unique_ptr<Door>> doors;
    std::vector<std::unique_ptr<Link>> links;
    int32_t firstRoomId = 0;
    int32_t firstMetaRoomId = 0;
    int32_t currentMetaRoomId = -1;
    int32_t wrappingMetaRoomCount = 0;
    bool metaRoomsOverlap = false;
    mutable int32_t lastFoundMetaRoomId = -1;  // tried first while no metarooms overlap
    uint32_t topologyStamp = 0;

    float width = 0;
    float height = 0;
    float farRight = -1;  // of all metarooms
    float farBottom = -1;
    float gridCellSize = 0;
    int32_t gridColumns = 0;
    int32_t gridRows = 0;
    std::vector<std::vector<int32_t>> grid;  // row by row

    std::map<int32_t, SeamPair> seams;                                    // by seam id
    std::map<int32_t, std::vector<SeamPermeability>> seamPermeabilities;  // by metaroom

    std::vector<PropertyRates> rates;  // room type by room type
    std::array<bool, Room::PropertyCount> propertiesInUse{};
    int32_t nextPropertyIndex = 0;
    // Laid out anew after a change of rooms, doors, links or their rates.
    bool isStepLaidOut = false;
    std::vector<Room*> stepRecords;
    std::vector<StepRoom> stepRooms;
    std::vector<StepExchange> stepExchanges;

    uint64_t emissionMark = 0;
    Pool<FloodLevels> floodLevels;

    std::unordered_map<RouteKey, RouteEntry, RouteKeyHash> routes;
    std::map<std::set<int32_t>, int32_t> avoidSets;
    Pool<RouteSearch> routeSearches;

    Pool<std::vector<RoomWithOffset>> roomLists;
    Pool<std::vector<float>> offsetLists;
    std::vector<uint64_t> gatherStamps;  // by room id: the last look through the cells that met it
    uint64_t gatherStamp = 0;

    // Doors by square cells of 256 pixels, for lines; built by the first query after a change.
    struct DoorIndex {
        uint32_t builtFor = 0;  // the topology stamp
        uint64_t queryStamp = 0;
        std::unordered_map<uint64_t, std::vector<Door*>> cells;
        std::vector<Door*> largeDoors;
    };
    DoorIndex doorIndex;
    static const bool IsDoorIndexUsed;  // off when OZM_DOOR_INDEX begins with "0"
};

template <typename IsRight>
bool Map::FindRoomInCells(const FloatRect& area, IsRight isRight) {
    GridArea cells;
    if (!FindGridCells(area, cells)) return false;
    const uint64_t stamp = ++gatherStamp;
    gatherStamps.resize(rooms.size());
    for (int32_t column = cells.firstColumn; column <= cells.lastColumn; ++column)
        for (int32_t row = cells.firstRow; row <= cells.lastRow; ++row)
            for (const int32_t id : GetGridCell(column, row))
                if (std::exchange(gatherStamps[id], stamp) != stamp && isRight(*rooms[id])) return true;
    return false;
}
