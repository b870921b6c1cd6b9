/*
 * Decides when a loading screen is due to be redrawn as work is counted up towards a total. SetBar
 * must come before Start, which resets the count; Advance then adds steps and answers whether to
 * draw now. The caller reports the cost of a drawing through RecordDrawing, and that cost
 * stretches the pause before the next one. End lets go of the bar and drops the copied images.
 */
#include "display/engine/LoadingProgress.h"

#include <algorithm>

#include "display/images/Bitmap.h"

LoadingProgress::LoadingProgress() = default;
LoadingProgress::~LoadingProgress() = default;

bool LoadingProgress::AddImage(Bitmap& image) {
    const int32_t width = image.GetWidth();
    const int32_t height = image.GetHeight();
    if (width <= 0 || height <= 0) return false;
    auto pixels = std::make_unique<uint32_t[]>(image.GetPixelCount());
    if (!image.ExportRgba(pixels.get(), {})) return false;

    auto copy = std::make_unique<Bitmap>();
    copy->SetPixels32(std::move(pixels), width, height);
    copy->position = image.position;
    images.push_back(std::move(copy));
    return true;
}

void LoadingProgress::ReleaseImages() {
    images.clear();
}

bool LoadingProgress::SetBar(Bitmap* image) {
    if (!image) return false;
    bar = image;
    return true;
}

bool LoadingProgress::Start(int32_t newTotal, uint64_t newRefreshPeriod) {
    if (!bar) return false;
    active = true;
    total = newTotal;
    current = 0;
    // No real length is -1, so the first Advance gets past the comparison of lengths even while
    // the bar is still empty.
    drawnLength = -1;
    lastDrawing = 0;
    averageDuration = 0;
    refreshPeriod = newRefreshPeriod;
    return true;
}

bool LoadingProgress::Advance(int32_t step, uint64_t now) {
    if (!active) return false;
    // Added in 64 bits, so that a huge step ends at the total instead of overflowing.
    current = int32_t(std::min<int64_t>(int64_t(current) + step, total));
    const int32_t length = GetBarLength();
    if (length == drawnLength) return false;

    // Loading goes before drawing, but for the last of the bar: that must be seen.
    const bool complete = total > 0 && (current >= total || length >= bar->GetWidth());
    // Twelve times the average keeps drawing to a small share of the time: at 5000 a drawing the
    // pause is 60000, while at 2000 the floor of 33333 holds.
    const uint64_t interval = std::max({uint64_t(33333), 12 * averageDuration, refreshPeriod});
    if (!complete && lastDrawing != 0 && now - lastDrawing < interval) return false;

    lastDrawing = now;
    drawnLength = length;
    return true;
}

void LoadingProgress::RecordDrawing(uint64_t duration) {
    // The first measurement counts whole, later ones by a quarter: 4000 followed by 8000 gives
    // (8000 + 12000) / 4 = 5000.
    averageDuration = averageDuration == 0 ? duration : (duration + 3 * averageDuration) / 4;
}

void LoadingProgress::End() {
    active = false;
    bar = nullptr;
    images.clear();
}

int32_t LoadingProgress::GetBarLength() const {
    if (!active || total <= 0) return 0;
    const int64_t width = bar->GetWidth();
    // The product is made in 64 bits before the division, and a negative count gives 0.
    return int32_t(std::clamp<int64_t>(current * width / total, 0, width));
}
