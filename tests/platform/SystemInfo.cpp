/*
 * Checks the facts given about the machine and the private directories. For the directories, the
 * test points two XDG variables into a test folder, then puts a directory open to its group, a
 * link and a file in the place of the runtime directory, each of which must be refused.
 */
#include "platform/SystemInfo.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>

#include "tests/Support.h"

namespace fs = std::filesystem;
using namespace platform;

TEST(SystemInfo, DescribesTheMachine) {
    EXPECT_TRUE(GetSystemText().starts_with("Linux ")) << GetSystemText();
    EXPECT_TRUE(GetSystemText().ends_with(")"));
    const MemoryStatus memory = GetMemoryStatus();
    EXPECT_GT(memory.available, 0u);
    EXPECT_LE(memory.available, memory.total);
    EXPECT_LE(memory.percentInUse, 100u);
    EXPECT_LE(memory.total, memory.totalWithSwap);
    EXPECT_LT(memory.availableAddresses, memory.totalAddresses);
    EXPECT_EQ(GetErrorText(ENOENT), "No such file or directory");
    EXPECT_NE(MakeUuid(), MakeUuid());
}

TEST(SystemInfo, PrivateDirectoriesAreMadeForTheirUserOnly) {
    const TestFolder folder;
    // Both variables must be set, since a string cannot be made from the null pointer that getenv
    // returns otherwise.
    const std::string before = std::getenv("XDG_RUNTIME_DIR"), settings = std::getenv("XDG_CONFIG_HOME");
    setenv("XDG_CONFIG_HOME", (folder / "not/yet/there").c_str(), 1);
    setenv("XDG_RUNTIME_DIR", folder.Path().c_str(), 1);
    EXPECT_EQ(GetPrivateDirectory(Private::Settings), folder / "not/yet/there/quillarks");
    const std::string runTime = folder / "quillarks";
    EXPECT_EQ(GetPrivateDirectory(Private::RunTime), runTime);
    for (const std::string& made : {runTime, folder / "not/yet/there/quillarks"}) {
        struct stat state;
        ASSERT_EQ(stat(made.c_str(), &state), 0);
        EXPECT_EQ(state.st_mode & 0777, 0700u) << made;
    }
    chmod(runTime.c_str(), 0770);
    EXPECT_FALSE(GetPrivateDirectory(Private::RunTime)) << "open to others";
    fs::remove(runTime);
    // The link leads to a real directory, made by the Settings call above, so it is refused for
    // being a link.
    fs::create_directory_symlink(folder / "not", runTime);
    EXPECT_FALSE(GetPrivateDirectory(Private::RunTime)) << "a link";
    fs::remove(runTime);
    folder.Write("quillarks", "");
    EXPECT_FALSE(GetPrivateDirectory(Private::RunTime)) << "a file";
    // The environment belongs to the whole process, so later tests in it would see these values
    // too.
    setenv("XDG_CONFIG_HOME", settings.c_str(), 1);
    setenv("XDG_RUNTIME_DIR", before.c_str(), 1);
}
