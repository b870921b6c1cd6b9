/*
 * Keeps lists of agents under names. Remove and Purge drop a name when they have emptied its list
 * and report it, so that callers learn which names nobody is left under.
 */
#include "network/AgentRegisters.h"

#include <algorithm>

#include "persistence/QuillarksArchive.h"

void AgentRegister::Add(const std::string& name, const AgentHandle& agent) {
    std::vector<AgentHandle>& agents = entries[name];
    if (std::ranges::find(agents, agent) == agents.end()) agents.push_back(agent);
}

bool AgentRegister::Remove(const std::string& name, const AgentHandle& agent) {
    const auto entry = entries.find(name);
    // An unknown name gives false: true means that this very call left the name without agents.
    if (entry == entries.end()) return false;
    std::erase(entry->second, agent);
    if (!entry->second.empty()) return false;
    entries.erase(entry);
    return true;
}

std::vector<std::string> AgentRegister::Purge() {
    std::vector<std::string> left;
    for (auto entry = entries.begin(); entry != entries.end();) {
        // The handle of an agent that is gone equals an empty one.
        std::erase(entry->second, AgentHandle());
        if (!entry->second.empty()) {
            ++entry;
            continue;
        }
        left.push_back(entry->first);
        entry = entries.erase(entry);
    }
    return left;
}

void AgentRegister::AddCopy(const AgentHandle& original, const AgentHandle& copy) {
    // There is no check for doubles here: the copy must be new to the register.
    for (auto& [name, agents] : entries)
        if (std::ranges::find(agents, original) != agents.end()) agents.push_back(copy);
}

std::vector<AgentHandle> AgentRegister::Find(const std::string& name) const {
    const auto entry = entries.find(name);
    return entry == entries.end() ? std::vector<AgentHandle>() : entry->second;
}

void AgentRegister::Write(QuillarksArchive& archive) const {
    archive.Write(entries);
}

void AgentRegister::Read(QuillarksArchive& archive) {
    Map stored;
    archive.Read(stored);
    // Moves over only the names that the stored map lacks, so a stored list replaces the present
    // one as a whole.
    stored.merge(entries);
    entries = std::move(stored);
}
