#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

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

// True for a name that would lead out of the directory that it is joined to. Names of subdirectories may stand in it.
bool LeadsOut(std::string_view name);

// Where each kind of file is read and written. All paths end with a separator.
//
// Each kind has a main directory and any number of auxiliary ones, through which a game uses what the game that it
// extends has installed. In a split installation, what the user makes is written below the user's documents.
class DirectoryManager {
  public:
    // From machine.cfg and user.cfg. False after an error was shown: the program cannot go on.
    static bool ReadFromConfigurationFiles();

    // Entry 0 is the main directory, further ones are the auxiliary ones. An empty text when there is no such
    // directory.
    static std::string GetDirectory(int32_t kind, int32_t entry, bool writable);
    // The entry that "Main Auxiliary" names, for kinds that have as many; else entry 0.
    static std::string GetMainDirectory(int32_t kind, bool writable = false);
    static int32_t GetDirectoryCount(int32_t kind);
    // Where packages and scripts put files of the kind in a split installation, or when the game lacks the folder: they
    // hide installed ones. Empty when they lie among those.
    static std::string GetUserDirectory(int32_t kind);
    // Of settings that the program changes, and of its log: empty for the folder of the game, where they belong unless
    // nobody may write there.
    static const std::string& GetSettingsDirectory();

    // A folder of a world; of the current one when no name is given. True when it exists or was created. The world's
    // own folder is never created.
    static bool GetWorldDirectory(const std::string& folder, std::string& path, bool create,
                                  const std::string& worldName = "");
    // The world's folder that mirrors the kind's main directory.
    static bool GetWorldDirectoryVersion(int32_t kind, std::string& path, bool create,
                                         const std::string& worldName = "");
    // Whether the directory holds any other directory; unless any name counts, "Startup" is left out.
    static bool HasSubdirectory(const std::string& directory, bool anyName);

    // The program above knows which world is loaded.
    static void SetCurrentWorldName(std::function<std::string()> name);
};
