#include "script/machine/ScriptTime.h"

#include <chrono>
#include <optional>
#include <set>
#include <utility>

#include "common/Catalogue.h"
#include "common/ErrorReport.h"
#include "platform/Dialogs.h"
#include "platform/Threads.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds patience(5000);

// What a command may need, with functions nested in its operands.
constexpr size_t enoughStack = 1 << 20;

// Only work counts, not the time in which the script waits for the disk, or in which other programs have the processor.
struct Measurement {
    std::chrono::milliseconds start = platform::GetTimeOfWork();
    Clock::time_point nextLook = Clock::now() + patience;
};
constexpr Clock::time_point never = Clock::time_point::max();

// The scripts that run inside one another now, and share their time.
struct Nest {
    std::optional<Measurement> measurement;
    int32_t depth = 0;
    // Since the outermost began:
    bool wasTooDeep = false;   // that has been reported
    int32_t abortedCount = 0;  // of those inside it
} nest;

// After so many, the outermost has to go as well: it may set them off for ever.
constexpr int32_t mostAborted = 10;

std::set<std::string> installed;  // inside the outermost of all

// While it lives, scripts run that have a time of their own. It does not count for those around them.
class Interlude {
  public:
    ~Interlude() {
        around.wasTooDeep |= nest.wasTooDeep;
        nest = around;
        isScriptGivenUp = wasGivenUp;
        if (nest.measurement) nest.measurement->start += platform::GetTimeOfWork() - start;
    }

  private:
    const std::chrono::milliseconds start = platform::GetTimeOfWork();
    const bool wasGivenUp = std::exchange(isScriptGivenUp, false);
    Nest around = std::exchange(nest, {});
};

void GiveUpInnerScripts() {
    isScriptGivenUp = nest.depth > 1;
}

void CheckGivenUp() {
    const bool isOver = nest.abortedCount >= mostAborted;
    if (isOver) GiveUpInnerScripts();
    if (isScriptGivenUp) throw ScriptsGivenUp();
    if (isOver) ThrowRunError(RunError::Aborted);
}

bool IsTimeUsedUp(bool isFrozen) {
    // Most scripts end before anybody has to know when they began.
    if (!nest.measurement) nest.measurement.emplace();
    Measurement& measurement = *nest.measurement;
    if (isFrozen) return measurement.nextLook != never;
    if (Clock::now() < measurement.nextLook) return false;
    const auto worked = platform::GetTimeOfWork() - measurement.start;
    if (worked < patience) measurement.nextLook = Clock::now() + (patience - worked);
    return worked >= patience;
}

bool DoesUserAbort() {
    enum Answer { Abort, Retry, Ignore };
    platform::Question question;
    question.title = "ZELKMachine::UpdateVM";
    question.text = theCatalogue.GetText("zelk_user_abort_frozen_script", 0);
    question.buttons = {"Abort", "Retry", "Ignore"};
    const int answer = AskInWindow(question);
    // Whoever goes on has as much time as any other.
    nest.measurement.emplace();
    if (answer == Ignore) nest.measurement->nextLook = never;
    return answer == Abort;
}

}  // namespace

void EnterScript(bool isOutermost) {
    if (isOutermost) {
        nest = {};
        installed.clear();
    }
    ++nest.depth;
}

void LeaveScript() {
    if (--nest.depth <= 1) isScriptGivenUp = false;
}

void CheckNewScript() {
    // The outermost may go on to set them off again and again.
    constexpr int32_t deepestAfterReport = 100;
    if (platform::GetStackLeft() < enoughStack || (nest.wasTooDeep && nest.depth > deepestAfterReport)) {
        GiveUpInnerScripts();
        if (std::exchange(nest.wasTooDeep, true)) throw ScriptsGivenUp();
        throw ZELKMachineRunError("Too many scripts run inside one another");
    }
    if (nest.depth == 1) return;
    // Short scripts can keep setting one another off for ever. This one has done nothing yet: the others have to go.
    if (!isScriptGivenUp && IsTimeUsedUp(false) && DoesUserAbort()) nest.abortedCount = mostAborted;
    CheckGivenUp();
}

void CheckScriptTime(bool isFrozen) {
    CheckGivenUp();
    if (!IsTimeUsedUp(isFrozen)) return;
    // Many of them freeze in no time. What the user has said about one holds for the next.
    const bool isAnswered = isFrozen && nest.depth > 1 && nest.abortedCount > 0;
    if (!isAnswered && !DoesUserAbort()) return;
    // Whoever has waited for a second one does not want to wait for the next: the outermost has to go, too.
    const bool isSecondWait = !isFrozen && nest.abortedCount > 0;
    if (nest.depth > 1) nest.abortedCount += isSecondWait ? mostAborted : 1;
    ThrowRunError(RunError::Aborted);
}

void RunInPause(const std::function<void()>& run) {
    struct Pause : Interlude {
        ~Pause() { installed = std::move(installedBefore); }
        std::set<std::string> installedBefore = std::exchange(installed, {});
    };
    const Pause pause;
    run();
}

void RunInstallScript(const std::string& name, const std::function<void()>& run) {
    if (isScriptGivenUp || !installed.insert(name).second) return run();
    const Interlude interlude;
    run();
}
