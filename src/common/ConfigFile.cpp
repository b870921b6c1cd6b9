/*
 * Reads settings text into a map of keys and values, and merges changed entries back into the text
 * that is on disk at that moment. ReadLine splits a single line for both directions: ReadText
 * stores its pairs in the values, while ChangeConfigText uses it to find the lines that a change
 * touches. Set and Remove alter the values at once and note the change, and Save applies those
 * notes to a fresh copy of the file. Load has to come before Set, which does nothing without a
 * file name.
 */
#include "common/ConfigFile.h"

#include <algorithm>
#include <set>
#include <string_view>
#include <utility>

#include "common/Characters.h"
#include "common/ConfigLine.h"
#include "common/Numbers.h"
#include "platform/Files.h"

// A line holds a key and a value, both bare or in double quotes, and perhaps a comment after "#".

namespace {

void SkipSpace(std::string_view line, size_t& position) {
    while (position < line.size() && IsSpace(line[position])) ++position;
}

// Expects the position on the opening quote, moves it behind the closing one, and appends to a
// token that comes in empty. An unknown escape gives false, so the path "C:\dir" has to be written
// with two backslashes.
bool ReadQuotedToken(std::string_view line, size_t& position, std::string& token) {
    for (++position; position < line.size(); ++position) {
        const char character = line[position];
        if (character == '"') {
            ++position;
            return true;
        }
        if (character != '\\') {
            token += character;
            continue;
        }
        if (++position == line.size()) return true;
        switch (line[position]) {
            case '"':
            case '\\':
                token += line[position];
                break;
            case 'n':
                token += '\n';
                break;
            case 'r':
                token += '\r';
                break;
            case 't':
                token += '\t';
                break;
            default:
                return false;
        }
    }
    return true;
}

// Gives an empty token at the end of the line and at a comment.
bool ReadConfigToken(std::string_view line, size_t& position, std::string& token) {
    token.clear();
    if (position == line.size() || line[position] == '#') return true;
    if (line[position] == '"') return ReadQuotedToken(line, position, token);
    const size_t start = position;
    while (position < line.size() && !IsSpace(line[position])) ++position;
    token = line.substr(start, position - start);
    return true;
}

std::string QuoteConfigToken(const std::string& text) {
    // Bare text must read back as the same token: a "#" in front would start a comment, a quote in
    // front a quoted token, and a blank would end it. "a#b" stays bare, since "#" counts only in
    // front.
    const bool isBare = !text.starts_with('#') && text.find_first_of("\"\\") == std::string::npos &&
                        std::none_of(text.begin(), text.end(), IsSpace);
    if (isBare) return text;
    std::string quoted = "\"";
    for (const char character : text) {
        switch (character) {
            case '\t':
                quoted += "\\t";
                break;
            case '\n':
                quoted += "\\n";
                break;
            case '\r':
                quoted += "\\r";
                break;
            case '"':
            case '\\':
                quoted += '\\';
                [[fallthrough]];
            default:
                quoted += character;
        }
    }
    return quoted + '"';
}

// The position is then that of the comment, or the end.
bool ReadLine(std::string_view line, std::string& key, std::string& value, size_t& position) {
    // Callers cut the text at "\n", so a line with a Windows ending still carries its "\r" here.
    if (line.ends_with('\r')) line.remove_suffix(1);
    // Some editors put it in front of every text.
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
    position = line.starts_with(byteOrderMark) ? byteOrderMark.size() : 0;
    SkipSpace(line, position);
    if (!ReadConfigToken(line, position, key)) return false;
    SkipSpace(line, position);
    const bool atComment = position < line.size() && line[position] == '#';
    // A comment may not take the place of the value: "volume # loud" is malformed, whereas
    // "volume" alone gives an empty value.
    if (!key.empty() && atComment) return false;
    if (!ReadConfigToken(line, position, value)) return false;
    SkipSpace(line, position);
    // A third token makes the line malformed, so a value with blanks needs quotes.
    return position == line.size() || line[position] == '#';
}

std::string MakeLine(const std::string& key, const std::string& value) {
    return QuoteConfigToken(key) + " " + QuoteConfigToken(value);
}

}  // namespace

bool ReadConfigLine(std::string_view line, std::string& key, std::string& value) {
    size_t position;
    return ReadLine(line, key, value, position);
}

// Goes through the text line by line, replaces or drops lines whose key has a change, and appends
// the keys it did not meet. A key that stands in several lines is changed in each of them.
std::string ChangeConfigText(std::string_view text, const ConfigChanges& changes) {
    // An empty text gets Windows line ends; otherwise a single "\r\n" anywhere decides for the
    // lines added below.
    const std::string_view lineEnd = text.empty() || text.find("\r\n") != std::string_view::npos ? "\r\n" : "\n";
    std::string changed, key, value;
    std::set<std::string> done;
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size());
        const std::string_view line = text.substr(0, end);
        // The last line may lack its "\n": end is then the size, and end + 1 would reach beyond
        // the text.
        text.remove_prefix(std::min(end + 1, text.size()));
        size_t comment;
        // A malformed line counts as one without a change and is copied as it stands.
        const auto change = ReadLine(line, key, value, comment) ? changes.find(key) : changes.end();
        // A removal is an empty optional, which equals no value, not even an empty one. It enters
        // neither branch, and so the line is left out.
        if (change == changes.end() || change->second == value) {
            // The line still holds its own "\r", so only "\n" is put back.
            changed.append(line) += '\n';
        } else if (const auto& wanted = change->second) {
            changed += MakeLine(key, *wanted);
            // Behind a key without a value there is no comment.
            if (comment < line.size() && line[comment] == '#' && !wanted->empty())
                changed.append(" ").append(line.substr(comment)) += '\n';
            else
                changed += lineEnd;
        }
        // Marks the key even when its line was left alone, or the loop below would append it a
        // second time.
        if (change != changes.end()) done.insert(key);
    }
    for (const auto& [newKey, newValue] : changes)
        if (newValue && !done.contains(newKey)) changed.append(MakeLine(newKey, *newValue)) += lineEnd;
    return changed;
}

// With no changes noted Save returns at once, so a file that was only read is not touched here.
ConfigFile::~ConfigFile() {
    Save();
}

bool ConfigFile::Load(const std::string& name) {
    fileName = name;
    damaged = false;
    // A missing file is no error: Save then starts from an empty text.
    if (!platform::GetFileInfo(name)) return true;
    const std::optional<std::string> bytes = platform::ReadWholeFile(name);
    // Entries in front of a malformed line stay in the values and can be used.
    damaged = !bytes || !ReadText(*bytes);
    return !damaged;
}

bool ConfigFile::ReadText(std::string_view text) {
    std::string key, value;
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size());
        if (!ReadConfigLine(text.substr(0, end), key, value)) return false;
        text.remove_prefix(std::min(end + 1, text.size()));
        // The last of several lines with the same key wins.
        if (!key.empty()) values[key] = value;
    }
    return true;
}

bool ConfigFile::Save() {
    if (changes.empty()) return true;
    if (damaged) return false;
    std::string text;
    if (platform::GetFileInfo(fileName)) {
        auto present = platform::ReadWholeFile(fileName);
        if (!present) return false;
        text = std::move(*present);
    }
    const std::string changed = ChangeConfigText(text, changes);
    // Skips the write when the text already says all this, for example after a value was set from
    // 3 to 5 and back.
    if (changed != text && !platform::WriteWholeFile(fileName, changed)) return false;
    changes.clear();
    return true;
}

void ConfigFile::Set(const std::string& key, const std::string& value) {
    if (fileName.empty()) return;
    // try_emplace stores the value only under a new key. A value equal to the present one is
    // therefore noted as a change only when the key was absent.
    const auto [entry, isNew] = values.try_emplace(key, value);
    if (!isNew && entry->second == value) return;
    entry->second = value;
    changes[key] = value;
}

void ConfigFile::Remove(const std::string& key) {
    // The empty optional tells ChangeConfigText to drop the line. Removing an absent key notes
    // nothing.
    if (values.erase(key) > 0) changes[key].reset();
}

bool ConfigFile::HasKey(const std::string& key) const {
    return values.contains(key);
}

const std::string* ConfigFile::Find(const std::string& key) const {
    const auto entry = values.find(key);
    return entry == values.end() ? nullptr : &entry->second;
}

void ConfigFile::GetString(const std::string& key, std::string& value) const {
    if (const std::string* text = Find(key)) value = *text;
}

std::string ConfigFile::GetString(const std::string& key) const {
    const std::string* text = Find(key);
    return text ? *text : std::string();
}

void ConfigFile::GetInteger(const std::string& key, int32_t& value) const {
    if (const std::string* text = Find(key)) value = ReadInteger(*text);
}

void ConfigFile::GetByte(const std::string& key, uint8_t& value) const {
    if (const std::string* text = Find(key)) value = uint8_t(ReadInteger(*text));
}

void ConfigFile::GetBool(const std::string& key, bool& value) const {
    // Any other text gives false, "True" and "yes" among them.
    if (const std::string* text = Find(key)) value = *text == "1" || *text == "true";
}

void ConfigFile::GetFloat(const std::string& key, float& value) const {
    const std::string* text = Find(key);
    if (!text) return;
    std::string number = *text;
    // Accepts a decimal comma: "0,5" is read as "0.5".
    std::replace(number.begin(), number.end(), ',', '.');
    value = ReadFloat(number);
}

// At the end of the program the machine's file is written first: what was made last goes first.
ConfigFile& UserConfig() {
    static ConfigFile config;
    return config;
}

ConfigFile& MachineConfig() {
    // Static objects go in the reverse order of their construction, so the other one has to be
    // made first to outlive this one.
    UserConfig();
    static ConfigFile config;
    return config;
}
