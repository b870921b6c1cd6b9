/*
 * Runs the shader check on any bytes, with the code of two shaders as seeds.
 */
#include "display/gpu/ShaderCheck.h"
#include "fuzz/Fuzzer.h"
#include "Invert.h"
#include "Paint.h"

namespace {

template <size_t wordCount>
std::string GetBytes(const uint32_t (&code)[wordCount]) {
    // The parameter is a reference to an array, so sizeof gives its full size in bytes: 3 words
    // make 12.
    return {reinterpret_cast<const char*>(code), sizeof code};
}

std::vector<std::string> MakeSeeds() {
    return {GetBytes(Invert), GetBytes(Paint)};
}

void Run(const std::string& input) {
    FindShaderFault({reinterpret_cast<const uint8_t*>(input.data()), input.size()}, 1);
}

const FuzzTarget target("shadercode", MakeSeeds, Run);

}  // namespace
