#pragma once

#include <SDL3/SDL_gpu.h>

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "common/Geometry.h"
#include "display/engine/DisplaySettings.h"
#include "display/engine/ShaderParameters.h"
#include "display/gpu/TextureView.h"

struct ColourEffects;

// How the pixels of a drawing are computed, by the shader of this name, and how they join those that are there.
enum class PipelineKind : uint8_t { Sprite, PixelArt, Shrunk, CRT, Round, Stripes, Unpremultiply, User };
enum class BlendMode : uint8_t { Blend, Add, Multiply, Replace, Max, AlphaOnly };

// What is drawn into, and how coordinates become its pixels.
struct DrawCanvas {
    SDL_GPUTexture* target = nullptr;  // null: the window
    Size size = {};                    // of the target
    Vector2 scale = {1, 1};
    Vector2 offset = {};
    std::optional<Rect> clip = {};  // in the target's pixels
    // For images that are drawn in their own size, which the scale may change.
    ScaleMethod filter = ScaleMethod::Nearest;
    bool isShrunk = false;  // images without mipmaps need care
    bool operator==(const DrawCanvas&) const = default;
};

// One image to draw.
struct Quad {
    FloatRect place = {};
    FloatRect part = {0, 0, 1, 1};  // of the image, as fractions
    uint32_t colour = 0xFFFFFFFF;   // multiplies the image's, red in the lowest byte
    BlendMode blend = BlendMode::Blend;
    std::optional<ScaleMethod> filter = {};  // nothing: as on the canvas
    bool isShape = false;                    // the colour alone, in the shape of the image
    int32_t angle = 0;                       // in degrees, clockwise about the middle of the place
    bool mirror = false;
    bool flip = false;
    // How far it reaches beyond the image's edges, as fractions of the place.
    FloatRect bleed = {};
};

// --- What the shaders are given. All lies in memory as the graphics device expects it.

struct BatchVertex {
    Vector2 position;
    Vector2 place;  // on the texture, as all fractions
    uint32_t colour;
    uint8_t isShape;
    uint8_t tint;  // within the block; 0: none
    uint8_t unused[2];
    FloatRect area;  // of the image on the texture
};

using Float4 = std::array<float, 4>;

// Shaders of existing games read it as it is laid out here.
struct TintBlock {
    static constexpr size_t Capacity = 32;
    std::array<Float4, Capacity> offsets{};  // red, green, blue; 1 when red becomes green, 0 when it becomes blue
    std::array<Float4, Capacity> weights{};  // of the rotation, and of the exchange of red and blue; each with its rest
};

// For the shaders over the whole screen: an area of the target, and four numbers of their own.
struct ScreenParameters {
    Float4 area{};
    Float4 numbers{};
};

// For the shaders that authors add.
struct UserShaderBlock {
    Vector2 worldOrigin;
    float zoom = 1;
    float unused = 0;
    ShaderParameters parameters{};
    bool operator==(const UserShaderBlock&) const = default;
};

// One or more images that the device draws in one go.
struct Batch {
    enum class Kind : uint8_t {
        Quads,
        Clear,      // the target becomes black
        AlphaMark,  // only for a target whose content a shader reads
    };

    Kind kind = Kind::Quads;
    PipelineKind pipeline = PipelineKind::Sprite;
    BlendMode blend = BlendMode::Blend;
    ScaleMethod filter = ScaleMethod::Nearest;
    bool isShrunk = false;
    bool readsScene = false;
    bool isBackground = false;  // all drawings of a background read the same scene
    uint16_t shader = 0;        // the user shader; 0: none
    uint32_t canvas = 0;        // these number the entries of the recording's tables
    uint32_t tintBlock = 0;
    uint32_t parameters = 0;
    SDL_GPUTexture* texture = nullptr;
    Size textureSize;
    float clearAlpha = 0;

    // For images without a shader of their own.
    PipelineKind GetPlainPipeline() const {
        if (isShrunk) return PipelineKind::Shrunk;
        return filter == ScaleMethod::PixelArt ? PipelineKind::PixelArt : PipelineKind::Sprite;
    }
    bool operator==(const Batch&) const = default;
};

struct Recording {
    struct Entry {
        Batch batch;
        uint32_t quadCount;
    };
    std::vector<Entry> batches;
    std::vector<BatchVertex> vertices;  // four for each quad: the corners row by row
    std::vector<DrawCanvas> canvases;
    std::vector<TintBlock> tintBlocks;
    std::vector<ScreenParameters> screenParameters;
    std::vector<UserShaderBlock> shaderBlocks;
};

// Records what is drawn, so that the device gets everything at once. Neighbours that differ only in place and colour
// become one batch. No calls to the device here.
class DrawBatcher {
  public:
    DrawBatcher() { Clear(); }

    // --- In effect for what is drawn next
    const DrawCanvas& GetCanvas() const { return canvas; }
    void SetCanvas(const DrawCanvas& newCanvas);
    void SetColourEffects(const ColourEffects& effects);
    struct UserShader {
        uint16_t number = 0;
        bool readsScene = false;
        bool isBackground = false;
        UserShaderBlock block;
    };
    void SetShader(const UserShader& newShader) { shader = newShader; }
    void ClearShader() { shader = {}; }

    // --- Drawing
    void Draw(const TextureView& image, const Quad& quad);
    // Through one of the shaders for the whole screen.
    void DrawScreen(PipelineKind pipeline, const TextureView& image, const Quad& quad, const ScreenParameters& numbers);
    // The canvas's whole target becomes black.
    void ClearTarget(uint8_t alpha);
    // Shaders that read the scene find the objects of the world in its alpha: it is 0 behind them.
    void MarkAlpha(const TextureView& white, Size area, uint8_t alpha);

    // --- For the submission
    const Recording& GetRecording() const { return recording; }
    bool IsEmpty() const { return recording.batches.empty(); }
    bool DrawsIntoWindow() const { return drawsIntoWindow; }
    // A shader has read the scene since the last call.
    bool TakeSceneUse();
    // For a new recording. What is in effect stays.
    void Clear();

  private:
    struct Tint {
        Float4 offsets;
        Float4 weights;
        bool operator==(const Tint&) const = default;
    };

    uint8_t FindTint();
    void AddVertices(const TextureView& image, const Quad& quad);
    void AddBatch(Batch batch);
    ScaleMethod GetFilter(const Quad& quad) const { return quad.filter.value_or(canvas.filter); }

    Recording recording;
    DrawCanvas canvas;
    bool isCanvasKnown = false;  // it is the last one of the recording
    std::optional<Tint> tint;
    int32_t tintNumber = -1;  // within the last block; -1: not known
    UserShader shader;
    bool drawsIntoWindow = false;
    bool sceneUsed = false;
};
