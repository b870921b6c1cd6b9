#pragma once

#include <cstdint>
#include <string>

// Compiles the source of a package, and appends the chunks that it describes to a package file:
//
//     "en"                               the language
//     group AGNT "Kite"                  a chunk of tags
//     "Agent Type" 0
//     "Script 1" @ "kite.zlk"            a tag with the content of a file
//     inline FILE "kite.s16" "kite.s16"  a chunk with the content of a file
//
// "(-" and "-)" enclose comments.
class PRAYBuilder {
  public:
    // The files that the source names lie in the directory, or else in the other one: their names cannot leave it.
    PRAYBuilder(const std::string& sourcePath, const std::string& outputPath, const std::string& directory,
                const std::string& otherDirectory = "");

    bool succeeded = false;
    std::string output;   // what was done, up to the error if there was one
    std::string problem;  // the error alone
    int32_t line = 0;     // where the build ended, counted from 1
};
