/*
 * Stores an agent in an archive and brings it back. One list of fields is walked by a writer, a
 * reader and a check for losses, so its order is the layout of the archive. What is no plain field
 * goes through pairs of writing and reading methods, which must handle the same values in the same
 * order. Fields that came later carry the version they came with. After the walk, Read mends or
 * derives what the stored values alone do not settle.
 */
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
#include "persistence/Since.h"
#include "persistence/StoredFields.h"
#include "script/machine/ZELKMachine.h"
#include "world/map/MapRecords.h"
#include "world/World.h"

// All that is stored of an agent, but for what its kind adds.
template <typename Self, typename Walk>
void Agent::ListFields(Self& agent, Walk& walk) {
    // The three walkers follow this order. A line that is moved or put in between shifts whatever
    // comes after it, so archives already written would be read wrongly; a new field needs the
    // version from which it is there.
    walk.Field(agent.uniqueId);
    walk.Field(agent.updateCount);
    walk.Field(agent.classifier);
    walk.Field(agent.attributes);
    walk.Field(agent.permissions);
    walk.Field(agent.movementStatus);
    // Not a plain field, because reading sets halted instead of garbage. It has to come before
    // WriteNature and ReadNature, which deal with halted itself.
    walk.Other(agent, &Agent::WriteGarbageMark, &Agent::ReadGarbageMark);
    walk.Field(agent.running);
    walk.Field(agent.inputMask);
    walk.Field(agent.timerCounter);
    walk.Field(agent.timerRate);
    walk.Field(agent.clickAction);
    walk.Field(agent.image);
    walk.Field(agent.carried);
    walk.Field(agent.carrier);
    walk.Field(agent.range);
    walk.Field(agent.unplaced);
    walk.Field(agent.showsBoundingBox);
    walk.Numbers(agent.boundingBoxColour);
    walk.Field(agent.pickUpPoints);
    walk.Field(agent.carryPoints);
    walk.Field(agent.position);
    walk.Field(agent.floatOffset);
    walk.Field(agent.velocity);
    walk.Field(agent.elasticity);
    walk.Field(agent.friction);
    walk.Field(agent.frictionFactor);
    walk.Field(agent.elasticityFactor);
    walk.Field(agent.aerodynamicFactor);
    walk.Field(agent.aerodynamics);
    walk.Field(agent.permeability);
    walk.Field(agent.gravity);
    walk.Field(agent.resting);
    walk.Detail(agent.onFloor, Since::FloorContact, true);
    walk.Field(agent.lastWall);
    walk.Field(agent.floatTarget);
    walk.Field(agent.floatDependents);
    // The third method belongs to the check for losses: it tells whether this agent holds
    // something that the older layout cannot take.
    walk.Other(agent, &Agent::WriteEmission, &Agent::ReadEmission, &Agent::EmitsNewProperty);
    walk.Field(agent.preciseHit);
    walk.Field(agent.clickIndex);
    walk.Field(agent.clickMessages);
    walk.Other(agent, &Agent::WriteScripts, &Agent::ReadScripts, &Agent::HoldsNewValues);
    walk.Other(agent, &Agent::WriteNature, &Agent::ReadNature);
    walk.Field(agent.width);
    walk.Field(agent.height);
    walk.Field(agent.hasDebugLines);
    walk.Field(agent.mirrored);
    walk.Field(agent.flipped, Since::Flipping);
    walk.Other(agent, &Agent::WriteSoundName, &Agent::ReadSoundName, &Agent::HasLongSoundName);
    walk.Field(agent.soundLoops);
    walk.Field(agent.previousWidth);
    walk.Field(agent.previousHeight);
    walk.Field(agent.motion, Since::Motion);
    // The version depends on the dialect: under Mossbrook the field counts as present from the
    // oldest archives on, elsewhere from LateState on.
    walk.Field(agent.kept, theDialect == Dialect::Mossbrook ? Since::Oldest : Since::LateState);
    // A category of -1 leaves the choice to the classifier.
    walk.Field(agent.category, Since::Category, -1);
    walk.Field(agent.coreWidth, Since::Core);
    walk.Field(agent.coreHeight, Since::Core);
    walk.Field(agent.corePosition, Since::Core);
    walk.Field(agent.coreRectangle, Since::Core);
    walk.Field(agent.showsCore, Since::CoreDisplay);
    walk.Field(agent.floatsWithCamera, Since::FloatingMark);
    walk.Field(agent.held, Since::HeldMark);
    walk.Field(agent.soundAttenuation, Since::LongSoundNames);
    walk.Field(agent.threat, Since::Threat);
    walk.Field(agent.soundRangeMultiple, Since::SoundRange, 1);
}

// The fields stand between two zeros. Read refuses the agent when the first is something else, and
// takes the last out without looking at it, so both are needed to keep the reader in step.
bool Agent::Write(QuillarksArchive& archive) const {
    archive.Write(int32_t(0));
    FieldWriter writer(archive);
    ListFields(*this, writer);
    archive.Write(int32_t(0));
    return true;
}

// Walks the same list as Write but needs no archive, so a field added to the list is asked about
// here as well.
bool Agent::NeedsExtendedFormat() const {
    FieldLosses losses;
    ListFields(*this, losses);
    return losses.any;
}

// Fails before any field is touched when the archive is too old or the leading number is not 0.
// Once the walk has begun, it returns true.
bool Agent::Read(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    if (version < Since::Oldest || archive.Get<int32_t>() != 0) return false;
    FieldReader reader(archive);
    ListFields(*this, reader);
    archive.Get<int32_t>();

    // Valid are -1 and the places of the stored messages. With three messages, 2 stays and 3
    // becomes -1.
    if (clickIndex < -1 || clickIndex >= int32_t(clickMessages.size())) clickIndex = -1;
    if (version < Since::Core) SetCoreRectangle({});
    // Older archives lack the mark, so it is worked out from the fields just read. This must wait
    // until the walk has filled the status, the attributes and the planes.
    if (version < Since::HeldMark) held = movementStatus == Carried && TestAttributes(Floatable) && GetPlane(0) >= 0;
    // The walk sets the status without telling the camera, so that is made up for here.
    if (movementStatus == Floating) GetMainCamera().AddFloatingAgent(selfHandle);
    // The walk filled the fields directly. Passing the values through their setters lets whatever
    // else the setters do happen too.
    SetCameraShy(TestAttributes(CameraShy) != 0);
    SetMirrored(mirrored);
    SetFlipped(flipped);
    return true;
}

// Nobody stores an agent that has left the world: whoever finds one in an archive takes it out again.
void Agent::WriteGarbageMark(QuillarksArchive& archive) const {
    archive.Write(garbage);
}

// Leaves garbage alone and halts the agent. ReadNature comes later in the list and keeps a halted
// that is already true, so the mark is not lost there.
void Agent::ReadGarbageMark(QuillarksArchive& archive) {
    if (archive.Get<bool>()) halted = true;
}

// --- Scripts and their values ---

void Agent::WriteScripts(QuillarksArchive& archive) const {
    archive.Write(machineStack);
    archive.Write(machinePool);
    archive.Write(ports);
    // The count goes first so that the reader knows how many values follow, even if its own
    // VariableCount is larger.
    archive.Write(VariableCount);
    for (const ZELKVar& variable : variables) archive.Write(variable);
    // A name that has died would come back as NULL.
    const auto isFound = [this](const auto& variable) { return IsFoundByName(variable); };
    // Counts with the same test that the loop below uses to skip. Count and pairs together must
    // look like the whole container, because ReadScripts reads namedVariables in one go.
    archive.WriteCount(size_t(std::ranges::count_if(namedVariables, isFound)));
    for (const auto& variable : namedVariables) {
        if (!isFound(variable)) continue;
        archive.Write(variable.first);
        archive.Write(variable.second);
    }
}

void Agent::ReadScripts(QuillarksArchive& archive) {
    ReadMachines(archive);
    archive.Read(ports);
    ports.SetOwner(selfHandle);
    // A negative count becomes 0 and the loop does not run. With 3 stored, the first three
    // variables are filled and the others keep what they had.
    const int32_t variableCount = std::clamp(archive.Get<int32_t>(), 0, VariableCount);
    for (int32_t number = 0; number < variableCount; ++number) archive.Read(variables[number]);
    // Older archives have nothing here; reading anyway would eat into the next field.
    if (archive.GetVersion() >= Since::NamedVariables) archive.Read(namedVariables);
}

// Before Since::Machines an archive held a single machine, which is read into the one the agent
// already has.
void Agent::ReadMachines(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Machines) return archive.Read(GetMachine());
    // The agent keeps its first machine until all others are there: it never is without one.
    std::vector<std::unique_ptr<ZELKMachine>> stack, pool;
    archive.Read(stack);
    archive.Read(pool);
    // Empty entries are dropped before the stack is tested, so a stack of nothing but nulls counts
    // as empty and the first machine stays.
    std::erase(stack, nullptr);
    std::erase(pool, nullptr);
    if (!stack.empty()) machineStack = std::move(stack);
    machinePool = std::move(pool);
}

bool Agent::HoldsNewValues() const {
    return NeedsNewerArchive(machineStack) || NeedsNewerArchive(machinePool) || NeedsNewerArchive(variables) ||
           NeedsNewerArchive(namedVariables);
}

// --- Genomes, kind and voice ---

void Agent::WriteNature(QuillarksArchive& archive) const {
    static const Voice silence;  // of agents that have never spoken
    // An agent without slots stores an empty list, and ReadNature then makes no slots for it. The
    // voice below is written in either case, to keep the layout the same.
    archive.Write(genomeSlots ? genomeSlots->GetAll() : std::vector<std::string>());
    archive.Write(kindFlags);
    archive.Write(voice ? *voice : silence);
    archive.Write(halted);
}

void Agent::ReadNature(QuillarksArchive& archive) {
    if (auto monikers = archive.Get<std::vector<std::string>>(); !monikers.empty()) {
        // The genome files are brought back before the slots are restored. The loop must also come
        // first because Restore takes the list away. Empty monikers stand for no file and are
        // passed over.
        if (theWorld && theWorld->IsReading())
            for (const std::string& moniker : monikers)
                if (!moniker.empty()) World::BringBackFile(GetGenomeFile(moniker));
        GetGenomeSlots().Restore(std::move(monikers));
    }
    // The flags are not taken over from the archive; they merely tell whether the agent had a
    // kind. One without is halted below.
    const bool hasKind = archive.Get<uint32_t>() != 0;
    auto stored = std::make_unique<Voice>();
    archive.Read(*stored);
    if (stored->IsLoaded()) voice = std::move(stored);
    // The archive must be asked first: if halted stood in front and were true, the stored value
    // would stay unread and the fields after it would shift.
    halted = archive.Get<bool>() || halted || !hasKind;
}

// --- Sound ---

void Agent::WriteSoundName(QuillarksArchive& archive) const {
    // Older archives hold a 32-bit token in place of the name, which has room for four letters.
    if (archive.GetVersion() >= Since::LongSoundNames)
        archive.Write(soundName);
    else
        archive.Write(MakeSoundToken(soundName));
}

void Agent::ReadSoundName(QuillarksArchive& archive) {
    if (archive.GetVersion() >= Since::LongSoundNames)
        archive.Read(soundName);
    else
        soundName = GetSoundName(archive.Get<uint32_t>());
}

// A name of four letters still fits the token, one of five does not.
bool Agent::HasLongSoundName() const {
    constexpr size_t longestOldName = 4;
    return soundName.size() > longestOldName;
}

// --- Emissions ---

static constexpr int32_t oldPropertyCount = 20;

// For older archives, 19 is stored as it is and 20 becomes -1, which EmitProperty takes as nothing
// to emit.
static int32_t GetStoredProperty(int32_t property, const QuillarksArchive& archive) {
    return archive.GetVersion() < Since::AllProperties && property >= oldPropertyCount ? -1 : property;
}

// The serial of the room is not stored, so a registered emission cannot be matched with its room
// after loading; ReadEmission has it made anew.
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

// The larger of the two decides, as one new property is enough and -1 cannot win over a real one.
bool Agent::EmitsNewProperty() const {
    return std::max(requestedEmission.property, appliedEmission.property) >= oldPropertyCount;
}

void Agent::ReadEmission(QuillarksArchive& archive) {
    for (Emission* const emission : {&requestedEmission, &appliedEmission}) {
        archive.Read(emission->property);
        // As an unsigned number -1 is 4294967295, so one comparison catches negative and too large
        // values alike.
        if (uint32_t(emission->property) >= Room::PropertyCount) emission->property = -1;
        archive.Read(emission->amount);
        archive.Read(emission->isRegistered);
    }
    archive.Read(appliedEmissionRoom);
    archive.Read(emissionState);
    // An unknown state turns into a request, and the next EmitProperty settles it from
    // requestedEmission.
    if (emissionState != EmissionState::Idle && emissionState != EmissionState::Emitting)
        emissionState = EmissionState::ChangeRequested;
    // Maps forget what was registered with their rooms: it has to be done again.
    if (requestedEmission.isRegistered || appliedEmission.isRegistered) {
        // Forgotten, not revoked: revoking would subtract an amount that the room no longer has.
        appliedEmission = {};
        appliedEmissionRoom = -1;
        emissionState = EmissionState::ChangeRequested;
    }
}
