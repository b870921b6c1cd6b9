/*
 * Carries out the script words that mirror, turn, scale, shade, outline and retint an agent, draw
 * lines for it and write its images to a file. A command fetches its operands in the order the
 * script gives them, and for most looks then hands a small function to the agent's ChangeImages,
 * together with the part to act on and how far the change reaches. The words that report a look go
 * through FindLook and have a fallback for an agent without an image. Some words take other
 * operands in another dialect, so the dialect has to be looked at before the operands concerned
 * are fetched or used.
 */
#include <optional>

#include "agents/Agent.h"
#include "common/Dialect.h"
#include "common/FileNames.h"
#include "common/Numbers.h"
#include "display/engine/Lines.h"
#include "display/entity/EntityImage.h"
#include "display/galleries/MadeImages.h"
#include "display/images/TintManager.h"
#include "display/scene/Sprite.h"
#include "persistence/FilePath.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

// How an agent is drawn. Most of these act on the part that PART has chosen, or on all with PART -1.
namespace {

// For the words that have an error of their own for a missing target.
HeldAgent<Agent> TakeTarget(ZELKMachine& machine) {
    // Lets go of an agent that has left the world.
    machine.targ.IsValid();
    // Handle and agent are both read after the check above, because that check may change
    // machine.targ.
    return {machine.targ, machine.targ.AsAgent()};
}

// How far most words here reach. ALPH does not use it and names Reach::ImagesAndFronts instead.
constexpr auto images = Agent::Reach::Images;

// That of part 0 stands for every part; null where there is no image.
const Look* FindLook(const Agent& agent, int32_t part) {
    // The result points into the agent's own image, so a caller has to hold the target for as long
    // as it reads the look.
    const EntityImage* const image = agent.FindImage(part == Agent::EveryPart ? 0 : part);
    return image ? &image->GetLook() : nullptr;
}

// --- Mirrored, turned, scaled ---

void Command_MIRA(ZELKMachine& machine) {
    const bool on = machine.FetchInteger() != 0;
    GetTarget(machine)->SetMirrored(on);
}
int32_t IntegerRV_MIRA(ZELKMachine& machine) {
    return GetTarget(machine)->mirrored;
}
void Command_FLIP(ZELKMachine& machine) {
    const bool on = machine.FetchInteger() != 0;
    GetTarget(machine)->SetFlipped(on);
}
int32_t IntegerRV_FLIP(ZELKMachine& machine) {
    return GetTarget(machine)->flipped;
}

void Command_ROTA(ZELKMachine& machine) {
    const int32_t degrees = machine.FetchInteger();
    // Brings any number of degrees into 0 to 359. The remainder of a negative number is negative
    // in C++, hence the added turn: -90 stays -90, becomes 270 and remains 270, while 720 gives 0.
    // Without this, a negative number would wrap round in uint16_t and give another angle.
    const auto angle = uint16_t((degrees % 360 + 360) % 360);
    GetTarget(machine)->ChangeImages(machine.partNumber, images,
                                     [angle](EntityImage& image) { image.SetRotation(angle); });
}
int32_t IntegerRV_ROTA(ZELKMachine& machine) {
    // Kept in a variable, not used as a temporary, because look points into this agent.
    const auto target = GetTarget(machine);
    const Look* const look = FindLook(*target, machine.partNumber);
    return look ? look->rotation : 0;
}
void Command_ROTP(ZELKMachine& machine) {
    const auto x = float(machine.FetchInteger());
    const auto y = float(machine.FetchInteger());
    const bool on = machine.FetchInteger() != 0;
    // The coordinates are fetched even when the pivot is switched off, since the switch comes
    // after them. An empty optional then tells the image to go without a pivot of its own.
    const std::optional<Vector2> pivot = on ? std::optional(Vector2{x, y}) : std::nullopt;
    GetTarget(machine)->ChangeImages(machine.partNumber, images,
                                     [&pivot](EntityImage& image) { image.SetRotationPivot(pivot); });
}
int32_t IntegerRV_ROTP(ZELKMachine& machine) {
    const int32_t attribute = machine.FetchInteger();
    const auto target = GetTarget(machine);
    const Look* const look = FindLook(*target, machine.partNumber);
    // -1 stands for no image, no pivot of its own, or an attribute other than 1 and 2.
    if (!look || !look->pivoted) return -1;
    if (attribute == 1) return TruncateToInteger(look->pivotX);
    return attribute == 2 ? TruncateToInteger(look->pivotY) : -1;
}

void Command_SCLE(ZELKMachine& machine) {
    // In this dialect the word takes a pose and a factor and acts on the agent's own image,
    // whatever PART says. Elsewhere it takes a factor and a switch and follows PART. The return
    // keeps the second set of operands from being fetched as well.
    if (theDialect == Dialect::Mossbrook) {
        const int32_t pose = machine.FetchInteger();
        const float factor = machine.FetchFloat();
        return TakeTarget(machine)->ScaleOwnImage(pose, factor);
    }
    const float factor = machine.FetchFloat();
    const bool on = machine.FetchInteger() != 0;
    TakeTarget(machine)->ChangeImages(machine.partNumber, images,
                                      [=](EntityImage& image) { image.SetScale(factor, on); });
}
float FloatRV_SCLE(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const Look* const look = FindLook(*target, machine.partNumber);
    // Answers 1, the factor that changes nothing, when there is no image, when scaling is off, or
    // when the stored factor is not above 0.
    return look && look->scaled && look->scale > 0 ? look->scale : 1;
}
void Command_STRC(ZELKMachine& machine) {
    const int32_t width = machine.FetchInteger();
    const int32_t height = machine.FetchInteger();
    const bool on = machine.FetchInteger() != 0;
    TakeTarget(machine)->ChangeImages(machine.partNumber, images, [=](EntityImage& image) {
        image.SetStretch({width, height}, on);
    });
}

// --- Around the image and through it ---

void Command_ALPH(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    int32_t transparency = machine.FetchInteger();
    int32_t on = machine.FetchInteger();
    // Mossbrook scripts give the switch first. From the operands 1 and 128 the fetches above put 1
    // into transparency and 128 into on, and the swap sets them right.
    if (theDialect == Dialect::Mossbrook) std::swap(transparency, on);
    target->ChangeImages(machine.partNumber, Agent::Reach::ImagesAndFronts,
                         [=](EntityImage& image) { image.SetAlpha(transparency, on != 0); });
}

void Command_SHAD(ZELKMachine& machine) {
    const int32_t transparency = machine.FetchInteger();
    int32_t x = machine.FetchInteger();
    int32_t y = machine.FetchInteger();
    const bool on = machine.FetchInteger() != 0;
    // The offset counts the other way outside Brinelings, so 5 becomes -5. A plain minus would
    // overflow for the lowest int32_t, which has no positive counterpart.
    if (theDialect != Dialect::Brinelings) {
        x = WrappingSubtract(0, x);
        y = WrappingSubtract(0, y);
    }
    // The shadow goes to all parts, whatever PART has chosen.
    TakeTarget(machine)->ChangeImages(Agent::EveryPart, images, [=](EntityImage& image) {
        image.SetShadow(transparency, {x, y}, on);
    });
}

void Command_OUTL(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const bool on = machine.FetchInteger() != 0;
    const int32_t red = machine.FetchInteger();
    const int32_t green = machine.FetchInteger();
    const int32_t blue = machine.FetchInteger();
    // Brinelings scripts have no operand for the thickness, so nothing may be fetched for it
    // there.
    const int32_t thickness = theDialect == Dialect::Brinelings ? 1 : machine.FetchInteger();
    // The colour is fetched even when the outline is being cleared, so that the operands are used
    // up. Amounts are cut to eight bits: 256 becomes 0 and -1 becomes 255.
    target->ChangeImages(Agent::EveryPart, images, [=](EntityImage& image) {
        if (on)
            image.SetOutline(uint8_t(red), uint8_t(green), uint8_t(blue), thickness);
        else
            image.ClearOutline();
    });
}

// The ends are places in the world. A line without length takes all lines away.
void Command_LINE(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    Point from;
    from.x = machine.FetchInteger();
    from.y = machine.FetchInteger();
    Point to;
    to.x = machine.FetchInteger();
    to.y = machine.FetchInteger();
    LineStyle style;
    // The order of this list is the order of the operands. Each is cut to eight bits, so 300
    // arrives as 44.
    for (uint8_t* const value : {&style.red, &style.green, &style.blue, &style.dashLength, &style.gapLength})
        *value = uint8_t(machine.FetchInteger());
    // Compared after all nine operands are read and before the ends are mapped, so the script's
    // own numbers decide, not rounded ones.
    if (from == to) return target->ResetLines();
    // One that floats has its line where it is itself.
    const auto find = [&target](Point place) {
        if (target->GetSeenLayer() == 0) return place;
        const Vector2 behind = target->MapToWorld(Vector2{float(place.x), float(place.y)});
        return Point{RoundToInteger(behind.x), RoundToInteger(behind.y)};
    };
    target->DrawLine(find(from), find(to), style);
}

// --- The images themselves ---

void Command_BLCK(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t width = machine.FetchInteger();
    const int32_t height = machine.FetchInteger();
    target->SetBlock(width, height, machine.partNumber);
}

void Command_UCLN(ZELKMachine& machine) {
    // The argument is fixed, so PART has no influence on this word.
    GetTarget(machine)->Unclone(0);
}

void Command_TRAN(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const bool isAware = machine.FetchInteger() != 0;
    // This word names its part itself and leaves machine.partNumber aside.
    const int32_t part = machine.FetchInteger();
    target->SetTransparencyAware(isAware, part);
}
// Is the agent transparent there? So it is everywhere beside it.
int32_t IntegerRV_TRAN(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const auto x = float(machine.FetchInteger());
    const auto y = float(machine.FetchInteger());
    // Goes through WrapPointToAgent first, so that in a metaroom that wraps, the point is compared
    // with the agent on the same side of the seam.
    return !target->HitTest(target->WrapPointToAgent({x, y}), true);
}

int32_t IntegerRV_TINT(ZELKMachine& machine) {
    const int32_t attribute = machine.FetchInteger();
    TintAmounts amounts;
    // Follows PART. The attribute then picks one of the five amounts, and a number outside 1 to 5
    // gives -1.
    GetTarget(machine)->GetTint(amounts, machine.partNumber);
    switch (attribute) {
        case 1:
            return amounts.red;
        case 2:
            return amounts.green;
        case 3:
            return amounts.blue;
        case 4:
            return amounts.rotation;
        case 5:
            return amounts.swap;
        default:
            return -1;
    }
}

// Writes the agent's sprite file, with its images as they are now.
void Command_IMGE(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const std::string name = machine.FetchString();
    // Creatures are passed over without an error, but only after the name has been fetched.
    if (target.GetHandle().IsCreature()) return;
    // Both checks stand before the name becomes part of a path. A name that fails either of them
    // ends the command with an error, and nothing is written.
    if (!IsPlainName(name)) ThrowRunError(RunError::OutOfRange);
    if (!IsFreeForScripts(name)) ThrowRunError(RunError::Message, DescribeOwnImage(name));
    const EntityImage* const image = target->FindImage(0);
    // The format of image 0 decides the extension: "fox" becomes "fox.s32" for a wide format, and
    // "fox.s16" otherwise or without an image.
    const FilePath file(name + (image && image->UsesWideFormat() ? ".s32" : ".s16"), ImagesDirectory);
    if (image) image->SaveGallery(file);
    // Asked of the disk and not of the image: without an image nothing is saved, yet a file that
    // is already there is still renewed.
    if (file.Exists()) GetWorld().RenewImage(file);
}

// Setting up this object enters the words. One word may stand here twice, once as a command and
// once as a value, and the type of the handler tells the two apart.
const RegisterHandlers registration = {
    {"MIRA", Command_MIRA}, {"MIRA", IntegerRV_MIRA}, {"FLIP", Command_FLIP},   {"FLIP", IntegerRV_FLIP},
    {"ROTA", Command_ROTA}, {"ROTA", IntegerRV_ROTA}, {"ROTP", Command_ROTP},   {"ROTP", IntegerRV_ROTP},
    {"SCLE", Command_SCLE}, {"SCLE", FloatRV_SCLE},   {"STRC", Command_STRC},   {"ALPH", Command_ALPH},
    {"SHAD", Command_SHAD}, {"OUTL", Command_OUTL},   {"LINE", Command_LINE},   {"BLCK", Command_BLCK},
    {"UCLN", Command_UCLN}, {"TRAN", Command_TRAN},   {"TRAN", IntegerRV_TRAN}, {"TINT", IntegerRV_TINT},
    {"IMGE", Command_IMGE},
};

}  // namespace
