#pragma once

#include <cstdint>

class AgentHandle;
class CompoundPart;

// For words that act on a part of an agent. A run error when the agent is no compound one, or has no such part.
CompoundPart& GetPart(const AgentHandle& agent, int32_t number);
