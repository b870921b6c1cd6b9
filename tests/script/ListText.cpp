/*
 * Checks the conversion between lists and their text in both directions, and the splitting of a
 * string into a list. Values enter a script through a function that testevent 0 calls with the
 * running machine, so they need not be written in the script's source. Since list text follows
 * fixed rules, the tests compare whole strings, including the character position in each error.
 * Floats get a test of their own, because the text must give back exactly the same value.
 */
#include <bit>

#include "tests/script/ScriptTest.h"

namespace {

class ListText : public ScriptTest {
  protected:
    // Of a list with this one value.
    static std::string WriteText(const ZELKVar& value) {
        // The function refers to the parameter, so it may run only during this call; each later
        // use of testevent has to set event anew.
        event = [&](ZELKMachine& machine) { machine.localVariables[0].SetList({value}); };
        return RunThrough("testevent 0 outs ltos va00");
    }
    // What the text describes, as it would be written.
    static std::string ReadText(const std::string& text) {
        event = [&](ZELKMachine& machine) { machine.localVariables[0].SetString(text); };
        // va01 is an empty list beforehand and stays so when reading fails, which is why the
        // expected errors below end with "{}".
        return RunThrough("testevent 0 setm va01 {} stol va01 va00 outs ltos va01");
    }
};

}  // namespace

TEST_F(ListText, IsWrittenAsALiteral) {
    EXPECT_EQ(RunThrough("setm va00 {} outs ltos va00 setm va00 {1 2.5 {}} outs ltos va00"), "{}{1 2.5 {}}");
    // The length of 9 is given because the text contains a zero character. The single quote and
    // the byte above 127 are written unescaped.
    EXPECT_EQ(WriteText(ZELKVar(std::string_view("a\0\t\n\r\"\\'\x80", 9))), "{\"a\\0\\t\\n\\r\\\"\\\\'\x80\"}");
    EXPECT_EQ(RunThrough("outs ltos va00"), "[Value is not a list]");

    // Floats are written without an exponent and always with a point, so that 3.0 is not read back
    // as an integer. 0.33333334 has just enough digits to give the same float again.
    const std::pair<float, std::string> floats[] = {
        {3, "3.0"},
        {-0.0f, "-0.0"},
        {0.1f, "0.1"},
        {1.0f / 3, "0.33333334"},
        {1e10f, "10000000000.0"},
        {1.40129846e-45f, "0." + std::string(44, '0') + "1"},
        {3.40282347e38f, "340282346638528859811704183484516925440.0"},
    };
    for (const auto& [value, text] : floats) EXPECT_EQ(WriteText(ZELKVar(value)), "{" + text + "}");

    EXPECT_EQ(WriteText(ZELKVar(AgentHandle())), "[List text cannot hold an agent]");
    EXPECT_EQ(WriteText(ZELKVar(-INFINITY)), "[List text cannot hold an infinite or undefined float]");
    ZELKVar blob;
    blob.SetBlob("abc");
    EXPECT_EQ(WriteText(blob), "[List text cannot hold a blob]");
}

TEST_F(ListText, GivesTheSameFloatsAgain) {
    // Neighbours of powers of two, where the distance to the next float changes, and anything else.
    for (uint32_t bits = 1; bits < 0x7F800000; bits += 0x7FFFFF) {
        // Powers of two are 0x800000 bit patterns apart and the step is one less, so bits drifts
        // slowly away from them, by 254 at the end. The remainder keeps the scattered fourth value
        // below 0x7F800000, the pattern of infinity.
        for (const uint32_t neighbour : {bits - 1, bits, bits + 1, bits * 2654435761u % 0x7F800000}) {
            const auto value = std::bit_cast<float>(neighbour);
            event = [&](ZELKMachine& machine) { machine.localVariables[0].SetList({ZELKVar(value)}); };
            // Writes the list, reads it into va01 and writes "x" if the two floats differ.
            ASSERT_EQ(RunThrough("testevent 0 stol va01 ltos va00 doif elem va00 0 ne elem va01 0 outs \"x\" endi"), "")
                << value;
        }
    }
}

TEST_F(ListText, IsReadWithBlanksAndComments) {
    // A "*" outside quotes starts a comment that lasts to the end of the line. Values need no
    // blanks between them: "-3.5-.5" is two numbers. Character constants become signed integers,
    // so the byte 0x80 gives -128, and a fraction too small for a float becomes 0.0.
    const std::pair<std::string, std::string> cases[] = {
        {"{}", "{}"},
        {"  * {9}\n\t{1} ", "{1}"},
        {"{1} * and no more", "{1}"},
        {"{1\"a\"{2}-3.5-.5'A'}", "{1 \"a\" {2} -3.5 -0.5 65}"},
        {"{ 1. * one\n}", "{1.0}"},
        {"{-2147483648 2147483647 007 %101 '\\n' '\x80' '\"'}", "{-2147483648 2147483647 7 5 10 -128 34}"},
        {R"({"\"\'\\\n\r\t" "two
lines"})",
         R"({"\"'\\\n\r\t" "two\nlines"})"},
        {"{0." + std::string(400, '0') + "1}", "{0.0}"},
        {"{%" + std::string(31, '1') + "}", "{2147483647}"},
    };
    for (const auto& [text, list] : cases) EXPECT_EQ(ReadText(text), list) << text;
}

TEST_F(ListText, TellsWhereItIsMalformed) {
    // Positions count from 1, and a missing start is reported just past the end: " * {1}" has six
    // characters, all blank or comment, and gives 7. Of several open braces the innermost is
    // named. 32 binary digits are too many even if all are zero. The large float lies halfway
    // between the greatest float and the next power of two, where rounding would give infinity.
    const struct {
        std::string text;
        int position;
        const char* reason;
    } cases[] = {
        {"", 1, "the text must start with '{'"},
        {"x", 1, "the text must start with '{'"},
        {" * {1}", 7, "the text must start with '{'"},
        {"{1 2", 1, "this '{' has no matching '}'"},
        {"{1 {2} {3", 8, "this '{' has no matching '}'"},
        {"{1 * 2}", 1, "this '{' has no matching '}'"},
        {"{1 \"abc}", 4, "this string has no closing quote"},
        {"{\"a\\x\"}", 4, "unknown escape sequence"},
        {"{\"a\\", 4, "unknown escape sequence"},
        {"{''}", 2, "bad character constant"},
        {"{'ab'}", 2, "bad character constant"},
        {"{'", 2, "bad character constant"},
        {"{%}", 2, "expected binary digits after '%'"},
        {"{%" + std::string(32, '0') + "}", 2, "binary number is too long"},
        {"{1 abc}", 4, "expected a number, a string or '{'"},
        {std::string("{1 \0}", 5), 4, "expected a number, a string or '{'"},
        {"{1.2.3}", 5, "a number has a second '.'"},
        {"{1 -}", 4, "expected a number"},
        {"{.}", 2, "expected a number"},
        {"{-", 2, "expected a number"},
        {"{340282356779733661637539395458142568448.0}", 2, "number is too large for a float"},
        {"{2147483648}", 2, "number is too large for an integer"},
        {"{-99999999999999999999999}", 2, "number is too large for an integer"},
        {"{1} 2", 5, "unexpected text after the final '}'"},
    };
    for (const auto& [text, position, reason] : cases)
        EXPECT_EQ(ReadText(text),
                  "[Malformed list text at character " + std::to_string(position) + " - " + reason + "]{}")
            << text;

    // A depth of 100 works and comes back as the same 200 characters, while 100,000 is refused
    // with an error of its own that has no position.
    EXPECT_EQ(ReadText(std::string(100, '{') + std::string(100, '}')).size(), 200u);
    EXPECT_EQ(ReadText(std::string(100'000, '{')), "[List is nested too deeply]{}");
}

TEST_F(ListText, IsMadeOfThePiecesOfAString) {
    // With 1 as the last argument, pieces that are numbers become numbers. 99999999999 does not
    // fit an integer and becomes the nearest float, 99999997952.0, while 1e99 does not fit a float
    // either and stays a string. With 0 all pieces stay strings. Runs of blanks give no empty
    // pieces, and a tab does not separate.
    Check({
        {"tolt va00 \"12 1.5 1e3 abc 99999999999 0x10 -7 +8 +-9 1e99 nan\" 1 outs ltos va00",
         "{12 1.5 1000.0 \"abc\" 99999997952.0 \"0x10\" -7 8 \"+-9\" \"1e99\" \"nan\"}"},
        {"tolt va00 \" 12  1.5\\t3 \" 0 outs ltos va00", "{\"12\" \"1.5\\t3\"}"},
        {"tolt va00 \"   \" 1 outs ltos va00 tolt va00 \"\" 1 outs ltos va00", "{}{}"},
    });
}
