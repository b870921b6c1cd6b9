#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>

#include "creature/body/CreatureHead.h"
#include "creature/body/Limb.h"
#include "creature/Creature.h"
#include "display/galleries/CreatureGallery.h"
#include "display/images/TintManager.h"
#include "display/scene/Look.h"

class Door;
class Genome;
class Room;
struct RoomWithOffset;
struct StanceFrame;

// A creature with a jointed body of seventeen parts. It stands on one foot, from which the others are placed; poses
// move it, and its genes say how it looks and walks.
//
// The folder `body` holds what it looks like, `movement` how it moves.
class SkeletalCreature : public Creature {
  public:
    static constexpr int32_t PartCount = BodyPart::PartCount;
    static constexpr int32_t PoseCount = 256;
    static constexpr int32_t GaitCount = 16;
    // A character for each of fifteen parts: the facing, the head, the body, then the limbs from the left leg on.
    static constexpr size_t PoseLength = 15;
    static constexpr size_t LongestAnimation = 91;
    static constexpr Vector2 Unplaced = {-9876, -9876};

    // For an archive to fill.
    SkeletalCreature() { SetUp(); }
    // Throws when the genome cannot be read. CompleteConstruction follows. The body grows in many steps after that: see
    // ExpressOwnSkeletalGenes.
    SkeletalCreature(int32_t family, const AgentHandle& geneAgent, int32_t geneSlot, int32_t sex, int32_t variant);
    ~SkeletalCreature() override;

    const char* GetClassName() const override { return "SkeletalCreature"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void FinishReading() override;
    void MakeGarbage() override;

    // --- Growing (body) ---

    bool ReadFromGenome() override;
    // One more step of growing, or of a new body for the present stage of life. False when it has failed.
    bool ExpressOwnSkeletalGenes();
    bool IsGrown() const { return skeletonBuilt; }
    const std::string& GetGrowthFailure() const { return growth.failure; }
    // Bodies that grow at the same time take turns. False when the others have used up this tick's time.
    static bool HasTimeToGrow();
    // A new body from the same genes, with the overrides below. The old one stays when that fails.
    bool RebuildBody();
    void RebuildFromGenome() override { RebuildBody(); }
    bool PrepareForLifeStage(int32_t stage) override;
    // After files have changed: does it show them?
    bool UsesBodyFile(const std::string& fileName, int32_t directoryKind) const;
    bool UsesOverlayFile(const std::string& fileName) const;
    void ReloadOverlays();

    // --- Parts, by their numbers (body). Nothing happens for others ---

    BodyPart* GetBodyPart(int32_t part) const;
    int32_t GetPartImage(int32_t part) const;
    // The outfit; layer -1 for the outermost. -1 for none.
    int32_t GetPartClothing(int32_t part, int32_t layer) const;
    void DressAllParts(int32_t set, int32_t layer);
    bool DressPart(int32_t part, int32_t set, int32_t layer, int32_t overlayFile);
    void StoreClothing();
    void RestoreClothing();
    void TintPartOverlay(int32_t worldTint, int32_t part, int32_t set, int32_t overlayFile);
    // -1 goes back to the genes. With commit, the body is made anew.
    void SetPartVariant(int32_t variant, int32_t part, bool commit);
    void SetPartTint(int32_t worldTint, int32_t part, bool commit);
    int32_t GetPartVariant(int32_t part) const;
    // Of a box by its own numbers: the body, the head, whole arms and legs and the tail, then each limb. The centre for
    // others.
    FloatRect GetPartBounds(int32_t box) const;
    // Tidier for numbers above 0, wilder for others.
    void AdjustHair(int32_t steps);
    // See CreatureHead.
    void SetAnimatedExpression(int32_t expression, int32_t duration) {
        if (head) head->SetAnimatedExpression(expression, duration);
    }
    // The file that its head comes from: portraits are made of it.
    std::string GetFaceSpriteName() const override;

    // --- Movement ---

    void Update() override;
    void HandleHoldHands(const Message& message) override;
    void HandleStopHoldHands(const Message& message) override;
    void StopDirectControl(const AgentHandle& sender, const ZELKVar& first, const ZELKVar& second);
    void StopBeingLed() override;
    bool IsUnderDirectControl() const { return animationLocked; }

    Facing GetFacing() const { return facing; }
    void SetFacing(Facing direction) { facing = direction; }
    void PlayGait(int32_t gait);
    // The gait that the chemistry asks for most.
    void ChooseGait();
    void StopAnimation() override;
    bool ShowPose(int32_t pose, int32_t part) override;
    // It may be in several at once: a pose need not move all parts.
    int32_t GetPose(int32_t) const override { return 0; }
    bool SetAnimation(std::span<const uint8_t> poses, int32_t part) override;
    bool IsAnimationOver(int32_t) const override { return GetAnimationCharacter() == 0; }
    void HoldPose(bool isHeld) override;
    // Stretches towards IT: 1 when it touches, 0 while it is on the way, -1 when IT is out of reach.
    int32_t ReachForIt(bool facesViewer);
    bool IsPoseReached() const;
    bool Approach(bool up) override;
    bool CanReachIt() override { return IsCloseToIt(); }
    bool IsTouchingIt() override { return IsWithinReachOfIt(); }
    bool IsWithinReachOfIt() const;
    bool IsCloseToIt() const;

    Vector2 GetDownFoot() const { return downFootPoint; }
    Vector2 GetUpFoot() const { return upFootPoint; }
    Vector2 GetMouth() const;
    // 0 and 1 the ears, 2 the hair, 3 the mouth, 4 the top of the head.
    Vector2 GetHeadPoint(int32_t index) const;

    void MoveRelative(Vector2 delta) override;
    void MoveBy(Vector2 delta) override;
    void MoveTo(Vector2 newPosition) override;
    void MoveDownFoot(Vector2 place) override;
    bool TestDownFoot(Vector2 place, bool force) const override { return TestMoveBy(place - downFootPoint, force); }
    bool TestPosition(Vector2 place, bool force) const override { return TestMoveBy(place - position, force); }
    bool TestMoveBy(Vector2 delta, bool force) const override;
    bool TestCurrentPosition(bool force) const override { return TestMoveBy({}, force); }
    bool IsInRoomSystem() const override;
    float GetObstacleDistance(int32_t direction) const override;
    // The place is that of the down foot.
    bool MoveToSafePlace(Vector2 place) override;
    bool MoveToSafePlaceNearby() override;

    bool CanSee(const AgentHandle& other) const override;
    float GetDistanceTo(const AgentHandle& other) const override;
    OwnPoint GetSmellPoint() const override { return downFootPoint; }
    // Others look at its head.
    OwnPoint GetFootPoint() const override { return extremities[HeadExtremity]; }
    Vector2 GetCarryPoint(int32_t pose, bool isRelative) const override;
    Vector2 GetPickUpPoint(int32_t pose) const override;
    // The hand that it holds out when it is led.
    OwnPoint GetHandPoint() const override {
        return extremities[facing == Facing::North || facing == Facing::East ? RightHand : LeftHand];
    }

    // --- As an agent (body) ---

    float* GetLocusAddress(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) override;
    void SetEyesOpen(int32_t state) override { eyesOpen = state; }
    void SetExpression(int32_t expression) override { facialExpression = uint8_t(expression); }
    int32_t GetExpression() const override { return facialExpression; }

    EntityImage* GetMainImage() const override { return body.get(); }
    bool IsOnScreen() const override;
    void Show() override;
    void Hide() override;
    void SetCameraShy(bool isShy) override;
    void SetDrawingLayer(int32_t layer) override;
    bool HitTest(OwnPoint point, bool precise) const override;
    int32_t GetClickMessage(Point point) override;
    int32_t GetAbsoluteBase(int32_t part) const override;
    int32_t GetPlane(int32_t) const override { return plane; }
    int32_t GetStoredPlane() const override { return plane; }
    void SetPlane(int32_t newPlane, int32_t part) override;
    void ApplyPlane(int32_t newPlane) override;
    void GetTint(TintAmounts& amounts, int32_t part) const override;
    void SetShader(const std::string& name, const ShaderParameters& parameters, int32_t part) override;
    std::string GetShader(int32_t) const override { return shader.name; }
    void SetShaderBleed(const ShaderBleed& bleed, int32_t part) override;
    int32_t GetShaderBleed(int32_t part) const override;
    void UpdateShaders() override;
    // They stay until they are taken away.
    void DrawLine(Point from, Point to, const LineStyle& style) override { Agent::DrawLine(from, to, style); }
    bool NeedsExtendedFormat() const override;

  protected:
    void MoveFree() override;
    void MoveInCabin() override;
    void HandleCreaturePickup(const Message& message) override { HandleHoldHands(message); }

  private:
    enum Extremity : size_t { HeadExtremity = 0, LeftFootPoint, RightFootPoint, LeftHand, RightHand, TailTipPoint };
    enum Foot : uint8_t { LeftFootDown = 0, RightFootDown = 1 };
    using PoseString = std::array<char, PoseLength + 1>;
    using AnimationString = std::array<char, LongestAnimation + 1>;
    using PlotOrder = std::array<BodyPart*, PartCount>;

    // What the genes say about the parts.
    struct PartGenes {
        std::array<int32_t, PartCount> variants{};
        std::array<int32_t, PartCount> genera{};
        CreatureGallery::FirstImages firstImages{};
    };
    // A body's images while they are made, one part at each step.
    struct Growth {
        std::unique_ptr<CreatureGallery> gallery;  // null when nothing grows
        int32_t age = 0;
        int32_t nextPart = 0;
        CreatureGallery::FirstImages firstImages{};
        TintManager tint;
        std::string path;  // that the whole will be known by
        bool isComplete = false;
        std::string failure;  // why nothing comes of it
    };

    // The common part of the constructors.
    void SetUp();

    // SkeletalArchive.cpp
    void ReadReach();
    template <typename Visit>
    void ForEachPart(Visit visit) const;
    template <typename Visit>
    void ForEachChain(Visit visit) const;
    template <typename Self, typename Walk>
    static void ListFields(Self& creature, Walk& walk);
    void WritePartGenes(QuillarksArchive& archive) const;
    void ReadPartGenes(QuillarksArchive& archive);
    bool HasOverrides() const;
    void WriteLoci(QuillarksArchive& archive) const;
    void ReadLoci(QuillarksArchive& archive);
    void WriteItAgent(QuillarksArchive& archive) const;
    void ReadItAgent(QuillarksArchive& archive);
    void CheckBody(QuillarksArchive& archive);
    void CheckPoses(QuillarksArchive& archive);

    // PartImages.cpp
    BodyPartKind GetPartKind(int32_t part, int32_t age) const;
    // Empty when there is none at all.
    std::string FindPartFile(int32_t part, int32_t age) const;
    FilePath GetBodyImages(int32_t age) const;
    void StartGrowth(Growth& started, int32_t age) const;
    bool LoadPartImages(Growth& growing) const;
    bool GrowImages(Growth& growing, bool runToEnd);

    // BodyBuilder.cpp
    Genome OpenGenome(int32_t age) const;
    void ExpressOwnAppearance(int32_t age);
    static void ReportMissingGenomes();
    void ExpressAppearanceGenes(Genome& genome);
    void ExpressPigmentGenes(Genome& genome);
    bool GrowFirstBody(Genome& genome);
    void BuildParts(int32_t age);
    void FinishBody();
    void DestroySkeleton();
    void TakeBody(Growth& grown);
    void PrepareNextBody();

    // SkeletalCreature.cpp
    void PropagateShader();

    // BodyLayout.cpp
    void BuildPlotOrders();
    void ApplyPlotOrder();
    void ApplyPlotOrderIfChanged();
    void PositionBodyParts();
    Vector2 GetTorsoPlace(Vector2 hip, TorsoPoint hipPoint, TorsoPoint point) const;
    void UpdateBounds(Vector2 neck);

    // PoseGenes.cpp, PoseResolver.cpp
    static void CleanPose(PoseString& pose);
    void ReadPoseGenes(Genome& genome);
    void ReadGaitGenes(Genome& genome);
    void PlayAnimation(const AnimationString& animation);
    char GetAnimationCharacter() const { return animationString[size_t(animationCursor)]; }
    const PoseString& GetPoseAtCursor() const;
    void ResolvePose();
    void ResolveDirection(PoseString& wanted) const;
    char ResolveHead() const;
    static bool IsAnimation(const AnimationString& animation);
    bool IsItBehind() const;
    Vector2 GetWayToIt(OwnPoint from) const;

    // Footing.cpp
    void ApplyPose(const PoseString& pose);
    void ShowFace();
    void StandInCabin();
    void StandInRooms();
    void GatherRooms(const FloatRect& area, std::vector<RoomWithOffset>& rooms) const;
    void SetSlopes(const Door* floor);
    void EmergencyEscape();
    void RememberStance();
    void Bump(bool isRight);
    bool IsFitting(Vector2 delta, int32_t metaRoom) const;
    StanceFrame GetStance(Vector2 delta) const;

    // Placement.cpp
    void SettleBody();
    void FindLowerFoot();
    int32_t GetMetaRoomAround(Vector2 place) const;
    bool FindSafePlace(Vector2 delta, int32_t metaRoom);

    // SkeletalPhysics.cpp
    template <typename Walls>
    bool Fall(Walls walls, Vector2& impact);
    void TellCollision(Vector2 impact);

    // SkeletalUpdate.cpp, DirectControl.cpp, Approach.cpp
    void StepBody();
    void StepAnimation();
    void UpdateSurroundings();
    bool IsHeldByPointer() const;
    void WalkByItself();
    void WalkToMouse();
    void WalkBy(float distance);
    int32_t FindSmellDirection(const Room& room, int32_t smell, bool up) const;

    std::unique_ptr<Body> body;
    std::unique_ptr<CreatureHead> head;
    std::unique_ptr<Limb> leftLeg;
    std::unique_ptr<Limb> rightLeg;
    std::unique_ptr<Limb> leftArm;
    std::unique_ptr<Limb> rightArm;
    std::unique_ptr<Limb> tail;

    // Where it stands, and its outline in the world.
    Facing facing = Facing::West;
    Foot downFoot = RightFootDown;
    Vector2 downFootPoint = Unplaced;
    Vector2 upFootPoint = Unplaced;
    Vector2 prevUpFootPoint = Unplaced;  // after the last step
    float prevBoxTop = Unplaced.y;
    FloatRect box = {Unplaced.x, Unplaced.y, Unplaced.x, Unplaced.y};
    std::array<Vector2, 6> extremities;
    Vector2 reach;

    PoseString currentPose;
    PoseString targetPose;
    AnimationString animationString{};
    int32_t animationCursor = 0;  // at the number of the pose that it shows
    bool animationHeld = false;
    bool animationLocked = false;  // the user holds its hand
    bool directControl = false;    // the same, but for the speed of its steps
    std::array<PoseString, PoseCount> poseTable;
    std::array<AnimationString, GaitCount> gaitTable;

    uint8_t facialExpression = 0;
    uint8_t earPlace = 0;
    int32_t eyesOpen = 1;

    // Loci.
    float musclesLocus = 0;
    float upSlope = 0;
    float downSlope = 0;
    std::array<float, GaitCount> gaitLoci{};

    // Looks.
    PartGenes genes;
    std::array<int32_t, PartCount> variantOverrides;  // -1 for none, as the next one
    std::array<int32_t, PartCount> tintOverrides;
    std::unique_ptr<CreatureGallery> creatureGallery;  // of the body as it is
    Growth growth;                                     // of the body for this stage of life
    Growth nextGrowth;                                 // of the one for the next stage
    bool skeletonBuilt = false;
    TintManager tint;
    int32_t plane = 100;
    bool isCameraShy = false;
    AppliedShader shader;

    // The parts in the order in which they are drawn, by the facings of body and head.
    std::array<std::array<PlotOrder, 4>, 4> plotOrders{};
    Facing headFacing = Facing::West;
    struct Plotted {
        bool operator==(const Plotted&) const = default;
        Facing facing;
        Facing headFacing;
        int32_t plane;
        bool isCameraShy;
    };
    std::optional<Plotted> plotted;  // as the order was last applied

    uint32_t nextEscapeTick = 0;
    bool hasReportedTightness = false;
    bool spareFlag = false;  // these are only kept
    int32_t spareValue = 0;
};

template <typename Visit>
void SkeletalCreature::ForEachChain(Visit visit) const {
    for (Limb* const chain :
         {static_cast<Limb*>(head.get()), leftLeg.get(), rightLeg.get(), leftArm.get(), rightArm.get(), tail.get()})
        if (chain) visit(*chain);
}

// In the order of their numbers.
template <typename Visit>
void SkeletalCreature::ForEachPart(Visit visit) const {
    for (int32_t part = 0; part < PartCount; ++part)
        if (BodyPart* const found = GetBodyPart(part)) visit(*found);
}
