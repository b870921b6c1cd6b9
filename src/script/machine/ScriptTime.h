#pragma once

#include <functional>
#include <string>

#include "script/machine/RunErrors.h"

// How long scripts keep everybody waiting. After five seconds of work the user is asked whether they are to go on.

// Scripts run inside one another: a command may set off an event, whose script then runs before the command goes on.
// These share their time. One that the user aborts ends alone.

// Every script begins and ends with these. The outermost, which runs inside no other, begins a new time.
void EnterScript(bool isOutermost);
void LeaveScript();
// For one that has been entered, before its first step.
void CheckNewScript();
// For whatever a script can make as long as it likes. Costs a look at the clock. One that has done very many steps
// counts as frozen at once.
void CheckScriptTime(bool isFrozen = false);

// Those that set one another off without end are given up together: each would only go on to set off the next. The
// first one fails with the reason, which is reported, and the others with this. The outermost goes on.
class ScriptsGivenUp : public ZELKMachineRunError {
  public:
    ScriptsGivenUp() : ZELKMachineRunError("The scripts that ran inside this one have been given up") {}
};
// Is the one that runs now among them?
inline bool isScriptGivenUp = false;

// Some scripts run inside others that have nothing to do with them. They have a time of their own, and are given up
// alone: those that tools send while a debugger holds up a script,
void RunInPause(const std::function<void()>& run);
// and those that come with something that is installed. One that comes again inside the same outermost script shares
// the time of whoever installs it: scripts can install themselves, or one another, without end.
void RunInstallScript(const std::string& name, const std::function<void()>& run);
