/*
 * Does the arithmetic of metarooms that repeat sideways: folding a place into the band, finding
 * its copy nearest to a centre, and numbering the copies that a view shows.
 */
#include "display/scene/WrapCopies.h"

#include <cmath>

#include "common/FoldIntoRange.h"
#include "common/Numbers.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

int64_t DivideDown(int64_t distance, int64_t period) {
    return distance / period - (distance % period < 0);
}

}  // namespace

int32_t WrapBand::Fold(int32_t x) const {
    return Wraps() ? int32_t(FoldIntoRange<double>(x, left, period)) : x;
}

double WrapBand::FindNearest(double x, double centre) const {
    if (!Wraps() || !std::isfinite(x)) return x;
    // For x 1900, centre 100 and period 1000, fmod leaves 800; that is over half a period, so it
    // becomes -200 and the answer is -100.
    double distance = std::fmod(x - centre, double(period));
    if (std::abs(distance) > period / 2.0) distance -= std::copysign(double(period), distance);
    return centre + distance;
}

std::optional<WrapCopies> FindWrapCopies(int64_t left, int64_t right, int64_t viewLeft, int64_t viewRight,
                                         int32_t period) {
    constexpr int64_t mostCopies = 4096;
    // The period must be positive. A range from 0 to 100 at period 1000, seen from 950 to 2050,
    // has copies 1 and 2: -850 / 1000 rounds down to -1, and 2050 / 1000 to 2.
    const WrapCopies copies = {-DivideDown(right - viewLeft, period), DivideDown(viewRight - left, period)};
    if (copies.last - copies.first >= mostCopies) return std::nullopt;
    return copies;
}

WrapBand FindWrapBand(int32_t metaRoomId) {
    if (!theWorld || theWorld->GetMap().GetWrappingMetaRoomCount() == 0) return {};
    const MetaRoom* const metaRoom = theWorld->GetMap().GetMetaRoom(metaRoomId);
    if (!metaRoom || !metaRoom->wraps) return {};
    return {RoundToInteger(metaRoom->bounds.left), RoundToInteger(metaRoom->width)};
}
