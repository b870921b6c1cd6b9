#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "agents/AgentFacultyInterface.h"
#include "agents/MotionRecord.h"
#include "agents/Ports.h"
#include "common/Geometry.h"
#include "display/engine/ShaderParameters.h"
#include "script/values/VelocityVariable.h"
#include "script/values/ZELKVar.h"

class AgentSpatialIndex;
class Camera;
class EntityImage;
class FilePath;
class Gallery;
class TintManager;
class InvalidAgentHandle;
class ZELKMachine;
struct LineStyle;
struct Message;
struct TintAmounts;

// How a creature in view makes the music sound. All from 0 to 1.
struct MusicInfluence {
    float mood;
    float threat;
    float health;
};

// Whatever lives in the world. It has a place and a size, an image or several, script machines that run its event
// scripts, and variables for them.
//
// Scripts read and set most of the fields directly; where more must follow, an operation stands beside them. The world
// holds its agents by handles: MakeGarbage takes one out of the world, the last handle destroys it.
//
// Operations with a part number are about one part of a compound agent; agents with a single image ignore it. Nothing
// happens to a part that does not exist, and it answers as an agent without image does.
class Agent : public AgentIdentity, public AgentFacultyInterface {
  public:
    static constexpr int32_t VariableCount = 100;
    using NamedVariables = std::map<ZELKVar, ZELKVar, ZELKVar::KeyOrder>;

    // Never throws: what went wrong is left in constructionError, and the kind flags are 0.
    Agent();
    ~Agent() override;

    const char* GetClassName() const override { return "Agent"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // Takes the agent out of the world, for good. The object stays until nobody holds it.
    virtual void MakeGarbage();
    // Parts from whatever carries it, is carried by it, floats with it or is wired to it.
    virtual void DetachLinks();
    // After a saved world has been read, with all its agents.
    virtual void FinishReading() {}
    // One tick.
    virtual void Update();
    // One that a script has frozen does nothing by itself. But it goes with its carrier, and is heard, smelt and wired
    // where it is.
    void UpdateFrozen();
    static int32_t GetLiveAgentCount() { return liveAgentCount; }

    // --- Identity ---

    AgentHandle GetSelfHandle() const final { return selfHandle; }
    const Classifier& GetClassifier() const final { return classifier; }
    int32_t GetFamily() const final { return classifier.Family(); }
    int32_t GetGenus() const final { return classifier.Genus(); }
    int32_t GetSpecies() const { return classifier.Species(); }
    int32_t GetCategory() const final { return category; }
    uint32_t TestAttributes(uint32_t mask) const final { return attributes & mask; }
    // With all that follows from a change. False when the agent suffers collisions from now on and does not fit where
    // it is; the attributes stay set.
    virtual bool SetAttributes(uint32_t newAttributes);
    GenomeSlots& GetGenomeSlots() final;

    // --- Messages and scripts ---

    // The script that is installed for exactly this kind and event, or for the next more general kind. It runs its
    // first step at once. Errors in it are reported here, not thrown.
    ScriptResult ExecuteScript(const Classifier& script, const ZELKVar& sender, const ZELKVar& first,
                               const ZELKVar& second);
    ScriptResult ExecuteScriptForEvent(int32_t event, const ZELKVar& sender, const ZELKVar& first,
                                       const ZELKVar& second);
    ScriptResult ExecuteScriptFromAgent(const Classifier& script, const AgentHandle& sender, const ZELKVar& first,
                                        const ZELKVar& second) final;
    ScriptResult ExecuteScriptForEventFromAgent(int32_t event, const AgentHandle& sender, const ZELKVar& first,
                                                const ZELKVar& second) final;
    // Runs the agent's own script for the event on a machine of its own, while the script that calls waits. Throws when
    // such calls are nested too deeply.
    void CallScript(int32_t event, const ZELKVar& first, const ZELKVar& second);
    void StopAllScripts() final;
    bool IsRunningScript() const final;
    // The one that runs now. There is always one.
    ZELKMachine& GetMachine() const { return *machineStack.back(); }
    // Logs the error, and asks the user what to do with the agent.
    void HandleRunError(const BasicException& error);

    // What the world delivers. Permissions of creatures were tested before.
    virtual void HandleActivate1(const Message& message);
    virtual void HandleActivate2(const Message& message);
    virtual void HandleDeactivate(const Message& message);
    virtual void HandleHit(const Message& message);
    virtual void HandlePickup(const Message& message);
    virtual void HandleDrop(const Message& message);
    virtual void HandleEat(const Message& message);
    virtual void HandleHoldHands(const Message&) {}
    virtual void HandleStopHoldHands(const Message&) {}
    // For the agent's parts too: see MessageNumber::FirstForParts.
    virtual void HandleOther(const Message& message);
    // Every other number is that of a script.
    void HandleMessage(const Message& message);

    // Steps through the names of the named variables in their order, from the empty text on and back to it.
    void NextVariableName(ZELKVar& name) const;
    // Agents serve as names, too. One that has died is no name any more, though its variable is still there.
    bool IsFoundByName(const NamedVariables::value_type& variable) const;

    // --- Place and size ---

    OwnPoint GetPosition() const final { return position; }
    float GetWidth() const final { return width; }
    float GetHeight() const final { return height; }
    OwnPoint GetCentre() const final { return Vector2{position.x + width / 2, position.y + height / 2}; }
    OwnPoint GetFootPoint() const override { return Vector2{position.x + width / 2, position.y + height}; }
    void SetWidth(float newWidth);
    void SetHeight(float newHeight);
    // The solid part of the agent, from its position on. An empty one follows the agent's size.
    void SetCoreRectangle(const FloatRect& rectangle);

    virtual void MoveTo(Vector2 newPosition);
    void MoveCoreTo(Vector2 newPosition) { MoveTo(newPosition - Vector2{coreRectangle.left, coreRectangle.top}); }
    // For a floating agent, the offset from what it floats with changes.
    virtual void MoveRelative(Vector2 delta);
    virtual void MoveBy(Vector2 delta);
    // Moves the agent with all that it carries and that floats with it.
    void Displace(Vector2 delta);
    // The same as part of a longer move: every agent moves once in a pass, however they carry and follow one another.
    void MoveAsDependent(Vector2 delta, uint32_t pass);
    virtual void MoveDependents(Vector2 delta, uint32_t pass);
    // Those that it carries or that float with it go where they belong, and theirs after them.
    virtual void PlaceDependents(uint32_t pass);
    static uint32_t StartMovePass() { return ++lastPass; }
    // Places a floating agent by its offset.
    virtual void UpdateFloatingPosition();
    // The same, with all that hangs on it.
    void FollowView();
    // Into the range of x values of a metaroom that wraps.
    void ShiftIntoWrapRange(int32_t metaRoomId);

    // May the agent stand there? Without force, one that does not suffer collisions may stand anywhere.
    virtual bool TestPosition(Vector2 place, bool force) const;
    virtual bool TestMoveBy(Vector2 delta, bool force) const { return TestPosition(position + delta, force); }
    virtual bool TestCurrentPosition(bool force) const { return TestPosition(position, force); }
    virtual bool IsInRoomSystem() const;
    // To the next wall on the left (0), right (1), above (2) or below (3); the largest float when none is within range.
    virtual float GetObstacleDistance(int32_t direction) const;
    // The nearest place where it fits; false when there is none.
    virtual bool MoveToSafePlace(Vector2 place);
    virtual bool MoveToSafePlaceNearby();

    // Agents meet where the user sees them meet, also across the seam of a metaroom that wraps. The rectangle lies in
    // the world.
    bool OverlapsRect(const FloatRect& rectangle) const;
    bool Touches(const AgentHandle& other) const;
    // The point is one of the agent's own: see MapFrom. With precise, or when the agent always asks for it, only where
    // its image is opaque.
    virtual bool HitTest(OwnPoint point, bool precise) const;
    Port* FindPortAt(OwnPoint point, bool& isInput) const;

    // Brings the motion record up to where the agent is and how it moves now.
    void UpdatePresence();
    // From outside: one that turns goes by the speeds along its facing, and would soon forget any other.
    void SetInMotion(Vector2 newVelocity);

    // --- Where it is seen ---
    //
    // Positions look like places in the world, but those of agents in front of it (see GetDrawingLayer) are none: they
    // keep their distance from the corner of the main view, in pixels of their own layer, which has another scale as
    // soon as the user zooms. And what an agent at the seam of a metaroom takes along lies beyond the metaroom. So
    // positions of two agents do not compare by themselves, nor do those of an agent and a place. These bring them
    // together: "own" points count as the agent's position does, those of the view are in pixels of the world, from its
    // corner on and beyond the seam.

    // -1 for none. What floats on the screen is in the metaroom that the main view shows.
    int32_t GetMetaRoom() const;
    int32_t GetRoom() const final;
    // The room behind an own point; -1 for none.
    int32_t FindRoomBehind(OwnPoint point) const;
    // The place in the world that is seen behind an own point or area.
    Vector2 MapToWorld(OwnPoint point) const;
    FloatRect MapToWorld(const FloatRect& area) const;
    Vector2 GetCentreInWorld() const;
    FloatRect GetAreaInWorld() const;
    // An own point of the other agent, as this one has it.
    OwnPoint MapFrom(const Agent& other, OwnPoint point) const;
    // Of all places in the world that a point stands for, the one nearest to the agent.
    OwnPoint WrapPointToAgent(Vector2 point) const;
    Vector2 GetWayTo(const Agent& other, OwnPoint from, OwnPoint to) const final;
    // An own point as scripts are told it. In a metaroom that wraps it is folded there together with the centre, unless
    // the agent floats on the screen.
    Vector2 GetPlaceForScripts(OwnPoint point) const;
    Vector2 MapToView(OwnPoint point) const { return MapToView(point, GetSeenLayer()); }
    FloatRect MapToView(const FloatRect& area) const { return MapToView(area, GetSeenLayer()); }
    OwnPoint MapFromView(Vector2 point) const;
    // The layer on which it is drawn: 0 for the world.
    int32_t GetSeenLayer() const;
    // In a metaroom that wraps, what floats has its position there, and is seen this much farther right.
    float GetSeamShift() const;
    // From the corner of the main view, for one in front of the world that hangs on nobody else.
    virtual Vector2 GetPlaceOnScreen() const { return floatOffset; }
    virtual bool IsOnScreen() const;
    // Takes the main view to the agent.
    void BringIntoView() const;

    // --- Carrying and floating ---

    MovementStatus GetMovementStatus() const final { return movementStatus; }
    void SetMovementStatus(MovementStatus status);
    bool IsResting() const final { return resting; }
    AgentHandle GetCarrier() const final { return carrier; }
    AgentHandle GetCarried() const override { return carried; }
    // The first closed vehicle up the chain of carriers; null for none.
    AgentHandle FindEnclosingVehicle() const;

    // These run scripts of both agents: either may be gone afterwards.
    virtual bool CanCarry(const AgentHandle& agent);
    virtual void PickUp(const AgentHandle& agent);
    virtual void Drop(const AgentHandle& agent);
    bool RequestDrop(const AgentHandle& sender, const ZELKVar& first, const ZELKVar& second, bool force) final;
    // What the agent lets go flies on like this.
    virtual Vector2 GetThrowVelocity() const { return {}; }
    // To where its carrier holds it now.
    void MoveCarried();
    // The same for one that floats with another agent. False when it is there already.
    bool CatchUp();
    // Stops floating with another agent.
    void LeaveFloatRelation();
    // Where the offset of a floating agent leads; the offset that leads to a place. In a wrapping metaroom that is the
    // one of its copies that the window shows.
    Vector2 GetFloatingPlace() const;
    void SetFloatingPlace(Vector2 place);

    // Where the agent holds what it carries, and where it is held itself (from its position). Pose -1 is the current
    // one.
    virtual Vector2 GetCarryPoint(int32_t pose, bool isRelative) const;
    virtual Vector2 GetPickUpPoint(int32_t pose) const;
    // The plane for what it carries; -1 leaves its own.
    virtual int32_t GetCarriedPlane() const;
    // Whether the vehicle's cabin takes in what is let go where the agent is.
    virtual bool HasRoomFor(const Agent& /*agent*/) const { return false; }
    // The cabin of a vehicle, in the world, and the room that its passengers are in: -1 for the one around them.
    virtual FloatRect GetCabin() const { return {}; }
    virtual int32_t GetCabinRoom() const { return -1; }
    // Creatures keep their pose while they are in a restricted cabin.
    virtual void HoldPose(bool /*isHeld*/) {}
    // Where a creature has the hand that it gives to the pointer.
    virtual OwnPoint GetHandPoint() const { return GetCentre(); }
    // One unset point of each sort for every image of the agent.
    void AddDefaultHandlePoints();

    // 0 is drawn with the world, 1 and more in front of it.
    virtual int32_t GetDrawingLayer() const;
    virtual void SetDrawingLayer(int32_t layer);
    virtual void UpdateDependentLayers();
    // Finds the layer anew, for the agent and all that hangs on it.
    void RefreshDrawingLayer();
    // Keeps the agent where it was seen when it has changed between the world and the screen.
    struct SeenPlace {
        int32_t layer;
        Vector2 centre;  // in the view
    };
    SeenPlace GetSeenPlace() const { return {drawingLayer, MapToView(GetCentre())}; }
    void StaySeenAt(const SeenPlace& before);

    // --- Physics ---

    void SetFriction(int32_t percent) {
        friction = percent;
        frictionFactor = float(percent) / -100 + 1;
    }
    void SetElasticity(int32_t percent) {
        elasticity = percent;
        elasticityFactor = float(percent) / 100;
    }
    void SetAerodynamics(int32_t percent) {
        aerodynamics = percent;
        aerodynamicFactor = float(percent) / -100 + 1;
    }

    // --- Senses, smells and sounds ---

    float GetRange() const final { return range; }
    bool CanSee(const AgentHandle& other) const override;
    // What a creature attends to; null for other agents.
    virtual AgentHandle GetAttention() const { return {}; }
    // Of a creature that counts for the music; nothing for other agents.
    virtual std::optional<MusicInfluence> GetMusicInfluence() const { return {}; }
    float GetEmissionAmount() const final { return requestedEmission.amount; }
    int32_t GetEmittedProperty() const { return requestedEmission.property; }
    // From the next tick on; property -1 for none.
    void RequestEmission(int32_t property, float amount);
    // After all navigable properties were cleared: registers the agent's own with its room again.
    void RenewEmission();
    // Adds what the agent gives to its room, if that is an ordinary property.
    void EmitOnce() const;
    Voice& GetVoice() final;
    virtual void Speak(const std::string& text);
    void PlaySoundToken(uint32_t token, int32_t delay) final;
    // Volume and pan for the user's ears, in hundredths of a decibel; false when out of hearing.
    bool GetSoundPlacement(int32_t& volume, int32_t& pan) const;
    // One sound that follows the agent, and returns when it comes back within hearing.
    void PlayControlledSound(const std::string& name, bool isLooping);
    void StopControlledSound(bool fade);

    // --- Images ---
    //
    // FindImage and ChangeImages reach those of any agent but a creature's body. What needs no more stands in the words
    // of the scripts themselves. Of the rest, virtual is what some kind of agent does in its own way.

    static constexpr int32_t EveryPart = -1;       // for ChangeImages and shaders
    enum class Reach { Images, ImagesAndFronts };  // some parts draw in front of their image
    using ImageChange = std::function<void(EntityImage&)>;
    // Null when the part has none.
    virtual EntityImage* FindImage(int32_t part) const;
    virtual void ChangeImages(int32_t part, Reach reach, const ImageChange& change);
    // When another image has come to the front of its plane: what the part draws in front of it follows.
    void RaiseFronts(int32_t part);
    // Numbers without a part count too.
    virtual int32_t GetPartCount() const { return 1; }
    // That of part 0, or of a creature's body.
    virtual EntityImage* GetMainImage() const { return FindImage(0); }
    bool IsPartValid(int32_t part) const { return FindImage(part) || (part == 0 && GetMainImage()); }

    virtual void Show();
    virtual void Hide();
    bool IsShown() const;
    virtual void SetCameraShy(bool isShy);
    // That of a part with a view of the world; null for other parts.
    virtual Camera* GetPartCamera(int32_t /*part*/) const { return nullptr; }
    // The part whose view that is; -1 for none.
    virtual int32_t FindPartWithCamera(const Camera* /*camera*/) const { return -1; }

    bool ShowPose(int32_t pose, int32_t part) override;
    virtual int32_t GetPose(int32_t part) const;
    bool SetBase(int32_t base, int32_t part);
    int32_t GetBase(int32_t part) const;
    virtual int32_t GetAbsoluteBase(int32_t part) const;
    // Poses; 255 begins them again, from the place that may follow it. False when one of them does not exist.
    virtual bool SetAnimation(std::span<const uint8_t> poses, int32_t part);
    virtual bool IsAnimationOver(int32_t part) const;
    Vector2 GetPartSize(int32_t part) const;

    // The plane of part 0 is that of the agent, those of other parts count from there. The stored plane is the one that
    // it returns to when nobody carries it any more.
    virtual int32_t GetPlane(int32_t part) const;
    virtual void SetPlane(int32_t plane, int32_t part);
    virtual int32_t GetStoredPlane() const { return storedPlane; }
    virtual void ApplyPlane(int32_t plane);

    void SetGallery(const FilePath& file, int32_t firstImage, int32_t part);
    std::string GetGalleryName(int32_t part) const;
    // Its file was read anew.
    void GalleryReloaded(Gallery& gallery);
    // False only when the file cannot be written: without such an image there is nothing to write.
    bool SaveImageAsBitmap(int32_t pose, const std::string& fileName, int32_t part) const;
    bool SaveImageAsPng(int32_t pose, const std::string& fileName, int32_t part) const;
    void SetBlock(int32_t blockWidth, int32_t blockHeight, int32_t part);

    // No tint takes the old one off. Tinting the current frame alone leaves the agent with that frame.
    virtual void Tint(TintManager* tint, int32_t part, bool currentFrameOnly);
    // Leaves the amounts as they are when there is no tint.
    virtual void GetTint(TintAmounts& amounts, int32_t part) const;
    // Back from pixels of its own to the shared ones.
    virtual void Unclone(int32_t part);
    // These are for agents with a single image, and do nothing to others. The copy has pixels of its own.
    bool CloneImage(bool currentFrameOnly);
    // For pose -1 the images themselves are scaled, once and for all.
    void ScaleOwnImage(int32_t pose, float factor);

    // An empty name takes the shader off.
    virtual void SetShader(const std::string& name, const ShaderParameters& parameters, int32_t part);
    virtual std::string GetShader(int32_t part) const;
    virtual void SetShaderBleed(const ShaderBleed& bleed, int32_t part);
    // The largest of the four sides.
    virtual int32_t GetShaderBleed(int32_t part) const;
    // The shader's file has changed.
    virtual void UpdateShaders();

    virtual void SetMirrored(bool isMirrored);
    virtual void SetFlipped(bool isFlipped);
    virtual void SetTransparencyAware(bool isAware, int32_t part);

    // Lines over the agent, in world coordinates.
    virtual void DrawLine(Point from, Point to, const LineStyle& style);
    virtual void ResetLines();
    void SetBoundingBox(bool isShown, uint8_t red, uint8_t green, uint8_t blue) final;

    // The message that a click at the point sends, -1 for none. Steps the cycle of clicks on.
    virtual int32_t GetClickMessage(Point point);

    // Does it hold anything that old versions of archives cannot?
    virtual bool NeedsExtendedFormat() const;

    // --- Fields, those of every tick first ---

    bool running = true;   // PAUS stops it: no updates, no messages
    bool halted = false;   // killed by its own script; the agent manager takes it out of the world
    bool unplaced = true;  // until the first move or pick-up there are no physics and no collisions
    bool resting = false;  // lies still until something moves it
    bool onFloor = true;   // touched a floor in the last tick
    bool hasDebugLines = false;
    bool hasMessages = false;           // one from it or to it was queued: see World::ForgetMessages
    bool windowResizedPending = false;  // the event waits until the agent can take it
    bool mirrored = false;
    bool flipped = false;
    bool preciseHit = true;  // clicks on transparent pixels miss
    MovementStatus movementStatus = Autonomous;
    uint32_t attributes = 0;
    uint32_t permissions = 0;
    uint32_t inputMask = 0;  // the kinds of raw input that its scripts want
    int32_t updateCount = 0;
    int32_t timerCounter = 0;
    int32_t timerRate = 0;  // ticks from one timer event to the next; 0 for none
    Vector2 position = {-9876, -9876};
    float width = 0;
    float height = 0;
    float previousWidth = -1;
    float previousHeight = -1;
    Vector2 velocity;  // in pixels a tick
    float range = 500;

    // The core follows position and size: see SetCoreRectangle, MoveTo, SetWidth and SetHeight.
    Vector2 corePosition;
    float coreWidth = 0;
    float coreHeight = 0;
    FloatRect coreRectangle;  // from the position; all 0 for the whole agent
    bool showsCore = false;
    bool showsBoundingBox = false;
    std::array<uint8_t, 3> boundingBoxColour{};

    int32_t permeability = 50;  // 1 to 100
    float gravity = 0.3f;       // in pixels a tick, every tick
    int32_t friction = 100;     // these three in percent: see SetFriction and its like
    int32_t elasticity = 100;
    int32_t aerodynamics = 0;
    float frictionFactor = 0;
    float elasticityFactor = 1;
    float aerodynamicFactor = 1;
    int32_t lastWall = -1;  // the side of the last collision, as for GetObstacleDistance
    VelocityVariable velocityX{velocity.x, resting};
    VelocityVariable velocityY{velocity.y, resting};
    MotionRecord motion;

    AgentHandle carrier;  // or the vehicle that it is in
    AgentHandle carried;
    bool held = false;              // by the pointer, in a fixed pose
    bool floatsWithCamera = false;  // is on the main camera's list
    int32_t drawingLayer = 0;
    Vector2 floatOffset = {-9876, -9876};
    AgentHandle floatTarget;                   // null: it floats with the main camera
    std::vector<AgentHandle> floatDependents;  // whose float target this agent is
    uint32_t lastMovePass = 0;                 // see MoveAsDependent

    // By pose; (-1, -1) where none is set.
    std::vector<Vector2> pickUpPoints;
    std::vector<Vector2> carryPoints;

    std::unique_ptr<EntityImage> image;  // null for agents that are made of parts
    int32_t storedPlane = 0;

    AgentHandle selfHandle;  // until it leaves the world
    int32_t category = -1;
    int32_t derivedCategory = -2;  // found from the classifier by the senses of creatures; -2 before that

    // CLAC, and the cycle of CLIK: -1 when it is off.
    int32_t clickAction = 0;
    int32_t clickIndex = -1;
    std::array<int32_t, 3> clickMessages{};

    // What the agent gives to its room. Navigable properties are registered there, others are added every tick.
    struct Emission {
        int32_t property = -1;
        float amount = 0;
        bool isRegistered = false;
    };
    enum class EmissionState : int32_t { Idle = 0, Emitting = 1, ChangeRequested = 2 };
    Emission requestedEmission;
    Emission appliedEmission;
    int32_t appliedEmissionRoom = -1;
    uint64_t appliedRoomSerial = 0;  // of the room itself: another one may have got its number
    EmissionState emissionState = EmissionState::Idle;

    // The controlled sound, and how all its sounds carry.
    int32_t soundHandle = -1;
    bool soundLoops = false;
    std::string soundName;
    uint64_t soundStartTime = 0;               // in milliseconds
    int32_t soundAttenuation = 0;              // VOLU, -10000 to 0
    float soundRangeMultiple = 1;              // SNDR
    int32_t threat = 0;                        // THRT, 0 to 255: the agent manager keeps a list of those that are not 0
    std::unique_ptr<Voice> voice;              // made when first asked for: few agents speak
    std::unique_ptr<GenomeSlots> genomeSlots;  // likewise

    // The last machine of the stack is the current one; CALL adds others, taken from the pool and returned to it.
    std::vector<std::unique_ptr<ZELKMachine>> machineStack;
    std::vector<std::unique_ptr<ZELKMachine>> machinePool;
    PortBundle ports;
    NamedVariables namedVariables;
    std::array<ZELKVar, VariableCount> variables;  // OV00 to OV99

    int32_t linePhase = 0;  // of the dashes of its wires
    uint64_t profileTime = 0;
    int32_t profileCount = 0;
    std::string constructionError;
    bool kept = false;  // stored with the agent, and used nowhere

  protected:
    // The steps of Update, in their order.
    void UpdateControlledSound();
    void Move();
    void AdvanceRotation();
    // The image that shows the facing.
    void ShowFacing();
    virtual void MoveFree();
    void MoveFloating();
    virtual void MoveInCabin();
    // The position is that of the beginning of the tick.
    void CollideWithPresences(Vector2 start);
    void EmitProperty();
    // One whose picture has grown beyond its room would stick there.
    void TestChangedSize();
    void RunInputScripts();
    void TestConnections();
    // Of a frozen agent: nothing runs down and nothing snaps.
    void RefreshWires();
    void DrawDebugMarks();
    void RunScripts();

    // For the kinds of agents.
    // A line in the world. It lasts until the next tick.
    void DrawMark(Vector2 from, Vector2 to, const LineStyle& style);
    // The size of the main image, as it is now.
    void TakeImageSize();
    bool IsImageOnScreen(const EntityImage& image) const;
    // For what the agent carries. The plane -1 leaves it where it is.
    static void ApplyPlaneTo(const AgentHandle& passenger, int32_t plane);

  private:
    friend AgentSpatialIndex;

    // Scripts. A stack of machines never holds more than the agent's own and nine for calls.
    static constexpr size_t MostMachines = 10;
    // Lets the current machine run, and deals with the errors of its script.
    void RunScript(int32_t quanta);
    // The agent's own answer to an agent that is not there; false when it has none.
    bool ExecuteExceptionScript(const InvalidAgentHandle& error);
    // A machine whose called script has ended goes back to the pool.
    void ReturnFinishedMachine();
    // Creatures ask only for what the agent permits: it should have a script for that.
    void ExecuteScriptForRequest(int32_t event, const Message& message, const char* request);
    bool MayBePickedUpBy(const AgentHandle& picker) const;
    std::string DescribeRunError(const BasicException& error) const;
    void Halt();

    // The greedy vehicle into whose cabin the agent would fall; null for none.
    AgentHandle FindReceivingVehicle() const;
    void LayDown(Agent& passenger) const;
    // Of all parts, the first one whose image passes test(const EntityImage&); null for none.
    template <typename Test>
    const EntityImage* FindFirstImage(Test test) const;
    void ResumeControlledSound(int32_t volume, int32_t pan);
    // The pointer has scripts for each kind of agent.
    void RunPointerScript(const Agent& passenger, int32_t event);
    float GetReachTo(const Agent& other) const;
    std::optional<Vector2> FindOverlap(Agent& other) const;
    void CollideWith(Agent& other, Vector2 way);
    // The last one in the chain of those that it is carried by, rides in or floats with: itself when it is free.
    const Agent& FindBearer() const;
    // By its own place alone.
    int32_t FindMetaRoomAround() const;
    // Without regard to the room that a vehicle's cabin counts as.
    int32_t FindRoomAround() const;
    // Of all places in its metaroom that are the same, the one nearest to the agent.
    Vector2 FindNearestCopy(Vector2 point) const;
    Vector2 MapToView(OwnPoint point, int32_t layer) const;
    FloatRect MapToView(const FloatRect& area, int32_t layer) const;
    static float GetScaleInView(int32_t layer);
    int32_t GetMetaRoomOfCore(Vector2 place) const;
    bool MoveCoreToSafePlace(Vector2 place, int32_t metaRoom);
    // Null when none is set for the pose.
    const Vector2* FindHandlePoint(const std::vector<Vector2>& points, int32_t pose) const;
    // Whether this is the other agent, or is carried by it, directly or through others. A chain without end counts.
    bool HangsOn(const Agent& other) const;
    InputPort::Wire FindWire(const InputPort& port) const;
    void DrawWire(InputPort& port, bool isStretched);
    // Takes back what the agent has registered with a room.
    void RevokeEmission();

    // AgentArchive.cpp: what is stored, and what of it is more than a field.
    template <typename Self, typename Walk>
    static void ListFields(Self& agent, Walk& walk);
    void WriteGarbageMark(QuillarksArchive& archive) const;
    void ReadGarbageMark(QuillarksArchive& archive);
    void WriteEmission(QuillarksArchive& archive) const;
    void ReadEmission(QuillarksArchive& archive);
    bool EmitsNewProperty() const;
    void WriteScripts(QuillarksArchive& archive) const;
    void ReadScripts(QuillarksArchive& archive);
    void ReadMachines(QuillarksArchive& archive);
    bool HoldsNewValues() const;
    void WriteNature(QuillarksArchive& archive) const;
    void ReadNature(QuillarksArchive& archive);
    void WriteSoundName(QuillarksArchive& archive) const;
    void ReadSoundName(QuillarksArchive& archive);
    bool HasLongSoundName() const;

    // The room of the centre, as long as neither the centre nor the map changes. Stamp 0 asks for a new search.
    struct RoomCache {
        uint32_t stamp = 0;
        int32_t room = -1;
        Vector2 centre;
    };
    mutable RoomCache roomCache;

    // Where the spatial index keeps the agent.
    struct IndexEntry {
        uint64_t serial = 0;  // in the order in which agents were added
        uint64_t cell = 0;
        int32_t slot = 0;
        bool isIndexed = false;
    };
    IndexEntry indexEntry;

    static inline int32_t liveAgentCount = 0;
    static inline uint32_t lastPass = 0;
};
