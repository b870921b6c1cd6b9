#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "tools/makegame/Canvas.h"

// Pictures as text, one file for each gallery:
//
//     gallery berries s16              name and format: s16, c16, s32, blk or bmp
//     size 16 16
//     group stalk                      shapes to be put into frames
//       path 8 4 9 2 11 1 line 405030
//     frame
//       ellipse 8 9 5 5 fill 90b060 line 405030
//       put stalk 0 0 1                where, and how large
//     frame like 0                     all shapes of frame 0, then more
//       recolour 90b060 c83048
//
// Shapes: ellipse X Y RX RY; rect X Y W H; path X Y X Y ... (closed when it is filled); blob X Y X Y ... (a soft
// outline through the points). Each may have: fill COLOUR, shade COLOUR (fades to it downwards), line COLOUR, thick N,
// mirror W (turned round in a picture W wide). "speckle X Y W H COUNT SIZE COLOUR ..." scatters dots over what is
// painted there. A colour is RRGGBB or RRGGBBAA. "#" begins a comment. Hard edges are made of soft ones in the 16-bit
// formats.
struct Drawing {
    struct Shape {
        enum class Kind { Ellipse, Path, Blob, Speckle };
        Kind kind;
        std::vector<Vertex> points;  // of an ellipse its centre and radii; of speckles their area
        std::vector<Colour> fill;    // one or two colours; of speckles any number
        std::vector<Colour> line;    // none or one
        double thickness = 1;
        int count = 0;
    };
    using Frame = std::vector<Shape>;

    std::string name;
    std::string format;
    int width = 0;
    int height = 0;
    std::vector<Frame> frames;
};

// Throws SourceError.
Drawing ReadDrawing(const std::filesystem::path& file);
Canvas PaintFrame(const Drawing& drawing, const Drawing::Frame& frame);
