#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "common/Geometry.h"
#include "display/engine/DeviceRecovery.h"
#include "display/engine/DisplaySettings.h"
#include "display/engine/DrawOptions.h"
#include "display/engine/FramePacing.h"
#include "display/engine/FrameStatistics.h"
#include "display/engine/LoadingProgress.h"
#include "display/engine/ScreenEffect.h"
#include "display/engine/ScreenLayout.h"
#include "display/engine/ShaderParameters.h"
#include "display/images/PixelFormats.h"

class Bitmap;
class BitmapTexture;
class CompressedBitmap;
class RenderTarget;
class SceneView;
struct SDL_Window;
struct TintParameters;

// A colour that multiplies the whole screen.
struct CameraTint {
    bool enabled = false;
    bool striped = true;
    uint8_t red = 224;
    uint8_t green = 112;
    uint8_t blue = 250;
};

// The one way to the screen: window, sizes, drawing, transitions, the loading screen.
//
// This class itself is a working engine that draws nothing. It knows its sizes and settings, and every operation that
// would draw does nothing or answers no: simulations and tests run on it, and so does whoever asks for the engine
// before the program has started one. The engines that draw derive from it and override what needs their device.
//
// Main thread only. Nothing here throws.
class DisplayEngine {
  public:
    DisplayEngine();
    virtual ~DisplayEngine();
    DisplayEngine(const DisplayEngine&) = delete;
    DisplayEngine& operator=(const DisplayEngine&) = delete;

    // --- Start and end. The path names the gallery for the transition that zooms into an image.
    bool Start(const std::string& transitionGallery, bool fullscreen);
    virtual void Shutdown();

    // --- The device
    virtual const char* GetBackendName() const { return "None"; }
    virtual std::string DescribeBackend() const { return {}; }
    // One line about the device on standard output.
    void ReportBackend(const std::string& suffix) const;
    uint64_t GetVideoMemoryCapacity() const { return videoMemory.capacity; }  // in bytes; 0: unknown
    uint64_t GetVideoMemoryBudget() const { return videoMemory.budget; }
    uint64_t GetVideoMemoryUsage() const { return videoMemory.usage; }
    bool HasUnifiedMemory() const { return videoMemory.unified; }
    bool IsAdapterMatchExact() const { return videoMemory.exact; }
    uint64_t GetZoomSurfaceCap() const { return layout.GetSurfaceCap(); }

    // A device can get lost. Then nothing is drawn until the main loop's polling has brought it back.
    void MarkDeviceLost() { recovery.MarkLost(); }
    virtual bool RecreateDevice() { return false; }
    void PollDeviceRecovery();
    // Grows whenever render targets have lost their content.
    int32_t GetDeviceGeneration() const { return deviceGeneration; }
    virtual void HandleRenderReset(bool deviceReset) { (void)deviceReset; }
    // Another monitor, or another scale of the desktop.
    void HandleDisplayChanged();
    bool IsReadyToDraw() const;

    // --- Window and sizes; ScreenLayout tells what each means
    SDL_Window* GetWindow() const { return window; }
    int32_t GetSurfaceWidth() const { return layout.GetSurfaceSize().width; }
    int32_t GetSurfaceHeight() const { return layout.GetSurfaceSize().height; }
    Rect GetSurfaceRect() const { return {0, 0, GetSurfaceWidth(), GetSurfaceHeight()}; }
    int32_t GetLogicalWidth() const { return layout.GetLogicalSize().width; }
    int32_t GetLogicalHeight() const { return layout.GetLogicalSize().height; }
    int32_t GetInterfaceWidth() const { return layout.GetInterfaceSize().width; }
    int32_t GetInterfaceHeight() const { return layout.GetInterfaceSize().height; }
    int32_t GetInterfaceMinimumWidth() const { return settings.interfaceMinimumSize.width; }
    int32_t GetInterfaceMinimumHeight() const { return settings.interfaceMinimumSize.height; }
    Vector2 WindowToLogical(Vector2 point) const { return layout.WindowToLogical(point); }
    Vector2 LogicalToWindow(Vector2 point) const { return layout.LogicalToWindow(point); }

    // The setters give the value in effect.
    float GetZoom() const { return layout.GetZoom(); }
    float SetZoom(float zoom);
    float GetInterfaceScale() const { return layout.GetInterfaceScale(); }
    float SetInterfaceScale(float scale);
    // Also becomes the user's setting.
    float ChangeInterfaceScale(float scale);

    bool IsFullscreen() const { return fullscreen; }
    bool ToggleFullscreen();
    void CycleFullscreenMode();
    // Around a dialog, which a full-screen window would hide.
    void SuspendFullscreen();
    void ResumeFullscreen();
    // The user has given the window another size.
    void ResizeWindow(int32_t width, int32_t height);
    void SaveWindowPlacement();

    // --- Frames
    // While drawing is disabled nothing is drawn, presented or played.
    void SetDrawingEnabled(bool enabled) { drawingEnabled = enabled; }
    // Draws a camera's view into the target, or into the window, which is then presented unless offscreenOnly.
    void RenderView(SceneView& view, bool offscreenOnly, RenderTarget* target);
    // Composes and presents the frame, with what floats in the view, if any, on top.
    void PresentFrame(SceneView* view);
    // The next frame that is presented goes to the file.
    void RequestScreenshot(const std::string& path) { screenshotPath = path; }

    float GetMeasuredFrameRate() const;
    uint64_t GetPresentedFrameCount() const { return pacing.GetPresentedFrameCount(); }
    uint64_t GetRefreshPeriod() const;  // of the display, in nanoseconds
    bool IsVSyncActive() const { return pacing.IsVSyncActive(); }
    bool IsVSyncPacing() const { return pacing.IsVSyncPacing(); }
    // The main loop tells how long a frame took, in nanoseconds.
    void CheckVSyncPacing(bool presented, uint64_t frameTime, uint64_t refreshPeriod);

    bool IsRenderStatsEnabled() const { return statistics.IsEnabled(); }
    void CountBackgroundTile() { ++statistics.frame.backgroundTiles; }
    void CountVisibleObject() { ++statistics.frame.visibleObjects; }
    void CountDrawnObject() { ++statistics.frame.drawnObjects; }

    // --- Drawing, on the target that is being rendered. Positions are those of the top left corner.
    virtual void DrawLine(Point, Point, uint8_t /*red*/, uint8_t /*green*/, uint8_t /*blue*/, uint8_t /*dashOn*/ = 0,
                          uint8_t /*dashOff*/ = 0, int32_t /*phase*/ = 0) {}
    // As it is, without tint.
    virtual void DrawBitmap(Point, Bitmap&) {}
    // For an image that lies wholly inside the surface.
    void DrawBitmapUnclipped(Point position, Bitmap& bitmap) { DrawBitmap(position, bitmap); }

    virtual void DrawSpriteWithOptions(Point, Bitmap&, const DrawOptions&) {}
    virtual void DrawCompressedSpriteWithOptions(Point, CompressedBitmap&, const DrawOptions&) {}
    void DrawSprite(Point position, Bitmap& bitmap);
    void DrawSpriteMirrored(Point position, Bitmap& bitmap);
    void DrawSpriteFlipped(Point position, Bitmap& bitmap);
    void DrawSpriteMirroredFlipped(Point position, Bitmap& bitmap);
    void DrawSpriteFaded(Point position, Bitmap& bitmap, int32_t transparency);
    void DrawCompressedSprite(Point position, CompressedBitmap& bitmap);
    void DrawCompressedSpriteMirrored(Point position, CompressedBitmap& bitmap);
    void DrawCompressedSpriteFlipped(Point position, CompressedBitmap& bitmap);
    void DrawCompressedSpriteMirroredFlipped(Point position, CompressedBitmap& bitmap);
    void DrawCompressedSpriteFaded(Point position, CompressedBitmap& bitmap, int32_t transparency);

    // What follows is drawn at this scale and clipped to width x height.
    virtual void SetInterfaceView(float /*scale*/, int32_t /*width*/, int32_t /*height*/) {}
    // Every sprite is drawn once more on top of itself, so strongly. 0: off.
    void SetBrightenAmount(float amount) { brightenAmount = amount; }
    // Shaders get the world's origin with what follows, or not.
    virtual void EnableWorldOrigin(bool) {}

    // --- Colours and shaders of what follows, until changed
    virtual void SetTint(const TintParameters&) {}
    virtual void ClearTint() {}
    // Without parameters they are all 0.
    virtual void SetShader(const std::string& /*name*/, const ShaderParameters*, const ShaderBleed&) {}
    virtual void ClearShader() {}
    // Sprites drawn up to EndShadedGroup go through the shader as one. False: draw them one by one.
    virtual bool BeginShadedGroup(Point /*origin*/, Size, const std::string& /*name*/, const ShaderParameters*,
                                  const ShaderBleed&, const DrawOptions*) {
        return false;
    }
    virtual void EndShadedGroup() {}
    // For the background of each view.
    virtual void SetViewShader(const std::string& /*name*/, const ShaderParameters*) {}
    virtual void SetFullscreenShaders(const std::vector<FullscreenShader>&) {}
    virtual bool AreFullscreenShadersEnabled() const { return false; }
    virtual void ReloadShaders() {}
    // Makes a shader ready before it is used.
    virtual void WarmShader(const std::string& /*name*/) {}
    // False: the shader does not work.
    virtual bool ReloadShader(const std::string& /*name*/) { return true; }
    virtual bool ShaderUsesSecondTexture(const std::string& /*name*/) { return false; }

    // --- What the engine keeps for others
    void ReleaseBitmapTexture(BitmapTexture*& texture);
    virtual void EvictIdleTextures() {}
    virtual std::unique_ptr<RenderTarget> CreateRenderTarget(int32_t /*width*/, int32_t /*height*/);
    // Part of the target, scaled into the destination, over what is there or in its place.
    virtual bool DrawRenderTarget(const Rect& /*destination*/, RenderTarget&, const Rect& /*source*/, bool /*blend*/) {
        return false;
    }
    // The 565 form keeps black apart from the transparent 0.
    bool ReadRenderTarget16(RenderTarget& target, std::vector<uint16_t>& pixels, Size& size);
    virtual bool ReadRenderTarget32(RenderTarget&, std::vector<uint32_t>& /*pixels*/, Size&) { return false; }
    // Of 16-bit images.
    PixelFormat GetPixelFormat() const { return PixelFormat::Rgb565; }

    // --- Transitions, from the picture that BeginTransition keeps to that of the next frame. Each lasts as long as the
    // settings say and returns when it is over; the boolean ones tell whether they played.
    void BeginTransition();
    void EndTransition();
    bool PlayHorizontalCurtainTransition();
    void PlayVerticalCurtainTransition();
    bool PlayWipeTransition();
    // The old picture shrinks towards the point, in logical pixels.
    void PlayShrinkTransition(int32_t x, int32_t y);
    void PlayStripeTransition();
    bool PlayGalleryZoomTransition();

    // --- The loading screen
    // Adds an image, at its own position, and draws the screen.
    bool ShowLoadingImage(Bitmap* image);
    bool SetProgressBar(Bitmap* image);
    virtual void StartProgress(int32_t total);
    void AdvanceProgress(int32_t step);
    virtual void EndProgress();
    bool IsProgressActive() const { return progress.IsActive(); }

    // --- Effects of the whole screen
    bool IsCRTEnabled() const { return settings.crt; }
    float GetCRTGain() const { return settings.crtGain; }
    void SetScreenEffect(bool on) { screenEffect.Switch(on); }
    bool IsScreenEffectActive() const { return screenEffect.IsActive(); }
    CameraTint cameraTint;

  protected:
    struct VideoMemory {
        uint64_t capacity = 0;
        uint64_t budget = 0;
        uint64_t usage = 0;
        bool unified = false;
        bool exact = false;  // these are certainly the figures of the adapter in use
    };

    DisplaySettings settings;
    ScreenLayout layout;
    FrameStatistics statistics;
    FramePacing pacing;
    DeviceRecovery recovery;
    ScreenEffect screenEffect;
    LoadingProgress progress;
    VideoMemory videoMemory;
    SDL_Window* window = nullptr;
    bool drawingEnabled = false;
    float brightenAmount = 0;
    std::string screenshotPath;

  private:
    bool fullscreen = false;
    int32_t deviceGeneration = 0;
};

// The one engine; one that draws nothing when there is none yet.
DisplayEngine& GetDisplayEngine();
// Null when there is none yet.
DisplayEngine* FindDisplayEngine();
// Destroys the engine that was there. Null leaves none.
void SetDisplayEngine(std::unique_ptr<DisplayEngine> engine);
