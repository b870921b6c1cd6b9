#pragma once

#include <vector>

#include "tools/makegame/Canvas.h"

// What drawings are made of.
struct Shape {
    enum class Kind { Ellipse, Path, Blob, Speckle };
    Kind kind;
    std::vector<Vertex> points;  // of an ellipse its centre and radii; of speckles their area
    std::vector<Colour> fill;    // one or two colours; of speckles any number
    std::vector<Colour> line;    // none or one
    double thickness = 1;
    int count = 0;
};
using Shapes = std::vector<Shape>;

// Made larger first, then moved.
void Transform(Shape& shape, Vertex by, double scale);
// Anticlockwise, up to half a turn either way. The radii of an ellipse stay as they are.
Vertex Turn(Vertex vertex, double degrees);
void Turn(Shape& shape, double degrees, Vertex about);
void Recolour(Shapes& shapes, const Colour& from, const Colour& to);
void PaintShapes(Canvas& canvas, const Shapes& shapes);
