#include <algorithm>
#include <fstream>
#include <optional>
#include <sstream>

#include "app/assets/AgentDependencies.h"
#include "common/File.h"
#include "common/FileNames.h"
#include "creature/body/BodyPartFiles.h"
#include "persistence/FilePath.h"
#include "persistence/MissingFolders.h"
#include "platform/DirectoryCache.h"
#include "platform/Files.h"
#include "platform/LateWrites.h"
#include "platform/Process.h"
#include "script/commands/files/FileErrors.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

// Files that scripts write, read and look for. The names that they give are cleaned: none leads out of its directory.
namespace {

// --- Journals ---

enum JournalOwner : int32_t { CurrentWorld = 0, AllWorlds = 1, OtherWorld = 2 };

// Empty for the current world.
std::string GetWorldOfJournals(int32_t owner) {
    const ZELKVar* const variable = owner == OtherWorld ? GetWorld().gameVariables.Find("engine_other_world") : nullptr;
    return variable && variable->IsString() ? variable->GetString() : std::string();
}

// Empty when there is no such directory.
std::string GetJournalDirectory(int32_t owner, bool create) {
    if (owner != CurrentWorld && owner != OtherWorld) return DirectoryManager::GetMainDirectory(JournalDirectory, true);
    const std::string world = GetWorldOfJournals(owner);
    // The player may have moved or deleted the folder of the world that runs.
    if (owner == CurrentWorld && create)
        platform::MakeDirectory(FilePath(GetWorld().name, WorldsDirectory).GetFullPath());
    std::string directory;
    const bool exists = DirectoryManager::GetWorldDirectoryVersion(JournalDirectory, directory, create, world);
    return exists ? directory : std::string();
}

// An empty path can be neither opened nor deleted.
std::string GetJournalPath(int32_t owner, std::string name, bool create) {
    SanitiseFileName(name);
    const std::string directory = GetJournalDirectory(owner, create);
    if (directory.empty() || name.empty()) return {};
    std::string path = platform::ResolvePath(directory + name);
    // A link that is not followed gives way to the new entry.
    if (path.empty() && create && platform::DeleteFile(directory + name))
        path = platform::ResolvePath(directory + name);
    return path;
}

// For whoever reads it: in some games it may be an old one.
std::string FindJournal(int32_t owner, std::string name) {
    std::string path = GetJournalPath(owner, name, false);
    const bool isOfWorld = owner == CurrentWorld || owner == OtherWorld;
    const std::string old = GetOldJournalDirectory(isOfWorld, GetWorldOfJournals(owner));
    SanitiseFileName(name);
    if (old.empty() || name.empty() || (!path.empty() && platform::GetFileInfo(path))) return path;
    return platform::ResolvePath(old + name);
}

// What takes the place of an older entry does so when it is written: until then the old one stays.
class JournalEntry : public std::ostream {
  public:
    JournalEntry(const std::string& path, bool isAppended) : std::ostream(nullptr), path(path) {
        const auto old = platform::GetFileInfo(path);
        const bool replaces = !isAppended && old && old->size > 0;
        // There may be thousands of entries: the next new one need not read them all again.
        std::optional<platform::OwnChange> creation;
        if (!old) creation.emplace(path);
        // It may have a second name elsewhere, such as in a copy of the world that takes no room.
        if (old && !replaces && !platform::UnshareFile(path))
            setstate(failbit);
        else
            Open(isAppended || replaces ? std::ios::app : std::ios::trunc);
        if (replaces && *this) rdbuf(&replacement);
    }
    ~JournalEntry() override {
        Flush();
        // A world that is saved later counts on what its scripts have written.
        if (!path.empty()) platform::FlushLater(path);
    }

    // Both are false when something is not written.
    bool Flush() {
        if (rdbuf() == &replacement && *this) {
            file.close();
            if (platform::WriteWholeFile(path, replacement.view(), platform::Flush::Later))
                Open(std::ios::app);
            else
                setstate(badbit);
        }
        return bool(flush());
    }
    bool Close() { return Flush() && file.close(); }

    const std::string path;

  private:
    void Open(std::ios::openmode mode) {
        rdbuf(&file);
        if (!file.open(path, std::ios::out | std::ios::binary | mode)) setstate(failbit);
    }

    std::filebuf file;
    std::stringbuf replacement;
};

// With all that it still has to write.
void CloseOutput(ZELKMachine& machine) {
    if (auto* const entry = dynamic_cast<JournalEntry*>(machine.GetOutputStream())) {
        if (!entry->Close()) {
            const std::string report = ReportUnwritten(entry->path);
            machine.SetOutputStream(nullptr);
            ThrowRunError(RunError::Message, report);
        }
    }
    machine.SetOutputStream(nullptr);
}

void Command_OOPE(ZELKMachine& machine) {
    const int32_t owner = machine.FetchInteger();
    const std::string name = machine.FetchString();
    const bool isAppended = machine.FetchInteger() != 0;
    // The old file first: it may be the same one.
    CloseOutput(machine);
    const std::string path = GetJournalPath(owner, name, true);
    // An old one goes on in a copy.
    if (isAppended) platform::CopyFile(FindJournal(owner, name), path, false);
    auto entry = std::make_unique<JournalEntry>(path, isAppended);
    if (!*entry) ThrowUnwritten(entry->path.empty() ? name : entry->path);
    machine.SetOutputStream(std::move(entry));
}

void Command_OCLO(ZELKMachine& machine) {
    CloseOutput(machine);
}

void Command_OFLU(ZELKMachine& machine) {
    std::ostream& output = GetOutput(machine);
    auto* const entry = dynamic_cast<JournalEntry*>(&output);
    if (!entry)
        output.flush();
    else if (!entry->Flush())
        ThrowUnwritten(entry->path);
}

void Command_IOPE(ZELKMachine& machine) {
    const int32_t owner = machine.FetchInteger();
    const std::string path = FindJournal(owner, machine.FetchString());
    machine.SetInputStream(std::make_unique<std::ifstream>(path, std::ios::binary));
}

void Command_ICLO(ZELKMachine& machine) {
    machine.SetInputStream(nullptr);
}

// These two know no other world.
JournalOwner FetchOwner(ZELKMachine& machine) {
    return machine.FetchInteger() != 0 ? AllWorlds : CurrentWorld;
}

void Command_JDEL(ZELKMachine& machine) {
    const JournalOwner owner = FetchOwner(machine);
    const std::string path = GetJournalPath(owner, machine.FetchString(), false);
    if (!path.empty()) platform::DeleteFile(path);
}

// The list is read like a file: the number of names, then each of them on a line.
void Command_GLOB(ZELKMachine& machine) {
    const JournalOwner owner = FetchOwner(machine);
    const std::string own = GetJournalDirectory(owner, false), old = GetOldJournalDirectory(owner == CurrentWorld);
    const std::string pattern = machine.FetchString();
    int32_t count = 0;
    std::string paths;
    for (const std::string& directory : {own, old}) {
        if (directory.empty() || LeadsOut(pattern)) continue;
        for (DirectorySearch search(directory + pattern); search.HasEntry(); search.Advance()) {
            const std::string path = search.GetPath();
            const bool isHidden =
                directory == old && !own.empty() && platform::GetFileInfo(own + path.substr(old.size()));
            if (isHidden) continue;
            paths += path + "\n";
            ++count;
        }
    }
    machine.SetInputStream(std::make_unique<std::istringstream>(std::to_string(count) + "\n" + paths));
}

void Command_EXEC(ZELKMachine& machine) {
    machine.FetchInteger();
    machine.FetchString();
}

// --- Files of the game ---

int32_t IntegerRV_EXST(ZELKMachine& machine) {
    const DirectoryKind kind = GetDependencyDirectory(machine.FetchInteger());
    std::string name = machine.FetchString();
    SanitiseFileName(name);
    return kind != NoDirectory && !name.empty() && FilePath(name, kind).Exists();
}

// The file with the images of a body part, or of the nearest one that there is.
void StringRV_LIMB(ZELKMachine& machine, std::string& name) {
    BodyPartKind kind;
    kind.part = machine.FetchInteger();
    kind.genus = std::max(machine.FetchInteger(), 1) - 1;
    kind.sex = machine.FetchInteger();
    kind.age = machine.FetchInteger();
    kind.variant = machine.FetchInteger();
    const std::string extension = "c16";
    std::string directory, ignored;
    RefreshBodyPartFileCaches();
    const BodyPartFileCode code = FindClosestBodyPartFile(kind, extension, ImagesDirectory);
    name.clear();
    if (code != 0) PathSplit(GetBodyPartFileName(code, extension, NoDirectory), directory, name, ignored);
}

// --- The web ---

// Whatever the script says, the browser gets an address of the web.
void Command_WEBB(ZELKMachine& machine) {
    std::string address = "http://";
    for (const char character : machine.FetchString()) {
        switch (character) {
            case ' ':
                address += "%20";
                break;
            case '"':
                address += "%22";
                break;
            case '\'':
                address += "%27";
                break;
            case '`':
                address += "%60";
                break;
            case '|':
                address += "%7c";
                break;
            case '\\':
                address += '/';
                break;
            default:
                address += character;
        }
    }
    platform::OpenWebPage(address);
}

const RegisterHandlers registration = {
    {"FILE OOPE", Command_OOPE}, {"FILE OCLO", Command_OCLO}, {"FILE OFLU", Command_OFLU},
    {"FILE IOPE", Command_IOPE}, {"FILE ICLO", Command_ICLO}, {"FILE JDEL", Command_JDEL},
    {"FILE GLOB", Command_GLOB}, {"FILE EXEC", Command_EXEC}, {"FILE EXST", IntegerRV_EXST},
    {"LIMB", StringRV_LIMB},     {"WEBB", Command_WEBB},
};

}  // namespace
