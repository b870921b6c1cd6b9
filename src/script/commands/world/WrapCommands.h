#pragma once

#include <string>

class MetaRoom;

// In a wrapping metaroom the background must reach from edge to edge. A run error when there is no such file.
bool CoversWidth(const std::string& background, const MetaRoom& metaRoom);
