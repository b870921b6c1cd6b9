#pragma once

#include <string>
#include <string_view>

// Who plays does not wait for the disk: most files are written with Flush::Later. Who then saves something that counts
// on them waits for them all.
namespace platform {

// Waits until the disk has all that was written or moved with Flush::Later, and the directories that it lies in. From
// any thread. False when some of it may be lost, and errno says why; the next call tries again.
bool FlushWrites();
// For a file that was written in other ways.
void FlushLater(std::string_view path);

// A free name beside the file, for what is to replace it when it is whole. No listing shows it.
std::string MakeUnfinishedPath(const std::string& path);
// Deletes what programs that were killed had begun to write in the directory.
void DeleteUnfinishedFiles(std::string_view directory);

}  // namespace platform
