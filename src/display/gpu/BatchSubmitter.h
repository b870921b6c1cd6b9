#pragma once

#include <SDL3/SDL_gpu.h>

#include <cstdint>
#include <optional>

#include "common/Geometry.h"
#include "display/gpu/DrawBatcher.h"
#include "display/gpu/SceneCopy.h"

class FrameStatistics;
class GPUDevice;
class PipelineCache;
class UserShaders;

// Turns what was recorded into work for the graphics device: one upload of all vertices, and one drawing for each
// batch.
class BatchSubmitter {
  public:
    BatchSubmitter(const GPUDevice& device, TextureStore& textures, PipelineCache& pipelines, UserShaders& shaders,
                   FrameStatistics& statistics)
        : device(device),
          textures(textures),
          pipelines(pipelines),
          shaders(shaders),
          statistics(statistics),
          scene(textures) {}

    bool Create();
    void Destroy();

    // For shaders, which may move things: seconds.
    void SetTime(float seconds) { time = seconds; }
    // With everything that waits in the texture store. Without a window texture, what is drawn into the window is left
    // out. False: the recording is not to be shown, as it was reported.
    bool Submit(SDL_GPUCommandBuffer* newCommands, const Recording& newRecording, SDL_GPUTexture* newWindowTexture,
                Size newWindowSize);

  private:
    // What the device has been told within the current pass.
    struct Pass {
        SDL_GPURenderPass* handle = nullptr;
        SDL_GPUTexture* target = nullptr;
        SDL_GPUGraphicsPipeline* pipeline = nullptr;
        uint32_t canvas = UINT32_MAX;
    };
    // What the shaders for images know, apart from the image itself.
    struct ImageState {
        Size textureSize;
        uint32_t tintBlock;
        bool isPixelArt;
        bool operator==(const ImageState&) const = default;
    };
    struct Target {
        SDL_GPUTexture* texture;
        Size size;
        SDL_GPUTextureFormat format;
    };

    bool FillIndices();
    bool UploadVertices();
    Target GetTarget(const DrawCanvas& canvas) const;
    // Shaders that read the scene work on pictures, but not on the window.
    void FindReadTargets();
    bool BeginPass(const Target& target, std::optional<float> clearAlpha);
    void EndPass();
    bool SubmitBatch(const Recording::Entry& entry, uint32_t firstQuad);
    SDL_GPUGraphicsPipeline* ChoosePipeline(Batch& batch, const Target& target);
    void ApplyCanvas(uint32_t number, const Target& target);
    void PushNumbers(const Batch& batch, const DrawCanvas& canvas);
    void MarkChanged(const Target& target, const DrawCanvas& canvas, uint32_t firstQuad, uint32_t quadCount);

    const GPUDevice& device;
    TextureStore& textures;
    PipelineCache& pipelines;
    UserShaders& shaders;
    FrameStatistics& statistics;
    SceneCopy scene;
    float time = 0;

    SDL_GPUSampler* nearestSampler = nullptr;
    SDL_GPUSampler* linearSampler = nullptr;
    SDL_GPUBuffer* indexBuffer = nullptr;
    SDL_GPUBuffer* vertexBuffer = nullptr;
    SDL_GPUTransferBuffer* transferBuffer = nullptr;
    size_t vertexSize = 0;  // of both, in bytes

    // Of the submission at hand.
    SDL_GPUCommandBuffer* commands = nullptr;
    const Recording* recording = nullptr;
    SDL_GPUTexture* windowTexture = nullptr;
    Size windowSize;
    std::vector<SDL_GPUTexture*> readTargets;
    Pass pass;
    std::optional<ImageState> pushedState;  // nothing: the shaders have been given something else
};
