#pragma once

#include <string>

// Where the sources of packages lie: the journals of this world, or those that all worlds share. Throws when there are
// none.
std::string GetJournalFolder(bool ofWorld);

// Compiles the source of a package whose data files lie in the directory. The report tells what went wrong, or what was
// done.
bool RunEmbeddedPrayBuilder(const std::string& directory, const std::string& sourcePath, const std::string& outputPath,
                            std::string& report);
