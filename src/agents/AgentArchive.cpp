#include <algorithm>
#include <utility>

#include "agents/Agent.h"
#include "agents/SoundToken.h"
#include "common/Dialect.h"
#include "creature/genome/GenomeSlots.h"
#include "creature/genome/Moniker.h"
#include "creature/language/Voice.h"
#include "display/cameras/MainCamera.h"
#include "display/entity/EntityImage.h"
#include "persistence/QuillarksArchive.h"
#include "script/machine/ZELKMachine.h"
#include "world/map/MapRecords.h"
#include "world/World.h"

namespace {

// The runs of fields that writer and reader treat alike, each in its order.

template <typename Self, typename Transfer>
void TransferIdentity(Self& agent, Transfer transfer) {
    transfer(agent.uniqueId);
    transfer(agent.updateCount);
    transfer(agent.classifier);
    transfer(agent.attributes);
    transfer(agent.permissions);
    transfer(agent.movementStatus);
}

template <typename Self, typename Transfer>
void TransferActivity(Self& agent, Transfer transfer) {
    transfer(agent.running);
    transfer(agent.inputMask);
    transfer(agent.timerCounter);
    transfer(agent.timerRate);
    transfer(agent.clickAction);
    transfer(agent.image);
    transfer(agent.carried);
    transfer(agent.carrier);
    transfer(agent.range);
    transfer(agent.unplaced);
    transfer(agent.showsBoundingBox);
}

template <typename Self, typename Transfer>
void TransferPlace(Self& agent, Transfer transfer) {
    transfer(agent.pickUpPoints);
    transfer(agent.carryPoints);
    transfer(agent.position);
    transfer(agent.floatOffset);
    transfer(agent.velocity);
    transfer(agent.elasticity);
    transfer(agent.friction);
    transfer(agent.frictionFactor);
    transfer(agent.elasticityFactor);
    transfer(agent.aerodynamicFactor);
    transfer(agent.aerodynamics);
    transfer(agent.permeability);
    transfer(agent.gravity);
    transfer(agent.resting);
}

template <typename Self, typename Transfer>
void TransferRelations(Self& agent, Transfer transfer) {
    transfer(agent.lastWall);
    transfer(agent.floatTarget);
    transfer(agent.floatDependents);
}

template <typename Self, typename Transfer>
void TransferClicks(Self& agent, Transfer transfer) {
    transfer(agent.preciseHit);
    transfer(agent.clickIndex);
    transfer(agent.clickMessages);
}

template <typename Self, typename Transfer>
void TransferSize(Self& agent, Transfer transfer) {
    transfer(agent.width);
    transfer(agent.height);
    transfer(agent.hasDebugLines);
    transfer(agent.mirrored);
}

template <typename Self, typename Transfer>
void TransferCore(Self& agent, Transfer transfer) {
    transfer(agent.coreWidth);
    transfer(agent.coreHeight);
    transfer(agent.corePosition);
    transfer(agent.coreRectangle);
}

// Of agents that have never spoken.
const Voice silence;

bool IsNewKind(const ZELKVar& value) {
    return value.IsList() || value.IsBlob();
}

bool HoldsNewKind(const ZELKMachine& machine) {
    return IsNewKind(machine.from) || IsNewKind(machine.p1) || IsNewKind(machine.p2) ||
           std::ranges::any_of(machine.localVariables, IsNewKind);
}

}  // namespace

bool Agent::Write(QuillarksArchive& archive) const {
    const int32_t version = archive.GetVersion();
    const auto write = [&archive](const auto& field) { archive.Write(field); };
    archive.Write(int32_t(0));
    TransferIdentity(*this, write);
    archive.Write(garbage);
    TransferActivity(*this, write);
    for (const uint8_t part : boundingBoxColour) archive.Write(int32_t(part));
    TransferPlace(*this, write);
    if (version >= Since::FloorContact) archive.Write(onFloor);
    TransferRelations(*this, write);
    WriteEmission(archive);
    TransferClicks(*this, write);

    archive.Write(machineStack);
    archive.Write(machinePool);
    archive.Write(ports);
    archive.Write(VariableCount);
    for (const ZELKVar& variable : variables) archive.Write(variable);
    archive.Write(namedVariables);
    archive.Write(genomeSlots ? genomeSlots->GetAll() : std::vector<std::string>());
    archive.Write(kindFlags);
    archive.Write(voice ? *voice : silence);
    archive.Write(halted);

    TransferSize(*this, write);
    archive.Write(flipped);
    if (version >= Since::LongSoundNames)
        archive.Write(soundName);
    else
        archive.Write(MakeSoundToken(soundName));
    archive.Write(soundLoops);
    archive.Write(previousWidth);
    archive.Write(previousHeight);
    archive.Write(motion);
    archive.Write(kept);
    archive.Write(category);
    TransferCore(*this, write);
    archive.Write(showsCore);
    if (version >= Since::FloatingMark) archive.Write(floatsWithCamera);
    if (version >= Since::HeldMark) archive.Write(held);
    if (version >= Since::LongSoundNames) archive.Write(soundAttenuation);
    if (version >= Since::Threat) archive.Write(threat);
    if (version >= Since::SoundRange) archive.Write(soundRangeMultiple);
    archive.Write(int32_t(0));
    return true;
}

// Whether the agent has anything that archives of the compatible version leave out: what Write adds for later ones.
bool Agent::NeedsExtendedFormat() const {
    constexpr int32_t highestOldProperty = 19;
    constexpr size_t longestOldSoundName = 4;
    const auto holdsNewKind = [](const auto& machine) { return HoldsNewKind(*machine); };
    const auto isNamedNewKind = [](const auto& variable) { return IsNewKind(variable.second); };
    return requestedEmission.property > highestOldProperty || appliedEmission.property > highestOldProperty ||
           floatsWithCamera || held || soundAttenuation != 0 || threat != 0 || soundRangeMultiple != 1 ||
           soundName.size() > longestOldSoundName || std::ranges::any_of(variables, IsNewKind) ||
           std::ranges::any_of(namedVariables, isNamedNewKind) || std::ranges::any_of(machineStack, holdsNewKind) ||
           std::ranges::any_of(machinePool, holdsNewKind) || (image && image->HasDrawingEffects());
}

bool Agent::Read(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    if (version < Since::Oldest || archive.Get<int32_t>() != 0) return false;
    const auto read = [&archive](auto& field) { archive.Read(field); };
    TransferIdentity(*this, read);
    // Nobody stores such an agent: whoever finds one in an archive takes it out of the world.
    const bool isGone = archive.Get<bool>();
    TransferActivity(*this, read);
    for (uint8_t& part : boundingBoxColour) part = uint8_t(archive.Get<int32_t>());
    TransferPlace(*this, read);
    onFloor = version < Since::FloorContact || archive.Get<bool>();
    TransferRelations(*this, read);
    ReadEmission(archive);
    TransferClicks(*this, read);
    if (clickIndex < -1 || clickIndex >= int32_t(clickMessages.size())) clickIndex = -1;

    if (!ReadMachines(archive) || !ports.Read(archive)) return false;
    ports.SetOwner(selfHandle);
    const int32_t variableCount = std::clamp(archive.Get<int32_t>(), 0, VariableCount);
    for (int32_t number = 0; number < variableCount; ++number) archive.Read(variables[number]);
    if (version >= Since::NamedVariables) archive.Read(namedVariables);
    if (auto monikers = archive.Get<std::vector<std::string>>(); !monikers.empty()) {
        if (theWorld && theWorld->IsReading())
            for (const std::string& moniker : monikers)
                if (!moniker.empty()) World::BringBackFile(GetGenomeFile(moniker));
        GetGenomeSlots().Restore(std::move(monikers));
    }
    const bool hasKind = archive.Get<uint32_t>() != 0;
    if (!ReadVoice(archive)) return false;
    halted = archive.Get<bool>() || isGone || !hasKind;

    TransferSize(*this, read);
    flipped = version >= Since::Flipping && archive.Get<bool>();
    if (version >= Since::LongSoundNames)
        archive.Read(soundName);
    else
        soundName = GetSoundName(archive.Get<uint32_t>());
    archive.Read(soundLoops);
    archive.Read(previousWidth);
    archive.Read(previousHeight);
    if (version >= Since::Motion) archive.Read(motion);
    ReadLateState(archive);
    floatsWithCamera = version >= Since::FloatingMark && archive.Get<bool>();
    if (version >= Since::HeldMark)
        archive.Read(held);
    else
        held = movementStatus == Carried && TestAttributes(Floatable) && GetPlane(0) >= 0;
    soundAttenuation = version >= Since::LongSoundNames ? archive.Get<int32_t>() : 0;
    threat = version >= Since::Threat ? archive.Get<int32_t>() : 0;
    soundRangeMultiple = version >= Since::SoundRange ? archive.Get<float>() : 1;
    archive.Get<int32_t>();

    if (movementStatus == Floating) GetMainCamera().AddFloatingAgent(selfHandle);
    SetCameraShy(TestAttributes(CameraShy) != 0);
    SetMirrored(mirrored);
    SetFlipped(flipped);
    return true;
}

bool Agent::ReadMachines(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Machines) return GetMachine().Read(archive);
    // The agent keeps its first machine until all others are there: it never is without one.
    std::vector<std::unique_ptr<ZELKMachine>> stack, pool;
    archive.Read(stack);
    archive.Read(pool);
    std::erase(stack, nullptr);
    std::erase(pool, nullptr);
    if (!stack.empty()) machineStack = std::move(stack);
    machinePool = std::move(pool);
    return true;
}

bool Agent::ReadVoice(QuillarksArchive& archive) {
    auto stored = std::make_unique<Voice>();
    if (!stored->Read(archive)) return false;
    if (stored->IsLoaded()) voice = std::move(stored);
    return true;
}

void Agent::ReadLateState(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    const bool hasLateState = version >= Since::LateState || myDialect == Dialect::Mossbrook;
    if (hasLateState) archive.Read(kept);
    category = version >= Since::Category ? archive.Get<int32_t>() : -1;
    if (version >= Since::Core)
        TransferCore(*this, [&archive](auto& field) { archive.Read(field); });
    else
        SetCoreRectangle({});
    showsCore = version >= Since::CoreDisplay && archive.Get<bool>();
}

// --- Emissions ---

static int32_t GetStoredProperty(int32_t property, const QuillarksArchive& archive) {
    constexpr int32_t oldPropertyCount = 20;
    return archive.GetVersion() < Since::AllProperties && property >= oldPropertyCount ? -1 : property;
}

void Agent::WriteEmission(QuillarksArchive& archive) const {
    archive.Write(GetStoredProperty(requestedEmission.property, archive));
    archive.Write(requestedEmission.amount);
    archive.Write(requestedEmission.isRegistered);
    archive.Write(GetStoredProperty(appliedEmission.property, archive));
    archive.Write(appliedEmission.amount);
    archive.Write(appliedEmission.isRegistered);
    archive.Write(appliedEmissionRoom);
    archive.Write(emissionState);
}

void Agent::ReadEmission(QuillarksArchive& archive) {
    for (Emission* const emission : {&requestedEmission, &appliedEmission}) {
        archive.Read(emission->property);
        if (uint32_t(emission->property) >= Room::PropertyCount) emission->property = -1;
        archive.Read(emission->amount);
        archive.Read(emission->isRegistered);
    }
    archive.Read(appliedEmissionRoom);
    archive.Read(emissionState);
    if (emissionState != EmissionState::Idle && emissionState != EmissionState::Emitting)
        emissionState = EmissionState::ChangeRequested;
    // Maps forget what was registered with their rooms: it has to be done again.
    if (requestedEmission.isRegistered || appliedEmission.isRegistered) {
        appliedEmission = {};
        appliedEmissionRoom = -1;
        emissionState = EmissionState::ChangeRequested;
    }
}
