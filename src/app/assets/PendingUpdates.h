#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

// Files of the game that are in use cannot change under those who show them. Their new content waits in a folder of its
// own until the program starts again. A manifest there tells where it belongs.

// A file and what it is to hold.
struct FileContent {
    std::string path;
    std::shared_ptr<const std::string> bytes;
};

// Keeps the files for the next start, which installs all of them or none. They take the place of what waited for the
// same files before. False, and nothing has changed, when they cannot be kept.
bool DeferAssetUpdate(const std::vector<FileContent>& files);
// After these files were installed at once: an older update that still waits would undo that.
void DropPendingUpdates(const std::vector<FileContent>& files);
// At the start, before anybody uses a file. What cannot be installed goes on waiting.
void ApplyPendingUpdates();

// The files that were kept. Scripts that install something tell the user about those that they have added.
std::set<std::string>& GetDeferredAssetSet();
void ClearDeferredAssetSet();

// Ends with a separator; empty when the game has no folders.
std::string GetPendingUpdatesDirectory();
// For a file of a moment, in that folder: the next start deletes what is left over.
std::string MakePendingTempPath(const std::string& name, const std::string& extension);
// In 8 digits.
std::string HashPathName(const std::string& name);

// One line of three in the manifest. Neighbours with the same group are installed together.
struct PendingAssetUpdate {
    std::string stagedName;   // in the folder
    std::string destination;  // with its path
    std::string group;
};
// Nothing when there is a manifest that cannot be read.
std::optional<std::vector<PendingAssetUpdate>> LoadPendingManifest();
// Without any updates there is no manifest.
bool SavePendingManifest(const std::vector<PendingAssetUpdate>& updates);
