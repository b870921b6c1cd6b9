#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <unordered_set>
#include <vector>

class QuillarksArchive;

// One thing that happened to a creature, and where.
struct LifeEvent {
    // Those from 100 up are free for scripts.
    enum Type {
        Conceived,
        Spliced,
        Engineered,
        Born,
        Aged,
        Exported,
        Imported,
        Died,
        BecamePregnant,
        Impregnated,
        ChildBorn,
        LaidByMother,
        LaidAnEgg,
        Photographed,
        Cloned,
        CloneSource,
        WarpedOut,
        WarpedIn
    };

    void Write(QuillarksArchive& archive) const;
    void Read(QuillarksArchive& archive);

    int32_t type = 0;
    int32_t worldTick = 0;
    int32_t ageInTicks = -1;  // this and the life stage: -1 when no living creature had the moniker
    int32_t realTime = 0;     // in seconds since 1970
    int32_t lifeStage = -1;
    std::string moniker1;  // of others that it concerns
    std::string moniker2;
    std::string userText;
    std::string photo;
    std::string worldName;
    std::string worldId;
    std::string networkUser;
    bool unreported = true;  // to the network server
    std::string reportedUserText;
};

// All that is known of one creature, whether it lives or not.
class CreatureHistory {
  public:
    void Write(QuillarksArchive& archive) const;
    void Read(QuillarksArchive& archive);
    // Now, in this world. With isAnnounced, agents hear of it by a script event. The history of the empty moniker has
    // no events.
    void AddEvent(int32_t type, const std::string& moniker1 = {}, const std::string& moniker2 = {},
                  bool isAnnounced = true);

    std::string moniker;
    std::string name;
    int32_t sex = -1;  // 1 male, 2 female
    int32_t genus = -1;
    int32_t variant = -1;
    int32_t pointMutations = -1;
    int32_t crossoverPoints = -1;
    std::string reportedName;
    bool unreported = true;
    bool warpVeteran = false;       // it has travelled over the network
    std::vector<LifeEvent> events;  // in the order in which they were added
};

// The histories of every creature that the world has met, by moniker.
class CreatureHistories {
  public:
    // Made when there is none. The empty moniker has one too, which is not stored.
    CreatureHistory& GetHistory(const std::string& moniker);
    // Null when there is none.
    const CreatureHistory* FindHistory(const std::string& moniker) const;
    std::map<std::string, CreatureHistory>& GetAll() { return histories; }
    // In order of monikers; the first for one that is not known, and an empty text after the last.
    std::string NextMoniker(const std::string& moniker) const;
    // The same from the last to the first.
    std::string PreviousMoniker(const std::string& moniker) const;
    // In any life.
    bool IsShown(const std::string& photo) const;
    std::unordered_set<std::string> GetShownPhotos() const;
    // The event has no photograph any more. That goes to the attic, unless another event shows it by then.
    static void ReleasePhoto(LifeEvent& event);
    // With its photographs.
    void PurgeHistory(const std::string& moniker);

    // --- Creatures that leave and come back ---

    enum Status { Unknown, InGeneSlot, NotYetBorn, Alive, Exported, Dead, DeadAndGone, Unreferenced };
    Status OutOfWorldStatus(const std::string& moniker) const;
    // May the history that comes with a creature be taken? Not while it lives here, and one that returns must have left
    // with the same past. With apply, it is: what was added here meanwhile stays.
    bool AcceptHistory(const std::string& moniker, const CreatureHistory& incoming, bool apply);

    void Write(QuillarksArchive& archive) const;
    // Adds to what is there; a stored history replaces that of the same moniker.
    void Read(QuillarksArchive& archive);

  private:
    // The first events are the same in both.
    static void JoinHistory(CreatureHistory& local, const CreatureHistory& incoming, size_t sharedCount);

    std::map<std::string, CreatureHistory> histories;
    CreatureHistory emptyHistory;
};
