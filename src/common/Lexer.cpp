/*
 * Reads tokens from a text in one pass, without going back. GetToken skips spaces and comments,
 * then decides by the first character whether a string, a number or a symbol follows. The position
 * and the line count move together through all calls, so each call goes on where the last one
 * stopped.
 */
#include "common/Lexer.h"

#include <ostream>

#include "common/Characters.h"

// Stops on the first character of a token or at the end of the text. A comment ends with its line,
// and line ends inside comments are counted, too.
void Lexer::SkipSeparators() {
    bool inComment = false;
    for (; position < text.size(); ++position) {
        const char character = text[position];
        if (character == '\n') {
            ++line;
            inComment = false;
        } else if (!inComment && !IsSpace(character)) {
            if (character != '*' && character != '#') return;
            inComment = true;
        }
    }
}

Lexer::TokenType Lexer::GetToken(std::string& token) {
    token.clear();
    SkipSeparators();
    // Taken after the skipping, or it would name the line where the last token ended.
    tokenLine = line + 1;
    if (position == text.size()) return EndOfFile;
    if (text[position] == '"') {
        ++position;
        return ReadString(token);
    }
    // A number ends at the first character that is no digit: "12abc" gives the number 12 and
    // leaves "abc" for the next call.
    const bool isNumber = IsDigit(text[position]);
    const size_t start = position;
    while (position < text.size() && (isNumber ? IsDigit(text[position]) : IsGraphic(text[position]))) ++position;
    token = text.substr(start, position - start);
    return isNumber ? NumericalValue : SymbolOrKeyword;
}

// Starts behind the opening quote. On an error the token keeps what was read up to there.
Lexer::TokenType Lexer::ReadString(std::string& token) {
    while (position < text.size()) {
        const char character = text[position++];
        if (character == '"') return QuotedString;
        // A string may not run over a line end. The line end is consumed and counted, so the next
        // token is sought in the following line.
        if (character == '\n') {
            ++line;
            return LexerError;
        }
        if (character != '\\') {
            token += character;
            continue;
        }
        if (position == text.size()) return LexerError;
        switch (text[position++]) {
            case '"':
                token += '"';
                break;
            case '\'':
                token += '\'';
                break;
            case '\\':
                token += '\\';
                break;
            case '0':
                // Puts a real zero byte into the token, so its size counts, not the length that C
                // functions would find.
                token += '\0';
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
                return LexerError;
        }
    }
    return LexerError;
}

const char* TokenTypeName(Lexer::TokenType type) {
    switch (type) {
        case Lexer::EndOfFile:
            return "End of File";
        case Lexer::LexerError:
            return "***LEXER ERROR***";
        case Lexer::QuotedString:
            return "Quoted String";
        case Lexer::NumericalValue:
            return "Numerical Value";
        case Lexer::SymbolOrKeyword:
            return "Symbol or keyword";
    }
    return "Unknown type";
}

bool ExpectToken(std::ostream& log, Lexer::TokenType actual, const std::string& token, Lexer::TokenType expected,
                 int32_t line) {
    // The line is printed as given, so callers pass one counted from 1, such as GetTokenLine,
    // rather than GetLine.
    if (actual == expected) return true;
    log << "Error on line " << line << ". Expecting " << TokenTypeName(expected) << ", got " << TokenTypeName(actual)
        << " (" << token << ")" << std::endl;
    return false;
}
