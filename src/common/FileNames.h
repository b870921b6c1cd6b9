#pragma once

#include <iosfwd>
#include <string>
#include <string_view>

// Small helpers for names of files, and for the texts of scripts and interfaces.

// "a/b/name.x.y" gives "a/b/", "name" and ".x.y".
void PathSplit(std::string_view path, std::string& directory, std::string& name, std::string& extension);
// What follows the last "."; empty without one.
std::string FileExtension(std::string_view name);

// Makes a text usable as the name of a file: separators, wildcards and control characters become "_", and blanks and
// dots at both ends go. Nothing may be left.
void SanitiseFileName(std::string& name);
// True for a name that can become part of a path as it is and stays in its directory. Names from scripts, archives,
// packages and the network are refused when they fail this.
bool IsPlainName(std::string_view name);

// Letters without accents only.
void ToLowerInPlace(std::string& text);
std::string ToLower(std::string text);

// The next line that holds more than blanks, without its indentation and its line end; empty at the end of the stream.
void ReadNonBlankLine(std::istream& input, std::string& line);

// Takes rude words out of a text that is about to be shown.
void FilterDisplayText(std::string& text);
// The same for one word, given in lower case.
void FilterWord(std::string& text, std::string_view word);
