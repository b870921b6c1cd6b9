/*
 * Turns catalogue files into tags with texts, and estimates beforehand what that costs. AddDir
 * picks the files for the language and passes each through ReadFile to ReadText, which takes
 * tokens from a Lexer and fills one tag at a time. The next statement or the end of the file
 * closes a tag. An exception before that leaves it marked as open, and GetText then refuses it.
 */
#include <algorithm>

#include "common/CatalogueTextError.h"
#include "common/Lexer.h"
#include "common/LocalisedFiles.h"
#include "common/Numbers.h"
#include "platform/Files.h"

// A catalogue file holds strings, and statements that give them a name:
//
//     TAG "colours"            the strings up to the next statement or the end of the file
//     ARRAY "colours" 2        the same, with the number of strings that there must be
//     TAG OVERRIDE "colours"   replaces what other files say under this name
//
// "#" and "*" begin a comment. Lines are counted from 0 in all messages.

void Catalogue::AddDir(const std::string& directory, const std::string& language,
                       const std::vector<std::string>& others) {
    std::vector<std::string> paths;
    if (!ListLocalisedFiles(directory, language, "*.catalogue", paths, others))
        throw Err("CLE0002: Error reading directory \"%s\"", directory);
    // Sorted by file name alone, so that a file from elsewhere is read where its namesake in the
    // directory would be. The order matters: an OVERRIDE replaces a tag read earlier, while a
    // plain tag that comes after one of the same name is a clash.
    std::ranges::sort(paths, {}, [](const std::string& path) { return path.substr(path.find_last_of("/\\") + 1); });
    for (const std::string& path : paths) ReadFile(path);
}

int64_t Catalogue::GetLoad(std::string_view bytes) {
    constexpr int64_t loadOfLetter = 5;
    constexpr int64_t loadOfQuote = 50;  // each text has two
    constexpr int64_t loadOfTag = 1000;  // it is looked for time and again
    // For example, TAG "a" "b" has 11 characters and 4 quotes: 55 + 200, and 1000 for the
    // statement, make 1255.
    int64_t load = int64_t(bytes.size()) * loadOfLetter + loadOfQuote * std::ranges::count(bytes, '"');
    // The words also count inside comments and strings, since nothing is parsed here.
    for (const std::string_view statement : {"TAG", "ARRAY"})
        for (size_t place = 0; (place = bytes.find(statement, place)) != bytes.npos; ++place) load += loadOfTag;
    return load;
}

int64_t Catalogue::GetLoad(const std::vector<std::string>& paths) {
    int64_t load = 0;
    for (const std::string& path : paths) {
        const auto info = platform::GetFileInfo(path);
        const int64_t size = info ? info->size : 0;
        // A file larger than the limit is not even read: its size alone already takes the sum past
        // MostLoad.
        load += size > MostLoad ? size : GetLoad(platform::ReadWholeFile(path).value_or(""));
    }
    return load;
}

void Catalogue::ReadFile(const std::string& path) {
    const std::optional<std::string> bytes = platform::ReadWholeFile(path);
    if (!bytes) throw Err("CLE0003: Couldn't open \"%s\"", path);
    ReadText(*bytes, path);
}

void Catalogue::ReadText(std::string_view bytes, const std::string& path) {
    constexpr int32_t anyCount = -1;
    Lexer lexer(bytes);
    std::string token;
    std::string name;
    // Points into the map, whose elements stay in place when others are added.
    Tag* openTag = nullptr;
    int32_t declaredCount = anyCount;
    // Kept from the statement, because a wrong count is noticed only where the tag ends.
    int32_t tagLine = 1;

    // Does nothing before the first statement. A wrong count throws while the tag is still marked
    // as open, so its texts cannot be asked for.
    const auto closeTag = [&](const char* wrongCount) {
        if (!openTag) return;
        if (declaredCount != anyCount && size_t(declaredCount) != openTag->texts.size())
            throw CatalogueTextError(tagLine, wrongCount, name, path, lexer.GetLine());
        openTag->isOpen = false;
        openTag = nullptr;
    };

    while (true) {
        switch (lexer.GetToken(token)) {
            case Lexer::EndOfFile:
                closeTag("CLE0010: Number of strings doesn't match array count (tag %s in \"%s\", line %d)");
                return;
            case Lexer::LexerError:
                throw CatalogueTextError(lexer.GetTokenLine(), "CLE0009: Error parsing file (\"%s\", line %d)", path,
                                         lexer.GetLine());
            case Lexer::NumericalValue:
                throw CatalogueTextError(lexer.GetTokenLine(), "CLE0014: Unexpected number (\"%s\", line %d)", path,
                                         lexer.GetLine());
            case Lexer::QuotedString:
                // Nobody can ask for a text that stands before the first statement.
                if (openTag) openTag->texts.push_back(token);
                continue;
            case Lexer::SymbolOrKeyword:
                // Leaves only the switch; the statement is handled below, whereas a string goes
                // straight on to the next token.
                break;
        }

        const bool isArray = token == "ARRAY";
        if (!isArray && token != "TAG")
            throw CatalogueTextError(lexer.GetTokenLine(), "CLE0008: Syntax error (\"%s\", line %d)", path,
                                     lexer.GetLine());
        // Must come before the next name is read, since the message still needs the old one.
        closeTag("CLE0011: Number of strings doesn't match array count (tag %s in \"%s\", line %d)");

        tagLine = lexer.GetTokenLine();
        Lexer::TokenType type = lexer.GetToken(name);
        // Only the bare word counts: TAG "OVERRIDE" in quotes is a tag of that name.
        const bool overrides = type == Lexer::SymbolOrKeyword && name == "OVERRIDE";
        if (overrides) type = lexer.GetToken(name);
        if (type != Lexer::QuotedString)
            throw CatalogueTextError(lexer.GetTokenLine(), "CLE0005: Expecting string or OVERRIDE (in \"%s\", line %d)",
                                     path, lexer.GetLine());
        // The map holds the tags of all files read into this catalogue so far, so a clash may also
        // be with another file.
        if (!overrides && tags.contains(name))
            throw CatalogueTextError(lexer.GetTokenLine(), "CLE0006: Tag identifier clash (tag %s in \"%s\", line %d)",
                                     name, path, lexer.GetLine());
        openTag = &tags[name];
        *openTag = Tag{{}, overrides, true};

        // Otherwise a TAG that follows an ARRAY would inherit its count.
        declaredCount = anyCount;
        if (isArray) {
            if (lexer.GetToken(token) != Lexer::NumericalValue)
                throw CatalogueTextError(lexer.GetTokenLine(), "CLE0007: Expecting number (in \"%s\", line %d)", path,
                                         lexer.GetLine());
            // After ARRAY "colours" 2, a third string is still accepted at first; closeTag reports
            // it at the next statement or the end.
            declaredCount = ReadInteger(token);
        }
    }
}
