/*
 * Handlers that dress, tint and change the target creature, and tell where the parts of its body
 * are. Commands that work on the skeleton fetch their operands before they ask for it, and do
 * nothing when it is null; functions have a fixed answer or a substitute place for that case. The
 * functions for places share helpers that find a point or an area and pass it through
 * GetPlaceForScripts, and each of them then picks or works out one number.
 */
#include "common/Dialect.h"
#include "script/commands/creature/Skeleton.h"

// What a creature wears, its looks and its face, and where the parts of its body are.
namespace {

// --- Clothes ---

// Games of this dialect want to know about a layer that does not exist.
void CheckLayer(const char* word, int32_t layer) {
    constexpr int32_t highest = BodyPartOverlay::LayerCount - 1;
    // Under another dialect a wrong layer passes here and goes on to the skeleton as it is. The
    // highest layer is one less than LayerCount, since layers count from 0.
    if (theDialect == Dialect::Mossbrook && (layer < BodyPartOverlay::EveryLayer || layer > highest))
        throw BasicException(
            FormatText("%s: costume layer %d out of range (-1 for all layers, or 0..%d)", word, layer, highest));
}

void Command_WEAR(ZELKMachine& machine) {
    // All operands are fetched even when no skeleton will use them, because the machine's place in
    // the script must end up behind the whole command.
    const int32_t part = machine.FetchInteger();
    const int32_t set = machine.FetchInteger();
    const int32_t layer = machine.FetchInteger();
    CheckLayer("WEAR", layer);
    // The 0 stands where DYED passes its file, so WEAR does the same as DYED with file 0.
    if (SkeletalCreature* const body = GetTargetSkeleton(machine)) body->DressPart(part, set, layer, 0);
}

void Command_DYED(ZELKMachine& machine) {
    const int32_t part = machine.FetchInteger();
    const int32_t file = machine.FetchInteger();
    const int32_t set = machine.FetchInteger();
    const int32_t layer = machine.FetchInteger();
    CheckLayer("DYED", layer);
    // This holds in each dialect, unlike the check of the layer. File 0 is allowed.
    if (file < 0) ThrowRunError(RunError::OutOfRange);
    if (SkeletalCreature* const body = GetTargetSkeleton(machine)) body->DressPart(part, set, layer, file);
}

void Command_BODY(ZELKMachine& machine) {
    const int32_t set = machine.FetchInteger();
    const int32_t layer = machine.FetchInteger();
    CheckLayer("BODY", layer);
    if (SkeletalCreature* const body = GetTargetSkeleton(machine)) body->DressAllParts(set, layer);
}

void Command_NUDE(ZELKMachine& machine) {
    // Undressing is dressing with Nothing on all layers at once, and so takes the same way as
    // BODY.
    if (SkeletalCreature* const body = GetTargetSkeleton(machine))
        body->DressAllParts(BodyPartOverlay::Nothing, BodyPartOverlay::EveryLayer);
}
void Command_STRE(ZELKMachine& machine) {
    if (SkeletalCreature* const body = GetTargetSkeleton(machine)) body->StoreClothing();
}
void Command_RSET(ZELKMachine& machine) {
    if (SkeletalCreature* const body = GetTargetSkeleton(machine)) body->RestoreClothing();
}

void Command_TNTO(ZELKMachine& machine) {
    const int32_t tint = machine.FetchInteger();
    const int32_t part = machine.FetchInteger();
    const int32_t set = machine.FetchInteger();
    const int32_t file = machine.FetchInteger();
    // Stricter than DYED and TNTC: file 0 is refused here, and so is tint -1.
    if (tint < 0 || tint > 255 || file <= 0) ThrowRunError(RunError::OutOfRange);
    if (SkeletalCreature* const body = GetTargetSkeleton(machine)) body->TintPartOverlay(tint, part, set, file);
}

// The outermost layer.
int32_t IntegerRV_BODY(ZELKMachine& machine) {
    const int32_t part = machine.FetchInteger();
    const SkeletalCreature* const body = GetTargetSkeleton(machine);
    // The same question as in WEAR, but with EveryLayer in place of a single layer.
    return body ? body->GetPartClothing(part, BodyPartOverlay::EveryLayer) : 0;
}

int32_t IntegerRV_WEAR(ZELKMachine& machine) {
    // The result is not used. The call puts whatever GetTarget checks ahead of reading the
    // operands.
    GetTarget(machine);
    const int32_t part = machine.FetchInteger();
    const int32_t layer = machine.FetchInteger();
    const SkeletalCreature* const body = GetTargetSkeleton(machine);
    if (!body) return 0;
    // A negative layer is answered here and not passed on, because GetPartClothing takes
    // EveryLayer, which is negative, as the question that BODY asks.
    return layer < 0 ? int32_t(BodyPartOverlay::Nothing) : body->GetPartClothing(part, layer);
}

// --- Looks ---

void Command_SWAP(ZELKMachine& machine) {
    const int32_t variant = machine.FetchInteger();
    const int32_t part = machine.FetchInteger();
    // Any number but 0 counts as yes.
    const bool commit = machine.FetchInteger() != 0;
    if (SkeletalCreature* const body = GetTargetSkeleton(machine)) body->SetPartVariant(variant, part, commit);
}
// With a tint of the world, or with -1 in the colours of its genes.
void Command_TNTC(ZELKMachine& machine) {
    const int32_t tint = machine.FetchInteger();
    const int32_t part = machine.FetchInteger();
    const bool commit = machine.FetchInteger() != 0;
    // The lower limit is -1 and not 0 as in TNTO, since -1 has a meaning of its own here: -1 and
    // 255 pass, -2 and 256 fail.
    if (tint < -1 || tint > 255) ThrowRunError(RunError::OutOfRange);
    if (SkeletalCreature* const body = GetTargetSkeleton(machine)) body->SetPartTint(tint, part, commit);
}
int32_t IntegerRV_BRED(ZELKMachine& machine) {
    const int32_t part = machine.FetchInteger();
    const SkeletalCreature* const body = GetTargetSkeleton(machine);
    // Without a skeleton the answer is -1, where BODY and WEAR give 0.
    return body ? body->GetPartVariant(part) : -1;
}

void Command_HAIR(ZELKMachine& machine) {
    // Asked for before the operand is read, as in the function WEAR; the creature itself is not
    // used.
    GetTargetCreature(machine);
    const int32_t steps = machine.FetchInteger();
    if (SkeletalCreature* const body = GetTargetSkeleton(machine)) body->AdjustHair(steps);
}

void Command_FACE(ZELKMachine& machine) {
    const int32_t expression = machine.FetchInteger();
    // Goes through the creature and not its skeleton, so it also reaches creatures that have none,
    // which the command EXPR passes over.
    GetTargetCreature(machine)->SetExpression(expression);
}
int32_t IntegerRV_EXPR(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetExpression();
}
void Command_EXPR(ZELKMachine& machine) {
    const int32_t expression = machine.FetchInteger();
    const int32_t duration = machine.FetchInteger();
    // A duration of 0 is allowed.
    if (duration < 0) ThrowRunError(RunError::OutOfRange);
    if (SkeletalCreature* const body = GetTargetSkeleton(machine)) body->SetAnimatedExpression(expression, duration);
}

// The pose that shows the face of now from the front.
int32_t IntegerRV_FACE(ZELKMachine& machine) {
    constexpr int32_t posesOfFace = 16, frontPose = 9;
    const SkeletalCreature* const body = GetTargetSkeleton(machine);
    const int32_t image = body ? body->GetPartImage(BodyPart::HeadPart) : 0;
    // The division drops the remainder and so finds the first pose of the face's group: image 37
    // gives 37 / 16 = 2, then 2 * 16 + 9 = 41. Without a skeleton the image is 0 and the answer 9.
    return image / posesOfFace * posesOfFace + frontPose;
}
void StringRV_FACE(ZELKMachine& machine, std::string& result) {
    result = GetTargetCreature(machine)->GetFaceSpriteName();
}

// --- Where its parts are ---

int32_t IntegerRV_PART(ZELKMachine& machine) {
    const int32_t part = machine.FetchInteger();
    // All skeletons have the same parts.
    return GetTarget(machine).GetHandle().IsSkeletalCreature() || GetTargetCompound(machine)->IsPartValid(part);
}

// Without a skeleton, all is in the middle of the creature.
template <typename Find>
Vector2 FindPlace(ZELKMachine& machine, Find find) {
    const SkeletalCreature* const body = GetTargetSkeleton(machine);
    const auto creature = GetTargetCreature(machine);
    // The given function runs only when there is a skeleton. Its point and the centre go through
    // the same conversion, so callers need not know which of the two they got.
    return creature->GetPlaceForScripts(body ? find(*body) : creature->GetCentre());
}

Vector2 GetMouth(ZELKMachine& machine) {
    return FindPlace(machine, [](const SkeletalCreature& body) { return body.GetMouth(); });
}
float FloatRV_MTHX(ZELKMachine& machine) {
    return GetMouth(machine).x;
}
float FloatRV_MTHY(ZELKMachine& machine) {
    return GetMouth(machine).y;
}

Vector2 FetchHeadPoint(ZELKMachine& machine) {
    // Fetched outside of the function below, which would not run without a skeleton and would
    // leave the operand unread.
    const int32_t index = machine.FetchInteger();
    return FindPlace(machine, [&](const SkeletalCreature& body) { return body.GetHeadPoint(index); });
}
float FloatRV_HEDX(ZELKMachine& machine) {
    return FetchHeadPoint(machine).x;
}
float FloatRV_HEDY(ZELKMachine& machine) {
    return FetchHeadPoint(machine).y;
}

FloatRect FetchPartBounds(ZELKMachine& machine) {
    const int32_t part = machine.FetchInteger();
    const SkeletalCreature* const body = GetTargetSkeleton(machine);
    const auto creature = GetTargetCreature(machine);
    const OwnPoint centre = creature->GetCentre();
    // Without a skeleton the area is a single point, so the left and the right edge are the same.
    const FloatRect area = body ? body->GetPartBounds(part) : FloatRect{centre.x, centre.y, centre.x, centre.y};
    const Vector2 corner = creature->GetPlaceForScripts(Vector2{area.left, area.top});
    // The right edge is the converted left one plus the width, not a conversion of its own, which
    // keeps the two a width apart: an area from 100 to 140 whose corner becomes 20 ends at 60.
    return {corner.x, corner.y, corner.x + (area.right - area.left), area.bottom};
}
float FloatRV_PRTX(ZELKMachine& machine) {
    const FloatRect bounds = FetchPartBounds(machine);
    return (bounds.left + bounds.right) / 2;
}
float FloatRV_PRTY(ZELKMachine& machine) {
    const FloatRect bounds = FetchPartBounds(machine);
    return (bounds.top + bounds.bottom) / 2;
}
float FloatRV_PRTL(ZELKMachine& machine) {
    return FetchPartBounds(machine).left;
}
float FloatRV_PRTT(ZELKMachine& machine) {
    return FetchPartBounds(machine).top;
}
float FloatRV_PRTR(ZELKMachine& machine) {
    return FetchPartBounds(machine).right;
}
float FloatRV_PRTB(ZELKMachine& machine) {
    return FetchPartBounds(machine).bottom;
}

// Without a skeleton, a creature stands on the middle of its lower edge.
Vector2 GetDownFoot(ZELKMachine& machine) {
    // Does not use FindPlace, whose substitute is the centre. At position (100, 50) a creature 40
    // wide and 60 high stands on (120, 110).
    const SkeletalCreature* const body = GetTargetSkeleton(machine);
    const auto creature = GetTargetCreature(machine);
    const Vector2 toFoot = {creature->GetWidth() / 2, creature->GetHeight()};
    return creature->GetPlaceForScripts(body ? body->GetDownFoot() : creature->GetPosition() + toFoot);
}
float FloatRV_DFTX(ZELKMachine& machine) {
    return GetDownFoot(machine).x;
}
float FloatRV_DFTY(ZELKMachine& machine) {
    return GetDownFoot(machine).y;
}
Vector2 GetUpFoot(ZELKMachine& machine) {
    // Here the substitute is the centre, so without a skeleton the two feet are not at the same
    // height.
    return FindPlace(machine, [](const SkeletalCreature& body) { return body.GetUpFoot(); });
}
float FloatRV_UFTX(ZELKMachine& machine) {
    return GetUpFoot(machine).x;
}
float FloatRV_UFTY(ZELKMachine& machine) {
    return GetUpFoot(machine).y;
}

// BODY, WEAR and EXPR stand here twice, as a command and as a function, and FACE three times, with
// an integer and a text as results. Handlers of one name differ in their types.
const RegisterHandlers registration = {
    {"WEAR", Command_WEAR},   {"DYED", Command_DYED},  {"BODY", Command_BODY},   {"NUDE", Command_NUDE},
    {"STRE", Command_STRE},   {"RSET", Command_RSET},  {"TNTO", Command_TNTO},   {"BODY", IntegerRV_BODY},
    {"WEAR", IntegerRV_WEAR}, {"SWAP", Command_SWAP},  {"TNTC", Command_TNTC},   {"BRED", IntegerRV_BRED},
    {"HAIR", Command_HAIR},   {"FACE", Command_FACE},  {"EXPR", IntegerRV_EXPR}, {"EXPR", Command_EXPR},
    {"FACE", IntegerRV_FACE}, {"FACE", StringRV_FACE}, {"PART", IntegerRV_PART}, {"MTHX", FloatRV_MTHX},
    {"MTHY", FloatRV_MTHY},   {"HEDX", FloatRV_HEDX},  {"HEDY", FloatRV_HEDY},   {"PRTX", FloatRV_PRTX},
    {"PRTY", FloatRV_PRTY},   {"PRTL", FloatRV_PRTL},  {"PRTT", FloatRV_PRTT},   {"PRTR", FloatRV_PRTR},
    {"PRTB", FloatRV_PRTB},   {"DFTX", FloatRV_DFTX},  {"DFTY", FloatRV_DFTY},   {"UFTX", FloatRV_UFTX},
    {"UFTY", FloatRV_UFTY},
};

}  // namespace
