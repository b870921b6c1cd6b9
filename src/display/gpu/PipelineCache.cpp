/*
 * Builds GPU pipelines and keeps them in a map by kind of drawing, blend mode, target format and
 * user shader number. Create makes the shared vertex shader and the built-in fragment shaders,
 * then fills the map through Get, the same path that later drawings take. On a miss Get picks a
 * fragment shader, lets Make build the pipeline and has Report describe a failure. Pipelines and
 * built-in shaders are released in Destroy, which needs the device to be there still. The code of
 * user shaders is only borrowed, so DropUserShader has to run before it is replaced.
 */
#include "display/gpu/PipelineCache.h"

#include <SDL3/SDL_error.h>

#include <cstddef>
#include <iostream>
#include <utility>

#include "common/Format.h"
#include "display/gpu/GPUDevice.h"
#include "display/gpu/ShaderFactory.h"

namespace {

// Indexed by the number of the pipeline kind, as blendNames is by that of the blend mode. Both
// must follow the order of their enums, as Report reads them without a bounds check.
constexpr const char* kindNames[] = {"sprite",     "pixelart", "shrunk",    "crt",
                                     "roundworld", "stripes",  "unpremult", "custom"};
constexpr const char* blendNames[] = {"blend", "add", "mod", "opaque", "max", "alpha-only"};

// Beside those for sprites, which are there for every blend mode.
constexpr std::pair<PipelineKind, BlendMode> usualPipelines[] = {
    {PipelineKind::PixelArt, BlendMode::Blend},   {PipelineKind::PixelArt, BlendMode::Add},
    {PipelineKind::PixelArt, BlendMode::Replace}, {PipelineKind::Shrunk, BlendMode::Blend},
    {PipelineKind::CRT, BlendMode::Multiply},     {PipelineKind::Round, BlendMode::Replace},
    {PipelineKind::Stripes, BlendMode::Blend},    {PipelineKind::Unpremultiply, BlendMode::Replace},
};

SDL_GPUColorTargetBlendState GetBlendState(BlendMode mode) {
    SDL_GPUColorTargetBlendState state = {};
    // Uses one operation for colour and alpha alike. Modes that do not call it leave blending off,
    // so that the source is written as it is.
    const auto blend = [&state](SDL_GPUBlendFactor source, SDL_GPUBlendFactor target, SDL_GPUBlendFactor sourceAlpha,
                                SDL_GPUBlendFactor targetAlpha, SDL_GPUBlendOp operation) {
        state.enable_blend = true;
        state.src_color_blendfactor = source;
        state.dst_color_blendfactor = target;
        state.color_blend_op = operation;
        state.src_alpha_blendfactor = sourceAlpha;
        state.dst_alpha_blendfactor = targetAlpha;
        state.alpha_blend_op = operation;
    };
    switch (mode) {
        case BlendMode::Blend:
            // Alpha has factors of its own: half alpha over half alpha gives 0.5 + 0.5 * (1 - 0.5)
            // = 0.75. Colour drawn over black at alpha 0 ends up multiplied by its alpha.
            blend(SDL_GPU_BLENDFACTOR_SRC_ALPHA, SDL_GPU_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_GPU_BLENDFACTOR_ONE,
                  SDL_GPU_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_GPU_BLENDOP_ADD);
            break;
        case BlendMode::Add:
            // The last two factors, zero and one, keep the target's alpha as it was. Multiply does
            // the same.
            blend(SDL_GPU_BLENDFACTOR_SRC_ALPHA, SDL_GPU_BLENDFACTOR_ONE, SDL_GPU_BLENDFACTOR_ZERO,
                  SDL_GPU_BLENDFACTOR_ONE, SDL_GPU_BLENDOP_ADD);
            break;
        case BlendMode::Multiply:
            blend(SDL_GPU_BLENDFACTOR_DST_COLOR, SDL_GPU_BLENDFACTOR_ZERO, SDL_GPU_BLENDFACTOR_ZERO,
                  SDL_GPU_BLENDFACTOR_ONE, SDL_GPU_BLENDOP_ADD);
            break;
        case BlendMode::Max:
            blend(SDL_GPU_BLENDFACTOR_ONE, SDL_GPU_BLENDFACTOR_ONE, SDL_GPU_BLENDFACTOR_ONE, SDL_GPU_BLENDFACTOR_ONE,
                  SDL_GPU_BLENDOP_MAX);
            break;
        case BlendMode::Replace:
            break;
        case BlendMode::AlphaOnly:
            // Blending stays off here: the source's alpha replaces that of the target, and the
            // mask leaves the colour untouched.
            state.enable_color_write_mask = true;
            state.color_write_mask = SDL_GPU_COLORCOMPONENT_A;
            break;
    }
    return state;
}

}  // namespace

bool PipelineCache::Create() {
    vertexShader = CreateVertexShader(device.Get());
    for (size_t kind = 0; kind < fragmentShaders.size(); ++kind)
        fragmentShaders[kind] = CreateFragmentShader(device.Get(), PipelineKind(kind));
    // A missing fragment shader only costs its own kind, for which Get returns null. Without the
    // vertex shader no pipeline can be made.
    if (!vertexShader) return false;

    bool isComplete = true;
    for (const SDL_GPUTextureFormat format : {device.GetWindowFormat(), SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM}) {
        // AlphaOnly has to stay the last blend mode, or this loop misses some. Only the sprite
        // pipelines decide the result; when one of the usual ones fails, the others still work.
        // Should the window use the second format as well, the second round finds everything in
        // the map.
        for (int blend = 0; blend <= int(BlendMode::AlphaOnly); ++blend)
            isComplete &= Get({PipelineKind::Sprite, BlendMode(blend), format}) != nullptr;
        for (const auto& [kind, blend] : usualPipelines) Get({kind, blend, format});
    }
    return isComplete;
}

void PipelineCache::Destroy() {
    for (const auto& [key, pipeline] : pipelines) SDL_ReleaseGPUGraphicsPipeline(device.Get(), pipeline);
    pipelines.clear();
    SDL_ReleaseGPUShader(device.Get(), vertexShader);
    vertexShader = nullptr;
    for (SDL_GPUShader*& shader : fragmentShaders) {
        SDL_ReleaseGPUShader(device.Get(), shader);
        shader = nullptr;
    }
}

void PipelineCache::DropUserShader(uint16_t number) {
    std::erase_if(pipelines, [&](const auto& entry) {
        // Built-in pipelines carry the number 0, so that number would drop them all. A remembered
        // failure goes too, which gives the new code a fresh attempt.
        if (entry.first.shader != number) return false;
        SDL_ReleaseGPUGraphicsPipeline(device.Get(), entry.second);
        return true;
    });
}

SDL_GPUGraphicsPipeline* PipelineCache::Get(const Key& key, const UserShader* userShader) {
    if (const auto found = pipelines.find(key); found != pipelines.end()) return found->second;
    // A key of kind User must come with its user shader, as the array ends just before that kind.
    // On a hit above, the user shader is not looked at: its number alone has to tell it apart.
    SDL_GPUShader* const fragmentShader = userShader ? userShader->code : fragmentShaders[size_t(key.kind)];
    if (!fragmentShader) return nullptr;
    SDL_GPUGraphicsPipeline* const pipeline = Make(key, fragmentShader);
    if (!pipeline) Report(key, userShader);
    // Null is stored as well, so a failed pipeline is neither built nor reported again for this
    // key. A missing shader returned earlier and leaves no entry.
    pipelines.emplace(key, pipeline);
    return pipeline;
}

SDL_GPUGraphicsPipeline* PipelineCache::Make(const Key& key, SDL_GPUShader* fragmentShader) const {
    const SDL_GPUVertexBufferDescription buffer = {0, sizeof(BatchVertex), SDL_GPU_VERTEXINPUTRATE_VERTEX, 0};
    // Locations 0 to 4 must match the inputs of the vertex shader. The normalised bytes of the
    // colour arrive as 0 to 1, with 255 as 1.0, while the plain bytes arrive as whole numbers.
    const SDL_GPUVertexAttribute attributes[] = {
        {0, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT2, offsetof(BatchVertex, position)},
        {1, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT2, offsetof(BatchVertex, place)},
        {2, 0, SDL_GPU_VERTEXELEMENTFORMAT_UBYTE4_NORM, offsetof(BatchVertex, colour)},
        {3, 0, SDL_GPU_VERTEXELEMENTFORMAT_UBYTE4, offsetof(BatchVertex, isShape)},
        {4, 0, SDL_GPU_VERTEXELEMENTFORMAT_FLOAT4, offsetof(BatchVertex, area)},
    };
    const SDL_GPUColorTargetDescription target = {key.format, GetBlendState(key.blend)};

    SDL_GPUGraphicsPipelineCreateInfo info = {};
    info.vertex_shader = vertexShader;
    info.fragment_shader = fragmentShader;
    info.vertex_input_state = {&buffer, 1, attributes, std::size(attributes)};
    info.primitive_type = SDL_GPU_PRIMITIVETYPE_TRIANGLELIST;
    info.target_info.color_target_descriptions = &target;
    info.target_info.num_color_targets = 1;
    return SDL_CreateGPUGraphicsPipeline(device.Get(), &info);
}

// Has to follow the failure directly, since SDL keeps only the latest error message.
void PipelineCache::Report(const Key& key, const UserShader* userShader) const {
    std::string line = FormatText("SDL_CreateGPUGraphicsPipeline failed (pipe=%s, blend=%s, target=0x%x",
                                  kindNames[size_t(key.kind)], blendNames[size_t(key.blend)], uint32_t(key.format));
    line += ", vertex-format=SPIR-V/0x2, fragment-format=SPIR-V/0x2";
    if (userShader) {
        line += FormatText(", shader='%s', scene=%s", userShader->name, userShader->readsScene ? "yes" : "no");
    }
    line += FormatText(", device-formats=SPIR-V/0x%x, driver='%s', device='%s', gpu-debug=%s): %s",
                       SDL_GetGPUShaderFormats(device.Get()), device.GetDriver(), device.GetName(),
                       device.IsDebugged() ? "on" : "off", SDL_GetError());
    std::cerr << line << std::endl;
}
