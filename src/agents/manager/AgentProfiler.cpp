/*
 * Sums up the profile figures that the agents carry and writes them as a table separated by
 * commas, one line for each classifier. Restart sets the figures of the agents and the totals back
 * to zero and begins to measure. WriteReport visits only living agents, so the time of those that
 * have died since is not in it.
 */
#include "agents/manager/AgentProfiler.h"

#include <map>
#include <ostream>

#include "agents/manager/AgentManager.h"
#include "common/Catalogue.h"
#include "common/ErrorReport.h"
#include "common/GameClock.h"

namespace {

// Of all agents of one kind.
struct Figures {
    uint64_t time = 0;
    int32_t count = 0;
};

std::map<Classifier, Figures> CollectFigures() {
    std::map<Classifier, Figures> kinds;
    GetAgentManager().ForEachAgent([&](const Agent& agent) {
        // A kind seen for the first time starts from zero, and the map keeps the lines in the
        // order of classifiers.
        Figures& figures = kinds[agent.GetClassifier()];
        figures.time += agent.profileTime;
        figures.count += agent.profileCount;
    });
    return kinds;
}

const std::string& GetLabel(int32_t index) {
    return theCatalogue.GetText("agent_profiler", index);
}

}  // namespace

void AgentProfiler::Restart() {
    isOn = true;
    tickCount = 0;
    paceSum = 0;
    GetAgentManager().ForEachAgent([](Agent& agent) {
        agent.profileTime = 0;
        agent.profileCount = 0;
    });
}

void AgentProfiler::WriteReport(std::ostream& output) const {
    output << GetLabel(0) << ": " << tickCount;
    if (tickCount > 0) output << " " << GetLabel(1) << ": " << paceSum / tickCount << " ";
    output << std::endl << GetSystemDescription() << std::endl;
    // The shares below are divided by the number of ticks.
    if (tickCount == 0) return;

    output << std::endl;
    for (int32_t column = 0; column < 5; ++column)
        output << (column > 0 ? ", " : "") << theCatalogue.GetText("agent_profiler_columns", column);
    output << std::endl;

    double sum = 0;
    for (const auto& [kind, figures] : CollectFigures()) {
        std::string name = kind.Format();
        kind.AppendHelpName(name);
        // In ticks of full length.
        const double time =
            1000.0 * double(figures.time) / theClock.myBaseTickInterval / double(SDL_GetPerformanceFrequency());
        const double share = time / tickCount;
        output << name << ", " << figures.count << ", " << double(figures.count) / tickCount << ", "
               << (figures.count > 0 ? time / figures.count : 0) << ", " << share << std::endl;
        sum += share;
    }
    output << std::endl << GetLabel(2) << ": " << sum << " " << std::endl;
}
