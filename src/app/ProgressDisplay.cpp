#include <SDL3/SDL.h>

#include <cstdlib>
#include <optional>
#include <utility>

#include "agents/manager/AgentManager.h"
#include "app/App.h"
#include "app/ScreenSaverWatchdog.h"
#include "common/Catalogue.h"
#include "common/ErrorReport.h"
#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "common/Numbers.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/entity/EntityImage.h"
#include "display/images/Bitmap.h"
#include "display/scene/Sprite.h"
#include "world/World.h"

namespace {

constexpr const char* tag = "progress_indicators";

// What the catalogue tells of each group, in this order. The bar's place is counted from that of the frame; a place of
// -1 is the middle of the screen.
enum Entry : int32_t { BarPose, FrameX, FrameY, FramePose, BarX, BarY };

int32_t ReadEntry(int32_t group, Entry entry) {
    return std::atoi(theCatalogue.GetText(tag, group + entry).c_str());
}

Size GetScreenSize() {
    const DisplayEngine& engine = GetDisplayEngine();
    const Rect& view = GetMainCamera().GetViewRect();
    const Size size = {RoundToInteger(float(view.right - view.left) * engine.GetZoom()),
                       RoundToInteger(float(view.bottom - view.top) * engine.GetZoom())};
    return {size.width < 1 ? engine.GetSurfaceWidth() : size.width,
            size.height < 1 ? engine.GetSurfaceHeight() : size.height};
}

// What is seen behind the frame and the bar: drawn, and kept for the loading screen to present. The main camera keeps
// its own background: it belongs to the world that is being saved.
void ShowBackground(const std::string& name) {
    if (name.empty()) {
        GetMainCamera().Render(true, true);
        return;
    }
    Camera camera;
    camera.Create(-1, -1, name);
    camera.SetFrozen(false);
    camera.Render(true, true);
}

Bitmap* TakePicture(EntityImage& indicator, int32_t pose) {
    indicator.ShowPose(pose);
    return indicator.sprite->GetCurrentBitmap();
}

void ShowIndicator(EntityImage& indicator, int32_t group) {
    ShowBackground(theCatalogue.GetText(tag, 0));
    Point place = {ReadEntry(group, FrameX), ReadEntry(group, FrameY)};
    if (Bitmap* const frame = TakePicture(indicator, ReadEntry(group, FramePose))) {
        const Size screen = GetScreenSize();
        if (place.x == -1) place.x = (screen.width - frame->GetWidth()) / 2;
        if (place.y == -1) place.y = (screen.height - frame->GetHeight()) / 2;
        frame->position = place;
        GetDisplayEngine().ShowLoadingImage(frame);
    }
    if (Bitmap* const bar = TakePicture(indicator, ReadEntry(group, BarPose))) {
        bar->position = {place.x + ReadEntry(group, BarX), place.y + ReadEntry(group, BarY)};
        GetDisplayEngine().SetProgressBar(bar);
    }
}

bool HasWorldWithProgress() {
    return theWorld && !theWorld->IsStartup();
}

void ShowProgress(EntityImage& indicator, int32_t group) {
    GetMainCamera().SetDrawWithoutPresenting(true);
    try {
        ShowIndicator(indicator, group);
    } catch (const BasicException& problem) {
        // No world may be lost for want of a picture.
        FlightRecorder::Log(FlightRecorder::Error, "No progress is shown: %s", problem.what());
    }
}

// A world is mostly written within a moment. A bar that comes and goes would only make the view blink, so it waits.
struct QuietWriting {
    static constexpr uint64_t Longest = 1'000'000'000;  // in nanoseconds
    uint64_t start = SDL_GetTicksNS();
    uint32_t steps = 0;
};
std::optional<QuietWriting> quietWriting;

}  // namespace

// The pictures of the bar and its frame. They are never part of the world's view.
void App::CreateProgressBar() {
    if (!theCatalogue.HasTag(tag)) return;
    try {
        std::string gallery = theCatalogue.GetText(tag, 1);
        if (FileExtension(gallery).empty()) gallery += ".s16";
        constexpr int32_t plane = 1000;
        myProgressIndicator =
            std::make_unique<EntityImage>(FilePath(gallery, ImagesDirectory), 0, plane, Point{}, 0, 0);
        myProgressIndicator->Unlink();
    } catch (const BasicException& problem) {
        ShowExceptionError(problem, "App::CreateProgressBar");
    }
}

void App::StartProgressIndicator(int32_t group) {
    if (!myProgressIndicator || !HasWorldWithProgress() || GetDisplayEngine().IsProgressActive()) return;
    if (group == WritingProgress)
        quietWriting.emplace();
    else
        ShowProgress(*myProgressIndicator, group);
}

void App::AdvanceProgress(uint32_t steps) {
    FeedScreenSaverWatchdog();
    if (!myProgressIndicator || !HasWorldWithProgress()) return;
    if (quietWriting) {
        quietWriting->steps += steps;
        if (SDL_GetTicksNS() - quietWriting->start < QuietWriting::Longest) return;
        steps = std::exchange(quietWriting, std::nullopt)->steps;
        ShowProgress(*myProgressIndicator, WritingProgress);
        GetDisplayEngine().StartProgress(GetAgentManager().CountByClassifier({}));
    }
    if (GetMainCamera().DrawsWithoutPresenting()) GetDisplayEngine().AdvanceProgress(int32_t(steps));
}

void App::EndProgress() {
    quietWriting.reset();
    GetMainCamera().SetDrawWithoutPresenting(false);
    GetMainCamera().RequestRedraw();
    GetDisplayEngine().EndProgress();
}
