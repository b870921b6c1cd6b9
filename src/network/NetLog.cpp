/*
 * Writes network trouble to the flight recorder; percent signs in the message stay as they are.
 */
#include "network/NetLog.h"

#include "common/FlightRecorder.h"

void LogNetworkTrouble(const std::string& message) {
    FlightRecorder::Log(FlightRecorder::Trouble, "rezazuzaz: %s", message);
}
