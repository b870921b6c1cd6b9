// The shaders that authors add: which one is in effect, and groups of images that go through one together.

#include "display/gpu/GPUDisplayEngine.h"
#include "display/scene/ShaderPacks.h"

void GPUDisplayEngine::UseShader(uint16_t number, const ShaderParameters& parameters, bool isBackground) {
    // Inside a shaded group the world's origin counts as unknown, so the shader is given 0, 0.
    const Point origin = isWorldOriginKnown ? worldOrigin : Point{};
    batcher.SetShader({number,
                       userShaders.ReadsScene(number),
                       isBackground,
                       {{float(origin.x), float(origin.y)}, GetZoom(), 0, parameters}});
}

void GPUDisplayEngine::SetShader(const std::string& name, const ShaderParameters* parameters,
                                 const ShaderBleed& bleed) {
    // Parameters are copied, so the pointer need not outlive the call. Null stands for the
    // defaults.
    spriteShader = {userShaders.Find(name), parameters ? *parameters : ShaderParameters{}, bleed};
}

void GPUDisplayEngine::SetViewShader(const std::string& name, const ShaderParameters* parameters) {
    viewShaderName = name;
    viewShaderParameters = parameters ? *parameters : ShaderParameters{};
}

void GPUDisplayEngine::SetFullscreenShaders(const std::vector<FullscreenShader>& shaders) {
    fullscreenPasses.clear();
    fullscreenShaders = shaders;
}

void GPUDisplayEngine::WarmShader(const std::string& name) {
    if (HasDevice() && !recovery.IsLost()) userShaders.Warm(userShaders.Find(name));
}

void GPUDisplayEngine::ReloadShaders() {
    // While a lost device is away this only forgets the old files: the new device gets the new ones.
    userShaders.ReloadAll();
}

// True also where nothing is tried: without a name or a device, or with user shaders turned off.
bool GPUDisplayEngine::ReloadShader(const std::string& name) {
    if (name.empty() || !HasDevice() || recovery.IsLost() || !UserShadersEnabled()) return true;
    return userShaders.Repair(name);
}

bool GPUDisplayEngine::ShaderUsesSecondTexture(const std::string& name) {
    return HasDevice() && userShaders.ReadsScene(userShaders.Find(name));
}

bool GPUDisplayEngine::BeginShadedGroup(Point origin, Size size, const std::string& name,
                                        const ShaderParameters* parameters, const ShaderBleed& bleed,
                                        const DrawOptions& options) {
    // Groups do not nest. On false nothing has been redirected, and EndShadedGroup must not be
    // called for this attempt if another group is open, as it would end that one.
    if (group || name.empty() || !HasDevice() || size.width <= 0 || size.height <= 0) return false;
    if (!MakeSharedPicture(groupParts, size) || !MakeSharedPicture(groupPicture, size)) return false;
    SetShader(name, parameters, bleed);
    // Remembers the shader that was just set, and the canvas and origin state to return to. The
    // shader is then cleared, so that the parts are drawn without it.
    group = {origin, size, spriteShader, options, batcher.GetCanvas(), isWorldOriginKnown};
    ClearShader();
    isWorldOriginKnown = false;
    // The offset moves the group's corner to 0, 0: with an origin of 100, 50, an image at 120, 60
    // lands at 20, 10.
    batcher.SetCanvas(
        {.target = groupParts.Get(), .size = groupParts.GetSize(), .offset = {float(-origin.x), float(-origin.y)}});
    batcher.ClearTarget(0);
    return true;
}

void GPUDisplayEngine::EndShadedGroup() {
    if (!group) return;
    const ShadedGroup ended = *group;
    group.reset();
    const FloatRect area = {0, 0, float(ended.size.width), float(ended.size.height)};
    batcher.SetCanvas({.target = groupPicture.Get(), .size = groupPicture.GetSize()});
    batcher.ClearTarget(0);
    // Blending onto the empty picture has multiplied colours by their alpha: full red at half
    // alpha is stored as 0.5. Blending that again would darken it to 0.25, hence this pass in
    // between.
    batcher.DrawScreen(PipelineKind::Unpremultiply, {groupParts, area}, {.place = area, .blend = BlendMode::Replace},
                       {});
    // The outer state has to be back before the group is drawn as a single image with its shader.
    batcher.SetCanvas(ended.outerCanvas);
    isWorldOriginKnown = ended.wasWorldOriginKnown;
    spriteShader = ended.shader;
    DrawSpriteImage(ended.origin, {groupPicture, area}, ended.size, ended.options);
    ClearShader();
}
