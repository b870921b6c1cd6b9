/*
 * Gives out tokens on demand: Read skips separators and comments, lets the first character choose
 * the reader, and cuts the text of the token out of the script between the old and the new
 * position. The text is a view, not a copy, and what fits no rule comes out as Damaged for the
 * caller to judge. All methods share the position, and Peek gives a zero character beyond the end,
 * so the loops need no check of their own.
 */
#include "sound/music/MusicLexer.h"

#include "common/Characters.h"

MusicToken MusicLexer::Read() {
    const bool isSound = SkipSeparators();
    const size_t start = position;
    MusicToken token;
    if (isSound) {
        token.kind = ReadKind(token.number);
    } else {
        // Steps over the lone character; the next call would stop at it again.
        ++position;
        token.kind = MusicToken::Kind::Damaged;
    }
    token.text = script.substr(start, position - start);
    return token;
}

// False at a carriage return or a slash that stands alone.
bool MusicLexer::SkipSeparators() {
    while (true) {
        switch (Peek()) {
            case ' ':
            case '\t':
            case '\n':
                ++position;
                break;
            case '\r':
                if (Peek(1) != '\n') return false;
                position += 2;
                break;
            case '/': {
                if (Peek(1) != '/') return false;
                const size_t end = script.find("\r\n", position);
                position = end == std::string_view::npos ? script.size() : end + 2;
                break;
            }
            default:
                return true;
        }
    }
}

MusicToken::Kind MusicLexer::ReadKind(float& number) {
    // Tells the end from a zero character in the script, since Peek shows both alike. The position
    // stays, so further calls give End again.
    if (position >= script.size()) return MusicToken::Kind::End;
    const char first = Peek();
    if (IsLetter(first)) return ReadName();
    if (IsDigit(first) || first == '-') return ReadNumber(number);
    ++position;
    return std::string_view("(){},=").find(first) == std::string_view::npos ? MusicToken::Kind::Damaged
                                                                            : MusicToken::Kind::Sign;
}

MusicToken::Kind MusicLexer::ReadName() {
    const auto skipName = [this] {
        while (IsLetter(Peek()) || IsDigit(Peek())) ++position;
    };
    skipName();
    if (Peek() != '_') return MusicToken::Kind::Name;
    ++position;
    // "Base_Volume" is one token, but "Base_" before anything other than a letter is damaged.
    if (!IsLetter(Peek())) return MusicToken::Kind::Damaged;
    skipName();
    return MusicToken::Kind::LayerVariable;
}

MusicToken::Kind MusicLexer::ReadNumber(float& number) {
    const bool isNegative = Peek() == '-';
    if (isNegative) ++position;
    if (!IsDigit(Peek())) return MusicToken::Kind::Damaged;
    float value = 0;
    for (; IsDigit(Peek()); ++position) value = value * 10 + float(Peek() - '0');
    if (Peek() == '.') {
        ++position;
        if (!IsDigit(Peek())) return MusicToken::Kind::Damaged;
        float weight = 0.1f;
        // For "-2.75" the value goes 2, 2.7, 2.75, and the sign comes last. A damaged number
        // leaves the 0 of the token as it was.
        for (; IsDigit(Peek()); ++position, weight *= 0.1f) value += float(Peek() - '0') * weight;
        if (Peek() == '.') {
            ++position;
            return MusicToken::Kind::Damaged;
        }
    }
    number = isNegative ? -value : value;
    return MusicToken::Kind::Number;
}
