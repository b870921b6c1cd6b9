#include "agents/kinds/CompoundAgent.h"
#include "agents/parts/UIGraph.h"
#include "agents/parts/UIText.h"
#include "script/commands/agents/PartCommands.h"
#include "script/commands/Handlers.h"

// What the interface parts of a compound agent show. All but SCAM act on the part that PART has chosen.
namespace {

// The part as one of its class, which the flag stands for.
template <typename T>
T& GetPartOfTarget(const HeldAgent<Agent>& target, int32_t number, CompoundPart::Flag flag, RunError error) {
    CompoundPart& part = GetPart(target.GetHandle(), number);
    if (!(part.flags & flag)) ThrowRunError(error, number);
    return static_cast<T&>(part);
}
UITextPart& GetText(const HeldAgent<Agent>& target, int32_t number) {
    return GetPartOfTarget<UITextPart>(target, number, CompoundPart::TextPart, RunError::NotATextPart);
}
UIGraph& GetGraph(const HeldAgent<Agent>& target, int32_t number) {
    return GetPartOfTarget<UIGraph>(target, number, CompoundPart::GraphPart, RunError::NotAGraphPart);
}

// --- Texts ---

void Command_PTXT(ZELKMachine& machine) {
    std::string text = machine.FetchString();
    const auto target = GetTarget(machine);
    GetText(target, machine.partNumber).SetText(std::move(text));
}
// Parts without a text have an empty one.
void StringRV_PTXT(ZELKMachine& machine, std::string& text) {
    const auto target = GetTarget(machine);
    const CompoundPart& part = GetPart(target.GetHandle(), machine.partNumber);
    text = part.flags & CompoundPart::TextPart ? static_cast<const UITextPart&>(part).GetText() : "";
}

int32_t IntegerRV_NPGS(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    return GetText(target, machine.partNumber).CountPages();
}
void Command_PAGE(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t page = machine.FetchInteger();
    GetText(target, machine.partNumber).ShowPage(page);
}
int32_t IntegerRV_PAGE(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    return GetText(target, machine.partNumber).GetPage();
}

// Seen when the text is next drawn.
void Command_FRMT(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    TextFormat format;
    for (int32_t* const value : {&format.leftMargin, &format.topMargin, &format.rightMargin, &format.bottomMargin,
                                 &format.lineSpacing, &format.characterSpacing, &format.justification})
        *value = machine.FetchInteger();
    GetText(target, machine.partNumber).format = format;
}

// Without a target nothing has the keyboard.
void Command_FCUS(ZELKMachine& machine) {
    if (!machine.targ.IsValid()) return TranslatedCharTarget::SetFocus(nullptr);
    const auto target = GetTarget(machine);
    TranslatedCharTarget::SetFocus(
        &GetPartOfTarget<UIText>(target, machine.partNumber, CompoundPart::TextEntry, RunError::NotAnEntryPart));
}

// --- Graphs ---

void Command_GRPL(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const auto red = uint8_t(machine.FetchInteger());
    const auto green = uint8_t(machine.FetchInteger());
    const auto blue = uint8_t(machine.FetchInteger());
    const float minY = machine.FetchFloat();
    const float maxY = machine.FetchFloat();
    GetGraph(target, machine.partNumber).AddLine(red, green, blue, minY, maxY);
}

void Command_GRPV(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t line = machine.FetchInteger();
    const float value = machine.FetchFloat();
    GetGraph(target, machine.partNumber).AddValue(line, value);
}

// --- Cameras ---

// The words of cameras act on the part's from now on, and on the main one when it has none.
void Command_SCAM(ZELKMachine& machine) {
    const AgentHandle agent = machine.FetchAgent();
    const int32_t number = machine.FetchInteger();
    const bool isChosen = agent.IsCompoundAgent() && GetPart(agent, number).flags & CompoundPart::CameraView;
    machine.ChooseCamera(isChosen ? agent : AgentHandle(), isChosen ? number : 0);
}

const RegisterHandlers registration = {
    {"PTXT", Command_PTXT},   {"PTXT", StringRV_PTXT}, {"NPGS", IntegerRV_NPGS}, {"PAGE", Command_PAGE},
    {"PAGE", IntegerRV_PAGE}, {"FRMT", Command_FRMT},  {"FCUS", Command_FCUS},   {"GRPL", Command_GRPL},
    {"GRPV", Command_GRPV},   {"SCAM", Command_SCAM},
};

}  // namespace
