/*
 * Runs a helper program with a variable that makes its processor check fail, and compares exit
 * code and output.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/Programs.h"
#include "tests/Support.h"

TEST(ProcessorCheck, EndsTheProgramOnlyWhenItFails) {
    const TestFolder folder;
    // Only the exact value 1 forces the failure; 11 would slip through a test of the first
    // character alone.
    for (const std::string value : {"", "0", "11"}) {
        const ProgramEnd end =
            RunProgram("lantern_crash", {"nothing"}, folder.Path(), {{"QUILLARKS_CPUCHECK_FORCE_FAIL", value}});
        EXPECT_EQ(end.exitCode, 0) << value;
        EXPECT_EQ(end.output, "");
    }
    // Before main: the program would crash otherwise.
    const ProgramEnd end =
        RunProgram("lantern_crash", {"abort"}, folder.Path(), {{"QUILLARKS_CPUCHECK_FORCE_FAIL", "1"}});
    // The abort would end the program by a signal, so 1 shows that the check came first.
    EXPECT_EQ(end.exitCode, 1);
    EXPECT_THAT(end.output,
                testing::StartsWith("AV/TW Lantern Edition\nThis version of the AV/TW Lantern Edition needs "
                                    "a processor with AVX2 (most PCs from 2013 onward).\nPlease download"));
    EXPECT_THAT(end.output, testing::EndsWith(".\n\nOpen the download page?\n"));
}
