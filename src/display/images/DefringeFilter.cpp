/*
 * Turns dark edge pixels partly transparent when their colour is a darkened copy of a brighter one
 * further in, and gives the transparent ground beside the image the colour of its neighbours. The
 * work is done on a copy with a margin, so neighbours can be read without checks of the bounds.
 * The ground reachable from the border is collected first, then the edge pixels next to it are
 * judged, and only then are results written. The working data lives in the filter and is refilled
 * by each call, so one filter can't serve two threads at once.
 */
#include "display/images/DefringeFilter.h"

#include <algorithm>
#include <cstdlib>

#include "display/images/PixelFormats.h"

namespace {

// FindInnerBrightness looks up to two pixels beyond the image, so this must be at least 2.
constexpr int32_t margin = 3;

// Darker edges are outlines meant as such.
constexpr int32_t darkestFringe = 6;

// Exterior and Outside must stay separate bits, since HasExteriorNeighbour joins eight places with
// | and tests for one. Transparent holes that can't be reached from the border stay Image.
enum Place : uint8_t { Image = 0, Exterior = 1, Outside = 2 };

struct Colour {
    explicit Colour(uint32_t pixel)
        : red(int32_t(pixel & 255)), green(int32_t(pixel >> 8 & 255)), blue(int32_t(pixel >> 16 & 255)) {}
    int32_t Brightness() const { return std::max({red, green, blue}); }

    int32_t red, green, blue;
};

// Is the edge the inner colour scaled down towards black?
bool IsDarkerCopy(const Colour& edge, int32_t brightness, const Colour& inner, int32_t innerBrightness) {
    if (float(brightness) / float(innerBrightness) >= 0.65f) return false;
    const auto isNear = [&](int32_t channel, int32_t innerChannel) {
        // For the edge (100, 50, 0) and the inner colour (200, 100, 0), brightness is 100 and 200,
        // so green scales to 50 and matches. innerBrightness must not be 0.
        const int32_t scaled = (innerChannel * brightness + innerBrightness / 2) / innerBrightness;
        return std::abs(channel - scaled) <= 14;
    };
    return isNear(edge.red, inner.red) && isNear(edge.green, inner.green) && isNear(edge.blue, inner.blue);
}

// A brightness of 100 against 200 gives a coverage of 0.5: alpha becomes 128, and (100, 50, 0)
// becomes (200, 100, 0). Alpha is at least 1, so the pixel never joins the transparent ones.
uint32_t MakePartlyTransparent(const Colour& edge, int32_t brightness, int32_t innerBrightness) {
    const float coverage = float(brightness) / float(innerBrightness);
    const float gain = float(innerBrightness) / float(brightness);
    const auto brighten = [&](int32_t channel) { return std::min(uint32_t(gain * float(channel) + 0.5f), 255u); };
    const uint32_t alpha = std::max(uint32_t(coverage * 255 + 0.5f), 1u);
    return MakePixel(brighten(edge.red), brighten(edge.green), brighten(edge.blue), alpha);
}

}  // namespace

void DefringeFilter::Apply(std::vector<uint32_t>& pixels, int32_t width, int32_t height) {
    if (width < 1 || height < 1 || pixels.size() < size_t(width) * size_t(height)) return;
    CopyWithMargin(pixels, width, height);
    FindExterior(width, height);
    if (exterior.empty()) return;
    FindFringe(width, height);
    // Written only after the whole search, so that each edge was judged by unchanged colours,
    // whatever the order.
    for (const Change& change : fringe) copy[change.at] = change.pixel;
    // Comes after the fringe, so the ground takes on the brightened colours. Blended pixels keep
    // alpha 0 and thus have no weight for those that follow.
    for (const size_t at : exterior) copy[at] = BlendNeighbours(at);
    for (int32_t y = 0; y < height; ++y) std::copy_n(&copy[GetIndex(0, y)], width, &pixels[size_t(y) * size_t(width)]);
}

size_t DefringeFilter::GetIndex(int32_t x, int32_t y) const {
    return size_t((y + margin) * stride + x + margin);
}

void DefringeFilter::CopyWithMargin(const std::vector<uint32_t>& pixels, int32_t width, int32_t height) {
    stride = width + 2 * margin;
    const size_t size = size_t(stride) * size_t(height + 2 * margin);
    // The margin is transparent and so has no weight in BlendNeighbours, while its place, Outside,
    // stops the search for the exterior.
    copy.assign(size, 0);
    places.assign(size, Outside);
    for (int32_t y = 0; y < height; ++y) {
        std::copy_n(&pixels[size_t(y) * size_t(width)], width, &copy[GetIndex(0, y)]);
        std::fill_n(&places[GetIndex(0, y)], width, uint8_t(Image));
    }
}

void DefringeFilter::FindExterior(int32_t width, int32_t height) {
    exterior.clear();
    const auto add = [&](size_t at) {
        if (places[at] != Image || !IsTransparent(copy[at])) return;
        // Marked at once, so that no pixel enters the list twice, not even a corner that both
        // loops below visit.
        places[at] = Exterior;
        exterior.push_back(at);
    };
    for (int32_t x = 0; x < width; ++x) {
        add(GetIndex(x, 0));
        add(GetIndex(x, height - 1));
    }
    for (int32_t y = 0; y < height; ++y) {
        add(GetIndex(0, y));
        add(GetIndex(width - 1, y));
    }
    // The list is queue and result in one and grows meanwhile, hence the index. Only the four
    // sides are followed, so the exterior doesn't slip through a diagonal gap in an outline.
    for (size_t next = 0; next < exterior.size(); ++next) {
        const size_t at = exterior[next];
        add(at - 1);
        add(at + 1);
        add(at - size_t(stride));
        add(at + size_t(stride));
    }
}

void DefringeFilter::FindFringe(int32_t width, int32_t height) {
    fringe.clear();
    for (int32_t y = 0; y < height; ++y) {
        for (size_t at = GetIndex(0, y), end = at + size_t(width); at < end; ++at) {
            if (IsTransparent(copy[at]) || !HasExteriorNeighbour(at)) continue;
            const Colour edge(copy[at]);
            const int32_t brightness = edge.Brightness();
            const int32_t inner = brightness < darkestFringe ? 0 : FindInnerBrightness(at);
            if (inner > 0) fringe.push_back({at, MakePartlyTransparent(edge, brightness, inner)});
        }
    }
}

bool DefringeFilter::HasExteriorNeighbour(size_t at) const {
    const uint8_t* const own = &places[at];
    const uint8_t* const above = own - stride;
    const uint8_t* const below = own + stride;
    return ((above[-1] | above[0] | above[1] | own[-1] | own[1] | below[-1] | below[0] | below[1]) & Exterior) != 0;
}

// The brightest colour inside whose darker copy an edge pixel is; 0 when there is none. Looks one and two steps away
// from each exterior neighbour, on the other side of the pixel.
int32_t DefringeFilter::FindInnerBrightness(size_t at) const {
    const Colour edge(copy[at]);
    const int32_t brightness = edge.Brightness();
    // An inner colour has to be brighter than the edge and reach at least 64, which also keeps the
    // divisor in IsDarkerCopy above 0. Each match raises the bar for the next.
    int32_t brightest = std::max(brightness, 63);
    bool found = false;
    const auto consider = [&](size_t candidate) {
        if (IsTransparent(copy[candidate])) return;
        const Colour inner(copy[candidate]);
        if (inner.Brightness() <= brightest || !IsDarkerCopy(edge, brightness, inner, inner.Brightness())) return;
        brightest = inner.Brightness();
        found = true;
    };
    for (int32_t dy = -1; dy <= 1; ++dy) {
        for (int32_t dx = -1; dx <= 1; ++dx) {
            if (places[at + size_t(dy * stride + dx)] != Exterior) continue;
            for (int32_t step = 1; step <= 2; ++step) {
                // An exterior neighbour on the left, dx = -1, leads to the pixels one and two to
                // the right.
                const size_t base = at - size_t(step * (dy * stride + dx));
                if (places[base] == Outside) continue;
                // The same direction after a quarter turn: for dx = -1 and dy = 0 it is one row,
                // giving the pixels above and below base.
                const auto across = size_t(dx * stride - dy);
                consider(base);
                consider(base - across);
                consider(base + across);
            }
        }
    }
    return found ? brightest : 0;
}

// The average colour of the neighbours that show, by how much they show, with alpha 0.
uint32_t DefringeFilter::BlendNeighbours(size_t at) const {
    const uint32_t* const own = &copy[at];
    const uint32_t* const above = own - stride;
    const uint32_t* const below = own + stride;
    // Most of the ground has no such neighbour.
    if (IsTransparent(above[-1] | above[0] | above[1] | own[-1] | own[1] | below[-1] | below[0] | below[1]))
        return *own;

    // At least one neighbour shows here, so weight ends above 0. Red 200 at alpha 255 and red 40
    // at alpha 85 give (51000 + 3400 + 170) / 340 = 160.
    uint32_t red = 0, green = 0, blue = 0, weight = 0;
    for (const uint32_t* const row : {above, own, below}) {
        for (ptrdiff_t column = -1; column <= 1; ++column) {
            const uint32_t pixel = row[column];
            const uint32_t alpha = pixel >> 24;
            red += alpha * (pixel & 255);
            green += alpha * (pixel >> 8 & 255);
            blue += alpha * (pixel >> 16 & 255);
            weight += alpha;
        }
    }
    const uint32_t half = weight / 2;
    return MakePixel((red + half) / weight, (green + half) / weight, (blue + half) / weight, 0);
}
