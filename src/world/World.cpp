/*
 * Builds a world, gives it its starting state, takes over settings from its game variables and
 * tears it down together with its agents. ResetToNewWorld puts defaults into gameVariables, and
 * ApplyWorldSettings copies values from there into the world's fields, theAuthorSettings and the
 * archive's compression level. The fairness variable is reached through a remembered pointer into
 * that table, so it has to be deleted through DeleteGameVariable.
 */
#include "world/World.h"

#include <algorithm>

#include "agents/manager/AgentManager.h"
#include "common/AuthorSettings.h"
#include "common/Catalogue.h"
#include "common/ConfigFile.h"
#include "common/Numbers.h"
#include "common/TickRequests.h"
#include "creature/genome/UniqueId.h"
#include "creature/histories/CreatureHistories.h"
#include "display/engine/DisplayEngine.h"
#include "display/images/TintManager.h"
#include "network/ModuleInterface.h"
#include "persistence/QuillarksArchive.h"
#include "script/scriptorium/Scriptorium.h"
#include "sound/SoundManager.h"
#include "world/map/Map.h"
#include "world/WorldHooks.h"

static constexpr char fairnessVariable[] = "engine_metabolic_fairness";

WorldHooks& GetWorldHooks() {
    // Made at the first call, so that other static objects can ask for the hooks whatever the
    // order of initialisation.
    static WorldHooks hooks;
    return hooks;
}

World::World()
    : scriptorium(std::make_unique<Scriptorium>()),
      map(std::make_unique<Map>()),
      histories(std::make_unique<CreatureHistories>()) {}

World::~World() {
    // What agents do when they go concerns this world, whoever is the current one by now.
    World* const successor = theWorld.release();
    theWorld.reset(this);
    // Modules and agents are dealt with while map, scriptorium and histories still exist: members
    // are destroyed only after this body.
    for (ModuleInterface* const module : theModules) module->WorldDestroyed();
    GetAgentManager().KillAllAgents();
    RemoveForgottenMessages();
    GetAgentManager().ForgetQueuedBroadcasts();
    // Released, not reset: the pointer holds this very object, and reset alone would delete it a
    // second time.
    static_cast<void>(theWorld.release());
    theWorld.reset(successor);
}

void World::ResetToNewWorld() {
    metabolicFairness = nullptr;
    musicHoldTicks = 0;
    loading = false;
    reading = false;
    name.clear();
    loadedFromPrimaryArchive = false;
    archiveVersion = -1;
    selectedCreature.Clear();
    numberOfSeasons = 4;
    lengthOfSeasonInDays = 3;
    lengthOfDayInMinutes = 20;
    daysInYear = 12;
    worldTick = 0;
    paused = false;

    DisplayEngine& display = GetDisplayEngine();
    display.cameraTint = {};
    displayFormatCode = int32_t(display.GetPixelFormat());

    // Built once and copied into each new world. The assignment below overwrites a variable that
    // already has the name.
    static const std::pair<const char*, ZELKVar> defaults[] = {
        {"engine_debug_keys", ZELKVar(1)},
        {"engine_full_screen_toggle", ZELKVar(1)},
        {"engine_dumb_quillarks", ZELKVar(0)},
        {"engine_zlib_compression", ZELKVar(6)},
        {"engine_multiple_birth_first_chance", ZELKVar(0.0f)},
        {"engine_multiple_birth_subsequent_chance", ZELKVar(0.0f)},
        {"engine_multiple_birth_maximum", ZELKVar(1)},
        {"engine_multiple_birth_identical_chance", ZELKVar(0.5f)},
        {"engine_synchronous_learning", ZELKVar(0)},
        {fairnessVariable, ZELKVar(0)},
        {"engine_chattiness_chance", ZELKVar(0.14f)},
        {"engine_distance_before_port_line_warns", ZELKVar(600.0f)},
        {"engine_distance_before_port_line_snaps", ZELKVar(800.0f)},
    };
    for (const auto& [variable, value] : defaults) gameVariables.Get(variable) = value;
    uniqueId = theCatalogue.GetText("World Friendly Name", 0) + "-" + MakeUniqueId("", "");

    AddDefaultRooms();
    GetAgentManager().CreatePointer();
}

// A place to stand in for scripts that do not make their own.
void World::AddDefaultRooms() {
    std::string background = "GreatOutdoors";
    UserConfig().GetString("Default Background", background);
    map->SetSize(8000, 8000);
    int32_t metaRoomId = 0;
    if (map->AddMetaRoom(0, 0, 800, 600, background, metaRoomId)) {
        int32_t roomId = 0;
        // The last two numbers of the first two rooms return as the middle pair of the other two,
        // 100 and 300, then 300 and 200. They are shared edges and must change together.
        map->AddRoom(metaRoomId, 0, 200, 0, 0, 100, 300, roomId);
        map->AddRoom(metaRoomId, 200, 400, 0, 0, 300, 200, roomId);
        map->AddRoom(metaRoomId, 0, 200, 100, 300, 500, 500, roomId);
        map->AddRoom(metaRoomId, 200, 400, 300, 200, 500, 500, roomId);
        map->SetDoorPermeability(1, 3, 0);
    }
    // Adding the metaroom can fail, so number 0 becomes the current one only when it is there.
    if (map->GetMetaRoom(0)) map->SetCurrentMetaRoomId(0);
    map->SetGridCellSize(200);
}

// What has another kind than expected is left alone.
static void ReadAuthorSettings(GameVariables& variables) {
    const auto getIfInteger = [&](const char* name) {
        // Get makes a missing variable as the integer 0, so that one passes the test too and is
        // not told apart from a 0 that was set.
        ZELKVar& variable = variables.Get(name);
        return variable.IsInteger() ? &variable : nullptr;
    };
    const auto isOn = [&](const char* name) { return variables.GetInteger(name) != 0; };
    const auto readDistance = [&](const char* name, float& distance) {
        // A missing variable is made as an integer, not a float, so the distance keeps its value
        // instead of falling to 0. A whole number set by a script is passed over as well.
        const ZELKVar& variable = variables.Get(name);
        if (variable.IsFloat()) distance = variable.GetFloat();
    };

    // 0, and so a missing variable too, gives plane 9998. A variable of another type leaves the
    // plane as it was.
    if (const ZELKVar* const plane = getIfInteger("engine_plane_for_lines"))
        theAuthorSettings.myPlaneForLines = plane->GetInteger() != 0 ? plane->GetInteger() : 9998;
    theAuthorSettings.myPlayAllSoundsAtMaximumLevel = isOn("engine_playAllSoundsAtMaximumLevel");
    theAuthorSettings.mySkeletonUpdateDoubleSpeed = isOn("engine_SkeletonUpdateDoubleSpeed");
    theAuthorSettings.myUseMidiMusicSystem = isOn("engine_usemidimusicsystem");
    if (const ZELKVar* const status = getIfInteger("engine_creature_pickup_status"))
        theAuthorSettings.myCreaturePickupStatus = status->GetInteger();
    readDistance("engine_distance_before_port_line_warns", theAuthorSettings.myPortLineWarnDistance);
    readDistance("engine_distance_before_port_line_snaps", theAuthorSettings.myPortLineSnapDistance);
}

void World::ApplyWorldSettings() {
    ReadAuthorSettings(gameVariables);
    const int32_t minutes = gameVariables.GetInteger("engine_LengthOfDayInMinutes");
    const int32_t days = gameVariables.GetInteger("engine_LengthOfSeasonInDays");
    const int32_t seasons = gameVariables.GetInteger("engine_NumberOfSeasons");
    // A length of 0, which is also the answer for a missing variable, leaves the present one
    // standing.
    if (minutes != 0) lengthOfDayInMinutes = minutes;
    if (days != 0) lengthOfSeasonInDays = days;
    if (seasons != 0) {
        numberOfSeasons = seasons;
        // The year follows only when all three are given: 4 seasons of 3 days make 12 days.
        // Otherwise daysInYear stays as it was.
        if (minutes != 0 && days != 0) daysInYear = WrappingMultiply(seasons, days);
    }

    if (theSoundManager) ApplyMidiMute();
    pointerCarriesBetweenMetaRooms = gameVariables.GetInteger("engine_pointerCanCarryObjectsBetweenMetaRooms") != 0;

    // Find, not Get, so that looking for a password does not create the variable.
    const ZELKVar* const passwordVariable = gameVariables.Find("engine_password");
    if (passwordVariable && passwordVariable->IsString()) password = passwordVariable->GetString();
    // Comes after the variable, so a requested password wins over it. The exchange clears the
    // request in the same step, and it serves one world only.
    if (std::exchange(theTickRequests.myNextWorldPasswordSet, false)) password = theTickRequests.myNextWorldPassword;

    QuillarksArchive::SetCompressionLevel(gameVariables.GetInteger("engine_zlib_compression"));
}

TintManager& World::GetTint(int32_t number) {
    const size_t place = size_t(std::clamp(number, 0, 255));
    // Tints are made up to the highest number asked for: 10 on an empty list makes eleven, and 300
    // counts as 255 and fills all 256.
    if (place >= tintManagers.size()) tintManagers.resize(place + 1);
    return tintManagers[place];
}

int32_t World::GetMetabolicFairness() {
    // Map entries stay in place while others come and go, so one search by name is enough. The
    // value is still read at each call, and a change counts at once.
    if (!metabolicFairness) metabolicFairness = &gameVariables.Get(fairnessVariable);
    return metabolicFairness->IsBlob() ? 0 : metabolicFairness->GetInteger();
}

void World::DeleteGameVariable(std::string_view variable) {
    // The pointer would otherwise outlive its variable. The next GetMetabolicFairness makes the
    // variable anew, as 0.
    if (variable == fairnessVariable) metabolicFairness = nullptr;
    gameVariables.Delete(variable);
}
