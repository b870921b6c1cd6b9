/*
 * Turns SPIR-V code into SDL shader objects. The engine's own shaders are arrays of 32-bit words
 * from the included headers, while those of users arrive as bytes from the caller. Both ways end
 * in one helper, which fills in SDL's description and reports a failure, so the public functions
 * only choose the code and the numbers of textures and blocks that go with it.
 */
#include "display/gpu/ShaderFactory.h"

#include <SDL3/SDL_error.h>

#include <iostream>

#include "common/Format.h"
#include "CRT.h"
#include "PixelArt.h"
#include "Quad.h"
#include "Round.h"
#include "Shrunk.h"
#include "Sprite.h"
#include "Stripes.h"
#include "Unpremultiply.h"

namespace {

SDL_GPUShader* Create(SDL_GPUDevice* device, SDL_GPUShaderStage stage, std::span<const uint8_t> code,
                      uint32_t textureCount, uint32_t blockCount) {
    SDL_GPUShaderCreateInfo info = {};
    info.code_size = code.size();
    info.code = code.data();
    info.entrypoint = "main";
    info.format = SDL_GPU_SHADERFORMAT_SPIRV;
    info.stage = stage;
    // SDL does not work these counts out from the code: they must agree with what the shader
    // declares, so a shader that gains a texture needs a new count below as well.
    info.num_samplers = textureCount;
    info.num_uniform_buffers = blockCount;
    SDL_GPUShader* const shader = SDL_CreateGPUShader(device, &info);
    if (!shader) {
        std::cerr << FormatText(
                         "SDL_CreateGPUShader failed (stage=%s, format=SPIR-V/0x2, bytes=%zu, samplers=%u, "
                         "uniforms=%u, device-formats=SPIR-V/0x%x): %s",
                         stage == SDL_GPU_SHADERSTAGE_VERTEX ? "vertex" : "fragment", code.size(), textureCount,
                         blockCount, SDL_GetGPUShaderFormats(device), SDL_GetError())
                  << std::endl;
    }
    return shader;
}

// Taking the array by reference keeps its length, so sizeof gives the bytes of the whole array and
// not of a pointer: 300 words give 1200 bytes.
template <size_t wordCount>
std::span<const uint8_t> GetBytes(const uint32_t (&code)[wordCount]) {
    return {reinterpret_cast<const uint8_t*>(code), sizeof code};
}

}  // namespace

SDL_GPUShader* CreateVertexShader(SDL_GPUDevice* device) {
    return Create(device, SDL_GPU_SHADERSTAGE_VERTEX, GetBytes(Quad), 0, 1);
}

SDL_GPUShader* CreateFragmentShader(SDL_GPUDevice* device, PipelineKind kind) {
    const auto create = [device](std::span<const uint8_t> code, uint32_t textureCount, uint32_t blockCount) {
        return Create(device, SDL_GPU_SHADERSTAGE_FRAGMENT, code, textureCount, blockCount);
    };
    switch (kind) {
        case PipelineKind::Sprite:
            return create(GetBytes(Sprite), 1, 1);
        case PipelineKind::PixelArt:
            return create(GetBytes(PixelArt), 1, 1);
        case PipelineKind::Shrunk:
            return create(GetBytes(Shrunk), 1, 1);
        // No texture here, nor for Stripes: what they show comes from the block of numbers alone.
        case PipelineKind::CRT:
            return create(GetBytes(CRT), 0, 1);
        case PipelineKind::Round:
            return create(GetBytes(Round), 1, 1);
        case PipelineKind::Stripes:
            return create(GetBytes(Stripes), 0, 1);
        case PipelineKind::Unpremultiply:
            return create(GetBytes(Unpremultiply), 1, 0);
        // There is no built-in code for this kind; its shaders are made by the overload that takes
        // code.
        case PipelineKind::User:
            break;
    }
    return nullptr;
}

SDL_GPUShader* CreateFragmentShader(SDL_GPUDevice* device, std::span<const uint8_t> code, uint32_t textureCount) {
    return Create(device, SDL_GPU_SHADERSTAGE_FRAGMENT, code, textureCount, 1);
}
