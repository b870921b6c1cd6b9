#include "script/scriptorium/ScriptFileReader.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

// All scripts with their kinds, each in brackets.
std::string Read(const std::string& text) {
    std::istringstream input(text);
    const ScriptFile file = ReadScriptFile(input);
    std::string scripts;
    for (const EventScript& script : file.eventScripts)
        scripts += "e" + script.classifier.Format(true) + "[" + script.source + "]";
    for (const std::string& script : file.installScripts) scripts += "i[" + script + "]";
    if (!file.removalScript.empty()) scripts += "r[" + file.removalScript + "]";
    return scripts;
}

}  // namespace

TEST(ScriptFiles, CutsATextIntoItsScripts) {
    const std::pair<std::string, const char*> cases[] = {
        {"", ""},
        {"create agents\nendm\nscrp 2 15 1000 9\nreact\nendm", "e2 15 1000 9[react ]i[create agents ]"},
        {" one\r\n\r\n\ttwo  \r\n \r\n", "i[one two   ]"},
        {"one\nendm\nendm\ntwo", "i[one ]i[]i[two ]"},
        {"iscr\none\niscr\nendm", "i[one iscr ]"},
        {"one\nscrp 1 2 3 4\na\nendm", "e1 2 3 4[a ]i[one ]"},
        // Missing numbers, and what is none, count as 0.
        {"scrp 1 2\na\nendm", "e1 2 0 0[a ]"},
        {"scrpx 1 x 3 4 5", "e1 0 3 4[]"},
        {"scrp 1 2 3 4\nscrp 5\niscr\nrscr\nendm now\nb", "e1 2 3 4[scrp 5 iscr rscr ]i[b ]"},
        {"SCRP 1 2 3 4\nENDM", "i[SCRP 1 2 3 4 ENDM ]"},
        // Nothing is read behind the removal script.
        {"one\nrscr\nkill\nendm\nscrp 1 2 3 4\na\nendm", "i[one ]r[kill ]"},
        {"one\nrscr", "i[one ]"},
        {std::string("a\0b\n\0c\nd", 8), "i[a d ]"},
    };
    for (const auto& [text, scripts] : cases) EXPECT_EQ(Read(text), scripts) << text;
}

TEST(ScriptFiles, LetsCommentsEndWithTheirLines) {
    const std::pair<const char*, const char*> cases[] = {
        {"* one\n  * two\nscrp 1 2 3 4\n * three\na\n\t*endm\nendm", "e1 2 3 4[a ]"},
        {"outs \"a\" * note\nouts \"b\"", "i[outs \"a\"  outs \"b\" ]"},
        {"setv va00 5* \"note\nstop", "i[setv va00 5 stop ]"},
        {"outs \" * no note\" stop\nnamed*word '*' stop", "i[outs \" * no note\" stop named*word '*' stop ]"},
        // A string may go on in the next line.
        {"outs \"a\nb * c\" * note\nstop", "i[outs \"a b * c\"  stop ]"},
        {"outs \"\\x\" * bad\nstop", "i[outs \"\\x\" * bad stop ]"},
    };
    for (const auto& [text, scripts] : cases) EXPECT_EQ(Read(text), scripts) << text;
}
