/*
 * Splits the source of a script into tokens, one for each call of Next. Next skips blanks and
 * comments, notes where the token starts and lets its first character choose the method that reads
 * the rest. That method moves the position behind what it took and leaves the text and the value
 * for the getters. Since the source holds no zero byte, a zero from Peek means its end, and the
 * loops need no other check for it. PutBack returns to the noted start, so it can undo one token
 * and no more.
 */
#include "script/compiler/TokenReader.h"

#include <algorithm>
#include <iterator>

#include "common/Characters.h"
#include "common/Numbers.h"
#include "script/compiler/ByteCode.h"

namespace {

constexpr int mostBinaryDigits = 31;

struct Keyword {
    std::string_view name;
    TokenReader::Token token;
    int32_t value;
};
// The names must be in lower case, because FindKeyword changes only the letters of the source. It
// also gives up on words of more than three letters, so a longer name here needs a higher limit
// there.
constexpr Keyword keywords[] = {
    {"eq", TokenReader::Token::Comparison, int32_t(Comparison::Equal)},
    {"ne", TokenReader::Token::Comparison, int32_t(Comparison::NotEqual)},
    {"gt", TokenReader::Token::Comparison, int32_t(Comparison::Greater)},
    {"lt", TokenReader::Token::Comparison, int32_t(Comparison::Less)},
    {"ge", TokenReader::Token::Comparison, int32_t(Comparison::GreaterOrEqual)},
    {"le", TokenReader::Token::Comparison, int32_t(Comparison::LessOrEqual)},
    {"and", TokenReader::Token::Connector, int32_t(Connector::And)},
    {"or", TokenReader::Token::Connector, int32_t(Connector::Or)},
};

const Keyword* FindKeyword(std::string_view word) {
    if (word.size() > 3) return nullptr;
    const auto found = std::find_if(std::begin(keywords), std::end(keywords), [&](const Keyword& keyword) {
        return std::equal(word.begin(), word.end(), keyword.name.begin(), keyword.name.end(),
                          [](char a, char b) { return ToLower(a) == b; });
    });
    return found == std::end(keywords) ? nullptr : found;
}

// Of a word. Brackets, quotes and stars may stand inside of one.
bool IsWordEnd(char character) {
    return IsSpace(character) || (character >= '<' && character <= '>') || character == '{' || character == '}';
}

}  // namespace

TokenReader::Token TokenReader::Next() {
    SkipBlanks();
    start = position;
    // The float is not reset here: GetFloat means something only after a Float token.
    text.clear();
    integer = 0;
    if (position == source.size()) return Token::End;
    const char first = Peek();
    switch (first) {
        case '"':
            return ReadString();
        case '\'':
            return ReadCharacter();
        case '%':
            return ReadBinary();
        case '[':
            ++position;
            return Token::OpenBracket;
        case ']':
            ++position;
            return Token::CloseBracket;
        case '{':
            ++position;
            return Token::OpenBrace;
        case '}':
            ++position;
            return Token::CloseBrace;
        case '=':
            return TakeAs(Token::Comparison, 1, int32_t(Comparison::Equal));
        case '<':
            if (Peek(1) == '=') return TakeAs(Token::Comparison, 2, int32_t(Comparison::LessOrEqual));
            if (Peek(1) == '>') return TakeAs(Token::Comparison, 2, int32_t(Comparison::NotEqual));
            return TakeAs(Token::Comparison, 1, int32_t(Comparison::Less));
        case '>':
            if (Peek(1) == '=') return TakeAs(Token::Comparison, 2, int32_t(Comparison::GreaterOrEqual));
            return TakeAs(Token::Comparison, 1, int32_t(Comparison::Greater));
        default:
            // What comes to ReadWord cannot end a word, so it takes at least one character and
            // Next always gets on. A plus sign starts a word, not a number.
            return IsDigit(first) || first == '-' || first == '.' ? ReadNumber() : ReadWord();
    }
}

void TokenReader::SkipBlanks() {
    for (; position < source.size(); ++position) {
        // The step of the loop then passes the line break. In a last line without one, find gives
        // npos, and the minimum puts the position on the last character, so that the step ends
        // exactly at the end of the source.
        if (source[position] == '*')
            position = std::min(source.find('\n', position), source.size() - 1);
        else if (!IsSpace(source[position]))
            return;
    }
}

bool TokenReader::Take(char character) {
    if (text.size() == LongestToken) return false;
    text += character;
    return true;
}

TokenReader::Token TokenReader::TakeAs(Token token, size_t length, int32_t value) {
    text = source.substr(position, length);
    position += length;
    integer = value;
    return token;
}

TokenReader::Token TokenReader::ReadWord() {
    while (position < source.size() && !IsWordEnd(source[position])) ++position;
    // The position is already behind the whole word, so the rest of one that is too long is not
    // read as another token. The text keeps its first 511 characters.
    text = source.substr(start, std::min(position - start, LongestToken));
    if (position - start > LongestToken) return Token::Bad;
    const Keyword* const keyword = FindKeyword(text);
    if (!keyword) return Token::Word;
    integer = keyword->value;
    return keyword->token;
}

TokenReader::Token TokenReader::ReadNumber() {
    if (Peek() == '-') {
        // A minus sign alone is the number 0.
        if (!IsDigit(Peek(1)) && Peek(1) != '.') return TakeAs(Token::Integer, 1);
        Take('-');
        ++position;
    }
    bool isFloat = false;
    for (; IsDigit(Peek()) || Peek() == '.'; ++position) {
        // In 1.2.3 the second point makes the token bad and is not taken: the next call starts
        // there and reads .3 as a number.
        if (Peek() == '.' && isFloat) return Token::Bad;
        isFloat = isFloat || Peek() == '.';
        if (!Take(Peek())) return Token::Bad;
    }
    if (isFloat) {
        real = float(ReadDouble(text));
        return Token::Float;
    }
    integer = ReadInteger(text);
    return Token::Integer;
}

TokenReader::Token TokenReader::ReadBinary() {
    Take('%');
    for (++position; Peek() == '0' || Peek() == '1'; ++position) {
        // The text counts the percent sign too. After 31 digits its size is 32, and one more digit
        // is refused, so the integer gets no higher than 2147483647 and cannot overflow. %101 goes
        // through 1 and 2 to 5, and a % alone is 0.
        if (text.size() > mostBinaryDigits) return Token::Bad;
        Take(Peek());
        integer = integer * 2 + (Peek() - '0');
    }
    return Token::Integer;
}

TokenReader::Token TokenReader::ReadCharacter() {
    ++position;
    char letter = '\0';
    if (Peek() == '\'' || !ReadLetter(letter) || Peek() != '\'') return Token::Bad;
    ++position;
    text = source.substr(start, position - start);
    // Codes above 127 become negative whether or not the platform's char has a sign: 200 gives
    // -56.
    integer = static_cast<signed char>(letter);
    return Token::Integer;
}

TokenReader::Token TokenReader::ReadString() {
    ++position;
    while (Peek() != '"') {
        char letter = '\0';
        if (!ReadLetter(letter) || !Take(letter)) return Token::Bad;
    }
    ++position;
    // A zero that is written as an escape ends the text.
    text.resize(std::min(text.find('\0'), text.size()));
    return Token::String;
}

bool TokenReader::ReadLetter(char& letter) {
    letter = Peek();
    // This also stops a string that is never closed, since the zero at the end of the source is a
    // control character.
    if (IsControl(letter)) return false;
    ++position;
    if (letter != '\\') return true;
    letter = Peek();
    switch (letter) {
        case '"':
        case '\'':
        case '\\':
            break;
        case 'n':
            letter = '\n';
            break;
        case 'r':
            letter = '\r';
            break;
        case 't':
            letter = '\t';
            break;
        case '0':
            letter = '\0';
            break;
        default:
            // The position stays on the character behind the backslash. Callers must go by the
            // result and not by the letter, because a zero is a valid letter when it is written as
            // an escape.
            return false;
    }
    ++position;
    return true;
}
