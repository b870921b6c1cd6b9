#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "common/Geometry.h"

// PNG data and 32-bit pixels, the rows from the top. Failures are answers only: no message, no exception.

// Width and height as they stand at the beginning of the data, whether the rest can be read or not. Nothing for data
// that are no PNG.
std::optional<Size> ReadPngSize(std::span<const uint8_t> png);

// Is nothing missing or changed? Costs far less than decoding.
bool IsIntactPng(std::span<const uint8_t> png);

// Any kind of PNG, as 8-bit red, green, blue and alpha. Null when it is damaged or larger than MaxPictureSide; the size
// is set even then, if the data begin as PNG does.
std::unique_ptr<uint32_t[]> DecodePngFromMemory(std::span<const uint8_t> png, uint32_t& width, uint32_t& height);

enum class PngEffort { Small, Fast };

// Empty when the picture has no pixels or is too large.
std::string EncodePngToMemory(const uint32_t* pixels, int32_t width, int32_t height,
                              PngEffort effort = PngEffort::Small);

// The file is replaced only by a complete one.
bool WritePngFile(const std::string& path, const uint32_t* pixels, int32_t width, int32_t height);
