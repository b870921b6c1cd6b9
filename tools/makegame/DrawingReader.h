#pragma once

#include <filesystem>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "tools/makegame/Shapes.h"

// Reads a file of drawings line by line. The lines about shapes are the same in all of them:
//
//     group stalk                      shapes to be put into others
//       path 8 4 9 2 11 1 line 405030
//     ellipse 8 9 5 5 fill 90b060 line 405030
//     put stalk 0 0 1                  where, and how large
//     recolour 90b060 c83048
//     move 0 2
//
// Shapes: ellipse X Y RX RY; rect X Y W H; path X Y X Y ... (closed when it is filled); blob X Y X Y ... (a soft
// outline through the points). Each may have: fill COLOUR, shade COLOUR (fades to it downwards), line COLOUR, thick N,
// mirror W (turned round in a picture W wide). "speckle X Y W H COUNT SIZE COLOUR ..." scatters dots over what is
// painted there. A colour is RRGGBB or RRGGBBAA. "#" begins a comment.
class DrawingReader {
  public:
    explicit DrawingReader(const std::filesystem::path& file);
    virtual ~DrawingReader() = default;

  protected:
    void ReadLines();
    // The line's first word. False when it is none of the reader's own.
    virtual bool ReadHeading(const std::string& word) = 0;

    bool HasMore() const { return next < words.size(); }
    bool IsNumberNext() const;
    bool IsNext(const char* word);
    std::string Take();
    double TakeNumber();
    int TakeWholeNumber(int least, int most);
    Vertex TakeVertex();
    Colour TakeColour();
    const Shapes& TakeGroup();
    int GetLine() const { return line; }
    [[noreturn]] void Fail(const std::string& text) const;

    Shapes* shapes = nullptr;  // that the lines are about

  private:
    void ReadShapes(const std::string& word);
    Shape ReadShape(const std::string& word);

    std::filesystem::path file;
    std::istringstream input;
    int line = 0;
    std::vector<std::string> words;
    size_t next = 0;
    std::map<std::string, Shapes> groups;
};
