/*
 * Writes and reads a shader's name, parameters and bleed in a layout that grows with the archive's
 * version. Both methods must keep the same order and the same version tests, or all that follows
 * in the archive is misread.
 */
#include "display/scene/Look.h"

#include <algorithm>

#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

void AppliedShader::Write(QuillarksArchive& archive) const {
    const int32_t version = archive.GetVersion();
    const ShaderParameters stored = parameters.value_or(ShaderParameters{});
    archive.Write(name);
    archive.WriteBytes(stored.data(), 8 * sizeof(float));
    if (version >= Since::SixteenParameters) archive.WriteBytes(&stored[8], 8 * sizeof(float));
    if (version >= Since::ShaderBleeds) archive.Write(bleed);
    if (version >= Since::AllParameters) archive.WriteBytes(&stored[16], 48 * sizeof(float));
}

void AppliedShader::Read(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    // Starts at zero, so parameters that an older archive lacks read as 0.
    ShaderParameters stored{};
    archive.Read(name);
    archive.ReadBytes(stored.data(), 8 * sizeof(float));
    if (version >= Since::SixteenParameters) archive.ReadBytes(&stored[8], 8 * sizeof(float));
    if (version >= Since::ShaderBleeds) archive.Read(bleed);
    if (version >= Since::AllParameters) archive.ReadBytes(&stored[16], 48 * sizeof(float));
    parameters.reset();
    // All zeros mean the same as no parameters, so they come back as none.
    if (std::ranges::any_of(stored, [](float value) { return value != 0; })) parameters = stored;
}
