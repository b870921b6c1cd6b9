/*
 * Sets up and takes down all that hangs on the graphics device, and serves render targets as
 * textures of that device. CreateDevice and RecreateDevice both go through FillDevice, which gives
 * the device to the texture stores before the first texture is made. DestroyDevice lets go of
 * everything made with the device before the device itself goes. Drawing into and from render
 * targets is only recorded in the batcher, so reading one back has to flush the recording first.
 */
#include "display/gpu/GPUDisplayEngine.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <iostream>
#include <utility>

#include "common/ConfigFile.h"
#include "common/ErrorReport.h"
#include "common/Format.h"
#include "display/engine/EngineSelection.h"
#include "platform/GraphicsAdapter.h"

namespace {

// Runs before main, only for its side effect: it enters the maker of this engine.
const bool isEntered = [] {
    GetDisplayEngineMakers().gpu = [] { return std::make_unique<GPUDisplayEngine>(); };
    return true;
}();

// Pictures of the engine that have not been drawn into for so many milliseconds are given up.
constexpr uint64_t idleTime = 2000;

class GPURenderTarget final : public RenderTarget {
  public:
    using RenderTarget::RenderTarget;
    // May be empty while the target lives; GetTargetTexture makes it when it is next needed.
    GPUTexture texture;
};

}  // namespace

bool GPUDisplayEngine::CreateDevice() {
    if (!device.Create(GetWindow())) {
        std::cerr << "SDL3 GPU device creation failed" << std::endl;
        return false;
    }
    // A device that cannot be filled is destroyed again, so after a failure HasDevice() is false.
    if (FillDevice()) return true;
    std::cerr << "GPU renderer initialisation failed" << std::endl;
    DestroyDevice();
    return false;
}

bool GPUDisplayEngine::FillDevice() {
    constexpr Size whiteSize = {4, 4};
    // The device also returns true when it agrees to switch waiting off, so the setting is asked
    // as well: off and accepted gives true && false, and pacing is told false.
    pacing.SetVSync(device.SetVSync(settings.vsync) && settings.vsync);
    SetDeviceLimits(platform::DescribeGraphicsAdapter(device.GetDriver(), device.GetName()),
                    device.GetMaxTextureSize());
    textures.SetDevice(device.Get(), device.GetMaxTextureSize());
    images.Reset(device.GetMaxTextureSize());
    if (!textures.Make(white, whiteSize, false)) return false;
    // Sixteen opaque white pixels. Fill tints them, so plain areas go through the same batcher as
    // images.
    std::fill_n(textures.StagePixels(white, {0, 0, whiteSize.width, whiteSize.height}),
                whiteSize.width * whiteSize.height, 0xFFFFFFFF);
    if (!pipelines.Create() || !submitter.Create()) return false;
    userShaders.LoadAll();
    return true;
}

void GPUDisplayEngine::DestroyDevice() {
    if (!device.Get()) return;
    // The recording, the canvas and the open group may refer to textures that are about to go, so
    // they are dropped first.
    batcher.Clear();
    batcher.SetCanvas({});
    group.reset();
    // The flags speak of pictures on this device. Left set, the next frame would draw a snapshot
    // without content.
    isSnapshotValid = false;
    isScreenBegun = false;
    userShaders.ReleaseAll();
    submitter.Destroy();
    pipelines.Destroy();
    textures.SetDevice(nullptr, 0);
    device.Destroy();
}

bool GPUDisplayEngine::RecreateDevice() {
    DestroyDevice();
    if (!device.Create(GetWindow())) return false;
    if (!FillDevice()) {
        std::cerr << "GPU pipeline recreation failed" << std::endl;
        return false;
    }
    std::cout << "SDL3 GPU device recreated after device loss: " << device.GetDriver() << std::endl;
    return true;
}

void GPUDisplayEngine::WarnIfSoftwareRendering() {
    // The flag is set only once a software device is met, so a hardware device does not use up the
    // single warning.
    if (!IsSoftwareDevice() || std::exchange(hasWarnedAboutSoftware, true)) return;
    std::cout << "WARNING: no hardware GPU found; using software renderer (" << device.GetName() << ")" << std::endl;
    int32_t warn = 1;
    UserConfig().GetInteger("WarnSoftwareRendering", warn);
    // The setting silences only the message box; the line in the log is written before it is read.
    if (warn == 0) return;
    ShowErrorMessage(
        FormatText("No hardware-accelerated graphics device was found, so the game is running on a software renderer "
                   "(%s).  It will still run, but is likely to be very slow.\n\nSet WarnSoftwareRendering to 0 in your "
                   "configuration to hide this message.",
                   device.GetName()),
        "GPU Renderer");
}

// --- Render targets ---

bool GPUDisplayEngine::MakePicture(GPUTexture& picture, Size size) {
    // Each use moves the end on: a picture used at 5000 ms is kept until 7000.
    picture.KeepUntil(frameTime + idleTime);
    return textures.MakeTarget(picture, size);
}

bool GPUDisplayEngine::MakeSharedPicture(GPUTexture& picture, Size size) {
    const Size before = picture.GetSize();
    // Each side grows by itself: 100 by 40, then asked for 60 by 80, becomes 100 by 80. Users must
    // therefore name the part they mean.
    return MakePicture(picture, {std::max(size.width, before.width), std::max(size.height, before.height)});
}

GPUTexture* GPUDisplayEngine::GetTargetTexture(RenderTarget& target) {
    GPUTexture& texture = static_cast<GPURenderTarget&>(target).texture;
    if (texture.Get()) return &texture;
    if (!textures.MakeTarget(texture, target.GetSize())) return nullptr;
    // The clearing is recorded like any drawing and needs the target as canvas. The caller's
    // canvas is put back, as this may happen in the middle of its drawing.
    const DrawCanvas outer = batcher.GetCanvas();
    batcher.SetCanvas({texture.Get(), texture.GetSize()});
    batcher.ClearTarget(0);
    batcher.SetCanvas(outer);
    return &texture;
}

std::unique_ptr<RenderTarget> GPUDisplayEngine::CreateRenderTarget(int32_t width, int32_t height) {
    if (!GetWindow() || width <= 0 || height <= 0) return nullptr;
    auto target = std::make_unique<GPURenderTarget>(Size{width, height});
    // While a lost device is away there is no texture: it is made on first use.
    GetTargetTexture(*target);
    return target;
}

bool GPUDisplayEngine::DrawRenderTarget(const Rect& destination, RenderTarget& target, const Rect& source, bool blend) {
    const GPUTexture* const texture = HasDevice() ? GetTargetTexture(target) : nullptr;
    if (!texture || IsEmpty(destination) || IsEmpty(source)) return false;
    const auto widen = [](const Rect& area) {
        return FloatRect{float(area.left), float(area.top), float(area.right), float(area.bottom)};
    };
    // Only the sizes count: a part that is merely moved keeps the quad's default filter.
    const bool isScaled = destination.right - destination.left != source.right - source.left ||
                          destination.bottom - destination.top != source.bottom - source.top;
    Quad quad = {.place = widen(destination), .blend = blend ? BlendMode::Blend : BlendMode::Replace};
    if (isScaled) quad.filter = settings.scaleMethod;
    batcher.Draw({*texture, widen(source)}, quad);
    return true;
}

bool GPUDisplayEngine::ReadRenderTarget32(RenderTarget& target, std::vector<uint32_t>& pixels, Size& size) {
    const GPUTexture* const texture = HasDevice() ? GetTargetTexture(target) : nullptr;
    // What was drawn into the target may still be only recorded, so it is submitted before the
    // pixels are read. On failure the size stays as it was.
    if (!texture || !Flush() || !device.ReadPixels(texture->Get(), texture->GetSize(), pixels)) return false;
    size = texture->GetSize();
    return true;
}
