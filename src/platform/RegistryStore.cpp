/*
 * Keeps named texts and numbers in one small text file per key. The constructor turns the key's
 * path into a file name, and from then on the object holds nothing but that name. The getters
 * parse the whole file through Read for each question. The setters go through Set, which reads the
 * file, changes one value and writes all of them back while it holds a mutex that all keys of the
 * process share.
 */
#include "platform/RegistryStore.h"

#include <cerrno>
#include <charconv>
#include <cstddef>
#include <mutex>

#include "platform/DirectoryCache.h"
#include "platform/Files.h"
#include "platform/LateWrites.h"
#include "platform/SystemInfo.h"
#include "platform/TextEncoding.h"

namespace platform {

namespace {

// Reading, changing and writing a key is one step.
std::mutex guard;

// Each line is a value: "text" or "number", its name and its content, with tabs between them.
constexpr std::string_view escapes = "\\\\\tt\rr\nn";

// The table holds pairs: the raw character at an even place, its letter right behind. A tab is
// found at place 2 and becomes a backslash and "t". No tab or line break is left in the result, so
// Read can cut at them before it unescapes.
std::string Escape(std::string_view text) {
    std::string escaped;
    for (const char letter : text) {
        size_t at = 0;
        while (at < escapes.size() && escapes[at] != letter) at += 2;
        if (at < escapes.size())
            escaped.append({'\\', escapes[at + 1]});
        else
            escaped += letter;
    }
    return escaped;
}

std::string Unescape(std::string_view escaped) {
    std::string text;
    for (size_t i = 0; i < escaped.size(); ++i) {
        // A backslash at the very end has no partner and stays as it is.
        if (escaped[i] != '\\' || i + 1 == escaped.size()) {
            text += escaped[i];
            continue;
        }
        // Starts at 1 to search the letters of the pairs; the raw character is then one place
        // before. An unknown pair such as "\x" gives just "x".
        size_t at = 1;
        while (at < escapes.size() && escapes[at] != escaped[i + 1]) at += 2;
        text += at < escapes.size() ? escapes[at - 1] : escaped[i + 1];
        ++i;
    }
    return text;
}

// Returns what is before the separator and moves the line past it: "number\tVolume\t7" gives
// "number" and leaves "Volume\t7". Without a separator it takes everything, so a last line without
// a line break still counts.
std::string_view TakeField(std::string_view& line, char end) {
    const size_t length = line.find(end);
    const std::string_view field = line.substr(0, length);
    // Adding 1 to npos would give 0: nothing would be removed, and the loop in Read would never
    // end.
    line.remove_prefix(length == std::string_view::npos ? line.size() : length + 1);
    return field;
}

}  // namespace

RegistryKey::RegistryKey(std::string_view path) {
    const auto settings = GetPrivateDirectory(Private::Settings);
    // The file name stays empty then: nothing exists, the getters find nothing and the setters
    // return false.
    if (!settings) return;
    // The names of games come from the command line, too.
    std::string name = IsUtf8(path) ? FromUtf8(path) : std::string(path);
    for (char& letter : name) {
        const bool plain = (letter >= '0' && letter <= '9') || (letter >= 'A' && letter <= 'Z') ||
                           (letter >= 'a' && letter <= 'z') || letter == ' ' || letter == '-' || letter == '.';
        // "Software\Keldmark Development\Ambervale" ends as "Software_Keldmark
        // Development_Ambervale.txt". A slash is replaced too, so a name cannot lead out of the
        // registry folder.
        if (!plain) letter = '_';
    }
    file = *settings + "/registry/" + name + ".txt";
}

bool RegistryKey::Exists() const {
    return !file.empty() && GetFileInfo(file).has_value();
}

std::optional<std::string> RegistryKey::GetString(std::string_view name) const {
    // A file that cannot be read looks empty to the getters; only Set tells the two apart.
    const Values values = Read().value_or(Values());
    const auto value = values.find(UpperCase(name));
    const auto* const text = value == values.end() ? nullptr : std::get_if<std::string>(&value->second.content);
    return text && !text->empty() ? std::optional(*text) : std::nullopt;
}

std::optional<int32_t> RegistryKey::GetInteger(std::string_view name) const {
    const Values values = Read().value_or(Values());
    const auto value = values.find(UpperCase(name));
    const auto* const number = value == values.end() ? nullptr : std::get_if<int32_t>(&value->second.content);
    return number ? std::optional(*number) : std::nullopt;
}

bool RegistryKey::SetString(std::string_view name, std::string_view text) {
    return Set(name, std::string(text));
}

bool RegistryKey::SetInteger(std::string_view name, int32_t number) {
    return Set(name, number);
}

std::optional<RegistryKey::Values> RegistryKey::Read() const {
    if (file.empty()) return std::nullopt;
    const auto bytes = ReadWholeFile(file);
    // Tests the errno that the read left behind, so no other call may come between. A file that
    // does not exist yet is no failure but an empty key; otherwise the first Set could never
    // create it.
    if (!bytes && errno != ENOENT) return std::nullopt;
    Values values;
    for (std::string_view rest = bytes ? *bytes : std::string_view(); !rest.empty();) {
        std::string_view line = TakeField(rest, '\n');
        const std::string_view kind = TakeField(line, '\t');
        const std::string name = Unescape(TakeField(line, '\t'));
        int32_t number;
        // Lines of another kind and numbers beyond 32 bits are skipped. Of two lines whose names
        // differ only in case, the later one counts.
        if (kind == "text")
            values[UpperCase(name)] = {name, Unescape(line)};
        else if (kind == "number" && std::from_chars(line.data(), line.data() + line.size(), number).ec == std::errc())
            values[UpperCase(name)] = {name, number};
    }
    return values;
}

bool RegistryKey::Set(std::string_view name, std::variant<std::string, int32_t> content) {
    const std::lock_guard lock(guard);
    // What cannot be read must not be written over.
    auto values = Read();
    if (!values) return false;
    Value& changed = (*values)[UpperCase(name)];
    // An empty name marks an entry that the line above has just made. Comparing the content alone
    // would not do, as a new entry already holds an empty text and storing one would seem no
    // change. An existing entry keeps its first spelling: "VOLUME" changes the value written as
    // "Volume". Equal content leaves the file untouched.
    if (changed.name.empty())
        changed.name = name;
    else if (changed.content == content)
        return true;
    changed.content = std::move(content);
    std::string bytes;
    for (const auto& [key, value] : *values) {
        const auto* const text = std::get_if<std::string>(&value.content);
        bytes += text ? "text\t" : "number\t";
        bytes += Escape(value.name) + "\t";
        bytes += text ? Escape(*text) : std::to_string(std::get<int32_t>(value.content));
        bytes += "\n";
    }
    // The file name is not empty here, since Read would have returned nothing.
    const std::string folder = file.substr(0, file.rfind('/'));
    MakeDirectory(folder);
    DeleteUnfinishedFiles(folder);
    return WriteWholeFile(file, bytes);
}

}  // namespace platform
