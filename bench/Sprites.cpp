// A frame of 5,000 sprites through both engines, beside the same quads handed to SDL's renderer by hand.
//
//     xvfb-run -a build/release/lantern_bench --benchmark_filter=Frame
//     SDL_RENDER_DRIVER=software xvfb-run ...

#include <benchmark/benchmark.h>
#include <SDL3/SDL.h>

#include <filesystem>
#include <memory>
#include <vector>

#include "common/ConfigFile.h"
#include "display/engine/SceneView.h"
#include "display/gpu/GPUDisplayEngine.h"
#include "display/images/Bitmap.h"
#include "display/renderer/SDLDisplayEngine.h"
#include "display/scene/Sprite.h"
#include "display/scene/ViewPasses.h"

namespace {

constexpr int32_t SpriteCount = 5000;
constexpr int32_t Side = 32;
constexpr Size Screen = {800, 600};

// Scatters the sprites but gives the same place for the same number, so every engine draws the
// same picture. Sprite 1 lies at 7919 % 768 = 239 and 104729 % 568 = 217. Taking Side off the
// screen size keeps each sprite wholly inside, and the largest product, 4999 * 104729, still fits
// in 32 bits.
Point GetPlace(int32_t sprite) {
    return {sprite * 7919 % (Screen.width - Side), sprite * 104729 % (Screen.height - Side)};
}

// A ball with soft edges.
std::unique_ptr<uint32_t[]> MakeBall(uint32_t shade) {
    auto pixels = std::make_unique<uint32_t[]>(Side * Side);
    for (int32_t i = 0; i < Side * Side; ++i) {
        const int32_t x = i % Side * 2 - Side;
        const int32_t y = i / Side * 2 - Side;
        // x and y run from -32 to 30 in steps of 2. The centre gives 1024, which is cut to full
        // opacity, and a corner gives -1024, which is cut to 0. At x = 30 and y = 0 the result is
        // 1024 - 900 = 124, part of the soft edge.
        const int32_t cover = Side * Side - x * x - y * y;
        // Only the low eight bits of shade count, so of 500 images numbers 0 and 256 look alike,
        // though they are still separate images.
        pixels[size_t(i)] = MakePixel(shade & 255, uint32_t(i) / 4, 90, uint32_t(std::clamp(cover, 0, 255)));
    }
    return pixels;
}

// Video for one measurement.
class Video {
  public:
    // A failure marks the benchmark as skipped but does not leave the caller: that is why callers
    // check ready and return.
    explicit Video(benchmark::State& state) : ready(SDL_InitSubSystem(SDL_INIT_VIDEO)) {
        if (!ready) state.SkipWithError(SDL_GetError());
    }
    ~Video() {
        // SDL counts the starts of a subsystem, so a start that failed must not be paired with a
        // quit.
        if (ready) SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }
    const bool ready;
};

void FrameByHand(benchmark::State& state) {
    const Video video(state);
    if (!video.ready) return;
    SDL_Window* window;
    SDL_Renderer* renderer;
    if (!SDL_CreateWindowAndRenderer("", Screen.width, Screen.height, 0, &window, &renderer))
        return state.SkipWithError(SDL_GetError());
    std::vector<SDL_Texture*> textures;
    for (int64_t i = 0; i < state.range(0); ++i) {
        textures.push_back(SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, Side, Side));
        // The ball is a temporary that lives until the end of this statement; SDL has copied its
        // pixels by then. The pitch is four bytes for each of the 32 pixels in a row.
        SDL_UpdateTexture(textures.back(), nullptr, MakeBall(uint32_t(i)).get(), Side * 4);
        SDL_SetTextureBlendMode(textures.back(), SDL_BLENDMODE_BLEND);
        SDL_SetTextureScaleMode(textures.back(), SDL_SCALEMODE_NEAREST);
    }
    for (auto _ : state) {
        SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255);
        SDL_RenderClear(renderer);
        for (int32_t i = 0; i < SpriteCount; ++i) {
            const Point place = GetPlace(i);
            const SDL_FRect area = {float(place.x), float(place.y), Side, Side};
            // With more than one texture, neighbouring sprites use different ones; with a single
            // one, the texture never changes within the frame.
            SDL_RenderTexture(renderer, textures[size_t(i) % textures.size()], nullptr, &area);
        }
        SDL_RenderPresent(renderer);
    }
    // The name is asked for while the renderer still exists.
    state.SetLabel(SDL_GetRendererName(renderer));
    // This also frees the textures made with the renderer, so they are not destroyed one by one.
    SDL_DestroyRenderer(renderer);
    SDL_DestroyWindow(window);
}

// Draws the sprites straight through the engine, in the order of their numbers and with no scene
// behind them. The other passes are empty, and the origin of zero makes places in the world the
// same as places on the screen.
class Crowd : public SceneView {
  public:
    explicit Crowd(int64_t imageCount) {
        for (int64_t i = 0; i < imageCount; ++i) {
            images.push_back(std::make_shared<Bitmap>());
            images.back()->SetPixels32(MakeBall(uint32_t(i)), Side, Side);
        }
    }
    void DrawBackground() override {}
    void DrawWorld() override {
        DisplayEngine& engine = GetDisplayEngine();
        for (int32_t i = 0; i < SpriteCount; ++i)
            engine.DrawSpriteWithOptions(GetPlace(i), *images[size_t(i) % images.size()], {});
    }
    void DrawFloating() override {}
    Point GetWorldOrigin() const override { return {}; }
    Size GetArea() const override { return Screen; }
    bool WrapsHorizontally() const override { return false; }

  protected:
    std::vector<std::shared_ptr<Bitmap>> images;
};

// As cameras show the world: each image belongs to a sprite that has to be found and put into its order.
class SpriteCrowd : public Crowd {
  public:
    // The base class has filled images by the time this body runs. The vector has its final size
    // from the start, so the sprites given to the handler do not move afterwards.
    explicit SpriteCrowd(int64_t imageCount) : Crowd(imageCount), sprites(SpriteCount) {
        handler.view = {0, 0, Screen.width, Screen.height};
        for (int32_t i = 0; i < SpriteCount; ++i) {
            Sprite& sprite = sprites[size_t(i)];
            sprite.layers[0].bitmap = images[size_t(i) % images.size()];
            const Point place = GetPlace(i);
            // The bound is as large as the image: sprite 1 covers 239 to 271 across and 217 to 249
            // down.
            sprite.SetBound({place.x, place.y, place.x + Side, place.y + Side});
            handler.Add(sprite);
        }
    }
    void DrawWorld() override { handler.DrawWorld(); }

  private:
    std::vector<Sprite> sprites;
    // Declared after sprites and so destroyed before them.
    DrawableObjectHandler handler;
};

// Runs one engine with one kind of view. The lifetimes are nested: video starts first, then the
// engine, then the view. They end in the reverse order, because the view is local to the inner
// block and the engine is removed before video leaves its scope.
template <typename Engine, typename View>
void FrameOfEngine(benchmark::State& state) {
    const Video video(state);
    if (!video.ready) return;
    // Without a file it keeps nothing; this one is never written.
    UserConfig().Load((std::filesystem::temp_directory_path() / "lantern-bench.cfg").string());
    // Waiting for the screen's refresh would hide the cost of a frame. It is set before the engine
    // is made and started.
    UserConfig().Set("VSync", "0");
    UserConfig().DropChanges();
    SetDisplayEngine(std::make_unique<Engine>());
    DisplayEngine& engine = GetDisplayEngine();
    if (engine.Start("", false)) {
        View view(state.range(0));
        for (auto _ : state) engine.RenderView(view, false, nullptr);
        state.SetLabel(engine.DescribeBackend());
    } else {
        state.SkipWithError("no graphics card for this engine");
    }
    // Needed after a failed start as well, since the engine was already set.
    SetDisplayEngine(nullptr);
}

// With so many different images, in turn.
BENCHMARK(FrameByHand)->Arg(1)->Arg(500)->Unit(benchmark::kMicrosecond);
// The argument is the number of different images, and the view's constructor receives it.
BENCHMARK(FrameOfEngine<SDLDisplayEngine, Crowd>)->Arg(1)->Arg(500)->Unit(benchmark::kMicrosecond);
BENCHMARK(FrameOfEngine<SDLDisplayEngine, SpriteCrowd>)->Arg(1)->Arg(500)->Unit(benchmark::kMicrosecond);
BENCHMARK(FrameOfEngine<GPUDisplayEngine, Crowd>)->Arg(1)->Arg(500)->Unit(benchmark::kMicrosecond);
BENCHMARK(FrameOfEngine<GPUDisplayEngine, SpriteCrowd>)->Arg(1)->Arg(500)->Unit(benchmark::kMicrosecond);

}  // namespace
