#pragma once

#include <string>
#include <string_view>
#include <vector>

// Data files may exist in one copy for each language, side by side: "name.ext", "name-de.ext", "name-de-AT.ext".
//
// Appends one path for each base name among the files that match the pattern: the copy that fits the language code
// ("de" or "de-AT") best. False when the directory cannot be read or no file matches.
//
// Others are paths of files elsewhere that count as if they lay in the directory, in place of those of the same name.
bool ListLocalisedFiles(const std::string& directory, const std::string& languageCode, const std::string& pattern,
                        std::vector<std::string>& paths, const std::vector<std::string>& others = {});
// The language that stands in the name of a file: "de-AT" for the last of the three above, nothing for the first.
std::string GetLanguageOfFile(std::string_view path);
// "de" and "de-AT", but not "ball": names of files have dashes for other reasons, too.
bool IsLanguageCode(std::string_view code);
