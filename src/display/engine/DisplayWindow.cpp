/*
 * Creates the window, moves it between windowed and full-screen, and keeps the logical layout in
 * step with it. Start has to run first: it fills the mode list, reads the settings, recalls the
 * saved placement and ends in SetUpWindow, through which later switches pass as well. SetUpWindow
 * reads back from SDL what really came about, then takes up a waiting placement and refits the
 * layout. The size in windowedSize is logical, so it is multiplied by GetWindowScale on the way to
 * SDL and divided by it on the way back. After a lost device, PollDeviceRecovery makes a new one
 * and refits the layout again.
 */
#include <SDL3/SDL.h>

#include <algorithm>
#include <iostream>
#include <utility>

#include "common/ConfigFile.h"
#include "common/Format.h"
#include "common/Numbers.h"
#include "display/engine/DisplayEngine.h"
#include "display/engine/DisplayHooks.h"
#include "display/engine/WindowGeometry.h"
#include "platform/DisplayConnection.h"
#include "platform/TextEncoding.h"

namespace {

// SDL gives 0 when it cannot tell the scale; 1 then stands in, because window sizes are multiplied
// and divided by the result.
float GetContentScale(SDL_DisplayID display) {
    const float scale = SDL_GetDisplayContentScale(display);
    return scale > 0 ? scale : 1;
}

// Once for each list: displays come and go, and engines are tried in turn.
void ReportFullscreenModes(SDL_DisplayID display, const std::vector<Size>& modes) {
    static SDL_DisplayID reportedDisplay = 0;
    static std::vector<Size> reportedModes;
    if (display == reportedDisplay && modes == reportedModes) return;
    reportedDisplay = display;
    reportedModes = modes;
    const char* const name = SDL_GetDisplayName(display);
    std::string line = FormatText("  Available fullscreen modes [display %u \"%s\" scale %.2g, %zu modes]: ", display,
                                  name ? name : "?", SDL_GetDisplayContentScale(display), modes.size());
    for (const Size& mode : modes) line += FormatText("%dx%d ", mode.width, mode.height);
    std::cout << line << std::endl;
}

}  // namespace

bool DisplayEngine::Start(const std::string& gallery, bool startFullscreen) {
    if (!SDL_WasInit(SDL_INIT_VIDEO)) {
        std::cerr << "DisplayEngine::Start called before SDL video init" << std::endl;
        return false;
    }
    // Has to come before the search below, which turns the configured size into an index of this
    // list.
    RefreshFullscreenModes();
    transitionGallery = gallery;
    contentScale = GetContentScale(SDL_GetPrimaryDisplay());
    settings.Read(UserConfig(), contentScale, IsGPUEngine());
    layout.SetInterfaceScale(settings.interfaceScale);
    // Taken before LoadPlacement can change windowedSize, so a locked resolution does not follow
    // the size of the last saved window.
    lockedSize = {CountPixels(windowedSize.x), CountPixels(windowedSize.y)};
    const auto mode = std::find(fullscreenModes.begin(), fullscreenModes.end(), settings.fullscreenResolution);
    // -1 stands for the desktop's own size: UpdateLayout then takes no fixed size from the list.
    fullscreenMode = mode == fullscreenModes.end() ? -1 : int32_t(mode - fullscreenModes.begin());
    remembersPlacement = ShouldRememberWindowGeometry(UserConfig());
    // After settings.Read, since the saved size is divided by the scale from the settings, and
    // before SetUpWindow, which makes the window from windowedSize.
    if (remembersPlacement) LoadPlacement(startFullscreen);

    drawingEnabled = SetUpWindow(startFullscreen);
    return drawingEnabled;
}

// Keeps the saved placement for TakeUpPlacement. For a windowed start it also derives
// windowedSize, so that the window is created at about its final size; a full-screen start leaves
// scale and size as they are.
void DisplayEngine::LoadPlacement(bool startFullscreen) {
    SavedWindowGeometry geometry;
    WindowPlacement placement;
    if (!LoadSavedWindowGeometry(UserConfig(), geometry) || !PlaceSavedWindowGeometry(geometry, placement)) return;
    savedPlacement = placement;
    if (startFullscreen) return;
    // GetWindowScale, used by unscale below, has to go by the display on which the window will
    // open.
    contentScale = GetContentScale(placement.displayId);
    const auto unscale = [&](int32_t length, float otherwise) {
        // Rounds to the nearest logical unit: 1200 at scale 1.5 gives 800. A result of 63 or less
        // is taken for no usable size, and the former length stays.
        const int32_t logical = TruncateToInteger(length / GetWindowScale() + 0.5f);
        return logical > 63 ? float(logical) : otherwise;
    };
    windowedSize = {unscale(placement.width, windowedSize.x), unscale(placement.height, windowedSize.y)};
}

// A saved placement is used once and then dropped. After a full-screen start it waits here until
// the window is first found windowed. The size is read back from SDL, since the window may not
// have got exactly what was saved.
void DisplayEngine::TakeUpPlacement() {
    if (fullscreen || !savedPlacement) return;
    ApplyWindowPlacement(window, *savedPlacement);
    savedPlacement.reset();
    Size size;
    SDL_GetWindowSize(window, &size.width, &size.height);
    SetWindowedSize(size);
}

void DisplayEngine::SetWindowedSize(Size size) {
    // The fraction is kept, so that multiplying again in SetUpWindow does not shrink the window:
    // 1000 at scale 1.5 is stored as about 666.67.
    windowedSize = {float(size.width) / GetWindowScale(), float(size.height) / GetWindowScale()};
}

bool DisplayEngine::SetUpWindow(bool wantFullscreen) {
    const Vector2 exactSize = windowedSize * GetWindowScale();
    const Size size = {std::max(1, CountPixels(exactSize.x)), std::max(1, CountPixels(exactSize.y))};
    bool isSet = false;
    // The callback can only hand its result out through isSet, which starts as false, so that an
    // attempt that does not run to its end counts as failed.
    platform::WhileDisplayLasts(
        [&] { isSet = window ? ChangeWindow(size, wantFullscreen) : CreateWindow(size, wantFullscreen); });
    if (!isSet) return false;
    // Taken from the window and not from the wish, as the system may have decided otherwise.
    // TakeUpPlacement depends on this flag, and UpdateLayout has to measure the window after it
    // has been placed.
    fullscreen = (SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN) != 0;
    TakeUpPlacement();
    UpdateLayout();
    return true;
}

// On failure the window is null again, so the next SetUpWindow creates one instead of changing one
// without a device.
bool DisplayEngine::CreateWindow(Size size, bool wantFullscreen) {
    const std::string title = platform::EnsureUtf8(GetDisplayHooks().buildWindowTitle());
    const SDL_WindowFlags flags =
        SDL_WINDOW_RESIZABLE | SDL_WINDOW_HIGH_PIXEL_DENSITY | (wantFullscreen ? SDL_WINDOW_FULLSCREEN : 0);
    window = SDL_CreateWindow(title.c_str(), size.width, size.height, flags);
    if (!window) {
        std::cerr << "SDL_CreateWindow failed: " << SDL_GetError() << std::endl;
        return false;
    }
    platform::OutliveDisplay(window);
    if (!CreateDevice()) {
        SDL_DestroyWindow(window);
        window = nullptr;
        return false;
    }
    if (wantFullscreen) {
        // A null mode means SDL's borderless full screen at the desktop's resolution. The sync
        // waits for the pending change, because SetUpWindow reads flags and sizes right
        // afterwards.
        SDL_SetWindowFullscreenMode(window, nullptr);
        SDL_SyncWindow(window);
    }
    return true;
}

// The full screen is always the desktop's own: a chosen mode only sets the logical size, which is letterboxed into it.
bool DisplayEngine::ChangeWindow(Size size, bool wantFullscreen) {
    // The mode is set before the switch, and a failure there skips the switch. Going back to a
    // window leaves the mode alone.
    bool changed = (!wantFullscreen || SDL_SetWindowFullscreenMode(window, nullptr)) &&
                   SDL_SetWindowFullscreen(window, wantFullscreen);
    SDL_SyncWindow(window);
    if (changed && !wantFullscreen) {
        const auto resize = [this](Size wanted) {
            const bool isPossible = SDL_SetWindowSize(window, wanted.width, wanted.height);
            SDL_SyncWindow(window);
            return isPossible;
        };
        changed = resize(size);
        // Some window managers have given the window its old size back, and SDL has missed it: it hears of a change
        // only.
        Size known;
        SDL_GetWindowSize(window, &known.width, &known.height);
        // SDL would ignore a request for the size it believes it has, so a width one pixel larger
        // goes first: for 800x600, 801x600 and then 800x600.
        if (changed && known != size) changed = resize({size.width + 1, size.height}) && resize(size);
    }
    if (!changed) std::cerr << "Window mode change failed: " << SDL_GetError() << std::endl;
    return changed;
}

// The placement is saved while there is still a window to ask, and the device goes before the
// window it was created for.
void DisplayEngine::Shutdown() {
    SaveWindowPlacement();
    drawingEnabled = false;
    progress.End();
    transitions = {};
    transitionImages.clear();
    windowView = nullptr;
    DestroyDevice();
    if (window) SDL_DestroyWindow(window);
    window = nullptr;
}

void DisplayEngine::UpdateWindowTitle() {
    if (window) SDL_SetWindowTitle(window, platform::EnsureUtf8(GetDisplayHooks().buildWindowTitle()).c_str());
}

// Lists each size once, in SDL's order, although SDL has an entry for each refresh rate: 1920x1080
// at 60 and at 144 Hz becomes one. Without a window, or when its display is unknown, the primary
// display counts. If SDL fails, the count is 0 and the list stays empty.
void DisplayEngine::RefreshFullscreenModes() {
    SDL_DisplayID display = window ? SDL_GetDisplayForWindow(window) : 0;
    if (display == 0) display = SDL_GetPrimaryDisplay();
    fullscreenModes.clear();
    int count = 0;
    SDL_DisplayMode** const modes = SDL_GetFullscreenDisplayModes(display, &count);
    for (int i = 0; i < count; ++i) {
        const Size size = {modes[i]->w, modes[i]->h};
        if (std::find(fullscreenModes.begin(), fullscreenModes.end(), size) == fullscreenModes.end()) {
            fullscreenModes.push_back(size);
        }
    }
    SDL_free(modes);
    // UpdateLayout uses this as an index without checking its upper end, so it must not point past
    // a list that has become shorter.
    if (fullscreenMode >= int32_t(fullscreenModes.size())) fullscreenMode = -1;
    ReportFullscreenModes(display, fullscreenModes);
}

float DisplayEngine::GetWindowScale() const {
    const float scale = settings.displayScale * contentScale;
    return scale < 0.1f ? 1 : scale;
}

// Measures the window and fits the layout to it. A locked resolution goes before a chosen
// full-screen mode; with neither, no fixed size is set. Before there is a window, the windowed
// size serves at scale 1.
void DisplayEngine::UpdateLayout() {
    const Size plainSize = {CountPixels(windowedSize.x), CountPixels(windowedSize.y)};
    ScreenLayout::Window sizes = {plainSize, plainSize, 1, std::nullopt};
    if (window) {
        SDL_GetWindowSize(window, &sizes.size.width, &sizes.size.height);
        SDL_GetWindowSizeInPixels(window, &sizes.pixels.width, &sizes.pixels.height);
        sizes.scale = GetWindowScale();
    }
    if (settings.lockResolution) {
        sizes.fixedSize = lockedSize;
    } else if (fullscreen && fullscreenMode >= 0) {
        sizes.fixedSize = fullscreenModes[size_t(fullscreenMode)];
    }
    const float zoom = layout.GetZoom();
    layout.Fit(sizes);
    // A larger window may not allow as small a one.
    if (layout.GetZoom() != zoom) UpdateWindowTitle();
    LayoutChanged();
}

// The layout may settle on another zoom than the one asked for, so the comparison and the result
// go by what it holds afterwards.
float DisplayEngine::SetZoom(float zoom) {
    const float before = layout.GetZoom();
    if (layout.SetZoom(zoom) != before) UpdateWindowTitle();
    return layout.GetZoom();
}

float DisplayEngine::SetInterfaceScale(float scale) {
    const float before = layout.GetInterfaceScale();
    if (layout.SetInterfaceScale(scale) != before) UpdateWindowTitle();
    return layout.GetInterfaceScale();
}

float DisplayEngine::ChangeInterfaceScale(float scale) {
    // What gets stored is the scale the layout accepted, not the one asked for.
    scale = SetInterfaceScale(scale);
    UserConfig().Set("InterfaceScale", FormatText("%g", scale));
    GetDisplayHooks().viewResized();
    return scale;
}

// When the switch fails, SetUpWindow returns before it touches the fullscreen flag, so the flag
// keeps its former value.
bool DisplayEngine::ToggleFullscreen() {
    return SetUpWindow(!fullscreen);
}

// For changes that did not come through SetUpWindow, such as those by the window manager. True
// only if the state differs from the one known so far.
bool DisplayEngine::TakeUpFullscreen() {
    const bool isFull = window && (SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN) != 0;
    if (isFull == fullscreen) return false;
    fullscreen = isFull;
    TakeUpPlacement();
    UpdateLayout();
    return true;
}

void DisplayEngine::CycleFullscreenMode() {
    // With three modes the index runs -1, 0, 1, 2 and back to -1. From a window it is not
    // advanced, so the first call just enters full-screen with the mode chosen last.
    if (fullscreen && ++fullscreenMode == int32_t(fullscreenModes.size())) fullscreenMode = -1;
    SetUpWindow(true);
}

void DisplayEngine::SuspendFullscreen() {
    if (!drawingEnabled) return;
    fullscreenSuspended = fullscreen;
    if (fullscreenSuspended) SetUpWindow(false);
}

void DisplayEngine::ResumeFullscreen() {
    // The flag is cleared as it is read, so a second call does nothing, nor does one after a
    // suspension that began in a window.
    if (std::exchange(fullscreenSuspended, false)) SetUpWindow(true);
}

void DisplayEngine::ResizeWindow(int32_t width, int32_t height) {
    // A full-screen size must not overwrite windowedSize, which holds the size to return to.
    if (fullscreen) return;
    SetWindowedSize({width, height});
    UpdateLayout();
    SaveWindowPlacement();
}

void DisplayEngine::SaveWindowPlacement() {
    if (remembersPlacement && window && !fullscreen) SaveWindowGeometry(UserConfig(), window);
}

// The new scale has to be known before UpdateLayout, which passes it on. The hold-off at the end
// makes IsReadyToDraw and PollDeviceRecovery wait while the displays settle.
void DisplayEngine::HandleDisplayChanged() {
    RefreshFullscreenModes();
    if (window) contentScale = GetContentScale(SDL_GetDisplayForWindow(window));
    if (HasDevice()) {
        const Size before = layout.GetLogicalSize();
        UpdateLayout();
        if (layout.GetLogicalSize() != before) GetDisplayHooks().viewResized();
    }
    recovery.HoldOff(SDL_GetTicks());
}

bool DisplayEngine::IsWindowVisible() const {
    // Comes first, so that SDL is not asked about the window once the display is lost.
    if (!window || platform::IsDisplayLost()) return false;
    if ((SDL_GetWindowFlags(window) & (SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED)) != 0) return false;
    Size pixels;
    SDL_GetWindowSizeInPixels(window, &pixels.width, &pixels.height);
    return pixels.width > 0 && pixels.height > 0 && SDL_GetDisplayForWindow(window) != 0;
}

bool DisplayEngine::IsReadyToDraw() const {
    return !recovery.IsLost() && !recovery.IsHeldOff(SDL_GetTicks()) && IsWindowVisible();
}

// Tries to replace a lost device when an attempt is due, no hold-off runs and the window can be
// seen. Failures are recorded too, while deviceGeneration counts successes alone.
void DisplayEngine::PollDeviceRecovery() {
    const uint64_t now = SDL_GetTicks();
    if (!recovery.IsAttemptDue(now) || recovery.IsHeldOff(now) || !IsWindowVisible()) return;
    const bool recovered = RecreateDevice();
    recovery.RecordAttempt(now, recovered);
    if (!recovered) return;
    ++deviceGeneration;
    UpdateLayout();
    GetDisplayHooks().viewResized();
}

// Without a configured size, the surface gets a quarter of the free memory, between 32 and 1024
// MiB. With a budget of 8192 MiB and 2192 in use, 6000 are left; a quarter is 1500, cut to 1024.
// With no budget, 2048 MiB of dedicated memory give 512. If both are 0, it is 256.
void DisplayEngine::SetDeviceLimits(const platform::AdapterMemoryInfo& memory, int32_t maxTextureSize) {
    constexpr uint64_t miB = 1 << 20;
    videoMemory = memory;
    uint64_t surfaceCap = uint64_t(settings.zoomSurfaceMiB) * miB;
    if (surfaceCap == 0) {
        // Usage can exceed the budget; the minimum keeps the unsigned difference at 0 instead of
        // wrapping round.
        const uint64_t budgetLeft = memory.budget - std::min(memory.budget, memory.currentUsage);
        const uint64_t available = memory.budget != 0 ? budgetLeft : memory.dedicatedVideoMemory;
        const bool isUnknown = memory.budget == 0 && available == 0;
        surfaceCap = isUnknown ? 256 * miB : std::clamp(available / 4, 32 * miB, 1024 * miB);
    }
    layout.SetLimits(maxTextureSize, surfaceCap);
}
