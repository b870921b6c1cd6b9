/*
 * Drives the program in passes: each one drains SDL's events, adapts to the window, runs the ticks
 * that are due, updates music, answers tools, draws and then sleeps. The time that a pass stands
 * for paces ticks and music, and the wait at its end leaves the due time for the next pass. Input
 * and tools leave flags that make the drawing step refresh the picture. Other threads end the
 * sleep through a semaphore or a registered SDL event, whichever the video driver calls for.
 */
#include "app/MainLoop.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <iostream>
#include <semaphore>
#include <string_view>
#include <utility>

#include "app/App.h"
#include "app/input/EventHandler.h"
#include "app/input/InputQueue.h"
#include "app/input/KeyCodes.h"
#include "app/requests/RequestChannel.h"
#include "app/requests/RequestManager.h"
#include "common/AuthorSettings.h"
#include "common/GameClock.h"
#include "common/TickRequests.h"
#include "common/UserSettings.h"
#include "display/cameras/MainCamera.h"
#include "display/cameras/StillPicture.h"
#include "display/engine/DisplayEngine.h"
#include "platform/DisplayConnection.h"
#include "platform/Process.h"
#include "script/machine/ZELKMachine.h"
#include "sound/SoundManager.h"
#include "sound/SoundRecovery.h"
#include "world/World.h"

namespace {

constexpr uint64_t millisecond = 1'000'000;

// 0 when SDL has no number left for it.
uint32_t GetWakeEvent() {
    static const uint32_t event = SDL_RegisterEvents(1);
    return event;
}

// The same for drivers without a screen: SDL would ask them for events a thousand times a second.
std::counting_semaphore wakeSignal(0);

bool HasNoScreen() {
    const char* const driver = SDL_GetCurrentVideoDriver();
    return !driver || driver == std::string_view("dummy") || driver == std::string_view("offscreen");
}

bool HasEnded() {
    return theTickRequests.myTerminationSignalled || theTickRequests.myWindowClosed || platform::QuitSignalled();
}

void RunTick() {
    GetApp().RunTick();
    theInputQueue.Clear();
}

bool IsWindowHidden() {
    SDL_Window* const window = GetDisplayEngine().GetWindow();
    constexpr SDL_WindowFlags hidden = SDL_WINDOW_OCCLUDED | SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED;
    return window && (SDL_GetWindowFlags(window) & hidden) != 0;
}

// While a debugger holds up a script, and with it the tick.
void ServePause() {
    // The tool that could let the script go on waits for the end of its own request.
    if (RequestManager::IsServing()) {
        ZELKMachine::tackPaused = false;
        return;
    }
    bool goesOn = false;
    platform::WhileDisplayLasts([&goesOn] {
        SDL_Event event;
        // A pending request must not wait for input, so events are only polled then. Otherwise
        // this sleeps for up to 50 ms, short enough to notice a signal to quit.
        bool hasEvent = theRequestChannel.IsRequestPending() ? SDL_PollEvent(&event) : SDL_WaitEventTimeout(&event, 50);
        for (; hasEvent; hasEvent = SDL_PollEvent(&event)) {
            if (event.type == GetWakeEvent()) continue;
            HandleEvent(event);
            if (event.type == SDL_EVENT_KEY_DOWN && IdentifyKey(event.key.key) == PauseKey) goesOn = true;
        }
    });
    // The end of the program also releases the script: Run looks at HasEnded only between passes,
    // and the held tick keeps its pass from finishing.
    if (goesOn || HasEnded()) {
        ZELKMachine::tackPaused = false;
        ZELKMachine::tackAgent.Clear();
    }
    RequestManager::HandleIncoming();
}

}  // namespace

void WakeMainLoop() {
    // Comes before the check below, so that a wait without a screen ends even if SDL gave no event
    // number. A release that nobody awaits yet is kept for the next wait.
    wakeSignal.release();
    if (GetWakeEvent() == 0) return;
    SDL_Event event{};
    event.type = GetWakeEvent();
    SDL_PushEvent(&event);
}

// Members are initialised in the order of their declaration, so passStart must stay declared
// before those that copy it.
MainLoop::MainLoop()
    : passStart(SDL_GetTicksNS()),
      passTime(passStart),
      ticks(RunTick, SDL_GetTicksNS),
      frameTime(passStart),
      lastPresent(passStart) {
    ZELKMachine::servePause = ServePause;
}

void MainLoop::Run() {
    while (!HasEnded()) RunPass();
}

void MainLoop::RunPass() {
    const bool presentedBefore = presented;
    passStart = SDL_GetTicksNS();
    // ChoosePassTime runs before the exchange stores its result, so it still sees the time of the
    // previous pass. It never returns less than that, which keeps the elapsed time from wrapping.
    const uint64_t previousTime = std::exchange(passTime, ChoosePassTime());
    const double elapsed = double(passTime - previousTime) / millisecond;
    HandleWaitingEvents();
    ServeWindow();
    const bool ticked = ticks.Run(elapsed);
    PlayMusic(elapsed);
    ServeTools();
    DrawFrame(ticked);
    if (!theClock.myFastestTicks) WaitForNextPass(presentedBefore);
}

// A pass stands for the time at which it was due, not for when the system got round to it. Otherwise ticks that come
// with every third frame would come with the second or the fourth, now and then, by a few microseconds.
uint64_t MainLoop::ChoosePassTime() {
    const uint64_t due = std::exchange(nextPassDue, 0);
    // Half the planned length either way. With the last pass at 100 ms and the next due at 116, a
    // start between 108 and 124 counts as 116; a start at 130 counts as 130.
    const uint64_t tolerance = due > passTime ? (due - passTime) / 2 : 0;
    const bool isOnTime = passStart + tolerance > due && passStart < due + tolerance;
    return isOnTime ? due : std::max(passTime, passStart);
}

void MainLoop::HandleWaitingEvents() {
    platform::WhileDisplayLasts([this] {
        for (SDL_Event event; SDL_PollEvent(&event);) {
            // A wake-up is no input: counted as handled, it would force a redraw.
            if (event.type == GetWakeEvent()) continue;
            HandleEvent(event);
            eventHandled = true;
        }
    });
}

void MainLoop::ServeWindow() {
    App& app = GetApp();
    DisplayEngine& display = GetDisplayEngine();
    app.myWindowHidden = IsWindowHidden();
    display.PollDeviceRecovery();
    if (const auto size = TakeSettledWindowSize(SDL_GetTicksNS())) {
        if (!GetMainCamera().IsDisabled()) {
            display.ResizeWindow(size->width, size->height);
            GetMainCamera().UpdateViewRect();
            LocateMouse();
        }
        // The next tick renders the view again and tells the agents. It is raised even when the
        // camera is disabled.
        theTickRequests.myViewResized = true;
        // The picture of the old size has gone, and while an author has stopped the world no tick draws another.
        eventHandled = true;
    }
    if (std::exchange(theTickRequests.myToggleFullScreenRequested, false)) app.ToggleFullScreenView();
}

// In real time, whatever the speed of the game.
void MainLoop::PlayMusic(double elapsed) {
    constexpr double period = 50;
    RecoverSound();
    pendingMusic += elapsed;
    if (pendingMusic < period) return;
    // Keeps the remainder but drops missed periods: 46 ms plus 16 gives one update and leaves 12,
    // while 230 ms also gives just one and leaves 30.
    pendingMusic = std::fmod(pendingMusic, period);
    if (GetApp().myFatalLoadFailure) return;
    if (theClock.myWorldRunning)
        UpdateMidiMusic();
    else if (theSoundManager)
        theSoundManager->Update(true);  // what a tool ends or silences
}

void MainLoop::ServeTools() {
    if (RequestManager::HandleIncoming()) toolServed = true;
}

void MainLoop::DrawFrame(bool ticked) {
    App& app = GetApp();
    DisplayEngine& display = GetDisplayEngine();
    const uint64_t presentedFrames = display.GetPresentedFrameCount();
    const uint64_t start = SDL_GetTicksNS();

    // Frames that the display paces stand for its steps, not for when the program got round to them.
    uint64_t newFrameTime = start;
    if (pacedByDisplay) {
        const uint64_t refreshPeriod = display.GetRefreshPeriod();
        // With the last frame at 100 ms and a period of 16, a start at 113 gives 116, but a late
        // start at 121 gives 121.
        newFrameTime = std::clamp(frameTime + refreshPeriod, start, start + 3 * refreshPeriod);
    }
    // A paced frame may be dated ahead of the clock. An unpaced one after it must not fall behind,
    // or the unsigned difference below would wrap.
    newFrameTime = std::max(newFrameTime, frameTime);

    const bool wantsFrame = theAuthorSettings.myDisplayRendering || theTickRequests.myRefreshDisplayAtEndOfTick;
    if (wantsFrame && !app.myFatalLoadFailure && !app.myWindowHidden) {
        // Tools alone cause at most one redraw per base tick interval, however quickly their
        // requests follow one another.
        const bool showsToolsWork =
            toolServed && start - lastPresent >= uint64_t(theClock.myBaseTickInterval) * millisecond;
        // Taken only when a frame is drawn, so a request made while the window is hidden waits
        // until it shows again.
        const bool refreshes = std::exchange(theTickRequests.myRefreshDisplayAtEndOfTick, false);
        const double step = std::min(double(newFrameTime - frameTime) / millisecond, 100.0);
        GetMainCamera().Update(float(step), theClock.myWorldRunning,
                               eventHandled || showsToolsWork || refreshes || (ticked && HasPictureChanged()));
    }
    frameTime = newFrameTime;
    eventHandled = false;

    // The camera may decide not to present, so only the display's count tells whether a frame came
    // out.
    presented = display.GetPresentedFrameCount() != presentedFrames;
    pacedByDisplay = presented && display.IsVSyncActive() && display.IsVSyncPacing();
    const uint64_t end = SDL_GetTicksNS();
    if (presented) {
        toolServed = false;
        lastPresent = end;
    }
    ReportStall(end - start);
    if (display.IsRenderStatsEnabled()) ReportHiddenWindow();
}

void MainLoop::ReportStall(uint64_t drawingTime) const {
    static const bool isWanted = std::getenv("OZM_LOOP_STALL") != nullptr;
    // Measured before the wait, so planned sleep is no stall.
    const uint64_t duration = SDL_GetTicksNS() - passStart;
    if (!isWanted || duration <= 50 * millisecond) return;
    std::cerr << "[loopstall] iter=" << double(duration) / millisecond
              << "ms present=" << double(drawingTime) / millisecond << "ms occluded=" << GetApp().myWindowHidden
              << " presented=" << presented << " fastticks=" << theClock.myFastestTicks << std::endl;
}

void MainLoop::ReportHiddenWindow() {
    if (GetApp().myWindowHidden) {
        // Reports the first hidden pass and then every sixtieth after it: 1, 61, 121.
        if (hiddenPasses++ % 60 == 0)
            std::cerr << "[render-stats] RENDER DISABLED: window occluded (no frames drawn; " << hiddenPasses
                      << " consecutive skipped)" << std::endl;
    } else if (hiddenPasses != 0) {
        std::cerr << "[render-stats] RENDER RESUMED: window visible (after " << std::exchange(hiddenPasses, 0)
                  << " skipped)" << std::endl;
    }
}

void MainLoop::WaitForNextPass(bool presentedBefore) {
    const App& app = GetApp();
    DisplayEngine& display = GetDisplayEngine();
    const uint64_t refreshPeriod = display.GetRefreshPeriod();
    uint64_t length = theUserSettings.myMaxFPS > 0 ? 1000 * millisecond / uint64_t(theUserSettings.myMaxFPS) : 0;
    // Without pacing by the display, nothing else would hold the loop back, so a pass lasts at
    // least one refresh period.
    if (!pacedByDisplay) length = std::max(length, refreshPeriod);
    if (app.myWindowHidden) length = uint64_t(theClock.myBaseTickInterval) * millisecond;

    // Counted from the pass time, so work shortens the sleep: 5 ms of work in a 16 ms pass leaves
    // 11.
    const uint64_t deadline = passTime + length;
    const uint64_t now = SDL_GetTicksNS();
    if (now >= deadline) {
        if (presentedBefore) display.CheckVSyncPacing(presented, now - passStart, refreshPeriod);
        if (pacedByDisplay) nextPassDue = passTime + refreshPeriod;
        return;
    }
    bool isOver = false;
    platform::WhileDisplayLasts([&] { isOver = WaitForEvents(deadline); });
    // nextPassDue stays 0 here, so the next pass takes its actual start time.
    if (!isOver) return;
    const uint64_t later = SDL_GetTicksNS();
    // WaitForEvents sleeps in whole milliseconds; this covers the rest.
    if (later < deadline) SDL_DelayNS(deadline - later);
    nextPassDue = deadline;
}

// False when the next pass is due at once.
bool MainLoop::WaitForEvents(uint64_t deadline) {
    if (HasNoScreen()) {
        // The minimum gives a length of zero once the deadline has passed, where a plain
        // subtraction would wrap.
        const auto length = std::chrono::nanoseconds(deadline - std::min(deadline, SDL_GetTicksNS()));
        return !wakeSignal.try_acquire_for(length);
    }
    if (GetWakeEvent() == 0) return true;
    for (uint64_t now = SDL_GetTicksNS(); now + millisecond <= deadline; now = SDL_GetTicksNS()) {
        // Checked before each sleep, because the wake event for this request may already have been
        // drained elsewhere.
        if (theRequestChannel.IsRequestPending()) return false;
        SDL_Event event;
        if (!SDL_WaitEventTimeout(&event, int32_t((deadline - now) / millisecond))) return true;
        if (event.type == GetWakeEvent()) return false;
        // Input is handled at once but does not end the wait; its effect shows with the next
        // frame.
        HandleEvent(event);
        eventHandled = true;
    }
    return true;
}
