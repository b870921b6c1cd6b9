/*
 * Gives each shader pack a number, its place on the list plus one, and keeps 0 for no shader. Find
 * enters and loads a pack on first use; one that fails keeps its number but has no code, and
 * GetPipeline then gives null. Entries are never removed or reordered, because numbers already
 * given out point to them. Loading goes through the check of the SPIR-V code before the device
 * sees it.
 */
#include "display/gpu/UserShaders.h"

#include <algorithm>
#include <iostream>
#include <limits>

#include "display/gpu/GPUDevice.h"
#include "display/gpu/ShaderCheck.h"
#include "display/gpu/ShaderFactory.h"
#include "display/scene/ShaderPacks.h"

uint16_t UserShaders::Find(const std::string& name) {
    if (name.empty()) return 0;
    if (const auto known = numbers.find(name); known != numbers.end()) return known->second;

    // Different spellings may lead to the same pack: each gets its own entry in the map, but they
    // share one shader and number.
    const std::string key = NormalisePackName(name);
    const auto found = std::find_if(shaders.begin(), shaders.end(), [&](const auto& each) { return each.name == key; });
    const size_t place = size_t(found - shaders.begin());
    if (found == shaders.end()) {
        // Place 65535 would need number 65536, which wraps to 0 in 16 bits.
        if (place == std::numeric_limits<uint16_t>::max()) {
            std::cerr << "User shaders: too many distinct packs (" << place << "); '" << name << "' draws plain"
                      << std::endl;
            return 0;
        }
        Load(shaders.emplace_back(UserShader{key}));
    }
    return numbers[name] = uint16_t(place + 1);
}

void UserShaders::Load(UserShader& shader) {
    // The old code and its pipelines go first, so a failed reload leaves the shader without code
    // rather than with the old one.
    Release(shader);
    shader.readsScene = false;
    const ShaderPack* const pack = UserShadersEnabled() && device.Get() ? FindShaderPack(shader.name) : nullptr;
    if (!pack) return;
    shader.readsScene = pack->readsScene;
    const uint32_t textureCount = pack->readsScene ? 2 : 1;
    const std::string fault = FindShaderFault(pack->spirv, textureCount);
    if (fault.empty()) {
        shader.code = CreateFragmentShader(device.Get(), pack->spirv, textureCount);
    } else {
        std::cerr << "User shader '" << shader.name << "' is refused: " << fault << std::endl;
    }
    if (!shader.code) std::cerr << "User shader '" << shader.name << "': GPU shader creation failed" << std::endl;
}

void UserShaders::Release(UserShader& shader) {
    if (!shader.code) return;
    // The number comes from the address, so the shader must be an element of the list and never a
    // copy. The pipelines made from the code are dropped before the code itself.
    pipelines.DropUserShader(uint16_t(&shader - shaders.data() + 1));
    SDL_ReleaseGPUShader(device.Get(), shader.code);
    shader.code = nullptr;
}

void UserShaders::LoadAll() {
    for (UserShader& shader : shaders) Load(shader);
}

void UserShaders::ReleaseAll() {
    for (UserShader& shader : shaders) Release(shader);
}

SDL_GPUGraphicsPipeline* UserShaders::GetPipeline(uint16_t number, BlendMode blend, SDL_GPUTextureFormat format) {
    return HasCode(number) ? pipelines.Get({PipelineKind::User, blend, format, number}, &shaders[number - 1]) : nullptr;
}

void UserShaders::Warm(uint16_t number) {
    // Two formats with three blend modes make six requests; the results are not needed here.
    for (const SDL_GPUTextureFormat format : {device.GetWindowFormat(), SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM})
        for (const BlendMode blend : {BlendMode::Blend, BlendMode::Add, BlendMode::Replace})
            GetPipeline(number, blend, format);
}

void UserShaders::ReloadAll() {
    // The packs are cleared before loading, which looks each one up again.
    ClearShaderPacks();
    LoadAll();
}

bool UserShaders::Works(uint16_t number) {
    return GetPipeline(number, BlendMode::Blend, device.GetWindowFormat()) != nullptr;
}

bool UserShaders::Repair(const std::string& name) {
    const uint16_t number = Find(name);
    if (Works(number)) return true;
    // An empty name, or no number left: there is no entry to load again.
    if (number == 0) return false;
    EvictShaderPack(name);
    Load(shaders[number - 1]);
    return Works(number);
}
