/*
 * Lets scripts read and change the histories that the world keeps by moniker, each with a list of
 * life events and some facts about the creature. Handlers fetch their operands and then go through
 * GetHistories to the world's own records, so that what they write is kept there. Two templates
 * serve the fields that are read as they are, one for events and one for creatures. Functions of
 * their own exist where a value is converted, events are searched or a change has effects
 * elsewhere, such as on a photo or on what a creature knows.
 */
#include <algorithm>

#include "agents/manager/AgentManager.h"
#include "creature/Creature.h"
#include "creature/histories/CreatureHistories.h"
#include "creature/language/LinguisticFaculty.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

// Whoever asks for the history of a moniker gets one, also when the world has never heard of it. Only those that ask
// whether there is one make none.
namespace {

CreatureHistories& GetHistories() {
    return GetWorld().GetHistories();
}

CreatureHistory& FetchHistory(ZELKMachine& machine) {
    return GetHistories().GetHistory(machine.FetchString());
}

// Names an event by moniker and number and looks it up only in Get. A command can thus read its
// remaining operands first and holds no reference into the list of events while they are
// evaluated.
struct EventOperand {
    explicit EventOperand(ZELKMachine& machine) : moniker(machine.FetchString()) { number = machine.FetchInteger(); }
    LifeEvent& Get() const {
        std::vector<LifeEvent>& events = GetHistories().GetHistory(moniker).events;
        // Events count from 0: with three of them, 0 to 2 are valid. In a history without events
        // every number fails.
        if (number < 0 || size_t(number) >= events.size()) ThrowRunError(RunError::NoLifeEvent);
        return events[size_t(number)];
    }

    std::string moniker;
    int32_t number;
};

// --- One event ---

template <int32_t LifeEvent::*field>
int32_t IntegerRV_OfEvent(ZELKMachine& machine) {
    // The field is a template argument, so each entry of the table below gets its own function.
    // The operand is a temporary, but the event it finds belongs to the history and outlives it.
    return EventOperand(machine).Get().*field;
}
template <std::string LifeEvent::*field>
void StringRV_OfEvent(ZELKMachine& machine, std::string& value) {
    value = EventOperand(machine).Get().*field;
}

void Command_EVNT(ZELKMachine& machine) {
    const std::string moniker = machine.FetchString();
    const int32_t type = machine.FetchInteger();
    const std::string first = machine.FetchString();
    const std::string second = machine.FetchString();
    // The history is fetched last, so an operand that fails to be read leaves no new history
    // behind.
    GetHistories().GetHistory(moniker).AddEvent(type, first, second);
}

void Command_UTXT(ZELKMachine& machine) {
    const EventOperand event(machine);
    const std::string text = machine.FetchString();
    // Looked up after the text has been read; a wrong number is therefore reported only then.
    event.Get().userText = text;
}

void Command_FOTO(ZELKMachine& machine) {
    const EventOperand operand(machine);
    const std::string photo = machine.FetchString();
    LifeEvent& event = operand.Get();
    // Without this, setting the same photo again would release the one that the event goes on
    // naming.
    if (photo == event.photo) return;
    // Has to come before the assignment, while the event still names the old photo. An empty name
    // from the script thus takes the photo away and leaves none in its place.
    if (!event.photo.empty()) CreatureHistories::ReleasePhoto(event);
    event.photo = photo;
}

// --- Looking for events of a type ---

struct Search {
    // The moniker is read before the type and the type before the start, as HIST FIND and HIST
    // FINR both expect them.
    explicit Search(ZELKMachine& machine) : moniker(machine.FetchString()) {
        type = machine.FetchInteger();
        from = machine.FetchInteger();
    }
    const std::vector<LifeEvent>& GetEvents() const { return GetHistories().GetHistory(moniker).events; }

    std::string moniker;
    int32_t type;
    int32_t from;  // the event before the first one that counts; -1 for all
};

int32_t IntegerRV_FIND(ZELKMachine& machine) {
    const Search search(machine);
    const std::vector<LifeEvent>& events = search.GetEvents();
    // Starts just after the given event: -1 gives 0, and 4 gives 5. Anything below -1 counts as
    // -1. The sum is made in 64 bits, because 2147483647 + 1 would overflow in 32; that start lies
    // past the end, so the answer is -1.
    for (size_t i = size_t(std::max(search.from, -1) + int64_t(1)); i < events.size(); ++i)
        if (events[i].type == search.type) return int32_t(i);
    return -1;
}

// Searches backwards, so here the given number is that of the event after the first one that
// counts.
int32_t IntegerRV_FINR(ZELKMachine& machine) {
    const Search search(machine);
    const std::vector<LifeEvent>& events = search.GetEvents();
    // A negative start or one past the end means the whole list. A start of 3 looks at 2, 1 and 0,
    // while a start of 0 looks at nothing and gives -1.
    const bool isAll = search.from < 0 || size_t(search.from) > events.size();
    // The test comes before the decrement, so the body sees 0 as its last index and the unsigned
    // counter is not used after it wraps.
    for (size_t i = isAll ? events.size() : size_t(search.from); i-- > 0;)
        if (events[i].type == search.type) return int32_t(i);
    return -1;
}

// --- The creature ---

template <int32_t CreatureHistory::*field>
int32_t IntegerRV_OfCreature(ZELKMachine& machine) {
    return FetchHistory(machine).*field;
}

int32_t IntegerRV_COUN(ZELKMachine& machine) {
    // Finds without making one, so that counting does not add a history. Null counts as no events.
    const CreatureHistory* const history = GetHistories().FindHistory(machine.FetchString());
    return history ? int32_t(history->events.size()) : 0;
}

// Scripts count genera from 1.
int32_t IntegerRV_GNUS(ZELKMachine& machine) {
    return FetchHistory(machine).genus + 1;
}

int32_t IntegerRV_WVET(ZELKMachine& machine) {
    return FetchHistory(machine).warpVeteran;
}

void StringRV_NAME(ZELKMachine& machine, std::string& name) {
    name = FetchHistory(machine).name;
}

void Command_NAME(ZELKMachine& machine) {
    const std::string moniker = machine.FetchString();
    const std::string name = machine.FetchString();
    CreatureHistory& history = GetHistories().GetHistory(moniker);
    // An unchanged name ends here, and the creature is not taught it again.
    if (name == history.name) return;
    history.name = name;
    // The history takes the name whether or not there is such a creature now. If one is found, it
    // also learns the name, as its personal word 0.
    if (const Creature* const creature = GetAgentManager().FindCreatureByMoniker(moniker).Get<Creature>())
        creature->GetLinguisticFaculty().LearnWord(LinguisticFaculty::Personal, 0, name, false);
}

// --- All histories ---

void StringRV_NEXT(ZELKMachine& machine, std::string& moniker) {
    moniker = GetHistories().NextMoniker(machine.FetchString());
}
void StringRV_PREV(ZELKMachine& machine, std::string& moniker) {
    moniker = GetHistories().PreviousMoniker(machine.FetchString());
}

int32_t IntegerRV_OOWW(ZELKMachine& machine) {
    return GetHistories().OutOfWorldStatus(machine.FetchString());
}

// Not of anybody who may still need it.
void Command_WIPE(ZELKMachine& machine) {
    const std::string moniker = machine.FetchString();
    // Only the states listed here let a history go. One that is added to the enumeration later is
    // refused until somebody lists it.
    switch (GetHistories().OutOfWorldStatus(moniker)) {
        case CreatureHistories::Unknown:
        case CreatureHistories::Exported:
        case CreatureHistories::DeadAndGone:
        case CreatureHistories::Unreferenced:
            return GetHistories().PurgeHistory(moniker);
        default:
            ThrowRunError(RunError::HistoryInUse);
    }
}

// HIST UTXT, HIST NAME and HIST FOTO stand here twice, once as a command that writes and once as a
// function that reads. The type of the handler tells the two apart.
const RegisterHandlers registration = {
    {"HIST EVNT", Command_EVNT},
    {"HIST UTXT", Command_UTXT},
    {"HIST NAME", Command_NAME},
    {"HIST WIPE", Command_WIPE},
    {"HIST FOTO", Command_FOTO},
    {"HIST COUN", IntegerRV_COUN},
    {"HIST TYPE", IntegerRV_OfEvent<&LifeEvent::type>},
    {"HIST WTIK", IntegerRV_OfEvent<&LifeEvent::worldTick>},
    {"HIST TAGE", IntegerRV_OfEvent<&LifeEvent::ageInTicks>},
    {"HIST RTIM", IntegerRV_OfEvent<&LifeEvent::realTime>},
    {"HIST CAGE", IntegerRV_OfEvent<&LifeEvent::lifeStage>},
    {"HIST GEND", IntegerRV_OfCreature<&CreatureHistory::sex>},
    {"HIST GNUS", IntegerRV_GNUS},
    {"HIST VARI", IntegerRV_OfCreature<&CreatureHistory::variant>},
    {"HIST WVET", IntegerRV_WVET},
    {"HIST FIND", IntegerRV_FIND},
    {"HIST FINR", IntegerRV_FINR},
    {"HIST MUTE", IntegerRV_OfCreature<&CreatureHistory::pointMutations>},
    {"HIST CROS", IntegerRV_OfCreature<&CreatureHistory::crossoverPoints>},
    {"HIST MON1", StringRV_OfEvent<&LifeEvent::moniker1>},
    {"HIST MON2", StringRV_OfEvent<&LifeEvent::moniker2>},
    {"HIST UTXT", StringRV_OfEvent<&LifeEvent::userText>},
    {"HIST WNAM", StringRV_OfEvent<&LifeEvent::worldName>},
    {"HIST WUID", StringRV_OfEvent<&LifeEvent::worldId>},
    {"HIST NAME", StringRV_NAME},
    {"HIST NEXT", StringRV_NEXT},
    {"HIST PREV", StringRV_PREV},
    {"HIST FOTO", StringRV_OfEvent<&LifeEvent::photo>},
    {"HIST NETU", StringRV_OfEvent<&LifeEvent::networkUser>},
    {"OOWW", IntegerRV_OOWW},
};

}  // namespace
