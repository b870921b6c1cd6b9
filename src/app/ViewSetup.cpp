#include "app/App.h"
#include "common/ConfigFile.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/engine/EngineSelection.h"
#include "persistence/FilePath.h"

bool App::SetUpView() {
    int32_t fullScreen = 1;
    UserConfig().GetInteger("FullScreen", fullScreen);
    MainCamera& camera = GetMainCamera();
    camera.fullscreen = fullScreen != 0 || myIsScreenSaver || myIsPreview;
    if (!StartDisplayEngine(FilePath("trans.s16", ImagesDirectory).GetFullPath(), camera.fullscreen)) return false;

    std::string background = "GreatOutdoors";
    UserConfig().GetString("Default Background", background);
    camera.Create(-1, -1, background);
    camera.UpdateViewRect();
    camera.SetDisabled(false);
    camera.SetFrozen(false);
    camera.Render(true, false);
    return true;
}
