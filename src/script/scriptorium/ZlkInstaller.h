#pragma once

#include <iosfwd>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class MacroScript;
struct EventScript;
struct ScriptFile;

// Which scripts of a file are used.
struct ScriptSelection {
    bool eventScripts = true;
    bool installScripts = true;
    bool removalScript = false;
};

// Puts files of scripts to work: runs the removal script, then installs the event scripts into the world, then runs the
// install scripts. The first error ends the installation; what was done before it stays. But a world never gets some
// event scripts of a file while others are refused, since machines run older ones.
class ZlkInstaller {
  public:
    // The stream takes the output of the scripts and all reports of errors. Without one, errors go to the error dialog.
    // Scripts that come out of a package tell which one it is.
    explicit ZlkInstaller(std::ostream* output = nullptr, std::string package = {})
        : output(output), package(std::move(package)) {}

    // False after an error. An error in the removal script does not count.
    bool InstallStream(std::istream& input, const ScriptSelection& selection = {});
    // A file that cannot be opened counts as empty.
    void InstallFile(const std::string& path, const ScriptSelection& selection = {});
    // All ".zlk" files of the folder, in the order of their names, each for itself. The path ends with its separator.
    void InstallFolder(const std::string& folder, const ScriptSelection& selection = {});

    // Would the world take all event scripts of the file now?
    bool MayInstall(const ScriptFile& file) const;

    // Runs a script to its end, on behalf of no agent. False after an error.
    bool RunScript(const std::string& source);

  private:
    using CompiledScripts = std::vector<std::unique_ptr<MacroScript>>;
    static CompiledScripts Compile(const std::vector<EventScript>& scripts, std::string& error);
    bool MayInstall(const CompiledScripts& scripts) const;
    bool InstallEventScripts(const std::vector<EventScript>& scripts) const;
    void ShowError(const std::string& message) const;

    std::ostream* output;
    std::string package;
    std::string fileName;  // of the file that is being installed
};
