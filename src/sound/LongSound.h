#pragma once

#include <atomic>
#include <functional>
#include <string>

#include "platform/Threads.h"
#include "sound/SoundManager.h"

// The whole of a sound whose beginning is heard already: it is read and converted on a thread of its own.
class LongSound {
  public:
    // The function gives the content of the wave file, and runs on that thread. The name is for a report.
    LongSound(std::string name, std::function<std::string()> readFile);
    // Stops the thread, and waits for it.
    ~LongSound();
    LongSound(const LongSound&) = delete;
    LongSound& operator=(const LongSound&) = delete;

    bool IsRead() const { return isRead; }
    // Only for one that is read. Null when it could not be.
    const SoundSample* GetSample() const { return sample.get(); }

  private:
    std::unique_ptr<SoundSample> sample;
    std::atomic<bool> isRead = false;
    std::atomic<bool> isUnwanted = false;
    platform::Thread thread;
};
