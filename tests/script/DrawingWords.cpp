/*
 * Runs short scripts that change how an agent looks, and compares what they print, or the state
 * they leave in the sprite, with what is expected. Where a script does not print a value, a test
 * puts a lambda into event, and testevent 0 calls it with the running machine. The dialect is
 * global and decides how operands are read, so the fixture's destructor sets it back to the
 * standard one.
 */
#include "common/Dialect.h"
#include "common/Numbers.h"
#include "display/cameras/MainCamera.h"
#include "display/entity/EntityImage.h"
#include "display/images/TintManager.h"
#include "display/scene/Sprite.h"
#include "tests/script/TargetTest.h"

// How agents are drawn, in scripts.
namespace {

const std::string noHandle = "[AHE0001: Attempt to access NULL handle]";

class DrawingWords : public TargetTest {
  protected:
    DrawingWords() {
        game.Write("Images/gate.s16", MakeSpriteFile(1, {MakePlainImage(2, {1, 2}), MakePlainImage(2, {3, 4})}));
        DirectoryManager::ReadFromConfigurationFiles();
    }
    ~DrawingWords() override { theDialect = Dialect::Standard; }

    // As the script leaves its target.
    static DrawOptions GetOptions(const std::string& source) {
        DrawOptions options;
        // The lambda writes to a local by reference, so event must not be called again once this
        // method has returned.
        event = [&](ZELKMachine& machine) { options = machine.targ.AsAgent().image->sprite->look; };
        CheckSimple({{source + " testevent 0", ""}});
        return options;
    }
};

}  // namespace

// Angles wrap into 0 to 359: -1 becomes 359, and 725 less two turns becomes 5. The pivot given to
// rotp is rounded, 10.6 to 11 and 3.2 to 3, and reads as -1 while none is set.
TEST_F(DrawingWords, MirrorTurnAndScale) {
    CheckSimple(
        {{"mira 2 outv mira flip 1 flip 0 outv flip", "10"},
         {"rota 360 outv rota rota -1 outv rota rota 725 outv rota", "03595"},
         {"outv rotp 1 rotp 10.6 3.2 1 outv rotp 1 outv rotp 2 outv rotp 3 rotp 0 0 0 outv rotp 1", "-1113-1-1"},
         {"scle 2 1 outv scle scle 2.0 0 outv scle", "2.0000001.000000"}});
}

TEST_F(DrawingWords, DrawAroundTheImage) {
    DrawOptions options = GetOptions("shad 128 4 5 1 outl 1 300 2 3 7");
    // The standard dialect negates the shadow offset, while Brinelings below takes 4 as it stands.
    EXPECT_TRUE(options.shadowed && options.shadowOffsetX == -4 && options.shadowOffsetY == -5);
    // A colour keeps its low byte: 300 - 256 = 44.
    EXPECT_TRUE(options.outlined && options.outlineRed == 44 && options.outlineRadius == 7);
    // Other games have their operands in another order, or fewer of them.
    theDialect = Dialect::Brinelings;
    options = GetOptions("shad 128 4 5 1");
    EXPECT_EQ(options.shadowOffsetX, 4);
    theDialect = Dialect::Mossbrook;
    event = [](ZELKMachine& machine) { EXPECT_EQ(machine.targ.AsAgent().image->sprite->look.transparency, 100); };
    CheckSimple({{"alph 1 100 testevent 0", ""}});
}

TEST_F(DrawingWords, TellTransparentPixels) {
    event = [](ZELKMachine& machine) { machine.targ.AsAgent().MoveTo({100, 100}); };
    CheckSimple({{"testevent 0 outv tran 101 101 outv tran 99 101", "01"}});
}

TEST_F(DrawingWords, Tint) {
    CheckSimple({{"outv tint 1 tint 130 2 3 4 5 outv tint 1 outv tint 5 outv tint 0 outv tint 6", "-11305-1-1"},
                 {"tint 1 2 3 4 5 tint -1 -1 -1 0 0 outv tint 1", "-1"},
                 {"wtnt 300 384 1 1 1 1 wtnt -1 2 2 2 2 2 tntw 1000 outv tint 1", "128"},
                 {"tino 1 2 3 4 5 pose 0 pose 1", Fail(RunError::NoPoseOfPart, 1, 0, 0)}});
    // Red was 384 - 256 = 128. It was set for tint 300 and read through 1000, yet it stands in
    // tint 0, and wtnt -1 did not overwrite it.
    EXPECT_EQ(theWorld->GetTint(0).GetParameters().rawRed, 128);
}

TEST_F(DrawingWords, ChangeTheSpriteFile) {
    CheckSimple(
        {{"outs gall gall \"GATE\" 1 outs gall pose 0 pose 1", "doorgate" + Fail(RunError::NoPoseOfPart, 1, 0, 0)},
         {"gall \"none\" 0 outs gall gall \"../Images/gate\" 0 outs gall", "doordoor"},
         {"tint 1 2 3 4 5 galt \"gate\" 0 outs gall outv tint 1", "gate1"}});
    std::string damaged = MakeSpriteFile(1, {MakePlainImage(2, {1, 2})});
    // Without its last byte the file lacks part of a pixel, so gall reports it and the agent keeps
    // showing door.
    damaged.pop_back();
    game.Write("Images/damaged.s16", damaged);
    CheckSimple({{"gall \"damaged\" 0 outs gall outv show", "[Truncated S16 pixels]door1"}});
    CheckCompound({{"imge \"../copy\" imge \"copy\"", Fail(RunError::OutOfRange)}});
    EXPECT_TRUE(Exists("Images/copy.s16"));
}

TEST_F(DrawingWords, ShowAllImagesOfTheNewSpriteFile) {
    // One starts with a single image, the other with two from image 3 on, so a kept image count,
    // base or pose would show. From image 1 of gate one image is left, so the former pose 1 falls
    // back to 0.
    const std::string small = "new: simp 2 3 5 \"gate\" 1 0 0 ", late = "new: simp 2 3 5 \"door\" 2 3 0 ";
    Check({{small + "gall \"door\" 0 pose 5 outv wdth puhl 5 1 1 anim [4 5 255]", "15"},
           {small + "gall \"door\" 4 pose 5 outv wdth pose 6", "15" + Fail(RunError::NoPoseOfPart, 6, 0, -4)},
           {late + "gall \"gate\" 0 outv abba outv base outv pose pose 1 outv pose", "0001"},
           {late + "pose 1 gall \"gate\" 1 outv abba outv base outv pose pose 0 outv wdth", "1002"},
           {small + "tino 1 2 3 4 5 gall \"door\" 0 pose 5 outv wdth", "15"},
           {"new: comp 2 3 5 \"door\" 2 3 0 pat: dull 1 \"gate\" 0 0 0 1 "
            "gall \"gate\" 0 pose 1 outv wdth part 1 gall \"door\" 0 pose 5 outv pwth",
            "215"}});
}

TEST_F(DrawingWords, ChangeTheSpriteFileOfAnAgentThatTheCameraFollows) {
    for (const std::string kind : {"simp", "comp"}) {
        event = [](ZELKMachine& machine) { GetMainCamera().StartTracking(machine.targ, {75, 75}, Camera::Hard, 0); };
        RunThrough("new: " + kind + " 2 3 5 \"door\" 5 1 100 testevent 0 gall \"gate\" 0");
        EXPECT_TRUE(GetMainCamera().GetTrackedAgent().IsValid()) << kind;
    }
    // The main camera outlives the test, so it must not go on following this agent.
    GetMainCamera().StopTracking();
}

TEST_F(DrawingWords, NeedATarget) {
    const std::string missing = Fail(RunError::NoTarget);
    Check({{"mira 1 alph 1 1 outv tint 1 gall \"gate\" 0 tntw 5 line 1 1 2 2 0 0 0 0 0",
            missing + missing + missing + missing + missing + missing},
           {"shad 1 1 1 1 scle 1 1 strc 1 1 1 outv scle", noHandle + noHandle + noHandle + missing}});
}
