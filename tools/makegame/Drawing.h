#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "tools/makegame/Shapes.h"

// Pictures as text, one file for each gallery:
//
//     gallery berries s16              name and format: s16, c16, s32, blk or bmp
//     size 16 16                       of the frames that follow
//     frame
//       ellipse 8 9 5 5 fill 90b060 line 405030
//     frame like 0                     all shapes of frame 0, then more
//       recolour 90b060 c83048
//
// DrawingReader.h tells what shapes there are. Hard edges are made of soft ones in the 16-bit formats.
// Each frame of a background is a picture of its own: those after the first get a number, "meadow", "meadow1" and so
// on.
struct Drawing {
    struct Frame {
        int width;
        int height;
        Shapes shapes;
    };
    bool IsBackground() const { return format == "blk" || format == "bmp"; }

    std::string name;
    std::string format;
    std::vector<Frame> frames;
};

// Throws SourceError.
Drawing ReadDrawing(const std::filesystem::path& file);
