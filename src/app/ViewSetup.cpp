#include "app/App.h"
#include "app/input/InputQueue.h"
#include "common/ConfigFile.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/engine/EngineSelection.h"
#include "persistence/FilePath.h"

namespace {

// A program without any engine that draws still has its window.
bool StartDisplay(const std::string& transitionGallery, bool fullscreen) {
    const DisplayEngineMakers& makers = GetDisplayEngineMakers();
    if (!makers.gpu && !makers.renderer) return GetDisplayEngine().Start(transitionGallery, fullscreen);
    return StartDisplayEngine(transitionGallery, fullscreen);
}

}  // namespace

bool App::SetUpView() {
    int32_t fullScreen = 1;
    UserConfig().GetInteger("FullScreen", fullScreen);
    MainCamera& camera = GetMainCamera();
    camera.fullscreen = fullScreen != 0 || myIsScreenSaver || myIsPreview;
    if (!StartDisplay(FilePath("trans.s16", ImagesDirectory).GetFullPath(), camera.fullscreen)) return false;

    std::string background = "GreatOutdoors";
    UserConfig().GetString("Default Background", background);
    camera.Create(-1, -1, background);
    camera.UpdateViewRect();
    camera.SetDisabled(false);
    camera.Render(true, false);
    return true;
}
