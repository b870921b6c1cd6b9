/*
 * Compiles a package source in one pass, with one token of lookahead. The constructor of the
 * builder reads the source and hands it to a Build, whose steps read tokens, gather the data of a
 * chunk and append it to the output file at once. A step that fails writes its reason to the
 * problem stream and answers false, which ends the run through each caller. Chunks that were
 * appended before the error stay in the output file.
 */
#include "common/pray/PrayBuilder.h"

#include <sstream>

#include "common/FileNames.h"
#include "common/Lexer.h"
#include "common/Numbers.h"
#include "common/pray/PrayManager.h"
#include "platform/Files.h"

namespace {

// One run of the compiler. Its steps answer false when the build is over; the problem says why.
class Build {
  public:
    // The paths and the two streams are held by reference, so they have to outlive the build.
    Build(std::string_view source, const std::string& outputPath, const std::string& directory,
          const std::string& otherDirectory, std::ostream& log, std::ostream& problem)
        : lexer(source),
          outputPath(outputPath),
          directory(directory),
          otherDirectory(otherDirectory),
          log(log),
          problem(problem) {}

    // Reads the language and the first token after it. From then on each chunk step starts with
    // its keyword as the current token, and has to leave the first token after the chunk behind,
    // or this loop would go wrong.
    bool Run() {
        // The language changes nothing: every chunk is taken as it is.
        if (!ReadToken(Lexer::QuotedString) || !ReadToken()) return false;
        while (type != Lexer::EndOfFile)
            if (!BuildChunk()) return false;
        return true;
    }
    int32_t GetTokenLine() const { return lexer.GetTokenLine(); }

  private:
    // Comments may stand before any token.
    bool ReadToken() {
        type = lexer.GetToken(token);
        // A loop, since one comment may follow another directly. Comments do not nest: the first
        // "-)" ends the comment, however many "(-" came before it.
        while (IsSymbol("(-")) {
            do {
                type = lexer.GetToken(token);
                // The lexer does not get past a byte that can begin no token.
                if (type == Lexer::EndOfFile || IsSymbol("")) {
                    problem << "Unexpected end of file processing comment :(\n";
                    return false;
                }
            } while (!IsSymbol("-)"));
            // The token after the comment; the outer loop looks whether it opens another one.
            type = lexer.GetToken(token);
        }
        return true;
    }
    bool IsSymbol(std::string_view text) const { return type == Lexer::SymbolOrKeyword && token == text; }
    // Checks the current token without reading on; the overload below reads first and then checks.
    bool Expect(Lexer::TokenType expected) { return ExpectToken(problem, type, token, expected, lexer.GetLine()); }
    bool ReadToken(Lexer::TokenType expected) { return ReadToken() && Expect(expected); }

    bool BuildChunk() {
        if (!Expect(Lexer::SymbolOrKeyword)) return false;
        if (token == "group") return BuildGroup();
        if (token == "inline") return BuildInline();
        problem << "Expecting group or inline. Error on line " << lexer.GetLine() << "\n";
        return false;
    }

    bool ReadChunkType() {
        if (!ReadToken(Lexer::SymbolOrKeyword)) return false;
        // The type field of a chunk header has room for exactly 4 bytes. Encode would cut or fill
        // up any other length without a word, so it is refused here.
        if (token.size() != 4) {
            problem << "Expecting chunk symbol type. It was not four chars. PRAYBuilder aborting.\n"
                    << "Offending token was " << token << " on line " << lexer.GetLine() << "\n";
            return false;
        }
        chunkType = token;
        return true;
    }

    // Gathers tags in memory and appends them as one chunk when the list ends. The list has no
    // closing mark: the next keyword or the end of the file ends it, and that token is left for
    // Run.
    bool BuildGroup() {
        log << "Please wait, preparing StringIntGroup chunk...\n";
        if (!ReadChunkType() || !ReadToken(Lexer::QuotedString)) return false;
        const std::string name = token;
        log << "Chunk is of type: " << chunkType << " and is called " << name << "\n";
        StringIntGroup tags;
        if (!ReadToken()) return false;
        // Each round starts at the name of a tag. For "Agent Type" 0 the name is the current
        // token, ReadTag takes the 0, and the last read fetches the next name or the keyword of
        // the next chunk.
        while (type != Lexer::EndOfFile && type != Lexer::SymbolOrKeyword)
            if (!Expect(Lexer::QuotedString) || !ReadTag(tags) || !ReadToken()) return false;
        return AddChunk(name, tags.Write(), "group");
    }

    // Expects the name as the current token and chooses by the kind of the next one: a number, a
    // string, or "@" and a file name. It stops at the last token of the tag. A repeated name is
    // only a warning, and the later value is set.
    bool ReadTag(StringIntGroup& tags) {
        const std::string name = token;
        if (!ReadToken()) return false;
        // Looked up before anything is stored, so that the old text can still be logged.
        const auto text = tags.stringTags.find(name);
        const bool isRepeated = text != tags.stringTags.end();
        if (type == Lexer::NumericalValue) {
            int32_t oldValue = 0;
            if (tags.GetInteger(name, oldValue)) LogRedefinition(name, std::to_string(oldValue));
            tags.SetInteger(name, ReadInteger(token));
            return true;
        }
        if (type == Lexer::QuotedString) {
            if (isRepeated) LogRedefinition(name, text->second);
            tags.SetString(name, token);
            return true;
        }
        if (type != Lexer::SymbolOrKeyword) {
            problem << "Expecting number,symbol or string. Error on line " << lexer.GetLine() << "\n";
            return false;
        }
        if (isRepeated) log << "Warning redefinition of file tag " << name << "\n";
        if (token != "@") {
            problem << "The only valid symbol in this context is \"@\". Error on line " << lexer.GetLine() << "\n";
            return false;
        }
        if (!ReadToken(Lexer::QuotedString)) return false;
        SanitiseFileName(token);
        log << "Trying to add a file mapping to " << token << "\n";
        // The content of the file becomes the value of a string tag; nothing in the package tells
        // it from text that stood in the source.
        return ReadFile(token, tags.stringTags[name]);
    }

    void LogRedefinition(const std::string& name, const std::string& oldValue) {
        log << "Warning, redefinition of " << name << " from " << oldValue << " to " << token << "\n";
    }

    // Takes a type, the name of the chunk and the name of a file, in this order. Unlike the name
    // of a group, the name of the chunk is sanitised as a file name too.
    bool BuildInline() {
        log << "Parsing inline chunk...\n";
        if (!ReadChunkType() || !ReadToken(Lexer::QuotedString)) return false;
        std::string name = token;
        SanitiseFileName(name);
        log << "Chunk is of type: " << chunkType << " and is called " << name << "\n";
        if (!ReadToken(Lexer::QuotedString)) return false;
        SanitiseFileName(token);
        log << "The data for the inline chunk comes from " << token << "\n";
        std::string data;
        // The order counts: nothing is appended unless the file was read, and only then is the
        // token fetched that Run looks at next.
        return ReadFile(token, data) && AddChunk(name, data, "chunk") && ReadToken();
    }

    bool ReadFile(const std::string& name, std::string& content) {
        auto bytes = platform::ReadWholeFile(directory + "/" + name);
        // The other directory is asked only when the first one does not yield the file, so a file
        // in the first one hides its namesake.
        if (!bytes && !otherDirectory.empty()) bytes = platform::ReadWholeFile(otherDirectory + "/" + name);
        if (!bytes) {
            problem << "Oh dear, couldn't open the file " << name << " :(\n";
            return false;
        }
        content = std::move(*bytes);
        return true;
    }

    // The boundary for exceptions: whatever standard exception the package code throws, such as a
    // failed write or an output file that is no package, becomes a line of the problem and a
    // false.
    bool AddChunk(const std::string& name, std::string_view data, const char* kind) {
        try {
            packages.AddChunkToFile(name, chunkType, outputPath, data);
            return true;
        } catch (const std::exception& exception) {
            problem << "Erkleroo, excepted during " << kind << " add :( (" << exception.what() << ")\n";
            return false;
        }
    }

    Lexer lexer;
    const std::string& outputPath;
    const std::string& directory;
    const std::string& otherDirectory;
    std::ostream& log;
    std::ostream& problem;
    // One that knows no chunks: a package may hold what others hold too.
    PrayManager packages;
    // The token that is looked at.
    Lexer::TokenType type = Lexer::EndOfFile;
    std::string token;
    std::string chunkType;
};

}  // namespace

PRAYBuilder::PRAYBuilder(const std::string& sourcePath, const std::string& outputPath, const std::string& directory,
                         const std::string& otherDirectory) {
    std::ostringstream log, reason;
    log << "Embedded PRAYBuilder now processing...\n";
    if (const auto source = platform::ReadWholeFile(sourcePath)) {
        Build build(*source, outputPath, directory, otherDirectory, log, reason);
        succeeded = build.Run();
        // Set after a failure as well, where it leads to the offending token. It stays 0 when the
        // source could not be read.
        line = build.GetTokenLine();
        if (succeeded) log << "\n\n***END***\n";
    } else {
        reason << "Oh dear, couldn't open input file " << sourcePath << "\n";
    }
    problem = reason.str();
    output = log.str() + problem;
}
