/*
 * Chooses the music for what the player sees and passes it to one of two players: the MIDI player,
 * which gets a file, or the music manager, which gets a track with a mood and a threat. Tracks
 * come from the room and, failing that, from its metaroom; mood and threat are averages over the
 * creatures on screen. musicHoldTicks keeps the layered music from changing its track too soon.
 * Muting is handled here too, and its state lies partly in the sound managers and partly in game
 * variables that scripts can read.
 */
#include <algorithm>
#include <cmath>

#include <SDL3/SDL_timer.h>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/AuthorSettings.h"
#include "common/ConfigFile.h"
#include "common/Dialect.h"
#include "common/Numbers.h"
#include "common/UserSettings.h"
#include "display/cameras/MainCamera.h"
#include "sound/MidiPlayer.h"
#include "sound/music/MusicManager.h"
#include "sound/SoundManager.h"
#include "world/map/Map.h"
#include "world/World.h"

// Music belongs to places. How it is played follows from the creatures that the user sees.

namespace {

// Of the room at the point; empty when there is none.
std::string FindTrackOfRoom(const Map& map, Vector2 point) {
    // Written as a negation so that a coordinate that is not a number is turned away as well. The
    // right and lower edges lie outside.
    if (!(point.x >= 0 && point.y >= 0 && point.x < map.GetWidth() && point.y < map.GetHeight())) return {};
    RoomsAtPoint found;
    const Room* const room = map.FindRoomsAtPoint(point, found) ? map.GetRoom(found.chosenId) : nullptr;
    return room ? room->musicTrack : std::string();
}

Vector2 GetCentreOfView() {
    MainCamera& camera = GetMainCamera();
    const Point corner = camera.GetPosition();
    const Size size = camera.GetViewSize();
    // Halves are rounded down: a corner at 100 and a width of 801 give 500. The sum may pass the
    // seam of a wrapping metaroom, hence the folding.
    return {camera.FoldX(float(corner.x + size.width / 2)), float(corner.y + size.height / 2)};
}

// How the music feels, and whether a creature in view is about to die.
struct Atmosphere {
    // Averages, not yet limited to 0 to 1; they stay 0 when no creature counts.
    float mood = 0;
    float threat = 0;
    bool isNearDeath = false;
};

Atmosphere FeelCreaturesInView() {
    Atmosphere atmosphere;
    int32_t count = 0;
    // The highest value, so that an empty view is never near death.
    int32_t lowestHealth = 255;
    for (const AgentHandle& creature : GetAgentManager().GetCreatures()) {
        const Agent* const agent = creature.Get();
        if (!agent || !agent->IsOnScreen()) continue;
        const std::optional<MusicInfluence> influence = agent->GetMusicInfluence();
        if (!influence) continue;
        ++count;
        atmosphere.mood += influence->mood;
        atmosphere.threat += influence->threat;
        // A health of 0.03 becomes about 8 and counts as near death below; 0.04 becomes 10 and
        // does not. Negative values are passed over.
        const int32_t health = RoundToInteger(255 * influence->health);
        if (health >= 0) lowestHealth = std::min(lowestHealth, health);
    }
    if (count > 0) {
        atmosphere.mood /= float(count);
        atmosphere.threat /= float(count);
    }
    atmosphere.isNearDeath = lowestHealth < 10;
    return atmosphere;
}

// From 0 to 1, over the agents in view that scripts have made threatening.
float FeelThreateningAgents() {
    int32_t count = 0;
    int32_t sum = 0;
    for (const uint32_t uniqueId : GetAgentManager().GetThreatSet()) {
        const AgentHandle threatening = GetAgentManager().FindByUniqueId(uniqueId);
        const Agent* const agent = threatening.Get();
        if (!agent || !agent->IsOnScreen()) continue;
        ++count;
        sum += agent->threat;
    }
    return count > 0 ? float(sum) / (float(count) * 255) : 0;
}

}  // namespace

void World::UpdateMusic(bool isForced) {
    // Ends the wait, so that the layered music chooses its track in this very call.
    if (isForced) musicHoldTicks = 0;
    if (theAuthorSettings.myUseMidiMusicSystem)
        UpdateMidiTrack();
    else if (theMusicManager)
        UpdateLayeredMusic();
}

void World::UpdateMidiTrack() {
    const Vector2 centre = GetCentreOfView();
    std::string track = FindTrackOfRoom(*map, centre);
    if (track.empty()) {
        int32_t metaRoomId = -1;
        // The centre may lie in no metaroom; then the current one counts.
        if (!map->FindMetaRoomAtPoint(centre.x, centre.y, metaRoomId)) metaRoomId = map->GetCurrentMetaRoomId();
        if (const MetaRoom* const metaRoom = map->GetMetaRoom(metaRoomId)) track = metaRoom->musicTrack;
    }
    // "none" is not empty, so a room that has it does not fall back on its metaroom. Whatever is
    // playing is left alone.
    if (track.empty() || track == "none" || !theSoundManager) return;
    theMidiPlayer.PlayMidiFile(track, theDialect == Dialect::Standard && theUserSettings.myResumeSounds);
}

void World::UpdateLayeredMusic() {
    Atmosphere atmosphere = FeelCreaturesInView();
    std::string track;
    const ZELKVar* const lastTrack = gameVariables.Find("engine_near_death_track_name");
    // The track for a dying creature comes from a game variable, and only when no hold is running.
    if (atmosphere.isNearDeath && musicHoldTicks == 0 && lastTrack && lastTrack->IsString()) {
        track = lastTrack->GetString();
        musicHoldTicks = 15;
    }
    // A hold of 15 set just above is 14 after this. While one runs, no other track is chosen and
    // the name stays empty.
    if (musicHoldTicks != 0)
        musicHoldTicks = WrappingSubtract(musicHoldTicks, 1);  // scripts may set any number
    else
        track = ChooseLayeredTrack();
    if (!track.empty() && track != theMusicManager->GetCurrentTrackName()) {
        theMusicManager->RequestTrack(track);
        // Replaces a longer hold: a near-death track that is new gets 2, and the 14 remain only if
        // it was playing already.
        musicHoldTicks = 2;
    }

    enum Mode : int32_t { UsesMood = 1, UsesThreat = 2, UsesThreateningAgents = 4 };
    // Everything is on unless the user's settings say otherwise, and the game variable overrides
    // both. A mode of 5 keeps the mood and the threatening agents but drops the threat that
    // creatures feel.
    int32_t mode = UsesMood | UsesThreat | UsesThreateningAgents;
    UserConfig().GetInteger("MusicMoodTracking", mode);
    const ZELKVar* const modeVariable = gameVariables.Find("engine_music_mood");
    if (modeVariable && modeVariable->IsInteger()) mode = modeVariable->GetInteger();
    if (!(mode & UsesMood)) atmosphere.mood = 0;
    if (!(mode & UsesThreat)) atmosphere.threat = 0;
    // Comes after the reset above, so that these agents count even when the creatures' threat is
    // off. The stronger of the two wins; they are not added.
    if (mode & UsesThreateningAgents) atmosphere.threat = std::max(atmosphere.threat, FeelThreateningAgents());
    theMusicManager->SetMood(std::clamp(atmosphere.mood, 0.0f, 1.0f));
    theMusicManager->SetThreat(std::clamp(atmosphere.threat, 0.0f, 1.0f));
}

// Where the selected creature is, if it can be seen; else where the user looks.
std::string World::ChooseLayeredTrack() const {
    std::string track;
    if (selectedCreature.IsCreature()) {
        const MainCamera& camera = GetMainCamera();
        const Rect& view = camera.GetViewRect();
        const Agent& creature = selectedCreature.AsAgent();
        const Vector2 position = creature.MapToWorld(creature.GetPosition());
        // Only for the comparison with the view, which may reach across the seam. The room is
        // looked up with the position as it is.
        const float x = camera.WrapX(position);
        if (x >= float(view.left) && x <= float(view.right) && position.y >= float(view.top) &&
            position.y <= float(view.bottom))
            track = FindTrackOfRoom(*map, position);
    }
    // Also reached when the creature is in view but its room has no track.
    if (track.empty()) track = FindTrackOfRoom(*map, GetCentreOfView());
    const MetaRoom* const metaRoom = map->GetMetaRoom(map->GetCurrentMetaRoomId());
    return track.empty() && metaRoom ? metaRoom->musicTrack : track;
}

void UpdateMidiMusic() {
    if (theMusicManager && theMusicSoundManager) {
        theMusicSoundManager->Update();
        theMusicManager->Update(SDL_GetTicks());
    }
    // Runs with or without the music manager, as MIDI does not depend on it.
    theMidiPlayer.Update();
}

// Then no manager knows whether the music is muted: it stands in the game's variable alone.
static bool IsAllMusicMidi() {
    return theAuthorSettings.myUseMidiMusicSystem && theSoundManager && !theMusicSoundManager;
}

static bool IsMidiMutedByOptions(GameVariables& variables) {
    return IsAllMusicMidi() && (variables.GetInteger("engine_mute_options") & 2) != 0;
}

// Bit 1 stands for sounds and bit 2 for music. The mask picks what is kept of the present state,
// then the second number flips bits: 3 and 0 only ask, 0 and 2 mute the music alone, 3 and 1
// switch the sounds over. A manager that is missing counts as muted.
int32_t World::Mute(int32_t andMask, int32_t eorMask) {
    const auto isMuted = [](const auto& manager) { return !manager || manager->IsMuted(); };
    const bool isMusicMuted = IsAllMusicMidi() ? IsMidiMutedByOptions(gameVariables) : isMuted(theMusicSoundManager);
    const int32_t present = (isMuted(theSoundManager) ? 1 : 0) | (isMusicMuted ? 2 : 0);
    const int32_t wanted = (present & andMask) ^ eorMask;
    const auto apply = [](const auto& manager, bool mutes) {
        if (!manager) return;
        if (mutes)
            manager->Mute();
        else
            manager->Unmute();
    };
    apply(theSoundManager, wanted & 1);
    apply(theMusicSoundManager, wanted & 2);
    // Has to be written before ApplyMidiMute, which reads it.
    if (IsAllMusicMidi()) gameVariables.Get("engine_mute_options").SetInteger(wanted);
    if (theSoundManager) ApplyMidiMute();
    return wanted;
}

void World::ApplyMidiMute() {
    theMidiPlayer.SetMidiMuted(gameVariables.GetInteger("engine_mute") == 1 || IsMidiMutedByOptions(gameVariables));
}

void World::ApplySoundSettings() {
    if (theDialect == Dialect::Mossbrook && theSoundManager) {
        const ZELKVar* const volume = gameVariables.Find("engine_volume");
        // A volume of 0, or one that is no integer, leaves the player's volume as it is.
        if (volume && volume->IsInteger() && volume->GetInteger() != 0)
            theMidiPlayer.SetCoarseVolume(volume->GetInteger());
        ApplyMidiMute();
    }
    // Read before Mute, which may write the same variable. With a mask of 0 nothing of the present
    // state survives, and a number outside 0 to 3 unmutes both.
    const int32_t options = gameVariables.GetInteger("engine_mute_options");
    Mute(0, options >= 0 && options <= 3 ? options : 0);
}
