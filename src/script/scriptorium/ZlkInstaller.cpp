/*
 * Installs the scripts of a text, a file or a folder into the world. The text is split by
 * ReadScriptFile; then the removal script runs, the event scripts go into the Scriptorium, and the
 * install scripts run, each step only if the selection asks for it. Event scripts are compiled and
 * checked together before the first is installed. Mistakes go through ShowError, to the output
 * stream if there is one and to a catalogue message otherwise, headed by fileName while a file is
 * being installed.
 */
#include "script/scriptorium/ZlkInstaller.h"

#include <algorithm>
#include <sstream>
#include <vector>

#include "common/Catalogue.h"
#include "common/ErrorReport.h"
#include "persistence/FilePath.h"
#include "platform/Files.h"
#include "script/compiler/MacroScript.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/machine/ScriptTime.h"
#include "script/machine/ZELKMachine.h"
#include "script/scriptorium/ScriptFileReader.h"
#include "script/scriptorium/Scriptorium.h"
#include "world/World.h"
#include "world/WorldHooks.h"

namespace {

constexpr const char* errorTag = "script_error";

std::string Describe(const Classifier& classifier) {
    std::string text = classifier.Format(true);
    classifier.AppendHelpName(text);
    return text;
}

}  // namespace

bool ZlkInstaller::InstallStream(std::istream& input, const ScriptSelection& selection) {
    const ScriptFile file = ReadScriptFile(input);
    // The result is ignored: a removal script that fails does not keep the new scripts out.
    if (selection.removalScript && !file.removalScript.empty()) RunScript(file.removalScript);
    if (selection.eventScripts && !InstallEventScripts(file.eventScripts)) return false;
    const auto run = [&](const std::string& source) { return RunScript(source); };
    // Stops at the first script that fails; those before it have already had their effect.
    return !selection.installScripts || std::all_of(file.installScripts.begin(), file.installScripts.end(), run);
}

void ZlkInstaller::InstallFile(const std::string& path, const ScriptSelection& selection) {
    // A file that cannot be read counts as an empty text, which installs nothing and reports
    // nothing.
    std::istringstream file(platform::ReadWholeFile(path).value_or(""));
    fileName = path;
    InstallStream(file, selection);
    fileName.clear();
}

void ZlkInstaller::InstallFolder(const std::string& folder, const ScriptSelection& selection) {
    std::vector<std::string> names;
    ListFilesInDirectory(folder, names, "*");
    // Sorted by character codes, so that the order does not depend on the directory: "a10.zlk"
    // comes before "a9.zlk".
    std::sort(names.begin(), names.end());
    for (const std::string& name : names) {
        GetWorldHooks().advanceProgress(1);
        // The names are joined without a separator, so the folder has to end with one.
        if (name.ends_with(".zlk")) InstallFile(folder + name, selection);
    }
}

bool ZlkInstaller::RunScript(const std::string& source) {
    ZELKCompiler compiler;
    const std::unique_ptr<MacroScript> script = compiler.Compile(source);
    if (!script) {
        ShowError(compiler.DescribeError(source));
        return false;
    }
    // Declared after the script and therefore destroyed before it: the machine's destructor still
    // gives back its use of the script.
    ZELKMachine machine;
    try {
        machine.StartScript(*script, AgentHandle(), ZELKVar(AgentHandle()), ZELKVar(), ZELKVar());
        machine.SetOutputStream(output);
        // NoLimit runs the script to its end in this one call, so commands that would have to wait
        // throw instead.
        RunInstallScript(package + fileName + "\n" + source, [&] { machine.UpdateVM(ZELKMachine::NoLimit); });
    } catch (const ScriptsGivenUp&) {
        return false;
    } catch (const std::exception& error) {
        std::ostringstream report;
        report << error.what();
        script->GetDebugInfo()->WriteErrorContext(machine.GetInstructionStart(), report);
        report << '\n';
        // An error thrown by UpdateVM does not stop the script, so it is ended here before the
        // report is shown.
        machine.StopScript();
        ShowError(report.str());
        return false;
    }
    return true;
}

// Those before the first mistake.
ZlkInstaller::CompiledScripts ZlkInstaller::Compile(const std::vector<EventScript>& scripts, std::string& error) {
    CompiledScripts compiled;
    for (const EventScript& script : scripts) {
        ZELKCompiler compiler;
        compiled.push_back(compiler.Compile(script.source));
        if (!compiled.back()) {
            // The failed script was pushed as null; without this, MayInstall would read through
            // it.
            compiled.pop_back();
            error = Describe(script.classifier) + "\n" + compiler.DescribeError(script.source);
            break;
        }
        // The source that is compiled does not carry the classifier, yet the Scriptorium files the
        // script under it.
        compiled.back()->SetClassifier(script.classifier);
    }
    return compiled;
}

bool ZlkInstaller::MayInstall(const CompiledScripts& scripts) const {
    const auto refused = std::ranges::find_if(
        scripts, [](const auto& script) { return !theWorld->GetScriptorium().MayInstall(*script); });
    if (refused == scripts.end()) return true;
    ShowError(theCatalogue.GetText(errorTag, 1) + Describe((*refused)->GetClassifier()) +
              theCatalogue.GetText(errorTag, 2));
    return false;
}

bool ZlkInstaller::MayInstall(const ScriptFile& file) const {
    std::string ignored;
    // Compile errors are not shown here, and scripts from the first mistake on are not checked.
    return MayInstall(Compile(file.eventScripts, ignored));
}

bool ZlkInstaller::InstallEventScripts(const std::vector<EventScript>& scripts) const {
    std::string error;
    CompiledScripts compiled = Compile(scripts, error);
    // Checked for all before any is installed, so a refusal leaves the Scriptorium as it was.
    if (!MayInstall(compiled)) return false;
    for (std::unique_ptr<MacroScript>& script : compiled) theWorld->GetScriptorium().InstallScript(script);
    // The scripts before the mistake are installed by now, but the result is false, and
    // InstallStream then runs no install scripts.
    if (!error.empty()) ShowError(error);
    return error.empty();
}

void ZlkInstaller::ShowError(const std::string& message) const {
    const std::string report = fileName.empty() ? message : fileName + "\n" + message;
    if (!output) return ShowCatalogueError(errorTag, 4, "ZlkInstaller::ShowError", report);
    // On a line of its own, whatever was written before.
    if (output->tellp() > 0) *output << '\n';
    *output << report;
}
