#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <set>
#include <string>
#include <vector>

#include "common/Geometry.h"
#include "persistence/PersistentObject.h"

// The records that make up the map. The map owns them all; records name one another by id, or by a pointer that lives
// as long as the map says. Coordinates are world pixels, y grows downwards.

class Link;

// The four sides of a room, and the directions in which they lie.
enum RoomSide : int32_t { LeftSide, RightSide, CeilingSide, FloorSide };

// A rectangle of the world with its own backgrounds and music. Rooms lie in it.
class MetaRoom : public PersistentObject {
  public:
    static constexpr int32_t HighestId = 4999;
    static constexpr int32_t ShaderParameterCount = 64;

    const char* GetClassName() const override { return "MetaRoom"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    bool Contains(float x, float y) const {
        return x >= bounds.left && x < bounds.left + width && y >= bounds.top && y < bounds.top + height;
    }
    // Brings a place into a metaroom that wraps, from any number of widths beside it.
    float FoldX(float x) const;
    // The edges that touch do not overlap.
    bool Overlaps(const MetaRoom& other) const {
        return bounds.left < other.bounds.left + other.width && other.bounds.left < bounds.left + width &&
               bounds.top < other.bounds.top + other.height && other.bounds.top < bounds.top + height;
    }

    int32_t id = -1;
    FloatRect bounds;  // right and bottom are the last column and row inside: left + width - 1
    float width = 0;
    float height = 0;
    Vector2 cameraPosition;        // where the main view returns to; not saved
    std::vector<int32_t> roomIds;  // in the order in which they were added
    std::set<std::string, std::less<>> backgrounds;
    std::string background;  // the one that is shown
    std::string musicTrack;
    std::string shaderName;  // for the background; lower case, empty for none
    std::array<float, ShaderParameterCount> shaderParameters{};
    bool wraps = false;  // its left and right edges are joined
};

// A straight piece of a room's side: a wall of one room, or the opening that two rooms share.
class Door : public PersistentObject {
  public:
    enum Orientation : int32_t { Vertical = 0, Horizontal = 1 };
    enum Kind : int32_t { Wall = 1, Shared = 2 };

    const char* GetClassName() const override { return "Door"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    void SetGeometry(Vector2 from, Vector2 to);
    bool IsShared() const { return kind == Shared; }
    bool IsSeam() const { return seamId >= 0; }
    bool Joins(int32_t roomA, int32_t roomB) const {
        return IsShared() &&
               ((firstRoomId == roomA && secondRoomId == roomB) || (firstRoomId == roomB && secondRoomId == roomA));
    }
    int32_t GetOtherRoomId(int32_t roomId) const { return firstRoomId == roomId ? secondRoomId : firstRoomId; }
    // The side of the given room that the door is a piece of.
    RoomSide GetSideOf(int32_t roomId) const;

    Orientation orientation = Vertical;
    int32_t permeability = 0;  // 0 to 100
    Kind kind = Kind(0);
    // The first room lies left of the door or above it, the second one right of it or below; -1 for none.
    int32_t firstRoomId = -1;
    int32_t secondRoomId = -1;
    Vector2 start;  // sides run from left to right and from top to bottom
    Vector2 end;
    Vector2 direction;  // from start to end
    float length = 0;
    FloatRect bounds;
    // How much of each room's properties passes here in a step, as a share of the whole.
    float firstRate = 0;
    float secondRate = 0;
    // Both edges of a wrapping metaroom carry one of a pair of doors with the same seam id. Whoever goes through is
    // moved by the offset: minus the metaroom's width at the right edge, plus the width at the left edge.
    int32_t seamId = -1;
    float seamOffset = 0;
    uint64_t queryStamp = 0;  // the last line query that looked at this door
};

// What one room holds of one property: heat, light, a smell.
struct alignas(16) RoomProperty {
    float value = 0;
    float previousValue = 0;
    float earlierValue = 0;
    // Gathered since the property's last step. A navigable one has none, and keeps here what its value rounds off.
    float pendingEmission = 0;
};

// An area with vertical left and right sides; ceiling and floor may slope.
class Room : public PersistentObject {
  public:
    static constexpr int32_t HighestId = 49999;
    static constexpr int32_t TypeCount = 256;
    static constexpr int32_t PropertyCount = 256;

    const char* GetClassName() const override { return "Room"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // Sorts the room's doors by side again, each side in the order of the door list, and measures the wall margin.
    void RebuildSideDoors();

    int32_t id = -1;
    const uint64_t serial = ++lastSerial;  // tells it from a later one with its id
    int32_t metaRoomId = -1;
    Vector2 floorLeft;
    Vector2 floorRight;
    Vector2 floorDirection;  // from left to right
    Vector2 ceilingLeft;
    Vector2 ceilingRight;
    Vector2 ceilingDirection;
    Vector2 centre;
    FloatRect bounds;

    // Every door and wall that touches the room, in the order in which they were added; then the same by side.
    std::vector<Door*> doors;
    std::array<std::vector<Door*>, 4> sideDoors;
    // Ids of the rooms behind the shared doors, by side, and all together.
    std::array<std::vector<int32_t>, 4> sideNeighbours;
    std::vector<int32_t> neighbours;
    // For LeftSide and RightSide: the one neighbour that counts as the next room on that side (-1 for none), and the
    // door behind which a walker's floor goes straight on.
    std::array<int32_t, 2> mainNeighbours = {-1, -1};
    std::array<Door*, 2> floorDoors = {};
    std::vector<Link*> links;

    // Whoever stays farther than this from all four sides cannot touch a door of the room.
    float wallMargin = 0;
    int32_t minimumPermeability = std::numeric_limits<int32_t>::max();  // of all its doors
    int32_t type = 0;         // selects the rates at which its properties change
    float transferTotal = 0;  // the share of its properties that leaves through doors and links in a step
    float perimeter = 0;      // with the lengths of its links
    std::string musicTrack;

    uint64_t emissionMark = 0;  // the last emission that reached this room
    float floodAmount = 0;      // what it passes on while an emission floods the map
    RoomProperty smellBefore;   // the property of an emission that may have to be taken back
    std::array<RoomProperty, PropertyCount> properties;

  private:
    static inline uint64_t lastSerial = 0;
};

// Joins two rooms that share no side, for properties only.
class Link : public PersistentObject {
  public:
    const char* GetClassName() const override { return "Link"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    int32_t GetOtherRoomId(int32_t roomId) const { return firstRoomId == roomId ? secondRoomId : firstRoomId; }

    int32_t firstRoomId = -1;
    int32_t secondRoomId = -1;
    int32_t strength = 0;  // 1 to 100
    float length = 0;      // the mean height of the rooms' sides; counts as a piece of both perimeters
    float firstRate = 0;
    float secondRate = 0;
};
