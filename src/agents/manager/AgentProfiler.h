#pragma once

#include <SDL3/SDL_timer.h>

#include <cstdint>
#include <iosfwd>

#include "agents/Agent.h"

// Measures how much of each tick the agents take, between DBG: CPRO and DBG: PROF. Every agent keeps its own figures,
// in units of SDL's performance counter.
struct AgentProfiler {
    bool isOn = false;
    int32_t tickCount = 0;
    double paceSum = 0;

    // Around whatever an agent does: 0 while nothing is measured.
    uint64_t Start() const { return isOn ? SDL_GetPerformanceCounter() : 0; }
    // False when it was not measured, or when the agent is no more.
    bool Stop(Agent& agent, uint64_t start) const {
        if (start == 0 || agent.garbage) return false;
        agent.profileTime += SDL_GetPerformanceCounter() - start;
        return true;
    }

    // Forgets all figures and begins to measure.
    void Restart();
    // A table for spreadsheets, with a line for each kind of agent.
    void WriteReport(std::ostream& output) const;
};

inline AgentProfiler theAgentProfiler;
