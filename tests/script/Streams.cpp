/*
 * Checks what the output words write and what the input words read. The expected texts hold the
 * exact form of each value, and ReadFrom supplies input through the testevent hook before the
 * source runs.
 */
#include <sstream>

#include "tests/script/ScriptTest.h"

namespace {

class Streams : public ScriptTest {
  protected:
    static std::string ReadFrom(const std::string& input, const std::string& source) {
        event = [&](ZELKMachine& machine) { machine.SetInputStream(std::make_unique<std::istringstream>(input)); };
        return RunThrough("testevent 0 " + source);
    }
};

}  // namespace

TEST_F(Streams, TakeWhatScriptsWrite) {
    Check({
        {"outs \"a\" outv 7 outv 2.5", "a72.500000"},
        {"sets va00 \"abc\" char va00 2 0 outs va00", std::string("a\0c", 3)},
        {R"(outx "a\t\n\r\"\'\\ b")", R"("a\t\n\r\"\'\\ b")"},
        {"outm 7 outm 2.5 outm \"a\" outm ownr outm {1 \"b\" {}}", "72.5aNULL{1, \"b\", {}}"},
    });
    // Nobody listens.
    const auto script = Compile("outs \"a\" outv 1 outm 2 outx \"b\" testnote 3");
    ZELKMachine machine;
    Start(machine, *script);
    machine.UpdateVM(ZELKMachine::NoLimit);
    EXPECT_EQ(notes, std::vector<int32_t>{3});
}

TEST_F(Streams, GiveNumbersAndLines) {
    // Blanks before a number are skipped. At x there is no number: the result is 0, and inok turns
    // from 1 to 0.
    EXPECT_EQ(ReadFrom(" 12 2.5 x", "outv inni outv innf outv inok outv inni outv inok"), "122.500000100");
    // One \r before the \n belongs to the line end, a second one to the text. The last line has no
    // \n, so it is returned but inok is 0 already.
    EXPECT_EQ(ReadFrom("one\r\ntwo\r\r\n\nlast", "reps 5 outx innl outv inok repe"),
              "\"one\"1\"two\\r\"1\"\"1\"last\"0\"\"0");
    const std::string nothing = "[There is nothing to read from: open a file with FILE IOPE first]";
    EXPECT_EQ(RunThrough("outv inni outv innf outs innl outv inok"), nothing + nothing + nothing + nothing);
}
