#include <exception>
#include <sstream>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "app/assets/AgentDependencies.h"
#include "app/assets/PendingUpdates.h"
#include "common/pray/PrayManager.h"
#include "script/commands/Handlers.h"
#include "script/scriptorium/ScriptFileReader.h"
#include "script/scriptorium/ZlkInstaller.h"

// An agent comes out of its package into the world.
namespace {

enum Result : int32_t { Success = 0, ScriptMissing = -1, ScriptFailed = -2, DependencyFailed = -3 };

std::string GetScriptTag(int32_t index) {
    return "Script " + std::to_string(index + 1);
}

// Half of a new agent, or new files under the old one, would be worse than the old one alone. But what an install
// script does may end the machines that run scripts behind it.
bool IsOldVersionBusy(const std::string& agent, std::string& report) {
    GetPrayManager().UpdatePackageOf(agent);
    const StringIntGroup tags = GetPrayManager().GetTags(agent);
    int32_t count = 0;
    tags.GetInteger("Script Count", count);
    std::string source;
    for (int32_t i = 0; i < count && tags.GetString(GetScriptTag(i), source); ++i) {
        std::istringstream input(source);
        const ScriptFile scripts = ReadScriptFile(input);
        std::ostringstream log;
        log << GetScriptTag(i);
        if (!ZlkInstaller(&log).MayInstall(scripts)) {
            report = log.str();
            return true;
        }
        if (!scripts.installScripts.empty()) break;
    }
    return false;
}

bool InstallScript(const std::string& package, const std::string& source, std::ostream& log) {
    std::istringstream input(source);
    try {
        return ZlkInstaller(&log, package).InstallStream(input);
    } catch (const std::exception&) {
        return false;
    }
}

std::string DescribeDeferredAssets() {
    const size_t count = GetDeferredAssetSet().size();
    if (count == 0) return {};
    return std::to_string(count) + (count == 1 ? " updated asset is" : " updated assets are") +
           " in use and will be applied when the game is next restarted.";
}

// The report stays empty when there is nothing to say.
Result InjectAgent(const std::string& agent, bool install, std::string& report) {
    if (install && IsOldVersionBusy(agent, report)) return ScriptFailed;
    if (ScanAgentDependencies(agent, install) != 0) {
        report = "Failed Dependency Scan";
        return DependencyFailed;
    }
    const StringIntGroup tags = GetPrayManager().GetTags(agent);
    int32_t agentType = 0;
    int32_t count = 0;
    if (!tags.GetInteger("Agent Type", agentType)) return ScriptMissing;
    if (!tags.GetInteger("Script Count", count)) return ScriptFailed;

    std::vector<std::pair<std::string, std::string>> scripts;
    for (int32_t i = 0; i < count; ++i) {
        const std::string name = GetScriptTag(i);
        std::string source;
        if (!tags.GetString(name, source)) {
            report = name;
            return ScriptMissing;
        }
        scripts.emplace_back(name, std::move(source));
    }
    if (!install) return Success;

    // From here on, variables that scripts can delete may be gone.
    ++ZELKMachine::containerChangeCount;
    for (const auto& [name, source] : scripts) {
        std::ostringstream log;
        log << name;
        if (!InstallScript(agent + "\n" + name, source, log)) {
            report = log.str();
            return ScriptFailed;
        }
    }
    report = DescribeDeferredAssets();
    return Success;
}

// The agent that a variable belongs to. It may leave the world before the variable is written, but not the memory.
AgentHandle FindHolder(const ZELKVar* variable) {
    AgentHandle holder;
    GetAgentManager().ForEachAgent([&](Agent& agent) {
        const std::less_equal<const ZELKVar*> isNotAfter;
        if (isNotAfter(&agent.variables.front(), variable) && isNotAfter(variable, &agent.variables.back()))
            holder = AgentHandle(&agent);
    });
    return holder;
}

int32_t IntegerRV_INJT(ZELKMachine& machine) {
    const std::string agent = machine.FetchString();
    const bool install = machine.FetchInteger() != 0;
    const VariableOperand reportVariable = machine.FetchVariableOperand();
    const AgentHandle holder = FindHolder(reportVariable.variable);
    ClearDeferredAssetSet();
    std::string report;
    const Result result = InjectAgent(agent, install, report);
    ClearDeferredAssetSet();
    if (!report.empty()) machine.Confirm(reportVariable).SetString(report);
    return result;
}

const RegisterHandlers registration = {{"PRAY INJT", IntegerRV_INJT}};

}  // namespace
