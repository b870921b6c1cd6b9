#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "common/Geometry.h"
#include "display/engine/DeviceRecovery.h"
#include "display/engine/DisplaySettings.h"
#include "display/engine/FramePacing.h"
#include "display/engine/FrameStatistics.h"
#include "display/engine/LoadingProgress.h"
#include "display/engine/RenderTarget.h"
#include "display/engine/ScreenEffect.h"
#include "display/engine/ScreenLayout.h"
#include "display/engine/ShaderParameters.h"
#include "display/engine/Transitions.h"
#include "display/engine/WindowGeometry.h"
#include "display/images/PixelFormats.h"
#include "platform/GraphicsAdapter.h"

class Bitmap;
class SceneView;
struct ColourEffects;
struct DrawOptions;
struct LineStyle;
struct SDL_Window;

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
// This class itself is a working engine that draws nothing. It has its window, sizes and settings; whatever would draw
// does nothing or answers no. Simulations and tests run on it, and so does whoever asks for the engine before the
// program has started one. The engines that draw derive from it and override what needs their device.
//
// Main thread only. Nothing here throws.
class DisplayEngine {
  public:
    DisplayEngine() = default;
    virtual ~DisplayEngine();
    DisplayEngine(const DisplayEngine&) = delete;
    DisplayEngine& operator=(const DisplayEngine&) = delete;

    // --- Start and end
    // Reads the settings and opens the window. The gallery is for the transition that zooms into an image.
    bool Start(const std::string& transitionGallery, bool startFullscreen);
    // May be called again. An engine with a device calls it in its destructor.
    void Shutdown();

    // --- Window and sizes; ScreenLayout tells what each size means
    SDL_Window* GetWindow() const { return window; }
    // The title shows the zoom, among others.
    void UpdateWindowTitle();
    // The surface is that of the window, or the render target that is being drawn into.
    Size GetSurfaceSize() const { return currentTarget ? currentTarget->GetSize() : layout.GetSurfaceSize(); }
    int32_t GetSurfaceWidth() const { return GetSurfaceSize().width; }
    int32_t GetSurfaceHeight() const { return GetSurfaceSize().height; }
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
    // The same, and it becomes the user's setting.
    float ChangeInterfaceScale(float scale);

    bool IsFullscreen() const { return fullscreen; }
    bool ToggleFullscreen();
    // The desktop may do that by itself. False when nothing has changed.
    bool TakeUpFullscreen();
    void CycleFullscreenMode();
    // Around a dialog, which a full-screen window would hide.
    void SuspendFullscreen();
    void ResumeFullscreen();
    // The user has given the window another size.
    void ResizeWindow(int32_t width, int32_t height);
    void SaveWindowPlacement();
    // Another display, or another scale of the desktop.
    void HandleDisplayChanged();

    // --- The device
    virtual const char* GetBackendName() const { return "None"; }
    virtual std::string DescribeBackend() const { return {}; }
    // Draws with the processor: slow.
    virtual bool IsSoftwareDevice() const { return false; }
    // Tells the user, once.
    virtual void WarnIfSoftwareRendering() {}
    // One line about the device to standard output.
    void ReportBackend(const std::string& suffix) const;

    // Nothing is drawn while the device is lost; the main loop keeps polling until it is back.
    void MarkDeviceLost() { recovery.MarkLost(); }
    void PollDeviceRecovery();
    // Grows whenever render targets have lost their content.
    int32_t GetDeviceGeneration() const { return deviceGeneration; }
    // SDL's renderer has lost its targets, or all textures.
    virtual void HandleRenderReset(bool /*deviceReset*/) {}
    bool IsReadyToDraw() const;

    // --- Frames
    // Draws a camera's view into the target, or for the window when there is none, and presents the frame unless
    // offscreenOnly.
    void RenderView(SceneView& view, bool offscreenOnly, RenderTarget* target);
    // Puts the frame together, what floats in the view on top, and shows it.
    void PresentFrame(SceneView* view);
    // The next frame that is presented becomes a file as well.
    void RequestScreenshot(const std::string& path) {
        screenshotPath = path;
        screenshotError = 0;
    }
    // Why the last one could not be written, as errno has it; 0 when it was.
    int GetScreenshotError() const { return screenshotError; }
    // A view that is no more cannot be drawn again by a transition.
    void ForgetView(const SceneView& view);
    bool IsDrawing() const { return isDrawing; }

    float GetMeasuredFrameRate() const;
    uint64_t GetPresentedFrameCount() const { return pacing.GetPresentedFrameCount(); }
    uint64_t GetRefreshPeriod() const;  // of the display, in nanoseconds
    bool IsVSyncActive() const { return pacing.IsVSyncActive(); }
    bool IsVSyncPacing() const { return pacing.IsVSyncPacing(); }
    // The main loop tells how long the last frame took, in nanoseconds.
    void CheckVSyncPacing(bool presented, uint64_t frameTime, uint64_t refreshPeriod);

    bool IsRenderStatsEnabled() const { return statistics.IsEnabled(); }
    void CountBackgroundTile() { statistics.Count(FrameStatistics::BackgroundTiles); }
    void CountVisibleObject() { statistics.Count(FrameStatistics::VisibleObjects); }
    void CountDrawnObject() { statistics.Count(FrameStatistics::DrawnObjects); }

    // --- Drawing into what is being rendered. A position is that of the top left corner.
    virtual void DrawLine(Point /*from*/, Point /*to*/, const LineStyle&) {}
    // Just the image.
    virtual void DrawBitmap(Point /*position*/, Bitmap&) {}

    // With the colour effects and the shader that are in effect.
    virtual void DrawSpriteWithOptions(Point /*position*/, Bitmap&, const DrawOptions&) {}

    // --- In effect for what is drawn next, until changed
    // Draws at this scale, clipped to width x height.
    virtual void SetInterfaceView(float /*scale*/, int32_t /*width*/, int32_t /*height*/) {}
    // Every sprite is added to itself once more, this strongly. 0: not at all.
    void SetBrightenAmount(float amount) { brightenAmount = amount; }
    virtual void SetColourEffects(const ColourEffects&) {}
    // Without parameters they are all 0.
    virtual void SetShader(const std::string& /*name*/, const ShaderParameters*, const ShaderBleed&) {}
    virtual void ClearShader() {}
    // Shaders are told where the world's origin lies, or not.
    virtual void EnableWorldOrigin(bool) {}
    // What is drawn up to EndShadedGroup goes through the shader as one picture. False: there is no group.
    virtual bool BeginShadedGroup(Point /*origin*/, Size, const std::string& /*name*/, const ShaderParameters*,
                                  const ShaderBleed&, const DrawOptions&) {
        return false;
    }
    virtual void EndShadedGroup() {}

    // --- Shaders that authors add
    // For the backgrounds of views; an empty name for none.
    virtual void SetViewShader(const std::string& /*name*/, const ShaderParameters*) {}
    virtual void SetFullscreenShaders(const std::vector<FullscreenShader>&) {}
    virtual bool AreFullscreenShadersEnabled() const { return false; }
    // Makes a shader ready before its first use.
    virtual void WarmShader(const std::string& /*name*/) {}
    virtual void ReloadShaders() {}
    // False: it does not work.
    virtual bool ReloadShader(const std::string& /*name*/) { return true; }
    virtual bool ShaderUsesSecondTexture(const std::string& /*name*/) { return false; }

    // --- Images and render targets
    // The layout of 16-bit pixels.
    PixelFormat GetPixelFormat() const { return PixelFormat::Rgb565; }
    // Textures of images that have long not been drawn.
    virtual void EvictIdleTextures() {}
    // Null without a device, or unless both sizes are positive.
    virtual std::unique_ptr<RenderTarget> CreateRenderTarget(int32_t /*width*/, int32_t /*height*/) { return nullptr; }
    // Scales a part of the target into the destination: blended over what is there, or in its place.
    virtual bool DrawRenderTarget(const Rect& /*destination*/, RenderTarget&, const Rect& /*source*/, bool /*blend*/) {
        return false;
    }
    virtual bool ReadRenderTarget32(RenderTarget&, std::vector<uint32_t>& /*pixels*/, Size&) { return false; }
    // As 565 pixels, in which black is not 0.
    bool ReadRenderTarget16(RenderTarget& target, std::vector<uint16_t>& pixels, Size& size);

    // --- Transitions, from the picture of the world that BeginTransition keeps to that of the last frame. They return
    // when they are over: true when the new view is on the screen.
    void BeginTransition();
    void EndTransition();
    bool PlayHorizontalCurtainTransition();
    bool PlayVerticalCurtainTransition();
    bool PlayWipeTransition();
    // Towards a point of the logical screen.
    bool PlayShrinkTransition(int32_t x, int32_t y);
    bool PlayStripeTransition();
    bool PlayGalleryZoomTransition();

    // --- The loading screen. While progress is active no view is drawn.
    // Adds an image at its own position.
    bool ShowLoadingImage(Bitmap* image);
    bool SetProgressBar(Bitmap* image) { return progress.SetBar(image); }
    virtual void StartProgress(int32_t total);
    void AdvanceProgress(int32_t step);
    virtual void EndProgress();
    bool IsProgressActive() const { return progress.IsActive(); }

    // --- Effects over the whole screen
    bool IsCRTEnabled() const { return settings.crt; }
    float GetCRTGain() const { return settings.crtGain; }
    void SetScreenEffect(bool on) { screenEffect.Switch(on); }
    bool IsScreenEffectActive() const { return screenEffect.IsActive(); }
    CameraTint cameraTint;

  protected:
    // --- What an engine with a device overrides
    // Of the two, the one on SDL's GPU interface.
    virtual bool IsGPUEngine() const { return false; }
    virtual bool HasDevice() const { return false; }
    // For the new window. On failure nothing is left over.
    virtual bool CreateDevice() { return true; }
    // With all that hangs on it.
    virtual void DestroyDevice() {}
    // After a loss, for the same window.
    virtual bool RecreateDevice() { return false; }
    // The layout has changed.
    virtual void LayoutChanged() {}
    // Draws the view without presenting it. An offscreenOnly one is not going to be presented.
    virtual void DrawView(SceneView&, bool /*offscreenOnly*/, RenderTarget*) {}
    // Puts the frame together and shows it; true when it was really shown.
    virtual bool ShowFrame(SceneView*) { return false; }
    virtual void DrawLoadingScreen() {}
    virtual TransitionSteps* GetTransitionSteps() { return nullptr; }

    // --- What it may use
    // The limits of a new device, from which those of the zoom follow.
    void SetDeviceLimits(const platform::AdapterMemoryInfo& memory, int32_t maxTextureSize);
    // The world of a frame is drawn into a picture of its own, and not straight into the window.
    bool NeedsSnapshot(bool offscreenOnly) const;
    // A frame of a transition, with what floats in front of the world.
    void PresentTransition();
    uint64_t GetTransitionPeriod() const;
    // Writes the requested file.
    void SaveScreenshot(const std::vector<uint32_t>& pixels, Size size);
    bool IsWindowVisible() const;

    DisplaySettings settings;
    ScreenLayout layout;
    FrameStatistics statistics;
    FramePacing pacing;
    DeviceRecovery recovery;
    ScreenEffect screenEffect;
    LoadingProgress progress;
    float brightenAmount = 0;
    int32_t deviceGeneration = 0;
    std::string screenshotPath;  // empty: none requested
    int screenshotError = 0;
    SceneView* windowView = nullptr;  // the last one drawn for the window

  private:
    // Where the window was, and how large, in the last run.
    void LoadPlacement(bool startFullscreen);
    // As soon as the window does not fill the screen.
    void TakeUpPlacement();
    // In the window system's units.
    void SetWindowedSize(Size size);
    // Opens the window, or changes the one that is there.
    bool SetUpWindow(bool wantFullscreen);
    bool CreateWindow(Size size, bool wantFullscreen);
    bool ChangeWindow(Size size, bool wantFullscreen);
    void RefreshFullscreenModes();
    void UpdateLayout();
    // Window units for one logical pixel.
    float GetWindowScale() const;
    TransitionSteps* GetUsableTransitionSteps();
    Transitions::Timing GetTransitionTiming() const;
    Bitmap* ChooseTransitionImage();
    void ShowLoadingScreen();

    SDL_Window* window = nullptr;
    float contentScale = 1;  // of the desktop
    bool fullscreen = false;
    bool fullscreenSuspended = false;
    std::vector<Size> fullscreenModes;
    int32_t fullscreenMode = -1;  // -1: the desktop's own
    // When it does not fill the screen, in logical pixels. Not always whole ones: the window is to come back from the
    // full screen as large as it was.
    Vector2 windowedSize = {800, 600};
    std::optional<WindowPlacement> savedPlacement;  // until the window has taken it up
    Size lockedSize;
    bool remembersPlacement = true;

    platform::AdapterMemoryInfo videoMemory;
    bool drawingEnabled = false;  // from Start to Shutdown
    bool isDrawing = false;
    const RenderTarget* currentTarget = nullptr;
    Transitions transitions;
    bool isTransitionShown = false;  // its last frame
    std::string transitionGallery;
    std::vector<std::shared_ptr<Bitmap>> transitionImages;
};

// The one engine; when there is none yet, one that draws nothing.
DisplayEngine& GetDisplayEngine();
// Destroys the engine before it. Null leaves none.
void SetDisplayEngine(std::unique_ptr<DisplayEngine> engine);
