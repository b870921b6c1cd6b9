#pragma once

#include <string>
#include <vector>

// Data files may exist in one copy for each language, side by side: "name.ext", "name-de.ext", "name-de-AT.ext".
//
// Appends one path for each base name among the files that match the pattern: the copy that fits the language code
// ("de" or "de-AT") best. False when the directory cannot be read or no file matches.
//
// Others are paths of files elsewhere that count as if they lay in the directory, in place of those of the same name.
bool ListLocalisedFiles(const std::string& directory, const std::string& languageCode, const std::string& pattern,
                        std::vector<std::string>& paths, const std::vector<std::string>& others = {});
