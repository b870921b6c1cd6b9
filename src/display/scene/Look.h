#pragma once

#include <optional>
#include <string>

#include "display/engine/DrawOptions.h"
#include "display/engine/ShaderParameters.h"

class QuillarksArchive;

// The shader that scripts have given to something; without a name, none.
struct AppliedShader {
    void Write(QuillarksArchive& archive) const;
    void Read(QuillarksArchive& archive);
    bool operator==(const AppliedShader&) const = default;

    static constexpr ShaderBleed DefaultBleed = {-1, -1, -1, -1};

    std::string name;
    std::optional<ShaderParameters> parameters;  // without them they are all 0
    ShaderBleed bleed = DefaultBleed;            // each side from -1 on
};

// What an image looks like, whatever its pixels are. Scripts change it, archives hold it, copies take it over, and the
// sprite draws by it: all of it stands here, and only here. What both display engines do by themselves is a draw
// option.
struct Look : DrawOptions {
    bool operator==(const Look&) const = default;

    AppliedShader shader;
};
