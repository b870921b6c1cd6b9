#include "script/scriptorium/ScriptFileReader.h"

#include <algorithm>
#include <istream>
#include <iterator>
#include <sstream>
#include <string_view>

#include "common/FileNames.h"
#include "common/Numbers.h"
#include "script/compiler/TokenReader.h"

namespace {

// The lines of the text without blank lines and comments.
class LineReader {
  public:
    explicit LineReader(std::istream& input) : input(input) { Advance(); }

    bool IsAtEnd() const { return atEnd; }
    const std::string& GetLine() const { return line; }
    // Keywords are lower case, and whatever follows them is of no concern.
    bool BeginsWith(std::string_view keyword) const { return !atEnd && line.starts_with(keyword); }
    void Advance() {
        do {
            ReadNonBlankLine(input, line);
            atEnd = line.empty() && !input;
        } while (!atEnd && (line.empty() || line[0] == '*'));
    }

  private:
    std::istream& input;
    std::string line;
    bool atEnd = false;
};

// The lines of one script, joined.
class ScriptText {
  public:
    void AddLine(std::string_view line) {
        const bool canStringGoOn = text.size() - readUpTo <= LongestOpenString;
        text += line;
        text += ' ';
        if (canStringGoOn) CutComment();
    }
    std::string Take() { return std::move(text); }

  private:
    static constexpr size_t LongestOpenString = 1 + 2 * TokenReader::LongestToken;

    // A comment in the middle of a line would take the following lines with it.
    void CutComment() {
        TokenReader reader(std::string_view(text).substr(readUpTo));
        size_t tokensEnd = readUpTo;
        while (true) {
            const TokenReader::Token token = reader.Next();
            if (token == TokenReader::Token::Bad) {
                // Perhaps the beginning of a string. Otherwise the compiler stops here.
                readUpTo += reader.GetStart();
                return;
            }
            if (token == TokenReader::Token::End) break;
            tokensEnd = readUpTo + reader.GetEnd();
        }
        const size_t comment = text.find('*', tokensEnd);
        if (comment != std::string::npos) {
            text.resize(comment);
            text += ' ';
        }
        readUpTo = text.size();
    }

    std::string text;
    size_t readUpTo = 0;
};

Classifier ReadClassifier(const std::string& line) {
    std::istringstream items(line);
    std::string item;
    items >> item;
    int32_t numbers[4];
    for (int32_t& number : numbers) {
        item.clear();
        items >> item;
        number = ReadInteger(item);
    }
    return {numbers[0], numbers[1], numbers[2], numbers[3]};
}

// The lines up to "endm", which goes with them.
std::string ReadBlock(LineReader& lines) {
    ScriptText text;
    for (; !lines.IsAtEnd() && !lines.BeginsWith("endm"); lines.Advance()) text.AddLine(lines.GetLine());
    lines.Advance();
    return text.Take();
}

// These end where another script begins, too.
std::string ReadInstallScript(LineReader& lines) {
    ScriptText text;
    for (; !lines.IsAtEnd() && !lines.BeginsWith("scrp") && !lines.BeginsWith("rscr"); lines.Advance()) {
        if (lines.BeginsWith("endm")) {
            lines.Advance();
            break;
        }
        text.AddLine(lines.GetLine());
    }
    return text.Take();
}

}  // namespace

ScriptFile ReadScriptFile(std::istream& input) {
    ScriptFile file;
    LineReader lines(input);
    while (!lines.IsAtEnd()) {
        if (lines.BeginsWith("scrp")) {
            const Classifier classifier = ReadClassifier(lines.GetLine());
            lines.Advance();
            file.eventScripts.push_back({classifier, ReadBlock(lines)});
        } else if (lines.BeginsWith("rscr")) {
            lines.Advance();
            file.removalScript = ReadBlock(lines);
            break;
        } else if (lines.BeginsWith("iscr")) {
            lines.Advance();
        } else {
            file.installScripts.push_back(ReadInstallScript(lines));
        }
    }
    return file;
}
