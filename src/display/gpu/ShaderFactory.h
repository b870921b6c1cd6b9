#pragma once

#include <SDL3/SDL_gpu.h>

#include <cstdint>
#include <span>

#include "display/gpu/DrawBatcher.h"

// All give null on failure, which they report.

SDL_GPUShader* CreateVertexShader(SDL_GPUDevice* device);
// The engine's own, for every kind of pipeline but that of users.
SDL_GPUShader* CreateFragmentShader(SDL_GPUDevice* device, PipelineKind kind);
// From SPIR-V code, with one block of numbers.
SDL_GPUShader* CreateFragmentShader(SDL_GPUDevice* device, std::span<const uint8_t> code, uint32_t textureCount);
