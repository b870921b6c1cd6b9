#pragma once

// A screen saver goes as soon as the mouse moves, even while it is still starting. Once the world runs, its scripts see
// to that.
void StartScreenSaverWatchdog();
void StopScreenSaverWatchdog();
// At each step of the start: nobody else asks for events before the main loop. Does nothing while there is no watchdog.
void FeedScreenSaverWatchdog();
