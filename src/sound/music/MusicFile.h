#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "common/Exceptions.h"

// A music file holds a script and the waves that it names. SampleCache reads the waves.
class MusicFile {
  public:
    class Damaged : public BasicException {
      public:
        using BasicException::BasicException;
    };

    // Throws a File::FileException for a file that cannot be opened or is empty.
    static std::string ReadScript(const std::string& path);
    // As a script must be to be read: comments would go on beyond a plain line feed.
    static std::string WithFullLineEnds(std::string_view script);
    // The bytes of a new file. The waves are whole wave files, in the order in which the script first names them. Line
    // ends of the script may be of any kind.
    static std::string Make(std::string_view script, const std::vector<std::string>& waves);
};

// The one that the game begins with.
std::string GetDefaultMusicFile();
