/*
 * Decides on each update what the creature attends to and which script it runs. Attention comes
 * first, because the agent it settles on is what a decision is carried out on. Then an involuntary
 * action may start, and if none does, an awake creature follows the winner of the lobe "decn".
 * Values of 0 or more in forcedAttention and forcedDecision replace what the brain has chosen. The
 * last attention, decision and involuntary action are kept between updates, so that a script still
 * running for the same choice is not started over.
 */
#include "creature/faculties/MotorFaculty.h"

#include <algorithm>
#include <vector>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "common/AuthorSettings.h"
#include "common/Dialect.h"
#include "common/Numbers.h"
#include "common/Random.h"
#include "common/UserSettings.h"
#include "creature/AgentCategories.h"
#include "creature/brain/Brain.h"
#include "creature/brain/Lobe.h"
#include "creature/chemistry/Loci.h"
#include "creature/CreatureFacultyInterface.h"
#include "creature/CreatureMonitor.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "script/compiler/MacroScript.h"
#include "script/scriptorium/Scriptorium.h"
#include "world/World.h"

namespace {

const RegisterPersistent<MotorFaculty> registration("MotorFaculty");

// How a decision was carried out.
enum Outcome : int32_t { OwnScript = 0, ObjectScript = 1, NothingToDoItTo = 2, NoScript = 3 };

const Agent* FindAgent(const AgentHandle& agent) {
    return agent.Get();
}

uint32_t GetUniqueId(const AgentHandle& agent) {
    // 0 stands for no agent in what the monitor gets.
    return agent.IsValid() ? FindAgent(agent)->uniqueId : 0;
}

}  // namespace

bool MotorFaculty::NeedsObject(int32_t action) {
    // Bit n stands for action n: 0x307E has bits 1 to 6, 12 and 13, so action 3 needs an object
    // and action 0 does not.
    constexpr uint32_t actionsOnThings = 0x307E;
    // The range is tested before the shift, which would be undefined for a negative number or one
    // above 31; a forced decision can be either.
    return action >= 0 && action < AgentCategories::DecisionCount && (actionsOnThings >> action & 1);
}

bool MotorFaculty::Write(QuillarksArchive& archive) const {
    Faculty::Write(archive);
    for (const int32_t value : {attention, decision, involuntaryAction, forcedAttention, forcedDecision})
        archive.Write(value);
    for (const InvoluntaryAction& action : involuntary) {
        archive.Write(action.latency);
        archive.WriteFloatRefTarget(action.level);
    }
    // Faculty::Write has stored this flag once already. It stays in the format a second time, and
    // Read expects it here.
    archive.Write(active);
    return true;
}

bool MotorFaculty::Read(QuillarksArchive& archive) {
    if (!Faculty::Read(archive)) return false;
    for (int32_t* const value : {&attention, &decision, &involuntaryAction, &forcedAttention, &forcedDecision})
        archive.Read(*value);
    for (InvoluntaryAction& action : involuntary) {
        archive.Read(action.latency);
        archive.ReadFloatRefTarget(action.level);
    }
    // Where present, this later copy of the flag replaces the one that Faculty::Read took.
    if (archive.GetVersion() >= Since::MotorActivity) archive.Read(active);
    return true;
}

float* MotorFaculty::GetLocusAddress(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) {
    constexpr int32_t firstEmitter = 14;
    if (organ != Locus::CreatureOrgan || tissue != Locus::Sensorimotor ||
        (kind != ReceptorLocus && kind != EmitterLocus))
        return nullptr;
    // Both kinds lead to the same eight levels: receptor locus 2 and emitter locus 16 both give
    // action 2. In 64 bits the subtraction cannot overflow, however low the locus.
    const int64_t action = int64_t(locus) - (kind == EmitterLocus ? firstEmitter : 0);
    return action >= 0 && action < InvoluntaryCount ? &involuntary[size_t(action)].level : nullptr;
}

void MotorFaculty::Update() {
    const LifeFaculty& life = creature->GetLifeFaculty();
    if (life.GetLifeState() == LifeFaculty::Zombie || life.GetLifeState() == LifeFaculty::Unconscious) return;

    const AgentHandle self = agent->GetSelfHandle();
    // A copy from before UpdateAttention, which may set another agent.
    const AgentHandle previousIt = creature->GetItAgent();
    UpdateAttention(previousIt);
    const bool hasItChanged = !(creature->GetItAgent() == previousIt);
    if (theAuthorSettings.myShowAttentionHighlight)
        if (Agent* const it = creature->GetItAgent().Get()) it->SetBoundingBox(true, 255, 40, 40);

    // With no script running, an involuntary action is over. While its script runs, nothing else
    // may start, not even another involuntary action.
    if (!agent->IsRunningScript())
        involuntaryAction = -1;
    else if (involuntaryAction >= 0)
        return;
    // Scripts may have removed the creature, so self is asked before life is read.
    if (!ActInvoluntarily() && self.IsValid() && life.IsAwake()) Decide(hasItChanged);
}

void MotorFaculty::UpdateAttention(const AgentHandle& previousIt) {
    const bool isForced = forcedAttention >= 0;
    const int32_t category = isForced ? forcedAttention : creature->GetBrain().GetLobe("attn").GetSpareIndex();
    AgentHandle candidate = creature->GetSensoryFaculty().GetRepresentative(category);
    if (candidate == previousIt && category == attention) return;
    // Only a change of category stops the scripts here. Another agent of the same category is left
    // to Decide, which learns of it through hasItChanged.
    if (!creature->IsItIgnored() && category != attention) agent->StopAllScripts();

    const bool isOutOfSight = candidate.IsValid() && !agent->CanSee(candidate);
    // Attention still moves to the category, but there is no agent to act on.
    if (isOutOfSight) candidate.Clear();
    creature->SetItAgent(candidate);
    if (!candidate.IsValid()) creature->SetItIgnored(true);

    const int32_t previousAttention = std::exchange(attention, category);
    // Clearing the candidate may have made it equal to the previous one, both being none, so there
    // may be nothing to tell after all.
    if (!monitor || (previousAttention == category && candidate == previousIt)) return;
    const Classifier kind = candidate.IsValid() ? FindAgent(candidate)->GetClassifier() : Classifier();
    monitor->Record(CreatureMonitor::AttentionEvent,
                    {previousAttention, category, GetUniqueId(previousIt), GetUniqueId(candidate), kind.Family(),
                     kind.Genus(), kind.Species(), isForced, isOutOfSight});
}

// True when a script of such an action has started.
bool MotorFaculty::ActInvoluntarily() {
    int32_t chosen = -1;
    // An action starts by chance, its level being the odds: 0.3 passes a draw of 0.2 but not one
    // of 0.5. Among those that pass, the highest level wins, and on a tie the first. A level of 0
    // cannot win.
    float highest = 0;
    for (int32_t i = 0; i < InvoluntaryCount; ++i) {
        InvoluntaryAction& action = involuntary[size_t(i)];
        if (action.latency > 0) {
            // A latency of 3 sits out three updates, and the action is drawn again in the fourth.
            --action.latency;
        } else if (const float draw = RandomFloat(0, 1); action.level > draw && action.level > highest) {
            chosen = i;
            highest = action.level;
        }
    }
    // Tested after the loop, so latencies run down in a sleeping creature as well.
    if (chosen < 0 || !creature->GetLifeFaculty().IsAwake() || chosen == involuntaryAction) return false;

    involuntaryAction = chosen;
    const bool hasStarted = StartScript(ScriptEvent::FirstInvoluntaryAction + chosen);
    if (monitor) monitor->Record(CreatureMonitor::InvoluntaryEvent, {chosen, highest, hasStarted});
    if (hasStarted) {
        // Forgetting the decision makes Decide treat the next one as new, even if the brain still
        // wants the same.
        decision = -1;
        creature->SetItIgnored(true);
    } else {
        involuntaryAction = -1;
    }
    return hasStarted;
}

bool MotorFaculty::StartScript(int32_t event) {
    return agent->ExecuteScriptForEventFromAgent(event, agent->GetSelfHandle(), ZELKVar(0), ZELKVar(0)) ==
           ScriptResult::Started;
}

void MotorFaculty::Decide(bool hasItChanged) {
    const int32_t winner = creature->GetBrain().GetLobe("decn").GetSpareIndex();
    const int32_t action = forcedDecision >= 0 ? forcedDecision : theAgentCategories.DecisionToScript(winner);
    // Must be worked out before SetItIgnored below changes the answer.
    const bool isNewThing = hasItChanged && !creature->IsItIgnored();
    // The same decision begins again once its script has ended, or at once when the creature has
    // turned to another thing that it does not ignore.
    if (action == decision && !isNewThing && agent->IsRunningScript()) return;

    const int32_t previous = std::exchange(decision, action);
    involuntaryAction = -1;
    creature->SetItIgnored(!NeedsObject(action));

    const AgentHandle it = creature->GetItAgent();
    // Whoever urges a creature may name any number.
    const int32_t event = WrappingAdd(ScriptEvent::FirstDecisionOnAgents, action);
    const int32_t eventOnCreature = WrappingAdd(ScriptEvent::FirstDecisionOnCreatures, action);
    const auto& links = GetAgentManager().categoryLinks;
    // An action on something fails without an agent, except when the category attended to is among
    // the links.
    const bool isLost = !it.IsValid() && NeedsObject(action) && std::ranges::find(links, attention) == links.end();
    // The most particular script is tried first: that of the thing, then for a creature the one
    // about creatures, then the general one. Each that does not start gives way to the next.
    if (isLost) {
        StopActing();
        RecordDecision(previous, NothingToDoItTo, -1);
    } else if (StartObjectScript(it, action)) {
        RecordDecision(previous, ObjectScript, event);
    } else if (it.IsCreature() && StartScript(eventOnCreature)) {
        RecordDecision(previous, OwnScript, eventOnCreature);
    } else if (StartScript(event)) {
        RecordDecision(previous, OwnScript, event);
    } else {
        StopActing();
        RecordDecision(previous, NoScript, -1);
    }
}

// Things may know better than the creature what it does with them.
bool MotorFaculty::StartObjectScript(const AgentHandle& it, int32_t action) const {
    if (!theUserSettings.myItOverrideScripts || theDialect == Dialect::Mossbrook || !it.IsValid() || it.IsCreature() ||
        !NeedsObject(action))
        return false;
    const Classifier& kind = FindAgent(it)->GetClassifier();
    // A plain sum is enough here, unlike in Decide, as NeedsObject lets no action above 13
    // through.
    const MacroScript* const script = theWorld->GetScriptorium().FindScript(
        {kind.Family(), kind.Genus(), kind.Species(), ScriptEvent::FirstDecisionOnAgents + action});
    // One for every kind of agent is not about this thing.
    if (!script || script->GetClassifier().Family() == 0) return false;
    // The script is filed under the thing's classifier, but it is the creature that runs it.
    return agent->ExecuteScriptFromAgent(script->GetClassifier(), agent->GetSelfHandle(), ZELKVar(0), ZELKVar(0)) ==
           ScriptResult::Started;
}

void MotorFaculty::StopActing() {
    creature->StopAnimation();
    agent->StopAllScripts();
}

void MotorFaculty::RecordDecision(int32_t previous, int32_t outcome, int32_t event) const {
    // Starting the same decision over is not recorded, whatever came of it.
    if (!monitor || decision == previous) return;
    constexpr int32_t mostNeurons = 32;
    const Lobe& lobe = creature->GetBrain().GetLobe("decn");
    const int32_t count = std::min(lobe.GetNeuronCount(), mostNeurons);
    std::vector<CreatureMonitor::Field> fields = {previous,
                                                  decision,
                                                  lobe.GetSpareIndex(),
                                                  forcedDecision >= 0,
                                                  GetUniqueId(creature->GetItAgent()),
                                                  attention,
                                                  outcome,
                                                  event,
                                                  count};
    // The states follow their count, so the record has 9 fields and up to 32 more.
    for (int32_t i = 0; i < count; ++i) fields.push_back(lobe.GetState(i, 0));
    monitor->Record(CreatureMonitor::DecisionEvent, fields.data(), fields.size());
}
