#pragma once

#include <SDL3/SDL_render.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "display/engine/DisplayEngine.h"
#include "display/images/ColourEffects.h"
#include "display/renderer/ImageTextures.h"
#include "display/renderer/RendererTextures.h"

// The engine on SDL's 2D renderer, for machines without the GPU interface. It has no shaders.
//
// The world is drawn straight into the window when it fits there pixel by pixel. Otherwise it is drawn into a picture
// of its own, the snapshot, which is then stretched over the logical screen. SDL itself maps logical to window pixels.
class SDLDisplayEngine : public DisplayEngine, private TransitionSteps {
  public:
    ~SDLDisplayEngine() override { Shutdown(); }

    // --- The device
    const char* GetBackendName() const override { return "SDL_Render"; }
    std::string DescribeBackend() const override;
    bool IsSoftwareDevice() const override;
    void HandleRenderReset(bool deviceReset) override;

    // --- Drawing
    void DrawLine(Point from, Point to, const LineStyle& style) override;
    void DrawBitmap(Point position, Bitmap& image) override;
    void DrawSpriteWithOptions(Point position, Bitmap& image, const DrawOptions& options) override;
    void SetInterfaceView(float scale, int32_t width, int32_t height) override;
    void SetColourEffects(const ColourEffects& effects) override { colourEffects = effects; }

    // --- Shaders: there are none, which the user is told once
    void SetShader(const std::string& name, const ShaderParameters*, const ShaderBleed&) override;
    void SetViewShader(const std::string& name, const ShaderParameters*) override;
    void SetFullscreenShaders(const std::vector<FullscreenShader>& shaders) override;

    // --- Textures and render targets
    void EvictIdleTextures() override { images.EvictIdle(); }
    std::unique_ptr<RenderTarget> CreateRenderTarget(int32_t width, int32_t height) override;
    bool DrawRenderTarget(const Rect& destination, RenderTarget& target, const Rect& source, bool blend) override;
    bool ReadRenderTarget32(RenderTarget& target, std::vector<uint32_t>& pixels, Size& size) override;

    // --- The loading screen is shown without waiting for the display
    void StartProgress(int32_t total) override;
    void EndProgress() override;

  protected:
    bool HasDevice() const override { return renderer != nullptr; }
    bool CreateDevice() override;
    void DestroyDevice() override;
    bool RecreateDevice() override;
    void LayoutChanged() override;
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
    void PresentTransitionFrame() override;
    uint64_t GetFramePeriod() override { return GetTransitionPeriod(); }

    bool OpenRenderer();
    void UpdateVSync();
    void WarnAboutShader(const std::string& name);

    // Makes the target black and draws into it from now on; null stands for the window.
    void BeginPicture(SDL_Texture* target);
    // The snapshot, or else the window.
    void BeginWorld(bool offscreenOnly);
    void BlackOutBeyond(const SceneView& view);
    void DrawSnapshot();
    void DrawScreenEffect();
    void TakeScreenshot();
    bool Present();
    RendererTexture& GetTransitionPicture(Picture slot) { return slot == Picture::Outgoing ? outgoing : incoming; }

    // Null when there can be none.
    SDL_Texture* GetTargetTexture(RenderTarget& target);
    // Of whatever is being drawn into.
    bool ReadPixels(std::vector<uint32_t>& pixels, Size& size);

    struct Stamp;
    // Around a sprite; turned, it fills a box of the given size.
    void DrawOutline(const Stamp& stamp, const FloatRect& area, Vector2 box, const DrawOptions& options);
    float GetLineThickness() const;
    void DrawPoints(const std::vector<SDL_FRect>& points, SDL_Color colour);
    void Fill(const SDL_FRect& area, SDL_Color colour, SDL_BlendMode blend);

    // Over everything. The size is that of the logical screen in the window's pixels.
    void DrawOverlays(const SceneView* view);
    bool MakePicture(RendererTexture& picture, Size size, const std::vector<uint32_t>& pixels);
    void DrawCRTMask(Size size);
    void DrawStripes(Size size, const SceneView* view);

    static constexpr SDL_Color Black = {0, 0, 0, 255};
    // The whole logical screen.
    SDL_FRect GetScreen() const;
    // Of a Rect or a FloatRect.
    template <typename Area>
    static SDL_FRect MakeRect(const Area& area) {
        return {float(area.left), float(area.top), float(area.right) - float(area.left),
                float(area.bottom) - float(area.top)};
    }

    SDL_Renderer* renderer = nullptr;
    RendererTextures textures{settings};
    ImageTextures images{textures, settings, statistics};
    ColourEffects colourEffects;  // for the sprites that are drawn next

    RendererTexture snapshot;
    bool isSnapshotValid = false;  // it holds the world as the last frame shows it
    RendererTexture outgoing;
    RendererTexture incoming;

    RendererTexture outlineShape;
    RendererTexture outlineRows;
    std::vector<SDL_FRect> dashPoints;
    std::vector<SDL_FRect> gapPoints;

    RendererTexture crtMask;
    float crtRowHeight = 0;
    RendererTexture stripes;

    bool hasWarnedAboutShaders = false;
    bool hasWarnedAboutSnapshot = false;
    bool hasWarnedAboutStripes = false;
};
