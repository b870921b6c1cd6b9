/*
 * Takes photographs and saves pictures by script, with a display engine that draws nothing and
 * hands back plain green pixels. The tests then look at the image files on disk, the cameras that
 * are left and the printed errors. They cover failures of drawing and writing, images of the game
 * that must not be overwritten, names that change on their way to a file, and camera parts. The
 * engine is set for the whole program, so the fixture puts it in and takes it out again.
 */
#include "agents/manager/AgentManager.h"
#include "common/ErrorReport.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/SharedGallery.h"
#include "display/images/Bitmap.h"
#include "platform/Files.h"
#include "tests/script/TargetTest.h"

// Photographs and pictures, in scripts.
namespace {

// Every picture is green.
class GreenEngine : public DisplayEngine {
  public:
    std::unique_ptr<RenderTarget> CreateRenderTarget(int32_t width, int32_t height) override {
        return std::make_unique<Picture>(Size{width, height});
    }
    bool ReadRenderTarget32(RenderTarget& target, std::vector<uint32_t>& pixels, Size& size) override {
        size = target.GetSize();
        // Opaque green has the same value whether red or blue comes first, so the tests do not
        // depend on the order of the channels.
        pixels.assign(size_t(size.width * size.height), 0xFF00FF00);
        return true;
    }

  private:
    struct Picture : RenderTarget {
        using RenderTarget::RenderTarget;
    };
};

class PhotographWords : public TargetTest {
  protected:
    PhotographWords() { SetDisplayEngine(std::make_unique<GreenEngine>()); }
    // Removes the engine, so that a later test does not draw with this one.
    ~PhotographWords() override { SetDisplayEngine(nullptr); }
    // Gives the text that a script prints when drawing fails; `source` names the function that
    // reports it.
    static std::string FailToDraw(const char* source) {
        return "[" + BuildErrorMessage("display_engine", 17, source) + "]";
    }
};

}  // namespace

TEST_F(PhotographWords, KeepTheWorld) {
    // Photographs a place 3 wide and 5 high around 500, 400. The printed 0 and 1 show that the
    // file exists only after snap.
    EXPECT_EQ(RunThrough("outv snax \"pic\" snap \"pic\" 500 400 3 5 50 outv snax \"pic\" sn32 \"a/../b\" 0 0 2 2 100"),
              "01");
    const GalleryShare gallery = CreatePrivateGallery(FilePath("pic.s16", ImagesDirectory).GetFullPath());
    EXPECT_EQ(gallery->imageCount, 1u);
    EXPECT_EQ(gallery->GetBitmap(0)->GetWidth(), 3);
    EXPECT_EQ(gallery->GetBitmap(0)->GetHeight(), 5);
    // The last of 3 x 5 pixels. 0x07E0 has all six green bits of a 16-bit pixel set and no others.
    EXPECT_EQ(gallery->GetBitmap(0)->GetPixels()[14], 0x07E0);
    // sn32 writes .s32 where snap writes .s16, and slashes in the name become underscores.
    EXPECT_TRUE(Exists("Images/a_.._b.s32"));
    // The camera made for a photograph must not stay with the main camera.
    EXPECT_TRUE(GetMainCamera().GetRemoteCameras().empty());
}

TEST_F(PhotographWords, FailWithoutAFile) {
    // No width, too great a height and an empty name fail alike, and none leaves a file: snax
    // gives 0.
    const std::string failed = FailToDraw("DisplayHandlers::Command_SNAP");
    Check({{"snap \"pic\" 0 0 0 10 100 snap \"pic\" 0 0 10 70000 100 snap \"\" 0 0 9 9 100 outv snax \"pic\"",
            failed + failed + failed + "0"}});
    // Without an engine the failure comes from making the camera, so another source is named.
    SetDisplayEngine(nullptr);
    Check({{"sn32 \"pic\" 0 0 10 10 100 outv snax \"pic\"", FailToDraw("RemoteCamera::RemoteCamera") + "0"}});
}

TEST_F(PhotographWords, LetGoOfPhotographs) {
    RunThrough("snap \"pic\" 0 0 9 9 100 sn32 \"pic\" 0 0 9 9 100");
    // loft gives 1 while an agent still shows the photograph, and 0 once it is gone.
    Check({{"outv loft \"none\"", "0"},
           {"new: simp 2 3 5 \"pic\" 1 0 100 outv loft \"pic\" kill targ outv loft \"pic\"", "10"}});
}

TEST_F(PhotographWords, LeaveTheImagesOfTheGameAlone) {
    const std::string bytes = MakeSpriteFile(1, {MakePlainImage(2, {1, 2})});
    game.Write("Images/wall.s16", bytes);
    // The reason stands on a line of its own inside the brackets, so the closing one is taken off
    // and put back after it.
    const auto fail = [](const char* source) {
        std::string failure = FailToDraw(source);
        failure.pop_back();
        return failure + "\n\"wall\" is an image of the game itself]";
    };
    // sn32 is refused too, although it would write wall.s32 and not the existing wall.s16.
    Check({{"snap \"wall\" 0 0 9 9 100", fail("DisplayHandlers::Command_SNAP")},
           {"sn32 \"wall\" 0 0 9 9 100 outv 1", fail("DisplayHandlers::Command_SN32") + "1"},
           {"outv loft \"wall\"", fail("DisplayHandlers::IntegerRV_LOFT")}});
    // A name that does not belong to the game may be given to imge twice, and can then be
    // photographed and deleted.
    CheckSimple({{"imge \"wall\"", Fail(RunError::Message, "\"wall\" is an image of the game itself")},
                 {"imge \"mine\" imge \"mine\" snap \"mine\" 0 0 9 9 100 outv loft \"mine\"", "0"}});
    EXPECT_EQ(platform::ReadWholeFile("Images/wall.s16"), bytes);
    EXPECT_FALSE(Exists("Images/wall.s32"));
}

TEST_F(PhotographWords, AreShownByTheNameThatTheyWereGiven) {
    // Spaces and dots at the ends are what cleaning a file name may change. The agent must still
    // find the picture, and gall must return the name as it was given.
    for (const char* const name : {"trail ", " trail", "..trail."}) {
        const std::string quoted = "\"" + std::string(name) + "\" ";
        EXPECT_EQ(RunThrough("snap " + quoted + "0 0 9 9 100 new: simp 2 3 5 " + quoted + "1 0 100 outs gall"), name);
    }
}

TEST_F(PhotographWords, SayWhatCannotBeWritten) {
    // Directories in place of the files make writing fail, whatever rights the user has.
    std::filesystem::create_directories("Journal/card.bmp");
    std::filesystem::create_directories("Journal/card.png");
    const auto fail = [](const std::string& file) {
        return Fail(RunError::Message, "Could not write " + DirectoryManager::GetMainDirectory(JournalDirectory, true) +
                                           file + ": Is a directory");
    };
    CheckSimple({{"bmps 0 \"card\" pngs 0 \"card\"", fail("card.bmp") + fail("card.png")}});
}

TEST_F(PhotographWords, ChooseTheCameraOfAPart) {
    // A second camera part with the same number is refused, and must not leave its camera behind.
    event = [](ZELKMachine&) { EXPECT_EQ(GetMainCamera().GetRemoteCameras().size(), 1u); };
    const std::string monitor = "pat: cmra 1 \"\" 0 10.5 11.5 1 200 100 50 400 ";
    // The digits are 200, 100 and 10 run together: the width and height of the view and its left
    // edge, for a part at 10.5.
    CheckCompound({{monitor + monitor + "testevent 0 scam targ 1 outv wndw outv wndh outv wndl",
                    Fail(RunError::CannotAddPart, 1) + "20010010"},
                   {monitor + "scam targ 1 scam targ 2 scam targ 0 zoom 20 0 0 outv wzom",
                    Fail(RunError::NoPart, 2) + "1.000000"},
                   {"pat: cmra 1 \"\" 0 0 0 1 0 100 50 50 outv 1",
                    FailToDraw("EntityImageWithEmbeddedCamera::EntityImageWithEmbeddedCamera") + "1"}});
}

TEST_F(PhotographWords, SavePictures) {
    // Two prints exist already, so prnt must take number 3 instead of overwriting one.
    for (const char* const name : {"print 1.png", "print 2.png"}) game.Write(std::string("Journal/") + name, "");
    // bmps keeps an ending in capitals. pngs adds its own to "a.bmp", writes nothing for the
    // unknown picture 9, and turns "../up" into "_up.png".
    CheckSimple({{"prnt 1 bmps 0 \"Card.BMP\" pngs 0 \"a.bmp\" pngs 9 \"none\" pngs 0 \"../up\"", ""}});
    for (const char* const name : {"print 3.png", "Card.BMP", "a.bmp.png", "_up.png"})
        EXPECT_TRUE(Exists(std::string("Journal/") + name)) << name;
    EXPECT_FALSE(Exists("Journal/none.png"));
    EXPECT_EQ(RunThrough("prnt 0 pngs 0 \"a\""), Fail(RunError::NoTarget) + Fail(RunError::NoTarget));
}
