#include "app/App.h"
#include "display/engine/DisplayEngine.h"

// Without the images of the bar there is no progress to be seen.
void App::CreateProgressBar() {}

void App::StartProgressIndicator(int32_t) {}

void App::AdvanceProgress(uint32_t) {}

void App::EndProgress() {
    GetDisplayEngine().EndProgress();
}
