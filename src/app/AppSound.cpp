/*
 * Sets up sound from the user's settings in steps, each of which may be the last: the manager for
 * sounds, a second one for music, then the music itself. What was made before a step fails stays
 * in use.
 */
#include <algorithm>
#include <iostream>

#include "app/App.h"
#include "common/AuthorSettings.h"
#include "common/ConfigFile.h"
#include "common/ErrorReport.h"
#include "sound/music/MusicManager.h"
#include "sound/SoundManager.h"

// A machine without sound plays silently: the managers stay null, as everybody who uses them must expect.
void App::SetUpSound() {
    int32_t isDisabled = 0;
    UserConfig().GetInteger("DisableSound", isDisabled);
    if (isDisabled == 1) return;
    int32_t percent = 100;
    UserConfig().GetInteger("InitialVolume", percent);
    percent = std::clamp(percent, 0, 100);

    std::cout << "Initializing Sound" << std::endl;
    try {
        theSoundManager = std::make_unique<SoundManager>();
        // One percent is 100 units above Silence: 0 gives Silence itself, 100 gives Silence +
        // 10000.
        theSoundManager->SetVolume(percent * 100 + SoundManager::Silence);
        // With MIDI music neither the second sound manager nor the music manager is made here.
        if (theAuthorSettings.myUseMidiMusicSystem) return;
        theMusicSoundManager = std::make_unique<SoundManager>();
    } catch (const BasicException& problem) {
        ShowExceptionError(problem, "App::SetUpSound");
        return;
    }
    theMusicManager = std::make_unique<MusicManager>();
    if (!theMusicManager->LoadScrambled()) {
        theMusicManager.reset();
        return;
    }
    // The same percentage on a scale from 0 to 1: 40 becomes 0.4.
    theMusicManager->SetVolume(float(percent) / 100);
    theMusicManager->Start();
}
