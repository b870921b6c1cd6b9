#include <SDL3/SDL.h>

#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <iostream>

#include "app/App.h"
#include "app/assets/PendingUpdates.h"
#include "app/CommandLine.h"
#include "app/input/EventHandler.h"
#include "app/input/InputQueue.h"
#include "app/MainLoop.h"
#include "app/requests/RequestChannel.h"
#include "app/settings/Settings.h"
#include "app/SystemDescription.h"
#include "common/AuthorSettings.h"
#include "common/ConfigFile.h"
#include "common/ErrorReport.h"
#include "common/FlightRecorder.h"
#include "common/GameClock.h"
#include "common/TickRequests.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/engine/DisplayHooks.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/SharedGallery.h"
#include "persistence/DirectoryManager.h"
#include "platform/CrashReporter.h"
#include "platform/Dialogs.h"
#include "platform/DisplayConnection.h"
#include "platform/Files.h"
#include "platform/Process.h"
#include "platform/SystemInfo.h"
#include "platform/TextEncoding.h"
#include "world/GameVariables.h"
#include "world/World.h"
#include "world/WorldHooks.h"

namespace {

constexpr const char* usage =
    "lantern [--autokill] [GAME]\n"
    "Plays the game in this folder, the one with the file machine.cfg, or GAME, which has been played before.\n"
    "With --autokill, agents whose scripts fail are removed without a question.\n";

void SDLCALL ForwardSdlLog(void*, int, SDL_LogPriority, const char* message) {
    std::fprintf(stderr, "SDL: %s\n", message);
    platform::WriteDebugOutput(std::string(message) + "\n");
}

void WarpMouse(Point position) {
    constexpr SDL_WindowFlags focus = SDL_WINDOW_INPUT_FOCUS | SDL_WINDOW_MOUSE_FOCUS;
    SDL_Window* const window = GetDisplayEngine().GetWindow();
    if (!window || (SDL_GetWindowFlags(window) & focus) != focus) return;
    const Vector2 pixel = ViewToWindow({float(position.x), float(position.y)});
    SDL_WarpMouseInWindow(window, pixel.x, pixel.y);
}

std::vector<std::shared_ptr<Bitmap>> LoadImages(const std::string& path) {
    std::vector<std::shared_ptr<Bitmap>> images;
    const GalleryShare gallery = AcquireGallery(path);
    for (uint32_t image = 0; gallery && image < gallery->imageCount; ++image)
        images.push_back(gallery->GetBitmap(image));
    return images;
}

// A dialog may come while the view is being drawn, or while there is only half a world.
void RedrawBehindDialog() {
    MainCamera& camera = GetMainCamera();
    if (camera.IsDisabled() || camera.DrawsWithoutPresenting() || GetDisplayEngine().IsDrawing()) return;
    camera.Render(true, false);
}

// Modules that include nothing of the program get from here what they need of it.
void ConnectModules() {
    SetErrorReportHooks({
        .describeSystem = [] { return DescribeOperatingSystem() + "\n" + DescribeDisplay() + "\n"; },
        .describeVersion = App::GetVersionString,
        .beforeDialog = [] { GetDisplayEngine().SuspendFullscreen(); },
        .redrawWindow = RedrawBehindDialog,
        .afterDialog = [] { GetDisplayEngine().ResumeFullscreen(); },
        .requestQuit = [] { theTickRequests.myTerminationSignalled = true; },
    });
    DirectoryManager::SetCurrentWorldName([] { return theWorld ? theWorld->name : std::string(); });
    DisplayHooks& display = GetDisplayHooks();
    display.buildWindowTitle = [] { return GetApp().BuildWindowTitle(); };
    display.getWorldTime = [] { return theClock.myWorldTime; };
    display.viewResized = [] { theTickRequests.myViewResized = true; };
    display.redrawView = [] { GetMainCamera().RequestRedraw(); };
    display.loadImages = LoadImages;
    WorldHooks& world = GetWorldHooks();
    world.startReadingProgress = [] { GetApp().StartProgressIndicator(App::ReadingProgress); };
    world.startWritingProgress = [] { GetApp().StartProgressIndicator(App::WritingProgress); };
    world.advanceProgress = [](uint32_t steps) { GetApp().AdvanceProgress(steps); };
    world.endProgress = [] { GetApp().EndProgress(); };
    world.refreshTexts = [] { GetApp().RefreshCatalogue(); };
    theInputQueue.SetMouseWarp(WarpMouse);
}

// Before SDL is there, everything that writes and reports has to be.
void PrepareProcess() {
    platform::SetUpCrashReporter("Quillarks Engine", App::GetVersionString());
    platform::InstallQuitSignals();
    platform::LimitMemory();
    platform::CaptureConsole();
    SDL_SetLogOutputFunction(ForwardSdlLog, nullptr);
    std::setlocale(LC_NUMERIC, "C");
    ConnectModules();
    std::atexit(FlightRecorder::Close);
}

void TakeCommandLine(const CommandLine& commandLine) {
    App& app = GetApp();
    const auto setMode = [&](bool& flag, const char* variable) {
        flag = true;
        theZureVariables.Get(variable).SetInteger(1);
    };
    app.myGameName = commandLine.gameName;
    theAuthorSettings.myAutokill = commandLine.autokill;
    if (commandLine.mode == CommandLine::Mode::ScreenSaver) setMode(app.myIsScreenSaver, "engine_screensaver");
    if (commandLine.mode == CommandLine::Mode::Preview) setMode(app.myIsPreview, "engine_scrpreview");
    if (commandLine.mode == CommandLine::Mode::Configuration) setMode(app.myIsConfiguration, "engine_scrconfig");
}

// No settings file, and nothing that the registry or the folder itself tells instead.
bool IsInFolderOfGame() {
    return platform::GetFileInfo("machine.cfg") || !MachineConfig().GetString("Main Directory").empty();
}

// Who starts the program by itself has done nothing wrong.
void ExplainStart() {
    platform::Question question;
    question.title = "Quillarks Engine";
    question.text = "There is no game in " + platform::AbsolutePath(".") +
                    "\n\nThe engine is started in the folder of a game, the one with the file machine.cfg.";
    question.buttons = {"OK"};
    question.escapeButton = 0;
    AskInWindow(question);
}

// The settings, and all texts. False when the program cannot go on.
bool ReadGame() {
    if (!GetApp().LoadConfiguration()) {
        ShowErrorMessage(
            "NLE0015: Parsing error reading in configuration file, machine.cfg or user.cfg\n" + FindMalformedSetting(),
            "InitInstance");
        return false;
    }
    if (!IsInFolderOfGame()) {
        ExplainStart();
        return false;
    }
    if (!DirectoryManager::ReadFromConfigurationFiles()) return false;
    FlightRecorder::SetDirectory(DirectoryManager::GetSettingsDirectory());
    // Another engine may be using the files that would be replaced.
    if (platform::TakeInstanceLock(GetApp().myGameName, DirectoryManager::GetMainDirectory(WorldsDirectory, true)))
        ApplyPendingUpdates();
    return GetApp().RefreshCatalogue();
}

bool StartSdl() {
    // The desktop calls the game so, among others where it mixes sounds.
    SDL_SetAppMetadata(platform::EnsureUtf8(GetApp().myGameName).c_str(), App::GetVersionString().c_str(), nullptr);
    if (!SDL_Init(SDL_INIT_VIDEO)) {
        std::cerr << "Failed to initialise SDL " << std::endl << SDL_GetError() << std::endl;
        return false;
    }
    // With fewer frames, sound gets gaps whenever the machine is busy.
    SDL_SetHint(SDL_HINT_AUDIO_DEVICE_SAMPLE_FRAMES, "2048");
    int32_t soundDisabled = 0;
    UserConfig().GetInteger("DisableSound", soundDisabled);
    // A machine without sound can still show the game.
    if (soundDisabled != 1 && !SDL_InitSubSystem(SDL_INIT_AUDIO))
        std::cerr << "There is no sound: " << SDL_GetError() << std::endl;
    SDL_HideCursor();
    return true;
}

void PrepareWindow() {
    SDL_Window* const window = GetDisplayEngine().GetWindow();
    if (!window) return;
    if (const std::string icon = UserConfig().GetString("Icon"); !icon.empty()) {
        if (SDL_Surface* const image = SDL_LoadBMP(platform::ResolvePath(icon).c_str())) {
            SDL_SetWindowIcon(window, image);
            SDL_DestroySurface(image);
        }
    }
    GetDisplayEngine().UpdateWindowTitle();
    SDL_StartTextInput(window);
}

// A library that gives up calls exit(), from wherever it stands: nothing that the program is at work with may be
// destroyed there.
bool isRunning = false;
void GuardAgainstExit() {
    isRunning = true;
    std::atexit([] {
        if (!isRunning) return;
        std::cerr << "A library has ended the program." << std::endl;
        platform::EndProcessNow(1);
    });
}

// For whoever ends the program from outside, or while its scripts stand still: these had no chance to do it.
void SaveRunningWorld() {
    if (theTickRequests.myTerminationSignalled || !theWorld || theWorld->IsStartup()) return;
    FlightRecorder::Log(FlightRecorder::Shutdown, "Saving world '%s' before the end", theWorld->name);
    if (!theWorld->Save()) FlightRecorder::Log(FlightRecorder::Error, "World save failed for '%s'", theWorld->name);
}

// Gives the exit code.
int RunProgram(const std::vector<std::string>& arguments) {
    FlightRecorder::Log(FlightRecorder::Startup, "Processing command line\n");
    TakeCommandLine(ReadCommandLine(arguments, platform::GetProgramPath()));
    // There is nothing to be seen in the small picture of a preview.
    if (GetApp().myIsPreview || !ReadGame()) return 0;
    if (!StartSdl()) return 1;
    if (!GetApp().Init()) return 0;
    theRequestChannel.Start(GetApp().myGameName, WakeMainLoop);
    PrepareWindow();
    StartLiveResizeWatch();
    GuardAgainstExit();
    MainLoop().Run();
    if (theTickRequests.myWindowClosed || platform::QuitSignalled()) SaveRunningWorld();
    return 0;
}

// However far the program has come.
void EndProgram() {
    isRunning = false;
    StopLiveResizeWatch();
    // Its thread may wait for the display.
    if (!platform::IsDisplayLost()) theRequestChannel.Stop();
    if (SDL_WasInit(SDL_INIT_VIDEO)) GetApp().ShutDown();
}

// Runs one part of the program. What escapes from it is shown, and ends the program with code 1.
template <typename Part>
int Guard(Part part) {
    try {
        return part();
    } catch (const std::exception& error) {
        FlightRecorder::Log(FlightRecorder::Error, "FATAL: Unrecoverable exception in main: %s", error.what());
        ShowExceptionError(error, "main");
        FlightRecorder::Log(FlightRecorder::Shutdown, "Exiting due to unrecoverable exception");
    } catch (...) {
        FlightRecorder::Log(FlightRecorder::Error, "FATAL: Unknown unrecoverable exception in main");
        ShowErrorMessage("NLE0004: Unknown exception caught in initialisation or main loop", "main");
        FlightRecorder::Log(FlightRecorder::Shutdown, "Exiting due to unknown unrecoverable exception");
    }
    return 1;
}

}  // namespace

int main(int argc, char** argv) {
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    if (arguments == std::vector<std::string>{"--help"}) {
        std::cout << usage;
        return 0;
    }
    if (const std::string report = FindCrashReportPath(arguments); !report.empty()) {
        platform::ShowCrashDialog("Quillarks Engine", report);
        return 0;
    }
    PrepareProcess();
    int code = Guard([&] { return RunProgram(arguments); });
    code |= Guard([] {
        EndProgram();
        return 0;
    });
    std::fflush(nullptr);
    if (platform::IsDisplayLost()) {
        FlightRecorder::Close();
        platform::EndProcessNow(code);
    }
    SDL_Quit();
    return code;
}
