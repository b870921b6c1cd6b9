#pragma once

#include <sstream>
#include <string>
#include <vector>

// Notes for a MIDI file. Times are in beats:
//
//     midi jingle                       the name of the file
//       tempo 120                       beats a minute
//       instrument 11                   from 1 to 128, for the notes that follow
//       note 72 from 0.5 over 1 loud 80
class MidiSong {
  public:
    // False when the line begins with no word of a song. Throws a std::invalid_argument for what is wrong with one.
    bool ReadLine(const std::string& word, std::istringstream& words);
    std::string MakeFile() const;

  private:
    struct Event {
        int time;
        std::string message;
    };
    std::vector<Event> events;
};
