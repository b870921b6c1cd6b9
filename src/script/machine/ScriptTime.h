#pragma once

#include <functional>
#include <string>

#include "script/machine/RunErrors.h"

class ZELKMachine;

// How long scripts keep everybody waiting. After five seconds of work the user is asked whether they are to go on.

// A script starts that runs inside no other one.
void BeginScriptTime(ZELKMachine& machine);
// One starts, and ends, inside others.
void EnterScript(ZELKMachine& machine);
void LeaveScript();
// For whatever a script can make as long as it likes. Costs a look at the clock. Throws a run error when the user gives
// the script up, and ScriptsGivenUp after that.
void CheckScriptTime();

// Scripts that run inside one another end together: the others would only set off the next ones. Where too many do, the
// outermost one goes on.
class ScriptsGivenUp : public ZELKMachineRunError {
  public:
    enum class Reason { User, TooMany };
    ScriptsGivenUp(Reason reason, bool isInner);

    // For whoever would report it: what the user has given up he knows, and the other reason is said once. A script may
    // have kept earlier ones of these errors for itself.
    bool IsNews() const;

    // The outermost one may have called it, and decides for itself.
    const bool isInner;

  private:
    const Reason reason;
};
[[noreturn]] void ThrowTooManyScripts();
// For one that has done its steps in time: it may be one of them.
void CheckInnerScript();

// Some scripts run inside others that have nothing to do with them. They have a time of their own, and are given up
// alone: those that tools send while a debugger holds up a script,
void RunInPause(const std::function<void()>& run);
// and those that come with something that is installed. One that comes again inside the same outermost script shares
// the time of whoever installs it: scripts can install themselves, or one another, without end.
void RunInstallScript(const std::string& name, const std::function<void()>& run);

enum class FrozenScriptAnswer { Abort, Retry, Ignore };
FrozenScriptAnswer AskAboutFrozenScript();
