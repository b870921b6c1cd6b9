#pragma once

#include <set>
#include <sstream>
#include <string>
#include <vector>

// Notes for a MIDI file. Times are in beats:
//
//     midi jingle                       the name of the file
//       tempo 120                       beats a minute
//       instrument 1                    from 1 to 128, for the notes that follow
//       note 72 from 0.5 over 1 loud 80
//
// The installed instruments need not have all 128: makegame names the silent ones.
class MidiSong {
  public:
    // False when the line begins with no word of a song. Throws a std::invalid_argument for what is wrong with one.
    bool ReadLine(const std::string& word, std::istringstream& words);
    std::string MakeFile() const;
    const std::set<int>& GetInstruments() const { return instruments; }

  private:
    struct Event {
        int time;
        std::string message;
    };
    std::vector<Event> events;
    std::set<int> instruments;
};
