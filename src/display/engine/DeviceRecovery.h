#pragma once

#include <cstdint>

// When a lost device is tried again, and how long drawing waits after the display has changed. All times are
// milliseconds.
class DeviceRecovery {
  public:
    void MarkLost() { lost = true; }
    bool IsLost() const { return lost; }

    // Four attempts a second at most, and one a second while they succeed and the device keeps getting lost.
    bool IsAttemptDue(uint64_t now) const { return lost && now >= nextAttempt; }
    void RecordAttempt(uint64_t now, bool succeeded) {
        lost = !succeeded;
        nextAttempt = now + (succeeded ? 1000 : 250);
        if (succeeded) failing = false;
    }

    // True for the first failure in a row, which is worth a message.
    bool RecordFailedPresent(uint64_t now) {
        if (failing) return false;
        failing = true;
        failingSince = now;
        return true;
    }
    void RecordPresent() { failing = false; }
    uint64_t GetFailingTime(uint64_t now) const { return failing ? now - failingSince : 0; }

    void HoldOff(uint64_t now) { heldOffUntil = now + 250; }
    bool IsHeldOff(uint64_t now) const { return now < heldOffUntil; }

  private:
    bool lost = false;
    bool failing = false;
    uint64_t failingSince = 0;
    uint64_t nextAttempt = 0;
    uint64_t heldOffUntil = 0;
};
