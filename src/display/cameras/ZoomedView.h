#pragma once

#include "common/Geometry.h"

// Agents that float on the screen keep the scale of the interface, whatever the zoom of the main view. A point of the
// world and the point on their layer that the user sees at the same place of the screen: the same unless the view is
// zoomed.
Vector2 MapToZoomedView(Vector2 point);
Vector2 MapFromZoomedView(Vector2 point);
// What a pixel of that layer covers in the world.
float GetFactorFromZoomedView();
// Likewise for an area.
FloatRect MapToZoomedView(const FloatRect& area);
FloatRect MapFromZoomedView(const FloatRect& area);
