#pragma once

#include <string>

// Where the sources of packages lie: the journals of this world, or those that all worlds share.
struct JournalFolder {
    std::string path;
    std::string ofOldJournals;  // for what is not in the first one; mostly empty
};

// Throws when there is none.
JournalFolder GetJournalFolder(bool ofWorld);

// Compiles the source of a package whose data files lie beside it. The report tells what went wrong, or what was done.
bool RunEmbeddedPrayBuilder(const JournalFolder& journal, const std::string& sourceName, const std::string& outputPath,
                            std::string& report);
