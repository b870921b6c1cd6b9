/*
 * Opens, rebuilds and drops the SDL renderer behind the display engine, and keeps scaling and
 * vsync in line with it. CreateDevice and RecreateDevice both go through OpenRenderer, which hands
 * the new renderer to the texture store, settles vsync and reports the limits of the device. The
 * renderer pointer is null whenever there is no device, and hooks that can be called in that state
 * test it first. Requests for shaders end in a single warning.
 */
#include "display/renderer/SDLDisplayEngine.h"

#include <SDL3/SDL.h>

#include <iostream>
#include <string_view>
#include <utility>

#include "display/engine/EngineSelection.h"
#include "platform/GraphicsAdapter.h"

namespace {

// Initialised for its side effect alone: the maker is entered during static initialisation, so
// GetDisplayEngineMakers has to work that early.
const bool isEntered = [] {
    GetDisplayEngineMakers().renderer = [] { return std::make_unique<SDLDisplayEngine>(); };
    return true;
}();

constexpr std::string_view unknown = "(unknown)";

std::string GetName(SDL_Renderer* renderer) {
    const char* const name = renderer ? SDL_GetRendererName(renderer) : nullptr;
    return std::string(name ? name : unknown);
}

}  // namespace

std::string SDLDisplayEngine::DescribeBackend() const {
    if (!renderer) return {};
    return GetName(renderer) + (IsSoftwareDevice() ? " [SOFTWARE]" : "");
}

bool SDLDisplayEngine::IsSoftwareDevice() const {
    const std::string name = GetName(renderer);
    // No renderer, or one that gives no name, counts as software too, since GetName answers both
    // with the same placeholder.
    return name == SDL_SOFTWARE_RENDERER || name == unknown;
}

bool SDLDisplayEngine::OpenRenderer() {
    // Null leaves the choice of driver to SDL; the name forces the software one.
    renderer = SDL_CreateRenderer(GetWindow(), settings.gpuRendering ? nullptr : SDL_SOFTWARE_RENDERER);
    if (!renderer) return false;
    textures.SetRenderer(renderer);
    // Vsync belongs to the renderer, so each new one has to be set up again.
    UpdateVSync();

    const Sint64 maxTextureSize =
        SDL_GetNumberProperty(SDL_GetRendererProperties(renderer), SDL_PROP_RENDERER_MAX_TEXTURE_SIZE_NUMBER, 0);
    SetDeviceLimits(platform::DescribeGraphicsAdapter(GetName(renderer), ""), int32_t(maxTextureSize));
    return true;
}

bool SDLDisplayEngine::CreateDevice() {
    if (!settings.gpuRendering) std::cout << "GPU rendering disabled; forcing software renderer" << std::endl;
    if (OpenRenderer()) return true;
    std::cerr << "SDL_CreateRenderer failed: " << SDL_GetError() << std::endl;
    return false;
}

void SDLDisplayEngine::DestroyDevice() {
    if (!renderer) return;
    // The texture store lets go first, because SDL frees a renderer's textures together with it.
    textures.SetRenderer(nullptr);
    isSnapshotValid = false;
    SDL_DestroyRenderer(renderer);
    renderer = nullptr;
}

bool SDLDisplayEngine::RecreateDevice() {
    // Does nothing without a renderer, so another try after a failed one starts from the same
    // state.
    DestroyDevice();
    if (!OpenRenderer()) {
        std::cerr << "Renderer recreation failed: " << SDL_GetError() << std::endl;
        return false;
    }
    std::cout << "SDL3 renderer recreated after device loss: " << GetName(renderer) << std::endl;
    return true;
}

void SDLDisplayEngine::HandleRenderReset(bool deviceReset) {
    if (!renderer) return;
    // A device reset loses all textures. A mere target reset loses only what was drawn into
    // targets, which still includes the snapshot.
    if (deviceReset) textures.DropAll();
    isSnapshotValid = false;
    ++deviceGeneration;
}

void SDLDisplayEngine::LayoutChanged() {
    if (!renderer) return;
    // SDL would go on with the area of the window that it has noted for the drawings to come.
    SDL_FlushRenderer(renderer);
    const Size size = layout.GetLogicalSize();
    const bool isSet = SDL_SetRenderLogicalPresentation(
        renderer, size.width, size.height,
        layout.IsLetterboxed() ? SDL_LOGICAL_PRESENTATION_LETTERBOX : SDL_LOGICAL_PRESENTATION_STRETCH);
    if (!isSet) std::cerr << "SDL_SetRenderLogicalPresentation failed: " << SDL_GetError() << std::endl;
}

void SDLDisplayEngine::UpdateVSync() {
    const bool isWanted = settings.vsync && !IsProgressActive();
    int interval = 0;
    // The interval is read back because a request that succeeds need not take effect: with vsync
    // wanted but an interval of 0, pacing is told that there is none.
    const bool isSet = SDL_SetRenderVSync(renderer, isWanted ? 1 : 0) && SDL_GetRenderVSync(renderer, &interval);
    pacing.SetVSync(isSet && isWanted && interval != 0);
}

void SDLDisplayEngine::StartProgress(int32_t total) {
    // The base goes first, so that UpdateVSync sees the new state of progress.
    DisplayEngine::StartProgress(total);
    if (renderer) UpdateVSync();
}

void SDLDisplayEngine::EndProgress() {
    DisplayEngine::EndProgress();
    if (renderer) UpdateVSync();
}

void SDLDisplayEngine::WarnAboutShader(const std::string& name) {
    // The name is tested before the exchange, so clearing a shader does not use up the one
    // warning.
    if (name.empty() || std::exchange(hasWarnedAboutShaders, true)) return;
    std::cerr << "User shaders are not supported by the SDL_Render fallback renderer; '" << name
              << "' and any others will draw unshaded" << std::endl;
}

void SDLDisplayEngine::SetShader(const std::string& name, const ShaderParameters*, const ShaderBleed&) {
    WarnAboutShader(name);
}

void SDLDisplayEngine::SetViewShader(const std::string& name, const ShaderParameters*) {
    WarnAboutShader(name);
}

void SDLDisplayEngine::SetFullscreenShaders(const std::vector<FullscreenShader>& shaders) {
    if (!shaders.empty()) WarnAboutShader(shaders.front().name);
}
