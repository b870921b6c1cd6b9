#pragma once

#include "common/Geometry.h"

// A point as an agent's position counts, which is a place in the world only while the agent is free. Agent.h tells
// under "Where it is seen" how to get to one, or to a point of another agent.
struct OwnPoint {
    OwnPoint(Vector2 point) : x(point.x), y(point.y) {}
    explicit operator Vector2() const { return {x, y}; }
    bool operator==(const OwnPoint&) const = default;

    float x;
    float y;
};

inline OwnPoint operator+(OwnPoint point, Vector2 way) {
    return Vector2(point) + way;
}
inline Vector2 operator-(OwnPoint to, OwnPoint from) {
    return {to.x - from.x, to.y - from.y};
}
