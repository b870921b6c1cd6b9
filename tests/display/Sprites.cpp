/*
 * Checks the geometry, drawing order and shader calls of sprites. Rectangles are compared as
 * numbers; pictures are drawn small, read back as rows of letters and compared as text, k being
 * the background. A sprite gets its bitmap and look before its place, since SetBound works the
 * bound out from the frame and the look. It is then drawn alone or through a
 * DrawableObjectHandler, which shows the part of the world in its view. For shaders, an engine
 * that writes down its calls replaces the real one.
 */
#include "display/scene/Sprite.h"

#include <algorithm>

#include "display/galleries/Gallery.h"
#include "display/images/CompressedBitmap.h"
#include "display/scene/ShaderPacks.h"
#include "display/scene/ViewPasses.h"
#include "tests/display/RendererTest.h"
#include "tests/display/ShaderPackBytes.h"
#include "tests/display/SpriteBytes.h"
#include "tests/persistence/GameFolder.h"

namespace {

using testing::ElementsAre;

Rect FrameAt(Point corner, Size size) {
    return {corner.x, corner.y, corner.x + size.width, corner.y + size.height};
}

// The frame is 20 by 10 with its centre at (110, 55), and a bound reaches one pixel further to the
// right and below. Turned by 90 degrees the half sizes swap: 110 - 5 = 105 and 110 + 5 + 1 = 116.
// The outline widens the whole by 16 though 30 was asked for, and the shadow falls opposite to its
// offset: 3 across adds three pixels at the left.
TEST(Sprites, HaveBoundsAsTheyAreDrawn) {
    const struct {
        const char* what;
        DrawOptions options;
        Rect bound;
        Rect whole;
    } cases[] = {
        {"plain", {}, {100, 50, 121, 61}, {100, 50, 121, 61}},
        {"quarter turn", {.rotation = 90}, {105, 45, 116, 66}, {105, 45, 116, 66}},
        {"whole turn", {.rotation = 360}, {100, 50, 121, 61}, {100, 50, 121, 61}},
        {"doubled", {.scaled = true, .scale = 2}, {90, 45, 131, 66}, {90, 45, 131, 66}},
        {"sized", {.sized = true, .targetWidth = 4, .targetHeight = 2}, {108, 54, 113, 57}, {108, 54, 113, 57}},
        {"about its corner", {.rotation = 90, .pivoted = true}, {90, 50, 101, 71}, {90, 50, 101, 71}},
        {"outline", {.outlined = true, .outlineRadius = 30}, {100, 50, 121, 61}, {84, 34, 137, 77}},
        {"shadow", {.shadowed = true, .shadowOffsetX = 3, .shadowOffsetY = -2}, {100, 50, 121, 61}, {97, 50, 121, 63}},
    };
    for (const auto& [what, options, bound, whole] : cases) {
        Sprite sprite;
        sprite.look = {options, {}};
        sprite.SetBound(FrameAt({100, 50}, {20, 10}));
        EXPECT_EQ(sprite.bound, bound) << what;
        EXPECT_EQ(sprite.GetBound(), whole) << what;
    }
    // Beyond all measure.
    Sprite sprite;
    // The sums go far beyond the range of int32_t, yet the left side must stay below the right.
    sprite.look = {{.scaled = true, .scale = 1e30f, .outlined = true}, {}};
    sprite.SetBound(FrameAt({2147483000, -2147483648}, {20, 10}));
    EXPECT_LT(sprite.GetBound().left, sprite.GetBound().right);
}

class SpritesOnScreen : public RendererTest {
  protected:
    SpritesOnScreen() { ResizeWindow({8, 6}); }

    static std::shared_ptr<Bitmap> Share(const Rows& rows) { return MakeImage(rows); }
    // At its place in the world.
    static void Place(Sprite& sprite, Point corner) {
        sprite.SetBound(FrameAt(corner, {sprite.GetWidth(), sprite.GetHeight()}));
    }
    Rows DrawAlone(Size size, Sprite& sprite) {
        return DrawLetters(size, [&] {
            // The corner in the world serves as the one on the screen, so pictures can be compared
            // with bounds without conversion.
            sprite.SetScreenPosition({sprite.bound.left, sprite.bound.top});
            sprite.Draw();
        });
    }
};

// However it turns, no pixel leaves the bound, and the pivot stays where it is, give or take the pixel by which SDL's
// software renderer rounds.
TEST_F(SpritesOnScreen, StayInTheirBounds) {
    Sprite sprite;
    // The g stands in column 4 of row 3, so the pivot (4.5, 3.5) is its centre, and with the image
    // placed at (26, 27) it lies at (30, 30).
    sprite.layers[0].bitmap = Share({"rrrrrrr", "rrrrrrr", "rrrrrrr", "rrrrgrr", "rrrrrrr"});
    constexpr Size Screen = {60, 60};
    for (const bool pivoted : {false, true}) {
        for (const float scale : {1.0f, 3.0f}) {
            for (uint16_t rotation = 0; rotation <= 360; rotation += 15) {
                sprite.look = {{.scaled = true,
                                .scale = scale,
                                .rotation = rotation,
                                .pivoted = pivoted,
                                .pivotX = 4.5f,
                                .pivotY = 3.5f},
                               {}};
                Place(sprite, {26, 27});
                const Rows picture = DrawAlone(Screen, sprite);
                const Rect bound = sprite.GetBound();
                bool isPivotThere = false;
                for (int32_t y = 0; y < Screen.height; ++y) {
                    for (int32_t x = 0; x < Screen.width; ++x) {
                        const char colour = picture[size_t(y)][size_t(x)];
                        const bool isInside = x >= bound.left && x < bound.right && y >= bound.top && y < bound.bottom;
                        ASSERT_TRUE(isInside || colour == 'k') << rotation << ": " << x << "," << y;
                        isPivotThere |= colour == 'g' && std::abs(x - 30) <= 1 && std::abs(y - 30) <= 1;
                    }
                }
                // Only about the pivot does the g keep its place: about the middle of the image,
                // half a turn would take it to (28, 28), two pixels away.
                if (pivoted && scale == 1) {
                    EXPECT_TRUE(isPivotThere) << rotation;
                }
            }
        }
    }
}

TEST_F(SpritesOnScreen, HaveLayersThatMirrorAndFade) {
    Sprite sprite;
    sprite.layers[0].bitmap = Share({"rg", "by"});
    // Layer 2 lies over layer 0, and its dots let the pixels below show through.
    sprite.layers[2].bitmap = Share({"w.", ".."});
    EXPECT_THAT(DrawAlone({2, 2}, sprite), ElementsAre("wg", "by"));
    sprite.look.mirror = true;
    EXPECT_THAT(DrawAlone({2, 2}, sprite), ElementsAre("gw", "yb"));
    sprite.look.flip = true;
    EXPECT_THAT(DrawAlone({2, 2}, sprite), ElementsAre("yb", "gw"));
    sprite.look.mirror = false;
    EXPECT_THAT(DrawAlone({2, 2}, sprite), ElementsAre("by", "wg"));
    sprite.ShowLayer(0);
    EXPECT_THAT(DrawAlone({2, 2}, sprite), ElementsAre("by", "rg"));
    sprite.ShowLayer(2);
    EXPECT_THAT(DrawAlone({2, 2}, sprite), ElementsAre("by", "wg"));

    // Turned over, it fades only together with other effects.
    sprite.look.faded = true;
    sprite.look.transparency = 256;
    EXPECT_THAT(DrawAlone({2, 2}, sprite), ElementsAre("by", "wg"));
    // A full turn moves nothing, yet counts as another effect, so the flipped sprite now fades to
    // nothing.
    sprite.look.rotation = 360;
    EXPECT_THAT(DrawAlone({2, 2}, sprite), ElementsAre("kk", "kk"));
    sprite.look.rotation = 0;
    sprite.look.flip = false;
    EXPECT_THAT(DrawAlone({2, 2}, sprite), ElementsAre("kk", "kk"));
}

// The world follows the zoom, the interface does not, and what is carried in the hand does.
TEST_F(SpritesOnScreen, LieInTheirLayersAtEveryZoom) {
    DrawableObjectHandler handler;
    TestView camera([&] { handler.DrawWorld(); });
    camera.floating = [&] { handler.DrawFloating({4, 6}, {8, 6}); };
    Sprite ground, thing, button, held;
    // Planes order the sprites of the world, so the red one covers the ground. The held one has
    // plane 0 and covers the ground as well, because floating sprites are drawn in a pass of their
    // own.
    const struct {
        Sprite& sprite;
        char colour;
        Point place;
        int32_t floating;
        int32_t plane;
    } all[] = {
        {ground, 'w', {1001, 1000}, 0, 1},
        {thing, 'r', {1001, 1001}, 0, 2},
        {button, 'g', {1000, 1003}, 1, 0},
        {held, 'b', {1002, 1001}, 4, 0},
    };
    for (const auto& [sprite, colour, place, floating, plane] : all) {
        sprite.layers[0].bitmap = Share({std::string(1, colour)});
        if (&sprite == &ground) sprite.layers[0].bitmap = Share({"ww", "ww"});
        sprite.floating = floating;
        sprite.plane = plane;
        Place(sprite, place);
        handler.Add(sprite);
    }
    // At zoom 2 the ground, at (1, 0) in the view, fills four by four pixels from (2, 0). The held
    // sprite moves from (2, 1) to (4, 2) and doubles too, while the button stays one pixel at (0,
    // 3).
    const struct {
        float zoom;
        Rows picture;
    } cases[] = {
        {1, {"kwwkkkkk", "krbkkkkk", "kkkkkkkk", "gkkkkkkk", "kkkkkkkk", "kkkkkkkk"}},
        {2, {"kkwwwwkk", "kkwwwwkk", "kkrrbbkk", "gkrrbbkk", "kkkkkkkk", "kkkkkkkk"}},
    };
    for (const auto& [zoom, picture] : cases) {
        engine->SetZoom(zoom);
        handler.view = FrameAt({1000, 1000}, engine->GetSurfaceSize());
        engine->RenderView(camera, false, nullptr);
        EXPECT_EQ(ReadWindowLetters(), picture) << zoom;
    }
}

TEST_F(SpritesOnScreen, JoinAtTheSeam) {
    DrawableObjectHandler handler;
    // The world begins at 100 and is 8 wide, so 108 is 100 again. The third sprite starts at 106
    // and has its last two pixels at 100 and 101.
    handler.wrap = {100, 8};
    Sprite left, right, across;
    const std::pair<Sprite*, Rows> images[] = {{&left, {"rg"}}, {&right, {"by"}}, {&across, {"rgby"}}};
    for (const auto& [sprite, rows] : images) sprite->layers[0].bitmap = Share(rows);
    Place(left, {100, 0});
    Place(right, {106, 0});
    Place(across, {106, 1});
    for (Sprite* const sprite : {&left, &right, &across}) handler.Add(*sprite);
    // Seen from 107, the second image is cut in two: its y stands at the left edge, and its b, at
    // 106, comes round at the right.
    const std::pair<int32_t, Rows> cases[] = {
        {100, {"rgkkkkby", "bykkkkrg"}},
        {104, {"kkbyrgkk", "kkrgbykk"}},
        {107, {"yrgkkkkb", "gbykkkkr"}},
    };
    for (const auto& [place, picture] : cases) {
        handler.view = FrameAt({place, 0}, {8, 2});
        EXPECT_EQ(DrawLetters({8, 2}, [&] { handler.DrawWorld(); }), picture) << place;
    }
}

TEST_F(SpritesOnScreen, HaveLinesAmongThem) {
    DrawableObjectHandler handler;
    handler.view = {30, 40, 38, 44};
    // The first line runs from the upper right to the lower left. Its bound sorts the ends and
    // includes both: x from 33 to 36, y from 41 to 43. A line of no length is one pixel.
    Line falling({36, 41}, {33, 43}, {.red = 255}, 0), point({31, 43}, {31, 43}, {.green = 255}, 0);
    handler.Add(falling);
    handler.Add(point);
    EXPECT_EQ(falling.GetBound(), (Rect{33, 41, 37, 44}));
    EXPECT_THAT(DrawLetters({8, 4}, [&] { handler.DrawWorld(); }),
                ElementsAre("kkkkkkkk", "kkkkkrrk", "kkkkrkkk", "kgkrkkkk"));
}

TEST(Sprites, LetGoOfGalleries) {
    Gallery gallery, other;
    Sprite sprite;
    const auto show = [&](size_t layer, Gallery& from) {
        from.MakeBitmaps(1)[0].SetSize(2, 2);
        sprite.layers[layer].bitmap = from.GetBitmap(0);
    };
    show(0, gallery);
    show(1, other);
    // Only the bitmap from this gallery goes. Layer 1 keeps the other's, but the size and the
    // current bitmap come from layer 0 here, so they are gone.
    sprite.ReleaseGalleryBitmaps(gallery);
    EXPECT_EQ(sprite.GetCurrentBitmap(), nullptr);
    EXPECT_NE(sprite.layers[1].bitmap, nullptr);
    EXPECT_EQ(sprite.GetWidth(), 0);
}

TEST(Sprites, ClearOnlyTheirOwnPixels) {
    const TestFolder folder;
    const std::string path = folder.Write("a.s16", MakeSpriteFile(1, {MakePlainImage(1, {5})}));
    Sprite sprite;
    // Both galleries come from the same file, so the last check shows that clearing the private
    // pixels does not reach the acquired ones.
    sprite.gallery = CreatePrivateGallery(path);
    sprite.overlayGalleries[1] = AcquireGallery(path);
    sprite.layers[0].bitmap = sprite.gallery->GetBitmap(0);
    sprite.layers[1].bitmap = sprite.overlayGalleries[1]->GetBitmap(0);
    sprite.ClearWritableBitmaps();
    EXPECT_EQ(*sprite.layers[0].bitmap->GetPixels(), 5);
    sprite.writableCopy = true;
    const int32_t before = sprite.layers[0].bitmap->GetChangeCount();
    sprite.ClearWritableBitmaps();
    EXPECT_EQ(*sprite.layers[0].bitmap->GetPixels(), 0);
    EXPECT_GT(sprite.layers[0].bitmap->GetChangeCount(), before);
    EXPECT_EQ(*sprite.layers[1].bitmap->GetPixels(), 5);
}

// Writes down what concerns shaders.
class ShadingEngine : public DisplayEngine {
  public:
    void SetShader(const std::string& name, const ShaderParameters* parameters, const ShaderBleed&) override {
        log += name + std::to_string(int((*parameters)[0])) + "(";
    }
    void ClearShader() override { log += ")"; }
    void SetColourEffects(const ColourEffects& effects) override { log += effects.ChangeNothing() ? "T" : "t"; }
    void DrawSpriteWithOptions(Point, Bitmap&, const DrawOptions&) override { log += "."; }
    bool BeginShadedGroup(Point, Size size, const std::string&, const ShaderParameters*, const ShaderBleed&,
                          const DrawOptions& options) override {
        if (hasGroups) log += "[" + std::to_string(size.width) + (options.ChangesExtent() ? "o" : "");
        return hasGroups;
    }
    void EndShadedGroup() override { log += "]"; }
    bool ShaderUsesSecondTexture(const std::string& name) override { return name == "glass"; }

    bool hasGroups = true;
    std::string log;
};

TEST(Sprites, GoThroughShaders) {
    const GameFolder game;
    game.Write("Shaders/glow.lxshad", MakeShaderPack({{"SPV ", "code"}, {"META", MakeMeta({8, 1, 2, 3}, false)}}));
    ASSERT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
    ClearShaderPacks();
    auto made = std::make_unique<ShadingEngine>();
    // Kept because the engine is handed over on the next line; the block below must be done with
    // it before another engine is set.
    ShadingEngine& engine = *made;
    SetDisplayEngine(std::move(made));
    {
        Sprite sprite;
        const auto draw = [&] {
            sprite.Draw();
            return std::exchange(engine.log, "");
        };
        sprite.layers[0].bitmap = MakeImage({"rrrr"});
        const auto setShader = [&sprite](const AppliedShader& shader) {
            sprite.look.shader = shader;
            sprite.ApplyShader();
        };
        setShader({"Glow", ShaderParameters{7}});
        sprite.tint.neutral = false;
        EXPECT_EQ(draw(), "tGlow7(.)T");
        sprite.layers[3].bitmap = MakeImage({"ggggg"});
        // With two layers the sprite asks for a group as wide as the widest, 5, and sets the tint
        // after the layers, just before closing it.
        EXPECT_EQ(draw(), "[5..t]T");
        sprite.look.rotation = 1;
        EXPECT_EQ(draw(), "[5o..t]T");
        engine.hasGroups = false;
        EXPECT_EQ(draw(), "tGlow7(..)T");

        sprite.look.rotation = 0;
        sprite.look.scaled = true;
        sprite.look.scale = 2;
        sprite.SetBound({100, 100, 104, 101});
        EXPECT_EQ(sprite.bound, (Rect{98, 99, 107, 102}));
        // The pack's bleed is 8, 1, 2, 3 for left, top, right and bottom. Across, it grows by 9 /
        // 4: 8 becomes 18 and 98 - 18 = 80, while 2 becomes 4.5, rounded up to 5. Down, the bound
        // has three rows for one, so 1 and 3 become 3 and 9.
        EXPECT_EQ(sprite.GetBound(), (Rect{80, 96, 112, 111}));  // nine pixels stand for four
        constexpr ShaderBleed bleed = {-1, 0, 9000, 2};
        setShader({"Glow", ShaderParameters{7}, bleed});
        // Minus one takes the value of the pack, 8; zero stays zero, and 9000 is cut to 4096.
        EXPECT_EQ(sprite.GetEffectiveBleed(), (ShaderBleed{8, 0, 4096, 2}));

        EXPECT_FALSE(Sprite::AnyReadsScene());
        setShader({"glass", std::nullopt, bleed});
        // No pack was written for glass, so minus one becomes zero.
        EXPECT_EQ(sprite.GetEffectiveBleed(), (ShaderBleed{0, 0, 4096, 2}));
        EXPECT_TRUE(Sprite::AnyReadsScene());
        setShader({});
        EXPECT_EQ(sprite.GetEffectiveBleed(), ShaderBleed{});
        EXPECT_FALSE(Sprite::AnyReadsScene());
        // Set once more so that the sprite is destroyed while it reads the scene; the check after
        // the block shows that it no longer counts then.
        setShader({"glass", {}, {}});
    }
    EXPECT_FALSE(Sprite::AnyReadsScene());
    SetDisplayEngine(nullptr);
    ClearShaderPacks();
}

}  // namespace
