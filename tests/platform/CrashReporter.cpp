/*
 * Checks the crash reports from two sides. The CrashReporter tests run a separate program,
 * lantern_crash, that crashes in a chosen way, and then compare its signal, its output and the
 * file engine_crash.txt that it leaves behind. The CrashSymbols test calls WriteCrashReportExtras
 * directly with made-up map files and addresses, to check how addresses become names.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>

#include <algorithm>
#include <filesystem>

#include "platform/CrashSymbols.h"
#include "platform/Process.h"
#include "tests/Programs.h"
#include "tests/Support.h"

namespace fs = std::filesystem;

namespace {

// Runs the program that crashes in the wanted way.
ProgramEnd RunCrash(const std::string& kind, const std::string& directory, const std::string& home) {
    // The crash needs a process of its own, as it would end the tests. HOME is passed in because
    // the reporter falls back to that directory.
    return RunProgram("lantern_crash", {kind}, directory, {{"HOME", home}});
}

}  // namespace

TEST(CrashReporter, DescribesEveryKindOfCrash) {
    const std::string address = "0x[0-9A-F]{8,}";
    // Builds part of a regular expression, hence the escaped brackets. The line about the access
    // is left out where none is given, as for a stack overflow.
    const auto fault = [&](const std::string& name, const std::string& code, const std::string& access = "") {
        return name + " \\(" + code + "\\)\nFault address " + address + "\n" + (access.empty() ? "" : access + "\n");
    };
    const auto violation = [&](const std::string& access) { return fault("Access violation", "0xC0000005", access); };
    const std::string overflow = fault("Stack overflow", "0xC00000FD");
    // The cause is a regular expression too. For two threads it allows either address, since
    // either thread may crash first, but the whole report has to match, so there is one cause in
    // it.
    const struct {
        const char* kind;
        int signal;
        std::string cause;
        const char* function;  // in the backtrace, with its name resolved
    } cases[] = {
        {"read", SIGSEGV, violation("Read from 0x00000000"), "main"},
        {"write", SIGSEGV, violation("Wrote to 0x00001000"), "WriteTo"},
        {"non-canonical", SIGSEGV, violation("Accessed 0xFFFFFFFFFFFFFFFF"), "main"},
        {"execute", SIGSEGV, violation("Executed at " + address), "CallNowhere"},
        {"nowhere", SIGSEGV, violation("Executed at 0x00000000"), "CallNowhere"},
        {"overflow", SIGSEGV, overflow, "Recurse"},
        {"overflow in thread", SIGSEGV, overflow, "Recurse"},
        {"overflow on large stack", SIGSEGV, overflow, "Recurse"},
        {"divide", SIGFPE, fault("Integer divide by zero", "0xC0000094"), "DivideByZero"},
        {"illegal", SIGILL, fault("Illegal instruction", "0xC000001D"), "main"},
        {"ruined stack", SIGSEGV, violation("Wrote to 0x01234567"), "RuinStack"},
        {"abort", SIGABRT, "abort\\(\\) called\n", "main"},
        {"throw", SIGABRT, "std::terminate called - an exception escaped, or one was thrown during unwinding\n",
         "main"},
        {"pure", SIGABRT, "pure virtual function called\n", "CallMissing"},
        {"two threads", SIGSEGV, violation("Wrote to 0x000000(08|10)"), "WriteTo"},
        {"SDL error", SIGSEGV, violation("Read from 0x00000000"), "main"},
    };
    for (const auto& [kind, signal, cause, function] : cases) {
        SCOPED_TRACE(kind);
        const TestFolder folder;
        const ProgramEnd crash = RunCrash(kind, folder.Path(), folder.Path());
        // After the report the program still ends by the signal of the crash.
        EXPECT_EQ(crash.signal, signal);
        EXPECT_THAT(crash.output, testing::EndsWith("Test Engine crash\nTest Engine has crashed.\n\nA crash report was "
                                                    "saved to:\n" +
                                                    (folder / "engine_crash.txt") + "\n"));
        const std::string sdlError = kind == std::string("SDL error") ? "the disk is on fire" : "\\(none available\\)";
        const std::string report = folder.Read("engine_crash.txt");
        EXPECT_THAT(report, testing::MatchesRegex(
                                "Test Engine 1\\.2\\.3 crashed\\.\n\n" + cause + "Image base " + address +
                                "\n\nBacktrace \\(most recent first\\):\n(  " + address +
                                "\n)+\nLast SDL error on crashing thread \\(may be unrelated\\):\n  " + sdlError +
                                "\n\nLoaded modules \\(base, id, path\\):\n(  " + address +
                                "  ([0-9a-f]{16,}|\\(no id\\))  [^\n]+\n)+\nResolved against engine\\.map:\n(  " +
                                address + "  [^\n]+\n)+"));
        // If the section is missing, find gives npos, and substr would throw. The smaller value,
        // the length, gives empty text instead, and the check fails in the ordinary way.
        EXPECT_THAT(report.substr(std::min(report.find("Resolved against"), report.size())),
                    testing::HasSubstr(function));
    }
}

TEST(CrashReporter, LetsTheProgramLiveWhenAMappedFileBecomesShorter) {
    const TestFolder folder;
    // Touching a mapped page beyond the new end of a file raises SIGBUS. The program is expected
    // to carry on, so no signal ends it.
    const ProgramEnd end = RunCrash("shortened file", folder.Path(), folder.Path());
    EXPECT_EQ(end.signal, 0);
    EXPECT_EQ(end.output, "still there\n");
}

TEST(CrashReporter, FallsBackToTheHomeDirectory) {
    const TestFolder folder;
    fs::create_directories(folder / "work/engine_crash.txt");  // in the way
    fs::create_directory(folder / "home");
    // A directory has the report's name here, so no file can be opened for it and HOME comes next.
    const ProgramEnd crash = RunCrash("read", folder / "work", folder / "home");
    EXPECT_NE(crash.output.find(folder / "home/engine_crash.txt"), std::string::npos) << crash.output;
    EXPECT_TRUE(folder.Read("home/engine_crash.txt").starts_with("Test Engine 1.2.3 crashed."));
    // Nowhere to write: no message, and the process still ends as it should.
    const ProgramEnd silent = RunCrash("read", folder / "work", "/proc");
    EXPECT_EQ(silent.signal, SIGSEGV);
    EXPECT_EQ(silent.output.find("crashed"), std::string::npos);
}

TEST(CrashSymbols, NamesAddressesAfterTheSymbolBelow) {
    const TestFolder folder;
    const uintptr_t load = 0x1000;  // within any program
    const std::string head =
        " engine\n\n Preferred load address is 0000000000400000\n\n Address  Publics  Rva+Base  Lib\n\n";
    // The symbol called below lies one byte under the preferred address and is passed over. The
    // blank line ends the table, so late does not count, although it is nearer to 0x400030 than
    // plain.
    const std::string symbols =
        " 0001:00000000 below 00000000003FFFFF f x.obj\n"
        " 0001:00000010 _ZN5World4TickEv 0000000000400010 f World.cpp:12\n"
        " 0001:00000020 plain 0000000000400020\n\n"
        " FIXUPS: 1 2 3\n"
        " 0001:00000022 late 0000000000400022 f x.obj\n";
    // An address minus the load address plus the preferred one is looked up in the map: 0x101F
    // becomes 0x40001F, and the nearest symbol not above it is 0x400010, World::Tick(). 0x100F
    // becomes 0x40000F, under the first usable symbol.
    const uintptr_t addresses[] = {load + 0x30, load + 0x1F, load + 0x10, load + 0xF, ~uintptr_t(0)};
    const std::pair<std::string, std::string> cases[] = {
        {head + symbols,
         "  0x00001030  plain  [0001:00000020]\n"
         "  0x0000101F  World::Tick()  [World.cpp:12]\n"
         "  0x00001010  World::Tick()  [World.cpp:12]\n"
         "  0x0000100F  (no symbol)\n"
         "  0xFFFFFFFFFFFFFFFF  (no symbol)\n"},
        {" Address Publics\n" + symbols, "  Map file has no preferred load address\n"},
        {" Preferred load address is 400000\n", "  Map file has no symbol table\n"},
        {"", "  Map file not found\n"},
    };
    for (const auto& [map, expected] : cases) {
        // The extras are added to the end of a report that exists already, so each case starts
        // with a fresh one.
        folder.Write("report", "first half\n");
        if (!map.empty()) folder.Write("engine.map", map);
        const std::string mapPath = folder / (map.empty() ? "missing.map" : "engine.map");
        platform::WriteCrashReportExtras((folder / "report").c_str(), addresses, mapPath.c_str(), load);
        const std::string report = folder.Read("report");
        EXPECT_TRUE(report.starts_with("first half\n\nLoaded modules (base, id, path):\n  0x"));
        EXPECT_NE(report.find(platform::GetProgramPath()), std::string::npos);
        EXPECT_TRUE(report.ends_with("\nResolved against engine.map:\n" + expected)) << report;
    }
    // Without a report nothing is written, and no file is created.
    platform::WriteCrashReportExtras((folder / "no report").c_str(), addresses, "", load);
    EXPECT_FALSE(fs::exists(folder / "no report"));
}
