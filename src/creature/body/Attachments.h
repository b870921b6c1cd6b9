#pragma once

#include <array>
#include <cstdint>

#include "common/Geometry.h"
#include "common/Numbers.h"
#include "creature/body/BodyPartFiles.h"

// Scripts throw creatures to where numbers end.
inline Point operator+(Point a, Point b) {
    return {WrappingAdd(a.x, b.x), WrappingAdd(a.y, b.y)};
}
inline Point operator-(Point a, Point b) {
    return {WrappingSubtract(a.x, b.x), WrappingSubtract(a.y, b.y)};
}

// Where the parts of a body are joined: a point of the part's image for each of its sixteen poses, in pixels. From text
// files, one for each part; without a file all points are at the corner.
template <size_t PointCount>
struct AttachmentTable {
    struct Place {
        uint8_t x = 0;
        uint8_t y = 0;
    };

    Point Get(size_t point, int32_t pose) const {
        const Place& place = points[point][size_t(pose)];
        return {place.x, place.y};
    }

    std::array<std::array<Place, 16>, PointCount> points{};
};

// Where a limb hangs, and where the next one hangs on it.
enum LimbPoint : size_t { UpperJoint = 0, LowerJoint = 1, LimbPointCount = 2 };
// Where the other parts hang on the body.
enum TorsoPoint : size_t { Neck = 0, LeftHip, RightHip, LeftShoulder, RightShoulder, TailJoint, TorsoPointCount };
// What belongs to the head, besides the joints of a limb.
enum HeadPoint : size_t { LeftEarPoint = 0, RightEarPoint, TopPoint, MouthPoint, HeadPointCount };

using LimbAttachments = AttachmentTable<LimbPointCount>;
using TorsoAttachments = AttachmentTable<TorsoPointCount>;
using HeadAttachments = AttachmentTable<HeadPointCount>;

TorsoAttachments ReadTorsoAttachments(const BodyPartKind& kind);
LimbAttachments ReadLimbAttachments(const BodyPartKind& kind);
void ReadHeadAttachments(const BodyPartKind& kind, LimbAttachments& joints, HeadAttachments& points);
