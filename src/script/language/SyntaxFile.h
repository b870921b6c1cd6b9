#pragma once

#include <string>

class ZELKDescription;

// Two files that describe the language to editors and other tools: all words with their parameters and help texts in an
// archive, and beside it the list of those that only this edition of the engine has. False when the file cannot be
// written.
bool SaveSyntaxFile(const ZELKDescription& language, const std::string& path);
bool SaveLXOnlyCommands(const ZELKDescription& language, const std::string& path);
// Both in the game's main directory, as "zelk.syntax" and "zelk.lx". Reports what goes wrong.
void WriteSyntaxFiles(const ZELKDescription& language);
