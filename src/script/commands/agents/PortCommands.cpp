/*
 * Script words that give agents ports, wire outputs to inputs and send values along the wires. An
 * agent's ports stand in two lists, where the place in the list is the port's number and a removed
 * port may leave an empty slot, so every walk over a list has to allow for null. A wire is known
 * at both ends: the input points to its one source, and the output lists all the inputs it feeds.
 * SEND follows wires forwards, FROM and FRMA follow them backwards, and ECON goes both ways to
 * gather a whole machine.
 */
#include <algorithm>
#include <unordered_set>

#include "agents/Agent.h"
#include "agents/Ports.h"
#include "common/Random.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

// Agents that are wired together like machines. In pairs of numbers that choose a port, 0 stands for an input, and
// anything else for an output.
namespace {

// Turns a missing port into a run error, for words that can't go on without one. The questions
// below test for null themselves and answer with a value instead.
template <typename T>
T& CheckPort(T* port) {
    if (!port) ThrowRunError(RunError::NoPort);
    return *port;
}

// x gets a statement of its own so that it is plainly fetched before y, as the script gives them.
Vector2 FetchPlace(ZELKMachine& machine) {
    const int32_t x = machine.FetchInteger();
    return {float(x), float(machine.FetchInteger())};
}

// --- Making and removing ports ---

bool MayHavePort(int32_t number) {
    return number >= 0 && number <= PortBundle::HighestNumber;
}

void Command_PRT_INEW(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t number = machine.FetchInteger();
    const std::string name = machine.FetchString();
    const std::string description = machine.FetchString();
    const Vector2 place = FetchPlace(machine);
    const int32_t message = machine.FetchInteger();
    // Checked only after all arguments are fetched, so that a number out of range skips the port
    // without leaving the rest of the command unread.
    if (!MayHavePort(number)) return;
    target->ports.SetInput(number, std::make_unique<InputPort>(target.GetHandle(), name, description, place, message));
}
void Command_PRT_ONEW(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t number = machine.FetchInteger();
    const std::string name = machine.FetchString();
    const std::string description = machine.FetchString();
    const Vector2 place = FetchPlace(machine);
    if (!MayHavePort(number)) return;
    target->ports.SetOutput(number, std::make_unique<OutputPort>(target.GetHandle(), name, description, place));
}

// The numbers after the last port go too.
template <typename T>
void RemovePort(std::vector<std::unique_ptr<T>>& ports, int32_t number) {
    // Only empties the slot, because erasing it would shift the numbers of the ports behind it.
    // With ports 0, 1 and 2, removing 1 leaves three slots; removing 2 after that drops both empty
    // ones and leaves just port 0.
    if (number >= 0 && size_t(number) < ports.size()) ports[size_t(number)].reset();
    while (!ports.empty() && !ports.back()) ports.pop_back();
}
void Command_PRT_IZAP(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    RemovePort(target->ports.inputPorts, machine.FetchInteger());
}
void Command_PRT_OZAP(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    RemovePort(target->ports.outputPorts, machine.FetchInteger());
}

// --- Connections and signals ---

void Command_PRT_JOIN(ZELKMachine& machine) {
    const AgentHandle source = machine.FetchAgent();
    const int32_t output = machine.FetchInteger();
    const AgentHandle destination = machine.FetchAgent();
    const int32_t input = machine.FetchInteger();
    // Both ports are checked before anything is joined, so a missing one leaves the wiring as it
    // was.
    OutputPort& from = CheckPort(source.AsAgent().ports.GetOutput(output));
    CheckPort(destination.AsAgent().ports.GetInput(input)).ConnectTo(from);
}

void Command_PRT_SEND(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t number = machine.FetchInteger();
    const ZELKVar data = machine.FetchValue();
    // A missing output is a run error, but one that feeds nothing just sends nothing. Each input
    // brings its own message number, so one signal can arrive as different messages.
    for (InputPort* const input : CheckPort(target->ports.GetOutput(number)).inputs) {
        input->signalGlow = InputPort::BrightGlow;
        GetWorld().WriteMessageOfScript(target.GetHandle(), input->owner, input->messageNumber, data);
    }
}

// Every number has its chance, whether there is a port or not: a seeded run repeats itself.
void Command_PRT_BANG(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t strength = machine.FetchInteger();
    const auto breaks = [strength] { return RandomInteger(1, 100) < strength; };
    // The draw has to stay on the left of the condition. With the test for a port first, empty
    // slots would use up no random number and all later draws would shift.
    for (const auto& input : target->ports.inputPorts)
        if (breaks() && input) input->Disconnect();
    for (const auto& output : target->ports.outputPorts)
        if (breaks() && output) output->DisconnectAll();
}

// Acts on the agent in the argument, not on the target. An input has one wire to cut, an output
// may have many.
void Command_PRT_KRAK(ZELKMachine& machine) {
    GetTarget(machine);
    const AgentHandle agent = machine.FetchAgent();
    const bool isOutput = machine.FetchInteger() != 0;
    const int32_t number = machine.FetchInteger();
    const PortBundle& ports = agent.AsAgent().ports;
    if (isOutput)
        CheckPort(ports.GetOutput(number)).DisconnectAll();
    else
        CheckPort(ports.GetInput(number)).Disconnect();
}

// --- Questions ---

int32_t IntegerRV_PRT_ITOT(ZELKMachine& machine) {
    // Counts slots, empty ones included: with ports 0 and 2 but no port 1 the answer is 3. Scripts
    // can use it as the limit when they go through the numbers.
    return int32_t(GetTarget(machine)->ports.inputPorts.size());
}
int32_t IntegerRV_PRT_OTOT(ZELKMachine& machine) {
    return int32_t(GetTarget(machine)->ports.outputPorts.size());
}

// The number of the output that feeds the input.
int32_t IntegerRV_PRT_FROM(ZELKMachine& machine) {
    enum Failure : int32_t { NoPort = -1, NotConnected = -2, NoAgent = -3, NotFound = -4 };
    const auto target = GetTarget(machine);
    const InputPort* const input = target->ports.GetInput(machine.FetchInteger());
    if (!input) return NoPort;
    if (!input->source) return NotConnected;
    // The source is known, but its agent is asked for separately, as the handle may no longer lead
    // to one.
    const Agent* const feeder = input->source->owner.Get();
    if (!feeder) return NoAgent;
    const auto& outputs = feeder->ports.outputPorts;
    // The number is found by comparing addresses in the feeder's list. A source in its second slot
    // gives 1.
    const auto place = std::ranges::find(outputs, input->source, &std::unique_ptr<OutputPort>::get);
    return place != outputs.end() ? int32_t(place - outputs.begin()) : NotFound;
}
AgentHandle AgentRV_PRT_FRMA(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const InputPort* const input = target->ports.GetInput(machine.FetchInteger());
    return input && input->source ? input->source->owner : AgentHandle();
}

void StringRV_PRT_NAME(ZELKMachine& machine, std::string& result) {
    const AgentHandle agent = machine.FetchAgent();
    const bool isOutput = machine.FetchInteger() != 0;
    const int32_t number = machine.FetchInteger();
    if (!agent.IsValid()) ThrowInvalidAgentHandle(RunError::NoAgent);
    const PortBundle& ports = agent.AsAgent().ports;
    // The cast gives both branches a common type; pointers to the two kinds of port don't convert
    // to each other.
    const Port* const port = isOutput ? static_cast<const Port*>(ports.GetOutput(number)) : ports.GetInput(number);
    result = port ? port->name : "";
}

// --- All agents of a machine ---

// The first agent and all that are wired to it, directly or through others, the nearest first.
void FindConnected(const AgentHandle& first, std::vector<AgentHandle>& found) {
    // Keeps each agent to one entry, without which a ring of wires would never end.
    std::unordered_set<const Agent*> known;
    const auto add = [&](const AgentHandle& agent) {
        if (agent.IsValid() && known.insert(agent.Get()).second) found.push_back(agent);
    };
    // The list of results is also the queue: agents added during the loop are visited later in it.
    // If A feeds B and B feeds C, starting from C gives C, B, A. Entries that were there before
    // the call aren't visited.
    size_t next = found.size();
    for (add(first); next < found.size(); ++next) {
        const PortBundle& ports = found[next].AsAgent().ports;
        for (const auto& input : ports.inputPorts)
            if (input && input->source) add(input->source->owner);
        for (const auto& output : ports.outputPorts) {
            if (!output) continue;
            for (const InputPort* const input : output->inputs) add(input->owner);
        }
    }
}

void Command_ECON(ZELKMachine& machine) {
    // The offset stands before the agent in the script, so it must be fetched first.
    const int32_t next = machine.FetchOffset();
    const auto agent = FetchLiveAgent(machine);
    VisitAgents(machine, next, [&](std::vector<AgentHandle>& found) { FindConnected(agent.GetHandle(), found); });
}

const RegisterHandlers registration = {
    {"PRT: INEW", Command_PRT_INEW},   {"PRT: IZAP", Command_PRT_IZAP},
    {"PRT: ONEW", Command_PRT_ONEW},   {"PRT: OZAP", Command_PRT_OZAP},
    {"PRT: JOIN", Command_PRT_JOIN},   {"PRT: SEND", Command_PRT_SEND},
    {"PRT: BANG", Command_PRT_BANG},   {"PRT: KRAK", Command_PRT_KRAK},
    {"PRT: ITOT", IntegerRV_PRT_ITOT}, {"PRT: OTOT", IntegerRV_PRT_OTOT},
    {"PRT: FROM", IntegerRV_PRT_FROM}, {"PRT: NAME", StringRV_PRT_NAME},
    {"PRT: FRMA", AgentRV_PRT_FRMA},   {"ECON", Command_ECON},
};

}  // namespace
