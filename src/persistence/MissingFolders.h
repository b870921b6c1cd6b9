#pragma once

#include <string>

// Some games lack folders, and name their own folder in their place. There, and in the folder of a world, lie settings
// and scripts. Whoever has the name of a file from a script, a package or a world may only read it there.

bool IsFolderOfGame(const std::string& directory);
// True for what lies directly in the folder of the game, of one that it extends, or of the current world.
bool IsAmongSettings(const std::string& file);
// Where players of such a game may have journals, of all worlds or of one; the current one when no name is given. A
// journal in the proper place hides them. Empty for other games.
std::string GetOldJournalDirectory(bool ofWorld, const std::string& worldName = "");

// Their own folder may also hold the worlds, beside all others. Nobody may take one of these for a world, and delete
// it.
void FindFoldersBesideWorlds();
bool IsFolderBesideWorlds(const std::string& name);
