#pragma once

#include <map>
#include <string>
#include <vector>

#include "agents/AgentHandle.h"

class QuillarksArchive;

// Agents that want to hear of something, by its name.
class AgentRegister {
  public:
    using Map = std::map<std::string, std::vector<AgentHandle>>;

    // A member twice counts once.
    void Add(const std::string& name, const AgentHandle& agent);
    // True when nobody is left under the name.
    bool Remove(const std::string& name, const AgentHandle& agent);
    // Of the agents that have left the world. Gives the names under which nobody is left.
    std::vector<std::string> Purge();
    void AddCopy(const AgentHandle& original, const AgentHandle& copy);
    void Clear() { entries.clear(); }

    const Map& GetAll() const { return entries; }
    // A copy: scripts that it is asked for may change the register.
    std::vector<AgentHandle> Find(const std::string& name) const;

    void Write(QuillarksArchive& archive) const;
    // Adds to what is there; a stored entry replaces that of the same name.
    void Read(QuillarksArchive& archive);

  private:
    Map entries;
};
