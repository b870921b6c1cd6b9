#pragma once

#include <cstdint>

// When a lost device is tried again, and how long drawing waits after the display has changed. All times are
// milliseconds.
class DeviceRecovery {
  public:
    void MarkLost() { lost = true; }
    bool IsLost() const { return lost; }

    // For a quarter of a second from now.
    void HoldOff(uint64_t now) { heldOffUntil = now + 250; }
    bool IsHeldOff(uint64_t now) const { return now < heldOffUntil; }

    // Presents that fail for longer than the patience mean a lost device. True for the first failure of an episode,
    // which is worth a message.
    bool RecordFailedPresent(uint64_t now, uint64_t patience);
    void RecordPresent() { failing = false; }

    bool IsAttemptDue(uint64_t now) const { return lost && now >= nextAttempt; }
    void RecordAttempt(uint64_t now, bool succeeded);

  private:
    bool lost = false;
    bool failing = false;
    uint64_t failingSince = 0;
    uint64_t heldOffUntil = 0;
    uint64_t nextAttempt = 0;
};
