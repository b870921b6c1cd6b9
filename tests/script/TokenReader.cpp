/*
 * Checks how source text is split into tokens. Read runs a reader over a text and writes down the
 * start, type and value of each token, so a case is just a pair of texts. The tests cover the
 * forms of words, numbers, characters and strings, the greatest length of a token, and the putting
 * back of a token.
 */
#include "script/compiler/TokenReader.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

using Token = TokenReader::Token;

// All tokens up to the end or the first bad one, each with its place and its value: "0:w(setv) 5:i(12) 7:end".
std::string Read(std::string_view source) {
    TokenReader reader(source);
    std::ostringstream tokens;
    while (true) {
        const Token token = reader.Next();
        // Asked after Next, since it is the start of the token just read; at the end it is the
        // place where reading stopped.
        tokens << reader.GetStart() << ":";
        switch (token) {
            case Token::Bad:
                tokens << "bad";
                return tokens.str();
            case Token::End:
                tokens << "end";
                return tokens.str();
            case Token::Word:
                tokens << "w(" << reader.GetText() << ")";
                break;
            case Token::Integer:
                tokens << "i(" << reader.GetInteger() << ")";
                break;
            case Token::Float:
                tokens << "f(" << reader.GetFloat() << ")";
                break;
            case Token::String:
                tokens << "s(" << reader.GetText() << ")";
                break;
            case Token::Comparison:
                tokens << "c" << reader.GetInteger();
                break;
            case Token::Connector:
                tokens << "j" << reader.GetInteger();
                break;
            case Token::OpenBracket:
                // The text is added although it is expected to be empty: a bracket must not keep
                // the text of the token before it.
                tokens << "[" << reader.GetText();
                break;
            case Token::CloseBracket:
                tokens << "]" << reader.GetText();
                break;
            case Token::OpenBrace:
                tokens << "{" << reader.GetText();
                break;
            case Token::CloseBrace:
                tokens << "}" << reader.GetText();
                break;
        }
        tokens << " ";
    }
}

}  // namespace

TEST(TokenReader, ReadsEveryKindOfToken) {
    // A number ends where its digits do, so 12abc is 12 and a word at 2. Decimal integers beyond
    // 32 bits stop at the nearest limit: 2147483648 becomes 2147483647. After % come binary
    // digits, so %1010 is 10; 31 digits are accepted, and 32 are bad even with a leading 0. In a
    // string, \0 ends the text but not the token: x still begins at 14, behind the closing quote.
    const std::pair<std::string_view, const char*> cases[] = {
        {"", "0:end"},
        {" \t\r\n\v\f", "6:end"},
        {"setv VA00 \xE9t\xE9", "0:w(setv) 5:w(VA00) 10:w(\xE9t\xE9) 13:end"},
        {"setv\0 va00", "0:w(setv) 4:end"},
        // Comments begin where a token could.
        {"* all of it", "11:end"},
        {"stop * \"not this\nstop", "0:w(stop) 17:w(stop) 21:end"},
        {"va00* 5* x\n6", "0:w(va00*) 6:i(5) 11:i(6) 12:end"},
        // Words end at blanks, comparisons and braces only.
        {"a[\"'*]1=b{c}d", "0:w(a[\"'*]1) 7:c1 8:w(b) 9:{ 10:w(c) 11:} 12:w(d) 13:end"},
        {"= <> > < >= <= ==", "0:c1 2:c2 5:c3 7:c4 9:c5 12:c6 15:c1 16:c1 17:end"},
        {"eq NE gt Lt ge le and OR ands", "0:c1 3:c2 6:c3 9:c4 12:c5 15:c6 18:j1 22:j2 25:w(ands) 29:end"},
        {"[1]", "0:[ 1:i(1) 2:] 3:end"},
        // Numbers.
        {"12abc", "0:i(12) 2:w(abc) 5:end"},
        {"-7 - -x", "0:i(-7) 3:i(0) 5:i(0) 6:w(x) 7:end"},
        {"1.5 .5 -.5 7.", "0:f(1.5) 4:f(0.5) 7:f(-0.5) 11:f(7) 13:end"},
        {"1.5.2", "0:bad"},
        {"2147483647 2147483648 -2147483649", "0:i(2147483647) 11:i(2147483647) 22:i(-2147483648) 33:end"},
        {"%1010 % %2", "0:i(10) 6:i(0) 8:i(0) 9:i(2) 10:end"},
        {"%1111111111111111111111111111111", "0:i(2147483647) 32:end"},
        {"%01111111111111111111111111111111", "0:bad"},
        // Characters.
        {"'a' '\\n' '\"' '\\'' '\xE9' '\\0'", "0:i(97) 4:i(10) 9:i(34) 13:i(39) 18:i(-23) 22:i(0) 26:end"},
        {"''", "0:bad"},
        {"'ab'", "0:bad"},
        {"'a", "0:bad"},
        {"'\t'", "0:bad"},
        {"'\\x'", "0:bad"},
        // Strings.
        {R"("a 'b' * \"\'\\ " "")", R"(0:s(a 'b' * "'\ ) 18:s() 20:end)"},
        {R"("a\n\r\tb\0c" x)", "0:s(a\n\r\tb) 14:w(x) 15:end"},
        {"\"a\tb\"", "0:bad"},
        {"\"a\nb\"", "0:bad"},
        {"\"a", "0:bad"},
        {"\"\\x\"", "0:bad"},
        {"\"a\\", "0:bad"},
    };
    for (const auto& [source, tokens] : cases) EXPECT_EQ(Read(source), tokens) << source;
    // The length is given because a view made from the bare literal would stop at the \0 itself.
    // The reader must see it and end there, at 1 of 3.
    EXPECT_EQ(Read(std::string_view("a\0b", 3)), "0:w(a) 1:end");
}

TEST(TokenReader, RefusesTokensThatAreTooLong) {
    // 511 characters are the most that fit. Quotes do not count, so the string below ends at 513.
    const std::string full(511, '1');
    EXPECT_EQ(Read("x" + full.substr(1)), "0:w(x" + full.substr(1) + ") 511:end");
    EXPECT_EQ(Read(full), "0:i(2147483647) 511:end");
    EXPECT_EQ(Read('"' + full + '"'), "0:s(" + full + ") 513:end");
    // Each has 512 characters that count, one too many.
    for (const std::string& source : {"x" + full, "1" + full, "\"1" + full + '"'}) EXPECT_EQ(Read(source), "0:bad");
}

TEST(TokenReader, ReadsATokenAgainThatWasPutBack) {
    TokenReader reader(" \"a\\n\" stop");
    // Twice, because a token that has been read again must allow being put back again, with its
    // type and its decoded text unchanged.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(reader.Next(), Token::String);
        EXPECT_EQ(reader.GetText(), "a\n");
        reader.PutBack();
    }
    // Takes the string that the last round put back, so that the word comes next.
    reader.Next();
    EXPECT_EQ(reader.Next(), Token::Word);
}
