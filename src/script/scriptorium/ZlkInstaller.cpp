#include "script/scriptorium/ZlkInstaller.h"

#include <algorithm>
#include <sstream>
#include <vector>

#include "app/App.h"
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
    if (selection.removalScript && !file.removalScript.empty()) RunScript(file.removalScript);
    const auto install = [&](const EventScript& script) { return InstallEventScript(script); };
    if (selection.eventScripts && !std::all_of(file.eventScripts.begin(), file.eventScripts.end(), install))
        return false;
    const auto run = [&](const std::string& source) { return RunScript(source); };
    return !selection.installScripts || std::all_of(file.installScripts.begin(), file.installScripts.end(), run);
}

void ZlkInstaller::InstallFile(const std::string& path, const ScriptSelection& selection) {
    std::istringstream file(platform::ReadWholeFile(path).value_or(""));
    fileName = path;
    InstallStream(file, selection);
    fileName.clear();
}

void ZlkInstaller::InstallFolder(const std::string& folder, const ScriptSelection& selection) {
    std::vector<std::string> names;
    ListFilesInDirectory(folder, names, "*");
    std::sort(names.begin(), names.end());
    for (const std::string& name : names) {
        GetApp().AdvanceProgress(1);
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
    ZELKMachine machine;
    try {
        machine.StartScript(*script, AgentHandle(), ZELKVar(AgentHandle()), ZELKVar(), ZELKVar());
        machine.SetOutputStream(output);
        RunInstallScript(package + fileName + "\n" + source, [&] { machine.UpdateVM(ZELKMachine::NoLimit); });
    } catch (const std::exception& error) {
        std::ostringstream report;
        report << error.what();
        script->GetDebugInfo()->WriteErrorContext(machine.GetInstructionStart(), report);
        report << '\n';
        machine.StopScript();
        ShowError(report.str());
        return false;
    }
    return true;
}

bool ZlkInstaller::InstallEventScript(const EventScript& script) {
    ZELKCompiler compiler;
    std::unique_ptr<MacroScript> compiled = compiler.Compile(script.source);
    if (!compiled) {
        ShowError(Describe(script.classifier) + "\n" + compiler.DescribeError(script.source));
        return false;
    }
    compiled->SetClassifier(script.classifier);
    if (!theWorld->GetScriptorium().InstallScript(compiled)) {
        ShowError(theCatalogue.GetText(errorTag, 1) + Describe(script.classifier) + theCatalogue.GetText(errorTag, 2));
        return false;
    }
    return true;
}

void ZlkInstaller::ShowError(const std::string& message) const {
    const std::string report = fileName.empty() ? message : fileName + "\n" + message;
    if (!output) return ShowCatalogueError(errorTag, 4, "ZlkInstaller::ShowError", report);
    // On a line of its own, whatever was written before.
    if (output->tellp() > 0) *output << '\n';
    *output << report;
}
