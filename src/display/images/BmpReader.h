#pragma once

#include <cstdint>
#include <memory>
#include <string>

// A picture of a BMP file as 565 pixels, the rows from the top. Black becomes 0, which is transparent. Reads 1, 4, 8,
// 16, 24 and 32 bits, runs of 4 and 8 bits, and bit fields.
//
// Null for a file that is no such picture; width and height are then left alone. Rows that the file lacks stay 0.
// Throws File::FileException when the file is missing or empty.
std::unique_ptr<uint16_t[]> LoadBmpAsRgb565(const std::string& path, int32_t& width, int32_t& height);
