#include <algorithm>
#include <cstring>

#include "agents/manager/AgentManager.h"
#include "common/Characters.h"
#include "common/Dialect.h"
#include "common/ErrorReport.h"
#include "creature/body/SkeletalCreature.h"
#include "persistence/QuillarksArchive.h"
#include "world/World.h"

// Parts of the record came with later versions of archives. The writer leaves out what the reader of that version does
// not expect.

bool SkeletalCreature::Write(QuillarksArchive& archive) const {
    if (!Agent::Write(archive)) return false;
    archive.Write(directControl);
    archive.Write(animationLocked);
    archive.Write(motherMoniker);
    archive.Write(fatherMoniker);
    for (size_t part = 0; part < PartCount; ++part) {
        archive.Write(genes.variants[part]);
        archive.Write(genes.genera[part]);
        archive.Write(genes.firstImages[part]);
    }
    if (archive.GetVersion() >= Since::Overrides)
        for (size_t part = 0; part < PartCount; ++part) {
            archive.Write(variantOverrides[part]);
            archive.Write(tintOverrides[part]);
        }
    WriteShader(archive);
    archive.WriteObject(body);
    archive.WriteObject(head);
    for (const std::unique_ptr<Limb>* const chain : {&leftLeg, &rightLeg, &leftArm, &rightArm, &tail})
        archive.WriteObject(*chain);

    archive.Write(facing);
    archive.Write(downFoot);
    archive.Write(downFootPoint);
    archive.Write(upFootPoint);
    archive.Write(plane);
    archive.Write(prevUpFootPoint);
    archive.Write(currentPose);
    archive.Write(targetPose);
    archive.Write(animationString);
    archive.Write(animationCursor);
    archive.Write(box);
    archive.Write(extremities);
    archive.Write(facialExpression);
    archive.Write(earPlace);
    archive.Write(eyesOpen);
    archive.Write(spareFlag);
    archive.Write(tracked);
    archive.Write(poseTable);
    archive.Write(gaitTable);
    for (const float* const locus : {&musclesLocus, &upSlope, &downSlope}) archive.WriteFloatRefTarget(*locus);
    for (const float& locus : gaitLoci) archive.WriteFloatRefTarget(locus);
    archive.Write(GetItAgent());
    archive.Write(itIgnored);
    archive.Write(itFootPoint);
    archive.Write(spareValue);
    archive.Write(isCameraShy);
    archive.Write(animationHeld);
    archive.Write(prevUpFootPoint);
    archive.Write(prevBoxTop);
    WriteFaculties(archive);
    return true;
}

bool SkeletalCreature::NeedsExtendedFormat() const {
    const auto isSet = [](int32_t value) { return value != -1; };
    bool isCustomised = Agent::NeedsExtendedFormat() || HasShader() || std::ranges::any_of(variantOverrides, isSet) ||
                        std::ranges::any_of(tintOverrides, isSet) || !(shaderBleed == ShaderBleed{-1, -1, -1, -1});
    ForEachPart([&](const BodyPart& part) { isCustomised = isCustomised || part.IsCustomised(); });
    return isCustomised;
}

void SkeletalCreature::WriteShader(QuillarksArchive& archive) const {
    const int32_t version = archive.GetVersion();
    const auto writeParameters = [&](size_t first, size_t behind) {
        for (size_t i = first; i < behind; ++i) archive.Write(shaderParameters[i]);
    };
    if (version < Since::Shaders) return;
    archive.Write(shaderName);
    writeParameters(0, 8);
    if (version < Since::SixteenParameters) return;
    writeParameters(8, 16);
    if (version < Since::ShaderBleeds) return;
    archive.Write(shaderBleed);
    if (version >= Since::AllParameters) writeParameters(16, shaderParameters.size());
}

void SkeletalCreature::ReadShader(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    const auto readParameters = [&](size_t first, size_t behind) {
        for (size_t i = first; i < behind; ++i) archive.Read(shaderParameters[i]);
    };
    if (version < Since::Shaders) return;
    archive.Read(shaderName);
    readParameters(0, 8);
    if (version < Since::SixteenParameters) return;
    readParameters(8, 16);
    if (version < Since::ShaderBleeds) return;
    archive.Read(shaderBleed);
    if (version >= Since::AllParameters) readParameters(16, shaderParameters.size());
}

void SkeletalCreature::ReadPartGenes(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    const bool isOldForm = version < Since::NoMossbrookForm && myDialect == Dialect::Mossbrook;
    for (size_t part = 0; part < PartCount; ++part) {
        archive.Read(genes.variants[part]);
        archive.Read(genes.genera[part]);
        archive.Read(genes.firstImages[part]);
        if (!isOldForm) continue;
        archive.Read(tintOverrides[part]);
        archive.Read(variantOverrides[part]);
    }
    if (version < Since::Overrides) return;
    for (size_t part = 0; part < PartCount; ++part) {
        archive.Read(variantOverrides[part]);
        archive.Read(tintOverrides[part]);
    }
}

// All parts or none, each in its place.
void SkeletalCreature::ReadBody(QuillarksArchive& archive) {
    archive.ReadObject(body);
    archive.ReadObject(head);
    for (std::unique_ptr<Limb>* const chain : {&leftLeg, &rightLeg, &leftArm, &rightArm, &tail})
        archive.ReadObject(*chain);
    int32_t count = 0;
    ForEachPart([&](const BodyPart& part) {
        archive.CheckRange(GetBodyPart(part.kind.part) == &part);
        ++count;
    });
    // A pose has an angle for each of them, and for no further ones.
    for (const int32_t last :
         {BodyPart::LeftFoot, BodyPart::RightFoot, BodyPart::LeftRadius, BodyPart::RightRadius, BodyPart::TailTip})
        if (const BodyPart* const part = GetBodyPart(last)) archive.CheckRange(!static_cast<const Limb*>(part)->next);
    const bool isComplete = count == PartCount;
    archive.CheckRange(isComplete || (count == 0 && !body && !head && !leftLeg && !rightLeg));
    skeletonBuilt = isComplete;
    // Whatever becomes of their images.
    if (isComplete) BuildPlotOrders();
}

// Their characters are numbers of poses and pictures.
void SkeletalCreature::CheckPoses() {
    for (PoseString& pose : poseTable) CleanPose(pose);
    CleanPose(targetPose);
    CleanPose(currentPose);
    // That one is a pose which the parts have: it leaves none open.
    for (size_t place = 0; place < PoseLength; ++place)
        if (!IsDigit(currentPose[place])) currentPose[place] = place == 0 ? char('0' + int(facing)) : '1';

    for (AnimationString& gait : gaitTable) {
        gait.back() = 0;
        QuillarksArchive::CheckRange(IsAnimation(gait));
    }
    animationString.back() = 0;
    if (!IsDigit(animationString[0])) return StopAnimation();
    // The cursor stands on a number or behind the last one.
    const auto length = int32_t(std::strlen(animationString.data()));
    QuillarksArchive::CheckRange(IsAnimation(animationString) && animationCursor >= 0 && animationCursor <= length &&
                                 animationCursor % 3 == 0 && GetAnimationCharacter() != 'R');
}

bool SkeletalCreature::Read(QuillarksArchive& archive) {
    const QuillarksArchive::FloatGroup ownLoci(archive);
    if (archive.GetVersion() < Since::Oldest || !Agent::Read(archive)) return false;
    archive.Read(directControl);
    archive.Read(animationLocked);
    archive.Read(motherMoniker);
    archive.Read(fatherMoniker);
    ReadPartGenes(archive);
    ReadShader(archive);
    ReadBody(archive);

    archive.Read(facing);
    archive.Read(downFoot);
    archive.CheckRange(facing <= Facing::West && downFoot <= RightFootDown);
    archive.Read(downFootPoint);
    archive.Read(upFootPoint);
    archive.Get<int32_t>();  // it gets a plane of its own again
    archive.Read(prevUpFootPoint);
    archive.Read(currentPose);
    archive.Read(targetPose);
    archive.Read(animationString);
    archive.Read(animationCursor);
    archive.Read(box);
    archive.Read(extremities);
    archive.Read(facialExpression);
    archive.Read(earPlace);
    archive.Read(eyesOpen);
    archive.Read(spareFlag);
    archive.Read(tracked);
    archive.Read(poseTable);
    archive.Read(gaitTable);
    for (float* const locus : {&musclesLocus, &upSlope, &downSlope}) archive.ReadFloatRefTarget(*locus);
    for (float& locus : gaitLoci) archive.ReadFloatRefTarget(locus);
    archive.Read(itAgent);
    archive.Read(itIgnored);
    archive.Read(itFootPoint);
    archive.Read(spareValue);
    archive.Read(isCameraShy);
    archive.Read(animationHeld);
    archive.Read(prevUpFootPoint);
    archive.Read(prevBoxTop);

    eyesOpen = eyesOpen != 0;
    CheckPoses();

    ReadFaculties(archive);
    plane = GetAgentManager().ChooseCreaturePlane(selfHandle);
    // Whoever copies a creature lets the copy grow by itself.
    if (!archive.IsReadingClone()) RebuildBody();
    return true;
}

void SkeletalCreature::FinishReading() {
    ReportMissingGenomes();
    if (!body) return;
    try {
        ApplyPose(currentPose);
        if (movementStatus != InVehicle) EmergencyEscape();
    } catch (const BasicException& exception) {
        // The others are not to blame.
        ShowExceptionError(exception, "SkeletalCreature::FinishReading");
    }
}
