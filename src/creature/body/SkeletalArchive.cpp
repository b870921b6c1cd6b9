/*
 * Stores a creature with a jointed body and restores it. One list of fields serves three walks:
 * writing, reading, and asking whether anything would be lost in the plain format, so the order of
 * the stored data is written down once. What needs more than a plain field goes through pairs of
 * functions, and two checks run in the middle of reading, each when the members it looks at are
 * there. Read then chooses a plane and makes the body anew unless it reads a clone; FinishReading
 * applies the stored pose.
 */
#include <algorithm>
#include <cstring>

#include "agents/manager/AgentManager.h"
#include "common/Characters.h"
#include "common/Dialect.h"
#include "common/ErrorReport.h"
#include "creature/body/SkeletalCreature.h"
#include "persistence/Since.h"
#include "persistence/StoredFields.h"
#include "world/World.h"

// What is stored of a creature's body, behind what is stored of every agent.
template <typename Self, typename Walk>
void SkeletalCreature::ListFields(Self& creature, Walk& walk) {
    // The order of these calls is the order of the data in the archive, so moving, adding or
    // dropping one changes the format. Self is const for writing and for counting losses, and not
    // const for reading.
    walk.Field(creature.directControl);
    walk.Field(creature.animationLocked);
    walk.Field(creature.motherMoniker);
    walk.Field(creature.fatherMoniker);
    walk.Other(creature, &SkeletalCreature::WritePartGenes, &SkeletalCreature::ReadPartGenes,
               &SkeletalCreature::HasOverrides);
    walk.Field(creature.shader, Since::Shaders);
    walk.Field(creature.body);
    walk.Field(creature.head);
    walk.Field(creature.leftLeg);
    walk.Field(creature.rightLeg);
    walk.Field(creature.leftArm);
    walk.Field(creature.rightArm);
    walk.Field(creature.tail);
    // Stands behind the seven owners of parts, which it looks at, and before the fields that
    // describe how they stand.
    walk.AfterReading(creature, &SkeletalCreature::CheckBody);
    walk.Field(creature.facing);
    walk.Field(creature.downFoot);
    walk.Field(creature.downFootPoint);
    walk.Field(creature.upFootPoint);
    walk.Field(creature.plane);
    walk.Field(creature.prevUpFootPoint);
    walk.Field(creature.currentPose);
    walk.Field(creature.targetPose);
    walk.Field(creature.animationString);
    walk.Field(creature.animationCursor);
    walk.Field(creature.box);
    walk.Field(creature.extremities);
    walk.Field(creature.facialExpression);
    walk.Field(creature.earPlace);
    walk.Field(creature.eyesOpen);
    walk.Field(creature.spareFlag);
    walk.Field(creature.tracked);
    walk.Field(creature.poseTable);
    walk.Field(creature.gaitTable);
    walk.Other(creature, &SkeletalCreature::WriteLoci, &SkeletalCreature::ReadLoci);
    walk.Other(creature, &SkeletalCreature::WriteItAgent, &SkeletalCreature::ReadItAgent);
    walk.Field(creature.itIgnored);
    walk.Field(creature.itFootPoint);
    walk.Field(creature.spareValue);
    walk.Field(creature.isCameraShy);
    walk.Field(creature.animationHeld);
    // Reading fills this member twice and the second value wins. Without this line everything
    // behind it would be read from the wrong place.
    walk.Field(creature.prevUpFootPoint);  // once more
    walk.Field(creature.prevBoxTop);
    // Needs the facing, the poses, both tables, the animation and its cursor, all of them read
    // above.
    walk.AfterReading(creature, &SkeletalCreature::CheckPoses);
    walk.Other(creature, &SkeletalCreature::WriteFaculties, &SkeletalCreature::ReadFaculties);
}

bool SkeletalCreature::Write(QuillarksArchive& archive) const {
    if (!Agent::Write(archive)) return false;
    FieldWriter writer(archive);
    ListFields(*this, writer);
    return true;
}

bool SkeletalCreature::NeedsExtendedFormat() const {
    FieldLosses losses;
    // Nothing is written here: the walk just notes in losses.any whether some field would not
    // survive.
    ListFields(*this, losses);
    return losses.any || Agent::NeedsExtendedFormat();
}

bool SkeletalCreature::Read(QuillarksArchive& archive) {
    // Made before Agent::Read and alive until the end of this function, so it spans the base
    // class's data as well as ReadLoci.
    const QuillarksArchive::FloatGroup ownLoci(archive);
    if (archive.GetVersion() < Since::Oldest || !Agent::Read(archive)) return false;
    FieldReader reader(archive);
    ListFields(*this, reader);
    // Replaces the plane that the walk has just read.
    plane = GetAgentManager().ChooseCreaturePlane(selfHandle);
    if (archive.IsReadingClone()) {
        // Whoever copies a creature lets the copy grow by itself. The hand holds the original.
        if (animationLocked) WalkByItself();
    } else {
        // The images are made again from the genes and overrides just read. Its result is not
        // asked for: when it fails, the old body stays and the creature still counts as read.
        RebuildBody();
    }
    return true;
}

// --- Variants and tints of the parts ---

void SkeletalCreature::WritePartGenes(QuillarksArchive& archive) const {
    for (size_t part = 0; part < PartCount; ++part) {
        archive.Write(genes.variants[part]);
        archive.Write(genes.genera[part]);
        archive.Write(genes.firstImages[part]);
    }
    // An older archive ends with the genes. HasOverrides tells the walk when that would lose
    // something.
    if (archive.GetVersion() < Since::Overrides) return;
    for (size_t part = 0; part < PartCount; ++part) {
        archive.Write(variantOverrides[part]);
        archive.Write(tintOverrides[part]);
    }
}

bool SkeletalCreature::HasOverrides() const {
    // SetUp fills both arrays with -1 for none, so 0 is an override like any other number.
    const auto isSet = [](int32_t value) { return value != -1; };
    return std::ranges::any_of(variantOverrides, isSet) || std::ranges::any_of(tintOverrides, isSet);
}

void SkeletalCreature::ReadPartGenes(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    // In this form the overrides stand between the genes of each part, tint before variant. The
    // later form has them behind all genes, variant before tint.
    const bool isOldForm = version < Since::NoMossbrookForm && theDialect == Dialect::Mossbrook;
    for (size_t part = 0; part < PartCount; ++part) {
        archive.Read(genes.variants[part]);
        archive.Read(genes.genera[part]);
        archive.Read(genes.firstImages[part]);
        if (!isOldForm) continue;
        archive.Read(tintOverrides[part]);
        archive.Read(variantOverrides[part]);
    }
    // Where an archive has no overrides, they keep the -1 that SetUp gave them.
    if (version < Since::Overrides) return;
    for (size_t part = 0; part < PartCount; ++part) {
        archive.Read(variantOverrides[part]);
        archive.Read(tintOverrides[part]);
    }
}

// --- Loci, and what it looks at ---

void SkeletalCreature::WriteLoci(QuillarksArchive& archive) const {
    // Written as targets of references, since GetLocusAddress hands out pointers to these very
    // floats. ReadLoci must go through them in the same order: muscles, slopes, then gaits.
    for (const float* const locus : {&musclesLocus, &upSlope, &downSlope}) archive.WriteFloatRefTarget(*locus);
    for (const float& locus : gaitLoci) archive.WriteFloatRefTarget(locus);
}

void SkeletalCreature::ReadLoci(QuillarksArchive& archive) {
    for (float* const locus : {&musclesLocus, &upSlope, &downSlope}) archive.ReadFloatRefTarget(*locus);
    for (float& locus : gaitLoci) archive.ReadFloatRefTarget(locus);
}

void SkeletalCreature::WriteItAgent(QuillarksArchive& archive) const {
    archive.Write(GetItAgent());
}

void SkeletalCreature::ReadItAgent(QuillarksArchive& archive) {
    archive.Read(itAgent);
}

// --- What comes from an archive is not to be trusted ---

// All parts or none, each in its place.
void SkeletalCreature::CheckBody(QuillarksArchive& archive) {
    int32_t count = 0;
    // Visits what is found under each number and asks whether the part itself bears that number. A
    // part numbered 5 that is found under 4 fails, because looking up 5 gives another object or
    // none.
    ForEachPart([&](const BodyPart& part) {
        archive.CheckRange(GetBodyPart(part.kind.part) == &part);
        ++count;
    });
    // A pose has an angle for each of them, and for no further ones.
    for (const int32_t last :
         {BodyPart::LeftFoot, BodyPart::RightFoot, BodyPart::LeftRadius, BodyPart::RightRadius, BodyPart::TailTip})
        if (const BodyPart* const part = GetBodyPart(last)) archive.CheckRange(!static_cast<const Limb*>(part)->next);
    // Seventeen parts pass, and so does a creature without a body; one part or sixteen do not.
    const bool isComplete = count == PartCount;
    archive.CheckRange(isComplete || (count == 0 && !body && !head && !leftLeg && !rightLeg));
    // Not stored but worked out from the count. IsGrown answers with it.
    skeletonBuilt = isComplete;
    // Whatever becomes of their images.
    if (isComplete) BuildPlotOrders();
}

// Their characters are numbers of poses and pictures.
void SkeletalCreature::CheckPoses(QuillarksArchive& archive) {
    // Comes first because the facing becomes a character of the current pose below.
    archive.CheckRange(facing <= Facing::West && downFoot <= RightFootDown);
    // Any number but 0 becomes 1.
    eyesOpen = eyesOpen != 0;
    for (PoseString& pose : poseTable) CleanPose(pose);
    CleanPose(targetPose);
    // Places that are still no digits afterwards are filled below: the first with the facing, the
    // others with 1. With facing 2, a pose that starts with two open places starts with 21.
    CleanPose(currentPose);
    // That one is a pose which the parts have: it leaves none open.
    for (size_t place = 0; place < PoseLength; ++place)
        if (!IsDigit(currentPose[place])) currentPose[place] = place == 0 ? char('0' + int(facing)) : '1';

    for (AnimationString& gait : gaitTable) {
        // Ends the string within its array, whatever was read, before anything looks for its end.
        gait.back() = 0;
        QuillarksArchive::CheckRange(IsAnimation(gait));
    }
    animationString.back() = 0;
    // An animation without a number at its start, such as an empty one, is no error. It is
    // stopped, and the cursor is not checked.
    if (!IsDigit(animationString[0])) return StopAnimation();
    // The cursor stands on a number or behind the last one.
    const auto length = int32_t(std::strlen(animationString.data()));
    // Each pose takes three digits. In 013014015016R the cursor may be 0, 3, 6 or 9, but not 12,
    // where the R stands. Without the R, 12 is the end and allowed. The range is tested before
    // GetAnimationCharacter, which uses the cursor as an index.
    QuillarksArchive::CheckRange(IsAnimation(animationString) && animationCursor >= 0 && animationCursor <= length &&
                                 animationCursor % 3 == 0 && GetAnimationCharacter() != 'R');
}

void SkeletalCreature::FinishReading() {
    ReportMissingGenomes();
    // The lock was stored with the creature, but the pointer may no longer hold it.
    if (animationLocked && !IsHeldByPointer()) WalkByItself();
    // Without a body there is nothing to pose or to free from walls.
    if (!body) return;
    try {
        ApplyPose(currentPose);
        if (movementStatus != InVehicle) EmergencyEscape();
    } catch (const BasicException& exception) {
        // The others are not to blame.
        ShowExceptionError(exception, "SkeletalCreature::FinishReading");
    }
}
