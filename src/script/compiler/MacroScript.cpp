/*
 * Saves a compiled script to an archive and restores it by compiling its stored source anew. Read
 * takes the fields in the order in which Write put them down, but keeps just the classifier, the
 * length of the code and the debug info. The new code is accepted only when it has the old length.
 */
#include "script/compiler/MacroScript.h"

#include <algorithm>
#include <array>

#include "common/ErrorReport.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "script/compiler/ZELKCompiler.h"

namespace {

const RegisterPersistent<MacroScript> registration("MacroScript");

constexpr int32_t unusedField = 0;

// Of the code, only the length matters.
int32_t SkipCode(QuillarksArchive& archive) {
    const auto length = archive.Get<int32_t>();
    if (length < 0) throw QuillarksArchive::Exception("KXA0025: negative size of a script");
    std::array<uint8_t, 4096> part;
    // A code of 5000 bytes is read as 4096 and then 904, so the length in the archive never
    // decides how much memory is taken.
    for (int32_t left = length; left > 0;) {
        const auto size = std::min(left, int32_t(part.size()));
        archive.ReadBytes(part.data(), size_t(size));
        left -= size;
    }
    return length;
}

}  // namespace

bool MacroScript::Write(QuillarksArchive& archive) const {
    archive.Write(unusedField);
    archive.Write(classifier);
    archive.Write(useCount);
    archive.Write(code);
    archive.WriteObject(debugInfo);
    return true;
}

bool MacroScript::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    archive.Get<int32_t>();
    Classifier kind;
    archive.Read(kind);
    // The machines that run the script count themselves again.
    archive.Get<int32_t>();
    const int32_t length = SkipCode(archive);
    std::unique_ptr<DebugInfo> stored;
    archive.ReadObject(stored);

    const auto refuse = [&](const std::string& reason) {
        ThrowErrorMessage("script_error", 4, "MacroScript::Read", kind.Format(true) + "\n" + reason);
    };
    if (!stored) refuse("It has no source");
    ZELKCompiler compiler;
    const std::unique_ptr<MacroScript> compiled = compiler.Compile(stored->source);
    if (!compiled) refuse(compiler.DescribeError(stored->source));
    // Equal lengths do not mean equal bytes: the number of a word may have changed, but it takes
    // two bytes whatever its value.
    if (compiled->code.size() != size_t(length))
        refuse(compiler.DescribeError(stored->source) + "\nCompiled script size has changed");
    // The stored object stays, with new content: other objects in the archive may refer to it.
    *stored = std::move(*compiled->debugInfo);
    compiled->debugInfo = std::move(stored);
    *this = std::move(*compiled);
    // The assignment has just replaced the classifier by that of the new script, which Compile
    // leaves at its default, so this must come after it.
    classifier = kind;
    return true;
}
