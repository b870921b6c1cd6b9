/*
 * Checks how Lexer cuts a source text into symbols, numbers and quoted strings, and how
 * ExpectToken reports a token of the wrong type. Each call of GetToken moves on by one token and
 * hands over its text, and GetLine then tells the line reached, counted from 0. Comments are
 * skipped without a token.
 */
#include "common/Lexer.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

struct Token {
    Lexer::TokenType type;
    std::string text;
    int32_t line;
    bool operator==(const Token&) const = default;
};

// GoogleTest finds this function by the namespace of Token and uses it to print mismatches, so it
// must stay beside the type.
void PrintTo(const Token& token, std::ostream* out) {
    *out << TokenTypeName(token.type) << " '" << token.text << "' line " << token.line;
}

// The line is asked for after the token, as reading the token is what advances it.
Token First(std::string_view text) {
    Lexer lexer(text);
    Token token{};
    token.type = lexer.GetToken(token.text);
    token.line = lexer.GetLine();
    return token;
}

}  // namespace

TEST(Lexer, CutsAText) {
    Lexer lexer(
        "# comment \"with\" 1\r\n"
        "* another\r\n"
        "group a#b -7 1.5 \"x # y\\t\\\"\\\\\\0z\" 007\"t\"# end");
    // A number consists of digits only: -7 is a symbol, and 1.5 falls into the number 1 and the
    // symbol .5. A # within a word belongs to it, but after a closing quote it starts a comment.
    // The string needs its length of 10 because it contains a zero byte.
    const Token expected[] = {
        {Lexer::SymbolOrKeyword, "group", 2},
        {Lexer::SymbolOrKeyword, "a#b", 2},
        {Lexer::SymbolOrKeyword, "-7", 2},
        {Lexer::NumericalValue, "1", 2},
        {Lexer::SymbolOrKeyword, ".5", 2},
        {Lexer::QuotedString, std::string("x # y\t\"\\\0z", 10), 2},
        {Lexer::NumericalValue, "007", 2},
        {Lexer::QuotedString, "t", 2},
        {Lexer::EndOfFile, "", 2},
        {Lexer::EndOfFile, "", 2},
    };
    for (const Token& token : expected) {
        Token next{};
        next.type = lexer.GetToken(next.text);
        next.line = lexer.GetLine();
        EXPECT_EQ(next, token);
    }
}

TEST(Lexer, BrokenStringsAreErrors) {
    // An unknown escape and a string without its closing quote, even one whose last quote is
    // escaped, are errors.
    for (const char* text : {"\"a\\qb\"", "\"open", "\"", "\"open\\", "\"open\\\""})
        EXPECT_EQ(First(text).type, Lexer::LexerError) << text;
    const Token split = First("\"one\ntwo\"");
    EXPECT_EQ(split.type, Lexer::LexerError);
    // The line break that spoils the string has been counted already.
    EXPECT_EQ(split.line, 1);
}

TEST(Lexer, AByteThatBeginsNoTokenStays) {
    Lexer lexer("\xC8 more");
    std::string token;
    // The lexer does not move past such a byte and returns an empty symbol each time. A loop that
    // waits for EndOfFile must therefore stop at an empty symbol as well.
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(lexer.GetToken(token), Lexer::SymbolOrKeyword);
        EXPECT_EQ(token, "");
    }
}

TEST(Lexer, SaysWhatWasExpected) {
    std::ostringstream log;
    EXPECT_TRUE(ExpectToken(log, Lexer::NumericalValue, "42", Lexer::NumericalValue, 3));
    // Only the mismatch writes to the log, which is why it holds a single line below.
    EXPECT_FALSE(ExpectToken(log, Lexer::NumericalValue, "42", Lexer::QuotedString, 3));
    EXPECT_EQ(log.str(), "Error on line 3. Expecting Quoted String, got Numerical Value (42)\n");
}
