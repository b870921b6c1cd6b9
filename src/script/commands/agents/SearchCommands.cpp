/*
 * Answers scripts that ask about the target or look up other agents, and makes a random match of a
 * search the new target. STAR and TTAR share one static list: StartSearch empties it, the agent
 * manager fills it, and TargetAnyOf draws from it and empties it again. RTAR gets by without the
 * list, since it counts the matches and then asks for one by its place. Operands are fetched from
 * the machine in the order in which the script gives them, so the order of the fetches is part of
 * the language.
 */
#include <algorithm>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/Random.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

// Which agent is it, and which agents are there?
namespace {

// --- The target ---

int32_t IntegerRV_FMLY(ZELKMachine& machine) {
    return GetTarget(machine)->GetFamily();
}
int32_t IntegerRV_GNUS(ZELKMachine& machine) {
    return GetTarget(machine)->GetGenus();
}
int32_t IntegerRV_SPCS(ZELKMachine& machine) {
    return GetTarget(machine)->GetSpecies();
}
// An id above 2147483647 comes out negative. AGNT casts the other way, so a number got here still
// finds its agent: 4294967295 becomes -1 and then 4294967295 again.
int32_t IntegerRV_UNID(ZELKMachine& machine) {
    return int32_t(GetTarget(machine)->uniqueId);
}
// Looks from the carrier to what it carries; CARR looks the other way.
AgentHandle AgentRV_HELD(ZELKMachine& machine) {
    return GetTarget(machine)->GetCarried();
}
AgentHandle AgentRV_CARR(ZELKMachine& machine) {
    return GetTarget(machine)->GetCarrier();
}

// --- Others ---

AgentHandle AgentRV_NULL(ZELKMachine&) {
    return {};
}
AgentHandle AgentRV_PNTR(ZELKMachine&) {
    return GetAgentManager().GetPointer();
}
AgentHandle AgentRV_TOVI(ZELKMachine&) {
    return GetWorld().GetSelectedCreature();
}
AgentHandle AgentRV_AGNT(ZELKMachine& machine) {
    return GetAgentManager().FindByUniqueId(uint32_t(machine.FetchInteger()));
}

int32_t IntegerRV_TOTL(ZELKMachine& machine) {
    return GetAgentManager().CountByClassifier(FetchClassifier(machine));
}
// Both operands are fetched before either is tested, so the machine has read past the whole
// expression even when the first is null. A null on either side gives 0.
int32_t IntegerRV_TOUC(ZELKMachine& machine) {
    const AgentHandle first = machine.FetchAgent();
    const AgentHandle second = machine.FetchAgent();
    return first.IsValid() && second.IsValid() && first.AsAgent().Touches(second);
}
// The order of the operands matters: it is the first that looks and the second that is seen. Null
// on either side gives 0, as in TOUC.
int32_t IntegerRV_SEEE(ZELKMachine& machine) {
    const AgentHandle first = machine.FetchAgent();
    const AgentHandle second = machine.FetchAgent();
    return first.IsValid() && second.IsValid() && first.AsAgent().CanSee(second);
}

// --- Any one of those that a search finds ---

// The working list of the searches here. Nobody looks at it between them, so it keeps no agent alive.
std::vector<AgentHandle>& StartSearch() {
    // Being static, the list keeps its storage from one search to the next, so a search that
    // scripts repeat often seldom has to allocate. The price is that a second StartSearch before
    // TargetAnyOf would empty the first search's result.
    static std::vector<AgentHandle> found;
    found.clear();
    return found;
}

// There must be one at least.
size_t DrawPlace(size_t count) {
    // The shift leaves the top 15 bits of a 32-bit random number, 0 to 32767. Times count and
    // divided by 32768, that always falls below count: with count 3, a draw of 20000 gives 60000 /
    // 32768 = 1, and 32767 gives 2. With count 0 the result would be 0, a place that does not
    // exist, hence the rule above.
    constexpr uint64_t range = 1 << 15;
    return size_t((NextRandom() >> 17) * count / range);
}

// Null when there is none; no random number is drawn then.
void TargetAnyOf(ZELKMachine& machine, std::vector<AgentHandle>& found) {
    // Stays null when the search found nothing, so a failed search takes the old target away
    // instead of leaving it. The handle is copied out before the list is cleared.
    AgentHandle chosen;
    if (!found.empty()) chosen = found[DrawPlace(found.size())];
    found.clear();
    machine.targ = chosen;
}

// The place drawn is below the count just taken, and no script runs between counting and fetching,
// so the place still fits. Unlike STAR and TTAR it needs no owner, as it searches the whole world.
void Command_RTAR(ZELKMachine& machine) {
    const Classifier query = FetchClassifier(machine);
    const auto count = size_t(GetAgentManager().CountByClassifier(query));
    machine.targ = count > 0 ? GetAgentManager().GetByClassifier(query, DrawPlace(count)) : AgentHandle();
}
// The owner is the one who looks. The classifier is fetched before StartSearch, so evaluating it
// cannot disturb the shared list.
void Command_STAR(ZELKMachine& machine) {
    const auto owner = GetOwner(machine);
    const Classifier query = FetchClassifier(machine);
    std::vector<AgentHandle>& found = StartSearch();
    GetAgentManager().FindVisible(owner.GetHandle(), query, found);
    TargetAnyOf(machine, found);
}
// Works like STAR, but matches by the owner's rectangle in the world instead of by sight.
void Command_TTAR(ZELKMachine& machine) {
    const auto owner = GetOwner(machine);
    const Classifier query = FetchClassifier(machine);
    std::vector<AgentHandle>& found = StartSearch();
    GetAgentManager().FindTouching(query, owner->GetAreaInWorld(), found);
    TargetAnyOf(machine, found);
}

// --- One after the other ---

AgentHandle AgentRV_NCLS(ZELKMachine& machine) {
    // Fetched in a statement of its own: C++ does not fix the order in which the arguments of a
    // call are evaluated, and the agent stands before the classifier in the script. PCLS does the
    // same.
    const AgentHandle from = machine.FetchAgent();
    return GetAgentManager().GetNextByClassifier(FetchClassifier(machine), from);
}
AgentHandle AgentRV_PCLS(ZELKMachine& machine) {
    const AgentHandle from = machine.FetchAgent();
    return GetAgentManager().GetPreviousByClassifier(FetchClassifier(machine), from);
}

// --- What is it? ---

int32_t GetAgentType(const AgentHandle& agent) {
    // The first test that says yes decides, so the order counts for an agent that passes several:
    // one that is both a vehicle and a compound agent gives 6, not 5. Null gives -1, and a valid
    // agent of no listed kind gives -2.
    if (!agent.IsValid()) return -1;
    if (agent.IsCreature()) return 7;
    if (agent.IsVehicle()) return 6;
    if (agent.IsCompoundAgent()) return 5;
    if (agent.IsPointerAgent()) return 4;
    return agent.IsSimpleAgent() ? 3 : -2;
}

// Values that are not agents use the numbers around those of GetAgentType: 0 to 2 below, 8 and 9
// above. A kind without a case of its own gives 0.
int32_t IntegerRV_TYPE(ZELKMachine& machine) {
    const ZELKVar value = machine.FetchValue();
    switch (value.GetKind()) {
        case ZELKVar::Kind::Float:
            return 1;
        case ZELKVar::Kind::String:
            return 2;
        case ZELKVar::Kind::Agent:
            return GetAgentType(value.GetAgent());
        case ZELKVar::Kind::List:
            return 8;
        case ZELKVar::Kind::Blob:
            return 9;
        default:
            return 0;
    }
}

// The lawn is cut as long as little grass stands on it.
int32_t IntegerRV_MOWS(ZELKMachine&) {
    // Counts the agents of classifier 2 6 1: 13 of them still give 1, 14 give 0.
    return GetAgentManager().CountByClassifier({2, 6, 1}) < 14;
}

const RegisterHandlers registration = {
    {"FMLY", IntegerRV_FMLY}, {"GNUS", IntegerRV_GNUS}, {"SPCS", IntegerRV_SPCS}, {"UNID", IntegerRV_UNID},
    {"HELD", AgentRV_HELD},   {"CARR", AgentRV_CARR},   {"NULL", AgentRV_NULL},   {"PNTR", AgentRV_PNTR},
    {"TOVI", AgentRV_TOVI},   {"AGNT", AgentRV_AGNT},   {"TOTL", IntegerRV_TOTL}, {"TOUC", IntegerRV_TOUC},
    {"SEEE", IntegerRV_SEEE}, {"RTAR", Command_RTAR},   {"STAR", Command_STAR},   {"TTAR", Command_TTAR},
    {"NCLS", AgentRV_NCLS},   {"PCLS", AgentRV_PCLS},   {"TYPE", IntegerRV_TYPE}, {"MOWS", IntegerRV_MOWS},
};

}  // namespace
