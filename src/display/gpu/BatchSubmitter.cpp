/*
 * Turns a recording of batches into SDL GPU commands. Submit first uploads textures and vertices,
 * then walks the batches in order. For each it finds the target and a pipeline, opens a render
 * pass when the target changes, pushes the numbers for the shaders and draws quads through one
 * fixed index buffer. The record of the current pass and the last pushed image state spare
 * repeated bindings, so they have to be forgotten whenever SDL forgets them. Create has to succeed
 * before Submit; sending off the command buffer is left to the caller.
 */
#include "display/gpu/BatchSubmitter.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <iostream>
#include <span>
#include <utility>

#include "display/engine/FrameStatistics.h"
#include "display/gpu/GPUDevice.h"
#include "display/gpu/PipelineCache.h"
#include "display/gpu/UserShaders.h"

namespace {

// The indices serve every drawing, so one of more quads is made in parts.
constexpr uint32_t maxQuads = 16384;
// Two triangles. The largest single drawing thus has 98304 indices, which reach 65536 vertices.
constexpr uint32_t indicesOfQuad = 6;
constexpr size_t leastVertexSize = 65536;

// --- What is pushed for the shaders, as it lies in theirs

struct CanvasNumbers {
    Vector2 scale;
    Vector2 offset;
    Vector2 targetSize;
    Vector2 unused;
};

// Both the size of a texture and its inverse, so that shaders need not divide: 64 by 32 gives
// 0.015625, 0.03125, 64 and 32.
struct Texel {
    explicit Texel(Size size)
        : width(1 / float(size.width)),
          height(1 / float(size.height)),
          textureWidth(float(size.width)),
          textureHeight(float(size.height)) {}
    float width;
    float height;
    float textureWidth;
    float textureHeight;
};

struct ImageNumbers {
    Texel texel;
    TintBlock tints;
    Float4 isPixelArt;
};

// Shaders that authors have compiled rely on every place in here.
struct UserNumbers {
    Texel texel;
    TintBlock tints;
    Float4 state;  // time, 1, and whether the drawing is pixel art or shrunk
    Vector2 scale;
    Vector2 offset;
    UserShaderBlock block;
};
// The texel takes 16 bytes and the tints 1024, which puts the next member at 1040. In UserNumbers,
// 16 bytes of state and 16 of scale and offset then put the block at 1072, with 272 bytes for
// itself. A changed member has to fail here rather than shift what the shaders read.
static_assert(sizeof(ImageNumbers) == 1056);
static_assert(sizeof(UserNumbers) == 1344 && offsetof(UserNumbers, state) == 1040 &&
              offsetof(UserNumbers, block) == 1072);

SDL_GPUSampler* MakeSampler(SDL_GPUDevice* device, bool isLinear) {
    SDL_GPUSamplerCreateInfo info = {};
    info.min_filter = info.mag_filter = isLinear ? SDL_GPU_FILTER_LINEAR : SDL_GPU_FILTER_NEAREST;
    info.mipmap_mode = isLinear ? SDL_GPU_SAMPLERMIPMAPMODE_LINEAR : SDL_GPU_SAMPLERMIPMAPMODE_NEAREST;
    info.address_mode_u = info.address_mode_v = info.address_mode_w = SDL_GPU_SAMPLERADDRESSMODE_CLAMP_TO_EDGE;
    // The limit of 0 keeps the nearest sampler on the full-size level; 1000 lets the linear one
    // reach all smaller levels.
    info.max_lod = isLinear ? 1000 : 0;
    return SDL_CreateGPUSampler(device, &info);
}

// Copies through the transfer buffer into a buffer of the device.
bool FillBuffer(SDL_GPUDevice* device, SDL_GPUCommandBuffer* commands, SDL_GPUTransferBuffer* transfer,
                SDL_GPUBuffer* buffer, std::span<const std::byte> bytes) {
    // True asks SDL to cycle: when the GPU still reads the old contents, the buffer gets fresh
    // memory instead of being overwritten. The upload below does the same for the target. That
    // discards the earlier contents, so the bytes have to be the whole of what is needed.
    void* const mapped = SDL_MapGPUTransferBuffer(device, transfer, true);
    if (!mapped) return false;
    std::memcpy(mapped, bytes.data(), bytes.size());
    SDL_UnmapGPUTransferBuffer(device, transfer);
    const SDL_GPUTransferBufferLocation source = {transfer, 0};
    const SDL_GPUBufferRegion target = {buffer, 0, uint32_t(bytes.size())};
    // A copy pass cannot lie within a render pass, so this has to run before the first BeginPass.
    SDL_GPUCopyPass* const pass = SDL_BeginGPUCopyPass(commands);
    SDL_UploadToGPUBuffer(pass, &source, &target, true);
    SDL_EndGPUCopyPass(pass);
    return true;
}

SDL_GPUBuffer* MakeBuffer(SDL_GPUDevice* device, SDL_GPUBufferUsageFlags usage, size_t size) {
    const SDL_GPUBufferCreateInfo info = {usage, uint32_t(size), 0};
    return SDL_CreateGPUBuffer(device, &info);
}

SDL_GPUTransferBuffer* MakeTransferBuffer(SDL_GPUDevice* device, size_t size) {
    const SDL_GPUTransferBufferCreateInfo info = {SDL_GPU_TRANSFERBUFFERUSAGE_UPLOAD, uint32_t(size), 0};
    return SDL_CreateGPUTransferBuffer(device, &info);
}

}  // namespace

bool BatchSubmitter::Create() {
    nearestSampler = MakeSampler(device.Get(), false);
    linearSampler = MakeSampler(device.Get(), true);
    return nearestSampler && linearSampler && FillIndices();
}

bool BatchSubmitter::FillIndices() {
    std::vector<uint32_t> indices;
    indices.reserve(maxQuads * indicesOfQuad);
    // The triangles 0 1 2 and 2 1 3 share the edge between corners 1 and 2. The second quad gives
    // 4 5 6 and 6 5 7.
    for (uint32_t first = 0; first < 4 * maxQuads; first += 4)
        for (const uint32_t corner : {0, 1, 2, 2, 1, 3}) indices.push_back(first + corner);

    const auto bytes = std::as_bytes(std::span(indices));
    indexBuffer = MakeBuffer(device.Get(), SDL_GPU_BUFFERUSAGE_INDEX, bytes.size());
    SDL_GPUTransferBuffer* const transfer = MakeTransferBuffer(device.Get(), bytes.size());
    SDL_GPUCommandBuffer* const first = SDL_AcquireGPUCommandBuffer(device.Get());
    const bool isFilled =
        indexBuffer && transfer && first && FillBuffer(device.Get(), first, transfer, indexBuffer, bytes);
    // An acquired command buffer has to be handed back even when filling it failed.
    const bool isSubmitted = first && SDL_SubmitGPUCommandBuffer(first);
    // SDL frees the memory only when the GPU is done with it, so there is no need to wait for the
    // upload.
    SDL_ReleaseGPUTransferBuffer(device.Get(), transfer);
    return isFilled && isSubmitted;
}

// Each handle is exchanged for null, so a second call releases nothing twice. The size of 0 makes
// the next upload allocate again.
void BatchSubmitter::Destroy() {
    SDL_ReleaseGPUSampler(device.Get(), std::exchange(nearestSampler, nullptr));
    SDL_ReleaseGPUSampler(device.Get(), std::exchange(linearSampler, nullptr));
    SDL_ReleaseGPUBuffer(device.Get(), std::exchange(indexBuffer, nullptr));
    SDL_ReleaseGPUBuffer(device.Get(), std::exchange(vertexBuffer, nullptr));
    SDL_ReleaseGPUTransferBuffer(device.Get(), std::exchange(transferBuffer, nullptr));
    vertexSize = 0;
}

bool BatchSubmitter::UploadVertices() {
    const auto bytes = std::as_bytes(std::span(recording->vertices));
    if (bytes.empty()) return true;
    if (bytes.size() > UINT32_MAX) return SDL_SetError("GPU vertex buffer request exceeds 4 GiB");
    // The buffers only grow. A need of 100000 bytes gives 131072, so a slowly growing scene does
    // not allocate anew each time; above 2 GiB the next power of two would not fit in 32 bits and
    // is cut to UINT32_MAX.
    if (bytes.size() > vertexSize) {
        SDL_ReleaseGPUBuffer(device.Get(), vertexBuffer);
        SDL_ReleaseGPUTransferBuffer(device.Get(), transferBuffer);
        vertexSize = std::min(std::max(std::bit_ceil(bytes.size()), leastVertexSize), size_t(UINT32_MAX));
        vertexBuffer = MakeBuffer(device.Get(), SDL_GPU_BUFFERUSAGE_VERTEX, vertexSize);
        transferBuffer = MakeTransferBuffer(device.Get(), vertexSize);
        if (!vertexBuffer || !transferBuffer) {
            // Makes the next call try again, as any vertices are then too many for the recorded
            // size.
            vertexSize = 0;
            return false;
        }
    }
    return FillBuffer(device.Get(), commands, transferBuffer, vertexBuffer, bytes);
}

// A canvas without a target of its own stands for the window, whose format comes from the device.
// The format matters because pipelines are made for one target format.
BatchSubmitter::Target BatchSubmitter::GetTarget(const DrawCanvas& canvas) const {
    if (canvas.target) return {canvas.target, canvas.size, SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM};
    return {windowTexture, windowSize, device.GetWindowFormat()};
}

// Collects the targets whose scene some batch will read. Only for these is it worth drawing alpha
// marks, and with an empty list no changed areas are worked out. Targets may appear twice, which
// does no harm to either test.
void BatchSubmitter::FindReadTargets() {
    readTargets.clear();
    for (const auto& [batch, quadCount] : recording->batches) {
        SDL_GPUTexture* const target = recording->canvases[batch.canvas].target;
        if (batch.readsScene && !batch.isBackground && target) readTargets.push_back(target);
    }
}

bool BatchSubmitter::Submit(SDL_GPUCommandBuffer* newCommands, const Recording& newRecording,
                            SDL_GPUTexture* newWindowTexture, Size newWindowSize) {
    commands = newCommands;
    recording = &newRecording;
    windowTexture = newWindowTexture;
    windowSize = newWindowSize;
    // Both uploads come before the first render pass, since copies cannot be made inside one.
    if (!textures.Upload(commands) || !UploadVertices()) return false;

    FindReadTargets();
    scene.Forget();
    // Numbers pushed to an earlier command buffer do not carry over, and a tint block number means
    // something only within its own recording.
    pushedState.reset();
    uint32_t firstQuad = 0;
    bool isSubmitted = true;
    for (const Recording::Entry& entry : recording->batches) {
        if (!SubmitBatch(entry, firstQuad)) {
            isSubmitted = false;
            break;
        }
        // Counts the quads of batches that were left out too. Otherwise later batches would draw
        // the vertices of others.
        firstQuad += entry.quadCount;
    }
    // Needed after a failure as well: a command buffer cannot be submitted with a pass still open.
    EndPass();
    return isSubmitted;
}

bool BatchSubmitter::BeginPass(const Target& target, std::optional<float> clearAlpha) {
    // Only one pass can be open at a time.
    EndPass();
    SDL_GPUColorTargetInfo info = {};
    info.texture = target.texture;
    // Without a clear value the earlier contents are loaded. That lets a target be left and taken
    // up again in the middle of a frame.
    info.load_op = clearAlpha ? SDL_GPU_LOADOP_CLEAR : SDL_GPU_LOADOP_LOAD;
    info.clear_color.a = clearAlpha.value_or(0);
    info.store_op = SDL_GPU_STOREOP_STORE;
    pass.handle = SDL_BeginGPURenderPass(commands, &info, 1, nullptr);
    if (!pass.handle) {
        std::cerr << "SDL_BeginGPURenderPass failed: " << SDL_GetError() << std::endl;
        return false;
    }
    pass.target = target.texture;
    statistics.Count(FrameStatistics::Passes);
    // There is no buffer as long as no recording had vertices; a pass that only clears does
    // without.
    if (vertexBuffer) {
        const SDL_GPUBufferBinding vertices = {vertexBuffer, 0};
        const SDL_GPUBufferBinding indices = {indexBuffer, 0};
        SDL_BindGPUVertexBuffers(pass.handle, 0, &vertices, 1);
        SDL_BindGPUIndexBuffer(pass.handle, &indices, SDL_GPU_INDEXELEMENTSIZE_32BIT);
    }
    return true;
}

void BatchSubmitter::EndPass() {
    if (pass.handle) SDL_EndGPURenderPass(pass.handle);
    // Bindings end with their pass, so the record of them goes too and the next batch binds its
    // own again.
    pass = {};
}

// What cannot be drawn is left out; false only when no pass can begin.
bool BatchSubmitter::SubmitBatch(const Recording::Entry& entry, uint32_t firstQuad) {
    // A copy, because ChoosePipeline may change the pipeline and take away the reading of the
    // scene.
    Batch batch = entry.batch;
    const DrawCanvas& canvas = recording->canvases[batch.canvas];
    const Target target = GetTarget(canvas);
    if (!target.texture) return true;
    if (batch.kind == Batch::Kind::Clear) {
        // Clearing touches the whole target, so the whole of a copied scene is out of date. The
        // pass stays open for the batches that follow.
        scene.MarkChanged(target.texture, {0, 0, float(target.size.width), float(target.size.height)});
        return BeginPass(target, batch.clearAlpha);
    }
    if (batch.kind == Batch::Kind::AlphaMark && std::ranges::count(readTargets, target.texture) == 0) return true;

    // This has to come before the check of the pass: it may end the pass to renew the scene, and
    // the next lines then open another one on the same target.
    SDL_GPUGraphicsPipeline* const pipeline = ChoosePipeline(batch, target);
    if (!pipeline) return true;
    if (pass.target != target.texture && !BeginPass(target, std::nullopt)) return false;
    if (pipeline != pass.pipeline) SDL_BindGPUGraphicsPipeline(pass.handle, pipeline);
    pass.pipeline = pipeline;
    if (batch.canvas != pass.canvas) ApplyCanvas(batch.canvas, target);
    PushNumbers(batch, canvas);

    const SDL_GPUTextureSamplerBinding inputs[] = {
        {batch.texture, batch.filter == ScaleMethod::Nearest ? nearestSampler : linearSampler},
        {scene.GetTexture(), linearSampler}};
    // These two draw from their parameters alone and have no texture to bind.
    const bool hasTexture = batch.pipeline != PipelineKind::CRT && batch.pipeline != PipelineKind::Stripes;
    if (hasTexture) SDL_BindGPUFragmentSamplers(pass.handle, 0, inputs, batch.readsScene ? 2 : 1);

    // 40000 quads are drawn as 16384, 16384 and 7232. The indices start at 0 each time, and the
    // vertex offset of four per quad moves them to the right place.
    for (uint32_t done = 0; done < entry.quadCount; done += maxQuads) {
        const uint32_t count = std::min(entry.quadCount - done, maxQuads);
        SDL_DrawGPUIndexedPrimitives(pass.handle, count * indicesOfQuad, 1, 0, int32_t(4 * (firstQuad + done)), 0);
        statistics.Count(FrameStatistics::Draws);
    }
    statistics.Count(FrameStatistics::Batches);
    if (!readTargets.empty()) MarkChanged(target, canvas, firstQuad, entry.quadCount);
    return true;
}

// A user shader that does not work, or that cannot have the scene it reads, leaves its images plain.
SDL_GPUGraphicsPipeline* BatchSubmitter::ChoosePipeline(Batch& batch, const Target& target) {
    if (batch.pipeline == PipelineKind::User) {
        SDL_GPUGraphicsPipeline* pipeline = shaders.GetPipeline(batch.shader, batch.blend, target.format);
        if (pipeline && batch.readsScene) {
            // The window texture is not read back, so such a shader falls back to the plain
            // pipeline there.
            if (target.texture == windowTexture) {
                pipeline = nullptr;
            } else if (!scene.IsCurrent(target.texture, batch.isBackground)) {
                // The scene is renewed by commands of its own, which need the render pass closed.
                // A scene that is still current is used again and keeps the pass open.
                EndPass();
                if (!scene.Update(commands, target.texture, target.size, batch.isBackground, SDL_GetTicks()))
                    pipeline = nullptr;
            }
        }
        if (pipeline) return pipeline;
        // Written back into the batch, so that the numbers pushed and the textures bound later fit
        // the pipeline that really draws.
        batch.pipeline = batch.GetPlainPipeline();
        batch.readsScene = false;
    }
    SDL_GPUGraphicsPipeline* const pipeline = pipelines.Get({batch.pipeline, batch.blend, target.format});
    // Overlays are not replaced by a plain sprite: null goes back to SubmitBatch, which leaves the
    // batch out.
    const bool isOverlay = batch.pipeline == PipelineKind::CRT || batch.pipeline == PipelineKind::Round ||
                           batch.pipeline == PipelineKind::Stripes;
    if (pipeline || isOverlay) return pipeline;
    // The one without which the engine would not have started.
    batch.pipeline = PipelineKind::Sprite;
    return pipelines.Get({batch.pipeline, batch.blend, target.format});
}

void BatchSubmitter::ApplyCanvas(uint32_t number, const Target& target) {
    const DrawCanvas& canvas = recording->canvases[number];
    pass.canvas = number;
    const Size size = target.size;
    SDL_Rect visible = {0, 0, size.width, size.height};
    if (canvas.clip) {
        const Rect& clip = *canvas.clip;
        // The scissor has to lie within the target. On a width of 800, a clip from -10 to 900
        // becomes 0 to 800. The right edge is clamped from visible.x upwards, so a clip from 50 to
        // 20 gets the width 0 and not a negative one.
        visible.x = std::clamp(clip.left, 0, size.width);
        visible.y = std::clamp(clip.top, 0, size.height);
        visible.w = std::clamp(clip.right, visible.x, size.width) - visible.x;
        visible.h = std::clamp(clip.bottom, visible.y, size.height) - visible.y;
    }
    SDL_SetGPUScissor(pass.handle, &visible);
    const CanvasNumbers numbers = {canvas.scale, canvas.offset, {float(size.width), float(size.height)}, {}};
    SDL_PushGPUVertexUniformData(commands, 0, &numbers, sizeof numbers);
}

void BatchSubmitter::PushNumbers(const Batch& batch, const DrawCanvas& canvas) {
    const auto push = [this](const auto& numbers) {
        SDL_PushGPUFragmentUniformData(commands, 0, &numbers, sizeof numbers);
    };
    const TintBlock& tints = recording->tintBlocks[batch.tintBlock];
    const bool isPixelArt = batch.filter == ScaleMethod::PixelArt;
    const auto toNumber = [](bool flag) { return flag ? 1.0f : 0.0f; };
    // Other pipelines put their own numbers in the same slot, so the memory of the last image
    // numbers is dropped first. Only the image pipelines set it again.
    const std::optional<ImageState> before = std::exchange(pushedState, std::nullopt);
    switch (batch.pipeline) {
        case PipelineKind::Sprite:
        case PipelineKind::PixelArt:
        case PipelineKind::Shrunk:
            pushedState = {batch.textureSize, batch.tintBlock, isPixelArt};
            // Neighbouring batches with the same texture size, tints and filter share one push,
            // which saves sending 1056 bytes again.
            if (pushedState != before) push(ImageNumbers{Texel(batch.textureSize), tints, {toNumber(isPixelArt)}});
            break;
        case PipelineKind::CRT:
        case PipelineKind::Round:
        case PipelineKind::Stripes:
            // The kind of pipeline decides which list parameters points into: the screen
            // parameters here, the shader blocks for a user shader.
            push(recording->screenParameters[batch.parameters]);
            break;
        case PipelineKind::User:
            push(UserNumbers{Texel(batch.textureSize),
                             tints,
                             {time, 1, toNumber(isPixelArt), toNumber(batch.isShrunk)},
                             canvas.scale,
                             canvas.offset,
                             recording->shaderBlocks[batch.parameters]});
            break;
        case PipelineKind::Unpremultiply:
            break;
    }
}

// Finds the box around the corners of a batch and reports it to the scene in target pixels. The
// clip is left out of account, so the box may be larger than what was drawn.
void BatchSubmitter::MarkChanged(const Target& target, const DrawCanvas& canvas, uint32_t firstQuad,
                                 uint32_t quadCount) {
    const std::span<const BatchVertex> vertices(recording->vertices.data() + 4 * size_t(firstQuad),
                                                4 * size_t(quadCount));
    // The first corner starts the box, so the batch needs at least one quad.
    FloatRect area = {vertices[0].position.x, vertices[0].position.y, vertices[0].position.x, vertices[0].position.y};
    for (const BatchVertex& vertex : vertices) {
        area = {std::min(area.left, vertex.position.x), std::min(area.top, vertex.position.y),
                std::max(area.right, vertex.position.x), std::max(area.bottom, vertex.position.y)};
    }
    // Vertices are in canvas units. With a scale of 2 and an offset of 10, an area from 5 to 20
    // becomes 20 to 50.
    scene.MarkChanged(target.texture,
                      {area.left * canvas.scale.x + canvas.offset.x, area.top * canvas.scale.y + canvas.offset.y,
                       area.right * canvas.scale.x + canvas.offset.x, area.bottom * canvas.scale.y + canvas.offset.y});
}
