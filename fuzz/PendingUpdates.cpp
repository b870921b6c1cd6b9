/*
 * Puts three new files and the input, as their list, into the folder of pending updates and
 * applies the list twice. The process aborts if the file "outside", which lies beside the image
 * folder, has changed.
 */
#include "app/assets/PendingUpdates.h"

#include <cstdlib>
#include <filesystem>

#include "fuzz/Fuzzer.h"
#include "fuzz/GameFolder.h"
#include "platform/Files.h"

// The list of files that the next start replaces, with anything in it. Only the game's own files may change.

namespace {

const std::string game = "fuzz-game/";

void PrepareGame() {
    static bool isReady = false;
    if (isReady) return;
    isReady = true;
    for (const char* const folder : {"Images", "Journal"}) std::filesystem::create_directories(game + folder);
    UseFuzzGame();
}

std::vector<std::string> MakeSeeds() {
    PrepareGame();
    const std::string images = DirectoryManager::GetMainDirectory(ImagesDirectory);
    const std::string start = "ozm pending asset updates 1\n";
    // An entry has three lines: a file in the pending folder, the path to replace, and the first
    // name again.
    const std::string updates = "a\n" + images + "a.s16\na\nb\n" + images + "b.s16\na\n";
    // The third seed lacks the heading. The fourth aims outside the game's folders, once by "../"
    // and once by an absolute path.
    return {start + updates, start + updates + "c\n" + images + "c.s16\nc\n", "a\n" + images + "a.s16\n",
            start + "a\n" + images + "../outside\na\nb\n/tmp/outside\nb\n"};
}

void Run(const std::string& input) {
    PrepareGame();
    const std::string folder = GetPendingUpdatesDirectory();
    std::filesystem::create_directories(folder);
    const auto write = [](const std::string& path, const std::string& bytes) {
        platform::WriteWholeFile(path, bytes, platform::Flush::Later);
    };
    write(game + "outside", "old");
    for (const char* const name : {"a", "b", "c"}) write(folder + name, "new");
    write(folder + "pending.manifest", input);
    ApplyPendingUpdates();
    // The second call meets whatever the first one left behind.
    ApplyPendingUpdates();
    if (platform::ReadWholeFile(game + "outside") != "old") std::abort();
    // Images placed by this run must not be there for the next.
    std::filesystem::remove_all(game + "Images");
    std::filesystem::create_directory(game + "Images");
}

const FuzzTarget target("pending-updates", MakeSeeds, Run);

}  // namespace
