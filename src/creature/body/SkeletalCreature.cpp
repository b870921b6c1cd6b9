/*
 * Lets a creature with a jointed body act as an agent: it is set up, shown, hidden, clicked,
 * layered, shaded and asked for its loci. Most requests go on to the parts through ForEachPart,
 * which visits nothing while there is no body. The shader, the plane and the camera shyness are
 * also kept in the creature itself, apart from the parts. Both constructors end in SetUp, so a
 * creature that an archive is about to fill already has complete poses and gaits.
 */
#include "creature/body/SkeletalCreature.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "agents/manager/AgentManager.h"
#include "common/Catalogue.h"
#include "common/Numbers.h"
#include "creature/chemistry/Loci.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/genome/Genome.h"
#include "display/scene/Sprite.h"
#include "persistence/PersistentObjectFactory.h"
#include "world/World.h"

namespace {

const RegisterPersistent<SkeletalCreature> registration("SkeletalCreature");

// Fifteen characters and the closing zero, which fill a PoseString exactly.
constexpr char standingPose[] = "112212212011200";
// Three digits for each pose: 13, 14, 15 and 16, then the R.
constexpr char plainWalk[] = "013014015016R";

}  // namespace

SkeletalCreature::SkeletalCreature(int32_t family, const AgentHandle& geneAgent, int32_t geneSlot, int32_t sex,
                                   int32_t variant)
    : Creature(family, geneAgent, geneSlot, sex, variant) {
    SetUp();
}

SkeletalCreature::~SkeletalCreature() = default;

void SkeletalCreature::SetUp() {
    // Trades the kind that the base class gave for its own. After a failed construction the flags
    // stay as they are.
    if (constructionError.empty()) kindFlags = (kindFlags & ~uint32_t(CompoundAgentKind)) | SkeletalCreatureKind;
    ReadReach();
    extremities.fill(Unplaced);
    // The current pose comes first, since the target and all 256 entries of the table are copies
    // of it.
    std::memcpy(currentPose.data(), standingPose, sizeof standingPose);
    targetPose = currentPose;
    poseTable.fill(currentPose);
    // Starts with zeros, so that what follows the R is empty in each gait.
    AnimationString walk{};
    std::memcpy(walk.data(), plainWalk, sizeof plainWalk);
    gaitTable.fill(walk);
    variantOverrides.fill(-1);
    tintOverrides.fill(-1);
}

void SkeletalCreature::ReadReach() {
    // The reach is not among the stored fields. A creature from an archive has it from here too,
    // by way of SetUp.
    reach = {ReadFloat(theCatalogue.Get("Creature Reach", 0)), ReadFloat(theCatalogue.Get("Creature Reach", 1))};
}

void SkeletalCreature::MakeGarbage() {
    ForgetOthers();
    // Its last scripts may still ask for its looks.
    Agent::MakeGarbage();
    DestroySkeleton();
    // Drops images that were still being made, for this stage of life and for the next.
    growth = Growth();
    nextGrowth = Growth();
    creatureGallery.reset();
}

float* SkeletalCreature::GetLocusAddress(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) {
    // The base class goes first. The loci below are tried just for the creature's organ, and only
    // when the base class knows no address.
    float* const address = Creature::GetLocusAddress(kind, organ, tissue, locus);
    if (address != GetInvalidLocusAddress() || organ != Locus::CreatureOrgan) return address;
    const bool isEmitter = kind != ChemicallyActive::ReceptorLocus;
    if (isEmitter && tissue == Locus::Somatic && locus == 0) return &musclesLocus;
    if (tissue != Locus::Sensorimotor) return address;
    if (isEmitter && locus == 10) return &upSlope;
    if (isEmitter && locus == 11) return &downSlope;
    // Emitters reach the sixteen gaits at loci 22 to 37, receptors at 8 to 23: emitter locus 24
    // and receptor locus 10 are both gait 2. In 64 bits the subtraction cannot overflow, even for
    // the lowest locus.
    const int64_t gait = int64_t(locus) - (isEmitter ? 22 : 8);
    return gait >= 0 && gait < GaitCount ? &gaitLoci[size_t(gait)] : address;
}

// --- In view ---

bool SkeletalCreature::IsOnScreen() const {
    bool isAny = false;
    ForEachPart([&](const BodyPart& part) { isAny = isAny || IsImageOnScreen(part); });
    return isAny;
}

void SkeletalCreature::Hide() {
    // The body is in none of the chains, which begin with the head, so it is taken out by itself.
    if (body) body->Unlink();
    ForEachChain([](Limb& chain) { chain.HideChain(); });
}

void SkeletalCreature::Show() {
    ForEachPart([](BodyPart& part) { part.LinkToCamera(true); });
    // Forgets which order was last applied, so that the next comparison finds a change.
    plotted.reset();
}

void SkeletalCreature::SetCameraShy(bool isShy) {
    isCameraShy = isShy;
    ForEachPart([&](BodyPart& part) { part.SetCameraShy(isShy); });
}

void SkeletalCreature::SetDrawingLayer(int32_t layer) {
    drawingLayer = layer;
    ForEachPart([&](BodyPart& part) { part.SetFloating(layer, this); });
}

bool SkeletalCreature::HitTest(OwnPoint point, bool) const {
    // The whole outline counts, gaps between the limbs included. The point goes in as a rectangle
    // without size.
    return Meet({position.x, position.y, position.x + width, position.y + height},
                {point.x, point.y, point.x, point.y});
}

// A pat on the head, a slap on the behind.
int32_t SkeletalCreature::GetClickMessage(Point point) {
    constexpr int32_t pat = 0, slap = 2, none = -1;
    constexpr int32_t holdHands = 13, letGo = 14;
    if (clickAction == holdHands || clickAction == letGo) return clickAction;
    if (!body || !head) return none;
    // Only the height counts, not the side: with the head at 100 and 40 high, every point above
    // 120 is a pat.
    if (point.y < head->position.y + head->imageSize.height / 2) return pat;
    const auto isOn = [&](const Limb& limb) {
        return point.x >= limb.position.x && point.x <= limb.position.x + limb.imageSize.width &&
               point.y >= limb.position.y && point.y <= limb.position.y + limb.imageSize.height;
    };
    // The legs need no test for null, because a creature has all its parts or none. Just the first
    // limb of each leg counts.
    return isOn(*leftLeg) || isOn(*rightLeg) ? slap : none;
}

Vector2 SkeletalCreature::GetCarryPoint(int32_t, bool isRelative) const {
    return isRelative ? extremities[RightHand] - position : extremities[RightHand];
}

Vector2 SkeletalCreature::GetPickUpPoint(int32_t) const {
    // Relative to the creature: above or below the head's point, at the top edge of the outline.
    return {extremities[HeadExtremity].x - position.x, 0};
}

int32_t SkeletalCreature::GetAbsoluteBase(int32_t) const {
    return body ? int32_t(body->baseImage) : 0;
}

void SkeletalCreature::SetPlane(int32_t newPlane, int32_t) {
    plane = newPlane;
    ApplyPlane(newPlane);
}

void SkeletalCreature::ApplyPlane(int32_t newPlane) {
    if (!body) return;
    body->SetPlane(newPlane);
    ApplyPlotOrder();
}

void SkeletalCreature::GetTint(TintAmounts& amounts, int32_t) const {
    const TintParameters& parameters = tint.GetParameters();
    amounts = {parameters.rawRed, parameters.rawGreen, parameters.rawBlue, parameters.rawRotation, parameters.rawSwap};
}

// --- Shader ---

void SkeletalCreature::SetShader(const std::string& name, const ShaderParameters& parameters, int32_t) {
    shader.name = name;
    shader.parameters = parameters;
    // An empty name takes the shader away, with the parameters just set and the bleed. It must
    // happen before the parts are told.
    if (name.empty()) shader = {};
    PropagateShader();
}

void SkeletalCreature::SetShaderBleed(const ShaderBleed& bleed, int32_t) {
    // Anything below -1 becomes -1: a left bleed of -5 is kept as -1, one of 3 stays 3.
    shader.bleed = {std::max(bleed.left, -1), std::max(bleed.top, -1), std::max(bleed.right, -1),
                    std::max(bleed.bottom, -1)};
    ForEachPart([&](BodyPart& part) { part.SetShaderBleed(shader.bleed); });
}

int32_t SkeletalCreature::GetShaderBleed(int32_t) const {
    return body ? body->GetLargestShaderBleed() : 0;
}

void SkeletalCreature::UpdateShaders() {
    if (!shader.name.empty()) PropagateShader();
}

void SkeletalCreature::PropagateShader() {
    ForEachPart([&](BodyPart& part) {
        part.SetShader(shader.name, shader.parameters);
        // The bleed follows the shader it belongs to. Parts that have just lost theirs get none.
        if (!shader.name.empty()) part.SetShaderBleed(shader.bleed);
    });
}
