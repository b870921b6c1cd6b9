/*
 * Checks the pictures that remote cameras put among the sprites of the main camera, and that both
 * survive an archive. The fixture writes a three-coloured background and points the main camera at
 * it, so a place in the world can be told from its colour. A test renders, reads the window back
 * and turns one pixel row into a list of colour changes. The main camera outlives each test, so
 * the fixture also puts it back.
 */
#include "display/cameras/RemoteCamera.h"

#include <sstream>

#include "display/cameras/CameraSprite.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "persistence/QuillarksArchive.h"
#include "tests/display/RendererTest.h"
#include "tests/display/SpriteBytes.h"
#include "tests/persistence/GameFolder.h"

namespace {

// Pixels of 16 bits: five for red, six for green, five for blue.
constexpr uint16_t NarrowRed = 0xF800, NarrowGreen = 0x07E0, NarrowBlue = 0x001F;

// A background of three columns: red, green and blue.
class CameraPictures : public RendererTest {
  protected:
    CameraPictures() {
        LoadEngineCatalogue();
        DirectoryManager::ReadFromConfigurationFiles();
        // Each colour fills a tile of 128 pixels, so red begins at 0, green at 128 and blue at
        // 256, and the whole is 384 by 128. The expected numbers below all follow from these
        // edges.
        game.Write("Backgrounds/flag.blk", MakeBackground(3, {NarrowRed, NarrowGreen, NarrowBlue}));
        ResizeWindow({300, 100});
        camera.Create(-1, -1, "flag");
        camera.MoveTo({0, 0});
        camera.SetFrozen(false);
    }
    // GetMainCamera hands out the same object to every test, so the background and the frozen
    // state must not stay behind.
    ~CameraPictures() override {
        camera.Create(-1, -1, "");
        camera.GetSprite().GetBackground() = {};
        camera.SetFrozen(true);
    }
    // The colours of the picture's top row, each with the place where it begins.
    static std::string Describe(const Rows& rows, size_t row = 0) {
        std::string text;
        // A row "rrgg" becomes "r0 g2 ", with a space after the last entry too.
        for (size_t x = 0; x < rows[row].size(); ++x)
            if (x == 0 || rows[row][x] != rows[row][x - 1]) text += rows[row][x] + std::to_string(x) + " ";
        return text;
    }

    GameFolder game;
    MainCamera& camera = GetMainCamera();
};

TEST_F(CameraPictures, RepeatABackgroundWithoutAGap) {
    BackgroundLayer layer;
    ASSERT_TRUE(layer.SetImage(FilePath("flag.blk", BackgroundsDirectory)));
    layer.UpdateSize();
    const auto draw = [&](Point view) {
        layer.view = view;
        return Describe(DrawLetters({400, 10}, [&] { layer.Draw(); }));
    };
    EXPECT_EQ(layer.pixelSize, (Size{384, 128}));
    EXPECT_EQ(draw({0, 0}), "r0 g128 b256 k384 ");
    // A view that begins 100 pixels left of the background shows black there, and every edge moves
    // right by 100.
    EXPECT_EQ(draw({-100, 0}), "k0 r100 g228 b356 ");
    EXPECT_EQ(draw({0, 128}), "k0 ");
    layer.wraps = true;
    // The seam lies at 384 - 300 = 84, where red begins again.
    EXPECT_EQ(draw({300, 0}), "b0 r84 g212 b340 ");
    // The last column is cut off where the metaroom begins anew.
    layer.wrapWidth = 300;
    // Blue now ends at 300 instead of 384, so it is 44 pixels wide: from 306 to 350 here. A view
    // at -50 shows the same as one at 250, since they are one wrap width apart.
    EXPECT_EQ(draw({250, 0}), "g0 b6 r50 g178 b306 r350 ");
    EXPECT_EQ(draw({-50, 0}), "g0 b6 r50 g178 b306 r350 ");
}

TEST_F(CameraPictures, DoNotFollowTheZoomOfTheMainView) {
    for (const float zoom : {0.5f, 1.0f, 2.0f, 4.0f}) {
        engine->SetZoom(zoom);
        const RemoteCamera photographer({0, 0, 240, 90}, {0, 0, 240, 90}, "flag", 5);
        EXPECT_EQ(photographer.GetViewSize(), (Size{240, 90})) << zoom;
    }
}

// Scripts make such cameras, and the world that holds them must stay readable.
TEST_F(CameraPictures, MayBeMeantForMoreThanAnyPictureHolds) {
    const RemoteCamera large({0, 0, 1'000'000, 40}, {0, 0, 10, 10}, "flag", 5);
    std::stringstream stream;
    QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
    ASSERT_TRUE(large.Write(writer));
    writer.Close();
    QuillarksArchive reader(stream);
    RemoteCamera copy;
    EXPECT_TRUE(copy.Read(reader));
}

TEST_F(CameraPictures, ShowAnotherPlaceAmongTheSprites) {
    // The first rectangle is the part of the world that is seen, the second the place where it
    // appears.
    RemoteCamera remote({100, 0, 156, 40}, {20, 10, 76, 50}, "flag", 5);
    RemoteCamera cut({200, 0, 284, 40}, {-42, 60, 42, 100}, "flag", 5);
    RemoteCamera large({256, 0, 266, 10}, {200, 0, 240, 40}, "flag", 5);
    const auto draw = [&] {
        camera.Render(true, false);
        return ReadWindowLetters();
    };
    Rows rows = draw();
    EXPECT_EQ(Describe(rows, 5), "r0 g128 b200 g240 b256 ");
    // The remote view begins at 100, so red lasts 28 pixels, from 20 to 48, and green fills the
    // rest up to 76. The third camera stretches 10 blue pixels over 40.
    EXPECT_EQ(Describe(rows, 30), "r0 g48 r76 g128 b200 g240 b256 ") << "red and green from the remote view";
    // Half of the 84 columns lie left of the window. The first visible one shows 242 in the world,
    // so green lasts 14 pixels.
    EXPECT_EQ(Describe(rows, 80), "g0 b14 r42 g128 b256 ") << "only its right half is on the screen";

    // Both sides shrink by 20, from 56 by 40 to 36 by 20, around the given point. The edge between
    // red and green is at 128, the middle of the view, and so stays at 48 on the screen.
    remote.Zoom(-20, {128, 20});
    rows = draw();
    EXPECT_EQ(remote.GetViewRect(), (Rect{110, 10, 146, 30}));
    EXPECT_EQ(Describe(rows, 30), "r0 g48 r76 g128 b200 g240 b256 ");
    EXPECT_EQ(camera.GetRemoteCameras().size(), 3u);
}

TEST_F(CameraPictures, AreTheSameAfterReading) {
    auto remote = std::make_unique<RemoteCamera>(Rect{100, 0, 156, 40}, Rect{-20, 10, 92, 90}, "flag", 5);
    camera.Render(true, false);
    const Rows rows = ReadWindowLetters();
    std::stringstream stream;
    QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
    writer.WriteObject(remote);
    ASSERT_TRUE(camera.Write(writer));
    writer.Close();
    // The first remote camera must be gone before reading, so that the list holds the copy alone.
    // Objects are read in the order in which they were written.
    remote.reset();
    QuillarksArchive reader(stream);
    reader.ReadObject(remote);
    ASSERT_TRUE(camera.Read(reader));
    EXPECT_EQ(camera.GetRemoteCameras(), std::vector<RemoteCamera*>{remote.get()});
    camera.Render(true, false);
    EXPECT_EQ(ReadWindowLetters(), rows);
    // The place is twice as large as the view: 28 red pixels become 56, and from -20 they reach to
    // 36.
    EXPECT_EQ(Describe(rows, 50), "r0 g36 r92 g128 b256 ");
}

TEST_F(CameraPictures, NeedADisplay) {
    SetDisplayEngine(nullptr);
    EXPECT_THROW(RemoteCamera({0, 0, 10, 10}, {0, 0, 10, 10}, "flag", 0), Camera::CameraException);
    // A constructor that throws must not leave its camera in the main camera's list.
    EXPECT_TRUE(camera.GetRemoteCameras().empty());
}

}  // namespace
