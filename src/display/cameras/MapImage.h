#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "common/Geometry.h"
#include "display/scene/DrawableObject.h"

// The doors of the map as coloured lines over the main view: cyan for walls, and otherwise green for a door that is
// wide open, red for a closed one, yellow for all between.
class MapImage {
  public:
    // Once for each pass of the main loop. True while the lines are shown.
    bool Update();

    bool enabled = false;

  private:
    struct DoorLine {
        Point from;
        Point to;
        uint8_t red = 0;
        uint8_t green = 0;
        uint8_t blue = 0;
        bool operator==(const DoorLine&) const = default;
    };
    void ListDoors();

    std::vector<std::unique_ptr<Line>> lines;
    std::vector<DoorLine> shown;    // what the lines were made from
    std::vector<DoorLine> current;  // filled anew by each update
    Rect view;                      // when the lines were made, as the next
    int32_t linePlane = 0;
};
