#pragma once

#include <array>
#include <cstdint>

#include "common/Geometry.h"
#include "world/map/MapRecords.h"

// What moving bodies and the walls that they meet tell each other. A body stops a tenth of a pixel before a wall.

// The outline of a creature for walls: two feet, and a horizontal line above them at the height of its head.
struct StanceFrame {
    Vector2 footA;
    Vector2 footB;
    float headHeight = 0;
};

// The nearest contact of a moving body. Fields that do not belong to the kind of contact keep what they held.
struct SweepContact {
    float squaredDistance = 0;   // that the body can go on its way
    Vector2 position;            // of the body's point that touches, after the displacement
    Vector2 displacement;        // the way; for a body that touches already, what keeps it at its distance from walls
    const Door* door = nullptr;  // what a point of the body touched; null when a door's end touched the body
    bool isCorner = false;       // a door's end touched an edge of the body
    Vector2 corner;              // that end
    // Boxes only: the edge of the body that is concerned, and whether the corner met it between its ends.
    Vector2 edge;
    bool isInterior = false;
    // Stances only: a foot (0 for A, 1 for B) landed on a floor.
    bool footOnFloor = false;
    int32_t foot = 0;
};

// The same inside a rectangle, such as the cabin of a vehicle.
struct RectContact {
    float squaredDistance = 0;
    Vector2 position;
    Vector2 displacement;
    Vector2 sideDirection;
    RoomSide side = LeftSide;
    bool footOnFloor = false;
    int32_t foot = 0;
};

// The way on from a point where doors end.
struct CornerBounce {
    Vector2 motion;
    Door door;              // a copy of the door that counts as hit
    bool isSingle = false;  // false when several doors took part
};

// The motion of a body that is thrown back about the axis and loses nothing.
Vector2 Reflect(Vector2 motion, Vector2 axis);

// Runs the ray against the segment; true when it comes nearer than a tenth of a pixel. Gives where the ray stops and
// the point of the segment that it met.
bool RayHitWithClearance(Vector2 origin, Vector2 ray, Vector2 segmentStart, Vector2 segment, Vector2& stop,
                         Vector2& contact);

bool SweepBoxInsideRect(Vector2 topLeft, float width, float height, Vector2 motion, const FloatRect& rect,
                        RectContact& contact);
bool SweepStanceInsideRect(const StanceFrame& stance, Vector2 motion, const FloatRect& rect, RectContact& contact);
