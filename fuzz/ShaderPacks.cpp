/*
 * Reads any bytes as a shader pack, into a new ShaderPack each time. One of the seeds has a block
 * without content.
 */
#include "display/scene/ShaderPacks.h"

#include "fuzz/Fuzzer.h"
#include "tests/display/ShaderPackBytes.h"

namespace {

std::vector<std::string> MakeSeeds() {
    return {MakeShaderPack({{"SPV ", "code"}, {"META", MakeMeta({1, 2, 3, 4}, true)}, {"GLSL", "source"}}),
            MakeShaderPack({{"MSL ", ""}, {"DXIL", "code"}, {"ABCD", "rest"}})};
}

void Run(const std::string& input) {
    ShaderPack pack;
    ReadShaderPack(input, pack);
}

const FuzzTarget target("shaderpacks", MakeSeeds, Run);

}  // namespace
