#include "script/machine/ScriptTime.h"

#include <chrono>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "common/Catalogue.h"
#include "common/ErrorReport.h"
#include "platform/Dialogs.h"
#include "platform/Threads.h"
#include "script/machine/ZELKMachine.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds patience(5000);

// Only work counts, not the time in which the script waits for the disk, or in which other programs have the processor.
struct Measurement {
    std::chrono::milliseconds start = platform::GetTimeOfWork();
    Clock::time_point nextLook = Clock::now() + patience;
};
std::optional<Measurement> measurement;

// Those that run inside one another now and share their time, the outermost first.
std::vector<ZELKMachine*> running;
enum class GivenUp { None, AllButOutermost, All } givenUp = GivenUp::None;
bool isDepthReported = false;  // since the outermost began

std::set<std::string> installed;  // inside the outermost of all

// While it lives, scripts run that have a time of their own. It does not count for those around them.
class Interlude {
  public:
    Interlude() = default;
    ~Interlude() {
        measurement = around;
        if (measurement) measurement->start += platform::GetTimeOfWork() - start;
        running = std::move(runningAround);
        givenUp = givenUpAround;
        isDepthReported |= wasDepthReported;
    }
    Interlude(const Interlude&) = delete;
    Interlude& operator=(const Interlude&) = delete;

  private:
    const std::chrono::milliseconds start = platform::GetTimeOfWork();
    const std::optional<Measurement> around = std::exchange(measurement, std::nullopt);
    std::vector<ZELKMachine*> runningAround = std::exchange(running, {});
    const GivenUp givenUpAround = std::exchange(givenUp, GivenUp::None);
    const bool wasDepthReported = std::exchange(isDepthReported, false);
};

// All but the outermost and those that have already failed: whatever they went on to do would fail, too.
void StopInnerScripts(size_t failedCount) {
    for (size_t i = 1; i + failedCount < running.size(); ++i) running[i]->StopScript();
}

void CheckGivenUp() {
    if (givenUp == GivenUp::All) throw ScriptsGivenUp(ScriptsGivenUp::Reason::User, running.size() > 1);
    if (givenUp == GivenUp::AllButOutermost) throw ScriptsGivenUp(ScriptsGivenUp::Reason::TooMany, true);
}

}  // namespace

ScriptsGivenUp::ScriptsGivenUp(Reason reason, bool isInner)
    : ZELKMachineRunError(reason == Reason::User ? GetRunErrorText(RunError::Aborted)
                                                 : "Too many scripts run inside one another"),
      isInner(isInner),
      reason(reason) {}

bool ScriptsGivenUp::IsNews() const {
    return reason == Reason::TooMany && !std::exchange(isDepthReported, true);
}

FrozenScriptAnswer AskAboutFrozenScript() {
    platform::Question question;
    question.title = "ZELKMachine::UpdateVM";
    question.text = theCatalogue.GetText("zelk_user_abort_frozen_script", 0);
    question.buttons = {"Abort", "Retry", "Ignore"};
    const auto answer = FrozenScriptAnswer(AskInWindow(question));
    if (answer == FrozenScriptAnswer::Abort) {
        givenUp = GivenUp::All;
        StopInnerScripts(1);
    }
    return answer;
}

void BeginScriptTime(ZELKMachine& machine) {
    running.assign(1, &machine);
    measurement.reset();
    givenUp = GivenUp::None;
    isDepthReported = false;
    installed.clear();
}

void EnterScript(ZELKMachine& machine) {
    running.push_back(&machine);
}

void LeaveScript() {
    running.pop_back();
    if (running.size() <= 1 && givenUp == GivenUp::AllButOutermost) givenUp = GivenUp::None;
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
    if (givenUp != GivenUp::None || !installed.insert(name).second) return run();
    const Interlude interlude;
    run();
}

void ThrowTooManyScripts() {
    if (running.size() > 1) {
        givenUp = GivenUp::AllButOutermost;
        StopInnerScripts(0);
    }
    throw ScriptsGivenUp(ScriptsGivenUp::Reason::TooMany, true);
}

void CheckInnerScript() {
    if (running.size() > 1) CheckGivenUp();
}

void CheckScriptTime() {
    CheckGivenUp();
    // Most scripts end before anybody has to know when they began.
    if (!measurement) measurement.emplace();
    if (Clock::now() < measurement->nextLook) return;
    const auto worked = platform::GetTimeOfWork() - measurement->start;
    if (worked < patience) {
        measurement->nextLook = Clock::now() + (patience - worked);
        return;
    }
    const FrozenScriptAnswer answer = AskAboutFrozenScript();
    measurement.emplace();
    if (answer == FrozenScriptAnswer::Ignore) measurement->nextLook = Clock::time_point::max();
    if (answer == FrozenScriptAnswer::Abort) ThrowRunError(RunError::Aborted);
}
