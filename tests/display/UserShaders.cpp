/*
 * Draws with shaders from pack files and compares the pixels as letters, where k is black and a
 * question mark is a colour without a letter. The check of the SPIR-V code is first tried alone,
 * on sound, spoilt and unsuitable code. The other tests share a fixture that writes its packs into
 * a game folder, has the directories read and only then starts the engine, which finds shaders
 * without regard to case. SetShader holds for the sprites that follow until ClearShader, and a
 * refused shader leaves them plain.
 */
#include "display/gpu/UserShaders.h"

#include <span>

#include "display/gpu/ShaderCheck.h"
#include "display/images/TintManager.h"
#include "display/scene/ShaderPacks.h"
#include "display/scene/Sprite.h"
#include "Greedy.h"
#include "Invert.h"
#include "Paint.h"
#include "tests/display/GPUTest.h"
#include "tests/display/ShaderPackBytes.h"
#include "tests/persistence/GameFolder.h"
#include "World.h"

namespace {

using testing::HasSubstr;

template <size_t wordCount>
std::string GetBytes(const uint32_t (&code)[wordCount]) {
    // The array comes by reference, so sizeof gives all its bytes and not the size of a pointer.
    return {reinterpret_cast<const char*>(code), sizeof code};
}

std::string FindFault(const std::string& code, uint32_t textureCount) {
    return FindShaderFault({reinterpret_cast<const uint8_t*>(code.data()), code.size()}, textureCount);
}

TEST(ShaderCheck, RefusesWhatWouldHarmTheDriver) {
    const std::string paint = GetBytes(Paint);
    std::string cut = paint.substr(0, paint.size() / 2);
    std::string damaged = paint;
    damaged[200] = '\x7f';
    std::string renamed = paint;
    // Spoils the name of the entry point, main becoming pain, without changing the length of the
    // code.
    renamed[renamed.find("main")] = 'p';
    // The number of textures is part of the case: Invert reads the scene as a second one, so the
    // same code passes with 2 and is refused with 1. The other format replaces the first four
    // bytes and keeps the length, so it cannot be refused for a length that is no multiple of
    // four.
    const struct {
        const char* name;
        std::string code;
        uint32_t textureCount;
        const char* fault;  // null: none
    } cases[] = {
        {"sound", paint, 1, nullptr},
        {"with the scene", GetBytes(Invert), 2, nullptr},
        {"empty", "", 1, "no SPIR-V code"},
        {"another format", "DXBC" + paint.substr(4), 1, "no SPIR-V code"},
        {"no whole words", paint + "x", 1, "no SPIR-V code"},
        {"cut off", cut, 1, ""},
        {"damaged", damaged, 1, ""},
        {"without a beginning", renamed, 1, "no fragment shader named main"},
        {"with a texture that it does not get", GetBytes(Invert), 1, "it reads data that it is not given"},
        {"with a buffer", GetBytes(Greedy), 1, "it needs something that is not offered"},
    };
    for (const auto& [name, code, textureCount, fault] : cases) {
        const std::string found = FindFault(code, textureCount);
        // A case without a fault text has to pass and each other one has to be refused; the text
        // must then be part of the message.
        EXPECT_EQ(found.empty(), fault == nullptr) << name << ": " << found;
        if (fault) {
            EXPECT_THAT(found, HasSubstr(fault)) << name;
        }
    }
}

class UserShadersTest : public GPUTest {
  protected:
    void SetUp() override {
        GPUTest::SetUp();
        // A skip in the base SetUp ends only that function, so this one has to return by itself
        // before it starts an engine.
        if (IsSkipped()) return;
        WriteShader("Paint", GetBytes(Paint), false);
        WriteShader("Invert", GetBytes(Invert), true);
        WriteShader("World", GetBytes(World), false);
        WriteShader("Broken", GetBytes(Greedy), false);
        ASSERT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
        // Loaded packs do not belong to the engine. Without this, those of an earlier test could
        // still be found under the same names.
        ClearShaderPacks();
        engine = &Start<GPUDisplayEngine>();
        ResizeWindow({6, 3});
    }
    void TearDown() override {
        GPUTest::TearDown();
        ClearShaderPacks();
    }
    void WriteShader(const std::string& name, const std::string& code, bool readsScene) {
        // Replaces a pack of the same name, which lets a test exchange a shader while the engine
        // runs. Whether the scene is read stands in the META block and not in the code.
        game.Write("Shaders/" + name + ".lxshad",
                   MakeShaderPack({{"SPV ", code}, {"META", MakeMeta({0, 0, 0, 0}, readsScene)}}));
    }
    void Flood(char colour) {
        // One pixel stretched to 50 by 50 covers the whole view of 6 by 3.
        engine->DrawSpriteWithOptions({0, 0}, *MakeImage({std::string(1, colour)}),
                                      {.sized = true, .targetWidth = 50, .targetHeight = 50});
    }

    const GameFolder game;
    const std::unique_ptr<Bitmap> image = MakeImage({"rg", "b."});
    GPUDisplayEngine* engine = nullptr;
    static constexpr ShaderParameters Green = {0, 1, 0};
};

TEST_F(UserShadersTest, DrawSprites) {
    ShaderParameters parameters = Green;
    parameters[62] = 1;  // blue for the outside
    const auto draw = [&](const char* name, const ShaderBleed& bleed) {
        return DrawLetters({6, 3}, [&] {
            engine->SetShader(name, &parameters, bleed);
            engine->DrawSpriteWithOptions({2, 1}, *image, {});
            engine->ClearShader();
            // Drawn after ClearShader, so its plain letters show that the shader did not stay in
            // force.
            engine->DrawSpriteWithOptions({0, 0}, *image, {});
        });
    };
    EXPECT_EQ(draw("paint", {}), (Rows{"rgkkkk", "bkggkk", "kkgkkk"}));
    // The bleed counts left, top, right, bottom. The box of 2 by 2 at 2, 1 grows by one row
    // upwards and two columns to the right, and the shader colours the added pixels blue. The
    // sprite's own transparent pixel at 3, 2 is not outside and stays black.
    EXPECT_EQ(draw("PAINT", {0, 1, 2, 0}), (Rows{"rgbbbb", "bkggbb", "kkgkbb"}));
    EXPECT_EQ(draw("", {}), (Rows{"rgkkkk", "bkrgkk", "kkbkkk"}));

    testing::internal::CaptureStderr();
    // The refusal is reported with the name in lower case, and the sprite is drawn as if no shader
    // were set.
    EXPECT_EQ(draw("Broken", {}), (Rows{"rgkkkk", "bkrgkk", "kkbkkk"}));
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "User shader 'broken' is refused: it needs something that is not offered\n"
              "User shader 'broken': GPU shader creation failed\n");
    // The file is still the refused one. Once it is overwritten, the reload succeeds and the
    // earlier refusal no longer counts.
    EXPECT_FALSE(engine->ReloadShader("broken"));
    WriteShader("Broken", GetBytes(Paint), false);
    EXPECT_TRUE(engine->ReloadShader("broken"));
    EXPECT_EQ(draw("Broken", {}), (Rows{"rgkkkk", "bkggkk", "kkgkkk"}));
}

// Each sees what was drawn before it.
TEST_F(UserShadersTest, ReadTheSceneBehindThem) {
    EXPECT_TRUE(engine->ShaderUsesSecondTexture("invert"));
    EXPECT_FALSE(engine->ShaderUsesSecondTexture("paint"));
    const auto square = MakeImage({"ww", "ww"});
    const auto drawWorld = [&] {
        Flood('r');
        engine->SetShader("invert", nullptr, {});
        engine->DrawSpriteWithOptions({1, 0}, *square, {});
        // Both squares cover the pixel 2, 1. The first turns its red into cyan, and the second has
        // to read that result and not the original red to bring red back.
        engine->DrawSpriteWithOptions({2, 1}, *square, {});
        engine->ClearShader();
    };
    // Cyan, of which there is no letter, and red again where both lie.
    const Rows picture = {"r??rrr", "r?r?rr", "rr??rr"};
    EXPECT_EQ(DrawLetters({6, 3}, drawWorld), picture);

    // On the way to the window, where nothing can be read.
    TestView view(drawWorld);
    for (int32_t i = 0; i < 2; ++i) engine->RenderView(view, false, nullptr);
    ExpectWindow(picture);
}

TEST_F(UserShadersTest, DrawGroupsAsOnePicture) {
    const auto top = MakeImage({"w."});
    const ShaderParameters red = {1};
    EXPECT_EQ(DrawLetters({6, 3},
                          [&] {
                              EXPECT_TRUE(engine->BeginShadedGroup({1, 0}, {2, 2}, "paint", &red, {}, {}));
                              // Groups do not nest: this call returns false and leaves the first
                              // group open, so a single EndShadedGroup closes it.
                              EXPECT_FALSE(engine->BeginShadedGroup({1, 0}, {2, 2}, "paint", &red, {}, {}));
                              engine->DrawSpriteWithOptions({1, 0}, *image, {});
                              // Lies over the blue pixel of the image inside the group. The shader
                              // sees the finished group, so both come out as one red pixel, and
                              // the pixel at 2, 1 that neither covers stays black.
                              engine->DrawSpriteWithOptions({1, 1}, *top, {});
                              engine->EndShadedGroup();
                              engine->DrawSpriteWithOptions({4, 0}, *image, {});
                          }),
              (Rows{"krrkrg", "krkkbk", "kkkkkk"}));
    // Plain, half transparent, and as one: the layer below does not shine through.
    const auto white = MakeImage({"w"});
    const DrawOptions faded = {.faded = true, .transparency = 128};
    const std::vector<uint32_t> pixels = Draw({1, 1}, [&] {
        // No pack is called none, so the group keeps its colours, and only the options for the
        // whole apply.
        engine->BeginShadedGroup({0, 0}, {1, 1}, "none", nullptr, {}, faded);
        engine->DrawSpriteWithOptions({0, 0}, *image, {});
        engine->DrawSpriteWithOptions({0, 0}, *white, {});
        engine->EndShadedGroup();
    });
    // Inside the group white hides the red completely, and half of 255 remains in both channels.
    // Faded one by one, the red below would shine through and lift its channel to about 191: half
    // of 127 and then 127 from the white.
    EXPECT_NEAR(int32_t(pixels[0] & 255), 127, 1);
    EXPECT_NEAR(int32_t(pixels[0] >> 8 & 255), 127, 1);
}

TEST_F(UserShadersTest, DrawBackgroundsAndWholeScreens) {
    class PlacedView : public TestView {
      public:
        Point GetWorldOrigin() const override { return {7, 9}; }
    };
    PlacedView view;
    const auto tile = MakeImage({"wwwwww", "wwwwww"});
    view.background = [&] { engine->DrawBitmap({0, 0}, *tile); };
    view.world = [&] { engine->DrawSpriteWithOptions({0, 0}, *image, {}); };
    view.floating = [&] {
        engine->SetInterfaceView(1, 6, 3);
        engine->SetShader("World", nullptr, {});
        // The shader World gives blue without the world's origin and red with it. It fills
        // transparent pixels too, so the sprite at 4, 1 becomes a full red square.
        engine->DrawSpriteWithOptions({0, 2}, *image, {});
        engine->EnableWorldOrigin(true);
        engine->DrawSpriteWithOptions({4, 1}, *image, {});
        engine->EnableWorldOrigin(false);
        engine->ClearShader();
    };
    // Applies to the background alone and gets the world's origin, hence the red. The tile has two
    // rows, so the third stays black between the floating sprites, and the sprite of the world
    // keeps its own letters.
    engine->SetViewShader("World", nullptr);
    engine->RenderView(view, false, nullptr);
    ExpectWindow({"rgrrrr", "brrrrr", "bbkkrr"});

    // One after the other, over everything.
    engine->SetFullscreenShaders({{"paint", {1}}, {"missing", {}}, {"paint", Green}});
    engine->RenderView(view, false, nullptr);
    ExpectWindow({"gggggg", "gggggg", "gggggg"});
    const UserSetting limit("FullscreenShaderLimit", "1");
    engine = &Start<GPUDisplayEngine>();
    ResizeWindow({6, 3});
    // With a limit of 1 the second is dropped, and the red of the first remains.
    engine->SetFullscreenShaders({{"paint", {1}}, {"paint", Green}});
    engine->RenderView(view, false, nullptr);
    ExpectWindow({"rrrrrr", "rrrrrr", "rrrrrr"});
}

TEST_F(UserShadersTest, SurviveALossAndAnotherFile) {
    const auto draw = [&] {
        return DrawLetters({2, 2}, [&] {
            engine->SetShader("paint", &Green, {});
            engine->DrawSpriteWithOptions({0, 0}, *image, {});
            engine->ClearShader();
        });
    };
    EXPECT_EQ(draw(), (Rows{"gg", "gk"}));
    engine->MarkDeviceLost();
    // Keeps what the recovery prints out of the test's output.
    testing::internal::CaptureStdout();
    engine->PollDeviceRecovery();
    testing::internal::GetCapturedStdout();
    EXPECT_EQ(draw(), (Rows{"gg", "gk"}));
    WriteShader("Paint", GetBytes(World), false);
    // The engine goes on with the shader that it has loaded; the changed file counts from
    // ReloadShaders on. World then fills the fourth pixel as well.
    EXPECT_EQ(draw(), (Rows{"gg", "gk"}));
    engine->ReloadShaders();
    EXPECT_EQ(draw(), (Rows{"bb", "bb"}));
}

}  // namespace
