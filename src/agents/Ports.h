#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "agents/AgentHandle.h"
#include "common/Geometry.h"
#include "persistence/PersistentObject.h"

class InputPort;
class OutputPort;

// Where agents are wired together: an output feeds any number of inputs, an input is fed by one output at most.
class Port : public PersistentObject {
  public:
    Port() = default;
    Port(const AgentHandle& owner, std::string name, std::string description, Vector2 position)
        : name(std::move(name)), description(std::move(description)), owner(owner), position(position) {}

    const char* GetClassName() const override { return "Port"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // Does the wire to the other port hold? Long ones are stretched before they snap.
    bool TestConnection(const Port& other, bool& isStretched) const;

    std::string name;
    std::string description;
    AgentHandle owner;
    Vector2 position;  // from the owner's position
};

class InputPort : public Port {
  public:
    InputPort() = default;
    InputPort(const AgentHandle& owner, std::string name, std::string description, Vector2 position,
              int32_t messageNumber)
        : Port(owner, std::move(name), std::move(description), position), messageNumber(messageNumber) {}
    ~InputPort() override;

    const char* GetClassName() const override { return "InputPort"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // Leaves the output that fed it before.
    void ConnectTo(OutputPort& output);
    void Disconnect();

    int32_t messageNumber = 0;  // what the owner is sent when a signal comes in
    static constexpr int32_t BrightGlow = 200;
    int32_t signalGlow = 0;        // bright after a signal; colours the wire
    OutputPort* source = nullptr;  // not owned; lists this input exactly once

    struct Wire {
        bool operator==(const Wire&) const = default;

        Vector2 from;
        Vector2 to;
    };
    std::optional<Wire> drawnWire;  // in the world, as it is seen now
};

class OutputPort : public Port {
  public:
    OutputPort() = default;
    using Port::Port;
    // Every input that it fed ends unconnected.
    ~OutputPort() override;

    const char* GetClassName() const override { return "OutputPort"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    void DisconnectAll();

    std::vector<InputPort*> inputs;  // not owned; in the order of connection
};

// All ports of one agent, by number; missing ones are null.
class PortBundle : public PersistentObject {
  public:
    static constexpr int32_t HighestNumber = 10000;

    const char* GetClassName() const override { return "PortBundle"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    InputPort* GetInput(int32_t number) const { return Get(inputPorts, number); }
    OutputPort* GetOutput(int32_t number) const { return Get(outputPorts, number); }
    // Replace a port of that number.
    void SetInput(int32_t number, std::unique_ptr<InputPort> port);
    void SetOutput(int32_t number, std::unique_ptr<OutputPort> port);
    // Of the bundle and all its ports.
    void SetOwner(const AgentHandle& newOwner);
    void DisconnectAll();

    AgentHandle owner;
    std::vector<std::unique_ptr<InputPort>> inputPorts;
    std::vector<std::unique_ptr<OutputPort>> outputPorts;

  private:
    template <typename T>
    static T* Get(const std::vector<std::unique_ptr<T>>& ports, int32_t number) {
        return uint32_t(number) < ports.size() ? ports[uint32_t(number)].get() : nullptr;
    }
};
