#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <map>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "agents/AgentHandle.h"
#include "common/Geometry.h"
#include "persistence/Classifier.h"
#include "persistence/FilePath.h"
#include "script/values/ZELKVar.h"

class Agent;
class Gallery;
class PointerAgent;
class QuillarksArchive;

// What a new agent looks like.
struct AgentAppearance {
    std::string spriteFile;  // without its extension
    int32_t imageCount = 0;
    int32_t firstImage = 0;
    int32_t plane = 0;
};

// Keeps all agents of the world: makes them, finds them, and takes them out of the world.
//
// Queries are classifiers in which 0 stands for any value.
class AgentManager {
  public:
    static constexpr int32_t PropertyCount = 256;

    AgentManager();
    AgentManager(const AgentManager&) = delete;
    AgentManager& operator=(const AgentManager&) = delete;

    // The section of the world file. Reading adds to what is there: clear the world first. False for damaged data; the
    // agents that were read are not all registered then.
    void Write(QuillarksArchive& archive) const;
    bool Read(QuillarksArchive& archive);
    // When the whole world has been read: what agents have to do before they can go on.
    void FinishReading(const QuillarksArchive& archive);
    // Listed or not.
    static std::vector<AgentHandle> GetAgentsRead(const QuillarksArchive& archive);

    // --- Making agents ---

    // These report what goes wrong. The agent is registered; null when it could not be made.
    AgentHandle CreateSimpleAgent(const Classifier& classifier, const AgentAppearance& appearance);
    AgentHandle CreateCompoundAgent(const Classifier& classifier, const AgentAppearance& appearance);
    AgentHandle CreateVehicle(const Classifier& classifier, const AgentAppearance& appearance);
    // With the genome from a slot of another agent, which is empty afterwards. Sex and variant 0 are drawn. A creature
    // with a skeleton still has to grow: whoever makes it registers it when it is complete. These throw, too, when it
    // could not be made.
    AgentHandle CreateCreature(int32_t family, const AgentHandle& geneHolder, int32_t slot, int32_t sex,
                               int32_t variant);
    AgentHandle CreateCreatureAgent(int32_t family, const AgentHandle& geneHolder, int32_t slot, int32_t sex,
                                    int32_t variant, const AgentAppearance& appearance);
    // Also becomes the pointer.
    AgentHandle CreatePointer();
    // A plane with room for a whole body, away from the other creatures.
    int32_t ChooseCreaturePlane(const AgentHandle& creature);

    // --- Coming and going ---

    // Gives the agent its unique id.
    void RegisterAgent(const AgentHandle& agent);
    // One that has its id already.
    void RegisterCreature(const AgentHandle& creature);
    // Never 0, and never -1 either: in a file that means no agent.
    uint32_t TakeUniqueId();
    // Its scripts may be running: hold the agent if you need it afterwards.
    void KillAgent(const AgentHandle& agent);
    void KillAllAgents();
    // Tidies up after kills. Does nothing while agents are being visited.
    void FlushRemovals();

    // --- All agents ---

    // Calls visit(Agent&) for every living agent, the newest first. Agents may come and go meanwhile: new ones are not
    // visited, dead ones neither.
    template <typename Visit>
    void ForEachAgent(Visit visit) {
        const Walk walk(*this);
        for (size_t place = agents.size(); place-- > 0;) {
            const AgentHandle held = agents[place].agent;
            if (Agent* const agent = held.Get()) visit(*agent);
        }
    }
    // In the order in which they were registered. Entries may be null or dead.
    const std::vector<AgentHandle>& GetCreatures() const { return creatures; }
    const AgentHandle& GetPointer() const { return pointer; }

    // --- Searches ---

    AgentHandle FindByUniqueId(uint32_t uniqueId) const;
    // These add what they find. In the order of classifiers, equal ones in the order of registration; but the newest
    // first when the query leaves a field open before one that it gives.
    void FindByClassifier(const Classifier& query, std::vector<AgentHandle>& found);
    void FindTouching(const Classifier& query, const FloatRect& rectangle, std::vector<AgentHandle>& found);
    void FindVisible(const AgentHandle& viewer, const Classifier& query, std::vector<AgentHandle>& found);
    // All agents that the viewer sees, the newest first.
    void FindAllVisible(const Agent& viewer, std::vector<AgentHandle>& found);
    // Other agents with a presence that may touch that of the agent, in no order. One may be there twice.
    void FindPresencesNear(const Agent& agent, std::vector<Agent*>& found);
    int32_t CountByClassifier(const Classifier& query) const;
    // The one at that place in what FindByClassifier finds; null beyond the last.
    AgentHandle GetByClassifier(const Classifier& query, size_t place);
    // The neighbours of an agent in the round that these make. From one that is not among them, the round begins.
    AgentHandle GetNextByClassifier(const Classifier& query, const AgentHandle& from);
    AgentHandle GetPreviousByClassifier(const Classifier& query, const AgentHandle& from);
    // The topmost agent that the hand would click, with the given attributes among those of the mask. It looks through
    // agents with the attribute for that, unless it is told to see them.
    AgentHandle FindUnderHotspot(const PointerAgent& hand, uint32_t mask, uint32_t value, bool includeClickThrough);
    AgentHandle FindCreatureByMoniker(const std::string& moniker);
    // One that is not in the world yet: only the script that makes it knows it.
    AgentHandle FindGrowingCreature(const std::string& moniker);
    // For an agent whose script may have begun to wait for one: there are few of them among thousands.
    void NoteCreatureMaker(const Agent& agent);
    // In any of its gene slots.
    AgentHandle FindAgentByMoniker(const std::string& moniker);

    // --- Events for all agents that have a script for them ---

    void BroadcastEvent(int32_t event, const ZELKVar& from = ZELKVar(), const ZELKVar& first = ZELKVar(),
                        const ZELKVar& second = ZELKVar());
    // In the next tick.
    void QueueBroadcast(int32_t event, const ZELKVar& from, const ZELKVar& first, const ZELKVar& second);
    void DeliverQueuedBroadcasts();
    // With a world goes what was to be told there.
    void ForgetQueuedBroadcasts() {
        queuedBroadcasts.clear();
        refusesBroadcasts = false;
    }

    // --- Files that were replaced while the world runs ---

    void GalleryReleasing(Gallery& gallery);
    void RefreshAgentGalleries(Gallery& gallery);
    // Of creatures that use any of the files.
    void RebuildCreatureBodies(const std::vector<FilePath>& files);
    void ReapplyCreatureOverlays(const std::string& fileName);

    // --- Other lists ---

    // Agents whose threat is not 0, for the music.
    void UpdateThreatSet(uint32_t uniqueId, bool isThreat);
    const std::unordered_set<uint32_t>& GetThreatSet() const { return threats; }
    // The category of agents that a room property leads to; -1 for none. By property.
    std::array<int32_t, PropertyCount> categoryLinks;

  private:
    // In every list, agents stand in the order of their serials, by which they are found there.
    struct Entry {
        AgentHandle agent;
        uint64_t serial;  // grows with every registration
    };
    using EntryList = std::vector<Entry>;
    struct Registration {
        Entry entry;
        Classifier kind;  // that it is listed under
    };
    struct Broadcast {
        int32_t event;
        ZELKVar from;
        ZELKVar first;
        ZELKVar second;
    };
    // As long as one of these lives, agents keep their places.
    class Walk {
      public:
        explicit Walk(AgentManager& manager) : manager(manager) { ++manager.walkCount; }
        ~Walk() { --manager.walkCount; }
        Walk(const Walk&) = delete;
        Walk& operator=(const Walk&) = delete;

      private:
        AgentManager& manager;
    };

    template <typename Make>
    AgentHandle MakeCreature(int32_t family, const AgentHandle& geneHolder, int32_t slot, int32_t sex, int32_t variant,
                             const char* source, Make make);
    void Enter(const AgentHandle& handle);
    void TakeFromKind(const Registration& registration);
    // Null for an agent that is not registered, or not of such a kind.
    const Registration* FindRegistration(const AgentHandle& agent, const Classifier& query) const;
    void RemoveFromLists(Agent& agent);
    static bool HasOpenFieldBeforeGivenOne(const Classifier& query);
    template <typename Visit>
    void ForEachKind(const Classifier& query, Visit visit) const;
    bool ReadAgents(QuillarksArchive& archive);
    bool ReadCreatures(QuillarksArchive& archive);
    void ReadBroadcasts(QuillarksArchive& archive);
    static bool IsOldestFirst(const QuillarksArchive& archive);

    EntryList agents;                                          // null where one was killed, until the next flush
    std::unordered_map<uint32_t, Registration> registrations;  // by unique id
    std::map<Classifier, EntryList> kinds;                     // none is empty
    std::vector<AgentHandle> creatures;
    std::vector<const Agent*> dying;  // whose kill is not over yet
    AgentHandle pointer;
    uint32_t lastUniqueId = 1;
    uint64_t nextSerial = 1;
    int32_t walkCount = 0;
    std::vector<uint64_t> removals;  // serials of those killed since the last flush
    std::deque<Broadcast> queuedBroadcasts;
    bool refusesBroadcasts = false;  // for the rest of the tick
    std::unordered_set<uint32_t> threats;
    std::unordered_set<uint32_t> creatureMakers;  // whose scripts may be waiting for one to grow
};

// The one manager, made when first asked for.
AgentManager& GetAgentManager();

// The image file of that name, without its extension.
FilePath GalleryFilePath(const std::string& galleryName);
