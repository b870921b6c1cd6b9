#pragma once

#include <array>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "tools/makegame/Shapes.h"

// The bodies of creatures as text. Each part is drawn around the joint that it hangs on, which is at 0 0:
//
//     kind male a                      whose parts follow: the sex, and the variant that genes name
//     ages 0 0.6 4 1                   the stages of life that they are made for, and how large
//     part c f                         letters of the files; of two, the first is the left one
//     angles -49 -14 14 49             how far the four poses turn it, forwards or up
//     side                             as seen when it faces east; west is its mirror image
//       joint next 0 12                where another part hangs on it
//       blob 0 -3 4 5 0 13 -4 5 fill d9b07c
//     front                            as seen when it faces the viewer; the left one of two
//     back                             the same from behind, when that is not the mirror image of the front
//
// More about a part, before its views: "turns A B ..." and "widths A B ..." make a set of pictures for each number,
// turned or widened; "sit N": in the last pose the legs hang so much higher; "lift N": in the first pose a foot does
// not stand, but counts as so much higher than it looks. Heads have faces: "at eye 7 -13" in a view is a place, "at eye
// -5 -13 -1" a place with its picture turned round. "face eye round mouth smile" puts groups there. "shut GROUP" is for
// the eye when it is closed.
//
// "part a like a" begins with all that was said about that part before; a view that is said again only gets more
// shapes. "clothes b 0" is drawn over part b; clothes with the same number go into the same file.
struct BodyDrawing {
    enum View { Side, Front, Back, ViewCount };
    struct Place {
        std::string name;
        Vertex at;
        double scale;
    };
    struct Seen {
        Shapes shapes;
        std::map<std::string, Vertex> joints;
        std::vector<Place> places;
        bool isDrawn = false;
    };
    struct Part {
        int line = 0;  // where it begins in its file
        std::string letters;
        int clothes = -1;  // number of their file, for clothes
        bool isFemale = false;
        char variant = 'a';
        std::map<int, double> ages;
        std::array<double, 4> angles{};
        std::vector<double> turns;
        std::vector<double> widths;
        double sit = 0;
        double lift = 0;
        std::array<Seen, ViewCount> views;
        std::vector<std::map<std::string, Shapes>> faces;
        Shapes shut;
    };

    std::vector<Part> parts;
};

// Throws SourceError.
BodyDrawing ReadBodyDrawing(const std::filesystem::path& file);
// Or does the file draw other pictures?
bool IsBodyDrawing(const std::filesystem::path& file);
