/*
 * Manages saved worlds and takes requests to save, load or quit. Those three and the next password
 * are only noted in theTickRequests, while folders are listed, made and deleted at once. Names for
 * loading, making and deleting pass CanBeWorld first, because they become parts of paths.
 */
#include <algorithm>

#include "agents/Agent.h"
#include "common/ErrorReport.h"
#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "common/TickRequests.h"
#include "persistence/MissingFolders.h"
#include "platform/Files.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

// Saved worlds, and the life of the program. Requests are served by the next tick: see App::RunTick.
namespace {

std::string GetWorldPath(const std::string& name) {
    return FilePath(name, WorldsDirectory).GetFullPath();
}

// It becomes part of paths.
bool CanBeWorld(const std::string& name) {
    return IsPlainName(name) && !IsFolderBesideWorlds(name);
}

std::string FetchWorldName(ZELKMachine& machine) {
    std::string name = machine.FetchString();
    // Callers get only names that passed, as the error ends the command before anything is
    // requested or made.
    if (!CanBeWorld(name)) ThrowRunError(RunError::Message, "\"" + name + "\" cannot be the name of a world");
    return name;
}

void Command_SAVE(ZELKMachine&) {
    theTickRequests.mySaveRequested = true;
}

void Command_LOAD(ZELKMachine& machine) {
    theTickRequests.myPendingWorldName = FetchWorldName(machine);
}

void Command_QUIT(ZELKMachine& machine) {
    std::string line = "ZELK Command Quit has activated from";
    // Without an owner the command comes from an install script, and the log line then names
    // neither agent nor script.
    if (const Agent* const owner = machine.ownr.Get()) {
        line += "... " + owner->GetClassifier().Format() + ". The agent was running script " +
                machine.GetScript()->GetClassifier().Format(true);
    } else {
        line += " install script";
    }
    FlightRecorder::Log(FlightRecorder::Always, "%s", line);
    theTickRequests.myQuitRequested = true;
}

int32_t IntegerRV_NWLD(ZELKMachine&) {
    return GetWorld().ListWorlds();
}

int32_t IntegerRV_WNTI(ZELKMachine& machine) {
    const std::string name = machine.FetchString();
    // Called for its effect on worldNames; the count is not needed. The answer is a position from
    // 0, so the second of two worlds gives 1.
    GetWorld().ListWorlds();
    const auto& names = GetWorld().worldNames;
    const auto place = std::find(names.begin(), names.end(), name);
    return place == names.end() ? -1 : int32_t(place - names.begin());
}

void StringRV_WRLD(ZELKMachine& machine, std::string& name) {
    const int32_t index = machine.FetchInteger();
    // Listing before reading makes the limit and the names come from the same list. A negative
    // index must be caught here, since as a size_t it would be huge.
    if (index < 0 || index >= GetWorld().ListWorlds())
        ThrowErrorMessage("archive_error", 9, "GeneralHandlers::StringRV_WRLD");
    name = GetWorld().worldNames[size_t(index)];
}

void Command_WRLD(ZELKMachine& machine) {
    platform::MakeDirectory(GetWorldPath(FetchWorldName(machine)));
}

void Command_DELW(ZELKMachine& machine) {
    // Fetched without FetchWorldName, so that a bad name shows the same catalogue error as a
    // failed deletion instead of a run error. World::Delete is not reached with such a name.
    const std::string name = machine.FetchString();
    if (!CanBeWorld(name) || !World::Delete(name)) ShowCatalogueError("archive_error", 8, "World::Delete");
}

void StringRV_PSWD(ZELKMachine& machine, std::string& password) {
    password = GetWorld().GetPassword(machine.FetchInteger());
}

void Command_PSWD(ZELKMachine& machine) {
    theTickRequests.myNextWorldPassword = machine.FetchString();
    // The flag records that a password was given, which an empty text could not show by itself.
    theTickRequests.myNextWorldPasswordSet = true;
}

void StringRV_FVWM(ZELKMachine& machine, std::string& name) {
    name = machine.FetchString();
    SanitiseFileName(name);
}

// WRLD and PSWD stand here twice: one handler returns a text, the other carries out a command.
const RegisterHandlers registration = {
    {"SAVE", Command_SAVE},   {"LOAD", Command_LOAD},  {"QUIT", Command_QUIT},  {"NWLD", IntegerRV_NWLD},
    {"WNTI", IntegerRV_WNTI}, {"WRLD", StringRV_WRLD}, {"WRLD", Command_WRLD},  {"DELW", Command_DELW},
    {"PSWD", StringRV_PSWD},  {"PSWD", Command_PSWD},  {"FVWM", StringRV_FVWM},
};

}  // namespace
