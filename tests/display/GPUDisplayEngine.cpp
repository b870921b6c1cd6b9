#include "display/gpu/GPUDisplayEngine.h"

#include "tests/display/GPUTest.h"

namespace {

class GPUDisplayEngineTest : public GPUTest {};

TEST_F(GPUDisplayEngineTest, DrawsASprite) {
    auto& engine = Start<GPUDisplayEngine>();
    const auto image = MakeImage({"rg", "by"});
    EXPECT_EQ(DrawLetters({4, 3}, [&] { engine.DrawSprite({1, 1}, *image); }), (Rows{"kkkk", "krgk", "kbyk"}));
    ResizeWindow({8, 6});
    TestView view([&] { engine.DrawSprite({1, 1}, *image); });
    engine.RenderView(view, false, nullptr);
    ExpectWindow({"kkkkkkkk", "krgkkkkk", "kbykkkkk", "kkkkkkkk", "kkkkkkkk", "kkkkkkkk"});
}

}  // namespace
