#pragma once

#include <array>
#include <cstdint>

#include "common/Dialect.h"
#include "common/Geometry.h"
#include "persistence/FilePath.h"
#include "persistence/PersistentObject.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

// Images of agents as archives held them that nobody writes any more.

// The fields up to the version that is to be read, as archives without block sizes have them.
inline void WriteOldRecord(QuillarksArchive& archive, const FilePath& gallery, bool byName) {
    const int32_t version = archive.GetVersion();
    const bool isMossbrook = theDialect == Dialect::Mossbrook;
    for (const int32_t number : {100, 7, 8, 0}) archive.Write(number);  // plane, place, not shy
    archive.Write(gallery);
    for (const int32_t number : {1, 3, 2, 5, 1, 1}) archive.Write(number);  // images, count, the two others
    archive.Write(byName);
    if (version >= Since::BlockSizes) archive.Write(Size{});
    for (int32_t overlays = isMossbrook ? 2 : 1; overlays > 0; --overlays) archive.Write(FilePath());
    archive.Write(int32_t(-1));
    for (int32_t i = 0; i < 100; ++i) archive.Write(i);
    for (const int32_t number : {3, 1, 2, 0, 4, 1, 1}) archive.Write(number);       // animation, size, linked
    if (isMossbrook || version >= Since::AlphaValues) archive.Write(Point{1, 99});  // alpha
}

// A gallery as it stood behind a clone.
class OldGallery : public PersistentObject {
  public:
    const char* GetClassName() const override { return "ClonedGallery"; }
    bool Write(QuillarksArchive& archive) const override {
        archive.Write(int32_t(1));
        archive.WriteString("door.s16");
        archive.Write(Size{2, 1});
        archive.Write(int32_t(1));
        archive.Write(int32_t(0));
        archive.Write(int64_t(0));
        archive.Write(Point{});
        archive.Write(std::array<uint16_t, 2>{0, 9});
        for (const int32_t number : {1, 0}) archive.Write(number);
        archive.WriteString("door.s16");
        for (const int32_t number : {0, 0, 1, 6}) archive.Write(number);
        return true;
    }
};
