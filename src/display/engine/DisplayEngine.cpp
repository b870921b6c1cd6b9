/*
 * Holds the program's one engine and does the work that does not depend on a device: it decides
 * whether something may be drawn, keeps the order of steps in a frame, and runs transitions and
 * the loading screen. The device work itself is left to virtual methods. A view enters through
 * RenderView, which calls DrawView and then PresentFrame, where ShowFrame brings it to the screen.
 * The last view drawn for the window stays in windowView, so that transitions can present it
 * again.
 */
#include "display/engine/DisplayEngine.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <iostream>
#include <utility>

#include "common/Random.h"
#include "display/engine/DisplayHooks.h"
#include "display/engine/SceneView.h"
#include "display/images/Bitmap.h"
#include "display/images/PngCodec.h"
#include "platform/DisplayConnection.h"

namespace {

// Outlives all statics of the program: views and images that end with it still speak to their engine.
std::unique_ptr<DisplayEngine>& TheEngine() {
    // The pointer is allocated and never deleted, so no static destructor destroys the engine at
    // exit; SetDisplayEngine has to be called for that.
    static auto& engine = *new std::unique_ptr<DisplayEngine>;
    return engine;
}

uint64_t GetMicroseconds() {
    return SDL_GetTicksNS() / 1000;
}

}  // namespace

DisplayHooks& GetDisplayHooks() {
    static DisplayHooks hooks;
    return hooks;
}

DisplayEngine& GetDisplayEngine() {
    if (!TheEngine()) TheEngine() = std::make_unique<DisplayEngine>();
    return *TheEngine();
}

void SetDisplayEngine(std::unique_ptr<DisplayEngine> engine) {
    // A move assignment alone would store the new engine first and destroy the old one afterwards,
    // whose destructor would then find its successor in GetDisplayEngine.
    TheEngine().reset();
    TheEngine() = std::move(engine);
}

DisplayEngine::~DisplayEngine() {
    // The derived part is already gone here, so virtual calls reach only the versions of this
    // class. That is why an engine with a device must call Shutdown in its own destructor.
    Shutdown();
}

void DisplayEngine::ReportBackend(const std::string& suffix) const {
    const uint64_t capacity = videoMemory.dedicatedVideoMemory;
    const uint64_t budget = videoMemory.budget;
    const bool isUnified = videoMemory.unifiedMemory;
    std::cout << "Renderer backend: " << GetBackendName();
    if (const std::string description = DescribeBackend(); !description.empty())
        std::cout << " [" << description << "]";
    // With unified memory and a known budget the capacity is left out, and the budget stands
    // alone. Shifting by 20 turns bytes into MiB: 8589934592 becomes 8192.
    if (capacity != 0 && !(budget != 0 && isUnified)) {
        std::cout << (isUnified ? ", GPU-addressable capacity " : ", VRAM capacity ") << (capacity >> 20) << " MiB";
    }
    if (budget != 0) {
        std::cout << ", GPU memory budget " << (budget >> 20) << " MiB";
        if (videoMemory.currentUsage != 0) std::cout << " (usage " << (videoMemory.currentUsage >> 20) << " MiB)";
    }
    if (capacity == 0 && budget == 0) {
        std::cout << ", VRAM unknown";
    } else if (!videoMemory.valid) {
        std::cout << ", adapter match estimated";
    }
    if (isUnified) std::cout << ", unified memory";
    if (const uint64_t cap = layout.GetSurfaceCap()) std::cout << ", zoom surface cap " << (cap >> 20) << " MiB";
    std::cout << suffix << std::endl;
}

void DisplayEngine::RenderView(SceneView& view, bool offscreenOnly, RenderTarget* target) {
    if (progress.IsActive() || !drawingEnabled || !HasDevice() || recovery.IsLost()) return;
    if (target) {
        statistics.Count(FrameStatistics::RemoteCameras);
    } else {
        // Only the window has to be ready; a view for a render target is drawn without this check.
        if (!IsReadyToDraw()) return;
        statistics.BeginFrame(SDL_GetTicksNS());
        windowView = &view;
    }
    progress.ReleaseImages();
    // A view may show other views.
    const RenderTarget* const outerTarget = std::exchange(currentTarget, target);
    // The old value is put back rather than false, because a nested view returns into an outer one
    // that is still drawing.
    const bool wasDrawing = std::exchange(isDrawing, true);
    platform::WhileDisplayLasts([&] { DrawView(view, offscreenOnly, target); });
    isDrawing = wasDrawing;
    currentTarget = outerTarget;
    // A frame presented after drawing into a target passes null, so ShowFrame gets no view whose
    // floating parts it could add.
    if (!offscreenOnly) PresentFrame(target ? nullptr : &view);
    if (!target) EvictIdleTextures();
}

void DisplayEngine::PresentFrame(SceneView* view) {
    if (!drawingEnabled || !HasDevice()) return;
    platform::WhileDisplayLasts([&] {
        // Only frames that were really shown count for the frame rate, while the statistics below
        // end their frame in either case.
        if (ShowFrame(view)) pacing.RecordPresent(SDL_GetTicksNS());
    });
    if (statistics.EndFrame(SDL_GetTicksNS())) std::cerr << statistics.TakeReport(IsGPUEngine()) << std::flush;
}

void DisplayEngine::PresentTransition() {
    // Cleared first, so that it stays false if ShowFrame does not get to return.
    isTransitionShown = false;
    platform::WhileDisplayLasts([this] { isTransitionShown = ShowFrame(windowView); });
    if (isTransitionShown) pacing.RecordPresent(SDL_GetTicksNS());
}

// In a window that is minimised, vertical sync holds nothing back.
uint64_t DisplayEngine::GetTransitionPeriod() const {
    // 0 tells the transition not to wait by itself, since vertical sync already holds its frames
    // back. If the last frame was not shown, or sync does not pace, the refresh period is used
    // instead.
    const bool isDisplayPacing = isTransitionShown && pacing.IsVSyncActive() && pacing.IsVSyncPacing();
    return isDisplayPacing ? 0 : GetRefreshPeriod();
}

void DisplayEngine::ForgetView(const SceneView& view) {
    // Must be called before a view is destroyed, or PresentTransition would pass on a dangling
    // pointer.
    if (windowView == &view) windowView = nullptr;
}

bool DisplayEngine::NeedsSnapshot(bool offscreenOnly) const {
    return offscreenOnly || settings.crt || screenEffect.IsActive() || std::abs(layout.GetZoom() - 1) > 0.0001f ||
           layout.GetWindowPixels() != layout.GetLogicalSize();
}

void DisplayEngine::SaveScreenshot(const std::vector<uint32_t>& pixels, Size size) {
    // Taking the path out ends the request, so a failed write is not repeated with the next frame.
    const std::string path = std::exchange(screenshotPath, {});
    // A failure that does not set errno would otherwise leave an old value here, perhaps 0, which
    // GetScreenshotError reports as success.
    errno = EIO;
    if (WritePngFile(path, pixels.data(), size.width, size.height)) return;
    screenshotError = errno;
    std::cerr << "Window snapshot write failed: " << path << std::endl;
}

float DisplayEngine::GetMeasuredFrameRate() const {
    return pacing.GetFrameRate(SDL_GetTicksNS());
}

uint64_t DisplayEngine::GetRefreshPeriod() const {
    const SDL_DisplayMode* const mode = window ? SDL_GetCurrentDisplayMode(SDL_GetDisplayForWindow(window)) : nullptr;
    // Rounded up, so the period is not shorter than the display's: 144 Hz gives 6944445 ns.
    // Without a window or a known rate it is that of 60 Hz.
    return mode && mode->refresh_rate > 0 ? uint64_t(std::ceil(1e9 / mode->refresh_rate)) : 16666667;
}

void DisplayEngine::CheckVSyncPacing(bool presented, uint64_t frameTime, uint64_t refreshPeriod) {
    // FramePacing judges the frame; the rest is only the message. A frame of 4000000 ns is
    // reported as 4 ms and 250 fps.
    if (!pacing.CheckVSync(presented, frameTime, refreshPeriod)) return;
    const double rate = frameTime == 0 ? 0 : std::round(1e9 / double(frameTime));
    std::cerr << "[display] VSync is enabled and the " << (IsGPUEngine() ? "swapchain" : "renderer")
              << " accepted it, but we're unable to limit the frame rate (frames complete in ~"
              << double(frameTime) / 1e6 << "ms, ~" << rate << " fps uncapped, on a ~"
              << std::round(1e9 / double(refreshPeriod))
              << "Hz display). Capping to the refresh rate instead. Check the GPU driver / compositor VSync setting or "
                 "set MaxFPS in user.cfg."
              << std::endl;
}

bool DisplayEngine::ReadRenderTarget16(RenderTarget& target, std::vector<uint16_t>& pixels, Size& size) {
    std::vector<uint32_t> wide;
    if (!ReadRenderTarget32(target, wide, size)) return false;
    pixels.resize(wide.size());
    // Alpha is forced to opaque before the reduction, so that black pixels do not come out as 0,
    // whatever alpha the target held.
    std::transform(wide.begin(), wide.end(), pixels.begin(),
                   [](uint32_t pixel) { return Reduce565(pixel | opaqueAlpha); });
    return true;
}

Transitions::Timing DisplayEngine::GetTransitionTiming() const {
    const uint64_t period = settings.maxFPS > 0 ? 1'000'000'000 / uint64_t(settings.maxFPS) : 0;
    // Milliseconds become nanoseconds. The cast comes before the multiplication, which would
    // overflow 32 bits from 2148 ms on. A limit of 60 frames gives a period of 16666666 ns, no
    // limit gives 0.
    return {uint64_t(settings.transitionTime) * 1'000'000, period};
}

TransitionSteps* DisplayEngine::GetUsableTransitionSteps() {
    return drawingEnabled && HasDevice() ? GetTransitionSteps() : nullptr;
}

void DisplayEngine::BeginTransition() {
    transitions = {};
    if (TransitionSteps* const steps = GetUsableTransitionSteps()) transitions.Begin(*steps);
}

void DisplayEngine::EndTransition() {
    transitions = {};
    // Asks for the steps directly, unlike BeginTransition, so the end reaches them even if drawing
    // has been disabled or the device lost in between.
    if (TransitionSteps* const steps = GetTransitionSteps()) transitions.End(*steps);
}

bool DisplayEngine::PlayHorizontalCurtainTransition() {
    TransitionSteps* const steps = GetUsableTransitionSteps();
    return steps && transitions.PlayCurtain(*steps, GetTransitionTiming(), true);
}

bool DisplayEngine::PlayVerticalCurtainTransition() {
    TransitionSteps* const steps = GetUsableTransitionSteps();
    return steps && transitions.PlayCurtain(*steps, GetTransitionTiming(), false);
}

bool DisplayEngine::PlayWipeTransition() {
    TransitionSteps* const steps = GetUsableTransitionSteps();
    return steps && transitions.PlayWipe(*steps, GetTransitionTiming());
}

bool DisplayEngine::PlayShrinkTransition(int32_t x, int32_t y) {
    TransitionSteps* const steps = GetUsableTransitionSteps();
    if (!steps) return false;
    // The point is passed as a fraction of the logical screen: x = 200 at a width of 800 becomes
    // 0.25.
    const Vector2 point = {float(x) / float(GetLogicalWidth()), float(y) / float(GetLogicalHeight())};
    return transitions.PlayShrink(*steps, GetTransitionTiming(), point);
}

bool DisplayEngine::PlayStripeTransition() {
    TransitionSteps* const steps = GetUsableTransitionSteps();
    return steps && transitions.PlayStripes(*steps, GetTransitionTiming());
}

// It ends with the image on the screen, and the new view still to be shown.
bool DisplayEngine::PlayGalleryZoomTransition() {
    TransitionSteps* const steps = GetUsableTransitionSteps();
    // The image is chosen in a callback, so the gallery is not loaded before PlayZoom asks for an
    // image.
    if (steps) transitions.PlayZoom(*steps, GetTransitionTiming(), [this] { return ChooseTransitionImage(); });
    return false;
}

Bitmap* DisplayEngine::ChooseTransitionImage() {
    if (transitionImages.empty() && !transitionGallery.empty()) {
        // What fails to load is not tried again.
        const std::string path = std::exchange(transitionGallery, {});
        // The hook may throw, but the engine must not. The list then stays empty and the caller
        // gets null.
        try {
            transitionImages = GetDisplayHooks().loadImages(path);
        } catch (const std::exception&) {
        }
    }
    // The first image is not for this.
    if (transitionImages.size() < 2) return nullptr;
    // With five images the bounds are 1 and 4, which leaves out index 0.
    return transitionImages[size_t(RandomInteger(1, int32_t(transitionImages.size()) - 1))].get();
}

bool DisplayEngine::ShowLoadingImage(Bitmap* image) {
    if (!image || !HasDevice() || !progress.AddImage(*image)) return false;
    ShowLoadingScreen();
    return true;
}

void DisplayEngine::StartProgress(int32_t total) {
    // Nanoseconds become microseconds, the unit of GetMicroseconds, rounded up: 16666667 gives
    // 16667.
    if (drawingEnabled) progress.Start(total, (GetRefreshPeriod() + 999) / 1000);
}

void DisplayEngine::AdvanceProgress(int32_t step) {
    const uint64_t start = GetMicroseconds();
    if (!progress.Advance(step, start)) return;
    ShowLoadingScreen();
    // The time spent on drawing is handed back to LoadingProgress, which decides in Advance
    // whether a step is worth a new picture.
    progress.RecordDrawing(GetMicroseconds() - start);
}

void DisplayEngine::EndProgress() {
    // Progress has to end before the redraw, since RenderView returns at once while it is active.
    progress.End();
    GetDisplayHooks().redrawView();
}

void DisplayEngine::ShowLoadingScreen() {
    if (HasDevice() && IsReadyToDraw()) platform::WhileDisplayLasts([this] { DrawLoadingScreen(); });
}
