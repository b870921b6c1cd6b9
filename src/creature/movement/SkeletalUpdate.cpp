/*
 * Runs a creature's tick: the agent's own update, the faculties, then the body, with a look at
 * belly and breathing on every fourth tick. The creature may be gone after a stage, so a handle
 * taken at the start is asked again before the next one.
 */
#include "agents/Agent.h"
#include "common/AuthorSettings.h"
#include "common/Numbers.h"
#include "creature/body/SkeletalCreature.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/faculties/LifeFaculty.h"
#include "world/map/Map.h"
#include "world/World.h"

void SkeletalCreature::Update() {
    const AgentHandle self = selfHandle;
    Agent::Update();
    if (!self.IsValid()) return;
    UpdateFaculties();
    if (!self.IsValid() || unplaced || !body) return;
    try {
        StepBody();
        if (self.IsValid() && animationLocked) WalkToMouse();
        // The cast keeps the remainder between 0 and 3 even for a negative count; updatePhase says
        // which of four ticks is this creature's.
        if (self.IsValid() && uint32_t(updateCount) % 4 == updatePhase && !GetLifeFaculty().IsDead())
            UpdateSurroundings();
    } catch (const std::exception& error) {
        ReportError(error, "SkeletalCreature::Update");
    }
}

// On every second tick, unless there is a hurry.
void SkeletalCreature::StepBody() {
    if (!theAuthorSettings.mySkeletonUpdateDoubleSpeed && updateCount % 2 != 0 && !directControl) return;
    if (resting && movementStatus != Floating && movementStatus != Carried)
        StepAnimation();
    else
        ShowFace();
}

void SkeletalCreature::StepAnimation() {
    const AgentHandle self = selfHandle;
    musclesLocus = 0;
    ResolvePose();
    if (!self.IsValid()) return;
    if (GetAnimationCharacter() != 0 && IsPoseReached()) {
        // A pose takes three characters, and an R sends the cursor back to the start: with two
        // poses and an R it goes 0, 3, then 6, which becomes 0. At the end of the animation the
        // last target pose stays.
        if (!animationHeld) animationCursor += 3;
        if (GetAnimationCharacter() == 'R') animationCursor = 0;
        if (GetAnimationCharacter() != 0) targetPose = GetPoseAtCursor();
    }
    if (resting) PrepareNextBody();
}

void SkeletalCreature::UpdateSurroundings() {
    constexpr int32_t bellyChemical = 48;
    // A concentration of 0.4 gives 1.2 and so image set 1; 0.9 gives 2.7 and so 3.
    const int32_t belly = RoundToInteger(3 * GetBiochemistry().GetConcentration(bellyChemical));
    if (body->imageSet != belly) {
        body->imageSet = belly;
        body->SetDirection(facing);
    }

    // Can it breathe?
    constexpr int32_t firstWaterType = 8, lastWaterType = 9;
    const Vector2 nose = {float(head->position.x) + float(head->imageSize.width) / 2,
                          float(head->position.y) + float(head->imageSize.height) / 2};
    const Room* const room = theWorld->GetMap().GetRoom(FindRoomBehind(nose));
    // Only a room of type 8 or 9 gives 0. Where there is no room at all the locus is 1, as in air.
    bodyLocus = room && room->type >= firstWaterType && room->type <= lastWaterType ? 0.0f : 1.0f;
}
