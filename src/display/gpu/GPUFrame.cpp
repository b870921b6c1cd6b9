// The frame that reaches the window: the picture of the world, what floats in front of it, and what lies over the whole
// screen. Also the frames of transitions and of the loading screen.

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>
#include <iostream>
#include <utility>

#include "display/engine/SceneView.h"
#include "display/gpu/GPUDisplayEngine.h"
#include "display/images/Bitmap.h"

// --- The screen ---

DrawCanvas GPUDisplayEngine::GetWindowCanvas() const {
    // Without a target the canvas is the window. The frame has the window's size, so the same
    // coordinates serve both.
    return {.target = isComposed ? frame.Get() : nullptr, .size = layout.GetWindowPixels()};
}

DrawCanvas GPUDisplayEngine::GetScreenCanvas() const {
    DrawCanvas canvas = GetWindowCanvas();
    canvas.scale = layout.GetScale();
    canvas.offset = layout.GetOffset();
    canvas.filter = layout.IsPixelExact() ? ScaleMethod::Nearest : settings.scaleMethod;
    return canvas;
}

void GPUDisplayEngine::SetInterfaceView(float scale, int32_t width, int32_t height) {
    DrawCanvas canvas = GetScreenCanvas();
    canvas.scale = canvas.scale * scale;
    // The product of two scales is rarely exactly 1 in floating point, so a small difference is
    // let through: 1.5 times 0.66667 still counts as unscaled.
    const auto isOne = [](float factor) { return std::abs(factor - 1) <= 0.0001f; };
    canvas.filter = isOne(canvas.scale.x) && isOne(canvas.scale.y) ? ScaleMethod::Nearest : settings.scaleMethod;
    if (width > 0 && height > 0) {
        // The clip is in pixels of the target, not in units of the view. With an offset of 10, a
        // width of 101 and a scale of 1.5 it ends at 10 + 152 = 162; rounding up keeps the last,
        // partly covered pixel. Without a positive size the screen's own clip stays.
        const Point corner = {int32_t(canvas.offset.x), int32_t(canvas.offset.y)};
        canvas.clip = {corner.x, corner.y, corner.x + int32_t(std::ceil(float(width) * canvas.scale.x)),
                       corner.y + int32_t(std::ceil(float(height) * canvas.scale.y))};
    }
    batcher.SetCanvas(canvas);
}

void GPUDisplayEngine::FindFullscreenPasses() {
    fullscreenPasses.clear();
    if (!settings.fullscreenShaders) return;
    for (const FullscreenShader& shader : fullscreenShaders) {
        // Counts the passes taken so far, not the shaders looked at: those that are turned down
        // below use up nothing of the limit.
        if (int32_t(fullscreenPasses.size()) == settings.fullscreenShaderLimit) {
            if (!std::exchange(hasWarnedAboutPasses, true)) {
                std::cout << "Fullscreen shader limit (" << settings.fullscreenShaderLimit
                          << ") reached; extra passes skipped. Raise FullscreenShaderLimit to run more." << std::endl;
            }
            return;
        }
        const uint16_t number = userShaders.Find(shader.name);
        // A shader that reads the scene, or that has no pipeline, is left out here, so BeginScreen
        // does not compose a frame for its sake.
        if (!userShaders.ReadsScene(number) &&
            userShaders.GetPipeline(number, BlendMode::Replace, SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM)) {
            // Points into fullscreenShaders, so that list must not change until FinishFrame has
            // run the passes.
            fullscreenPasses.emplace_back(number, &shader.parameters);
        }
    }
}

// Black, as far as nothing else is drawn. Once for each frame.
void GPUDisplayEngine::BeginScreen(bool mayCompose) {
    // The first call of a frame settles whether it is composed; later ones change nothing until
    // Present resets the flag.
    if (std::exchange(isScreenBegun, true)) return;
    // Also for a frame that may not be composed, which must not inherit the passes of the one
    // before.
    fullscreenPasses.clear();
    if (mayCompose) FindFullscreenPasses();
    // The window can be neither read back nor sampled by a shader, so a screenshot, a pass over
    // the whole screen or a shader that reads the scene needs a picture in its place.
    const bool mustCompose = !screenshotPath.empty() || !fullscreenPasses.empty() || IsSceneRead();
    // Has to be settled before GetScreenCanvas, which picks its target by it. When there can be no
    // picture, the frame goes straight into the window and ShowFrame leaves FinishFrame out,
    // passes included.
    isComposed = mayCompose && mustCompose && MakePicture(frame, layout.GetWindowPixels());
    batcher.SetCanvas(GetScreenCanvas());
    batcher.ClearTarget(255);
}

// --- Frames ---

bool GPUDisplayEngine::ShowFrame(SceneView* view) {
    // A view for elsewhere leaves the window as it is.
    if (!view && !isScreenBegun && !isSnapshotValid) return false;
    // Drawn from back to front: the world, what floats before it, then the overlays. If the world
    // was drawn straight into the window, the screen was already begun and this call does nothing.
    BeginScreen(true);
    if (isSnapshotValid) DrawSnapshot();
    batcher.SetCanvas(GetScreenCanvas());
    if (view) view->DrawFloating();
    DrawOverlays(view);
    // Must come before Present, which resets isComposed and submits the recording. The picture is
    // a member of the engine, so the pointer still holds afterwards.
    const GPUTexture* const picture = isComposed ? &FinishFrame() : nullptr;
    const bool isShown = Present();
    // Only now has the drawing been submitted; read any earlier, the picture would lack this
    // frame.
    if (picture && !screenshotPath.empty()) TakeScreenshot(*picture);
    return isShown;
}

void GPUDisplayEngine::DrawSnapshot() {
    const DrawCanvas screen = GetScreenCanvas();
    const Size size = layout.GetLogicalSize();
    const TextureView picture(snapshot);
    batcher.SetCanvas(screen);
    // In logical units, whatever size the snapshot has: the canvas scales and shifts it to the
    // window's pixels.
    Quad quad = {.place = GetWhole(size), .blend = BlendMode::Replace};
    if (screenEffect.IsActive()) {
        // The shader gets the area in window pixels, so scale and offset are applied here. A
        // logical screen of 640 by 480 at scale 2 and offset (0, 60) covers 0 to 1280 across and
        // 60 to 1020 down.
        const FloatRect area = {screen.offset.x, screen.offset.y, screen.offset.x + screen.scale.x * float(size.width),
                                screen.offset.y + screen.scale.y * float(size.height)};
        if (settings.scaleMethod != ScaleMethod::Nearest) quad.filter = ScaleMethod::Linear;
        batcher.DrawScreen(PipelineKind::Round, picture, quad,
                           {{area.left, area.top, area.right - area.left, area.bottom - area.top},
                            {float(snapshot.GetSize().height), float(screenEffect.GetPercentage())}});
        // The effect moves on only when a frame with it is drawn. The return also skips the glow
        // below.
        screenEffect.Advance(SDL_GetTicks());
        return;
    }
    // Hard pixels need both steps to be exact: logical screen to window, and snapshot to logical
    // screen. A zoomed world can fail the second while the first holds.
    quad.filter = layout.IsPixelExact() && snapshot.GetSize() == size ? ScaleMethod::Nearest : settings.scaleMethod;
    batcher.Draw(picture, quad);
    if (settings.crt && settings.crtGain > 0) {
        // The picture once more, added onto itself, with the gain as alpha: 0.2 gives 51, and from
        // 1 upwards it stays at 255. Without the limit the value would not fit into the top byte.
        quad.colour = 0xFFFFFF | uint32_t(std::min(settings.crtGain * 255, 255.0f)) << 24;
        quad.blend = BlendMode::Add;
        batcher.Draw(picture, quad);
    }
}

const GPUTexture& GPUDisplayEngine::FinishFrame() {
    const Size size = layout.GetWindowPixels();
    Quad quad = {.place = GetWhole(size), .blend = BlendMode::Replace, .filter = ScaleMethod::Linear};
    // The two pictures take turns, because a pass cannot sample the texture that it draws into.
    // After each pass they swap, so the newest result is in picture: after one pass that is
    // spareFrame, after two it is frame again.
    GPUTexture* picture = &frame;
    GPUTexture* other = &spareFrame;
    for (const auto& [shader, parameters] : fullscreenPasses) {
        // Without a second picture the remaining passes are skipped, and what is finished so far
        // is shown.
        if (!MakePicture(*other, size)) break;
        batcher.SetCanvas({.target = other->Get(), .size = size});
        batcher.SetShader({shader, false, false, {{}, 1, 0, *parameters}});
        batcher.Draw(TextureView(*picture), quad);
        std::swap(picture, other);
    }
    // The last copy must be plain; the shader of the last pass would otherwise be applied twice.
    batcher.ClearShader();
    // No target: from here on into the window. Both have the same size, so the nearest pixel is
    // the exact one.
    batcher.SetCanvas({.size = size});
    batcher.ClearTarget(255);
    quad.filter = ScaleMethod::Nearest;
    batcher.Draw(TextureView(*picture), quad);
    return *picture;
}

void GPUDisplayEngine::TakeScreenshot(const GPUTexture& picture) {
    std::vector<uint32_t> pixels;
    // Saving nothing fails, and tells so.
    const Size size = device.ReadPixels(picture.Get(), picture.GetSize(), pixels) ? picture.GetSize() : Size{};
    SaveScreenshot(pixels, size);
}

// --- Over the whole screen ---

void GPUDisplayEngine::DrawOverlays(const SceneView* view) {
    // The window's pixels that the logical screen takes.
    const DrawCanvas screen = GetScreenCanvas();
    const FloatRect content = {screen.offset.x, screen.offset.y,
                               screen.offset.x + screen.scale.x * float(GetLogicalWidth()),
                               screen.offset.y + screen.scale.y * float(GetLogicalHeight())};
    // Without the logical scale, since the areas below are given in window pixels.
    batcher.SetCanvas(GetWindowCanvas());
    if (settings.crt) DrawCRT(content);
    if (!cameraTint.enabled) return;
    // Multiplied over the whole window, bars included: white changes nothing, and pure red leaves
    // only the red channel.
    Fill(GetWhole(layout.GetWindowPixels()), MakePixel(cameraTint.red, cameraTint.green, cameraTint.blue),
         BlendMode::Multiply);
    if (cameraTint.striped) DrawStripes(content, view);
}

void GPUDisplayEngine::DrawCRT(const FloatRect& content) {
    const float height = content.bottom - content.top;
    // One line for each row of the snapshot: 1080 pixels for 480 rows give 2.25. With 720 pixels
    // for 600 rows it would be 1.2, which the next step replaces by 2, as it does whenever there
    // is no snapshot.
    float rowHeight = isSnapshotValid ? height / float(snapshot.GetSize().height) : 1;
    // Finer lines would blur into an even grey.
    if (rowHeight < 1.5f) rowHeight = 2;
    // From the middle of the first pixel.
    const Float4 area = {content.left, content.top + 0.5f, content.right - content.left, height};
    // White is multiplied onto the picture, so what the shader gives is a factor for each pixel.
    // The quad covers the window, while the area tells the shader where the logical screen lies.
    batcher.DrawScreen(PipelineKind::CRT, TextureView(white),
                       {.place = GetWhole(layout.GetWindowPixels()), .blend = BlendMode::Multiply},
                       {area, {rowHeight, settings.crtScanlines, settings.crtMask, settings.crtVignette}});
}

// Along the edges of the world, which may be smaller than the screen.
void GPUDisplayEngine::DrawStripes(const FloatRect& content, const SceneView* view) {
    const float zoom = GetZoom();
    float width = content.right - content.left;
    float height = content.bottom - content.top;
    if (view) {
        const Size area = view->GetArea();
        // Only ever shortens. A world 320 wide at zoom 2 on a logical width of 1280 takes half, so
        // 800 window pixels become 400. A larger world is held at 1, and an area without size
        // leaves the length alone.
        const auto limit = [&](float& length, int32_t ofArea, int32_t logical) {
            if (ofArea > 0) length *= std::min(float(ofArea) * zoom / float(logical), 1.0f);
        };
        // A world that wraps has no edge at its sides, so the stripes keep the full width.
        if (!view->WrapsHorizontally()) limit(width, area.width, GetLogicalWidth());
        limit(height, area.height, GetLogicalHeight());
    }
    batcher.DrawScreen(PipelineKind::Stripes, TextureView(white), {.place = GetWhole(layout.GetWindowPixels())},
                       {{content.left, content.top, width, height}, {}});
}

// --- The loading screen ---

void GPUDisplayEngine::DrawLoadingScreen() {
    // A frame may have been begun and not presented. BeginScreen would then return at once and
    // neither choose the window nor clear it.
    isScreenBegun = false;
    BeginScreen(false);
    if (isSnapshotValid) DrawSnapshot();
    batcher.SetCanvas(GetScreenCanvas());
    for (const auto& image : progress.GetImages()) DrawBitmap(image->position, *image);
    if (const int32_t length = progress.GetBarLength(); length > 0) {
        Bitmap& bar = *progress.GetBar();
        const auto left = float(bar.position.x);
        const auto top = float(bar.position.y);
        // The bar is uncovered, not squeezed: 50 of 200 pixels draw the left quarter of the image
        // at its own size.
        const float share = float(length) / float(bar.GetWidth());
        batcher.Draw(images.Get(bar), {.place = {left, top, left + float(length), top + float(bar.GetHeight())},
                                       .part = {0, 0, share, 1}});
    }
    DrawOverlays(nullptr);
    Present();
}

// --- Transitions ---

Size GPUDisplayEngine::CapturePicture(Picture slot) {
    // A world that was drawn straight into the window cannot be had back from there.
    if (!isSnapshotValid && windowView) DrawView(*windowView, true, nullptr);
    // An empty size tells the caller that there is no picture for this slot.
    if (!isSnapshotValid) return {};
    const Size size = snapshot.GetSize();
    GPUTexture& picture = GetTransitionPicture(slot);
    // Not through MakePicture, so no idle time is set here; ReleasePictures gives the pictures up.
    if (!textures.MakeTarget(picture, size)) return {};
    const DrawCanvas outer = batcher.GetCanvas();
    batcher.SetCanvas({.target = picture.Get(), .size = size});
    // A copy is needed because BeginTransitionFrame clears the snapshot and puts the transition
    // together in it.
    batcher.Draw(TextureView(snapshot), {.place = GetWhole(size), .blend = BlendMode::Replace});
    batcher.SetCanvas(outer);
    return size;
}

void GPUDisplayEngine::ReleasePictures() {
    outgoing.Reset();
    incoming.Reset();
}

void GPUDisplayEngine::BeginTransitionFrame() {
    batcher.SetCanvas({.target = snapshot.Get(), .size = snapshot.GetSize()});
    batcher.ClearTarget(255);
}

void GPUDisplayEngine::DrawPicture(Picture slot, const FloatRect& source, const FloatRect& destination) {
    Quad quad = {.place = destination, .blend = BlendMode::Replace};
    // Only identical rectangles are taken as unscaled, so a part that is merely shifted gets the
    // scaling filter too.
    if (source != destination) quad.filter = settings.scaleMethod;
    batcher.Draw({GetTransitionPicture(slot), source}, quad);
}

void GPUDisplayEngine::DrawImage(Bitmap& image, const FloatRect& destination) {
    batcher.Draw(images.Get(image), {.place = destination, .filter = settings.scaleMethod});
}

void GPUDisplayEngine::FillBlack(std::span<const FloatRect> areas) {
    // Replace overwrites what lies there, alpha included.
    for (const FloatRect& area : areas) Fill(area, opaqueAlpha, BlendMode::Replace);
}

// --- Submission ---

SDL_GPUCommandBuffer* GPUDisplayEngine::AcquireCommands() {
    SDL_GPUCommandBuffer* const commands = SDL_AcquireGPUCommandBuffer(device.Get());
    if (!commands) {
        std::cerr << "SDL_AcquireGPUCommandBuffer failed: " << SDL_GetError() << std::endl;
        // Null therefore means that the device is already marked as lost. The caller still has to
        // end the recording.
        ReportLoss();
    }
    return commands;
}

bool GPUDisplayEngine::Present() {
    const uint64_t start = SDL_GetTicksNS();
    // Reset before anything can fail, so that the next frame begins anew in any case.
    isScreenBegun = false;
    isComposed = false;
    // Has to be taken before EndRecording clears the batcher.
    wasSceneRead = batcher.TakeSceneUse();
    SDL_GPUCommandBuffer* const commands = recovery.IsLost() ? nullptr : AcquireCommands();
    if (!commands) {
        EndRecording();
        return false;
    }
    SDL_GPUTexture* windowTexture = nullptr;
    uint32_t width = 0;
    uint32_t height = 0;
    // While the window is hidden no texture is asked for, but the recording is still submitted, so
    // that offscreen pictures and new pixels reach the device. The call can also succeed without
    // giving a texture.
    if (IsWindowVisible() &&
        !SDL_WaitAndAcquireGPUSwapchainTexture(commands, GetWindow(), &windowTexture, &width, &height)) {
        // Before the cancelling, as further SDL calls may replace the error that is reported.
        // Cancelling is allowed only because no window texture was acquired.
        ReportLoss();
        SDL_CancelGPUCommandBuffer(commands);
        EndRecording();
        return false;
    }
    const bool isSubmitted = Submit(commands, windowTexture, {int32_t(width), int32_t(height)});
    // From nanoseconds to milliseconds, the wait for the window's texture included.
    statistics.Count(FrameStatistics::Present, double(SDL_GetTicksNS() - start) / 1e6);
    // Work submitted without a window texture was not shown, so it does not count as presented.
    return isSubmitted && windowTexture;
}

bool GPUDisplayEngine::Flush() {
    if (recovery.IsLost()) {
        EndRecording();
        return false;
    }
    // Pixels that wait for upload are reason enough to submit, even when nothing was drawn.
    if (batcher.IsEmpty() && !textures.HasPixels()) return true;
    if (batcher.DrawsIntoWindow() && !std::exchange(hasWarnedAboutFlush, true)) {
        std::cerr
            << "FlushRecording with window-targeted draws pending; they are dropped (the next frame redraws fully)"
            << std::endl;
    }
    if (SDL_GPUCommandBuffer* const commands = AcquireCommands()) return Submit(commands, nullptr, {});
    EndRecording();
    return false;
}

bool GPUDisplayEngine::Submit(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* windowTexture, Size size) {
    // The recording refers to textures, so it is submitted before EndRecording lets any of them
    // go.
    const bool isRecorded = submitter.Submit(commands, batcher.GetRecording(), windowTexture, size);
    // Also after a failure: the window's texture has to be given back.
    const bool isSubmitted = SDL_SubmitGPUCommandBuffer(commands);
    if (!isSubmitted) std::cerr << "SDL_SubmitGPUCommandBuffer failed: " << SDL_GetError() << std::endl;
    if (isRecorded && isSubmitted) {
        recovery.RecordPresent();
    } else {
        ReportLoss();
    }
    EndRecording();
    return isRecorded && isSubmitted;
}

void GPUDisplayEngine::EndRecording() {
    // First of the three, since the recording may still name textures that are released next.
    // Every way out of Present leads here, and so does every way out of Flush except the one with
    // nothing to do.
    batcher.Clear();
    textures.ReleaseUnwanted();
    images.Settle();
}

void GPUDisplayEngine::ReportLoss() {
    // The answer only decides whether the failure is printed; the device is marked as lost either
    // way.
    if (recovery.RecordFailedPresent(SDL_GetTicks()))
        std::cerr << "GPU present failed: " << SDL_GetError() << std::endl;
    MarkDeviceLost();
}
