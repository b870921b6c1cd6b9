/*
 * Appends a creature with its genomes, histories, photographs and tags to a package and then takes
 * it out of the world. Run refuses early if a genome is already on disk, frees the creature from
 * its links, and prepares the histories as they will be after the departure. All chunks then go
 * through a GrowingPackage, which undoes the file if a step fails. Only after the package is
 * complete does the world get the new histories and lose the creature.
 */
#include "creature/CreatureExport.h"

#include <cstdio>
#include <iostream>
#include <memory>
#include <optional>
#include <utility>

#include "agents/AgentTransfer.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "common/File.h"
#include "common/FlightRecorder.h"
#include "common/pray/PrayFile.h"
#include "common/pray/PrayManager.h"
#include "creature/Creature.h"
#include "creature/CreatureFile.h"
#include "creature/genome/GenomeSlots.h"
#include "creature/genome/Moniker.h"
#include "network/ModuleInterface.h"
#include "network/NetManager.h"
#include "persistence/FilePath.h"
#include "platform/Files.h"
#include "platform/LateWrites.h"
#include "script/machine/ZELKMachine.h"
#include "world/World.h"

namespace {

// The package becomes what it was, unless all that was appended is on disk. A new one has its name only then: the name
// of the creature would be taken by half of it.
class GrowingPackage {
  public:
    // The members are set in the order of their declaration: the path depends on whether the file
    // existed before. The parameter hides the member, hence this->wantedPath for the resolved
    // form.
    GrowingPackage(const std::string& wantedPath, bool isWarp)
        : isWarp(isWarp),
          wantedPath(platform::ResolvePath(wantedPath)),
          before(platform::GetFileInfo(wantedPath)),
          path(before ? this->wantedPath : platform::MakeUnfinishedPath(this->wantedPath)) {}
    ~GrowingPackage() {
        if (isComplete) return;
        FlightRecorder::Log(FlightRecorder::Error, "Could not export a creature to %s", wantedPath);
        platform::FileHandle file;
        // A new file is deleted, an old one is cut back: one of 1000 bytes that has grown to 1500
        // has 1000 again.
        if (!before)
            platform::DeleteFile(path);
        else if (file.Open(path, platform::Access::ReadWrite, false))
            file.SetLength(before->size);
    }
    GrowingPackage(const GrowingPackage&) = delete;
    GrowingPackage& operator=(const GrowingPackage&) = delete;

    // Gets the name of the file to append to.
    template <typename Append>
    void Write(Append append) {
        // Appends, checks and completes in this order. An exception from any of the three leaves
        // isComplete false, and the destructor then undoes the file.
        try {
            append(path);
            // Else nobody could take the creature in again.
            const std::string obstacle =
                isWarp ? NetManager::FindObstacle(path, wantedPath) : PrayManager::FindViolation(path, wantedPath);
            if (!obstacle.empty()) throw BasicException("The creature does not fit into a package: " + obstacle);
            Complete();
        } catch (const PrayException& error) {
            // The error may carry the temporary name, so it is told again with the name that was
            // asked for. Other errors pass unchanged.
            if (error.GetCode() != PrayException::CannotWrite) throw;
            throw PrayException("File " + wantedPath + " could not be written", PrayException::CannotWrite);
        }
    }

  private:
    void Complete() {
        const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "r+b"), std::fclose);
        // Flushed before it is renamed, so the wanted name never belongs to data that may still be
        // lost. A package that existed before already has its name and is only flushed.
        if (!file || !platform::FlushToDisk(file.get()) || (!before && !platform::ReplaceFile(path, wantedPath)))
            throw PrayException(path, PrayException::CannotWrite);
        isComplete = true;
    }

    bool isWarp;
    std::string wantedPath;
    std::optional<platform::FileInfo> before;
    std::string path;  // where it grows
    bool isComplete = false;
};

std::string ReadFile(const std::string& path) {
    File file;
    // Opening gives the size, and the string is made that long before reading. A file that yields
    // fewer bytes is an error and not a shorter result.
    std::string bytes(file.Open(path), '\0');
    if (file.Read(bytes.data(), uint32_t(bytes.size())) != bytes.size()) throw BasicException("Cannot read " + path);
    return bytes;
}

// "ab" becomes "abab".
std::string MakeChunkType(const std::string& wanted) {
    // Tested first, because four copies of an empty string would still be empty.
    if (wanted.empty()) return std::string(CreatureChunks::UsualType);
    // Four copies are enough for a single letter: "a" gives "aaaa", "abc" gives "abca", and a
    // longer type is cut to its first four.
    return (wanted + wanted + wanted + wanted).substr(0, 4);
}

std::vector<std::string> GetMonikers(Creature& creature) {
    std::vector<std::string> monikers = creature.GetGenomeSlots().GetAll();
    // Empty slots have no genome to export. The order of the rest is kept, for Run takes the first
    // as the creature's own.
    std::erase(monikers, std::string());
    return monikers;
}

// As they will be when the creature has gone.
CreatureHistories RecordDeparture(const std::vector<std::string>& monikers, bool isWarp) {
    // Copies, so that the histories of the world stay as they are if the export fails later.
    CreatureHistories departed;
    for (const std::string& moniker : monikers) {
        CreatureHistory& history = departed.GetHistory(moniker);
        history = theWorld->GetHistories().GetHistory(moniker);
        history.AddEvent(isWarp ? LifeEvent::WarpedOut : LifeEvent::Exported, {}, {}, false);
        if (isWarp && theNetwork) theNetwork->StampHistoryUser(departed, moniker);
    }
    // Only the creature itself has made the journey, not the other genomes it carries.
    if (isWarp) departed.GetHistory(monikers.front()).warpVeteran = true;
    return departed;
}

// What scripts ask before they decide to take the creature in.
StringIntGroup MakeTags(Creature& creature, const CreatureHistory& history) {
    StringIntGroup tags;
    // RecordDeparture has just added this event, so there is one even for a history that was
    // empty. It supplies the values at departure, while the first event tells the user of origin.
    const LifeEvent& departure = history.events.back();
    tags.SetInteger("Exported At World Time", departure.worldTick);
    tags.SetInteger("Creature Age In Ticks", departure.ageInTicks);
    tags.SetInteger("Exported At Real Time", departure.realTime);
    tags.SetInteger("Creature Life Stage", departure.lifeStage);
    tags.SetString("Exported From World Name", departure.worldName);
    tags.SetString("Exported From World UID", departure.worldId);
    tags.SetString("Native Network User", history.events.front().networkUser);
    tags.SetString("Last Network User", departure.networkUser);
    tags.SetString("Creature Name", history.name);
    tags.SetInteger("Gender", history.sex);
    tags.SetInteger("Genus", history.genus + 1);
    tags.SetInteger("Variant", history.variant);
    tags.SetString("Head Gallery", creature.GetFaceSpriteName());
    // The second slot is filled during a pregnancy, so this is 1 then and 0 otherwise.
    tags.SetInteger("Pregnancy Status", !creature.GetGenomeSlots().Get(1).empty());

    // Tags of the game's own.
    constexpr std::string_view prefix = "Pray Extra ";
    for (const auto& [key, value] : creature.namedVariables) {
        // The whole key is kept as the name of the tag, prefix included. The prefix alone says
        // nothing and is skipped, and so are values that are neither integer nor string.
        if (!key.IsString() || !key.GetString().starts_with(prefix) || key.GetString().size() == prefix.size())
            continue;
        if (value.IsInteger()) tags.SetInteger(key.GetString(), value.GetInteger());
        if (value.IsString()) tags.SetString(key.GetString(), value.GetString());
    }
    return tags;
}

// Losing the additional state does not stop the export; it is only reported on the error stream.
int32_t ChooseVersion(const Creature& creature, bool isExtended) {
    if (isExtended) return QuillarksArchive::CurrentVersion;
    if (creature.NeedsExtendedFormat())
        std::cerr << "Exporting " << creature.GetMoniker() << " at archive version "
                  << QuillarksArchive::CompatibleVersion << "; state this engine adds is not written.\n";
    return QuillarksArchive::CompatibleVersion;
}

}  // namespace

CreatureExport::Result CreatureExport::Run(const AgentHandle& handle) const {
    const std::string chunkType = MakeChunkType(type);
    Creature& creature = handle.AsCreature();
    const std::vector<std::string> monikers = GetMonikers(creature);
    const CreatureChunks chunks(creature.GetMoniker() + CreatureChunks::GetSuffix(chunkType), chunkType);
    PrayManager& packages = GetPrayManager();
    // Comes before anything is changed, so this answer leaves the creature as it was. One known
    // genome is enough, even if it is not the creature's own.
    for (const std::string& moniker : monikers)
        if (packages.CheckChunk(chunks.GetGenome(moniker)) != PrayManager::Missing) return AlreadyOnDisk;
    // Also guards the calls of front below, which need at least one moniker.
    if (creature.GetMoniker().empty()) throw BasicException("A creature without a genome cannot be exported");
    if (isWarp && theNetwork && !theNetwork->StampHistoryUser(theWorld->GetHistories(), monikers.front()))
        return NoNetworkUser;

    // Scripts that this sets off may end the creature, or add to its history. But they do not take the place of the one
    // by which it exports itself.
    ZELKMachine& machine = creature.GetMachine();
    // The former state is put back further down: a machine that was already locked stays so, and
    // one locked for a self-export is open again afterwards.
    const bool wasLocked = std::exchange(machine.locked, machine.locked || isItsOwn);
    creature.StopBeingLed();
    creature.DetachLinks();
    // Asks for the creature once more before the reference is used again, as the scripts may have
    // ended it.
    handle.AsCreature();
    machine.locked = wasLocked;
    // Taken after those scripts, so that events they added come before the departure, which has to
    // be the last one.
    CreatureHistories departed = RecordDeparture(monikers, isWarp);
    const CreatureHistory& history = departed.GetHistory(monikers.front());
    std::vector<CreatureHistory> histories;
    for (const std::string& moniker : monikers) histories.push_back(departed.GetHistory(moniker));

    // A warp always uses the compatible version, whatever isExtended says.
    const int32_t version = ChooseVersion(creature, isExtended && !isWarp);
    CreatureLoad load(PrayManager::GetLargestChunk(path));
    // The temporary lives until the end of the whole statement, so an undo is finished before
    // anything below could run.
    GrowingPackage(path, isWarp).Write([&](const std::string& file) {
        const auto add = [&](const std::string& name, const std::string& type, const std::string& data) {
            load.AddChunk(data);
            packages.AddChunkToFile(name, type, file, data);
        };
        add(chunks.GetHistories(), "GLST", WriteHistories(histories));
        add(chunks.GetCreature(), "CREA",
            WriteAgent(handle, QuillarksArchive::CloneAlone, version, CreatureLoad::MostBytesOfArchive));
        for (const std::string& moniker : monikers) {
            load.AddGenome();
            add(chunks.GetGenome(moniker), "GENE", ReadFile(GenomeFilePath(moniker)));
        }
        // Others who are on the same photograph may have left before.
        for (const LifeEvent& event : history.events)
            if (!event.photo.empty()) {
                FilePath image(event.photo + ".s16", ImagesDirectory);
                const std::string path = image.GetFullPath();
                // Of two forms that lie side by side, this one is shown.
                if (platform::GetFileInfo(path.substr(0, path.rfind('.')) + ".s32"))
                    image = FilePath(event.photo + ".s32", ImagesDirectory);
                const std::string photo = ReadFile(World::FindImage(image));
                load.AddChunk(photo);
                // Does not go through add, but is counted in the load all the same.
                PrayManager::AppendChunk(chunks.GetPhoto(event.photo), "PHOT", file, photo);
            }
        add(chunks.GetMain(), chunkType, MakeTags(creature, history).Write());
    });

    // The package is on disk now, so the departure becomes part of the world's own histories.
    for (const CreatureHistory& left : histories) theWorld->GetHistories().GetHistory(left.moniker) = left;
    // When it exports itself, its own script is still running, so the creature is only halted here
    // and not killed.
    if (isItsOwn)
        creature.halted = true;
    else
        GetAgentManager().KillAgent(handle);
    // Sends the index of the departure for each moniker: with 5 events it is 4. The histories were
    // stored above, so a script that looks the event up finds it.
    for (const CreatureHistory& left : histories)
        GetAgentManager().QueueBroadcast(ScriptEvent::LifeEvent, ZELKVar(), ZELKVar(left.moniker),
                                         ZELKVar(int32_t(left.events.size()) - 1));
    return Done;
}
