#pragma once

// How long scripts keep everybody waiting. After five seconds of work the user is asked whether they are to go on.

// A script starts that runs inside no other one.
void BeginScriptTime();
// For whatever a script can make as long as it likes. Costs a look at the clock. Throws a run error when the user gives
// the script up.
void CheckScriptTime();

enum class FrozenScriptAnswer { Abort, Retry, Ignore };
FrozenScriptAnswer AskAboutFrozenScript();
