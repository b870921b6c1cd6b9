#pragma once

#include <string_view>

struct MusicToken {
    enum class Kind {
        Name,           // letters and digits, beginning with a letter
        LayerVariable,  // two names joined by "_"
        Number,
        Sign,
        End,
        Damaged,
    };

    bool Is(std::string_view other) const { return text == other && kind != Kind::Damaged; }

    Kind kind = Kind::End;
    std::string_view text;
    float number = 0;
};

// Cuts a music script into tokens. "//" begins a comment, which ends behind the next carriage return and line feed: a
// line feed alone does not end it.
class MusicLexer {
  public:
    // The script must outlive the lexer.
    explicit MusicLexer(std::string_view script) : script(script) {}

    // Moves on by at least one character until it reaches the end.
    MusicToken Read();

  private:
    bool SkipSeparators();
    MusicToken::Kind ReadKind(float& number);
    MusicToken::Kind ReadName();
    MusicToken::Kind ReadNumber(float& number);
    char Peek(size_t ahead = 0) const { return position + ahead < script.size() ? script[position + ahead] : '\0'; }

    std::string_view script;
    size_t position = 0;
};
