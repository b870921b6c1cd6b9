#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// Cuts the source of scripts into tokens. White space separates them, and a "*" where a token could begin starts a
// comment up to the end of the line.
class TokenReader {
  public:
    enum class Token {
        Bad,  // no token can be read here; the next call reads whatever follows
        End,  // stays
        Word,
        Integer,  // 12, a character 'a' by its code, or binary digits %101
        Float,
        String,
        Comparison,  // GetInteger gives it as a Comparison, see ByteCode.h
        Connector,   // likewise
        OpenBracket,
        CloseBracket,
        OpenBrace,
        CloseBrace,
    };
    static constexpr size_t LongestToken = 511;

    // The source must outlive the reader. It ends at its first zero byte.
    explicit TokenReader(std::string_view source) : source(source.substr(0, source.find('\0'))) {}

    Token Next();
    // Makes Next read the last token again.
    void PutBack() { position = start; }

    // Of the last token: its place in the source, its text (a string without its quotes), and its value.
    size_t GetStart() const { return start; }
    size_t GetEnd() const { return position; }
    const std::string& GetText() const { return text; }
    int32_t GetInteger() const { return integer; }
    float GetFloat() const { return real; }

  private:
    // Zero at the end.
    char Peek(size_t ahead = 0) const { return position + ahead < source.size() ? source[position + ahead] : '\0'; }
    void SkipBlanks();
    // False when the token gets too long.
    bool Take(char character);
    Token TakeAs(Token token, size_t length, int32_t value = 0);
    Token ReadWord();
    Token ReadNumber();
    Token ReadBinary();
    Token ReadCharacter();
    Token ReadString();
    // The character that is written here, perhaps as an escape. False when none can stand here.
    bool ReadLetter(char& letter);

    std::string_view source;
    size_t position = 0;
    size_t start = 0;
    std::string text;
    int32_t integer = 0;
    float real = 0;
};
