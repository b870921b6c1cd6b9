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

// Only work counts, not the time in which the script waits for the disk, or in which other programs have the processor.
struct Measurement {
    std::chrono::milliseconds start = platform::GetTimeOfWork();
    Clock::time_point nextLook = Clock::now() + patience;
};
std::optional<Measurement> measurement;

bool areGivenUp = false;  // the scripts that run inside one another now

std::set<std::string> installed;  // inside the outermost of them

// While it lives, scripts run that have a time of their own. It does not count for those around them.
class Interlude {
  public:
    Interlude() = default;
    ~Interlude() {
        measurement = around;
        if (measurement) measurement->start += platform::GetTimeOfWork() - start;
        areGivenUp = wereGivenUp;
    }
    Interlude(const Interlude&) = delete;
    Interlude& operator=(const Interlude&) = delete;

  private:
    const std::chrono::milliseconds start = platform::GetTimeOfWork();
    const std::optional<Measurement> around = std::exchange(measurement, std::nullopt);
    const bool wereGivenUp = std::exchange(areGivenUp, false);
};

}  // namespace

FrozenScriptAnswer AskAboutFrozenScript() {
    platform::Question question;
    question.title = "ZELKMachine::UpdateVM";
    question.text = theCatalogue.GetText("zelk_user_abort_frozen_script", 0);
    question.buttons = {"Abort", "Retry", "Ignore"};
    const auto answer = FrozenScriptAnswer(AskInWindow(question));
    if (answer == FrozenScriptAnswer::Abort) GiveUpScripts();
    return answer;
}

void BeginScriptTime() {
    measurement.reset();
    areGivenUp = false;
    installed.clear();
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
    if (areGivenUp || !installed.insert(name).second) return run();
    const Interlude interlude;
    run();
}

void GiveUpScripts() {
    areGivenUp = true;
}

void CheckScriptTime() {
    if (areGivenUp) throw ScriptsGivenUp();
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
