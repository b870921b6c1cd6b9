/*
 * Holds the rarer work of handles and identities: the end of an agent that nobody holds, the
 * exceptions for an unfit handle, and storage. When the last holder lets go, the agent is deleted
 * at once or, while KeepReleased is on, put in releasedAgents until it is turned off.
 */
#include "agents/AgentHandle.h"

#include <vector>

#include "agents/Agent.h"
#include "common/Format.h"
#include "persistence/QuillarksArchive.h"

static bool keepsReleased = false;
static std::vector<AgentIdentity*> releasedAgents;

void AgentIdentity::Destroy() {
    if (keepsReleased)
        releasedAgents.push_back(this);
    else
        delete this;
}

void AgentIdentity::KeepReleased(bool on) {
    // The switch must change before the loop below, so that an agent released by the destruction
    // of another is deleted directly instead of being added to the list again.
    keepsReleased = on;
    if (on) return;
    // One may be the last to hold another.
    for (const AgentIdentity* const agent : std::exchange(releasedAgents, {})) delete agent;
}

void AgentHandle::ThrowUnfit(AgentKind wanted) const {
    struct Kind {
        AgentKind kind;
        int firstCode;
        const char* name;
    };
    static constexpr Kind kinds[] = {
        {AnyAgentKind, 1, "raw agent"},
        {PointerAgentKind, 7, "pointer agent"},
        {CompoundAgentKind, 10, "compound agent"},
        {VehicleKind, 13, "vehicle"},
        {CreatureKind, 19, "creature"},
        {SkeletalCreatureKind, 19, "creature"},
    };
    // The walk stops at a match alone, so each kind passed to Check needs a row above. Its three
    // codes follow one another: a vehicle has 13 for null, 14 for garbage and 15 for a wrong type.
    const Kind* kind = kinds;
    while (kind->kind != wanted) ++kind;
    if (!agent) throw AgentHandleException(FormatText("AHE%04d: Attempt to access NULL handle", kind->firstCode));
    if (agent->garbage) {
        std::string text = FormatText("AHE%04d: Attempt to access garbaged handle", kind->firstCode + 1);
        // One that could not be made knows why.
        if (const auto* const failed = dynamic_cast<const Agent*>(agent); failed && !failed->constructionError.empty())
            text += "\n" + failed->constructionError;
        throw AgentHandleException(text);
    }
    throw AgentHandleException(
        FormatText("AHE%04d: Attempt to access incorrect type (%s expected)", kind->firstCode + 2, kind->name));
}

void AgentHandle::Write(QuillarksArchive& archive) const {
    // An agent that has left the world is stored as null.
    archive.WriteObject(Living(agent));
}

void AgentHandle::Read(QuillarksArchive& archive) {
    AgentIdentity* stored = nullptr;
    archive.ReadObject(stored);
    *this = AgentHandle(stored);
}
