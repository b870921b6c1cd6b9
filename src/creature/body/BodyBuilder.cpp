#include <algorithm>
#include <chrono>
#include <set>
#include <utility>

#include "agents/manager/AgentManager.h"
#include "common/ErrorReport.h"
#include "common/FlightRecorder.h"
#include "common/GameClock.h"
#include "creature/body/SkeletalCreature.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/genome/Genome.h"
#include "creature/genome/Moniker.h"
#include "display/cameras/MainCamera.h"
#include "display/galleries/SharedGallery.h"
#include "platform/KnownFiles.h"
#include "world/World.h"

// --- Genes ---

namespace {

// The parts that one gene of appearance is about.
constexpr int32_t regionCount = 6;
enum Region : int32_t { TailRegion = 4, HairRegion = 5 };
constexpr std::initializer_list<int32_t> regions[regionCount] = {
    {BodyPart::HeadPart, BodyPart::LeftEar, BodyPart::RightEar},
    {BodyPart::TorsoPart},
    {BodyPart::LeftFoot, BodyPart::LeftShin, BodyPart::LeftThigh, BodyPart::RightFoot, BodyPart::RightShin,
     BodyPart::RightThigh},
    {BodyPart::LeftRadius, BodyPart::LeftHumerus, BodyPart::RightRadius, BodyPart::RightHumerus},
    {BodyPart::TailTip, BodyPart::TailRoot},
    {BodyPart::Hair},
};

// Of the world that is being read.
std::set<std::string> missingGenomes;

// Who hatched together comes of age together: all bodies may grow for so long in one tick, the last of them a little
// longer. The others wait for their turn.
constexpr std::chrono::milliseconds growthOfTick{8};

using Clock = std::chrono::steady_clock;
uint32_t lastGrowthTick = 0;
Clock::duration growthTime{};  // in that tick

// Around each step.
struct GrowthTimer {
    ~GrowthTimer() { growthTime += Clock::now() - start; }
    const Clock::time_point start = Clock::now();
};

// Calls read() for the genes of the present stage of life; where it has none, for those of the last one that has.
template <typename Read>
void ReadLatestGenes(Genome& genome, int32_t subtype, Read read) {
    const uint8_t age = genome.GetAge();
    bool isAny = false;
    for (int32_t stage = age; stage >= 0 && !isAny; --stage) {
        genome.SetAge(uint8_t(stage));
        genome.Rewind();
        while (genome.FindGene(CreatureGene, subtype, CreatureGeneSubtypeCount)) {
            read();
            isAny = true;
        }
    }
    genome.SetAge(age);
}

}  // namespace

Genome SkeletalCreature::OpenGenome(int32_t age) const {
    const LifeFaculty& life = GetLifeFaculty();
    return Genome(*genomeSlots, 0, life.sex, uint8_t(age), life.variant);
}

// Without its genome it keeps the looks that it has.
void SkeletalCreature::ExpressOwnAppearance(int32_t age) {
    try {
        Genome genome = OpenGenome(age);
        ExpressAppearanceGenes(genome);
    } catch (const Genome::GenomeException& error) {
        FlightRecorder::Log(FlightRecorder::Error, "%s", error.what());
        if (theWorld->IsReading()) missingGenomes.insert(MonikerFileName(GetMoniker()));
    }
}

// One message for all creatures of a world.
void SkeletalCreature::ReportMissingGenomes() {
    constexpr size_t mostNames = 12;
    const std::set<std::string> missing = std::exchange(missingGenomes, {});
    if (missing.empty()) return;
    std::string text =
        "These genetics files are missing or damaged. Their creatures live on with the bodies that they have:\n";
    size_t count = 0;
    for (const std::string& name : missing)
        if (++count <= mostNames) text += "\n" + name;
    if (count > mostNames) text += FormatText("\nand %d more", int32_t(count - mostNames));
    ShowErrorMessage(text, "SkeletalCreature::Read");
}

void SkeletalCreature::ExpressAppearanceGenes(Genome& genome) {
    genome.Rewind();
    if (genome.FindGene(CreatureGene, GenusGene, CreatureGeneSubtypeCount)) {
        genes.genera.fill(genome.ReadByte() & 3);
        bool hasHair = false;
        bool hasTail = false;
        genome.Rewind();
        while (genome.FindGene(CreatureGene, AppearanceGene, CreatureGeneSubtypeCount)) {
            const int32_t region = genome.ReadCodon(regionCount);
            const int32_t variant = genome.ReadByte() % 255;
            const int32_t genus = genome.ReadCodon(5);
            hasHair |= region == HairRegion;
            hasTail |= region == TailRegion;
            for (const int32_t part : regions[region]) {
                genes.variants[size_t(part)] = variant;
                genes.genera[size_t(part)] = genus;
            }
        }
        // What has no gene goes with the head.
        const auto follow = [&](int32_t part) {
            genes.variants[size_t(part)] = genes.variants[BodyPart::HeadPart];
            genes.genera[size_t(part)] = genes.genera[BodyPart::HeadPart];
        };
        if (!hasHair) follow(BodyPart::Hair);
        if (!hasTail) {
            follow(BodyPart::TailRoot);
            follow(BodyPart::TailTip);
        }
    }
    ExpressPigmentGenes(genome);
}

void SkeletalCreature::ExpressPigmentGenes(Genome& genome) {
    constexpr int32_t neutral = 128;
    struct Pigment {
        int32_t Get() const { return count > 0 ? sum / count : neutral; }
        int32_t sum = 0;
        int32_t count = 0;
    };
    Pigment pigments[3];
    ReadLatestGenes(genome, PigmentGene, [&] {
        Pigment& pigment = pigments[genome.ReadCodon(3)];
        pigment.sum += genome.ReadByte();
        ++pigment.count;
    });
    int32_t rotation = neutral;
    int32_t swap = neutral;
    ReadLatestGenes(genome, TintRotationGene, [&] {
        rotation = (rotation + genome.ReadByte()) / 2;
        swap = (swap + genome.ReadByte()) / 2;
    });
    tint.BuildTintTable(int16_t(pigments[0].Get()), int16_t(pigments[1].Get()), int16_t(pigments[2].Get()),
                        uint8_t(rotation), uint8_t(swap));
}

bool SkeletalCreature::ReadFromGenome() {
    return Creature::ReadFromGenome() && ExpressOwnSkeletalGenes();
}

bool SkeletalCreature::ExpressOwnSkeletalGenes() {
    const int32_t age = GetLifeFaculty().GetStage();
    try {
        Genome genome = OpenGenome(age);
        if (!body && !GrowFirstBody(genome)) return false;
        if (!skeletonBuilt) return true;
        ReadPoseGenes(genome);
        ReadGaitGenes(genome);
        return true;
    } catch (const BasicException& exception) {
        growth.failure = exception.what();
        ShowExceptionError(exception, "SkeletalCreature::ReadFromGenome");
        return false;
    }
}

// --- Taking turns ---

bool SkeletalCreature::HasTimeToGrow() {
    const uint32_t tick = theClock.myTickCount;
    if (std::exchange(lastGrowthTick, tick) != tick) growthTime = {};
    return growthTime < growthOfTick;
}

// --- The first body ---

bool SkeletalCreature::GrowFirstBody(Genome& genome) {
    const GrowthTimer timer;
    if (!growth.gallery) {
        StartGrowth(growth, genome.GetAge());
        ExpressAppearanceGenes(genome);
    }
    if (!GrowImages(growth, false)) return false;
    if (!growth.isComplete) return true;
    genes.firstImages = growth.firstImages;
    creatureGallery = std::move(growth.gallery);
    BuildParts(growth.age);
    growth = Growth();
    skeletonBuilt = true;
    return true;
}

void SkeletalCreature::BuildParts(int32_t age) {
    const FilePath images = GetBodyImages(age);
    const bool isMirroring = theWorld->gameVariables.GetInteger("engine_mirror_creature_body_parts") == 1;
    plane = GetAgentManager().ChooseCreaturePlane(selfHandle);
    const auto getFirstImage = [&](int32_t part) { return genes.firstImages[size_t(part)]; };
    const auto makeLimb = [&](int32_t part, std::unique_ptr<Limb> next = nullptr) {
        return std::make_unique<Limb>(images, plane, getFirstImage(part), GetPartKind(part, age), isMirroring,
                                      std::move(next));
    };
    // Ears and hair take after the head.
    const auto makeHanging = [&](int32_t part) {
        BodyPartKind kind = GetPartKind(BodyPart::HeadPart, age);
        kind.part = part;
        return std::make_unique<Limb>(images, plane, getFirstImage(part), kind, isMirroring);
    };

    body = std::make_unique<Body>(images, plane, getFirstImage(BodyPart::TorsoPart),
                                  GetPartKind(BodyPart::TorsoPart, age), isMirroring);
    head = std::make_unique<CreatureHead>(images, plane, getFirstImage(BodyPart::HeadPart),
                                          GetPartKind(BodyPart::HeadPart, age), isMirroring,
                                          int32_t(getFirstImage(BodyPart::TorsoPart)));
    head->leftEar = makeHanging(BodyPart::LeftEar);
    head->rightEar = makeHanging(BodyPart::RightEar);
    head->hair = makeHanging(BodyPart::Hair);
    rightLeg = makeLimb(BodyPart::RightThigh, makeLimb(BodyPart::RightShin, makeLimb(BodyPart::RightFoot)));
    leftLeg = makeLimb(BodyPart::LeftThigh, makeLimb(BodyPart::LeftShin, makeLimb(BodyPart::LeftFoot)));
    leftArm = makeLimb(BodyPart::LeftHumerus, makeLimb(BodyPart::LeftRadius));
    rightArm = makeLimb(BodyPart::RightHumerus, makeLimb(BodyPart::RightRadius));
    tail = makeLimb(BodyPart::TailRoot, makeLimb(BodyPart::TailTip));
    FinishBody();
}

void SkeletalCreature::FinishBody() {
    // In the gallery of the body, those of the next part lie behind a part's own pictures.
    ForEachPart([this](BodyPart& part) {
        const auto number = size_t(part.kind.part);
        if (number + 1 < PartCount) part.imageCount = genes.firstImages[number + 1] - genes.firstImages[number];
    });
    head->UpdateBaseFileName(GetPartVariant(BodyPart::HeadPart));
    BuildPlotOrders();
    SetCameraShy(isCameraShy);
    SetDrawingLayer(drawingLayer);
    PropagateShader();
    // While a world is read, there may be no ground yet.
    if (!theWorld->IsReading()) ApplyPose(currentPose);
}

void SkeletalCreature::DestroySkeleton() {
    for (std::unique_ptr<Limb>* const chain : {&leftLeg, &rightLeg, &leftArm, &rightArm, &tail}) chain->reset();
    head.reset();
    body.reset();
    plotOrders = {};
    skeletonBuilt = false;
}

// --- Another body ---

bool SkeletalCreature::RebuildBody() {
    if (!body) return true;
    const int32_t age = GetLifeFaculty().GetStage();
    try {
        Growth rebuilt;
        StartGrowth(rebuilt, age);
        ExpressOwnAppearance(age);
        if (!GrowImages(rebuilt, true)) return false;
        TakeBody(rebuilt);
    } catch (const BasicException& exception) {
        ShowExceptionError(exception, "SkeletalCreature::RebuildBody");
        return false;
    }
    // It would only bring the same.
    nextGrowth = Growth();
    return true;
}

// The parts stay, and so does what they wear. Nobody shows the old images when they go.
void SkeletalCreature::TakeBody(Growth& grown) {
    // Each part looks for the same file.
    const platform::KnownFiles knownFiles;
    const FilePath images = GetBodyImages(grown.age);
    // A file of that name would go before the body. Known before the first part has changed.
    const GalleryShare gallery = AcquireGallery(images.InLowerCase().GetFullPath());
    if (!gallery || gallery->ownerId != uniqueId)
        ThrowErrorMessage("display_engine", 1, "SkeletalCreature::TakeBody", images.GetName());
    const bool wasShown = IsShown();
    genes.firstImages = grown.firstImages;
    const auto renew = [&](auto& part) {
        part.Reexpress(images, genes.firstImages[size_t(part.kind.part)], grown.age);
    };
    renew(*body);
    ForEachChain([&](Limb& chain) {
        for (Limb* limb = &chain; limb; limb = limb->next.get()) renew(*limb);
    });
    head->ForEachHanging(renew);
    head->SetImageCount(int32_t(genes.firstImages[BodyPart::TorsoPart]));
    if (!wasShown) Hide();
    creatureGallery = std::move(grown.gallery);
    // A script may have turned it since it took its pose.
    currentPose[0] = char('0' + int(facing));
    FinishBody();
}

bool SkeletalCreature::PrepareForLifeStage(int32_t stage) {
    if (nextGrowth.gallery) return false;
    try {
        if (body) StartGrowth(nextGrowth, stage);
    } catch (const BasicException& exception) {
        // It grows older all the same, in the body that it has.
        ShowExceptionError(exception, "SkeletalCreature::PrepareForLifeStage");
    }
    return true;
}

// One step, while the creature goes on living in the old body. It stays there when no other one can be made.
void SkeletalCreature::PrepareNextBody() {
    if (!nextGrowth.gallery || !HasTimeToGrow()) return;
    const GrowthTimer timer;
    try {
        if (nextGrowth.nextPart == 0) ExpressOwnAppearance(nextGrowth.age);
        const bool isGrowing = GrowImages(nextGrowth, false);
        if (isGrowing && !nextGrowth.isComplete) return;
        if (isGrowing) TakeBody(nextGrowth);
    } catch (const BasicException& exception) {
        ShowExceptionError(exception, "SkeletalCreature::PrepareNextBody");
    }
    nextGrowth = Growth();
}
