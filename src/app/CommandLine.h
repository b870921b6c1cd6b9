#pragma once

#include <string>
#include <vector>

// What the program was started for.
struct CommandLine {
    enum class Mode { Game, ScreenSaver, Preview, Configuration };

    Mode mode = Mode::Game;
    bool autokill = false;
    std::string gameName;  // empty: the settings tell
};

// As a screen saver the program is told what to do by "/s", "/p" and "/c", and its file may be named after the game.
// Otherwise everything but "--autokill" is the game's name.
CommandLine ReadCommandLine(const std::vector<std::string>& arguments, const std::string& programPath);

// A crashed program is started anew to show its report: the path behind "--crash-report-dialog", which may hold blanks.
// Empty when it is not that.
std::string FindCrashReportPath(const std::vector<std::string>& arguments);
