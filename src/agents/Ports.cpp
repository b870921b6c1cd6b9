/*
 * Wires output ports to input ports, tests whether a wire still holds, and saves and loads both.
 * Each wire is recorded on both sides, as the input's source and in the output's list, and
 * connecting or disconnecting changes the two together. The destructors disconnect as well, so
 * neither side keeps a pointer to a port that is gone. A PortBundle owns an agent's ports by
 * number and may have empty places.
 */
#include "agents/Ports.h"

#include <algorithm>
#include <utility>

#include "agents/Agent.h"
#include "common/AuthorSettings.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<Port> portRegistration("Port");
const RegisterPersistent<InputPort> inputRegistration("InputPort");
const RegisterPersistent<OutputPort> outputRegistration("OutputPort");
const RegisterPersistent<PortBundle> bundleRegistration("PortBundle");

}  // namespace

// --- Connections ---

void InputPort::ConnectTo(OutputPort& output) {
    // An input has one source at most. Dropping the old wire first also keeps the input from being
    // listed twice when it is connected to the same output again.
    Disconnect();
    source = &output;
    output.inputs.push_back(this);
}

void InputPort::Disconnect() {
    if (OutputPort* const output = std::exchange(source, nullptr)) std::erase(output->inputs, this);
}

InputPort::~InputPort() {
    Disconnect();
}

OutputPort::~OutputPort() {
    DisconnectAll();
}

void OutputPort::DisconnectAll() {
    // The list is emptied before the walk and the sources are cleared directly. Calling Disconnect
    // here would search a list that is being given up.
    for (InputPort* const input : std::exchange(inputs, {})) input->source = nullptr;
}

// Both agents must be in the same metaroom, and a negative id fails. The stretched flag is also
// set for a wire that is too long to hold, but stays false if the metarooms already rule it out.
bool Port::TestConnection(const Port& other, bool& isStretched) const {
    const float warnDistance = theAuthorSettings.myPortLineWarnDistance;
    const float snapDistance = theAuthorSettings.myPortLineSnapDistance;
    isStretched = false;
    const Agent& here = owner.AsAgent();
    const Agent& there = other.owner.AsAgent();
    const int32_t metaRoom = here.GetMetaRoom();
    if (metaRoom < 0 || metaRoom != there.GetMetaRoom()) return false;

    const Vector2 wire = here.GetWayTo(there, here.position + position, there.position + other.position);
    // Squares are compared, which saves the root. With a warning distance of 100, a wire of (60,
    // 90) has 11700 against 10000 and counts as stretched.
    const float squaredLength = Dot(wire, wire);
    isStretched = squaredLength > warnDistance * warnDistance;
    if (squaredLength > snapDistance * snapDistance) return false;
    // Nothing that flies away inside a vehicle stays wired.
    const auto isInFloatingVehicle = [](const Agent& agent) {
        return agent.carrier.IsVehicle() && agent.carrier.Get()->movementStatus == Agent::Floating;
    };
    return !isInFloatingVehicle(here) && !isInFloatingVehicle(there);
}

// --- All ports of an agent ---

template <typename T>
static void SetPort(std::vector<std::unique_ptr<T>>& ports, int32_t number, std::unique_ptr<T> port) {
    // The number must not be negative, as it would become a huge size. Places skipped while
    // growing stay null, which is why the loops over ports test each one. A port that is replaced
    // is destroyed and thereby disconnected.
    const auto place = size_t(number);
    if (place >= ports.size()) ports.resize(place + 1);
    ports[place] = std::move(port);
}

void PortBundle::SetInput(int32_t number, std::unique_ptr<InputPort> port) {
    SetPort(inputPorts, number, std::move(port));
}

void PortBundle::SetOutput(int32_t number, std::unique_ptr<OutputPort> port) {
    SetPort(outputPorts, number, std::move(port));
}

// This reaches only the ports present now. SetInput and SetOutput do not set an owner.
void PortBundle::SetOwner(const AgentHandle& newOwner) {
    owner = newOwner;
    for (const auto& port : inputPorts)
        if (port) port->owner = owner;
    for (const auto& port : outputPorts)
        if (port) port->owner = owner;
}

void PortBundle::DisconnectAll() {
    for (const auto& port : inputPorts)
        if (port) port->Disconnect();
    for (const auto& port : outputPorts)
        if (port) port->DisconnectAll();
}

// --- The saved form ---

// An agent that is copied alone keeps only the wires between its own ports.
static bool IsStoredWith(const Port& port, const Port& other, const QuillarksArchive& archive) {
    return archive.GetCloneMode() == QuillarksArchive::CloneOff || port.owner == other.owner;
}

bool Port::Write(QuillarksArchive& archive) const {
    archive.Write(name);
    archive.Write(description);
    archive.Write(owner);
    archive.Write(position);
    return true;
}

bool Port::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    archive.Read(name);
    archive.Read(description);
    archive.Read(owner);
    archive.Read(position);
    return true;
}

bool InputPort::Write(QuillarksArchive& archive) const {
    Port::Write(archive);
    archive.Write(messageNumber);
    // A wire that is not stored is written as null, so that the reader still finds an object to
    // skip at this place.
    archive.WriteObject(source && IsStoredWith(*this, *source, archive) ? source : nullptr);
    archive.Write(signalGlow);
    return true;
}

bool InputPort::Read(QuillarksArchive& archive) {
    if (!Port::Read(archive)) return false;
    archive.Read(messageNumber);
    // The output port tells the same: what it says alone counts, so that both sides agree whatever the archive holds.
    archive.SkipObject<OutputPort>();
    // A stored glow outside the range is moved to its nearer end.
    signalGlow = std::clamp(archive.Get<int32_t>(), 0, BrightGlow);
    return true;
}

bool OutputPort::Write(QuillarksArchive& archive) const {
    Port::Write(archive);
    std::vector<const InputPort*> stored;
    for (const InputPort* const input : inputs)
        if (IsStoredWith(*this, *input, archive)) stored.push_back(input);
    archive.Write(stored);
    return true;
}

bool OutputPort::Read(QuillarksArchive& archive) {
    if (!Port::Read(archive)) return false;
    // Old wires go first, so that afterwards only those from the archive remain.
    DisconnectAll();
    std::vector<InputPort*> stored;
    archive.Read(stored);
    // ConnectTo sets both sides. If two outputs claim the same input, the one read last keeps it,
    // because connecting drops the earlier wire.
    for (InputPort* const input : stored)
        if (input) input->ConnectTo(*this);
    return true;
}

bool PortBundle::Write(QuillarksArchive& archive) const {
    archive.Write(inputPorts);
    archive.Write(outputPorts);
    return true;
}

bool PortBundle::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    // Port numbers start at 0, so the highest one needs one more place than its value.
    archive.Read(inputPorts, HighestNumber + 1);
    archive.Read(outputPorts, HighestNumber + 1);
    return true;
}
