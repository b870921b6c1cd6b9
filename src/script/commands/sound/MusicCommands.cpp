/*
 * Script words start and stop MIDI files, ask the music manager for tracks, mute, and set the
 * track names that rooms and metarooms carry. The words for places share two finders, which turn a
 * point into a reference to the stored name, so that setting, reading and clearing differ only in
 * what they do with that reference. Words for CD playback still read their operands but do nothing
 * more.
 */
#include "script/commands/Handlers.h"
#include "script/commands/sound/SoundCommands.h"
#include "sound/MidiPlayer.h"
#include "sound/music/MusicManager.h"
#include "sound/SoundManager.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

// --- What plays now ---

void Command_MIDI(ZELKMachine& machine) {
    const std::string name = machine.FetchString();
    if (!theSoundManager) return;
    // No name means silence: playing stops first, then the track and the positions kept for it are
    // forgotten.
    if (name.empty()) {
        theMidiPlayer.StopMidi();
        theMidiPlayer.ForgetTrack();
        theMidiPlayer.ForgetPositions();
        return;
    }
    // The check needs the extension, while the player is given the bare name.
    CheckSoundFile(name + ".mid");
    theMidiPlayer.PlayMidiFile(name, false);
}

void Command_STRK(ZELKMachine& machine) {
    const int32_t latency = machine.FetchInteger();
    const std::string track = machine.FetchString();
    // A request for the track that is already current changes nothing, not even the hold time.
    if (!theMusicManager || theMusicManager->GetCurrentTrackName() == track) return;
    GetWorld().musicHoldTicks = latency;
    theMusicManager->RequestTrack(track);
}

int32_t IntegerRV_MUTE(ZELKMachine& machine) {
    const int32_t andMask = machine.FetchInteger();
    const int32_t eorMask = machine.FetchInteger();
    const int32_t muted = GetWorld().Mute(andMask, eorMask);
    // Scripts can read the new state from this variable too, so it is written together with each
    // change.
    GetWorld().gameVariables.Get("engine_mute_options").SetInteger(muted);
    return muted;
}

// --- What belongs to places ---

constexpr const char* noMusic = "none";

Point FetchPlace(ZELKMachine& machine) {
    const int32_t x = machine.FetchInteger();
    return {x, machine.FetchInteger()};
}

// The reference points into the room itself, so an assignment to it changes the map. A place
// outside the map, or in no room, is a run error. The far edges do not belong to the map: with a
// width of 100, an x of 99 is inside and 100 is not.
std::string& FindTrackOfRoom(Point place) {
    Map& map = GetWorld().GetMap();
    const Vector2 point = {float(place.x), float(place.y)};
    const bool isInside = point.x >= 0 && point.x < map.GetWidth() && point.y >= 0 && point.y < map.GetHeight();
    RoomsAtPoint found;
    Room* const room = isInside && map.FindRoomsAtPoint(point, found) ? map.GetRoom(found.chosenId) : nullptr;
    if (!room) ThrowRunError(RunError::NoMetaRoom);
    return room->musicTrack;
}
void Command_RMSC(ZELKMachine& machine) {
    const Point place = FetchPlace(machine);
    const std::string track = machine.FetchString();
    FindTrackOfRoom(place) = track;
}
void StringRV_RMSC(ZELKMachine& machine, std::string& track) {
    track = FindTrackOfRoom(FetchPlace(machine));
}
void Command_RCLR(ZELKMachine& machine) {
    // Cleared means the word "none", not an empty name.
    FindTrackOfRoom(FetchPlace(machine)) = noMusic;
}

// Like FindTrackOfRoom, but the map alone decides whether the point lies in a metaroom.
std::string& FindTrackOfMetaRoom(Point place) {
    Map& map = GetWorld().GetMap();
    int32_t id = -1;
    const bool isFound = map.FindMetaRoomAtPoint(float(place.x), float(place.y), id);
    MetaRoom* const metaRoom = isFound ? map.GetMetaRoom(id) : nullptr;
    if (!metaRoom) ThrowRunError(RunError::NoMetaRoom);
    return metaRoom->musicTrack;
}
void Command_MMSC(ZELKMachine& machine) {
    const Point place = FetchPlace(machine);
    const std::string track = machine.FetchString();
    FindTrackOfMetaRoom(place) = track;
}
void StringRV_MMSC(ZELKMachine& machine, std::string& track) {
    track = FindTrackOfMetaRoom(FetchPlace(machine));
}
void Command_MCLR(ZELKMachine& machine) {
    FindTrackOfMetaRoom(FetchPlace(machine)) = noMusic;
}

// --- The CD player, which is no more ---

void Command_CD(ZELKMachine&) {}
// The operand is read and dropped, so that the script goes on at the next command and not in the
// middle of this one.
void Command_CD_PAWS(ZELKMachine& machine) {
    machine.FetchNumber();
}
void Command_CD_PLAY(ZELKMachine& machine) {
    machine.FetchNumber();
    machine.FetchNumber();
}
int32_t IntegerRV_CD(ZELKMachine&) {
    return 0;
}

const RegisterHandlers registration = {
    {"MIDI", Command_MIDI},         {"STRK", Command_STRK},         {"MUTE", IntegerRV_MUTE},
    {"RMSC", Command_RMSC},         {"RMSC", StringRV_RMSC},        {"RCLR", Command_RCLR},
    {"MMSC", Command_MMSC},         {"MMSC", StringRV_MMSC},        {"MCLR", Command_MCLR},
    {"_CD_ INIT", Command_CD},      {"_CD_ PLAY", Command_CD_PLAY}, {"_CD_ STOP", Command_CD},
    {"_CD_ PAWS", Command_CD_PAWS}, {"_CD_ EJCT", Command_CD},      {"_CD_ SHUT", Command_CD},
    {"_CD_ FRQL", IntegerRV_CD},    {"_CD_ FRQM", IntegerRV_CD},    {"_CD_ FRQH", IntegerRV_CD},
};

}  // namespace
