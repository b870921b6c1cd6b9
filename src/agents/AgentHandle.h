#pragma once

#include <utility>

#include "agents/AgentIdentity.h"
#include "common/Exceptions.h"

class Agent;
class CompoundAgent;
class Creature;
class PointerAgent;
class QuillarksArchive;
class SkeletalCreature;
class Vehicle;

class AgentHandleException : public BasicException {
  public:
    using BasicException::BasicException;
};

// A counted reference to an agent, or null. The agent's object lives as long as somebody holds it; once the agent has
// left the world the handle reads as null. Copied for nearly every script command, so all that is common is inline.
//
// Whatever runs a script may kill any agent. Keep a handle to the agent that you work on, and ask again afterwards.
class AgentHandle {
  public:
    constexpr AgentHandle() = default;
    explicit AgentHandle(AgentIdentity* agent) : agent(Take(agent)) {}
    AgentHandle(const AgentHandle& other) : agent(Take(other.agent)) {}
    AgentHandle(AgentHandle&& other) noexcept : agent(std::exchange(other.agent, nullptr)) {}
    ~AgentHandle() { Clear(); }
    AgentHandle& operator=(const AgentHandle& other) {
        Replace(Take(other.agent));
        return *this;
    }
    AgentHandle& operator=(AgentHandle&& other) noexcept {
        if (this != &other) Replace(std::exchange(other.agent, nullptr));
        return *this;
    }
    void Clear() { Replace(nullptr); }

    // These let go of an agent that has left the world: the handle is null from then on.
    bool IsValid() const {
        if (agent && agent->garbage) [[unlikely]]
            Replace(nullptr);
        return agent != nullptr;
    }
    bool IsSimpleAgent() const { return IsOfKind(SimpleAgentKind); }
    bool IsPointerAgent() const { return IsOfKind(PointerAgentKind); }
    bool IsCompoundAgent() const { return IsOfKind(CompoundAgentKind); }
    bool IsVehicle() const { return IsOfKind(VehicleKind); }
    bool IsCreature() const { return IsOfKind(CreatureKind); }
    bool IsSkeletalCreature() const { return IsOfKind(SkeletalCreatureKind); }

    // The living agent, or null. The header of the class that is asked for must be included; the template parameter
    // only puts the conversion off until then, here and below.
    template <typename T = Agent>
    T* Get() const {
        return agent && !agent->garbage ? static_cast<T*>(agent) : nullptr;
    }

    // The agent as one of its kind. Throws an AgentHandleException when there is none or it is of another kind.
    template <typename T = Agent>
    T& AsAgent() const {
        return static_cast<T&>(Check(AnyAgentKind));
    }
    template <typename T = PointerAgent>
    T& AsPointerAgent() const {
        return static_cast<T&>(Check(PointerAgentKind));
    }
    template <typename T = CompoundAgent>
    T& AsCompoundAgent() const {
        return static_cast<T&>(Check(CompoundAgentKind));
    }
    template <typename T = Vehicle>
    T& AsVehicle() const {
        return static_cast<T&>(Check(VehicleKind));
    }
    template <typename T = Creature>
    T& AsCreature() const {
        return static_cast<T&>(Check(CreatureKind));
    }
    template <typename T = SkeletalCreature>
    T& AsSkeletalCreature() const {
        return static_cast<T&>(Check(SkeletalCreatureKind));
    }

    // Do both refer to the same living agent, or neither to any?
    // Whoever looks for a living agent in a long list of handles touches none of the others.
    bool operator==(const AgentHandle& other) const {
        return agent == other.agent || (!Living(other.agent) && !Living(agent));
    }

    void Write(QuillarksArchive& archive) const;
    void Read(QuillarksArchive& archive);

  private:
    static AgentIdentity* Living(AgentIdentity* agent) { return agent && !agent->garbage ? agent : nullptr; }
    static AgentIdentity* Take(AgentIdentity* agent) {
        if (!Living(agent)) return nullptr;
        agent->Hold();
        return agent;
    }
    // The old agent goes last: its destruction may come back to this handle.
    void Replace(AgentIdentity* next) const {
        if (AgentIdentity* const old = std::exchange(agent, next)) old->LetGo();
    }
    bool IsOfKind(AgentKind kind) const { return IsValid() && (agent->kindFlags & kind) != 0; }
    AgentIdentity& Check(AgentKind kind) const {
        if (!agent || agent->garbage || (agent->kindFlags & kind) == 0) [[unlikely]]
            ThrowUnfit(kind);
        return *agent;
    }
    [[noreturn]] void ThrowUnfit(AgentKind wanted) const;

    mutable AgentIdentity* agent = nullptr;
};
