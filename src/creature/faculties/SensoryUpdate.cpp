/*
 * Turns the surroundings of an awake creature into inputs for the lobes of its brain. Update feeds
 * its situation, the thing it attends to, its drives and the smells of its room, then chooses one
 * visible agent for each category and feeds the way to it. The choice has to come before the
 * positions, which are read from representatives. That list lasts from one update to the next, so
 * that a choice can hold, while seenByCategory is filled and emptied within one pass.
 */
#include <algorithm>
#include <cmath>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/AuthorSettings.h"
#include "common/Random.h"
#include "creature/AgentCategories.h"
#include "creature/brain/Brain.h"
#include "creature/brain/Lobe.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/Creature.h"
#include "creature/CreatureMonitor.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/faculties/MusicFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "world/map/Map.h"
#include "world/World.h"

// What a creature perceives goes into the inputs of its brain. At every tick some creature does that: nothing here
// looks at agents out of its range.

namespace {

enum ChoiceOfRepresentative : int32_t {
    Nearest = 0,
    AnyOne = 1,
    NearestInRoom = 2,
    NearestInHeight = 3,
    OneOfTheNearest = 4,
};

constexpr float attentionThreshold = 0.2f;  // of the neuron for a category, above which its representative stays

uint32_t DrawBelow(size_t count) {
    // The upper 15 bits of a 32-bit draw are scaled to the count, so the result stays below it.
    // With a count of 5, a middle value of 16384 gives 81920 >> 15 = 2, and the highest, 32767,
    // gives 4.
    return ((NextRandom() >> 17) * uint32_t(count)) >> 15;
}

float ToDirection(float distance) {
    // The sign keeps the side, and from 512 on the value is full: 128 gives 0.25 and -600 gives
    // -1.
    return std::clamp(distance / 512, -1.0f, 1.0f);
}

}  // namespace

void SensoryFaculty::Update() {
    const LifeFaculty& life = creature->GetLifeFaculty();
    // A creature that is not awake keeps its representatives unchanged and gets no inputs from
    // here.
    if (!life.IsAwake()) return;
    Brain& brain = creature->GetBrain();
    if (brain.active) FeedSituation();
    FeedIt();
    Lobe& drives = brain.GetLobe("driv");
    for (int32_t i = 0; i < Creature::DriveCount; ++i) drives.AddInput(i, creature->GetDriveLevel(uint32_t(i)));
    FeedSmells();
    for (const Acquaintance& acquaintance : acquaintances) {
        // Reset before ChooseRepresentatives, which calls UpdateFriendOrFoe, so that this loop
        // cannot wipe what is marked there in the same update.
        MarkOpinion(acquaintance, 5, 0);
        MarkOpinion(acquaintance, 7, 0);
    }

    ChooseRepresentatives();
    // What it carries takes the place of the agent chosen for that category. This must follow
    // ChooseRepresentatives, which would overwrite it, and precede the positions, which should
    // point to the carried one.
    if (const AgentHandle held = agent->GetCarried();
        held.IsValid() && !held.AsAgent().TestAttributes(Agent::Invisible))
        if (const int32_t category = GetCategoryOfAgent(held); uint32_t(category) < representatives.size())
            representatives[size_t(category)] = held;
    for (int32_t category = 0; category < int32_t(representatives.size()); ++category) FeedCategoryPosition(category);
    // Cleared only after UpdateFriendOrFoe has run for every category, so the limit of one new
    // creature covers the whole pass.
    addedThisUpdate = false;
}

void SensoryFaculty::FeedSituation() {
    Lobe& situation = creature->GetBrain().GetLobe("situ");
    const auto feedFlag = [&](int32_t neuron, bool isSet) { situation.AddInput(neuron, isSet ? 1.0f : 0.0f); };
    // Scaled so that stage 7 gives 1; stage 3 gives about 0.43.
    situation.AddInput(0, float(creature->GetLifeFaculty().GetStage()) / 7);
    feedFlag(1, agent->GetCarrier().IsValid());
    feedFlag(2, agent->GetCarried().IsValid());
    feedFlag(3, agent->GetMovementStatus() == Agent::Carried);
    feedFlag(4, !agent->IsResting());
    situation.AddInput(5, GetNearnessOfMate());
    situation.AddInput(6, creature->GetMusicFaculty().GetMood());
    situation.AddInput(7, creature->GetDriveLevel(10));
    feedFlag(8, theWorld->GetSelectedCreature() == agent->GetSelfHandle());
}

float SensoryFaculty::GetNearnessOfMate() const {
    const float range = agent->GetRange();
    const int32_t wantedSex =
        creature->GetLifeFaculty().sex == LifeFaculty::Male ? LifeFaculty::Female : LifeFaculty::Male;
    const int32_t genus = agent->GetGenus();
    // Starting beyond the range makes the result 0 when nobody suits.
    float nearest = range + 1;
    for (const AgentHandle& handle : GetAgentManager().GetCreatures()) {
        if (!handle.IsCreature()) continue;
        const Creature& other = handle.AsCreature();
        // A creature of genus 0 accepts any genus; others want their own.
        if (other.GetLifeFaculty().sex != wantedSex || (genus != 0 && other.GetGenus() != genus)) continue;
        const float distance = GetHorizontalDistance(other);
        // The distance is compared first, so sight is tested only for those that would be nearer.
        if (distance < nearest && agent->CanSee(handle)) nearest = distance;
    }
    // 1 for a mate at the same horizontal place, falling to 0 at the edge of the range: with a
    // range of 400, a mate at 100 gives 0.75. A range of 0 fails the comparison, so nothing is
    // divided by it.
    return range > nearest ? (range - nearest) / range : 0;
}

float SensoryFaculty::GetHorizontalDistance(const Agent& other) const {
    return std::fabs(agent->GetWayTo(other, agent->GetCentre(), other.GetCentre()).x);
}

void SensoryFaculty::FeedIt() {
    const AgentHandle handle = creature->GetItAgent();
    const Agent* const it = handle.Get();
    if (!it) return;
    Lobe& detail = creature->GetBrain().GetLobe("detl");
    const auto feedFlag = [&](int32_t neuron, bool isSet) {
        if (isSet) detail.AddInput(neuron, 1);
    };
    // The input falls from 1 at no distance to about 0.5 at 64 and 0 at 127.5. From 128 on nothing
    // is added.
    if (const float distance = GetHorizontalDistance(*it); distance < 128)
        detail.AddInput(2, (255 - 2 * distance) / 255);
    // Neuron 0 when this creature carries the thing, neuron 1 when something else does.
    if (it->GetMovementStatus() == Agent::Carried) feedFlag(agent->GetCarried() == handle ? 0 : 1, true);
    detail.AddInput(8, (it->GetWidth() + it->GetHeight()) / 500);
    detail.AddInput(9, it->GetEmissionAmount());
    feedFlag(10, !it->IsResting());
    if (!handle.IsCreature()) return;

    const Creature& other = handle.AsCreature();
    const std::string& mother = creature->GetMotherMoniker();
    const std::string& father = creature->GetFatherMoniker();
    const std::string moniker = creature->GetShortMoniker();
    const std::string otherMoniker = other.GetShortMoniker();
    feedFlag(3, true);
    // One shared parent is enough. The tests for empty monikers keep two creatures without known
    // parents from counting as siblings.
    feedFlag(4,
             (!mother.empty() && mother == other.motherMoniker) || (!father.empty() && father == other.fatherMoniker));
    // Neuron 5 says that the other is a parent of this creature, neuron 6 that it is a child.
    feedFlag(5, mother == otherMoniker || father == otherMoniker);
    feedFlag(6, moniker == other.motherMoniker || moniker == other.fatherMoniker);
    feedFlag(7, other.GetFamily() == agent->GetFamily() && other.GetGenus() == agent->GetGenus() &&
                    other.GetLifeFaculty().sex != creature->GetLifeFaculty().sex);
}

// --- Smells ---

void SensoryFaculty::FeedSmells() {
    constexpr int32_t smellCount = 20, firstSmellChemical = 165;
    const Map& map = theWorld->GetMap();
    const AgentHandle self = agent->GetSelfHandle();
    const int32_t room = self.AsAgent().FindRoomBehind(creature->GetSmellPoint());
    // Outside any room the smell chemicals keep their last concentrations and the lobe gets
    // nothing.
    if (room < 0) return;
    const ChemicalSourceScope scope(monitor, ChemicalSource::Smell);
    const int32_t ownCategory = GetCategoryOfAgent(self);
    Lobe& smells = creature->GetBrain().GetLobe("smel");
    for (int32_t smell = 0; smell < smellCount; ++smell) {
        float level = 0;
        map.GetRoomProperty(room, smell, level);
        // Smells 0 to 19 set chemicals 165 to 184. The chemistry gets the full level, including
        // the creature's own smell, so this must stay before the level is corrected for the brain.
        creature->GetBiochemistry().SetConcentration(firstSmellChemical + smell, level);
        const int32_t category = GetAgentManager().categoryLinks[size_t(smell)];
        // A smell that is linked to no category reaches the chemistry but not the brain.
        if (category < 0) continue;
        // It does not smell itself.
        if (category == ownCategory)
            map.ReadPropertyWithoutOwnEmission(room, self.AsAgent().GetEmittedProperty(), agent->GetEmissionAmount(),
                                               level);
        smells.AddInput(category, level);
    }
}

// --- Who stands for each category ---

void SensoryFaculty::ChooseRepresentatives() {
    const AgentHandle self = agent->GetSelfHandle();
    // One buffer serves all creatures, so it has to be empty again when the function leaves.
    static std::vector<AgentHandle> seen;
    GetAgentManager().FindAllVisible(self.AsAgent(), seen);
    seenByCategory.resize(representatives.size());
    // An agent without a category has -1, which as an unsigned number fails the comparison and is
    // left out.
    for (const AgentHandle& handle : seen)
        if (const int32_t category = GetCategoryOfAgent(handle); uint32_t(category) < seenByCategory.size())
            seenByCategory[size_t(category)].push_back(handle);
    // Only its memory is kept: nobody may outlive the world in here.
    seen.clear();

    const Lobe& nouns = creature->GetBrain().GetLobe("noun");
    for (int32_t category = 0; category < int32_t(representatives.size()); ++category) {
        AgentHandle& representative = representatives[size_t(category)];
        const AgentHandle previous = GetRepresentative(category);
        // The highlight goes even from one that stays; FeedCategoryPosition draws it again while
        // the setting is on.
        if (previous.IsValid()) previous.AsAgent().SetBoundingBox(false, 255, 255, 255);
        // The old one stays while the creature attends to its category and still sees it, so that
        // its attention does not jump between similar things. Otherwise a new one is chosen, which
        // is null when nothing of the category is in sight.
        const bool stays =
            previous.IsValid() && nouns.GetState(category, 0) > attentionThreshold && agent->CanSee(previous);
        if (!stays) representative = ChooseRepresentative(category, previous);
        UpdateFriendOrFoe(representative);
    }
    for (std::vector<AgentHandle>& list : seenByCategory) list.clear();
}

AgentHandle SensoryFaculty::ChooseRepresentative(int32_t category, const AgentHandle& previous) {
    const std::vector<AgentHandle>& seen = seenByCategory[size_t(category)];
    if (seen.empty()) return {};
    const int32_t algorithm = categoryAlgorithms[size_t(category)];
    // During a running script the two algorithms that draw at random hold on to the previous agent
    // if it is still seen, so the target does not change halfway.
    const bool keepsPrevious = agent->IsRunningScript() && std::ranges::find(seen, previous) != seen.end();

    const auto findNearest = [&](auto getDistance, auto isWanted) {
        AgentHandle nearest;
        float distance = 0;
        for (const AgentHandle& candidate : seen) {
            if (!isWanted(candidate)) continue;
            const float candidateDistance = getDistance(candidate);
            // The first wanted candidate is taken at any distance; after that only a strictly
            // nearer one replaces it, so the earlier wins a tie.
            if (nearest.IsValid() && !(candidateDistance < distance)) continue;
            nearest = candidate;
            distance = candidateDistance;
        }
        return nearest;
    };
    const auto getDistance = [&](const AgentHandle& candidate) { return creature->GetDistanceTo(candidate); };
    const auto isAny = [](const AgentHandle&) { return true; };

    switch (algorithm) {
        case AnyOne:
            if (!agent->IsRunningScript()) return seen[DrawBelow(seen.size())];
            return keepsPrevious ? previous : seen.front();
        case NearestInRoom: {
            // Outside any room no candidate is wanted, and the category gets no representative
            // even if some are seen.
            const int32_t room = agent->GetRoom();
            return findNearest(getDistance, [&](const AgentHandle& candidate) {
                return room >= 0 && candidate.AsAgent().GetRoom() == room;
            });
        }
        case NearestInHeight: {
            // Compares the lower edge of this creature with the foot of the other by height alone.
            // Something far away on the same level thus beats something close but higher up.
            const OwnPoint corner = agent->GetPosition() + Vector2{0, agent->GetHeight()};
            const auto getHeightDistance = [&](const AgentHandle& candidate) {
                const Agent& other = candidate.AsAgent();
                return std::fabs(agent->GetWayTo(other, corner, other.GetFootPoint()).y);
            };
            return findNearest(getHeightDistance, isAny);
        }
        case OneOfTheNearest:
            return keepsPrevious ? previous : ChooseFromNearest(seen);
        // Also serves numbers that are no known algorithm, as SetCategoryAlgorithm takes any.
        default:
            return findNearest(getDistance, isAny);
    }
}

// Mostly the nearest one, but now and then another that is close.
AgentHandle SensoryFaculty::ChooseFromNearest(const std::vector<AgentHandle>& seen) const {
    constexpr size_t mostCandidates = 5;
    constexpr float closeDistance = 2.56f;
    struct Candidate {
        AgentHandle agent;
        float distance;
    };
    std::vector<Candidate> nearest;
    for (auto candidate = seen.begin() + 1; candidate != seen.end(); ++candidate) {
        const float distance = creature->GetDistanceTo(*candidate);
        // Placing each before the first one farther away keeps the list sorted, so the one dropped
        // beyond five is the farthest.
        const auto place =
            std::ranges::find_if(nearest, [&](const Candidate& other) { return other.distance > distance; });
        nearest.insert(place, {*candidate, distance});
        if (nearest.size() > mostCandidates) nearest.pop_back();
    }
    while (!nearest.empty()) {
        // A draw of 0 takes the nearest. Any other is taken only within the close distance, or
        // else removed before drawing again. The nearest itself is never removed, so the loop ends
        // at the latest with one left, and if none is close the nearest wins for certain.
        const uint32_t draw = DrawBelow(nearest.size());
        if (draw == 0 || nearest[draw].distance <= closeDistance) return nearest[draw].agent;
        nearest.erase(nearest.begin() + draw);
    }
    // Reached only when the list was empty from the start, which means that a single agent was
    // seen. The caller has made sure that there is one.
    return seen.front();
}

void SensoryFaculty::FeedCategoryPosition(int32_t category) {
    const AgentHandle handle = GetRepresentative(category);
    if (!handle.IsValid()) return;
    Agent& representative = handle.AsAgent();
    if (theAuthorSettings.myShowAttentionHighlight) representative.SetBoundingBox(true, 255, 255, 255);
    // Both directions run from centre to centre. A category without a representative has returned
    // above and adds no input.
    const Vector2 way = agent->GetWayTo(representative, agent->GetCentre(), representative.GetCentre());
    creature->GetBrain().AddLobeInput("visn", category, ToDirection(way.x));
    creature->GetBrain().AddLobeInput("elvn", category, ToDirection(way.y));
}
