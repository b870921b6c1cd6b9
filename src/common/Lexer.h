#pragma once

#include <cstdint>
#include <iosfwd>
#include <string>
#include <string_view>

// Cuts the text of catalogue files and package sources into tokens: strings in double quotes, runs of digits, and
// symbols. "#" and "*" begin a comment where a token could begin.
class Lexer {
  public:
    enum TokenType : int32_t {
        EndOfFile = 0,
        LexerError = 1,
        QuotedString = 2,
        NumericalValue = 3,
        SymbolOrKeyword = 4,
    };

    // The text must outlive the lexer.
    explicit Lexer(std::string_view text) : text(text) {}

    // The token's text comes without quotes and with its escapes resolved. A byte that can begin no token yields an
    // empty symbol and stays, so every later call gives the same: whoever loops over symbols must end there.
    TokenType GetToken(std::string& token);

    // The number of line ends read so far: 0 in the first line.
    int32_t GetLine() const { return line; }
    // The line where the last token begins, counted from 1.
    int32_t GetTokenLine() const { return tokenLine; }

  private:
    void SkipSeparators();
    TokenType ReadString(std::string& token);

    std::string_view text;
    size_t position = 0;
    int32_t line = 0;
    int32_t tokenLine = 1;
};

const char* TokenTypeName(Lexer::TokenType type);

// True when the types are equal; else writes a line about it to the log.
bool ExpectToken(std::ostream& log, Lexer::TokenType actual, const std::string& token, Lexer::TokenType expected,
                 int32_t line);
