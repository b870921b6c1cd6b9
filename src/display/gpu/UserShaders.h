#pragma once

#include <SDL3/SDL_gpu.h>

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "display/gpu/PipelineCache.h"

// The shaders that authors add, each under a number that stays the same for as long as the engine lives. What does not
// work is there as well: its drawings are plain.
class UserShaders {
  public:
    UserShaders(const GPUDevice& device, PipelineCache& pipelines) : device(device), pipelines(pipelines) {}

    // Loads it on first use. 0 for an empty name.
    uint16_t Find(const std::string& name);
    bool ReadsScene(uint16_t number) const { return number != 0 && shaders[number - 1].readsScene; }
    bool HasCode(uint16_t number) const { return number != 0 && shaders[number - 1].code; }
    // Null when it does not work.
    SDL_GPUGraphicsPipeline* GetPipeline(uint16_t number, BlendMode blend, SDL_GPUTextureFormat format);
    // Makes the pipelines ahead of use.
    void Warm(uint16_t number);

    // Of all shaders, from their files.
    void ReloadAll();
    // Only when it does not work. False when it still does not.
    bool Repair(const std::string& name);

    // For a device that has come or is about to go; it must be there.
    void LoadAll();
    void ReleaseAll();

  private:
    void Load(UserShader& shader);
    void Release(UserShader& shader);
    bool Works(uint16_t number);

    const GPUDevice& device;
    PipelineCache& pipelines;
    std::vector<UserShader> shaders;
    std::unordered_map<std::string, uint16_t> numbers;  // by the names as they were asked for
};
