/*
 * Takes paths apart, repairs and checks file names, reads lines of text and replaces rude words.
 * SanitiseFileName changes a name until its characters fit, while IsPlainName only judges one and
 * also limits its length. Case and control characters go by the plain locale, so the results do
 * not depend on that of the process.
 */
#include "common/FileNames.h"

#include <algorithm>
#include <istream>

#include "common/Characters.h"
#include "platform/TextEncoding.h"

namespace {

constexpr std::string_view separators = "/\\:";

// Entries must be in lower case, because FilterWord lowers only the text it searches.
constexpr std::string_view filteredWords[] = {"fuck"};

std::string GetReplacement(std::string_view word) {
    if (word == "fuck") return "kisspop";
    std::string replacement(word);
    // The mark depends on the character code alone, so a word gets the same marks each time: "bad"
    // has the codes 98, 97 and 100, with remainders 3, 2 and 0, and gives "##@".
    for (char& character : replacement) character = "@@##!"[static_cast<unsigned char>(character) % 5];
    return replacement;
}

}  // namespace

// The extension starts at the first dot behind the last separator, so dots in the directory do not
// count: "v1.2/save" has no extension.
void PathSplit(std::string_view path, std::string& directory, std::string& name, std::string& extension) {
    const size_t nameStart = path.find_last_of(separators) + 1;
    const size_t dot = std::min(path.find('.', nameStart), path.size());
    // The parts may be views of one of the results.
    std::string newDirectory(path.substr(0, nameStart));
    std::string newName(path.substr(nameStart, dot - nameStart));
    extension = std::string(path.substr(dot));
    directory = std::move(newDirectory);
    name = std::move(newName);
}

std::string FileExtension(std::string_view name) {
    const size_t dot = name.rfind('.');
    return dot == std::string_view::npos ? std::string() : std::string(name.substr(dot + 1));
}

void SanitiseFileName(std::string& name) {
    constexpr std::string_view unwanted = "\"*/:<>?\\|";
    for (char& character : name)
        if (IsControl(character) || unwanted.find(character) != std::string_view::npos) character = '_';
    constexpr const char* trimmed = ". ";
    // In a name of nothing but dots and blanks find_last_not_of gives npos, and npos + 1 is 0, so
    // all of it goes.
    name.erase(name.find_last_not_of(trimmed) + 1);
    name.erase(0, name.find_first_not_of(trimmed));
}

bool IsPlainName(std::string_view name) {
    constexpr size_t mostBytes = 255;    // in a file system, where a letter may take several
    constexpr size_t longestName = 200;  // leaves room for what the engine adds
    // Both limits apply: 200 bytes as given, and 255 in UTF-8, where the name may be longer.
    return !name.empty() && name.size() <= longestName && platform::EnsureUtf8(name).size() <= mostBytes &&
           name != "." && name != ".." && name.find_first_of(separators) == std::string_view::npos &&
           std::none_of(name.begin(), name.end(), IsControl);
}

void ToLowerInPlace(std::string& text) {
    for (char& character : text) character = ToLower(character);
}

std::string ToLower(std::string text) {
    ToLowerInPlace(text);
    return text;
}

// Blanks are skipped only while the line is still empty, so those inside and at the end stay: an
// empty line followed by "  ab c " gives "ab c ".
void ReadNonBlankLine(std::istream& input, std::string& line) {
    line.clear();
    for (char character; input.get(character);) {
        if (character == '\n') {
            if (!line.empty()) break;
            continue;
        }
        if (line.empty() && (character == ' ' || character == '\t' || character == '\r')) continue;
        line += character;
    }
    line.resize(std::min(line.find('\0'), line.size()));
    if (line.ends_with('\r')) line.pop_back();
}

// The word must not be empty, as an empty one would match at every position.
void FilterWord(std::string& text, std::string_view word) {
    const std::string replacement = GetReplacement(word);
    const auto matches = [](char character, char wanted) { return ToLower(character) == wanted; };
    for (auto from = text.begin();;) {
        const auto found = std::search(from, text.end(), word.begin(), word.end(), matches);
        if (found == text.end()) return;
        const bool firstIsUpper = IsUpper(*found);
        // The first two letters stand for the whole word: two capitals put the replacement in
        // capitals, a single one only its first letter.
        const bool allAreUpper = firstIsUpper && found + 1 != text.end() && IsUpper(found[1]);
        std::string fitting = replacement;
        if (allAreUpper)
            std::transform(fitting.begin(), fitting.end(), fitting.begin(), ToUpper);
        else if (firstIsUpper)
            fitting.front() = ToUpper(fitting.front());
        // An index outlasts the replacement, which invalidates iterators. After a word of 4
        // letters at index 10 the search goes on at 7, and after one at index 2 it goes on at 0.
        const size_t position = size_t(found - text.begin());
        text.replace(position, word.size(), fitting);
        // The letters before it may form the word anew with those that came in.
        from = text.begin() + ptrdiff_t(position - std::min(position, word.size() - 1));
    }
}

void FilterDisplayText(std::string& text) {
    for (const std::string_view word : filteredWords) FilterWord(text, word);
}
