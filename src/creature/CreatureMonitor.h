#pragma once

#include <array>
#include <cstdint>
#include <iosfwd>
#include <map>
#include <utility>
#include <vector>

#include "creature/brain/BrainMonitorSink.h"

class ZELKMachine;

// What a chemical changed for.
struct ChemicalSource {
    enum Kind : int32_t {
        Unattributed = 0,
        FromStimulus = 1,  // its number or -1, then the kind of its sender
        ChemicalCommand = 2,
        DriveCommand = 3,
        FromNeuroemitter = 4,
        FromReaction = 5,
        FromEmitter = 6,
        FromInjury = 7,
        FromRepair = 8,
        EnergyUse = 9,
        Decay = 10,
        Smell = 11,
        InstinctSignal = 12,
        FromGenome = 13,
        Undump = 14,
        OtherCode = 15,
    };

    int32_t kind = Unattributed;
    std::array<int32_t, 4> details{};

    auto operator<=>(const ChemicalSource&) const = default;
};

// The script that causes an event.
struct ScriptContext {
    int32_t family = -1;
    int32_t genus = -1;
    int32_t species = -1;
    int32_t event = -1;
    uint32_t owner = 0;
    int32_t place = -1;  // of the statement, in the source
};

// Records what goes on inside one creature for a reader outside the engine. Costs over a megabyte: it lives only while
// somebody reads it, and is never saved. Whoever records something asks first whether the creature has a monitor.
class CreatureMonitor final : public BrainMonitorSink {
  public:
    // How an event prints: see the tables in the source.
    enum EventKind : int32_t {
        StimulusEvent = 0,
        DecisionEvent = 1,
        AttentionEvent = 2,
        InvoluntaryEvent = 3,
        LifeStateEvent = 4,
        AgeingEvent = 5,
        InstinctEvent = 6,
        KnowledgeEvent = 7,
        ChemicalEvent = 8,
        DriveEvent = 9,
        ReinforcementEvent = 10,
    };

    // One value of an event, with the form that it is printed in.
    class Field {
      public:
        Field() = default;
        Field(int32_t value) : bits(uint32_t(value)), form(Form::Signed) {}
        Field(uint32_t value) : bits(value), form(Form::Unsigned) {}
        Field(float value);
        Field(bool value) : bits(value), form(Form::Digit) {}
        // Up to four characters.
        static Field Token(std::string_view text);
        void Print(std::string& to) const;

      private:
        enum class Form : uint8_t { Signed, Unsigned, Float, Digit, Token };
        uint32_t bits = 0;
        Form form = Form::Signed;
    };

    CreatureMonitor();
    ~CreatureMonitor();
    CreatureMonitor(const CreatureMonitor&) = delete;
    CreatureMonitor& operator=(const CreatureMonitor&) = delete;
    // See ScriptScope.
    static bool IsScriptRunning() { return currentScript.event != -1 || currentScript.owner != 0; }

    void Record(EventKind kind, std::initializer_list<Field> fields) { Record(kind, fields.begin(), fields.size()); }
    void Record(EventKind kind, const Field* fields, size_t count);

    // Changes of 0 do not count. The source is the current one.
    void AddChemicalChange(int32_t chemical, float change);

    void ReportInstinct(const InstinctReport& report) override;
    void ReportDreamKnowledge(int32_t drive, int32_t attention, int32_t decision, float strength) override;
    void ReportChemicalChange(int32_t chemical, float change) override;
    void ReportReinforcement(const ReinforcementReport& report) override;

    // Those after the one with the cursor's number, as far as they fit into so many bytes.
    void WriteEvents(std::ostream& output, int32_t cursor, int32_t mostBytes) const;
    // Of one chemical, or of all for -1.
    void WriteChemicals(std::ostream& output, int32_t chemical) const;
    // What a reader gets from a creature without a monitor.
    static void WriteNoEvents(std::ostream& output, int32_t cursor);
    static void WriteNoChemicals(std::ostream& output);

    int32_t GetSession() const { return session; }
    // The reader is still there.
    void Touch();
    uint64_t GetLastUse() const { return lastUse; }

    ChemicalSource chemicalSource;  // of the changes that are made now: see ChemicalSourceScope
    int32_t lifeStateCause = -1;    // of a change of the life state that the life faculty makes by itself; -1 for none

    // The script that causes whatever is recorded while this object lives. Costs nothing without a monitor.
    class ScriptScope {
      public:
        explicit ScriptScope(const ZELKMachine& machine);
        ~ScriptScope() { currentScript = previous; }
        ScriptScope(const ScriptScope&) = delete;
        ScriptScope& operator=(const ScriptScope&) = delete;

      private:
        ScriptContext previous;
    };

  private:
    static constexpr size_t RingSize = 4096;
    static constexpr size_t MostFields = 57;

    struct Event {
        int32_t sequence = 0;
        uint32_t worldTick = 0;
        uint32_t engineTick = 0;
        ScriptContext script;
        EventKind kind = StimulusEvent;
        uint32_t fieldCount = 0;
        std::array<Field, MostFields> fields;
    };
    struct ChemicalTotal {
        double total = 0;
        uint32_t changes = 0;
        uint32_t lastEngineTick = 0;
    };

    void StartSession();

    int32_t session = 0;
    uint64_t lastUse = 0;  // in milliseconds
    std::vector<Event> ring;
    int32_t nextSequence = 1;
    std::map<std::pair<int32_t, ChemicalSource>, ChemicalTotal> statistics;

    static inline int32_t liveCount = 0;
    static inline ScriptContext currentScript;
};

// Says what chemicals change for while this object lives. Without a monitor it does nothing.
class ChemicalSourceScope {
  public:
    ChemicalSourceScope(CreatureMonitor* monitor, int32_t kind, int32_t detail1 = 0, int32_t detail2 = 0,
                        int32_t detail3 = 0, int32_t detail4 = 0)
        : monitor(monitor) {
        if (monitor) [[unlikely]]
            previous =
                std::exchange(monitor->chemicalSource, ChemicalSource{kind, {detail1, detail2, detail3, detail4}});
    }
    ~ChemicalSourceScope() {
        if (monitor) [[unlikely]]
            monitor->chemicalSource = previous;
    }
    ChemicalSourceScope(const ChemicalSourceScope&) = delete;
    ChemicalSourceScope& operator=(const ChemicalSourceScope&) = delete;

  private:
    CreatureMonitor* monitor;
    ChemicalSource previous;
};
