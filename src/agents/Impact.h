#pragma once

#include <cstdint>

#include "common/Geometry.h"
#include "world/map/SweepContact.h"

// Agents and creatures fly into the same walls: these say when and how fast a body arrives, and how it is thrown back.
// What becomes of it then is up to each flight.

// What is left of a tick's flight.
struct Approach {
    Vector2 velocity;
    Vector2 acceleration;
    Vector2 motion;  // the way, if nothing stops the body
};

// Where a wall cuts it.
struct Impact {
    Vector2 move;             // that the wall leaves room for
    bool isTouching = false;  // the body touched the wall before
    float time = 0;           // until it arrives
    Vector2 arrival;          // its velocity then
    Vector2 surface;          // the direction of the wall
    RoomSide side = LeftSide;
    bool isCorner = false;  // a place where walls end
    Vector2 corner;
    Vector2 thrownBack;  // its velocity afterwards, if nothing is lost

    // The velocity of a body that is less elastic. What goes along the wall is kept.
    Vector2 Bounce(float elasticity) const {
        return thrownBack * ((1 + elasticity) / 2) + arrival * ((1 - elasticity) / 2);
    }
};

// The walls of the map.
class RoomWalls {
  public:
    RoomWalls(int32_t permeability, int32_t metaRoomId) : permeability(permeability), metaRoomId(metaRoomId) {}

    // Is there one on the way of the box, or of the creature? What follows is about that one.
    bool Stop(Vector2 topLeft, Vector2 size, Vector2 motion);
    bool Stop(const StanceFrame& stance, Vector2 motion);
    Impact Hit(const Approach& approach) const;
    const SweepContact& GetContact() const { return contact; }

  private:
    int32_t permeability;
    int32_t metaRoomId;
    SweepContact contact;
};

// Those of a vehicle's cabin. Nothing gets through them.
class CabinWalls {
  public:
    explicit CabinWalls(const FloatRect& cabin) : cabin(cabin) {}

    bool Stop(Vector2 topLeft, Vector2 size, Vector2 motion);
    bool Stop(const StanceFrame& stance, Vector2 motion);
    Impact Hit(const Approach& approach) const;
    const RectContact& GetContact() const { return contact; }

  private:
    FloatRect cabin;
    RectContact contact;
};
