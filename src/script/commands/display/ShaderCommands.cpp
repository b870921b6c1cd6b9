/*
 * Sets and reports the shaders of agent parts, metarooms and the whole screen. The three commands
 * that set one take the same path: FetchShader reads a name and a list of numbers, CheckShader
 * puts the name in lower case and tests it, and only then is anything stored. An error therefore
 * leaves the earlier shader in place. Effects over the whole screen are kept in a list of the
 * world, found by their owner.
 */
#include <algorithm>

#include "agents/Agent.h"
#include "common/FileNames.h"
#include "display/engine/DisplayEngine.h"
#include "display/scene/ShaderPacks.h"
#include "script/commands/Handlers.h"
#include "world/map/Map.h"
#include "world/map/MapRecords.h"
#include "world/World.h"

// Shaders that authors add: for a part of an agent, for the background of a metaroom, and over the whole screen.
namespace {

// What all three commands end with. Read and tested before anything else is.
struct ShaderChoice {
    std::string name;
    ShaderParameters parameters{};
};

ShaderChoice FetchShader(ZELKMachine& machine) {
    ShaderChoice shader;
    shader.name = machine.FetchString();
    const ZELKVar list = machine.FetchValue();
    if (!list.IsList()) ThrowRunError(RunError::NotAList);
    const auto& elements = list.GetList();
    // The transform below doesn't check the room in its destination, so this test has to come
    // first. A shorter list leaves the remaining parameters at their initial values.
    if (elements.size() > shader.parameters.size()) ThrowRunError(RunError::TooManyShaderParameters);
    std::ranges::transform(elements, shader.parameters.begin(), [](const ZELKVar& element) {
        if (!element.IsNumber()) ThrowRunError(RunError::NotANumber);
        return element.GetFloat();
    });
    return shader;
}

// An empty name is for no shader. While the user wants none, any name will do.
void CheckShader(std::string& name, bool isFullscreen) {
    // Changes the caller's string, which is what gets stored. It comes before the early returns so
    // that names accepted untested are in lower case too.
    ToLowerInPlace(name);
    if (name.empty() || !UserShadersEnabled()) return;
    DisplayEngine& engine = GetDisplayEngine();
    // Full screen shaders have a switch of their own; while it is off, their names go untested as
    // well.
    if (isFullscreen && !engine.AreFullscreenShadersEnabled()) return;
    // A pack that isn't there and one that can't be loaded give different errors, hence two steps.
    // The pointer has to be tested before readsScene is looked at.
    if (!ShaderPackExists(name)) ThrowRunError(RunError::NoShader, name);
    const ShaderPack* const pack = FindShaderPack(name);
    if (!pack) ThrowRunError(RunError::ShaderFailed, name);
    if (isFullscreen && pack->readsScene) ThrowRunError(RunError::ShaderReadsScene, name);
    if (!engine.ReloadShader(name)) ThrowRunError(RunError::ShaderFailed, name);
}

// --- Agents ---

void Command_SHDR(ZELKMachine& machine) {
    ShaderChoice shader = FetchShader(machine);
    const auto target = GetTarget(machine);
    CheckShader(shader.name, false);
    target->SetShader(shader.name, shader.parameters, machine.partNumber);
}
void StringRV_SHDR(ZELKMachine& machine, std::string& name) {
    name = GetTarget(machine)->GetShader(machine.partNumber);
}

void Command_SHDB(ZELKMachine& machine) {
    ShaderBleed bleed;
    // Scripts give the sides in this order: left, top, right, bottom.
    for (int32_t* const side : {&bleed.left, &bleed.top, &bleed.right, &bleed.bottom}) *side = machine.FetchInteger();
    GetTarget(machine)->SetShaderBleed(bleed, machine.partNumber);
}
int32_t IntegerRV_SHDB(ZELKMachine& machine) {
    return GetTarget(machine)->GetShaderBleed(machine.partNumber);
}

// --- Metarooms ---

MetaRoom& GetMetaRoom(int32_t id) {
    MetaRoom* const metaRoom = GetWorld().GetMap().GetMetaRoom(id);
    if (!metaRoom) ThrowRunError(RunError::NoMetaRoom);
    return *metaRoom;
}

void Command_SHDM(ZELKMachine& machine) {
    const int32_t id = machine.FetchInteger();
    ShaderChoice shader = FetchShader(machine);
    MetaRoom& metaRoom = GetMetaRoom(id);
    CheckShader(shader.name, false);
    // Has to stay above the move, which leaves the name in a state that no longer tells whether it
    // was empty. Taking a shader off also resets its parameters.
    metaRoom.shaderParameters = shader.name.empty() ? ShaderParameters() : shader.parameters;
    metaRoom.shaderName = std::move(shader.name);
}
void StringRV_SHDM(ZELKMachine& machine, std::string& name) {
    name = GetMetaRoom(machine.FetchInteger()).shaderName;
}

// --- The whole screen, for as long as the target lives ---

auto FindEffect(World& world, const AgentHandle& owner) {
    // Gives the end of the list when the owner has no effect. There is one entry at most for each
    // owner, as Command_SHDF adds one only when this finds none.
    return std::ranges::find(world.shaderEffects, owner, &ShaderEffect::owner);
}

void Command_SHDF(ZELKMachine& machine) {
    ShaderChoice shader = FetchShader(machine);
    const auto target = GetTarget(machine);
    CheckShader(shader.name, true);
    World& world = GetWorld();
    const auto effect = FindEffect(world, target.GetHandle());
    const bool isNew = effect == world.shaderEffects.end();
    // Taking off an effect that isn't there changes nothing, so the flag below stays as it was.
    if (isNew && shader.name.empty()) return;
    if (isNew) {
        world.shaderEffects.push_back(
            {.owner = target.GetHandle(), .shaderName = std::move(shader.name), .parameters = shader.parameters});
    } else if (shader.name.empty()) {
        world.shaderEffects.erase(effect);
    } else {
        // Replacing in place keeps the position of the effect in the list; a new one goes to the
        // end.
        effect->shaderName = std::move(shader.name);
        effect->parameters = shader.parameters;
    }
    world.shaderEffectsChanged = true;
}
void StringRV_SHDF(ZELKMachine& machine, std::string& name) {
    const auto target = GetTarget(machine);
    World& world = GetWorld();
    const auto effect = FindEffect(world, target.GetHandle());
    name = effect == world.shaderEffects.end() ? "" : effect->shaderName;
}

const RegisterHandlers registration = {
    {"SHDR", Command_SHDR}, {"SHDR", StringRV_SHDR}, {"SHDB", Command_SHDB}, {"SHDB", IntegerRV_SHDB},
    {"SHDM", Command_SHDM}, {"SHDM", StringRV_SHDM}, {"SHDF", Command_SHDF}, {"SHDF", StringRV_SHDF},
};

}  // namespace
