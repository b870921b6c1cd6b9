/*
 * Checks the reader of shader packs and the search for them by name. The reader gets packs with
 * single numbers overwritten and must name the fault, or return an empty text. The search works on
 * a game folder and remembers packs, failures and the user's setting in global state, which has to
 * be cleared at the start and the end.
 */
#include "display/scene/ShaderPacks.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/display/ShaderPackBytes.h"
#include "tests/persistence/GameFolder.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::IsEmpty;

// Overwrites four bytes without changing the length, so the file differs from a good one in a
// single number.
std::string Replace(std::string bytes, size_t offset, uint32_t number) {
    return bytes.replace(offset, 4, reinterpret_cast<const char*>(&number), 4);
}

TEST(ShaderPacks, AreChecked) {
    // 40 bytes: version at 8, interface version at 12, section count at 16, and the section's
    // offset at 28 and length at 32. The code starts at 36, so offset 41 runs past the end and 35
    // cuts into the table.
    const std::string one = MakeShaderPack({{"SPV ", "code"}});
    // The second section's offset is at 40. Its data belongs at 52, and 51 is the last byte of the
    // first section. Length 0xffffffff in the other pack checks that offset plus length does not
    // wrap round in 32 bits.
    const std::string two = MakeShaderPack({{"SPV ", "code"}, {"ABCD", "rest"}});
    const struct {
        std::string bytes;
        const char* fault;
    } cases[] = {
        {one, ""},
        {one.substr(0, 23), "file too small"},
        {MakeShaderPack({}), "no shader code sections"},
        {"M" + one, "bad magic"},
        {Replace(one, 8, 2), "container version 2 (engine wants 1)"},
        {Replace(one, 12, 3), "interface version 3 (engine wants 1) - rebuild the pack"},
        {Replace(one, 16, 65), "too many sections"},
        {Replace(one, 16, 64), "truncated section table"},
        {Replace(one, 28, 41), "section out of bounds"},
        {Replace(one, 32, 0xffffffff), "section out of bounds"},
        {Replace(one, 28, 35), "section overlaps header/table"},
        {Replace(two, 40, 51), "overlapping sections"},
        {MakeShaderPack({{"SPV ", "a"}, {"SPV ", "b"}}), "duplicate 'SPV ' section"},
        {MakeShaderPack({{"ABCD", "a"}, {"ABCD", "b"}, {"DXIL", "c"}}), ""},
        {MakeShaderPack({{"GLSL", "source"}}), "no shader code sections"},
        {MakeShaderPack({{"MSL ", ""}}), ""},
        {one + std::string(8 << 20, ' '), "file too large (8388648 bytes, limit 8388608)"},
    };
    for (const auto& [bytes, fault] : cases) {
        ShaderPack pack;
        EXPECT_EQ(ReadShaderPack(bytes, pack), fault);
    }
}

TEST(ShaderPacks, TellHowFarTheyDraw) {
    // Distances are capped at 4096. A META section cut to 8 bytes gives its first number to all
    // four sides, and one too short for a number leaves the defaults. None of this is a fault.
    const struct {
        std::string meta;
        ShaderBleed bleed;
        bool readsScene;
    } cases[] = {
        {MakeMeta({1, 2, 3, 0xffffffff}, true), {1, 2, 3, 4096}, true},
        {MakeMeta({5000, 2, 3, 4}, true).substr(0, 8), {4096, 4096, 4096, 4096}, false},
        {"abc", {}, false},
    };
    for (const auto& [meta, bleed, readsScene] : cases) {
        ShaderPack pack;
        EXPECT_EQ(ReadShaderPack(MakeShaderPack({{"META", meta}, {"SPV ", "code"}}), pack), "");
        EXPECT_EQ(pack.defaultBleed, bleed);
        EXPECT_EQ(pack.readsScene, readsScene);
        EXPECT_EQ(std::string(pack.spirv.begin(), pack.spirv.end()), "code");
    }
}

TEST(ShaderPacks, AreFoundByNameAndReportedOnce) {
    GameFolder game;
    game.Write("Shaders/fx_glow.lxshad", MakeShaderPack({{"SPV ", "code"}}));
    ASSERT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
    ClearShaderPacks();
    const auto find = [](const std::string& name, bool isThere) {
        testing::internal::CaptureStderr();
        EXPECT_EQ(FindShaderPack(name) != nullptr, isThere) << name;
        return testing::internal::GetCapturedStderr();
    };
    EXPECT_TRUE(ShaderPackExists("FX/Glow "));
    EXPECT_FALSE(ShaderPackExists("../Shaders/fx_glow"));
    // Case, the slash and the space at the end make no difference: both names lead to the same
    // pack in memory.
    EXPECT_EQ(FindShaderPack("FX/Glow "), FindShaderPack("fx_glow"));
    EXPECT_THAT(find("", false), IsEmpty());

    EXPECT_THAT(
        find("Mist", false),
        AllOf(HasSubstr("ShaderPack 'Mist': cannot open "), HasSubstr("(errno 2)\n  shader path details: key='mist'"),
              HasSubstr("exists=no, regular-file=no, status-error='"), HasSubstr("  configured shader directories: ")));
    // The failure was stored under the key 'mist', so the other spelling is silent too.
    EXPECT_THAT(find("mist", false), IsEmpty());
    game.Write("Shaders/mist.lxshad", "nonsense");
    EXPECT_THAT(find("mist", false), IsEmpty());
    // Until the name is evicted, the file that has appeared since is neither used nor reported.
    EvictShaderPack("mist");
    EXPECT_EQ(find("mist", false), "ShaderPack 'mist': file too small\n");
    game.Write("Shaders/mist.lxshad", MakeShaderPack({{"SPV ", "code"}}));
    // No eviction is needed this time: the good file in place of the damaged one is found by the
    // next search.
    EXPECT_THAT(find("mist", true), IsEmpty());

    EXPECT_TRUE(UserShadersEnabled());
    game.Set(UserConfig(), "UserShaders", "0");
    // The setting is remembered from its first use until the packs are cleared.
    EXPECT_TRUE(UserShadersEnabled());
    ClearShaderPacks();
    EXPECT_FALSE(UserShadersEnabled());
    // Otherwise the remembered 0 would reach later tests.
    ClearShaderPacks();
}

}  // namespace
