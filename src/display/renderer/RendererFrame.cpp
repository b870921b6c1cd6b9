// Views, the frame that reaches the window, and the frames of transitions and of the loading screen.

#include <SDL3/SDL.h>

#include <algorithm>
#include <iostream>
#include <utility>

#include "display/engine/SceneView.h"
#include "display/images/Bitmap.h"
#include "display/renderer/SDLDisplayEngine.h"

namespace {

// A device that has not presented anything for so many milliseconds is lost.
constexpr uint64_t longestFailure = 999;

}  // namespace

// The rectangle is in logical units and not in window pixels, so whatever is drawn over it fills
// the screen whatever the window's size.
SDL_FRect SDLDisplayEngine::GetScreen() const {
    return {0, 0, float(GetLogicalWidth()), float(GetLogicalHeight())};
}

// With SDL_BLENDMODE_NONE the colour replaces what is there, alpha included. The draw colour and
// blend mode stay set in the renderer afterwards, so BeginPicture and DrawPoints set their own
// before they draw.
void SDLDisplayEngine::Fill(const SDL_FRect& area, SDL_Color colour, SDL_BlendMode blend) {
    SDL_SetRenderDrawColor(renderer, colour.r, colour.g, colour.b, colour.a);
    SDL_SetRenderDrawBlendMode(renderer, blend);
    SDL_RenderFillRect(renderer, &area);
}

// Scale and clip stay in force until ShowFrame takes both back after DrawFloating; otherwise the
// overlays would be scaled and cut off as well.
void SDLDisplayEngine::SetInterfaceView(float scale, int32_t width, int32_t height) {
    if (!renderer) return;
    SDL_SetRenderScale(renderer, scale, scale);
    const SDL_Rect visible = {0, 0, width, height};
    SDL_SetRenderClipRect(renderer, &visible);
}

// A null target means the window. SDL_RenderClear ignores the clip rectangle, so the whole target
// turns opaque black.
void SDLDisplayEngine::BeginPicture(SDL_Texture* target) {
    SDL_SetRenderTarget(renderer, target);
    SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255);
    SDL_RenderClear(renderer);
}

// With a target, the world goes into that target's texture. Without one, BeginWorld chooses
// between the snapshot and the window. In both cases the caller's render target is set again at
// the end.
void SDLDisplayEngine::DrawView(SceneView& view, bool offscreenOnly, RenderTarget* target) {
    SDL_Texture* const outerTarget = SDL_GetRenderTarget(renderer);
    if (target) {
        SDL_Texture* const picture = GetTargetTexture(*target);
        if (!picture) return;
        BeginPicture(picture);
    } else {
        images.SetTime(SDL_GetTicks());
        BeginWorld(offscreenOnly);
    }
    view.DrawBackground();
    view.DrawWorld();
    // The view may draw past the edges of its area, so the black has to come after the background
    // and the world.
    BlackOutBeyond(view);
    SDL_SetRenderTarget(renderer, outerTarget);
    // SDL keeps a scale for each render target, so this has to follow the return to the outer one.
    // It undoes the zoom that BeginWorld sets when the world goes straight into the window.
    if (!target) SDL_SetRenderScale(renderer, 1, 1);
}

// The snapshot holds the world at surface size and is enlarged or shrunk later by DrawSnapshot.
// Without it the target is the window, and the zoom must be applied while drawing.
void SDLDisplayEngine::BeginWorld(bool offscreenOnly) {
    const Size size = layout.GetSurfaceSize();
    const bool isWanted = NeedsSnapshot(offscreenOnly) && size.width > 1 && size.height > 1;
    SDL_Texture* const picture = isWanted ? textures.MakeTarget(snapshot, size) : nullptr;
    // The exchange comes last in the condition, so the flag is set by the first real failure, and
    // later failures stay quiet.
    if (isWanted && !picture && !std::exchange(hasWarnedAboutSnapshot, true)) {
        std::cerr << "Frame snapshot texture creation failed: " << SDL_GetError()
                  << " - falling back to direct-to-window rendering" << std::endl;
    }
    // ShowFrame, CapturePicture and the line and mask drawing rely on this flag to know whether
    // the world is in the snapshot.
    isSnapshotValid = picture != nullptr;
    if (!isWanted) snapshot.Reset();
    BeginPicture(picture);
    if (!picture) SDL_SetRenderScale(renderer, layout.GetZoom(), layout.GetZoom());
}

void SDLDisplayEngine::BlackOutBeyond(const SceneView& view) {
    const auto width = float(GetSurfaceWidth());
    const auto height = float(GetSurfaceHeight());
    const Size area = view.GetArea();
    // A world that wraps has no right edge, so it gets no strip there. Otherwise, with a surface
    // 800 wide and an area 640 wide, the strip starts at 640 and is 160 wide.
    const float right = view.WrapsHorizontally() ? width : float(area.width);
    const auto bottom = float(area.height);
    if (right < width) Fill({right, 0, width - right, height}, Black, SDL_BLENDMODE_NONE);
    if (bottom < height) Fill({0, bottom, width, height - bottom}, Black, SDL_BLENDMODE_NONE);
}

// The view may be null; then there are no floating parts to draw.
bool SDLDisplayEngine::ShowFrame(SceneView* view) {
    SDL_SetRenderTarget(renderer, nullptr);
    if (isSnapshotValid) DrawSnapshot();
    if (view) {
        view->DrawFloating();
        SDL_SetRenderScale(renderer, 1, 1);
        SDL_SetRenderClipRect(renderer, nullptr);
    }
    DrawOverlays(view);
    // The pixels must be read before presenting, since SDL leaves the back buffer undefined after
    // that.
    if (!screenshotPath.empty()) TakeScreenshot();
    return Present();
}

void SDLDisplayEngine::DrawSnapshot() {
    BeginPicture(nullptr);
    // Everything in it is opaque.
    SDL_SetTextureBlendMode(snapshot.Get(), SDL_BLENDMODE_NONE);
    if (screenEffect.IsActive()) {
        DrawScreenEffect();
        // Advancing after the drawing means that this frame shows the percentage reached before
        // it. The return also leaves out the CRT gain below.
        screenEffect.Advance(SDL_GetTicks());
        return;
    }
    const SDL_FRect screen = GetScreen();
    textures.SetScaling(snapshot, layout.GetZoom() < 1);
    SDL_RenderTexture(renderer, snapshot.Get(), nullptr, &screen);
    if (settings.crt && settings.crtGain > 0) {
        SDL_SetTextureBlendMode(snapshot.Get(), SDL_BLENDMODE_ADD);
        // The second, additive pass brightens the picture: a gain of 0.2 gives an alpha of 51,
        // which adds a fifth of it again. Gains above 1 count as 1.
        SDL_SetTextureAlphaMod(snapshot.Get(), uint8_t(std::min(255 * settings.crtGain, 255.0f)));
        SDL_RenderTexture(renderer, snapshot.Get(), nullptr, &screen);
        // The texture keeps its alpha, and CapturePicture copies the same texture without setting
        // one.
        SDL_SetTextureAlphaMod(snapshot.Get(), 255);
    }
}

// Row by row; SDL makes one drawing of them all.
void SDLDisplayEngine::DrawScreenEffect() {
    const Size screen = layout.GetLogicalSize();
    const Size picture = snapshot.GetSize();
    for (int32_t row = 0; row < screen.height; ++row) {
        const int32_t halfWidth = ScreenEffect::GetHalfWidth(screen, row, screenEffect.GetPercentage());
        if (halfWidth <= 0) continue;
        // Row 300 of a screen 600 high takes row 600 of a picture 1200 high. The product is formed
        // in 64 bits so that it cannot overflow.
        const SDL_FRect source = {0, float(int64_t(row) * picture.height / screen.height), float(picture.width), 1};
        // The full width of the picture is squeezed into a strip around the middle. Rows without
        // width stay black from BeginPicture.
        const SDL_FRect place = {float(screen.width / 2 - halfWidth), float(row), float(2 * halfWidth), 1};
        SDL_RenderTexture(renderer, snapshot.Get(), &source, &place);
    }
}

void SDLDisplayEngine::TakeScreenshot() {
    std::vector<uint32_t> pixels;
    Size size;
    // Saving nothing fails, and tells so.
    if (!ReadPixels(pixels, size)) size = {};
    SaveScreenshot(pixels, size);
}

bool SDLDisplayEngine::Present() {
    const uint64_t start = SDL_GetTicksNS();
    const bool isPresented = SDL_RenderPresent(renderer);
    statistics.Count(FrameStatistics::Present, double(SDL_GetTicksNS() - start) / 1e6);
    // Taken after presenting, so the time spent in a failing call counts too.
    const uint64_t now = SDL_GetTicks();
    if (isPresented) {
        // A success is recorded, a failure that recovery reports as worth telling is logged, and
        // one that has lasted for more than 999 ms marks the device as lost.
        recovery.RecordPresent();
    } else if (recovery.RecordFailedPresent(now)) {
        std::cerr << "SDL_RenderPresent failed: " << SDL_GetError() << std::endl;
    } else if (recovery.GetFailingTime(now) > longestFailure) {
        MarkDeviceLost();
    }
    return isPresented;
}

void SDLDisplayEngine::DrawLoadingScreen() {
    SDL_SetRenderTarget(renderer, nullptr);
    // The last snapshot of the world stays as the backdrop while there is one; otherwise the
    // screen starts black.
    if (isSnapshotValid) {
        DrawSnapshot();
    } else {
        BeginPicture(nullptr);
    }
    for (const auto& image : progress.GetImages()) DrawBitmap(image->position, *image);
    if (const int32_t length = progress.GetBarLength(); length > 0) {
        Bitmap& bar = *progress.GetBar();
        auto [texture, visible] = images.Get(bar, {});
        // Source and destination get the same width, so the bar is uncovered from the left and not
        // stretched: a length of 50 shows the first 50 columns of its image.
        visible.w = float(length);
        const SDL_FRect place = {float(bar.position.x), float(bar.position.y), visible.w, visible.h};
        SDL_RenderTexture(renderer, texture, &visible, &place);
    }
    DrawOverlays(nullptr);
    Present();
}

// Gives the size of the copy, or an empty size when there is no snapshot or no texture for the
// copy. Afterwards the window is the render target, whatever it was before.
Size SDLDisplayEngine::CapturePicture(Picture slot) {
    // A world that was drawn straight into the window cannot be had back from there.
    if (!isSnapshotValid && windowView) DrawView(*windowView, true, nullptr);
    if (!isSnapshotValid) return {};
    const Size size = snapshot.GetSize();
    SDL_Texture* const picture = textures.MakeTarget(GetTransitionPicture(slot), size);
    if (!picture) return {};
    BeginPicture(picture);
    // The copy has the snapshot's size and replaces all pixels, so nothing of an earlier capture
    // shows through.
    SDL_SetTextureBlendMode(snapshot.Get(), SDL_BLENDMODE_NONE);
    SDL_RenderTexture(renderer, snapshot.Get(), nullptr, nullptr);
    SDL_SetRenderTarget(renderer, nullptr);
    return size;
}

void SDLDisplayEngine::ReleasePictures() {
    outgoing.Reset();
    incoming.Reset();
}

// An empty snapshot gives null here, and then the frame is drawn straight into the window.
// DrawPicture, DrawImage and FillBlack draw into whichever target this has set.
void SDLDisplayEngine::BeginTransitionFrame() {
    BeginPicture(snapshot.Get());
}

void SDLDisplayEngine::DrawPicture(Picture slot, const FloatRect& source, const FloatRect& destination) {
    const SDL_FRect from = MakeRect(source);
    const SDL_FRect to = MakeRect(destination);
    SDL_RenderTexture(renderer, GetTransitionPicture(slot).Get(), &from, &to);
}

void SDLDisplayEngine::DrawImage(Bitmap& image, const FloatRect& destination) {
    const auto [texture, area] = images.Get(image, {});
    const SDL_FRect place = MakeRect(destination);
    SDL_RenderTexture(renderer, texture, &area, &place);
}

void SDLDisplayEngine::FillBlack(std::span<const FloatRect> areas) {
    for (const FloatRect& area : areas) Fill(MakeRect(area), Black, SDL_BLENDMODE_NONE);
}

void SDLDisplayEngine::PresentTransitionFrame() {
    PresentTransition();
}
