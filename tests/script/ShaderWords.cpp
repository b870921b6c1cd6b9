#include "display/scene/ShaderPacks.h"
#include "tests/display/ShaderPackBytes.h"
#include "tests/script/TargetTest.h"
#include "tests/Support.h"
#include "world/map/Map.h"
#include "world/map/MapRecords.h"

// Shaders of authors, in scripts.
namespace {

class ShaderWords : public TargetTest {
  protected:
    ShaderWords() {
        game.Write("Shaders/glow.lxshad", MakeShaderPack({{"SPV ", "code"}}));
        game.Write("Shaders/wave.lxshad", MakeShaderPack({{"SPV ", "code"}, {"META", MakeMeta({}, true)}}));
        game.Write("Shaders/bad.lxshad", "no shader");
        DirectoryManager::ReadFromConfigurationFiles();
        ClearShaderPacks();
    }
    ~ShaderWords() override { ClearShaderPacks(); }
};

}  // namespace

TEST_F(ShaderWords, ChangeAgents) {
    std::string many;
    for (int32_t i = 0; i < 65; ++i) many += " 1";
    CheckSimple({{"shdr \"Glow\" {1 2.5} outs shdr shdr \"\" {} outs shdr", "glow"},
                 {"shdr \"wave\" {} shdb 1 2 3 4 outv shdb", "4"},
                 {"shdr \"none\" {} shdr \"bad\" {} outs shdr",
                  Fail(RunError::NoShader, "none") + Fail(RunError::ShaderFailed, "bad")},
                 {"shdr \"\" 5 shdr \"\" {\"x\"}", Fail(RunError::NotAList) + Fail(RunError::NotANumber)},
                 {"shdr \"glow\" {" + many + "}", Fail(RunError::TooManyShaderParameters)}});
    Check({{"shdr \"none\" {}", Fail(RunError::NoTarget)}});
    const UserSetting off("UserShaders", "0");
    ClearShaderPacks();
    CheckSimple({{"shdr \"None\" {} outs shdr", "none"}});
}

TEST_F(ShaderWords, ChangeMetaRooms) {
    ASSERT_EQ(RunThrough("mapk mapd 4000 2000 outv addm 0 0 1000 500 \"sky\""), "0");
    Check({{"shdm 0 \"Glow\" {7} outs shdm 0", "glow"},
           {"shdm 5000 \"glow\" {} shdm -1 \"\" {} outs shdm 1",
            Fail(RunError::NoMetaRoom) + Fail(RunError::NoMetaRoom) + Fail(RunError::NoMetaRoom)}});
    const MetaRoom& metaRoom = *theWorld->GetMap().GetMetaRoom(0);
    EXPECT_EQ(metaRoom.shaderParameters[0], 7);
    RunThrough("shdm 0 \"\" {8 9}");
    EXPECT_EQ(metaRoom.shaderName + std::to_string(metaRoom.shaderParameters[0]), "0.000000");
}

TEST_F(ShaderWords, CoverTheScreen) {
    CheckSimple({{"shdf \"glow\" {1} shdf \"Glow\" {2} outs shdf", "glow"}});
    ASSERT_EQ(theWorld->shaderEffects.size(), 1u);
    EXPECT_EQ(theWorld->shaderEffects[0].parameters[0], 2);
    theWorld->shaderEffectsChanged = false;
    CheckSimple({{"shdf \"\" {} outs shdf", ""}});
    EXPECT_FALSE(theWorld->shaderEffectsChanged);
    CheckSimple({{"shdf \"glow\" {} shdf \"\" {} outs shdf", ""}});
    EXPECT_TRUE(theWorld->shaderEffectsChanged);
}
