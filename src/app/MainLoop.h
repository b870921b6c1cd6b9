#pragma once

#include <cstdint>

#include "app/TickPacer.h"

// What the program does while it runs: it takes input, lets the world tick, plays music, serves tools, draws, and
// sleeps until something of that is due again. Ticks follow the speed of the game, frames follow the display.
class MainLoop {
  public:
    MainLoop();

    // Until the program is told to end.
    void Run();

  private:
    void RunPass();
    uint64_t ChoosePassTime();
    void HandleWaitingEvents();
    void ServeWindow();
    void PlayMusic(double elapsed);
    void ServeTools();
    void DrawFrame(bool ticked);
    void ReportStall(uint64_t drawingTime) const;
    void ReportHiddenWindow();
    void WaitForNextPass(bool presentedBefore);
    bool WaitForEvents(uint64_t deadline);

    // All times are nanoseconds.
    uint64_t passStart;
    uint64_t passTime;         // for which the pass stands
    uint64_t nextPassDue = 0;  // 0: as soon as possible
    TickPacer ticks;
    double pendingMusic = 0;  // in milliseconds
    uint64_t frameTime;       // for which the last frame was drawn
    uint64_t lastPresent;
    bool toolServed = false;  // since the last frame was shown
    bool eventHandled = false;
    bool presented = false;  // by the present pass, or by the last one until it draws
    bool pacedByDisplay = false;
    uint32_t hiddenPasses = 0;
};

// Ends the wait for the next pass; from any thread.
void WakeMainLoop();
