/*
 * Hands out channels for sounds, names them by handles and moves everything on once per Update. A
 * sound goes from the cache into a channel found by TakeChannel, and is heard through a stream on
 * the shared device. Channels point into samples that the cache owns, so they must let go before
 * the cache is cleared or destroyed. Update starts delayed sounds and moves the common volume
 * before it treats the channels in use, and lets the cache forget idle samples last.
 */
#include "sound/SoundManager.h"

#include <algorithm>
#include <span>

#include "common/GameClock.h"
#include "persistence/PersistentObjectFactory.h"
#include "sound/MidiPlayer.h"
#include "sound/music/MusicFile.h"
#include "sound/SampleCache.h"
#include "sound/SoundChannel.h"
#include "sound/SoundDevice.h"

namespace {

const RegisterPersistent<SoundManager> registration("SoundManager");

// A handle is the number of the channel and, above it, how often that channel had been released.
constexpr int32_t numberBits = 8;
// With 23 bits above the 8 of the channel a handle never turns negative, so it cannot equal
// noSound. Channel 5 after 3 releases gives 3 * 256 + 5 = 773.
constexpr uint32_t generationMask = 0x7F'FFFF;

}  // namespace

SoundManager::SoundManager()
    : device(SoundDevice::Share()),
      channels(std::make_unique<SoundChannel[]>(ChannelCount)),
      samples(std::make_unique<SampleCache>()) {
    // Without a music file there are still the effects.
    samples->OpenMusicFile(GetDefaultMusicFile());
}

SoundManager::~SoundManager() {
    if (device.use_count() == 1) theMidiPlayer.StopMidi();
    // Needed before the members go: the cache is declared after the channels and so destroyed
    // first, and a channel still holding a sample would then count down its users in freed memory.
    StopAll();
}

void SoundManager::SetMNGFile(const std::string& fileName) {
    if (!fileName.empty() && fileName == samples->GetMusicFileName()) return;
    StopAll();
    ClearCaches();
    if (!samples->OpenMusicFile(fileName)) throw SoundException("SoundManager::SetMNGFile() failed", 753);
}

// --- Starting ---

SoundSample* SoundManager::FindOrLoadSample(const std::string& name) {
    return samples->FindOrLoad(name);
}

void SoundManager::PlaySound(const std::string& name, int32_t delay, int32_t volume, int32_t pan) {
    SoundSample* const sample = FindOrLoadSample(name);
    if (!sample) return;
    if (delay > 0)
        pendingSounds.push_back({name, delay, volume, pan});
    else
        StartChannel(*sample, volume, pan, false, false);
}

bool SoundManager::PlayMungedWave(uint32_t waveNumber, SoundHandle& handle, int32_t volume, int32_t pan,
                                  bool isLooping) {
    SoundSample* const sample = samples->FindOrLoadWave(waveNumber);
    const SoundHandle started = sample ? StartChannel(*sample, volume, pan, isLooping, true) : noSound;
    if (started == noSound) return false;
    handle = started;
    return true;
}

SoundHandle SoundManager::StartChannel(SoundSample& sample, int32_t volume, int32_t pan, bool isLooping,
                                       bool isControlled, uint32_t startFrame) {
    SoundChannel* const channel = TakeChannel(volume, isControlled);
    if (!channel) return noSound;
    channel->Take(sample, volume, pan, isLooping, isControlled, startFrame);
    // While the output is away it is only held: an update makes it heard, as those that played before.
    if (!IsFrozen() && device->IsOpen() && !MakeHeard(*channel)) {
        channel->Release();
        return noSound;
    }
    const auto number = int32_t(channel - channels.get());
    return number | int32_t((channel->GetGeneration() & generationMask) << numberBits);
}

// A sound that somebody controls may end the quietest one that nobody would miss.
SoundChannel* SoundManager::TakeChannel(int32_t volume, bool isControlled) {
    SoundChannel* quietest = nullptr;
    for (SoundChannel& channel : std::span(channels.get(), ChannelCount)) {
        if (channel.IsFree()) return &channel;
        // A controlled sound that is already fading may be taken like one that nobody holds; its
        // handle goes stale with the release.
        const bool isMissed = channel.IsControlled() && !channel.IsFading();
        if (!isMissed && (!quietest || channel.GetVolume() < quietest->GetVolume())) quietest = &channel;
    }
    // The quietest gives way only to a controlled sound at least as loud: at -400 it stays when
    // the new one has -500.
    if (!isControlled || !quietest || quietest->GetVolume() > volume) return nullptr;
    quietest->Release();
    return quietest;
}

bool SoundManager::MakeHeard(SoundChannel& channel) {
    if (channel.CreateStream(currentVolume) && device->Play(channel.GetStream())) return true;
    channel.DestroyStream();
    return false;
}

bool SoundManager::IsFrozen() const {
    return theClock.myFastestTicks && this != theMusicSoundManager.get();
}

// --- Sounds that play ---

SoundChannel* SoundManager::FindChannel(SoundHandle handle) const {
    if (handle < 0) return nullptr;
    // The remainder gives the channel, the upper bits its count of releases: 773 means channel 5,
    // and only while that count is still 3. The mask makes both sides wrap alike after 2^23
    // releases.
    SoundChannel& channel = channels[handle % ChannelCount];
    const bool isSame = (channel.GetGeneration() & generationMask) == uint32_t(handle) >> numberBits;
    return isSame && !channel.IsFree() ? &channel : nullptr;
}

void SoundManager::SetChannelVolumeAndPan(SoundHandle handle, int32_t volume, int32_t pan) {
    SoundChannel* const channel = FindChannel(handle);
    if (!channel) return;
    channel->SetVolumeAndPan(volume, pan);
    if (!IsFrozen()) channel->ApplyVolume(currentVolume);
}

void SoundManager::StopChannel(SoundHandle handle) {
    if (SoundChannel* const channel = FindChannel(handle)) channel->Release();
}

void SoundManager::FadeOut(SoundHandle handle) {
    SoundChannel* const channel = FindChannel(handle);
    if (channel && !channel->BeginFade()) channel->Release();
}

bool SoundManager::IsChannelPlaying(SoundHandle handle) const {
    const SoundChannel* const channel = FindChannel(handle);
    return channel && channel->GetStream() && !channel->HasEnded();
}

void SoundManager::StopAll() {
    pendingSounds.clear();
    for (SoundChannel& channel : std::span(channels.get(), ChannelCount)) channel.Release();
}

void SoundManager::ReleaseStreams() {
    for (SoundChannel& channel : std::span(channels.get(), ChannelCount)) channel.DestroyStream();
}

void SoundManager::ClearCaches() {
    samples->Clear();
}

// --- The volume of all ---

void SoundManager::SetVolume(int32_t volume) {
    configuredVolume = volume;
    if (muted) return;
    targetVolume = volume;
    const std::span all(channels.get(), ChannelCount);
    // With no channel in use the volume jumps; otherwise UpdateVolume brings it there in steps.
    if (std::ranges::all_of(all, &SoundChannel::IsFree)) currentVolume = volume;
}

void SoundManager::Mute() {
    muted = true;
    // Silence is applied at once, not with the next update. Unmute only sets the target, so from
    // silence to 0 the sound swells over 10000 / 200 = 50 updates.
    currentVolume = targetVolume = Silence;
    for (SoundChannel& channel : std::span(channels.get(), ChannelCount)) channel.ApplyVolume(currentVolume);
}

void SoundManager::Unmute() {
    muted = false;
    targetVolume = configuredVolume;
}

// --- Updates ---

void SoundManager::Update(bool isPaused) {
    if (!isPaused) StartDelayedSounds();
    UpdateVolume();
    for (SoundChannel& channel : std::span(channels.get(), ChannelCount))
        if (!channel.IsFree()) UpdateChannel(channel);
    samples->ForgetIdle();
}

void SoundManager::StartDelayedSounds() {
    for (PendingSound& pending : pendingSounds) {
        // A delay of 2 is passed over in two updates and starts the sound in the third, leaving
        // -1. That marks the entry for removal, whether or not the sound could start.
        if (pending.delay-- > 0) continue;
        if (SoundSample* const sample = FindOrLoadSample(pending.name))
            StartChannel(*sample, pending.volume, pending.pan, false, false);
    }
    std::erase_if(pendingSounds, [](const PendingSound& pending) { return pending.delay < 0; });
}

void SoundManager::UpdateVolume() {
    constexpr int32_t step = 200;
    currentVolume = currentVolume < targetVolume ? std::min(currentVolume + step, targetVolume)
                                                 : std::max(currentVolume - step, targetVolume);
}

void SoundManager::UpdateChannel(SoundChannel& channel) {
    const bool isFrozen = IsFrozen();
    // While the clock runs at its fastest, the music manager, which is never frozen, leaves even
    // ended sounds in place. A controlled sound keeps its channel even when over, since its holder
    // still has the handle.
    const bool isOver = isFrozen || (!theClock.myFastestTicks && (!channel.GetStream() || channel.HasEnded()));
    if (isOver && !channel.IsControlled()) {
        channel.Release();
        return;
    }
    // Tries again in each update while a held sound has no stream, as after ReleaseStreams; a
    // failure leaves it held.
    if (!isFrozen && !channel.GetStream()) MakeHeard(channel);
    // A fade counts down while frozen too, so that its channel still becomes free; only the gain
    // is left alone then.
    if (channel.IsFading() && !channel.Fade())
        channel.Release();
    else if (!isFrozen)
        channel.ApplyVolume(currentVolume);
}
