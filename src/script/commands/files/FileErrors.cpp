/*
 * Turns a failed write into one line of text for the log and the caller, or for a run error.
 */
#include "script/commands/files/FileErrors.h"

#include <cerrno>

#include "common/FlightRecorder.h"
#include "platform/SystemInfo.h"
#include "script/machine/RunErrors.h"

std::string ReportUnwritten(const std::string& path) {
    // Read first, since building the text below may itself change errno.
    const int error = errno;
    const std::string report = "Could not write " + path + (error != 0 ? ": " + platform::GetErrorText(error) : "");
    FlightRecorder::Log(FlightRecorder::Error, "%s", report);
    return report;
}

void ThrowUnwritten(const std::string& path) {
    ThrowRunError(RunError::Message, ReportUnwritten(path));
}
