/*
 * Finds out from the arguments what the program was started for. They are first joined with
 * blanks, so a name or path that was split into several arguments is whole again. ReadCommandLine
 * looks for a screen saver mode first, and only without one takes the text as the name of a game,
 * after an optional autokill switch.
 */
#include "app/CommandLine.h"

#include <filesystem>
#include <optional>
#include <string_view>

#include "common/FileNames.h"

namespace {

std::string Join(const std::vector<std::string>& arguments) {
    std::string text;
    for (const std::string& argument : arguments) text += (text.empty() ? "" : " ") + argument;
    return text;
}

std::optional<CommandLine::Mode> FindScreenSaverMode(std::string_view text) {
    using Mode = CommandLine::Mode;
    for (const auto& [letter, mode] :
         {std::pair('s', Mode::ScreenSaver), {'p', Mode::Preview}, {'c', Mode::Configuration}}) {
        // The bare letter must be a word of its own: the name of a game may begin with it.
        const bool isBare = text.starts_with(letter) && (text.size() == 1 || text[1] == ' ');
        // Only the two first characters count, and only small letters: "/s" and "-s Name" are
        // switches, "/S" is not.
        const bool isSwitch = text.size() > 1 && (text[0] == '/' || text[0] == '-') && text[1] == letter;
        if (isBare || isSwitch) return mode;
    }
    return std::nullopt;
}

std::string FindScreenSaverGame(const std::string& text, const std::filesystem::path& program) {
    std::string extension = program.extension();
    ToLowerInPlace(extension);
    // The file name wins over the arguments: Name.SCR gives Name, as only the extension is put in
    // small letters.
    if (extension == ".scr") return program.stem();
    // The switch alone names no game.
    const size_t lastBlank = text.rfind(' ');
    return lastBlank == std::string::npos ? "" : text.substr(lastBlank + 1);
}

}  // namespace

CommandLine ReadCommandLine(const std::vector<std::string>& arguments, const std::string& programPath) {
    const std::string text = Join(arguments);
    if (const auto mode = FindScreenSaverMode(text)) return {*mode, false, FindScreenSaverGame(text, programPath)};

    CommandLine result;
    std::string_view name = text;
    // The form with the blank must be tried first: "--autokill Name" then leaves "Name", while the
    // short form would leave the blank in front. The short form serves the switch that stands
    // alone, which leaves the name empty.
    for (const std::string_view autokill : {"--autokill ", "--autokill"}) {
        if (!name.starts_with(autokill)) continue;
        result.autokill = true;
        name.remove_prefix(autokill.size());
    }
    result.gameName = name;
    return result;
}

std::string FindCrashReportPath(const std::vector<std::string>& arguments) {
    constexpr std::string_view option = "--crash-report-dialog";
    const std::string text = Join(arguments);
    const size_t place = text.find(option);
    if (place == std::string::npos) return {};
    std::string_view path = std::string_view(text).substr(place + option.size());
    // When only blanks follow, the search gives npos; the smaller of the two keeps the cut within
    // the text and leaves an empty path.
    path.remove_prefix(std::min(path.find_first_not_of(" \t"), path.size()));
    if (!path.starts_with('"')) return std::string(path);
    path.remove_prefix(1);
    // A quoted path ends at the next quote, and what follows is dropped. Without a closing quote
    // the whole rest is taken.
    return std::string(path.substr(0, path.find('"')));
}
