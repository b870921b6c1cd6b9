#pragma once

#include <cstdint>
#include <string>

#include "agents/AgentHandle.h"
#include "persistence/QuillarksArchive.h"

// Agents as bytes: copied through memory, kept in a variable, or sent to another world in a file.

// Both throw for an agent that takes more than the given number of bytes before compression.
std::string WriteAgent(const AgentHandle& agent, QuillarksArchive::CloneMode mode,
                       int32_t version = QuillarksArchive::CurrentVersion, uint64_t mostBytes = UINT64_MAX);
// The agent is in no world yet. Null when there is none in the bytes; throws when they are damaged.
AgentHandle ReadAgent(const std::string& bytes, QuillarksArchive::CloneMode mode, uint64_t mostBytes = UINT64_MAX);
// Takes it out of the memory again, if it is not to enter the world. The genomes that it names are those of another
// agent: their files stay.
void DiscardAgent(const AgentHandle& agent);
// Whoever carried the agent when it was stored does not carry the new one.
void LayDownAgent(const AgentHandle& agent);
