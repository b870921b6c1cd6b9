#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "display/engine/DisplayEngine.h"
#include "display/engine/DrawOptions.h"
#include "display/gpu/BatchSubmitter.h"
#include "display/gpu/BitmapTextures.h"
#include "display/gpu/DrawBatcher.h"
#include "display/gpu/GPUDevice.h"
#include "display/gpu/PipelineCache.h"
#include "display/gpu/TextureStore.h"
#include "display/gpu/UserShaders.h"

// The engine on SDL's GPU interface, with shaders of its own and those that authors add.
//
// All drawing is recorded, and goes to the device when the frame is presented. The world is drawn straight into the
// window when it fits there pixel by pixel. Otherwise it is drawn into a picture of its own, the snapshot, which is
// then stretched over the logical screen. What must be read back or goes through shaders as a whole is put together in
// one more picture, the frame, in place of the window.
class GPUDisplayEngine : public DisplayEngine, private TransitionSteps {
  public:
    ~GPUDisplayEngine() override { Shutdown(); }

    // --- The device
    const char* GetBackendName() const override { return "GPU"; }
    std::string DescribeBackend() const override { return device.Describe(); }
    bool IsSoftwareDevice() const override { return device.IsSoftware(); }
    void WarnIfSoftwareRendering() override;

    // --- Drawing
    void DrawLine(Point from, Point to, const LineStyle& style) override;
    void DrawBitmap(Point position, Bitmap& image) override;
    void DrawSpriteWithOptions(Point position, Bitmap& image, const DrawOptions& options) override;
    void SetInterfaceView(float scale, int32_t width, int32_t height) override;
    void SetColourEffects(const ColourEffects& effects) override { batcher.SetColourEffects(effects); }

    // --- Shaders that authors add
    void SetShader(const std::string& name, const ShaderParameters* parameters, const ShaderBleed& bleed) override;
    void ClearShader() override { spriteShader = {}; }
    void EnableWorldOrigin(bool isEnabled) override { isWorldOriginKnown = isEnabled; }
    bool BeginShadedGroup(Point origin, Size size, const std::string& name, const ShaderParameters* parameters,
                          const ShaderBleed& bleed, const DrawOptions& options) override;
    void EndShadedGroup() override;
    void SetViewShader(const std::string& name, const ShaderParameters* parameters) override;
    void SetFullscreenShaders(const std::vector<FullscreenShader>& shaders) override;
    bool AreFullscreenShadersEnabled() const override { return settings.fullscreenShaders; }
    void WarmShader(const std::string& name) override;
    void ReloadShaders() override;
    bool ReloadShader(const std::string& name) override;
    bool ShaderUsesSecondTexture(const std::string& name) override;

    // --- Textures and render targets
    void EvictIdleTextures() override { images.EvictIdle(); }
    std::unique_ptr<RenderTarget> CreateRenderTarget(int32_t width, int32_t height) override;
    bool DrawRenderTarget(const Rect& destination, RenderTarget& target, const Rect& source, bool blend) override;
    bool ReadRenderTarget32(RenderTarget& target, std::vector<uint32_t>& pixels, Size& size) override;

  protected:
    bool IsGPUEngine() const override { return true; }
    bool HasDevice() const override { return device.Get() != nullptr; }
    bool CreateDevice() override;
    void DestroyDevice() override;
    bool RecreateDevice() override;
    void DrawView(SceneView& view, bool offscreenOnly, RenderTarget* target) override;
    bool ShowFrame(SceneView* view) override;
    void DrawLoadingScreen() override;
    TransitionSteps* GetTransitionSteps() override { return this; }

  private:
    // --- A transition's frames are put together in the snapshot
    Size CapturePicture(Picture slot) override;
    void ReleasePictures() override;
    void BeginTransitionFrame() override;
    void DrawPicture(Picture slot, const FloatRect& source, const FloatRect& destination) override;
    void DrawImage(Bitmap& image, const FloatRect& destination) override;
    void FillBlack(std::span<const FloatRect> areas) override;
    void PresentTransitionFrame() override { PresentTransition(); }
    uint64_t GetFramePeriod() override { return GetTransitionPeriod(); }
    GPUTexture& GetTransitionPicture(Picture slot) { return slot == Picture::Outgoing ? outgoing : incoming; }

    struct SpriteShader {
        uint16_t number = 0;
        ShaderParameters parameters{};
        ShaderBleed bleed;
    };
    struct ShadedGroup {
        Point origin;
        Size size;
        SpriteShader shader;
        DrawOptions options;
        DrawCanvas outerCanvas;
        bool wasWorldOriginKnown;
    };

    // All that hangs on the device.
    bool FillDevice();
    // A picture that the engine draws into, kept for as long as it is used. False when there can be none.
    bool MakePicture(GPUTexture& picture, Size size);
    // The same for sprites of many sizes that take turns: it only grows.
    bool MakeSharedPicture(GPUTexture& picture, Size size);
    // Null when there can be none.
    GPUTexture* GetTargetTexture(RenderTarget& target);

    // --- Sprites
    void DrawSpriteImage(Point position, const TextureView& image, Size size, const DrawOptions& options);
    void DrawOutline(const TextureView& image, const Quad& shape, Size size, const DrawOptions& options);
    // The box is that of the turned image. False when there is no picture for it.
    bool GrowOutline(const TextureView& image, const Quad& shape, Vector2 box, int32_t radius);
    void UseShader(uint16_t number, const ShaderParameters& parameters, bool isBackground);
    void Fill(const FloatRect& area, uint32_t colour, BlendMode blend);

    // --- Views
    // Does any shader look at what was drawn before it?
    bool IsSceneRead();
    // The snapshot, or else the window.
    void BeginWorld(bool offscreenOnly);
    void BlackOutBeyond(const SceneView& view);

    // --- Frames
    // The logical screen, in the frame or in the window.
    DrawCanvas GetScreenCanvas() const;
    // The same in the window's own pixels.
    DrawCanvas GetWindowCanvas() const;
    void BeginScreen(bool mayCompose);
    void FindFullscreenPasses();
    void DrawSnapshot();
    void DrawOverlays(const SceneView* view);
    void DrawCRT(const FloatRect& content);
    void DrawStripes(const FloatRect& content, const SceneView* view);
    // Through the shaders for the whole screen into the window. Gives the picture that is shown there.
    const GPUTexture& FinishFrame();
    void TakeScreenshot(const GPUTexture& picture);

    // --- Submission
    // True when the frame is in the window.
    bool Present();
    // Everything but what is drawn into the window.
    bool Flush();
    SDL_GPUCommandBuffer* AcquireCommands();
    bool Submit(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* windowTexture, Size size);
    void EndRecording();
    void ReportLoss();

    GPUDevice device;
    TextureStore textures;
    BitmapTextures images{textures, settings, statistics};
    DrawBatcher batcher;
    PipelineCache pipelines{device};
    UserShaders userShaders{device, pipelines};
    BatchSubmitter submitter{device, textures, pipelines, userShaders, statistics};
    uint64_t frameTime = 0;  // in milliseconds

    GPUTexture white;
    GPUTexture snapshot;
    bool isSnapshotValid = false;  // it holds the world as the last frame shows it
    GPUTexture frame;
    GPUTexture spareFrame;
    bool isScreenBegun = false;
    bool isComposed = false;  // in the frame, not in the window
    GPUTexture outgoing;
    GPUTexture incoming;
    GPUTexture outlineShape;
    GPUTexture outlineRows;
    GPUTexture groupParts;
    GPUTexture groupPicture;

    SpriteShader spriteShader;
    std::optional<ShadedGroup> group;
    std::string viewShaderName;
    ShaderParameters viewShaderParameters{};
    std::vector<FullscreenShader> fullscreenShaders;
    std::vector<std::pair<uint16_t, const ShaderParameters*>> fullscreenPasses;  // the parameters are those above
    bool isDrawingView = false;
    Point worldOrigin;
    bool isWorldOriginKnown = false;
    bool wasSceneRead = false;  // in the last frame

    bool hasWarnedAboutSoftware = false;
    bool hasWarnedAboutSnapshot = false;
    bool hasWarnedAboutPasses = false;
    bool hasWarnedAboutFlush = false;
};
