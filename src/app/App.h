#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

class Catalogue;
class EntityImage;

// The program: its start, its ticks and its end. What other modules read and set stands apart: theClock,
// theTickRequests, theUserSettings, theAuthorSettings.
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
    void StepTickInterval(bool faster);

    // --- Worlds ---

    // In place of the present one. False when its backup failed as well: there is no world then to go on with.
    bool DoLoadWorld(const std::string& name);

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
    // Without those that came with the world. Throws where the game could not start in that language.
    static Catalogue ReadGameTexts(const std::string& language);
    // The files that hold them now, for each of the languages in which the new one may be read once it is there.
    static std::map<std::string, std::vector<std::string>> ListTextsBeside(const std::string& newFile,
                                                                           const std::set<std::string>& languages);
    std::string BuildWindowTitle() const;
    static std::string GetVersionString();
    static std::string GetEditionVersion();
    // Where packages are looked for from the next refresh on: those of the game and of the user, and exported
    // creatures.
    static void SetUpPrayDirectories();

    // --- View ---

    void ToggleFullScreenView();
    void CycleFullScreenView();
    // After the desktop has done either.
    void TakeUpFullScreenView();

    // --- Other questions ---

    // Does the world allow the keys for authors?
    bool DebugKeysEnabled() const;
    bool IsDebugShiftHeld() const;

    // --- The state of the run ---

    bool myFatalLoadFailure = false;  // there is no world any more
    bool myWindowHidden = false;

    // --- The command line, and the game ---

    bool myIsScreenSaver = false;
    bool myIsPreview = false;
    bool myIsConfiguration = false;
    std::string myGameName;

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
