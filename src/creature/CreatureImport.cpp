#include "creature/CreatureImport.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

#include "agents/AgentTransfer.h"
#include "agents/manager/AgentManager.h"
#include "common/Catalogue.h"
#include "common/Dialect.h"
#include "common/FlightRecorder.h"
#include "common/pray/PrayFile.h"
#include "common/pray/PrayManager.h"
#include "creature/Creature.h"
#include "creature/CreatureFile.h"
#include "creature/genome/Genome.h"
#include "creature/genome/GenomeSlots.h"
#include "creature/genome/Moniker.h"
#include "display/galleries/MadeImages.h"
#include "display/galleries/SafeImageConvert.h"
#include "display/images/SpriteFileReader.h"
#include "platform/Files.h"
#include "world/World.h"

namespace {

class OtherDialect : public BasicException {
  public:
    using BasicException::BasicException;
};

bool IsSoundIn(Dialect dialect, const std::string& bytes) {
    const Dialect ours = std::exchange(theDialect, dialect);
    bool isSound = true;
    try {
        DiscardAgent(ReadAgent(bytes, QuillarksArchive::CloneAlone, CreatureLoad::MostBytesOfArchive));
    } catch (const std::exception&) {
        isSound = false;
    }
    theDialect = ours;
    return isSound;
}

// Games of other dialects store their creatures in another form.
AgentHandle ReadCreatureOfOurDialect(const std::string& bytes) {
    try {
        return ReadAgent(bytes, QuillarksArchive::CloneAlone, CreatureLoad::MostBytesOfArchive);
    } catch (const BasicException&) {
        for (const Dialect dialect : {Dialect::Standard, Dialect::Mossbrook, Dialect::Brinelings})
            if (dialect != theDialect && IsSoundIn(dialect, bytes))
                throw OtherDialect("The creature comes from a game of another dialect");
        throw;
    }
}

// What a package says about its creature. Making one changes nothing.
class Arrival {
  public:
    Arrival(const std::string& name, const std::string& package);

    bool IsItself() const { return isItself; }
    bool IsWarp() const { return isWarp; }
    // Not in the world yet.
    AgentHandle ReadCreature() const;
    // These write files, and throw when that fails.
    void KeepGenomes(GenomeSlots& slots) const;
    void KeepPhotos();
    void CloneGenomes(GenomeSlots& slots) const;
    // Before the creature is in the world: of one that lives here, no other past is taken.
    void JoinHistories() const;
    void RecordArrival() const;

  private:
    struct GenomeOnBoard {
        CreatureHistory history;
        PrayChunkPtr genes;
    };

    void LoadPhotos();
    bool IsNameFree(const GenomeOnBoard& genome) const;
    const GenomeOnBoard& Find(const std::string& moniker) const;

    std::string package;
    CreatureChunks chunks;
    bool isWarp;
    bool isItself = true;
    std::vector<GenomeOnBoard> genomes;
    std::map<std::string, PrayChunkPtr> photos;  // of the creature's own life
    CreatureLoad load;                           // what of this it has brought
};

Arrival::Arrival(const std::string& name, const std::string& package)
    : package(package),
      chunks(name, GetPrayManager().GetChunkType(name)),
      isWarp(package.ends_with(".warp")),
      load(PrayManager::GetLargestChunk(package)) {
    PrayManager& packages = GetPrayManager();
    for (CreatureHistory& history : ReadHistories(*packages.GetChunk(chunks.GetHistories(), package))) {
        const std::string chunk = chunks.GetGenome(history.moniker);
        if (packages.CheckChunk(chunk) == PrayManager::Missing)
            throw BasicException("One or more genetics files required are missing from the PRAY maps.");
        load.AddGenome();
        const GenomeOnBoard& genome =
            genomes.emplace_back(GenomeOnBoard{std::move(history), packages.GetChunk(chunk, package)});
        load.AddChunk(*genome.genes);
        Genome::Parse(*genome.genes, genome.history.moniker);
        isItself = isItself && IsNameFree(genome) &&
                   theWorld->GetHistories().AcceptHistory(genome.history.moniker, genome.history, false);
    }
    if (genomes.empty()) throw BasicException("A creature file names no genome");
    LoadPhotos();
    // Only scripts read the tags, but a damaged package is a damaged package.
    packages.GetChunk(chunks.GetMain(), package);
    if (!isWarp && theWorld->gameVariables.GetInteger("engine_clone_upon_import") == 1) isItself = false;
}

void Arrival::LoadPhotos() {
    PrayManager& packages = GetPrayManager();
    for (const LifeEvent& event : genomes.front().history.events) {
        const std::string chunk = chunks.GetPhoto(event.photo);
        if (event.photo.empty() || photos.contains(event.photo) || packages.CheckChunk(chunk) == PrayManager::Missing)
            continue;
        load.AddChunk(*(photos[event.photo] = packages.GetChunk(chunk, package)));
    }
}

// The creature must not take over a genome of the game itself, nor what this world has of her own in another form.
// Other worlds may have anything under her name.
bool Arrival::IsNameFree(const GenomeOnBoard& genome) const {
    const std::string& moniker = genome.history.moniker;
    if (!IsMoniker(moniker)) return !platform::GetFileInfo(GenomeFilePath(moniker));
    const auto genes = platform::ReadWholeFile(World::FindOwnCopy(GetGenomeFile(moniker)));
    return !genes || *genes == *genome.genes;
}

const Arrival::GenomeOnBoard& Arrival::Find(const std::string& moniker) const {
    const auto found =
        std::ranges::find(genomes, moniker, [](const GenomeOnBoard& genome) { return genome.history.moniker; });
    if (found == genomes.end()) throw BasicException("A creature file lacks the genome " + moniker);
    return *found;
}

AgentHandle Arrival::ReadCreature() const {
    const AgentHandle creature = ReadCreatureOfOurDialect(*GetPrayManager().GetChunk(chunks.GetCreature(), package));
    try {
        const std::vector<std::string>& monikers = creature.AsCreature().GetGenomeSlots().GetAll();
        if (monikers.empty() || monikers[0].empty()) throw BasicException("A creature file has no creature");
        for (const std::string& moniker : monikers)
            if (!moniker.empty()) Find(moniker);
    } catch (...) {
        DiscardAgent(creature);
        throw;
    }
    return creature;
}

void Arrival::KeepGenomes(GenomeSlots& slots) const {
    // Whoever goes gives up the files of his genomes. As long as these are not his own, he has none.
    const std::vector<std::string> monikers = slots.GetAll();
    slots.Restore({});
    std::vector<FilePath> written;
    for (const auto& [history, genes] : genomes) {
        FilePath file = GetGenomeFile(history.moniker);
        // What another world has left there may go with that one, and may be another genome.
        if (file.Exists() && (!theWorld->HasGivenUp(file) || platform::ReadWholeFile(file.GetFullPath()) != *genes))
            file = FilePath(file.GetName(), GeneticsDirectory, true);
        const std::string path = file.GetPathForNewFile();
        if (!platform::WriteWholeFile(path, *genes)) {
            for (const FilePath& useless : written) theWorld->MarkFileForAttic(useless);
            throw BasicException("Cannot write " + path);
        }
        theWorld->RecordCreatedFile(file);
        written.push_back(std::move(file));
    }
    slots.Restore(monikers);
}

void Arrival::CloneGenomes(GenomeSlots& slots) const {
    const std::vector<std::string> originals = slots.GetAll();
    // The files of the originals are not ours to give up.
    slots.Restore({});
    for (int32_t slot = 0; slot < int32_t(originals.size()); ++slot) {
        const std::string& original = originals[size_t(slot)];
        if (original.empty()) continue;
        const GenomeOnBoard& genome = Find(original);
        slots.AddClone(slot, Genome::Parse(*genome.genes, original));
        CreatureHistory& history = theWorld->GetHistories().GetHistory(slots.Get(slot));
        history.sex = genome.history.sex;
        history.variant = genome.history.variant;
    }
}

void Arrival::JoinHistories() const {
    for (const auto& [history, genes] : genomes)
        if (!theWorld->GetHistories().AcceptHistory(history.moniker, history, true))
            throw BasicException("The world has another history of " + history.moniker);
}

void Arrival::RecordArrival() const {
    for (const auto& [history, genes] : genomes)
        theWorld->GetHistories()
            .GetHistory(history.moniker)
            .AddEvent(isWarp ? LifeEvent::WarpedIn : LifeEvent::Imported);
}

// Packages do not say in which of the two forms a photograph was taken.
const char* GetPhotoExtension(const std::string& image) {
    const SpriteFileReader reader({reinterpret_cast<const uint8_t*>(image.data()), image.size()});
    return reader.GetFlags() & SpriteHasPngData ? ".s32" : ".s16";
}

// Another picture may have the name: then the next one that is free. Who is on a photograph together keeps one file.
std::string FindPhotoName(const std::string& photo, const std::string& nameHere, const std::string& image) {
    const auto isImage = [&](const FilePath& file) { return platform::ReadWholeFile(World::FindImage(file)) == image; };
    // It may have got another one on its journey, while scripts remember the old one.
    if (!nameHere.empty() && isImage(FilePath(nameHere + ".s16", ImagesDirectory))) return nameHere;
    std::string name = photo;
    for (int number = 2;; ++number) {
        const FilePath known(name + ".s16", ImagesDirectory);
        if (!known.Exists() || isImage(known)) return name;
        name = std::to_string(number) + " " + photo;
    }
}

// One that is here already stays. But another world's may go with that one.
void Arrival::KeepPhotos() {
    std::vector<LifeEvent>& events = genomes.front().history.events;
    const std::vector<LifeEvent> before = events;
    const CreatureHistory* const history = theWorld->GetHistories().FindHistory(genomes.front().history.moniker);
    for (const auto& [photo, image] : photos) {
        const auto event = size_t(std::ranges::find(before, photo, &LifeEvent::photo) - before.begin());
        const bool isKnown = history && event < history->events.size();
        const std::string name = FindPhotoName(photo, isKnown ? history->events[event].photo : "", *image);
        for (size_t i = 0; i < events.size(); ++i)
            if (before[i].photo == photo) events[i].photo = name;
        const FilePath known(name + ".s16", ImagesDirectory);
        if (known.Exists() && (theWorld->GetHistories().IsShown(name) || !IsMadeImage(known.GetFullPath()))) continue;
        const FilePath file(name + GetPhotoExtension(*image), ImagesDirectory, true);
        const std::string path = file.GetPathForNewFile();
        if (!platform::WriteWholeFile(path, *image, platform::Flush::Later))
            throw BasicException("Cannot write " + path);
        SafeImageConvert(path);
        theWorld->RecordCreatedFile(file);
    }
}

// Empty when the manager knows no such creature.
std::string FindPackage(const std::string& name) {
    PrayManager& packages = GetPrayManager();
    const std::string creature = name + ".creature";
    packages.UpdatePackageOf(creature);
    if (packages.CheckChunk(creature) == PrayManager::Missing || packages.CheckChunk(name) == PrayManager::Missing)
        return {};
    return packages.GetChunkParentFile(creature);
}

// For everything that reads the package. False when that fails; one that is damaged has been set aside then.
template <typename Read>
bool ReadPackage(const std::string& package, Read read) {
    std::string violation;
    try {
        read();
        return true;
    } catch (const Catalogue::Err& error) {
        // The game lacks a text that creatures need. The package waits for it.
        FlightRecorder::Log(FlightRecorder::Trouble, "Couldn't read %s: %s", package, error.what());
        return false;
    } catch (const OtherDialect& error) {
        FlightRecorder::Log(FlightRecorder::Trouble, "Couldn't read %s: %s", package, error.what());
        return false;
    } catch (const BasicException& error) {
        violation = error.what();
    } catch (const PrayException& error) {
        violation = error.what();
    }
    QuarantinePrayFile(package, violation);
    return false;
}

// With files of its own.
void EnterWorld(Arrival& arrival, const AgentHandle& creature) {
    if (arrival.IsItself()) {
        arrival.KeepGenomes(creature.AsAgent().GetGenomeSlots());
        arrival.KeepPhotos();
    } else {
        arrival.CloneGenomes(creature.AsAgent().GetGenomeSlots());
    }
    LayDownAgent(creature);
    if (creature.IsSkeletalCreature()) creature.AsAgent().unplaced = true;
    creature.AsCreature().RebuildFromGenome();
    // Scripts hide who leaves. Nobody in another world would know of it.
    creature.AsAgent().Show();
    if (arrival.IsItself()) arrival.JoinHistories();
    GetAgentManager().RegisterAgent(creature);
    if (arrival.IsItself()) arrival.RecordArrival();
}

}  // namespace

CreatureImport::Result CreatureImport::Ask(const std::string& name) {
    const std::string package = FindPackage(name);
    if (package.empty()) return NotFound;
    Result result = Failed;
    ReadPackage(package, [&] { result = Arrival(name, package).IsItself() ? AsItself : AsClone; });
    return result;
}

CreatureImport::Result CreatureImport::Run(const std::string& name, bool keepsPackage, AgentHandle& creature) {
    creature.Clear();
    const std::string package = FindPackage(name);
    if (package.empty()) return NotFound;
    std::optional<Arrival> arrival;
    AgentHandle arrived;
    const bool isSound = ReadPackage(package, [&] {
        arrival.emplace(name, package);
        arrived = arrival->ReadCreature();
    });
    if (!isSound) return Failed;
    // Should the world not be saved any more, the creature is there again.
    const bool leavesPackage = arrival->IsWarp() || !keepsPackage;
    const std::string inPorch = leavesPackage ? theWorld->MoveToPorch(package) : std::string();
    if (arrival->IsWarp() && inPorch.empty()) {
        // From where it lies, it would bring the creature once more.
        DiscardAgent(arrived);
        return Failed;
    }
    try {
        EnterWorld(*arrival, arrived);
    } catch (const std::exception& error) {
        // The package is not to blame: the creature waits in it.
        FlightRecorder::Log(FlightRecorder::Trouble, "Couldn't import %s: %s", name, error.what());
        GetAgentManager().KillAgent(arrived);
        if (!inPorch.empty()) theWorld->ReturnFromPorch(inPorch, package);
        return Failed;
    }
    if (!inPorch.empty()) theWorld->WelcomeGuest(inPorch, arrived.AsCreature().GetMoniker());
    creature = arrived;
    return arrival->IsItself() ? AsItself : AsClone;
}
