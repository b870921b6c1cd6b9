/*
 * Keeps a ring of the latest events of one creature and running totals of its chemical changes,
 * and prints both as text in which each value ends with a bar. Record stamps an event with the
 * ticks and with the script context that the innermost ScriptScope has set; chemical changes are
 * added up under the source that the monitor holds at that moment. The script context is shared by
 * all monitors, while ring, totals and session belong to one. A reader hands the last sequence
 * number that it got back as the cursor, and a changed session number tells it that numbers and
 * totals have begun anew.
 */
#include "creature/CreatureMonitor.h"

#include <SDL3/SDL_timer.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>
#include <ostream>

#include "agents/Agent.h"
#include "common/Format.h"
#include "common/GameClock.h"
#include "script/compiler/DebugInfo.h"
#include "script/compiler/MacroScript.h"
#include "script/machine/ZELKMachine.h"
#include "world/World.h"

namespace {

// Indexed by EventKind, so the order must follow that enum.
constexpr const char* eventNames[] = {"STIM", "DECN", "ATTN", "INVL", "LIFE", "AGED",
                                      "INST", "KNOW", "CHEM", "DRIV", "RWRD"};
// "END|" and two numbers of ten digits, each with its bar: 4 + 11 + 11 = 26.
constexpr size_t footerLength = 26;  // the longest one

// Starts at 1, because session 0 is what WriteNoEvents and WriteNoChemicals print for a creature
// without a monitor.
int32_t nextSession = 1;

void Append(std::string& text, const char* format, auto value) {
    text += FormatText(format, value);
}

// The source of a script that comes from a file is one long line: only the place in it tells statements apart.
int32_t FindSourcePlace(const MacroScript& script, int32_t codeOffset) {
    // Without debug information the place is -1, the same as for no script.
    const DebugInfo* const info = script.GetDebugInfo();
    return info ? info->FindSourceOffset(codeOffset) : -1;
}

std::string DescribeTicks() {
    return FormatText("%u|%u|", theWorld->worldTick, theClock.myTickCount);
}

}  // namespace

// --- Fields ---

CreatureMonitor::Field::Field(float value) : bits(std::bit_cast<uint32_t>(value)), form(Form::Float) {}

CreatureMonitor::Field CreatureMonitor::Field::Token(std::string_view text) {
    Field field;
    field.form = Form::Token;
    // Longer text is cut after four bytes. Shorter text leaves zero bytes behind it, and the first
    // of them ends the token in Print.
    std::memcpy(&field.bits, text.data(), std::min(text.size(), sizeof field.bits));
    return field;
}

void CreatureMonitor::Field::Print(std::string& to) const {
    switch (form) {
        case Form::Signed:
            Append(to, "%d", int32_t(bits));
            break;
        case Form::Unsigned:
            Append(to, "%u", bits);
            break;
        case Form::Float:
            // Nine significant digits are enough to read the same float back.
            Append(to, "%.9g", std::bit_cast<float>(bits));
            break;
        case Form::Digit:
            to += char('0' + bits);
            break;
        case Form::Token:
            for (uint32_t rest = bits; rest & 255; rest >>= 8) {
                const char letter = char(rest & 255);
                // A bar inside a token would look like the end of the field, so it becomes a
                // question mark, as do blanks and whatever is not printable ASCII.
                to += letter < '!' || letter > '~' || letter == '|' ? '?' : letter;
            }
            break;
    }
    to += '|';
}

// --- Recording ---

CreatureMonitor::CreatureMonitor() : ring(RingSize) {
    // While this count is 0, ScriptScope skips looking up the script.
    ++liveCount;
    StartSession();
    Touch();
}

CreatureMonitor::~CreatureMonitor() {
    --liveCount;
}

// The ring is not emptied: with nextSequence back at 1, WriteEvents does not reach the old events
// until new ones have taken their slots.
void CreatureMonitor::StartSession() {
    session = nextSession++;
    nextSequence = 1;
    statistics.clear();
}

void CreatureMonitor::Touch() {
    lastUse = SDL_GetTicks();
}

void CreatureMonitor::Record(EventKind kind, const Field* fields, size_t count) {
    // Starts over before the increment below could overflow.
    if (nextSequence == std::numeric_limits<int32_t>::max()) StartSession();
    // Sequence 1 goes to slot 0 and 4096 to slot 4095; 4097 takes slot 0 again and replaces the
    // oldest event.
    Event& event = ring[size_t(nextSequence - 1) % RingSize];
    event.sequence = nextSequence++;
    event.worldTick = theWorld->worldTick;
    event.engineTick = theClock.myTickCount;
    event.script = currentScript;
    event.kind = kind;
    // Fields beyond MostFields are dropped. Those past fieldCount keep values of an earlier event
    // in this slot, so readers must stop at fieldCount.
    event.fieldCount = uint32_t(std::min(count, MostFields));
    std::copy_n(fields, event.fieldCount, event.fields.begin());
}

void CreatureMonitor::AddChemicalChange(int32_t chemical, float change) {
    if (change == 0) return;
    // The first change of a pair of chemical and source creates its entry with zeros. The total is
    // signed: +0.5 and then -0.5 leave a total of 0 with 2 changes.
    ChemicalTotal& total = statistics[{chemical, chemicalSource}];
    total.total += change;
    ++total.changes;
    total.lastEngineTick = theClock.myTickCount;
}

void CreatureMonitor::ReportInstinct(const InstinctReport& report) {
    std::vector<Field> fields;
    // Three fields for each lobe come before the six fixed ones, so a reader finds the number of
    // lobes from the field count: two lobes give 3 * 2 + 6 = 12.
    for (size_t i = 0; i < report.lobes.size(); ++i)
        fields.insert(fields.end(), {Field::Token(report.lobes[i]), report.storedNeurons[i], report.neurons[i]});
    fields.insert(fields.end(), {report.decision, report.drive, report.amount, report.reinforced, report.decisionTaken,
                                 report.remaining});
    Record(InstinctEvent, fields.data(), fields.size());
}

void CreatureMonitor::ReportDreamKnowledge(int32_t drive, int32_t attention, int32_t decision, float strength) {
    Record(KnowledgeEvent, {drive, attention, decision, strength});
}

void CreatureMonitor::ReportChemicalChange(int32_t chemical, float change) {
    // Replaces the current source for this one change; the scope puts the former one back on
    // return.
    const ChemicalSourceScope scope(this, ChemicalSource::InstinctSignal);
    AddChemicalChange(chemical, change);
}

void CreatureMonitor::ReportReinforcement(const ReinforcementReport& report) {
    // Nine fields, then six for each entry: eight entries make 9 + 8 * 6 = 57, which is just
    // MostFields.
    std::vector<Field> fields = {report.tract, report.kind,        report.chemical,  report.level,     report.threshold,
                                 report.rate,  report.changeCount, report.changeSum, report.entryCount};
    for (int32_t i = 0; i < report.entryCount; ++i) {
        const ReinforcementReport::Entry& entry = report.entries[size_t(i)];
        fields.insert(fields.end(), {entry.dendrite, entry.source, entry.destination, entry.sourceActivity,
                                     entry.weightBefore, entry.weightAfter});
    }
    Record(ReinforcementEvent, fields.data(), fields.size());
}

CreatureMonitor::ScriptScope::ScriptScope(const ZELKMachine& machine) : previous(currentScript) {
    if (liveCount == 0) return;
    // Cleared first, so that a machine without a script or an owner does not inherit those of the
    // enclosing scope. The destructor brings the enclosing context back.
    currentScript = ScriptContext();
    if (const MacroScript* const script = machine.GetScript()) {
        const Classifier& kind = script->GetClassifier();
        currentScript = {kind.Family(),
                         kind.Genus(),
                         kind.Species(),
                         kind.Event(),
                         0,
                         FindSourcePlace(*script, machine.GetInstructionStart())};
    }
    if (const Agent* const owner = machine.ownr.Get()) currentScript.owner = owner->uniqueId;
}

// --- Reading ---

void CreatureMonitor::WriteEvents(std::ostream& output, int32_t cursor, int32_t mostBytes) const {
    // The ring holds 4096 events. With nextSequence at 4097 the oldest is still 1; at 4098 event 1
    // has been overwritten and the oldest is 2.
    const int32_t oldest = nextSequence < int32_t(RingSize) + 2 ? 1 : nextSequence - int32_t(RingSize);
    const std::string header = FormatText("MONEVT1|%d|%d|%d|", session, oldest, nextSequence) + DescribeTicks();
    output << header;
    size_t length = header.size();
    // A cursor past the newest event is pulled back to it: with nextSequence 11, a cursor of 900
    // gives no events and 10 in the footer.
    int32_t last = std::min(nextSequence - 1, cursor);
    int32_t count = 0;
    for (int32_t sequence = std::max(oldest, last + 1); sequence < nextSequence; ++sequence) {
        const Event& event = ring[size_t(sequence - 1) % RingSize];
        const ScriptContext& script = event.script;
        // The count includes the six fields of the script context, which are printed ahead of the
        // event's own.
        std::string line = FormatText("%d|%u|%u|%s|%u|", event.sequence, event.worldTick, event.engineTick,
                                      eventNames[event.kind], event.fieldCount + 6);
        for (const Field& field : {Field(script.family), Field(script.genus), Field(script.species),
                                   Field(script.event), Field(script.owner), Field(script.place)})
            field.Print(line);
        for (size_t i = 0; i < event.fieldCount; ++i) event.fields[i].Print(line);
        // Only whole events are written, with room kept for the footer. Stopping at the first that
        // does not fit leaves no gap, so the reader can go on from the number in the footer.
        if (int64_t(length + line.size() + footerLength) > mostBytes) break;
        output << line;
        length += line.size();
        ++count;
        last = sequence;
    }
    output << FormatText("END|%d|%d|", count, last);
}

void CreatureMonitor::WriteChemicals(std::ostream& output, int32_t chemical) const {
    // Collected first, because their count is printed ahead of them.
    std::string records;
    int32_t count = 0;
    for (const auto& [key, total] : statistics) {
        const auto& [number, source] = key;
        if (chemical >= 0 && number != chemical) continue;
        ++count;
        for (const int32_t value :
             {number, source.kind, source.details[0], source.details[1], source.details[2], source.details[3]})
            Append(records, "%d|", value);
        // Seventeen digits bring the same double back.
        records += FormatText("%.17g|%u|%u|", total.total, total.changes, total.lastEngineTick);
    }
    output << FormatText("MONCHEM1|%d|", session) << DescribeTicks() << count << '|' << records;
}

void CreatureMonitor::WriteNoEvents(std::ostream& output, int32_t cursor) {
    // Zeros stand for session, oldest, next and both ticks. The cursor goes back unchanged, so the
    // reader keeps its place.
    output << "MONEVT1|0|0|0|0|0|END|0|" << cursor << '|';
}

void CreatureMonitor::WriteNoChemicals(std::ostream& output) {
    output << "MONCHEM1|0|0|0|0|";
}
