/*
 * Tests what interface parts have in common, mostly with a graph as the example. Such a part draws
 * on a surface that lies over its image as an image of its own, so moves, planes, looks and tints
 * given to the part have to reach both, and the surface has to stay in front. The last tests store
 * the parts and compare what comes back.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>

#include "agents/parts/UIButton.h"
#include "agents/parts/UIFixedText.h"
#include "agents/parts/UIGenerative.h"
#include "agents/parts/UIGraph.h"
#include "agents/parts/UIText.h"
#include "common/Dialect.h"
#include "display/cameras/MainCamera.h"
#include "display/images/TintManager.h"
#include "display/scene/DrawIndex.h"
#include "tests/agents/PartTest.h"

using testing::ElementsAre;

namespace {

class InterfaceParts : public PartTest {
  protected:
    std::unique_ptr<UIGraph> Make(Vector2 offset = {}) const {
        return std::make_unique<UIGraph>(paper, 0, offset, 1, 4);
    }
};

}  // namespace

TEST_F(InterfaceParts, DrawOnASurfaceInFrontOfTheirImage) {
    UIGraph& part = Add(1, Make({0.5f, 0}));
    EXPECT_EQ(GetPixel(part, 0, 0), 0xFFFF) << "a copy of the image at first";
    const EntityImage& surface = *part.GetSurfaceImage();
    // The image adds 0 and 0, as 0.5 rounds to the even 0. The surface rounds 0.5 + 0.5 and gets
    // 1.
    panel.MoveTo({0.5f, 0});
    EXPECT_EQ(part.image->position.x, 0) << "both rounded, to the even neighbour";
    EXPECT_EQ(surface.position.x, 1) << "their sum rounded";
    panel.SetPlane(500, 0);
    EXPECT_EQ(surface.GetPlane(), 501);

    panel.SetMirrored(true);
    EXPECT_TRUE(surface.sprite->look.mirror);
    panel.SetMirrored(false);
    EXPECT_FALSE(surface.sprite->look.mirror);
    Ask(made, "part 1 scle 2 1 rota 90");
    EXPECT_EQ(surface.sprite->look.scale, 2);
    EXPECT_EQ(surface.sprite->look.rotation, 90);
    // The quarter turn stands the image's doubled width upright, so it is measured from top to
    // bottom.
    EXPECT_EQ(surface.sprite->GetBound().bottom - surface.sprite->GetBound().top, 121);
    panel.SetShader("glow", {}, 1);
    EXPECT_EQ(surface.GetLook().shader.name, "glow");
    panel.SetShader("", {}, 1);
    EXPECT_EQ(surface.GetLook().shader.name, "");

    panel.Hide();
    EXPECT_FALSE(surface.linked);
    panel.Show();
    EXPECT_TRUE(surface.linked);
}

// Of two images on one plane, the one that came last is in front.
TEST_F(InterfaceParts, DrawInFrontOfEachNewImage) {
    // A second file with the same picture, so that the change of gallery below has something else
    // to go to.
    std::filesystem::copy("Images/paper.s16", "Images/sheet.s16");
    UIGraph& part = Add(1, Make());
    // The greatest entry is the one drawn last. The index is updated first, since the change
    // before may have replaced an image.
    const auto isInFront = [&part] {
        std::vector<DrawIndex::Entry> drawn;
        DrawIndex::Get().Update();
        DrawIndex::Get().Find(part.GetSurfaceImage()->sprite->GetBound(), drawn);
        return std::max_element(drawn.begin(), drawn.end())->object == part.GetSurfaceImage()->sprite.get();
    };
    EXPECT_TRUE(isInFront());
    // Each of these gives the part a new image on the same plane, so the surface has to be put in
    // front again.
    for (const std::string change :
         {"tino 100 128 128 128 128", "tint 128 100 128 128 128", "gall \"sheet\" 0", "galt \"paper\" 0"}) {
        Ask(made, "part 1 " + change);
        EXPECT_TRUE(isInFront()) << change;
    }
}

TEST_F(InterfaceParts, AreTintedWithWhatIsDrawn) {
    UIGraph& part = Add(1, Make());
    TintManager tint;
    tint.BuildTintTable(0, 128, 128, 128, 128);
    panel.Tint(&tint, 1, false);
    const uint16_t once = GetPixel(part, 0, 0);
    panel.Tint(&tint, 1, false);
    const uint16_t twice = GetPixel(part, 0, 0);
    // The upper five bits of a pixel are its red, 31 at most. The second tint works on the pixels
    // already tinted, so red falls further.
    EXPECT_LT(once >> 11, 31);
    EXPECT_LT(twice >> 11, once >> 11);
    panel.Tint(nullptr, 1, false);
    // Taking the tint away does not bring back the drawn pixels, which have no untinted copy.
    EXPECT_EQ(GetPixel(part, 0, 0), twice);
}

// Old archives of Brinelings hold no pixels.
TEST_F(InterfaceParts, AreDrawnAgainInBrinelings) {
    UIGraph& graph = Add(1, Make());
    graph.AddLine(255, 0, 0, 0, 1);
    for (const float value : {0.0f, 1.0f}) graph.AddValue(0, value);
    UIFixedText& text = Add(2, std::make_unique<UIFixedText>(paper, 0, Vector2(), 1, "letters"));
    text.SetText("Hay");
    const auto getPixels = [](const UIPart& part) {
        const uint16_t* const pixels = part.GetSurface()->GetPixels();
        return std::vector(pixels, pixels + part.GetSurface()->GetPixelCount());
    };
    // Makes sure that the text was really drawn, as two blank surfaces would compare as equal too.
    EXPECT_THAT(getPixels(text), testing::Contains('H'));
    theDialect = Dialect::Brinelings;
    // Without stored pixels, the copies must draw again from their lines, values and text to
    // match.
    EXPECT_EQ(getPixels(*Store(graph, QuillarksArchive::CompatibleVersion)), getPixels(graph));
    EXPECT_EQ(getPixels(*Store(text, QuillarksArchive::CompatibleVersion)), getPixels(text));
    // Set back for later tests, as the dialect is global.
    theDialect = Dialect::Standard;
}

TEST_F(InterfaceParts, ComeBackWithTheirAgent) {
    // One part of each kind, numbered from 1 because 0 is the panel's own body.
    Add(1, std::make_unique<UIButton>(paper, 0, 1, Vector2(), 1, std::span<const uint8_t>(), 1000, true));
    Add(2, Make());
    Add(3, std::make_unique<UIFixedText>(paper, 0, Vector2(), 1, "letters"));
    Add(4, std::make_unique<UIText>(paper, 0, Vector2(), 1, 1000, "letters"));
    Add(5, std::make_unique<UIGenerative>());
    const AgentHandle copy = Copy(panel);
    const CompoundAgent& read = copy.AsCompoundAgent<CompoundAgent>();
    std::vector<int32_t> flags;
    for (int32_t i = 0; i < read.GetPartCount(); ++i) {
        flags.push_back(read.GetPart(i)->flags);
        // Compared as text, since the pointers to the names need not be equal.
        EXPECT_STREQ(read.GetPart(i)->GetClassName(), panel.GetPart(i)->GetClassName());
    }
    // In the order of the numbers, beginning with the body's 1.
    EXPECT_THAT(flags, ElementsAre(1, 67, 19, 7, 15, 129));
}
