/*
 * Builds a creature from a genome, ticks its faculties and answers what they ask about drives, IT
 * and chemical loci. The full constructor creates the faculties and takes over the genome;
 * CompleteConstruction must follow, which attaches them, initialises them and lets them read their
 * genes. After that, Update runs the agent's own tick and then, on one tick in four, the faculties
 * in array order. Scripts started on the way can end the creature or IT, so handles are tested
 * again after such calls.
 */
#include "creature/Creature.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <utility>

#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "app/input/KeyState.h"
#include "common/AuthorSettings.h"
#include "common/ErrorReport.h"
#include "creature/brain/Brain.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/chemistry/Loci.h"
#include "creature/CreatureMonitor.h"
#include "creature/faculties/ExpressiveFaculty.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/faculties/MotorFaculty.h"
#include "creature/faculties/MusicFaculty.h"
#include "creature/faculties/ReproductiveFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "creature/genome/Genome.h"
#include "creature/genome/GenomeSlots.h"
#include "creature/histories/CreatureHistories.h"
#include "creature/language/LinguisticFaculty.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

// Spreads the work of the creatures over the ticks: five made in a row get the phases 0, 1, 2, 3
// and 0.
constexpr uint32_t phaseCount = 4;
constexpr uint64_t longestMonitorPause = 60000;  // in milliseconds
constexpr size_t shortMonikerLength = 32;

}  // namespace

Creature::Creature() : updatePhase(nextUpdatePhase) {
    nextUpdatePhase = (nextUpdatePhase + 1) % phaseCount;
    ++liveCreatureCount;
    // The flag is added to those the base class has set, and only when the base class has left no
    // error behind.
    if (constructionError.empty()) kindFlags |= CreatureKind;
}

// Delegates to the default constructor first. The object then counts as constructed, so if the
// body below throws, the destructor still runs and liveCreatureCount stays balanced.
Creature::Creature(int32_t family, const AgentHandle& geneAgent, int32_t geneSlot, int32_t sex, int32_t variant)
    : Creature() {
    // The getters cast by index without a check, so the type made here must be the one that the
    // getter of the same id names.
    faculties[Faculty::SensoryId] = std::make_unique<SensoryFaculty>();
    faculties[Faculty::BrainId] = std::make_unique<Brain>();
    faculties[Faculty::MotorId] = std::make_unique<MotorFaculty>();
    faculties[Faculty::LinguisticId] = std::make_unique<LinguisticFaculty>();
    faculties[Faculty::BiochemistryId] = std::make_unique<Biochemistry>();
    faculties[Faculty::ReproductiveId] = std::make_unique<ReproductiveFaculty>();
    faculties[Faculty::ExpressiveId] = std::make_unique<ExpressiveFaculty>();
    faculties[Faculty::MusicId] = std::make_unique<MusicFaculty>();
    faculties[Faculty::LifeId] = std::make_unique<LifeFaculty>();
    // The brain works on the concentrations that the chemistry holds. Whoever replaces either
    // faculty has to repeat this, as ReadFaculties does.
    GetBrain().SetChemicals(GetBiochemistry().GetConcentrations());

    LifeFaculty& life = GetLifeFaculty();
    life.sex = sex;
    life.variant = variant;
    // The genome has to be in slot 0 before it is opened below, for that is the slot the
    // constructor of Genome is told to read.
    GetGenomeSlots().Move(0, geneAgent.AsAgent().GetGenomeSlots(), geneSlot);
    const Genome genome(GetGenomeSlots(), 0, sex, uint8_t(life.GetStage()), variant);
    // The sex is taken from the genome and not from the argument, since 0 there only asks for a
    // random one. One is added to the genus, so genus 0 is classified as 1.
    classifier = Classifier(family, genome.GetGenus() + 1, genome.GetSex());
    CreatureHistory& history = theWorld->GetHistories().GetHistory(genome.GetMoniker());
    history.sex = genome.GetSex();
    history.variant = variant;
}

Creature::~Creature() {
    --liveCreatureCount;
}

// Lets no exception out. A failure ends the remaining steps and stays behind as text, while a
// genome that cannot be read only sets the text and the steps go on.
void Creature::CompleteConstruction() {
    try {
        // All of them, before one can fail: the creature lives on without what is missing.
        for (const auto& faculty : faculties) faculty->AttachToCreature(*this, *this);
        // A second loop, so that a faculty can already reach the attached others through the
        // creature while it initialises itself.
        for (const auto& faculty : faculties) faculty->Init();
        if (!ReadFromGenome())
            constructionError = BuildErrorMessage("creature_error", 0, "Creature::Creature", GetMoniker());
        GetSensoryFaculty().SizeToFriendOrFoeLobe();
    } catch (const BasicException& exception) {
        constructionError = exception.what();
    } catch (...) {
        constructionError = "NLE0012: Unknown exception caught in creature constructor";
    }
}

void Creature::MakeGarbage() {
    ForgetOthers();
    CompoundAgent::MakeGarbage();
}

// The slots can be empty here: the default constructor makes no faculties, and a failed read from
// an archive can leave some of them out.
void Creature::ForgetOthers() {
    CloseMonitor();
    for (const auto& faculty : faculties)
        if (faculty) faculty->ClearAgentReferences();
    itAgent.Clear();
}

// --- Its faculties ---

Brain& Creature::GetBrain() const {
    // Neither the slot nor the type is checked, here and in the getters below. They may be called
    // only once the full constructor or ReadFaculties has filled the slots.
    return static_cast<Brain&>(*faculties[Faculty::BrainId]);
}
Biochemistry& Creature::GetBiochemistry() const {
    return static_cast<Biochemistry&>(*faculties[Faculty::BiochemistryId]);
}
LifeFaculty& Creature::GetLifeFaculty() const {
    return static_cast<LifeFaculty&>(*faculties[Faculty::LifeId]);
}
LinguisticFaculty& Creature::GetLinguisticFaculty() const {
    return static_cast<LinguisticFaculty&>(*faculties[Faculty::LinguisticId]);
}
SensoryFaculty& Creature::GetSensoryFaculty() const {
    return static_cast<SensoryFaculty&>(*faculties[Faculty::SensoryId]);
}
MotorFaculty& Creature::GetMotorFaculty() const {
    return static_cast<MotorFaculty&>(*faculties[Faculty::MotorId]);
}
ReproductiveFaculty& Creature::GetReproductiveFaculty() const {
    return static_cast<ReproductiveFaculty&>(*faculties[Faculty::ReproductiveId]);
}
MusicFaculty& Creature::GetMusicFaculty() const {
    return static_cast<MusicFaculty&>(*faculties[Faculty::MusicId]);
}
// Gives one open genome to all faculties in turn, then reads the names of the parents itself. On
// failure it shows the error and returns false; what was read until then stays in place.
bool Creature::ReadFromGenome() {
    const LifeFaculty& life = GetLifeFaculty();
    try {
        Genome genome(GetGenomeSlots(), 0, life.sex, uint8_t(life.GetStage()), life.variant);
        for (const auto& faculty : faculties) faculty->ReadFromGenome(genome);
        // The faculties have moved the reading position, so the search for the genus gene has to
        // start over.
        genome.Rewind();
        // If there are several such genes, the last one read decides.
        while (genome.FindGene(CreatureGene, GenusGene, CreatureGeneSubtypeCount)) {
            genome.ReadByte();
            for (std::string* const parent : {&motherMoniker, &fatherMoniker}) {
                std::string moniker;
                // The field has a fixed length. Going through c_str below cuts it at the first
                // zero byte, so "ab" followed by zeros becomes a string of two characters that
                // compares equal to a plain "ab".
                for (size_t i = 0; i < parentMonikerLength; ++i) moniker += char(genome.ReadByte());
                *parent = moniker.c_str();
            }
        }
    } catch (const Genome::GenomeException& exception) {
        ShowExceptionError(exception, "Creature::ReadFromGenome");
        return false;
    }
    return true;
}

// Never gives null: the first faculty that knows the locus wins, then come the creature's own
// loci, and all else leads to invalidLocus. Callers can thus read and write through the result
// without a test.
float* Creature::GetLocusAddress(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) {
    for (const auto& faculty : faculties)
        if (float* const address = faculty->GetLocusAddress(kind, organ, tissue, locus)) return address;

    if (organ != Locus::CreatureOrgan || locus < 0) return &invalidLocus;
    if (tissue == Locus::Drives && size_t(locus) < drives.size()) return &drives[size_t(locus)];
    if (tissue == Locus::Circulatory && size_t(locus) < floatingLoci.size()) return &floatingLoci[size_t(locus)];
    // Receptors do not get these three. An emitter that asks for locus 5 gets roomLocus, while a
    // receptor with the same numbers gets invalidLocus.
    if (tissue == Locus::Sensorimotor && kind != ChemicallyActive::ReceptorLocus) {
        if (locus == 0) return &constantLocus;
        if (locus == 5) return &roomLocus;
        if (locus == 9) return &bodyLocus;
    }
    return &invalidLocus;
}

// --- Once a tick ---

void Creature::Update() {
    // A copy on the stack, because the scripts in the base tick may end this creature. It can be
    // asked afterwards without a look at the members.
    const AgentHandle self = selfHandle;
    try {
        CompoundAgent::Update();
    } catch (const std::exception& error) {
        ReportError(error, "Creature::Update");
    }
    if (self.IsValid()) UpdateFaculties();
}

// Both callers share the flag: an error from the base tick also silences later ones from the
// faculties.
void Creature::ReportError(const std::exception& error, const char* source) {
    if (!std::exchange(hasReportedError, true)) ShowExceptionError(error, source);
}

void Creature::UpdateFaculties() {
    // With updateCount 10 the remainder is 2, so creatures of phase 2 go on. The cast keeps the
    // remainder from being negative should the count ever be.
    if (uint32_t(updateCount) % phaseCount != updatePhase) return;
    // Comes before the test for death, so that the monitor of a dead creature is closed too.
    if (monitor && SDL_GetTicks() - monitor->GetLastUse() > longestMonitorPause) CloseMonitor();
    if (GetLifeFaculty().IsDead()) return;
    constantLocus = 1;  // whatever a script or an archive has made of it
    // Without IT the old point stays, for it may be a goal that was set while following a smell.
    if (const Agent* const it = GetItAgent().Get()) itFootPoint = Vector2(it->GetFootPoint());

    // What they start may end the creature.
    const AgentHandle self = selfHandle;
    for (const auto& faculty : faculties) {
        // One that fails must not keep the others from their work: life itself is the last.
        try {
            if (faculty->active) faculty->Update();
        } catch (const std::exception& error) {
            ReportError(error, "Creature::UpdateFaculties");
        }
        // Also reached after an exception, since a faculty can end the creature and fail
        // afterwards. The loop must not go on in either case.
        if (!self.IsValid()) return;
    }
    // Set to 0 first, so that nothing from an earlier room can stay. The creature's own emission
    // is left out, or it would take itself for company.
    roomLocus = 0;
    theWorld->GetMap().ReadPropertyWithoutOwnEmission(GetRoom(), GetEmittedProperty(), GetEmissionAmount(), roomLocus);
}

// --- Who it is ---

std::string Creature::GetMoniker() const {
    return genomeSlots ? genomeSlots->Get(0) : std::string();
}

// A shorter moniker is returned whole, and an empty one stays empty.
std::string Creature::GetShortMoniker() const {
    return GetMoniker().substr(0, shortMonikerLength);
}

// Gives nothing for a creature that the music does not count. The drive index 10 is below
// DriveCount, so the level is never the -1 for unknown drives.
std::optional<MusicInfluence> Creature::GetMusicInfluence() const {
    constexpr uint32_t fear = 10;
    const MusicFaculty& music = GetMusicFaculty();
    if (!music.CountsAsTovi()) return {};
    return MusicInfluence{music.GetMood(), GetDriveLevel(fear),
                          GetBiochemistry().GetConcentration(Biochemistry::LifeChemical)};
}

void Creature::Speak(const std::string& text) {
    GetLinguisticFaculty().SpeakSentence(text);
}

void Creature::LearnNewName(int32_t category, const std::string& oldName, const std::string& newName) {
    LinguisticFaculty& language = GetLinguisticFaculty();
    // The range is tested before the word is fetched, so a category outside the noun table changes
    // nothing.
    if (category >= 0 && category < language.GetWordCount(LinguisticFaculty::Noun) &&
        language.GetWord(LinguisticFaculty::Noun, category).word == oldName)
        language.LearnWord(LinguisticFaculty::Noun, category, newName, true);
}

// --- IT ---

void Creature::SetItAgent(const AgentHandle& agent) {
    itAgent = agent;
    if (const Agent* const it = itAgent.Get()) itFootPoint = Vector2(it->GetFootPoint());
}

// A handle whose agent has gone becomes an empty one, so callers need to know only one form of
// having no IT.
AgentHandle Creature::GetItAgent() const {
    return itAgent.IsValid() ? itAgent : AgentHandle();
}

bool Creature::IsTouchingIt() {
    const AgentHandle it = GetItAgent();
    if (itIgnored || !it.IsValid()) return false;
    return OverlapsRect(it.AsAgent().GetAreaInWorld());
}

// Not the same as touching: when IT is ignored, IsTouchingIt says false and this says true, so
// nobody walks towards something that does not matter.
bool Creature::CanReachIt() {
    return itIgnored || !GetItAgent().IsValid() || IsTouchingIt();
}

// The position in categoryLinks is the number of the property: with links 7, 4, 9 and attention 4
// the result is 1. A negative attention is refused even if an entry in the links should equal it.
int32_t Creature::GetSoughtSmell() const {
    const int32_t category = GetMotorFaculty().attention;
    const auto& links = GetAgentManager().categoryLinks;
    const auto found = std::ranges::find(links, category);
    return category < 0 || found == links.end() ? -1 : int32_t(found - links.begin());
}

// With an emission of 0.5, the factor -1 adds -0.5 to the room and the factor 1 adds 0.5 again.
// Outside the rooms, or with a property that is not navigable, both calls do nothing.
void Creature::ChangeOwnSmell(float factor) const {
    if (GetRoom() >= 0 && Map::IsNavigableProperty(GetEmittedProperty()))
        theWorld->GetMap().EmitNavigableProperty(GetRoom(), GetEmittedProperty(), factor * GetEmissionAmount());
}

// --- The body ---

void Creature::MoveDownFoot(Vector2 place) {
    // The place is the middle of the lower edge, but MoveTo wants the upper left corner. For a
    // body 40 wide and 60 high, (100, 200) becomes (80, 140).
    MoveTo({place.x - width / 2, place.y - height});
}

bool Creature::TestDownFoot(Vector2 place, bool force) const {
    // Must convert just as MoveDownFoot does, or another place would be tested than the one moved
    // to.
    return TestPosition({place.x - width / 2, place.y - height}, force);
}

bool Creature::PrepareForLifeStage(int32_t stage) {
    CallScript(ScriptEvent::CreatureAgeing, ZELKVar(stage), ZELKVar());
    return true;
}

// The world says what happens when the hand wants to pick a creature up: it does, or it takes the creature's hand.
void Creature::HandlePickup(const Message& message) {
    const bool isPointer = message.from.IsAgent() && message.from.GetAgent().IsPointerAgent();
    bool isOwnAnswer = false;
    // Messages from others than the pointer count as status 0 and, like unknown values, lead to
    // the ordinary pickup.
    switch (isPointer ? theAuthorSettings.myCreaturePickupStatus : 0) {
        case 1:
            isOwnAnswer = true;
            break;
        case 2:
            isOwnAnswer = !IsShiftDown();
            break;
        case 3:
            // With Shift held, those that count as Tovi are picked up and the others still give
            // their own answer. Without Shift all of them do.
            isOwnAnswer = !IsShiftDown() || !GetMusicFaculty().CountsAsTovi();
            break;
        default:
            break;
    }
    isOwnAnswer ? HandleCreaturePickup(message) : CompoundAgent::HandlePickup(message);
}

// --- Its observer ---

void Creature::OpenMonitor() {
    if (!monitor) {
        monitor = std::make_unique<CreatureMonitor>();
        AttachMonitor(monitor.get());
    }
    monitor->Touch();
}

void Creature::CloseMonitor() {
    if (!monitor) return;
    // The faculties and the brain hold plain pointers to the monitor, so these are cleared before
    // it is destroyed.
    AttachMonitor(nullptr);
    monitor.reset();
}

void Creature::AttachMonitor(CreatureMonitor* newMonitor) {
    for (const auto& faculty : faculties)
        if (faculty) faculty->monitor = newMonitor;
    if (faculties[Faculty::BrainId]) GetBrain().SetMonitorSink(newMonitor);
}
