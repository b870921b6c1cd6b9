/*
 * Creates the SDL graphics device for a window, describes it, sets how frames are presented and
 * reads textures back into memory. Create comes first; without a device, the calls that need one
 * fail or give a fixed answer. The helpers at the top choose the device and find out its name, in
 * a way that depends on the SDL version it is built with. Destroy undoes Create and forgets the
 * texture limit, so that Create can follow again.
 */
#include "display/gpu/GPUDevice.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <iostream>
#include <string_view>

#include "common/FileNames.h"
#include "common/Format.h"

namespace {

#if SDL_VERSION_ATLEAST(3, 4, 0)

// Here the name is a property of the device, and empty when SDL has none. Both variants offer the
// same Find, so Create need not tell them apart.
class DeviceNameFinder {
  public:
    std::string Find(SDL_GPUDevice* device) const {
        return SDL_GetStringProperty(SDL_GetGPUDeviceProperties(device), "SDL.gpu.device.name", "");
    }
};

#else

// SDL tells the name only in its log, while it creates the device. Listens for as long as it lives.
class DeviceNameFinder {
  public:
    // The usual output is fetched before it is replaced, as Listen passes messages on to it and
    // the destructor puts it back. The priority is lowered because the message with the name would
    // otherwise be dropped before it gets here.
    DeviceNameFinder() {
        SDL_GetLogOutputFunction(&usualOutput, &usualData);
        SDL_SetLogOutputFunction(Listen, this);
        SDL_SetLogPriority(SDL_LOG_CATEGORY_GPU, SDL_LOG_PRIORITY_INFO);
    }
    ~DeviceNameFinder() {
        SDL_SetLogPriority(SDL_LOG_CATEGORY_GPU, usualPriority);
        SDL_SetLogOutputFunction(usualOutput, usualData);
    }
    // SDL holds a pointer to this very object, and a copy's destructor would put the usual output
    // back too early.
    DeviceNameFinder(const DeviceNameFinder&) = delete;
    DeviceNameFinder& operator=(const DeviceNameFinder&) = delete;

    std::string Find(SDL_GPUDevice*) const { return name; }

  private:
    static void SDLCALL Listen(void* self, int category, SDL_LogPriority priority, const char* message) {
        constexpr std::string_view prefix = "Vulkan Device: ";
        DeviceNameFinder& finder = *static_cast<DeviceNameFinder*>(self);
        const std::string_view text = message;
        // The message with the name is kept and not passed on; a later one replaces it, as when a
        // second device is tried. Other messages of this category go on only if they would have
        // been shown without the lowered priority. All other categories pass unchanged.
        if (category == SDL_LOG_CATEGORY_GPU && text.starts_with(prefix)) {
            finder.name = text.substr(prefix.size());
        } else if (category != SDL_LOG_CATEGORY_GPU || priority >= finder.usualPriority) {
            finder.usualOutput(finder.usualData, category, priority, message);
        }
    }

    std::string name;
    // Initialised before the constructor's body runs, and so before the priority is changed there.
    const SDL_LogPriority usualPriority = SDL_GetLogPriority(SDL_LOG_CATEGORY_GPU);
    SDL_LogOutputFunction usualOutput = nullptr;
    void* usualData = nullptr;
};

#endif

// Unset, empty or beginning with 0 means off. Anything else means on, even "false".
bool ReadDebugWish() {
    const char* const wish = std::getenv("OZM_GPU_DEBUG");
    return wish && *wish != '\0' && *wish != '0';
}

// Hardware first, where SDL knows to tell the difference.
SDL_GPUDevice* CreateDevice(bool isDebugged) {
    const SDL_PropertiesID wishes = SDL_CreateProperties();
    SDL_SetBooleanProperty(wishes, SDL_PROP_GPU_DEVICE_CREATE_SHADERS_SPIRV_BOOLEAN, true);
    SDL_SetBooleanProperty(wishes, SDL_PROP_GPU_DEVICE_CREATE_DEBUGMODE_BOOLEAN, isDebugged);
    SDL_GPUDevice* device = nullptr;
    // The second round no longer insists on hardware, so a software device is accepted if there is
    // nothing better. If both fail, the result is null and SDL_GetError tells of the last attempt.
    for (const bool onlyHardware : {true, false}) {
        SDL_SetBooleanProperty(wishes, "SDL.gpu.device.create.vulkan.requirehardwareacceleration", onlyHardware);
        device = SDL_CreateGPUDeviceWithProperties(wishes);
        if (device) break;
    }
    SDL_DestroyProperties(wishes);
    return device;
}

const char* GetFormatName(SDL_GPUTextureFormat format) {
    switch (format) {
        case SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM:
            return "R8G8B8A8";
        case SDL_GPU_TEXTUREFORMAT_R10G10B10A2_UNORM:
            return "R10G10B10A2";
        case SDL_GPU_TEXTUREFORMAT_B8G8R8A8_UNORM:
            return "B8G8R8A8";
        case SDL_GPU_TEXTUREFORMAT_R16G16B16A16_FLOAT:
            return "R16G16B16A16F";
        case SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM_SRGB:
            return "R8G8B8A8_SRGB";
        case SDL_GPU_TEXTUREFORMAT_B8G8R8A8_UNORM_SRGB:
            return "B8G8R8A8_SRGB";
        default:
            return "?";
    }
}

}  // namespace

bool GPUDevice::Create(SDL_Window* newWindow) {
    isDebugged = ReadDebugWish();
    // Has to exist before the device is created, as one variant hears the name only during the
    // creation.
    const DeviceNameFinder finder;
    device = CreateDevice(isDebugged);
    if (!device) {
        std::cerr << "SDL_CreateGPUDevice failed: " << SDL_GetError() << std::endl;
        return false;
    }
    if (!SDL_ClaimWindowForGPUDevice(device, newWindow)) {
        std::cerr << "SDL_ClaimWindowForGPUDevice failed: " << SDL_GetError() << std::endl;
        Destroy();
        return false;
    }
    // Kept only after the claim has succeeded, since Destroy releases the window that is stored
    // here. After a failed claim it is still null and Destroy skips that step.
    window = newWindow;
    // More would only make the game answer later.
    SDL_SetGPUAllowedFramesInFlight(device, 2);
    windowFormat = SDL_GetGPUSwapchainTextureFormat(device, window);
    name = finder.Find(device);
    const char* const driverName = SDL_GetGPUDeviceDriver(device);
    driver = driverName ? driverName : "?";
    std::cout << FormatText("SDL3 GPU device: driver='%s', device='%s', shader-formats=SPIR-V/0x%x, debug=%s", driver,
                            name, SDL_GetGPUShaderFormats(device), isDebugged ? "on" : "off")
              << std::endl;
    return true;
}

// Work under way is finished first, then the window is released while the device still exists. A
// second call does nothing. The texture limit goes back to 0, so that the next device is probed
// for its own.
void GPUDevice::Destroy() {
    if (!device) return;
    SDL_WaitForGPUIdle(device);
    if (window) SDL_ReleaseWindowFromGPUDevice(device, window);
    SDL_DestroyGPUDevice(device);
    device = nullptr;
    window = nullptr;
    windowFormat = SDL_GPU_TEXTUREFORMAT_INVALID;
    maxTextureSize = 0;
}

std::string GPUDevice::Describe() const {
    std::string text = name.empty() ? "?" : name;
    if (!driver.empty()) text += " / " + driver;
    text += std::string(", swapchain ") + GetFormatName(windowFormat);
    return text + (IsSoftware() ? " [SOFTWARE]" : "");
}

// Looks for parts of the name, in lower case on both sides: "llvmpipe (LLVM)" matches by its
// beginning. An empty name does not count as software.
bool GPUDevice::IsSoftwareName(std::string name) {
    constexpr std::array<std::string_view, 6> softwareNames = {"basic render", "llvmpipe", "lavapipe",
                                                               "swiftshader",  "software", "warp"};
    ToLowerInPlace(name);
    return std::any_of(softwareNames.begin(), softwareNames.end(),
                       [&](std::string_view part) { return name.find(part) != std::string::npos; });
}

bool GPUDevice::SetVSync(bool wanted) {
    if (!device) return false;
    SDL_GPUPresentMode mode = SDL_GPU_PRESENTMODE_VSYNC;
    if (!wanted) {
        // The last supported mode wins, so immediate goes before mailbox. If neither is supported,
        // vsync stays and the call can still return true.
        for (const SDL_GPUPresentMode free : {SDL_GPU_PRESENTMODE_MAILBOX, SDL_GPU_PRESENTMODE_IMMEDIATE})
            if (SDL_WindowSupportsGPUPresentMode(device, window, free)) mode = free;
    }
    if (SDL_SetGPUSwapchainParameters(device, window, SDL_GPU_SWAPCHAINCOMPOSITION_SDR, mode)) return true;
    std::cerr << "SDL_SetGPUSwapchainParameters failed: " << SDL_GetError() << std::endl;
    return false;
}

// SDL does not tell, so it is tried out.
int32_t GPUDevice::GetMaxTextureSize() {
    // Not stored, so that a later call with a device still probes.
    if (!device) return 4096;
    if (maxTextureSize > 0) return maxTextureSize;
    // From large to small, so the first success is the largest of the three. A height of 1 keeps
    // the probe small: 16384 pixels of 4 bytes are 64 KiB.
    for (const uint32_t width : {16384, 8192, 4096}) {
        SDL_GPUTextureCreateInfo info = {};
        info.format = SDL_GPU_TEXTUREFORMAT_R8G8B8A8_UNORM;
        info.usage = SDL_GPU_TEXTUREUSAGE_SAMPLER;
        info.width = width;
        info.height = 1;
        info.layer_count_or_depth = 1;
        info.num_levels = 1;
        if (SDL_GPUTexture* const probe = SDL_CreateGPUTexture(device, &info)) {
            SDL_ReleaseGPUTexture(device, probe);
            return maxTextureSize = int32_t(width);
        }
    }
    return maxTextureSize = 2048;
}

// Waits until the device is done, so it stalls the caller. It reckons with four bytes per pixel
// and hands them over in the texture's own channel order. On failure, pixels stays as it was.
bool GPUDevice::ReadPixels(SDL_GPUTexture* texture, Size size, std::vector<uint32_t>& pixels) {
    if (!device || !texture || size.width <= 0 || size.height <= 0) return false;
    const size_t count = size_t(size.width) * size_t(size.height);
    // The buffer's size is a 32-bit number. 32768 x 32768 pixels need 4294967296 bytes, one more
    // than fits, and are refused. SDL_SetError returns false.
    if (count * sizeof(uint32_t) > UINT32_MAX) return SDL_SetError("GPU readback request exceeds 4 GiB");

    const SDL_GPUTransferBufferCreateInfo info = {SDL_GPU_TRANSFERBUFFERUSAGE_DOWNLOAD,
                                                  uint32_t(count * sizeof(uint32_t)), 0};
    SDL_GPUTransferBuffer* const buffer = SDL_CreateGPUTransferBuffer(device, &info);
    SDL_GPUCommandBuffer* const commands = buffer ? SDL_AcquireGPUCommandBuffer(device) : nullptr;
    bool isRead = false;
    if (commands) {
        SDL_GPUTextureRegion source = {};
        source.texture = texture;
        source.w = uint32_t(size.width);
        source.h = uint32_t(size.height);
        source.d = 1;
        // The rows lie in the buffer without gaps, which lets a single memcpy take them all.
        const SDL_GPUTextureTransferInfo target = {buffer, 0, source.w, source.h};
        SDL_GPUCopyPass* const pass = SDL_BeginGPUCopyPass(commands);
        SDL_DownloadFromGPUTexture(pass, &source, &target);
        SDL_EndGPUCopyPass(pass);
        // Without waiting for the fence, the buffer could be read before the device has filled it.
        if (SDL_GPUFence* const fence = SDL_SubmitGPUCommandBufferAndAcquireFence(commands)) {
            isRead = SDL_WaitForGPUFences(device, true, &fence, 1);
            SDL_ReleaseGPUFence(device, fence);
        }
    }
    // No cycling here: it could hand out fresh memory in place of what was just downloaded.
    const void* const bytes = isRead ? SDL_MapGPUTransferBuffer(device, buffer, false) : nullptr;
    if (bytes) {
        pixels.resize(count);
        std::memcpy(pixels.data(), bytes, count * sizeof(uint32_t));
        SDL_UnmapGPUTransferBuffer(device, buffer);
    }
    if (buffer) SDL_ReleaseGPUTransferBuffer(device, buffer);
    // The memory is no longer mapped; the pointer only tells whether the copy took place.
    return bytes != nullptr;
}
