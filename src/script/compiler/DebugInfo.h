#pragma once

#include <cstdint>
#include <iosfwd>
#include <map>
#include <string>
#include <string_view>

#include "persistence/PersistentObject.h"

// The source text of a script, and where in it each command of the compiled code begins.
class DebugInfo : public PersistentObject {
  public:
    DebugInfo() = default;
    explicit DebugInfo(std::string source) : source(std::move(source)) {}

    const char* GetClassName() const override { return "DebugInfo"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // The place in the source of the command at or before the offset into the code; 0 when there is none.
    int32_t FindSourceOffset(int32_t codeOffset) const;
    // The piece of the source around that place.
    void WriteErrorContext(int32_t codeOffset, std::ostream& output) const;

    std::string source;
    std::map<int32_t, int32_t> positions;  // from offsets into the code to offsets into the source
};

// A piece of the source with a mark at the position. Adds no line end.
void WriteSourceExcerpt(std::ostream& output, int32_t position, std::string_view source);
