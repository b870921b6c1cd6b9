#include <algorithm>
#include <cmath>
#include <string_view>

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_timer.h>

#include "agents/Agent.h"
#include "agents/SoundToken.h"
#include "common/AuthorSettings.h"
#include "common/Numbers.h"
#include "common/UserSettings.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "sound/SoundManager.h"
#include "sound/WaveFile.h"
#include "world/map/Map.h"
#include "world/World.h"

// Without a sound manager nothing is heard, and nothing is kept for later.

void Agent::PlaySoundToken(uint32_t token, int32_t delay) {
    int32_t volume, pan;
    if (theSoundManager && GetSoundPlacement(volume, pan))
        theSoundManager->PlaySound(GetSoundName(token), delay, volume, pan);
}

// The part of the world that the ears are in.
static FloatRect GetHeardView() {
    const Rect& view = GetMainCamera().GetViewRect();
    const FloatRect seen = {float(view.left), float(view.top), float(view.right), float(view.bottom)};
    if (theUserSettings.myZoomSounds != 1 || GetDisplayEngine().GetZoom() == 1) return seen;
    // As though the view were not zoomed.
    const Vector2 centre = {(seen.left + seen.right) / 2, (seen.top + seen.bottom) / 2};
    const float halfWidth = float(GetDisplayEngine().GetLogicalWidth()) / 2;
    const float halfHeight = float(GetDisplayEngine().GetLogicalHeight()) / 2;
    return {centre.x - halfWidth, centre.y - halfHeight, centre.x + halfWidth, centre.y + halfHeight};
}

bool Agent::GetSoundPlacement(int32_t& volume, int32_t& pan) const {
    if (theAuthorSettings.myPlayAllSoundsAtMaximumLevel) {
        volume = soundAttenuation;
        pan = 0;
        return IsOnScreen();
    }
    const bool hearsBeyondView = theUserSettings.myOffScreenSounds > 0;
    const float hearingRange = hearsBeyondView ? theUserSettings.myOffScreenSounds * soundRangeMultiple : 1;
    const int32_t layer = GetSeenLayer();
    // What is in front of the world is heard as the window shows it, whatever the user wants to hear of the world.
    const FloatRect view = layer == 0 ? GetHeardView() : GetMainCamera().GetFrontArea(layer);
    const Vector2 viewSize = {view.right - view.left, view.bottom - view.top};
    if (!(viewSize.x > 0 && viewSize.y > 0)) return false;

    const int32_t metaRoom = GetMetaRoom();
    const bool isInViewedMetaRoom = metaRoom >= 0 && metaRoom == GetMainCamera().GetMetaRoomId();
    const float viewCentre = (view.left + view.right) / 2;
    const Vector2 size = hearsBeyondView ? Vector2{width, height} : Vector2();
    const FloatRect body = MapToView(FloatRect{position.x, position.y, position.x + size.x, position.y + size.y});

    const float gapX = std::max({view.left - body.right, body.left - view.right, 0.0f});
    const float gapY = std::max({view.top - body.bottom, body.top - view.bottom, 0.0f});
    const bool isInView = gapX == 0 && gapY == 0;
    float distance = gapX / viewSize.x + gapY / viewSize.y;
    if (!isInView && !(hearsBeyondView && isInViewedMetaRoom && distance < hearingRange)) return false;
    if (const float zoom = GetDisplayEngine().GetZoom(); layer == 0 && theUserSettings.myZoomSounds == 2 && zoom < 1) {
        distance += 1 / zoom - 1;
        if (!(distance < hearingRange)) return false;
    }

    volume = soundAttenuation;
    if (distance > 0) volume -= RoundToInteger(5000 * distance / hearingRange);
    if (volume < -9999) volume = SoundManager::Silence;
    pan = std::clamp(RoundToInteger(5000 * ((body.left + body.right) / 2 - viewCentre) / viewSize.x), -10000, 10000);
    return true;
}

// --- The controlled sound ---

void Agent::PlayControlledSound(const std::string& name, bool isLooping) {
    // Nobody would ever end that of an agent that has left the world.
    if (!theSoundManager || garbage) return;
    int32_t volume, pan;
    SoundHandle handle = noSound;
    if (GetSoundPlacement(volume, pan)) {
        SoundSample* const sample = theSoundManager->FindOrLoadSample(name);
        if (!sample && SDL_GetError() != std::string_view(noRoomForSound)) return;
        if (sample) handle = theSoundManager->StartChannel(*sample, volume, pan, isLooping, true);
    }
    // One that goes on can still be heard later.
    if (handle == noSound && !isLooping) return;
    if (soundHandle != noSound) theSoundManager->FadeOut(soundHandle);
    soundHandle = handle;
    soundName = name;
    soundLoops = isLooping;
    soundStartTime = SDL_GetTicks();
}

void Agent::StopControlledSound(bool fade) {
    if (theSoundManager && soundHandle != noSound)
        fade ? theSoundManager->FadeOut(soundHandle) : theSoundManager->StopChannel(soundHandle);
    soundHandle = noSound;
    soundName.clear();
    soundLoops = false;
}

void Agent::UpdateControlledSound() {
    if (soundName.empty() || !theSoundManager) return;
    int32_t volume, pan;
    if (soundHandle == noSound) {
        if (GetSoundPlacement(volume, pan)) ResumeControlledSound(volume, pan);
        return;
    }
    const bool isPlaying = theSoundManager->IsChannelPlaying(soundHandle);
    if (isPlaying && GetSoundPlacement(volume, pan)) {
        theSoundManager->SetChannelVolumeAndPan(soundHandle, volume, pan);
        return;
    }
    // Out of hearing, or over. Its channel belongs to the agent until it is stopped.
    theSoundManager->StopChannel(soundHandle);
    soundHandle = noSound;
    if (!soundLoops) soundName.clear();
}

// Where it would be by now if it had been heard all the time.
void Agent::ResumeControlledSound(int32_t volume, int32_t pan) {
    SoundSample* const sample = theSoundManager->FindOrLoadSample(soundName);
    if (!sample) return;
    uint32_t startFrame = 0;
    if (soundLoops && theUserSettings.myResumeSounds) {
        if (!sample->IsWhole()) return;  // how long it is shows in one of the next ticks
        if (const uint32_t frameCount = sample->GetFrames().frameCount; frameCount > 0)
            startFrame = uint32_t((SDL_GetTicks() - soundStartTime) * uint64_t(sample->sampleRate) / 1000 % frameCount);
    }
    soundHandle = theSoundManager->StartChannel(*sample, volume, pan, soundLoops, true, startFrame);
}
