#pragma once

#include <string>

class MetaRoom;

// In a wrapping metaroom the background must reach from edge to edge.
bool CoversWidth(const std::string& background, const MetaRoom& metaRoom);
