#include "display/gpu/GPUDisplayEngine.h"

#include "tests/display/GPUTest.h"

namespace {

class GPUDisplayEngineTest : public GPUTest {};

TEST_F(GPUDisplayEngineTest, DrawsASprite) {
    auto& engine = Start<GPUDisplayEngine>();
    std::cout << startLines;
    const auto image = MakeImage({"rg", "by"});
    EXPECT_EQ(DrawLetters({4, 3}, [&] { engine.DrawSprite({1, 1}, *image); }), (Rows{"kkkk", "krgk", "kbyk"}));
    ResizeWindow({8, 6});
    TestView view([&] { engine.DrawSprite({1, 1}, *image); });
    for (int i = 0; i < 5; ++i) {
        engine.RenderView(view, false, nullptr);
        std::cout << engine.GetPresentedFrameCount() << "\n";
    }
    ExpectWindow({"kkkkkkkk", "krgkkkkk", "kbykkkkk", "kkkkkkkk", "kkkkkkkk", "kkkkkkkk"});
}

}  // namespace
