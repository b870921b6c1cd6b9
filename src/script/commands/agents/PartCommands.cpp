/*
 * Makes, removes, moves and turns the parts of compound agents, and keeps the number of the part
 * that other words act on. A word that makes a part collects its operands in a PartOperands,
 * builds the right kind of part, and gives it to the agent through AddPart, which turns a refusal
 * into a run error. GetPart is the strict way to an existing part: it throws where there is none.
 * PART merely stores a number in the machine, and PNXT lets a script walk through the numbers in
 * use.
 */
#include "script/commands/agents/PartCommands.h"

#include "agents/kinds/CompoundAgent.h"
#include "agents/manager/AgentManager.h"
#include "agents/parts/CameraPart.h"
#include "agents/parts/UIButton.h"
#include "agents/parts/UIFixedText.h"
#include "agents/parts/UIGraph.h"
#include "agents/parts/UIText.h"
#include "common/Dialect.h"
#include "persistence/FilePath.h"
#include "script/commands/Handlers.h"

// Checks in turn that the agent is compound, that the number is acceptable, and that a part is
// there. The cast relies on the first check. The reference is to a part the agent holds, so it
// must not be used after that part is removed.
CompoundPart& GetPart(const AgentHandle& agent, int32_t number) {
    if (!agent.IsCompoundAgent()) ThrowRunError(RunError::NotCompound);
    const auto& compound = agent.AsCompoundAgent<CompoundAgent>();
    CheckPart(compound, number);
    // A creature takes any number for one of its own.
    CompoundPart* const part = compound.GetPart(number);
    // Needed although the number has passed CheckPart, because numbers may have gaps and creatures
    // are let through.
    if (!part) ThrowRunError(RunError::NoPart, number);
    return *part;
}

// The parts of a compound agent: making and ending them, where they are, and which of them other words act on.
namespace {

// What the words that make a part begin with.
struct PartOperands {
    // Filled in two halves, by FetchLook and FetchPlace, because PAT: BUTT has another operand
    // between them.
    int32_t number = 0;
    std::string spriteFile;
    int32_t firstImage = 0;
    Vector2 offset;
    int32_t plane = 0;

    // Made on request from the bare name, so PAT: CMRA can first ask whether a name was given.
    FilePath GetGallery() const { return GalleryFilePath(spriteFile); }
};

// The second half of the operands: x, y and plane, in that order.
void FetchPlace(ZELKMachine& machine, PartOperands& operands) {
    operands.offset.x = machine.FetchFloat();
    operands.offset.y = machine.FetchFloat();
    operands.plane = machine.FetchInteger();
}

// The first half of the operands: part number, sprite file and first image, in that order.
void FetchLook(ZELKMachine& machine, PartOperands& operands) {
    operands.number = machine.FetchInteger();
    operands.spriteFile = machine.FetchString();
    operands.firstImage = machine.FetchInteger();
}

// For words whose two halves follow each other directly. What else a word takes has to be fetched
// after this.
PartOperands FetchPart(ZELKMachine& machine) {
    PartOperands operands;
    FetchLook(machine, operands);
    FetchPlace(machine, operands);
    return operands;
}

void AddPart(CompoundAgent& agent, int32_t number, std::unique_ptr<CompoundPart> part) {
    // The part is moved from here, so the pointer must not be used afterwards. When the agent does
    // not take the part, the error names the number.
    if (!agent.AddPart(number, std::move(part))) ThrowRunError(RunError::CannotAddPart, number);
}

void Command_PAT_DULL(ZELKMachine& machine) {
    const auto target = GetTargetCompound(machine);
    const PartOperands part = FetchPart(machine);
    // Only Brinelings scripts have this operand. Elsewhere nothing may be fetched, and 0 is passed
    // on.
    const int32_t imageCount = theDialect == Dialect::Brinelings ? machine.FetchInteger() : 0;
    AddPart(*target, part.number,
            std::make_unique<CompoundPart>(part.GetGallery(), part.firstImage, part.offset, part.plane, imageCount));
}

// An image without anything on it.
void Command_PAT_CHAR(ZELKMachine& machine) {
    const auto target = GetTargetCompound(machine);
    const int32_t number = machine.FetchInteger();
    // The script gives just the number. First image, offset, plane and image count are all fixed
    // at 0.
    AddPart(*target, number, std::make_unique<CompoundPart>(GalleryFilePath("blnk"), 0, Vector2(), 0, 0));
}

void Command_PAT_BUTT(ZELKMachine& machine) {
    const auto target = GetTargetCompound(machine);
    PartOperands part;
    FetchLook(machine, part);
    // Stands between the sprite operands and the place, which is why FetchPart cannot be used
    // here.
    const int32_t imageCount = machine.FetchInteger();
    FetchPlace(machine, part);
    int32_t length = 0;
    // The pointer comes with a length, and the two are joined into a span below. The span only
    // looks at these bytes and does not own them.
    const uint8_t* const hoverAnimation = machine.FetchBytes(length);
    const int32_t message = machine.FetchInteger();
    const bool pixelHitOnly = machine.FetchInteger() != 0;
    AddPart(*target, part.number,
            std::make_unique<UIButton>(part.GetGallery(), part.firstImage, imageCount, part.offset, part.plane,
                                       std::span(hoverAnimation, size_t(length)), message, pixelHitOnly));
}

void Command_PAT_GRPH(ZELKMachine& machine) {
    const auto target = GetTargetCompound(machine);
    const PartOperands part = FetchPart(machine);
    const int32_t valueCount = machine.FetchInteger();
    AddPart(*target, part.number,
            std::make_unique<UIGraph>(part.GetGallery(), part.firstImage, part.offset, part.plane, valueCount));
}

void Command_PAT_CMRA(ZELKMachine& machine) {
    const auto target = GetTargetCompound(machine);
    const PartOperands part = FetchPart(machine);
    // Two sizes follow, first that of the view and then that of the picture, each with its width
    // first.
    Size view;
    view.width = machine.FetchInteger();
    view.height = machine.FetchInteger();
    Size picture;
    picture.width = machine.FetchInteger();
    picture.height = machine.FetchInteger();
    // There may be no image around the view.
    const FilePath gallery = part.spriteFile.empty() ? FilePath() : part.GetGallery();
    AddPart(*target, part.number,
            std::make_unique<CameraPart>(gallery, part.firstImage, part.offset, part.plane, view, picture));
}

// --- Texts ---

void AddText(CompoundAgent& agent, const PartOperands& part, int32_t message, const std::string& font,
             const TextColour& colour = {}) {
    // Callers without a colour of their own leave the last argument out and get a default
    // TextColour.
    AddPart(
        agent, part.number,
        std::make_unique<UIText>(part.GetGallery(), part.firstImage, part.offset, part.plane, message, font, colour));
}

// Like AddText, but this kind of part takes no message number.
void AddFixedText(CompoundAgent& agent, const PartOperands& part, const std::string& font,
                  const TextColour& colour = {}) {
    AddPart(agent, part.number,
            std::make_unique<UIFixedText>(part.GetGallery(), part.firstImage, part.offset, part.plane, font, colour));
}

TextColour FetchTextColour(ZELKMachine& machine) {
    // A size for the characters: they have that of the font.
    machine.FetchInteger();
    // Fetched and dropped, like the one before, to get past it: red is the third operand here.
    machine.FetchInteger();
    const int32_t red = machine.FetchInteger();
    const int32_t green = machine.FetchInteger();
    const int32_t blue = machine.FetchInteger();
    const bool bold = machine.FetchInteger() != 0;
    // Tested before the cast, which would quietly turn 256 into 0. The test waits until all
    // operands, bold among them, have been read.
    for (const int32_t amount : {red, green, blue})
        if (amount < 0 || amount > 255) ThrowRunError(RunError::OutOfRange);
    return {uint8_t(red), uint8_t(green), uint8_t(blue), bold};
}

void Command_PAT_TEXT(ZELKMachine& machine) {
    const auto target = GetTargetCompound(machine);
    const PartOperands part = FetchPart(machine);
    const int32_t message = machine.FetchInteger();
    // The font may be fetched inside the call because it is the one fetch there; the message
    // before it has its own statement.
    AddText(*target, part, message, machine.FetchString());
}
void Command_PAT_TXTC(ZELKMachine& machine) {
    const auto target = GetTargetCompound(machine);
    const PartOperands part = FetchPart(machine);
    const int32_t message = machine.FetchInteger();
    // Fetched in a statement of its own. The order in which arguments are worked out is not fixed,
    // so fetching font and colour within one call could mix up their operands.
    const std::string font = machine.FetchString();
    AddText(*target, part, message, font, FetchTextColour(machine));
}

void Command_PAT_FIXD(ZELKMachine& machine) {
    const auto target = GetTargetCompound(machine);
    const PartOperands part = FetchPart(machine);
    AddFixedText(*target, part, machine.FetchString());
}
void Command_PAT_FXDC(ZELKMachine& machine) {
    const auto target = GetTargetCompound(machine);
    const PartOperands part = FetchPart(machine);
    const std::string font = machine.FetchString();
    // The colour is the one fetch left in this call, for the same reason as in PAT: TXTC.
    AddFixedText(*target, part, font, FetchTextColour(machine));
}

// --- Any part ---

void Command_PAT_KILL(ZELKMachine& machine) {
    const auto target = GetTargetCompound(machine);
    target->RemovePart(machine.FetchInteger());
}

void Command_PAT_MOVE(ZELKMachine& machine) {
    const auto target = GetTargetCompound(machine);
    const int32_t number = machine.FetchInteger();
    const float x = machine.FetchFloat();
    const float y = machine.FetchFloat();
    CompoundPart* const part = target->GetPart(number);
    // A missing part is passed over without an error, whereas PAT: MIRA and PAT: FLIP go through
    // GetPart and raise one.
    if (!part) return;
    part->offset = {x, y};
    // The offset alone moves nothing; this puts the part in its new place beside the agent at
    // once.
    part->FollowAgent(target->position);
}

// A part that is mirrored as its whole agent is looks as it did before.
void Command_PAT_MIRA(ZELKMachine& machine) {
    const int32_t number = machine.FetchInteger();
    const bool on = machine.FetchInteger() != 0;
    const auto target = GetTarget(machine);
    CompoundPart& part = GetPart(target.GetHandle(), number);
    // Keeps the setting relative to the agent, apart from how the part is drawn at the moment.
    part.mirroredInAgent = on;
    // The two mirrorings cancel out. If just one of agent and part is mirrored, the part is drawn
    // mirrored; if both or neither are, it is drawn plain.
    part.DrawMirrored(target->mirrored != on);
}
int32_t IntegerRV_PAT_MIRA(ZELKMachine& machine) {
    const int32_t number = machine.FetchInteger();
    // Reports the part's own setting, which differs from what is seen while the agent is mirrored.
    return GetPart(GetTarget(machine).GetHandle(), number).mirroredInAgent;
}
void Command_PAT_FLIP(ZELKMachine& machine) {
    const int32_t number = machine.FetchInteger();
    const bool on = machine.FetchInteger() != 0;
    const auto target = GetTarget(machine);
    CompoundPart& part = GetPart(target.GetHandle(), number);
    part.flippedInAgent = on;
    // The same rule as for mirroring, with the agent's flip: the part is drawn flipped when
    // exactly one of the two is.
    part.DrawFlipped(target->flipped != on);
}
int32_t IntegerRV_PAT_FLIP(ZELKMachine& machine) {
    const int32_t number = machine.FetchInteger();
    return GetPart(GetTarget(machine).GetHandle(), number).flippedInAgent;
}

// --- Which part others act on ---

// Commands that use the part test it.
void Command_PART(ZELKMachine& machine) {
    // Stored as given, -1 included, and no target is needed for it.
    machine.partNumber = machine.FetchInteger();
}
// From -1 on through all parts and back to it. A number beyond the last one begins anew.
int32_t IntegerRV_PNXT(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t previous = machine.FetchInteger();
    // An agent that is not compound counts as having part 0 alone: -1 leads to 0, 0 leads to -1,
    // and any other number begins anew at 0.
    if (!target.GetHandle().IsCompoundAgent()) return previous == 0 ? -1 : 0;
    const auto& compound = target.GetHandle().AsCompoundAgent<CompoundAgent>();
    // A bound for the part numbers, not the number of parts present, since there may be gaps below
    // it.
    const int32_t count = compound.GetPartCount();
    if (previous < 0 || previous >= count) return 0;
    // Passes over the gaps. With parts 0, 1 and 4 and a count of 5, 1 leads to 4, and 4 leads to
    // -1, which ends a script's walk.
    for (int32_t part = previous + 1; part < count; ++part)
        if (compound.GetPart(part)) return part;
    return -1;
}

// Words that belong to PAT are entered under their full name, with the colon and one space.
const RegisterHandlers registration = {
    {"PAT: DULL", Command_PAT_DULL},   {"PAT: CHAR", Command_PAT_CHAR},
    {"PAT: BUTT", Command_PAT_BUTT},   {"PAT: GRPH", Command_PAT_GRPH},
    {"PAT: CMRA", Command_PAT_CMRA},   {"PAT: TEXT", Command_PAT_TEXT},
    {"PAT: TXTC", Command_PAT_TXTC},   {"PAT: FIXD", Command_PAT_FIXD},
    {"PAT: FXDC", Command_PAT_FXDC},   {"PAT: KILL", Command_PAT_KILL},
    {"PAT: MOVE", Command_PAT_MOVE},   {"PAT: MIRA", Command_PAT_MIRA},
    {"PAT: MIRA", IntegerRV_PAT_MIRA}, {"PAT: FLIP", Command_PAT_FLIP},
    {"PAT: FLIP", IntegerRV_PAT_FLIP}, {"PART", Command_PART},
    {"PNXT", IntegerRV_PNXT},
};

}  // namespace
