#include <gmock/gmock.h>

#include "agents/kinds/PointerAgent.h"
#include "agents/kinds/Vehicle.h"
#include "app/input/InputQueue.h"
#include "display/entity/EntityImage.h"
#include "display/scene/Sprite.h"
#include "persistence/DirectoryManager.h"
#include "tests/display/CameraTest.h"

namespace {

// What is seen is touched and heard there, at every zoom and on both sides of a seam. The window has 400 x 300 pixels.
class AgentView : public CameraTest {
  protected:
    static constexpr int32_t Side = 20;

    AgentView() {
        game.Write("Images/hand.s16", MakeSpriteFile(1, {MakePlainImage(8, std::vector<uint16_t>(64, 5))}));
        game.Write("Images/box.s16", MakeSpriteFile(1, {MakePlainImage(Side, std::vector<uint16_t>(Side * Side, 5))}));
        game.Write("Images/cart.s16", MakeSpriteFile(1, {MakePlainImage(100, std::vector<uint16_t>(100 * 60, 5))}));
        DirectoryManager::ReadFromConfigurationFiles();
        // Right beside the one that wraps.
        EXPECT_TRUE(theWorld->GetMap().AddMetaRoom(3000, 2000, 1000, 600, "Plain", neighbour));
        EXPECT_TRUE(theWorld->GetMap().AddRoom(neighbour, 3000, 4000, 2000, 2000, 2600, 2600, neighbourRoom));
        pointer = GetAgentManager().CreatePointer();
        pointer.AsPointerAgent<PointerAgent>().hotspot = {};
    }
    ~AgentView() override {
        theInputQueue.PostMouseMove({});
        theInputQueue.Clear();
    }

    static Agent& AddBox() { return GetAgentManager().CreateSimpleAgent({2, 3, 5}, {"box", 1, 0, 10}).AsAgent(); }
    static Agent& AddCart() {
        const AgentHandle cart = GetAgentManager().CreateVehicle({2, 3, 6}, {"cart", 1, 0, 5});
        return cart.AsAgent();
    }
    void Scale(float zoom, float interfaceScale) {
        GetDisplayEngine().SetInterfaceScale(interfaceScale);
        camera.SetWorldZoom(zoom);
        camera.UpdateViewRect();
    }
    // In pixels of the window.
    bool IsUnderMouse(const Agent& agent, Vector2 place) const {
        const float zoom = GetDisplayEngine().GetZoom();
        theInputQueue.PostMouseMove({int32_t(place.x / zoom), int32_t(place.y / zoom)});
        theInputQueue.RefineMousePosition(place * (1 / zoom));
        pointer.Get()->UpdateFloatingPosition();
        return agent.HitTest(pointer.AsPointerAgent<PointerAgent>().GetHotspotFor(agent), false);
    }
    // Where the last frame has it, in pixels of the window.
    Vector2 Draw(const Agent& agent, float scale) {
        camera.Render(true, false);
        camera.GetSprite().DrawWorld();
        camera.GetSprite().DrawFloating();
        const Point place = agent.GetMainImage()->sprite->position;
        return {float(place.x) * scale, float(place.y) * scale};
    }

    int32_t neighbour = -1;
    int32_t neighbourRoom = -1;
    AgentHandle pointer;
};

TEST_F(AgentView, IsThatOfTheWindowForWhatFloats) {
    Agent& box = AddBox();
    box.SetAttributes(Agent::Floatable);
    for (const int32_t metaRoom : {plain, round}) {
        for (const int32_t corner : {0, 550, 990}) {
            for (const float zoom : {0.25f, 0.5f, 1.0f, 2.0f}) {
                for (const float scale : {0.5f, 1.0f, 2.0f}) {
                    Show(metaRoom, {corner + (metaRoom == round ? 2000 : 0), 2200});
                    Scale(zoom, scale);
                    // In a plain metaroom the window shows no more than that.
                    const float right = metaRoom == plain ? std::min(400.0f, 1000 * zoom) : 400;
                    const float bottom = std::min(300.0f, 600 * zoom);
                    for (const Vector2 place : {Vector2{4, 8}, {right - 60, bottom - 60}, {right + 400, 8}}) {
                        SCOPED_TRACE(testing::Message() << metaRoom << " from " << corner << ", x" << zoom << " x"
                                                        << scale << ": " << place.x << ", " << place.y);
                        box.floatOffset = place * (1 / scale);
                        box.UpdateFloatingPosition();
                        const bool isSeen = place.x < right;
                        EXPECT_EQ(box.IsOnScreen(), isSeen);
                        EXPECT_EQ(box.GetMetaRoom(), metaRoom);
                        int32_t volume = -1, pan = 0;
                        const bool isLoud = box.GetSoundPlacement(volume, pan) && volume == 0;
                        EXPECT_EQ(isLoud, isSeen);
                        if (!isSeen) continue;
                        const Vector2 drawn = Draw(box, scale);
                        EXPECT_NEAR(drawn.x, place.x, scale);
                        EXPECT_NEAR(drawn.y, place.y, scale);
                        const float middle = Side * scale / 2;
                        EXPECT_TRUE(IsUnderMouse(box, drawn + Vector2{middle, middle}));
                        EXPECT_FALSE(IsUnderMouse(box, drawn + Vector2{3 * middle + zoom, middle}));
                    }
                }
            }
        }
    }
}

// It hangs over the seam, into the metaroom next door.
TEST_F(AgentView, IsThatOfTheCartForPassengers) {
    Show(round, {2900, 2200});
    Agent& cart = AddCart();
    Agent& box = AddBox();
    cart.MoveTo({2945, 2300});
    box.MoveTo({2010, 2320});
    cart.PickUp(box.GetSelfHandle());
    EXPECT_EQ(box.position, (Vector2{3010, 2320})) << "where it was";
    EXPECT_EQ(box.GetMetaRoom(), round);
    EXPECT_NE(box.GetRoom(), neighbourRoom);
    EXPECT_GE(box.GetRoom(), 0);
    EXPECT_TRUE(box.IsOnScreen());
    EXPECT_EQ(Draw(box, 1), (Vector2{110, 120}));
    EXPECT_TRUE(IsUnderMouse(box, {120, 130}));

    Agent& friendOfIt = AddBox();
    friendOfIt.MoveTo({2050, 2320});
    EXPECT_TRUE(box.CanSee(friendOfIt.GetSelfHandle()) && friendOfIt.CanSee(box.GetSelfHandle()));
    EXPECT_EQ(box.GetWayAcross(friendOfIt, box.GetCentre().x, friendOfIt.GetCentre().x), 40);
    Show(neighbour, {3000, 2200});
    EXPECT_FALSE(box.IsOnScreen());
    cart.Drop(box.GetSelfHandle());
    EXPECT_EQ(box.position, (Vector2{2010, 2320}));
}

}  // namespace
