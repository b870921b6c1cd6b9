/*
 * Tests parts that show the picture of a remote camera inside a compound agent. Adding such a part
 * registers its camera with the main camera, and removing it takes the camera away again. Between
 * the two, the picture has to follow the agent's position, plane, layer and visibility, which the
 * tests read from the camera's sprite or from the draw index. The fixture installs a display
 * engine of its own first, since the cameras need render targets.
 */
#include "agents/parts/CameraPart.h"

#include "display/cameras/CameraSprite.h"
#include "display/cameras/MainCamera.h"
#include "display/cameras/RemoteCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/entity/EntityImageWithEmbeddedCamera.h"
#include "display/scene/DrawIndex.h"
#include "tests/agents/PartTest.h"
#include "tests/persistence/ArchiveObjects.h"

namespace {

class CameraParts : public PartTest {
  protected:
    class Engine : public DisplayEngine {
      public:
        // One pixel for each unit of a 400 by 300 view.
        Engine() { layout.Fit({.size = {400, 300}, .pixels = {400, 300}, .fixedSize = {}}); }

      private:
        std::unique_ptr<RenderTarget> CreateRenderTarget(int32_t width, int32_t height) override {
            return std::make_unique<RenderTarget>(Size{width, height});
        }
    };

    CameraParts() { SetDisplayEngine(std::make_unique<Engine>()); }
    // Takes the engine away again, so that tests after this one do not meet it.
    ~CameraParts() override { SetDisplayEngine(nullptr); }

    // An empty gallery name gives an empty path, for a part without a picture file. The camera's
    // size of 20 by 100 is on purpose higher than the default view.
    static std::unique_ptr<CameraPart> Make(const std::string& gallery, Vector2 offset, Size view = {40, 30}) {
        const FilePath file = gallery.empty() ? FilePath() : GalleryFilePath(gallery);
        return std::make_unique<CameraPart>(file, 0, offset, 5, view, Size{20, 100});
    }
    // The cast is not checked, so the part must have a camera, and a remote one.
    static const CameraSprite& GetPicture(const CameraPart& part) {
        return static_cast<RemoteCamera*>(part.GetCamera())->GetSprite();
    }
};

}  // namespace

TEST_F(CameraParts, FollowTheirAgent) {
    const size_t cameras = GetMainCamera().GetRemoteCameras().size();
    CameraPart& part = Add(2, Make("paper", {0.6f, 0}));
    EXPECT_EQ(GetMainCamera().GetRemoteCameras().size(), cameras + 1);
    EXPECT_EQ(part.flags, 33);
    panel.MoveTo({10.6f, 0});
    // The image adds 11 and 1, the rounded 10.6 and 0.6. The picture rounds their sum of 11.2 to
    // 11, and ends at 11 + 20 = 31; its height of 100 is cut to the view's 30.
    EXPECT_EQ(part.image->position.x, 12) << "both rounded";
    EXPECT_EQ(GetPicture(part).bound, (Rect{11, 0, 31, 30})) << "their sum rounded, and no higher than the view";
    panel.SetPlane(500, 0);
    EXPECT_EQ(part.image->GetPlane(), 505);
    EXPECT_EQ(GetPicture(part).plane, 505);
    panel.SetDrawingLayer(1);
    EXPECT_EQ(part.image->sprite->floating, 1);
    EXPECT_EQ(GetPicture(part).floating, 1);

    EXPECT_EQ(panel.GetPartCamera(2), part.GetCamera());
    EXPECT_EQ(panel.GetPartCamera(0), nullptr);
    EXPECT_EQ(panel.FindPartWithCamera(part.GetCamera()), 2);
    // Part 0 has no camera either, but looking for null must not find it.
    EXPECT_EQ(panel.FindPartWithCamera(nullptr), -1);
    panel.RemovePart(2);
    EXPECT_EQ(GetMainCamera().GetRemoteCameras().size(), cameras);
}

TEST_F(CameraParts, StayInsideMetaRooms) {
    Add(2, Make("paper", {}));
    // The only metaroom covers 1000 by 500 of a larger map, so (3000, 1000) is on the map but in
    // no room. The three camera commands fail one after the other, and the final 0 shows that the
    // script still ran to its end.
    RunThrough("mapk mapd 4000 2000 setv va00 addm 0 0 1000 500 \"\"");
    agent.MoveTo({3000, 1000});
    event = [this](ZELKMachine& machine) { machine.targ = made; };
    const std::string failed = Fail(RunError::NoMetaRoom);
    EXPECT_EQ(RunThrough("testevent 0 scam targ 2 cmra 3000 1000 0 cmrp 3000 1000 1 rtar 2 3 4 cmrt 0 outv wndl"),
              failed + failed + failed + "0");
}

TEST_F(CameraParts, HideWithTheirAgent) {
    GetMainCamera().MoveTo({});
    // Counts camera pictures and lines alone, as other sprites are in the index too. Update comes
    // first, so that Find sees the latest changes.
    const auto countDrawn = [] {
        std::vector<DrawIndex::Entry> found;
        DrawIndex::Get().Update();
        DrawIndex::Get().Find({0, 0, 400, 400}, found);
        return std::ranges::count_if(
            found, [](const auto& entry) { return entry.object->IsCameraPicture() || entry.object->IsLine(); });
    };
    for (const std::string gallery : {"paper", ""}) {
        CameraPart& part = Add(2, Make(gallery, {}));
        panel.DrawLine({100, 100}, {110, 110}, {});
        EXPECT_EQ(countDrawn(), 2) << gallery;
        panel.Hide();
        // A line, a new plane and a copy made while the agent is hidden must not bring anything
        // into view. Afterwards there are 3: the picture and two lines, with nothing from the
        // copy.
        panel.DrawLine({100, 100}, {120, 110}, {});
        panel.SetPlane(300, 0);
        const std::unique_ptr<CameraPart> copy = Store(part, QuillarksArchive::CurrentVersion);
        EXPECT_EQ(countDrawn(), 0) << gallery;
        panel.Show();
        EXPECT_EQ(countDrawn(), 3) << gallery;
        panel.ResetLines();
        panel.RemovePart(2);
    }
}

TEST_F(CameraParts, ComeBackFromArchives) {
    for (const std::string gallery : {"paper", ""}) {
        const std::unique_ptr<CameraPart> part = Make(gallery, {7, 8});
        // No agent moves this part, so it is placed by hand before its bounds are compared.
        part->FollowAgent({100, 200});
        const std::unique_ptr<CameraPart> copy = Store(*part, QuillarksArchive::CurrentVersion);
        EXPECT_EQ(copy->flags, 33);
        EXPECT_EQ(copy->offset, (Vector2{7, 8}));
        ASSERT_TRUE(copy->GetCamera());
        EXPECT_EQ(GetPicture(*copy).bound, GetPicture(*part).bound);
        EXPECT_TRUE(copy->image);
    }
}

TEST_F(CameraParts, StayBehindWhenAnotherAgentIsCopiedAlone) {
    Add(2, Make("paper", {}));
    std::string stored[2];
    // Runs twice: first to make the panel the target for scam, then to store the machine once it
    // has that camera. The second run overwrites what the first one stored. The mode serves as
    // index, so the two modes must be 0 and 1.
    event = [&](ZELKMachine& machine) {
        machine.targ = made;
        for (const auto mode : {QuillarksArchive::CloneOff, QuillarksArchive::CloneAlone}) {
            std::ostringstream stream;
            QuillarksArchive archive(stream, QuillarksArchive::CurrentVersion);
            archive.SetCloneMode(mode);
            archive.WriteObject(&agent);
            archive.WriteObject(&machine);
            archive.Close();
            stored[mode] = UnpackArchive(stream.str());
        }
    };
    RunThrough("testevent 0 scam targ 2 testevent 0");
    EXPECT_NE(stored[QuillarksArchive::CloneOff].find("RemoteCamera"), std::string::npos);
    EXPECT_EQ(stored[QuillarksArchive::CloneAlone].find("RemoteCamera"), std::string::npos);
}

TEST_F(CameraParts, NeedRoomForTheirPicture) {
    // A view without width has no room for a picture, and a missing gallery fails in its own way.
    EXPECT_THROW(Make("paper", {}, {0, 10}), EntityImage::EntityImageException);
    EXPECT_THROW(Make("nowhere", {}), BasicException);
}
