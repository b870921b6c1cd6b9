/*
 * Checks how single image draws become batches of quads that can be sent off together. The tests
 * draw through one batcher and then read its recording: the quads in each batch, the corner
 * positions and texture places of the vertices, and the blocks that hold the tints. The recording
 * grows until Clear() empties it, so later checks in a test count the earlier draws too.
 */
#include "display/gpu/DrawBatcher.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "display/images/TintManager.h"

namespace {

using testing::ElementsAre;

// Nothing here looks into a texture.
TextureView MakeView(uintptr_t number, const FloatRect& area = {0, 0, 1, 1}) {
    TextureView view;
    view.texture = reinterpret_cast<SDL_GPUTexture*>(number);
    view.size = {64, 64};
    view.area = area;
    return view;
}

class DrawBatcherTest : public testing::Test {
  protected:
    std::vector<uint32_t> GetQuadCounts() const {
        std::vector<uint32_t> counts;
        for (const auto& entry : batcher.GetRecording().batches) counts.push_back(entry.quadCount);
        return counts;
    }
    Vector2 GetCorner(size_t vertex) const { return batcher.GetRecording().vertices[vertex].position; }

    DrawBatcher batcher;
};

TEST_F(DrawBatcherTest, JoinsNeighboursThatAreDrawnAlike) {
    const TextureView page = MakeView(1);
    for (int32_t i = 0; i < 5000; ++i) {
        const auto place = float(i);
        // Place, colour and angle differ for each quad and still start no new batch, so all 5000
        // end up in one.
        batcher.Draw(page, {.place = {place, 0, place + 1, 1}, .colour = uint32_t(i), .angle = i % 360});
    }
    batcher.Draw(page, {.blend = BlendMode::Add});
    batcher.Draw(MakeView(2), {});
    // A canvas that is changed and put back with no draw in between splits nothing: the draws of
    // texture 2 before and after share the batch of 2 quads.
    const DrawCanvas canvas = batcher.GetCanvas();
    batcher.SetCanvas({.scale = {2, 2}});
    batcher.SetCanvas(canvas);
    batcher.Draw(MakeView(2), {});
    batcher.SetCanvas({.scale = {2, 2}});
    batcher.Draw(MakeView(2), {});
    // A view without a texture adds no quad, so the last batch stays at 1.
    batcher.Draw({}, {});
    EXPECT_THAT(GetQuadCounts(), ElementsAre(5000, 1, 2, 1));
    EXPECT_TRUE(batcher.DrawsIntoWindow());
    batcher.Clear();
    EXPECT_TRUE(batcher.IsEmpty());
}

TEST_F(DrawBatcherTest, PlacesTheCornersOfAnImage) {
    const TextureView view = MakeView(1, {0.25f, 0, 0.5f, 1});
    batcher.Draw(view, {.place = {0, 0, 40, 20}, .angle = 90});
    // The centre is (20, 10). The top left corner lies (-20, -10) from it, which a quarter turn
    // makes (10, -20), hence (30, -10).
    const Vector2 turned[] = {{30, -10}, {30, 30}, {10, -10}, {10, 30}};
    for (size_t i = 0; i < 4; ++i) {
        EXPECT_NEAR(GetCorner(i).x, turned[i].x, 0.001);
        EXPECT_NEAR(GetCorner(i).y, turned[i].y, 0.001);
    }

    batcher.Clear();
    // A bleed of half the width moves the left edge from 100 to 80. Mirrored, that edge shows the
    // area's right side, 0.5, and goes on by half of the area's width: 0.5 + 0.125 = 0.625.
    batcher.Draw(view, {.place = {100, 0, 140, 20}, .mirror = true, .bleed = {0.5f, 0, 0, 0}});
    const BatchVertex& corner = batcher.GetRecording().vertices[0];
    EXPECT_EQ(corner.position, (Vector2{80, 0}));
    EXPECT_FLOAT_EQ(corner.place.x, 0.625f) << "beyond the right edge, for it is mirrored";
    EXPECT_EQ(corner.area, (FloatRect{0.25f, 0, 0.5f, 1}));
    EXPECT_EQ(GetCorner(1), (Vector2{140, 0}));
}

TEST_F(DrawBatcherTest, NumbersTheTints) {
    const auto draw = [this](int16_t red) {
        batcher.SetColourEffects({{red, 128, 128, 100, 160}});
        batcher.Draw(MakeView(1), {});
        return int32_t(batcher.GetRecording().vertices.back().tint);
    };
    // Number 0 means no tint, so a block numbers its tints from 1 to 31. The next new one opens a
    // second block, and with it a second batch.
    for (int16_t i = 0; i < 31; ++i) EXPECT_EQ(draw(i), i + 1);
    EXPECT_EQ(draw(4), 5);
    EXPECT_EQ(GetQuadCounts().size(), 1u);
    EXPECT_EQ(draw(200), 1) << "in a block of its own";
    EXPECT_EQ(GetQuadCounts().size(), 2u);
    // The values count from 128: 200 - 128 = 72, 128 - 100 = 28 and 160 - 128 = 32. The weights 99
    // and 95 are what 28 and 32 leave of 127.
    EXPECT_EQ(batcher.GetRecording().tintBlocks[1].offsets[1], (Float4{72, 0, 0, 1}));
    EXPECT_EQ(batcher.GetRecording().tintBlocks[1].weights[1], (Float4{28, 99, 32, 95}));
    batcher.SetColourEffects({});
    batcher.Draw(MakeView(1), {});
    EXPECT_EQ(batcher.GetRecording().vertices.back().tint, 0);
}

}  // namespace
