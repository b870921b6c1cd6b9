#pragma once

#include <SDL3/SDL_gpu.h>

#include <cstdint>
#include <string>
#include <vector>

#include "common/Geometry.h"

// The graphics device, and the window that it draws into.
class GPUDevice {
  public:
    GPUDevice() = default;
    ~GPUDevice() { Destroy(); }
    GPUDevice(const GPUDevice&) = delete;
    GPUDevice& operator=(const GPUDevice&) = delete;

    // On failure, which it reports, nothing is left over.
    bool Create(SDL_Window* newWindow);
    // Waits until the device has done all its work. What was made with it must be gone by then.
    void Destroy();

    SDL_GPUDevice* Get() const { return device; }
    // Of the window's pixels.
    SDL_GPUTextureFormat GetWindowFormat() const { return windowFormat; }

    const std::string& GetName() const { return name; }
    const std::string& GetDriver() const { return driver; }
    // One line for logs.
    std::string Describe() const;
    bool IsDebugged() const { return isDebugged; }
    // Draws with the processor.
    bool IsSoftware() const { return IsSoftwareName(name); }
    static bool IsSoftwareName(std::string name);

    // Whether frames wait for the display. False when the device refuses.
    bool SetVSync(bool wanted);
    // The longest side of a texture.
    int32_t GetMaxTextureSize();
    // Waits for all work that was submitted before.
    bool ReadPixels(SDL_GPUTexture* texture, Size size, std::vector<uint32_t>& pixels);

  private:
    SDL_GPUDevice* device = nullptr;
    SDL_Window* window = nullptr;
    SDL_GPUTextureFormat windowFormat = SDL_GPU_TEXTUREFORMAT_INVALID;
    std::string name;
    std::string driver;
    bool isDebugged = false;
    int32_t maxTextureSize = 0;  // 0: not known yet
};
