#pragma once

#include <string>

namespace platform {

std::string GetProgramPath();

// One engine for each game of a session, and for each folder of worlds, whatever session or user it belongs to. Held
// until the process ends, however it ends; asking again does no harm. False only when another engine is there.
bool TakeInstanceLock(const std::string& game, const std::string& folder);

// Before SDL_Init. SIGINT, SIGTERM and SIGHUP ask for an end in order; a second one, but for SIGHUP, ends the process
// at once.
void InstallQuitSignals();
// True once such a signal has come, or the display has gone away; the main loop asks in each pass.
bool QuitSignalled();

// Standard output and error unbuffered; where one is closed, a file takes its place.
void CaptureConsole();

// To three quarters of what the machine has. Whoever asks for more gets an error that can be handled; without a limit,
// the system would end the whole process.
void LimitMemory();

bool OpenWebPage(const std::string& address);

// Without destructors and without saving.
[[noreturn]] void EndProcessNow(int code);

}  // namespace platform
