/*
 * Picks a display engine, starts it and reports which one runs. The user's wish comes first;
 * without one, the GPU engine is tried, then SDL's renderer if the GPU engine fails or has found
 * only a software device. Each attempt goes through Start, which installs the engine globally
 * before starting it and removes it on failure.
 */
#include "display/engine/EngineSelection.h"

#include <algorithm>
#include <iostream>

#include "common/ConfigFile.h"
#include "common/ErrorReport.h"
#include "common/FileNames.h"
#include "display/engine/DisplayEngine.h"

namespace {

enum class Wish { Automatic, Gpu, Renderer };

// Upper and lower case count the same, and a name not listed here means Automatic.
Wish ReadWish() {
    std::string name;
    UserConfig().GetString("Renderer", name);
    ToLowerInPlace(name);
    if (name == "gpu") return Wish::Gpu;
    if (name == "sdl" || name == "sdl_render" || name == "software") return Wish::Renderer;
    return Wish::Automatic;
}

// Keeps references to the arguments, so it must not outlive the call that made it.
class Selection {
  public:
    Selection(const std::string& transitionGallery, bool fullscreen, const DisplayEngineMakers& makers)
        : transitionGallery(transitionGallery), fullscreen(fullscreen), makers(makers) {}

    bool Run() {
        const Wish wish = ReadWish();
        if (wish == Wish::Renderer) return StartAndReport(makers.renderer, "");
        // Falling back is for Automatic alone: whoever asks for the GPU engine by name gets a
        // failure instead, and keeps a software device, with a warning.
        if (!Start(makers.gpu)) return wish == Wish::Automatic && FallBack();
        if (wish == Wish::Automatic && GetDisplayEngine().IsSoftwareDevice()) return ReplaceSoftwareDevice();
        GetDisplayEngine().ReportBackend("");
        GetDisplayEngine().WarnIfSoftwareRendering();
        return true;
    }

  private:
    // An engine that fails is gone before the next one is tried.
    bool Start(const std::function<std::unique_ptr<DisplayEngine>()>& make) const {
        // Installed first, because GetDisplayEngine is used to start it. An empty maker counts as
        // a failed engine.
        SetDisplayEngine(make ? make() : nullptr);
        if (make && GetDisplayEngine().Start(transitionGallery, fullscreen)) return true;
        SetDisplayEngine(nullptr);
        return false;
    }

    bool StartAndReport(const std::function<std::unique_ptr<DisplayEngine>()>& make, const char* suffix) const {
        if (!Start(make)) return false;
        GetDisplayEngine().ReportBackend(suffix);
        return true;
    }

    bool FallBack() const {
        std::cerr << "GPU renderer unavailable; falling back to SDL_Render" << std::endl;
        if (!StartAndReport(makers.renderer, " (fell back from GPU)")) return false;
        // The message appears unless the setting is 0.
        int32_t warn = 1;
        UserConfig().GetInteger("WarnSoftwareRendering", warn);
        if (warn != 0) {
            ShowErrorMessage(
                "The game could not create a GPU renderer (Direct3D 12, Vulkan or Metal), so it has fallen back to the "
                "older SDL_Render display path.  It will still run, but may be slower.",
                "Graphics");
        }
        return true;
    }

    // Where the GPU interface finds no hardware, SDL's renderer may still find some.
    bool ReplaceSoftwareDevice() const {
        // If SDL's renderer fails or is software too, the GPU engine is made a second time, as the
        // first one was replaced by this attempt.
        if (Start(makers.renderer) && !GetDisplayEngine().IsSoftwareDevice()) {
            GetDisplayEngine().ReportBackend(" (GPU device was software)");
            return true;
        }
        if (!StartAndReport(makers.gpu, " (software)")) return false;
        GetDisplayEngine().WarnIfSoftwareRendering();
        return true;
    }

    const std::string& transitionGallery;
    bool fullscreen;
    const DisplayEngineMakers& makers;
};

}  // namespace

DisplayEngineMakers& GetDisplayEngineMakers() {
    // Created at the first call, so engines can enter themselves during static initialisation, in
    // whatever order that runs.
    static DisplayEngineMakers makers;
    return makers;
}

bool StartDisplayEngine(const std::string& transitionGallery, bool fullscreen, const DisplayEngineMakers& makers) {
    if (Selection(transitionGallery, fullscreen, makers).Run()) return true;
    ShowErrorMessage(
        "No compatible graphics device was found.\n\nThe game could not create a GPU renderer (Direct3D 12, Vulkan or "
        "Metal) nor the SDL_Render fallback.",
        "Graphics");
    return false;
}
