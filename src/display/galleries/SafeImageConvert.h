#pragma once

#include <string>
#include <vector>

// Brings a file of 16-bit images into the display engine's pixel format, once and for all. The new file is written
// beside the old one and takes its place in one step, so that a full disk or the end of the program harms neither.
//
// True when the file has the right format then, or holds no such pixels. A file that cannot be replaced is reported
// once, and not tried again.
bool SafeImageConvert(const std::string& path);
// The files that failed since the last call.
std::vector<std::string> TakeUnconvertedImages();
