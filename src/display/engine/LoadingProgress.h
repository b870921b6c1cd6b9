#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class Bitmap;

// The loading screen: images, and a bar that grows. It is drawn seldom enough not to slow down the loading itself. All
// times are microseconds.
class LoadingProgress {
  public:
    LoadingProgress();
    ~LoadingProgress();

    // Keeps a copy of the image at its place; false when it has no pixels.
    bool AddImage(Bitmap& image);
    const std::vector<std::unique_ptr<Bitmap>>& GetImages() const { return images; }
    void ReleaseImages();

    // The image stays the caller's, who must keep it until the end. False for none, which leaves the one before.
    bool SetBar(Bitmap* image);
    Bitmap* GetBar() const { return bar; }

    // Nothing starts without a bar.
    bool Start(int32_t newTotal, uint64_t newRefreshPeriod);
    // True when the screen is to be drawn now.
    bool Advance(int32_t step, uint64_t now);
    // How long that took.
    void RecordDrawing(uint64_t duration);
    void End();

    bool IsActive() const { return active; }
    // How much of the bar is to be seen, in pixels from its left.
    int32_t GetBarLength() const;

  private:
    std::vector<std::unique_ptr<Bitmap>> images;
    Bitmap* bar = nullptr;
    bool active = false;
    int32_t total = 0;
    int32_t current = 0;
    int32_t drawnLength = -1;  // -1: nothing drawn yet
    uint64_t lastDrawing = 0;  // 0: none yet
    uint64_t averageDuration = 0;
    uint64_t refreshPeriod = 0;
};
