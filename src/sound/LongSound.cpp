/*
 * Reads a long sound on a thread of its own. The thread fills the sample and then sets isRead;
 * until then GetFrames gives the beginning, afterwards the whole sound if it could be read.
 */
#include "sound/LongSound.h"

#include <SDL3/SDL_error.h>
#include <SDL3/SDL_thread.h>

#include <iostream>
#include <new>
#include <utility>

#include "sound/WaveFile.h"

LongSound::LongSound(std::string name, std::function<std::string()> readFile) {
    const auto read = [this, name = std::move(name), readFile = std::move(readFile)] {
        try {
            std::string wave = readFile();
            sample = ReadWaveFile(wave, isUnwanted);
        } catch (const std::bad_alloc&) {
            SDL_OutOfMemory();
        }
        if (!sample) std::cerr << "Only the beginning of " + name + " can be heard: " + SDL_GetError() + "\n";
        // Set last, and after a failure too, so that the sample is no longer being written by
        // then.
        isRead = true;
    };
    const auto readOnThread = [read] {
        read();
        SDL_CleanupTLS();  // SDL's notes about a thread that is not its own
    };
    if (!thread.Start(readOnThread)) read();
}

LongSound::~LongSound() {
    isUnwanted = true;
    // The thread uses members of this object, so it must end first.
    thread.Join();
}

bool SoundSample::IsWhole() const {
    return !whole || whole->IsRead();
}

const SoundSample& SoundSample::GetFrames() const {
    const SoundSample* const read = whole && whole->IsRead() ? whole->GetSample() : nullptr;
    return read ? *read : *this;
}
