// A camera's view, into a render target or for the window.

#include <SDL3/SDL.h>

#include <cmath>
#include <iostream>
#include <utility>

#include "display/engine/DisplayHooks.h"
#include "display/engine/SceneView.h"
#include "display/gpu/GPUDisplayEngine.h"
#include "display/images/PixelFormats.h"
#include "display/scene/Sprite.h"

bool GPUDisplayEngine::IsSceneRead() {
    return wasSceneRead || Sprite::AnyReadsScene() || userShaders.ReadsScene(userShaders.Find(viewShaderName));
}

void GPUDisplayEngine::DrawView(SceneView& view, bool offscreenOnly, RenderTarget* target) {
    const GPUTexture* const picture = target ? GetTargetTexture(*target) : nullptr;
    if (target && !picture) return;
    // A view may show other views.
    const bool isOutermost = !std::exchange(isDrawingView, true);
    const DrawCanvas outerCanvas = batcher.GetCanvas();
    const Point outerOrigin = std::exchange(worldOrigin, view.GetWorldOrigin());
    const bool wasOriginKnown = std::exchange(isWorldOriginKnown, true);
    if (picture) {
        batcher.SetCanvas({.target = picture->Get(), .size = picture->GetSize()});
        batcher.ClearTarget(255);
    } else {
        frameTime = SDL_GetTicks();
        images.SetTime(frameTime);
        // Shaders get small numbers: large ones would make their movements jerk.
        submitter.SetTime(float(GetDisplayHooks().getWorldTime() % 4096000) / 1000);
        BeginWorld(offscreenOnly);
    }

    if (const uint16_t shader = userShaders.Find(viewShaderName); userShaders.HasCode(shader))
        UseShader(shader, viewShaderParameters, true);
    view.DrawBackground();
    batcher.ClearShader();
    batcher.MarkAlpha(TextureView(white), GetSurfaceSize(), 0);
    view.DrawWorld();
    BlackOutBeyond(view);
    batcher.MarkAlpha(TextureView(white), GetSurfaceSize(), 255);

    // What floats in front of the world asks for its origin again.
    if (picture) worldOrigin = outerOrigin;
    isWorldOriginKnown = wasOriginKnown;
    batcher.SetCanvas(outerCanvas);
    if (!isOutermost) return;
    isDrawingView = false;
    // Where no frame follows, drawings would pile up. What floats in front of the world may show views as well: then
    // the frame is under way, and takes them along.
    if (offscreenOnly && !isScreenBegun) Flush();
}

void GPUDisplayEngine::BeginWorld(bool offscreenOnly) {
    const float zoom = GetZoom();
    const bool isZoomed = std::abs(zoom - 1) > 0.0001f;
    // Every image in its final size, instead of the whole picture: that is sharper. The other effects work on the rows
    // of the world's own picture.
    const bool scalesImages = settings.fullQualityZoom && isZoomed && !settings.crt && !screenEffect.IsActive();
    const Size size = scalesImages ? layout.GetLogicalSize() : layout.GetSurfaceSize();
    const bool isWanted = (NeedsSnapshot(offscreenOnly) || IsSceneRead()) && size.width > 1 && size.height > 1;
    isSnapshotValid = isWanted && MakePicture(snapshot, size);
    if (isWanted && !isSnapshotValid && !std::exchange(hasWarnedAboutSnapshot, true)) {
        std::cerr << "Frame snapshot target creation failed: " << SDL_GetError()
                  << " - falling back to direct-to-window rendering" << std::endl;
    }

    DrawCanvas canvas;
    if (isSnapshotValid) {
        canvas = {.target = snapshot.Get(), .size = size};
        batcher.SetCanvas(canvas);
        batcher.ClearTarget(255);
    } else {
        BeginScreen(true);
        canvas = GetScreenCanvas();
    }
    if (scalesImages || !isSnapshotValid) canvas.scale = canvas.scale * zoom;
    if (isZoomed && (scalesImages || !isSnapshotValid)) canvas.filter = settings.scaleMethod;
    canvas.isShrunk = scalesImages && zoom < 1;
    batcher.SetCanvas(canvas);
}

void GPUDisplayEngine::BlackOutBeyond(const SceneView& view) {
    const auto width = float(GetSurfaceWidth());
    const auto height = float(GetSurfaceHeight());
    const Size area = view.GetArea();
    const float right = view.WrapsHorizontally() ? width : float(area.width);
    const auto bottom = float(area.height);
    if (right < width) Fill({right, 0, width, height}, opaqueAlpha, BlendMode::Replace);
    if (bottom < height) Fill({0, bottom, width, height}, opaqueAlpha, BlendMode::Replace);
}
