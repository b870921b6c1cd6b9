/*
 * Compiles script source, splits files into scripts, and reads back the scripts of an archive. The
 * three targets share the seeds of MakeScripts: MakeFiles joins them with the lines that divide a
 * file, and MakeSavedScripts compiles them and saves them in a Scriptorium. Beyond surviving their
 * input, Compile and ReadSavedScripts check rules on the result and throw a logic_error when one
 * is broken. GetLanguage fills the global tables and messages at its first call, which MakeScripts
 * makes before anything is written or compiled for the seeds.
 */
#include <sstream>
#include <stdexcept>

#include "common/Catalogue.h"
#include "fuzz/Fuzzer.h"
#include "persistence/QuillarksArchive.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/language/LanguageAssembly.h"
#include "script/scriptorium/ScriptFileReader.h"
#include "script/scriptorium/Scriptorium.h"
#include "tests/script/CodeListing.h"
#include "tests/script/SourceWriter.h"

// Source text, of one script and of a file of scripts, and the scripts of a saved world.

namespace {

const ZELKDescription& GetLanguage() {
    // Tables that are already there mean that the messages have been read too. The catalogue text
    // is built here, with 22 entries under each of the two tags, so no catalogue file is needed.
    if (theZELKDescription.GetTables().empty()) {
        RegisterLanguageTables(theZELKDescription, {});
        std::string messages;
        for (const char* const tag : {"orderise", "script_error"}) {
            messages += std::string("ARRAY \"") + tag + "\" 22\n";
            for (int i = 0; i < 22; ++i) messages += "\"error %s\"\n";
        }
        theCatalogue.ReadText(messages, "messages");
    }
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
    // One compiler serves all inputs, so whatever a compilation leaves in it is there for the next
    // one.
    static ZELKCompiler compiler;
    // A failure must have a text and a position inside the source or right at its end. The cast
    // turns a negative position into a huge number, so one comparison checks both sides: for 10
    // characters, 0 to 10 pass, while 11 and -1 throw.
    if (const auto script = compiler.Compile(source))
        CodeListing(GetLanguage(), *script);
    else if (size_t(compiler.GetErrorPosition()) > source.size() || compiler.GetErrorText().empty())
        throw std::logic_error("an error without a place or a text");
    // Called after a success as well, when there is no error to describe.
    compiler.DescribeError(source);
}

std::vector<std::string> MakeFiles() {
    const std::string lines[] = {"scrp 1 2 3 4\n", "rscr\n", "endm\n", "endm\r\nendm\n", "iscr\n", "* note\n", "\n"};
    std::vector<std::string> files = MakeScripts();
    // The next script is still unchanged when it is read here, so each result joins two plain
    // scripts; the last one stays alone. The first line goes round with i and the middle one with
    // i / 7, which gives all 49 pairs: i = 9 takes lines[2] and lines[1].
    for (size_t i = 0; i + 1 < files.size(); ++i) files[i] = lines[i % 7] + files[i] + lines[i / 7 % 7] + files[i + 1];
    return files;
}

void ReadFile(const std::string& text) {
    std::istringstream input(text);
    const ScriptFile file = ReadScriptFile(input);
    for (const EventScript& script : file.eventScripts) Compile(script.source);
    for (const std::string& script : file.installScripts) Compile(script);
}

// What the archive of a saved world holds, without its compression.
std::vector<std::string> MakeSavedScripts() {
    std::vector<std::string> saved;
    for (const std::string& source : MakeScripts()) {
        if (saved.size() == 100) break;
        Scriptorium scripts;
        for (int32_t event = 0; event < 3; ++event) {
            // Only event 2 gets the script from the source. The other two make sure that the
            // archive holds several scripts of one family, genus and species.
            auto script = ZELKCompiler().Compile(event == 2 ? source : "stop");
            script->SetClassifier({1, 2, 3, event});
            scripts.InstallScript(script);
        }
        std::stringstream stream;
        QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
        scripts.Write(writer);
        writer.Close();
        QuillarksArchive reader(stream);
        // Valid only until the next emplace_back, which may move the strings.
        std::string& payload = saved.emplace_back();
        try {
            for (;;) payload.push_back(reader.Get<char>());
        } catch (const QuillarksArchive::Exception&) {
        }
    }
    return saved;
}

// What is accepted is sound.
void ReadSavedScripts(const std::string& payload) {
    std::stringstream stream;
    QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
    writer.WriteBytes(payload.data(), payload.size());
    writer.Close();
    Scriptorium scripts;
    try {
        QuillarksArchive reader(stream);
        scripts.Read(reader);
    } catch (const BasicException&) {
        // To refuse a payload is a proper result. The checks below are for those that were read
        // without an exception.
        return;
    }
    // The scripts and the lists by event must agree: each classifier has to lead to a script, and
    // its event has to know the family, genus and species. Removing the scripts one by one then
    // works on the same data.
    for (const Classifier& kind : scripts.GetClassifiers()) {
        CodeListing(GetLanguage(), *scripts.FindScript(kind));
        if (!scripts.GetEventClassifiers(kind.Event()).contains({kind.Family(), kind.Genus(), kind.Species()}))
            throw std::logic_error("a script that its event does not know");
        scripts.RemoveScript(kind);
    }
}

const FuzzTarget compilerTarget("compiler", MakeScripts, Compile);
const FuzzTarget fileTarget("scriptfiles", MakeFiles, ReadFile);
const FuzzTarget savedTarget("savedscripts", MakeSavedScripts, ReadSavedScripts);

}  // namespace
