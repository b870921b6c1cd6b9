#pragma once

#include <SDL3/SDL_gpu.h>

#include <array>
#include <compare>
#include <cstdint>
#include <map>
#include <string>

#include "display/gpu/DrawBatcher.h"

class GPUDevice;

// A shader that an author has added. Without code, its drawings are plain.
struct UserShader {
    std::string name;
    SDL_GPUShader* code = nullptr;
    bool readsScene = false;
};

// The pipelines, which a device needs for every way of drawing. Making one takes long, so those of every frame are made
// at the start, all others on first use.
class PipelineCache {
  public:
    struct Key {
        PipelineKind kind = PipelineKind::Sprite;
        BlendMode blend = BlendMode::Blend;
        SDL_GPUTextureFormat format = SDL_GPU_TEXTUREFORMAT_INVALID;  // of what is drawn into
        uint16_t shader = 0;                                          // the user shader's number
        auto operator<=>(const Key&) const = default;
    };

    explicit PipelineCache(const GPUDevice& device) : device(device) {}

    // False when there is no drawing at all.
    bool Create();
    void Destroy();

    // Null when there can be none, which is tried and reported only once. The user shader belongs to its number.
    SDL_GPUGraphicsPipeline* Get(const Key& key, const UserShader* userShader = nullptr);
    // Its code is about to change.
    void DropUserShader(uint16_t number);

  private:
    SDL_GPUGraphicsPipeline* Make(const Key& key, SDL_GPUShader* fragmentShader) const;
    void Report(const Key& key, const UserShader* userShader) const;

    const GPUDevice& device;
    SDL_GPUShader* vertexShader = nullptr;
    std::array<SDL_GPUShader*, size_t(PipelineKind::User)> fragmentShaders{};
    std::map<Key, SDL_GPUGraphicsPipeline*> pipelines;
};
