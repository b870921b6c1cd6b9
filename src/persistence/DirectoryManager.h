#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

// The kinds of game directories. A negative category means none: the name is a path already.
enum DirectoryKind : int32_t {
    NoDirectory = -1,
    MainDirectory = 0,
    SoundsDirectory,
    ImagesDirectory,
    GeneticsDirectory,
    BodyDataDirectory,
    OverlayDataDirectory,
    BackgroundsDirectory,
    CatalogueDirectory,
    BootstrapDirectory,
    WorldsDirectory,
    ExportedQuillarksDirectory,
    ResourceFilesDirectory,
    JournalDirectory,
    CreatureDatabaseDirectory,
    UsersDirectory,
    ShadersDirectory,
    DirectoryKindCount
};

// Where each kind of file is read and written. All paths end with a separator.
class DirectoryManager {
  public:
    // From machine.cfg and user.cfg. False after an error was shown: the program cannot go on. The name of the running
    // game decides on the users directory.
    static bool ReadFromConfigurationFiles(const std::string& gameName);
    // From here on every answer is empty.
    static void Destroy();

    // Entry 0 is the main directory, further ones are the auxiliary ones. An empty text when there is no such
    // directory.
    static std::string GetDirectory(int32_t kind, int32_t entry, bool writable);
    static std::string GetMainDirectory(int32_t kind, bool writable = false) {
        return GetDirectory(kind, GetMainAuxiliary(), writable);
    }
    static int32_t GetDirectoryCount(int32_t kind);
    static int32_t GetMainAuxiliary();

    // A folder of a world; of the current one when no name is given. True when it exists or was created.
    static bool GetWorldDirectory(const std::string& folder, std::string& path, bool create,
                                  const std::string& worldName = "");
    // The world's folder that mirrors the kind's main directory.
    static bool GetWorldDirectoryVersion(int32_t kind, std::string& path, bool create,
                                         const std::string& worldName = "");
    static bool HasSubdirectory(const std::string& directory, bool anyName);

    // The program above knows which world is loaded.
    static void SetCurrentWorldName(std::function<std::string()> name);
};
