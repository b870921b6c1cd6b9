/*
 * Checks how a text of scripts is installed: which parts are used, in what order, and what remains
 * after an error. Event scripts go into the world's scriptorium, while install and removal scripts
 * run at once and write to the given stream. A text with several parts can therefore fail before,
 * between or during its runs, and the tests tell these apart by what was written. The last test
 * takes whole folders and looks at a game variable instead.
 */
#include "script/scriptorium/ZlkInstaller.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sstream>

#include "common/Catalogue.h"
#include "script/compiler/MacroScript.h"
#include "script/scriptorium/Scriptorium.h"
#include "tests/Support.h"
#include "world/World.h"

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;
using testing::UnorderedElementsAre;

namespace {

class Installer : public testing::Test {
  protected:
    Installer() {
        LoadEngineCatalogue();
        LoadLanguage();
        theWorld = std::make_unique<World>();
    }
    ~Installer() override { theWorld.reset(); }

    // What the scripts write, and the errors; "!" at the end when the installation failed.
    static std::string Install(const std::string& text, const ScriptSelection& selection = {}) {
        // The result is kept in a variable first, because the operands of + may be evaluated in
        // either order and the text is complete only after the installation.
        std::ostringstream output;
        std::istringstream input(text);
        const bool succeeded = ZlkInstaller(&output).InstallStream(input, selection);
        return output.str() + (succeeded ? "" : "!");
    }
    static std::vector<Classifier> GetInstalled() { return theWorld->GetScriptorium().GetClassifiers(); }
};

// Two install scripts around one event script, then the removal script. "two" has no endm: rscr
// ends it.
constexpr const char* everything =
    "outs \"one\"\n"
    "endm\n"
    "scrp 1 2 3 4\n"
    "stop\n"
    "endm\n"
    "outs \"two\"\n"
    "rscr\n"
    "outs \"gone\"\n";

}  // namespace

TEST_F(Installer, UsesTheChosenScriptsOfAText) {
    // By default event and install scripts are used and the removal script is not. When chosen, it
    // runs before the install scripts.
    EXPECT_EQ(Install(everything), "onetwo");
    EXPECT_THAT(GetInstalled(), UnorderedElementsAre(Classifier(1, 2, 3, 4)));
    theWorld->GetScriptorium().Clear();
    EXPECT_EQ(Install(everything, {.removalScript = true}), "goneonetwo");
    theWorld->GetScriptorium().Clear();
    EXPECT_EQ(Install(everything, {.eventScripts = false, .installScripts = false, .removalScript = true}), "gone");
    EXPECT_THAT(GetInstalled(), IsEmpty());
    EXPECT_EQ(Install(everything, {.installScripts = false}), "");
    EXPECT_EQ(GetInstalled().size(), 1u);
    EXPECT_EQ(Install(""), "");
}

TEST_F(Installer, StopsAtTheFirstError) {
    // "never" is not written although it comes first, so the event scripts are dealt with before
    // an install script runs. 1 1 1 1 stays installed, and 1 1 1 3, after the error, is not
    // reached.
    EXPECT_EQ(Install("outs \"never\"\nscrp 1 1 1 1\nstop\nendm\nscrp 2 13 0 9\nfrob\nendm\nscrp 1 1 1 3\nstop\n"),
              "2 13 0 9\nA command was expected (at \"frob\")\n [{@}frob ]!");
    EXPECT_THAT(GetInstalled(), UnorderedElementsAre(Classifier(1, 1, 1, 1)));

    // Install scripts are compiled and run in turn: "a" is written before the second one fails to
    // compile. {@} marks the place of the error.
    EXPECT_THAT(Install("outs \"a\"\nendm\nouts 5\nendm\nouts \"b\""),
                AllOf(StartsWith("a"), HasSubstr("\n [outs {@}5 ]!")));
    // An error while running also ends the installation; here {@} stands before the command that
    // failed.
    EXPECT_THAT(Install("outs \"a\" setv va00 5 divv va00 0 outs \"b\""),
                AllOf(StartsWith("a"), EndsWith("setv va00 5 {@}divv va00 0 outs \"b\" ]\n!")));
    // The removal script's error does not count.
    EXPECT_THAT(Install("outs \"a\"\nrscr\nfrob", {.removalScript = true}), EndsWith("]a"));
}

TEST_F(Installer, LeavesScriptsThatAreRunning) {
    Install("scrp 1 2 3 4\nstop\n");
    MacroScript& running = *theWorld->GetScriptorium().FindScript({1, 2, 3, 4});
    // Marks the script as running until RemoveUse below.
    running.AddUse();
    // Different code for a script in use is refused, but the same code in capitals is no change
    // and succeeds.
    EXPECT_EQ(Install("scrp 1 2 3 4\nstop stop"),
              theCatalogue.GetText("script_error", 1) + "1 2 3 4" + theCatalogue.GetText("script_error", 2) + "!");
    EXPECT_EQ(Install("scrp 1 2 3 4\nSTOP"), "");
    // Nor does the agent get half of a new version.
    const std::string before = "scrp 1 2 3 5\nstop\nendm\n";
    Install(before);
    const auto code = theWorld->GetScriptorium().FindScript({1, 2, 3, 5})->GetCode();
    // 1 2 3 5 could be replaced and 1 2 3 4 could not, so neither is.
    EXPECT_THAT(Install("scrp 1 2 3 5\nstop stop\nendm\nscrp 1 2 3 4\nstop stop"), EndsWith("!"));
    EXPECT_EQ(theWorld->GetScriptorium().FindScript({1, 2, 3, 5})->GetCode(), code);
    running.RemoveUse();
}

TEST_F(Installer, TakesTheFilesOfAFolderInOrder) {
    // In the order of names "a a.zlk" sets 1, "a.zlk" fails without stopping the rest, and "b.zlk"
    // makes 1 * 10 + 2 = 12. Had c.txt or the file inside e.zlk been used after it, the result
    // would be 0.
    const TestFolder folder;
    folder.Write("b.zlk", "mulv game \"order\" 10 addv game \"order\" 2");
    folder.Write("a.zlk", "frob\nendm\n");
    folder.Write("a a.zlk", "setv game \"order\" 1");
    folder.Write("c.txt", "setv game \"order\" 0");
    folder.Write("D.ZLK", "setv game \"order\" 0");
    folder.Write("e.zlk/f.zlk", "setv game \"order\" 0");
    // Must start before the installation, since an installer made without a stream reports here to
    // the standard error output.
    testing::internal::CaptureStderr();
    ZlkInstaller().InstallFolder(folder / "");
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                HasSubstr("A script could not be used.\n" + (folder / "a.zlk") + "\nA command was expected"));
    const ZELKVar* const order = theWorld->gameVariables.Find("order");
    ASSERT_TRUE(order);
    EXPECT_EQ(order->GetInteger(), 12);
}
