#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "world/GameVariables.h"

class EntityImage;

// Up to three keys for one action; 0 is none.
using KeyBinding = std::array<uint8_t, 3>;

// The program: its start, its ticks and its end, and what scripts and the user have asked it for. The other modules
// read and set the fields; what needs more stands beside them as an operation.
class App {
  public:
    App();
    ~App();
    App(const App&) = delete;
    App& operator=(const App&) = delete;

    // --- Start and end ---

    // Both settings files; the registry and the game's folders fill in what they lack. False when one is malformed.
    bool LoadConfiguration();
    // From settings to a world on the screen. False when the program cannot go on; the reason was shown.
    bool Init();
    // From any state that Init may have reached.
    void ShutDown();

    // --- Ticks ---

    void RunTick();
    // In milliseconds, at the present speed.
    double GetTickPeriod() const { return double(myBaseTickInterval) * myWorldTickInterval / 50; }
    void StepTickInterval(bool faster);
    // How long the last ticks took on average, as a share of the period.
    float GetPace() const;

    // --- Worlds ---

    // In place of the present one. False when its backup failed as well: there is no world then to go on with.
    bool DoLoadWorld(const std::string& name);
    // What the fields below hold of the world's game variables.
    void ReadEngineGameVariables();

    // The bar on the screen while a world is read or written; none for the world of the start. The group says where the
    // catalogue tells how it looks.
    static constexpr int32_t ReadingProgress = 2;
    static constexpr int32_t WritingProgress = 8;
    void StartProgressIndicator(int32_t group);
    void AdvanceProgress(uint32_t steps);
    // Never throws.
    void EndProgress();

    // --- Texts and versions ---

    // All catalogues anew, and all that is made from them. The old texts stay when that fails.
    bool RefreshCatalogue();
    // As in the names of catalogue files: "en".
    static std::string GetLanguage();
    std::string BuildWindowTitle() const;
    static std::string GetVersionString();
    static std::string GetEditionVersion();
    // Where packages are looked for from the next refresh on: those of the game and of the user, and exported creatures.
    static void SetUpPrayDirectories();

    // --- View ---

    void ToggleFullScreenView();
    void CycleFullScreenView();

    // --- Other questions ---

    // Does the world allow the keys for authors?
    bool DebugKeysEnabled() const;
    bool IsDebugShiftHeld() const;
    // Where creatures arrive over the network, and where they wait to leave. Made for whoever uses it.
    std::string GetWarpInDirectory() const;
    std::string GetWarpOutDirectory() const;

    // --- Requests, served by the next tick ---

    bool mySaveRequested = false;
    bool myQuitRequested = false;
    std::string myPendingWorldName;   // to load; empty for none
    std::string myNextWorldPassword;  // for the world that is loaded next
    bool myNextWorldPasswordSet = false;
    bool myToggleFullScreenRequested = false;
    bool myViewResized = false;            // the view has another size
    bool myWindowGeometryChanged = false;  // the window has moved
    bool myDisplaySettingsErrorNextTick = false;

    // --- The state of the run ---

    bool myTerminationSignalled = false;  // the main loop ends
    bool myFatalLoadFailure = false;      // there is no world any more
    bool myWorldRunning = true;           // false while an author has stopped it
    bool mySingleStepRequested = false;
    bool myWindowHidden = false;
    uint32_t myTickCount = 0;  // since the start
    uint64_t myWorldTime = 0;  // in milliseconds of world time
    uint32_t myTickStartTime = 0;
    int32_t myLastTickInterval = -1;  // between the starts of the last two ticks
    std::array<int32_t, 10> myTickDurations = {45, 45, 45, 45, 45, 45, 45, 45, 45, 45};  // a ring
    int32_t myTickDurationPosition = 0;
    int32_t myBaseTickInterval = 50;   // BUZZ, in milliseconds
    int32_t myWorldTickInterval = 50;  // WSPD; less is faster

    // WOLF.
    bool myDisplayRendering = true;
    bool myFastestTicks = false;
    bool myRefreshDisplayAtEndOfTick = false;
    bool myAutokill = false;  // agents whose scripts fail are killed without asking

    // --- The command line, and the game ---

    bool myIsScreenSaver = false;
    bool myIsPreview = false;
    bool myIsConfiguration = false;
    std::string myGameName;

    // --- Settings of the user ---

    int32_t myScrollFlags = 15;  // 1 at the edges of the screen, 2 by keys, 4 by the middle button, 8 by the wheel
    bool myWindowedEdgeScrolling = false;
    bool myScreenTransitions = false;
    int32_t myMaxFPS = 0;  // frames a second; 0 for as many as the display shows
    std::vector<uint8_t> myScrollUpSpeeds = {1, 2, 4, 8, 16, 32, 64};  // in pixels, tick after tick
    std::vector<uint8_t> myScrollDownSpeeds = {0, 1, 2, 4, 8, 16, 32};
    std::array<uint8_t, 4> myScrollKeys = {37, 39, 38, 40};  // left, right, up, down
    KeyBinding myZoomInKey = {187, 43, 107};
    KeyBinding myZoomOutKey = {189, 109, 0};
    KeyBinding myZoomResetKey = {48, 8, 0};
    KeyBinding mySpeedFasterKey = {33, 0, 0};
    KeyBinding mySpeedSlowerKey = {34, 0, 0};
    KeyBinding mySpeedResetKey = {36, 0, 0};
    bool myItOverrideScripts = true;
    float myOffScreenSounds = 1;  // how far beyond the view agents are heard, in views
    int32_t myZoomSounds = 2;
    bool myResumeSounds = true;

    // --- Settings of the world, and of its author ---

    int32_t myPlaneForLines = 9998;
    int32_t myCreaturePickupStatus = 0;
    bool myPlayAllSoundsAtMaximumLevel = false;
    bool mySkeletonUpdateDoubleSpeed = false;
    bool myUseMidiMusicSystem = false;
    float myPortLineWarnDistance = 600;
    float myPortLineSnapDistance = 800;
    bool myShowAttentionHighlight = false;
    uint32_t myPermissionHighlight = 0;  // marks the agents to which creatures may do this

    // ZURE: they live from world to world, and end with the program.
    GameVariables myZureVariables{"ZURE"};

  private:
    // The steps of Init.
    bool ClaimSingleInstance();
    bool LoadModules();
    void BuildLanguage();
    void ReadUserSettings();
    bool SetUpView();
    void CreateProgressBar();
    void SetUpSound();

    // The steps of a tick.
    void ServeViewRequests();
    void ServeSaveRequest();
    void ServeQuitRequest();
    bool ServeLoadRequest();
    void RouteKeyEvents();
    void UpdateModules();
    void UpdateAgents();
    void AdvanceWorldClock();
    void UpdateMainCamera();
    void ScrollCameraFromEvents();

    std::unique_ptr<EntityImage> myProgressIndicator;
};

// The one program, made when first asked for.
App& GetApp();
