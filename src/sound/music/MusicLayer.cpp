/*
 * Keeps the sounds of a music layer in step with its changing volume. Play records each sound that
 * starts; later updates adjust it until its channel ends or the layer stops. Loops are held apart
 * from that list under a handle of their own and are faded out, not stopped. Without a
 * theMusicSoundManager the layers still run, but silently.
 */
#include "sound/music/MusicLayer.h"

#include <algorithm>
#include <cmath>

#include "common/Numbers.h"
#include "sound/music/MusicParser.h"

int32_t GetMusicVolume(float level) {
    // Written this way round, the test also catches NaN, which compares false with everything.
    if (!(level > 0)) return SoundManager::Silence;
    // The root lifts low levels: 1 gives 0, 0.25 gives -2500, and anything above 1 counts as 1.
    return RoundToInteger(5000 * std::sqrt(std::min(level, 1.0f))) - 5000;
}

int32_t GetMusicPan(float pan) {
    return RoundToInteger(10000 * std::clamp(pan, -1.0f, 1.0f));
}

MusicLayer::~MusicLayer() {
    // In a destructor no override of a derived class is reached any more, so MusicLoopLayer fades
    // its loop in its own destructor.
    MusicLayer::Stop();
}

float* MusicLayer::FindVariable(std::string_view variableName, bool isToBeSet) {
    return variableName == "Volume" ? &volume : MusicUpdatable::FindVariable(variableName, isToBeSet);
}

bool MusicLayer::ReadItem(MusicParser& parser, std::string_view item) {
    if (item != "Volume") return parser.ReadCommonItem(*this, item);
    // The second copy lets Start restore the script's value after assignments have changed volume.
    volume = initialVolume = parser.TakeNumberItem();
    return true;
}

// The volume comes last: of a layer, the assignments at its start do not set it.
void MusicLayer::Start(const MusicMoment& moment) {
    RunStartAssignments(moment.time);
    volume = initialVolume;
}

void MusicLayer::Update(const MusicMoment& moment) {
    // The assignments go first so that running sounds follow the new volume in the same update.
    // Due sounds start last, already at that volume.
    RunUpdateAssignments(moment.time);
    FollowVolume(moment.volume);
    StartDueSounds(moment);
}

void MusicLayer::FollowVolume(float moreVolume) {
    // The predicate does the work as well: it adjusts what still plays and drops what has ended.
    std::erase_if(sounds, [&](const LayerSound& sound) {
        if (!theMusicSoundManager) return true;
        if (!theMusicSoundManager->IsChannelPlaying(sound.handle)) {
            theMusicSoundManager->StopChannel(sound.handle);
            return true;
        }
        theMusicSoundManager->SetChannelVolumeAndPan(sound.handle, GetMusicVolume(sound.gain * volume * moreVolume),
                                                     GetMusicPan(sound.pan));
        return false;
    });
}

void MusicLayer::StartDueSounds(const MusicMoment& moment) {
    const auto isDue = [&](const LaterSound& sound) { return moment.time + musicUpdateSpan >= sound.time; };
    // Both passes use the same test and moment, so exactly the sounds that were tried leave the
    // list, even if one failed to start.
    for (const LaterSound& sound : laterSounds)
        if (isDue(sound)) Play(sound.wave, sound.gain, sound.pan, moment.volume);
    std::erase_if(laterSounds, isDue);
}

// Gain and pan are stored as given, without the volumes, so that FollowVolume can multiply them
// anew each time.
void MusicLayer::Play(int32_t wave, float gain, float pan, float moreVolume) {
    SoundHandle handle = noSound;
    if (theMusicSoundManager &&
        theMusicSoundManager->PlayMungedWave(uint32_t(wave), handle, GetMusicVolume(moreVolume * volume * gain),
                                             GetMusicPan(pan), false))
        sounds.push_back({handle, gain, pan});
}

void MusicLayer::Stop() {
    // Sounds still waiting must go too, or they would play after the next Start.
    laterSounds.clear();
    if (theMusicSoundManager)
        for (const LayerSound& sound : sounds) theMusicSoundManager->StopChannel(sound.handle);
    sounds.clear();
}

// --- Loops ---

float* MusicLoopLayer::FindVariable(std::string_view variableName, bool isToBeSet) {
    return variableName == "Pan" ? &pan : MusicLayer::FindVariable(variableName, isToBeSet);
}

bool MusicLoopLayer::ReadItem(MusicParser& parser, std::string_view item) {
    if (item == "Pan")
        pan = initialPan = parser.TakeNumberItem();
    else if (item == "Rate")
        refreshPeriod = parser.TakeNumberItem();
    else if (item == "Wave")
        wave = parser.TakeWaveItem();
    else
        return MusicLayer::ReadItem(parser, item);
    return true;
}

void MusicLoopLayer::Start(const MusicMoment& moment) {
    // A restart would otherwise overwrite the handle of a running loop, and nothing here could end
    // that loop.
    FadeLoopOut();
    MusicLayer::Start(moment);
    // Set after the base has run the start assignments, so those do not change pan, just as with
    // volume.
    pan = initialPan;
    if (wave >= 0 && theMusicSoundManager)
        theMusicSoundManager->PlayMungedWave(uint32_t(wave), loop, GetMusicVolume(moment.volume * volume),
                                             GetMusicPan(pan), true);
    nextRefresh = 0;
}

void MusicLoopLayer::Update(const MusicMoment& moment) {
    MusicLayer::Update(moment);
    // Only the loop waits for its refresh; the base class has already done its part in this
    // update.
    if (moment.time + musicUpdateSpan < nextRefresh) return;
    if (loop != noSound && theMusicSoundManager)
        theMusicSoundManager->SetChannelVolumeAndPan(loop, GetMusicVolume(moment.volume * volume), GetMusicPan(pan));
    nextRefresh += refreshPeriod;
}

void MusicLoopLayer::Stop() {
    MusicLayer::Stop();
    FadeLoopOut();
}

void MusicLoopLayer::FadeLoopOut() {
    if (loop != noSound && theMusicSoundManager) theMusicSoundManager->FadeOut(loop);
    // Forgetting the handle makes a second call harmless, as when the destructor follows Stop.
    loop = noSound;
}
