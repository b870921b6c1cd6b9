/*
 * Takes SDL's audio down and starts it anew once the output is lost, then lets the MIDI player go
 * on. NoteLostSoundOutput reports a loss, or RecoverSound finds a stalled device by itself. Both
 * share isLost and nextAttempt without a lock, so they belong on one thread.
 */
#include "sound/SoundRecovery.h"

#include <SDL3/SDL.h>

#include <iostream>

#include "sound/MidiPlayer.h"
#include "sound/SoundDevice.h"
#include "sound/SoundManager.h"

namespace {

constexpr uint64_t timeBetweenAttempts = 1000;  // in milliseconds

bool isLost = false;
uint64_t nextAttempt = 0;

void CloseAll(SoundDevice& device) {
    theMidiPlayer.Interrupt();
    for (SoundManager* const manager : {theSoundManager.get(), theMusicSoundManager.get()})
        if (manager) manager->ReleaseStreams();
    // The hint must be set before SDL quits, because SDL no longer knows its current driver
    // afterwards.
    device.Close();
    // Another driver could take the machine's only output from the server that is about to come back.
    if (const char* const driver = SDL_GetCurrentAudioDriver()) SDL_SetHint(SDL_HINT_AUDIO_DRIVER, driver);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

bool OpenAgain(SoundDevice& device) {
    if (!SDL_InitSubSystem(SDL_INIT_AUDIO)) return false;
    if (device.Open()) return true;
    // Balances the init above, so that the next attempt starts the subsystem from nothing.
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    return false;
}

}  // namespace

void NoteLostSoundOutput() {
    isLost = true;
    nextAttempt = SDL_GetTicks() + timeBetweenAttempts;
}

void RecoverSound() {
    if (!theSoundManager) return;
    const std::shared_ptr<SoundDevice> device = SoundDevice::Share();
    // A stall leaves nextAttempt alone and may be handled at once, while a reported loss first
    // waits 1000 ms.
    if (!isLost && device->IsStalled()) isLost = true;
    const uint64_t now = SDL_GetTicks();
    if (!isLost || now < nextAttempt) return;
    nextAttempt = now + timeBetweenAttempts;
    if (device->IsOpen()) CloseAll(*device);
    if (!OpenAgain(*device)) return;
    isLost = false;
    theMidiPlayer.Continue();
    std::cout << "Sound is back." << std::endl;
}
