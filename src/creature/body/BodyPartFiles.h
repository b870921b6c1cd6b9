#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>

// The files of body parts are not named in genes. Their names tell what they fit: a part (0 to 25, of which a creature
// has 17), a genus from 0, a sex (1 male, 2 female), a stage of life and a variant. A game never has them all: the one
// that fits best counts.

struct BodyPartKind {
    int32_t part = 0;
    int32_t genus = 0;
    int32_t sex = 1;
    int32_t age = 0;
    int32_t variant = 0;
};

// The four characters of a name, the first in the lowest byte, with the number of the variant in place of the last one.
// 0 for no file.
using BodyPartFileCode = uint32_t;

// The clothes of a part lie in files of their own, counted from 0. Other images have none.
constexpr int32_t noOverlay = -1;

// For the images of body parts, the best kind first.
std::span<const std::string> GetBodyImageExtensions();

BodyPartFileCode FindClosestBodyPartFile(const BodyPartKind& kind, const std::string& extension, int32_t category);
// With several extensions the first one counts among equals; tells which it is.
BodyPartFileCode FindClosestBodyPartFileOfTypes(const BodyPartKind& kind, std::span<const std::string> extensions,
                                                int32_t category, std::string& extension, int32_t overlay = noOverlay);
// Calls load for the images that fit, the best first, until it gives true: a damaged file is like a missing one.
using LoadBodyPartFile = std::function<bool(BodyPartFileCode code, const std::string& extension)>;
bool LoadClosestBodyPartFile(const BodyPartKind& kind, int32_t category, int32_t overlay, const LoadBodyPartFile& load);
// The one that would fit exactly, whether it is there or not.
BodyPartFileCode GetFittingBodyPartFile(const BodyPartKind& kind);
// With a path, but for category -1.
std::string GetBodyPartFileName(BodyPartFileCode code, const std::string& extension, int32_t category,
                                int32_t overlay = noOverlay);
// After files were installed or removed.
void ClearBodyPartFileCaches();
// Before a body is made or dressed: its author may have drawn it while the game runs.
void RefreshBodyPartFileCaches();
