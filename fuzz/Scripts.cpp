#include <sstream>
#include <stdexcept>

#include "fuzz/Fuzzer.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/language/LanguageAssembly.h"
#include "script/scriptorium/ScriptFileReader.h"
#include "tests/script/CodeListing.h"
#include "tests/script/SourceWriter.h"

// Source text: of one script, and of a file of scripts.

namespace {

const ZELKDescription& GetLanguage() {
    if (theZELKDescription.GetTables().empty()) RegisterLanguageTables(theZELKDescription, {});
    return theZELKDescription;
}

std::vector<std::string> MakeScripts() {
    SourceWriter writer(GetLanguage(), 1);
    std::vector<std::string> scripts = {"", "setm va00 " + std::string(1000, '{') + std::string(1000, '}'),
                                        "doif '\\n' = %101 elif \"\\0\" <> va00 * note\nelse endi"};
    while (scripts.size() < 1000) scripts.push_back(writer.WriteScript(1 + scripts.size() % 10));
    return scripts;
}

// What compiles can be read by a machine, and what doesn't has its error inside of the text.
void Compile(const std::string& source) {
    static ZELKCompiler compiler;
    if (const auto script = compiler.Compile(source))
        CodeListing(GetLanguage(), *script);
    else if (size_t(compiler.GetErrorPosition()) > source.size() || compiler.GetErrorText().empty())
        throw std::logic_error("an error without a place or a text");
    compiler.DescribeError(source);
}

std::vector<std::string> MakeFiles() {
    const std::string lines[] = {"scrp 1 2 3 4\n", "rscr\n", "endm\n", "endm\r\nendm\n", "iscr\n", "* note\n", "\n"};
    std::vector<std::string> files = MakeScripts();
    for (size_t i = 0; i + 1 < files.size(); ++i) files[i] = lines[i % 7] + files[i] + lines[i / 7 % 7] + files[i + 1];
    return files;
}

void ReadFile(const std::string& text) {
    std::istringstream input(text);
    const ScriptFile file = ReadScriptFile(input);
    for (const EventScript& script : file.eventScripts) Compile(script.source);
    for (const std::string& script : file.installScripts) Compile(script);
}

const FuzzTarget compilerTarget("compiler", MakeScripts, Compile);
const FuzzTarget fileTarget("scriptfiles", MakeFiles, ReadFile);

}  // namespace
