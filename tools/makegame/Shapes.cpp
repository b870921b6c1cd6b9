#include "tools/makegame/Shapes.h"

#include <algorithm>

#include "tools/makegame/Sine.h"

namespace {

// The curve runs through all points, with the direction at each from its neighbours.
std::vector<Vertex> MakeSoftOutline(const std::vector<Vertex>& points) {
    constexpr int steps = 8;
    std::vector<Vertex> outline;
    const size_t count = points.size();
    for (size_t i = 0; i < count; ++i) {
        const Vertex& a = points[(i + count - 1) % count];
        const Vertex& b = points[i];
        const Vertex& c = points[(i + 1) % count];
        const Vertex& d = points[(i + 2) % count];
        for (int step = 0; step < steps; ++step) {
            const double t = double(step) / steps;
            const auto at = [t](double a, double b, double c, double d) {
                return b + t / 2 * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)));
            };
            outline.push_back({at(a.x, b.x, c.x, d.x), at(a.y, b.y, c.y, d.y)});
        }
    }
    return outline;
}

void Scatter(Canvas& canvas, const Shape& shape) {
    uint32_t state = 1;
    const auto random = [&state](double range) {
        state = state * 1664525 + 1013904223;
        return double(state >> 8) / double(1 << 24) * range;
    };
    for (int i = 0; i < shape.count; ++i) {
        const Vertex at = {shape.points[0].x + random(shape.points[1].x),
                           shape.points[0].y + random(shape.points[1].y)};
        const Colour& colour = shape.fill[size_t(random(double(shape.fill.size())))];
        const double size = shape.thickness * (0.6 + random(0.8)) / 2;
        if (!canvas.IsPainted(int(at.x), int(at.y))) continue;
        canvas.AddEllipse(at, size, size);
        canvas.Paint(colour);
    }
}

void Fill(Canvas& canvas, const std::vector<Colour>& colours) {
    if (colours.size() == 2)
        canvas.PaintGradient(colours[0], colours[1]);
    else
        canvas.Paint(colours[0]);
}

}  // namespace

Vertex Turn(Vertex vertex, double degrees) {
    const double sine = Sine(degrees), cosine = Cosine(degrees);
    return {vertex.x * cosine + vertex.y * sine, vertex.y * cosine - vertex.x * sine};
}

void Turn(Shape& shape, double degrees, Vertex about) {
    const size_t count = shape.kind == Shape::Kind::Ellipse ? 1 : shape.points.size();
    for (size_t i = 0; i < count; ++i) {
        const Vertex turned = Turn({shape.points[i].x - about.x, shape.points[i].y - about.y}, degrees);
        shape.points[i] = {turned.x + about.x, turned.y + about.y};
    }
}

void Transform(Shape& shape, Vertex by, double scale) {
    // The second point of an ellipse and of speckles is a size.
    const bool hasSize = shape.kind == Shape::Kind::Ellipse || shape.kind == Shape::Kind::Speckle;
    for (size_t i = 0; i < shape.points.size(); ++i) {
        const Vertex offset = hasSize && i == 1 ? Vertex{} : by;
        shape.points[i] = {shape.points[i].x * scale + offset.x, shape.points[i].y * scale + offset.y};
    }
    shape.thickness *= scale;
}

void Recolour(Shapes& shapes, const Colour& from, const Colour& to) {
    for (Shape& shape : shapes) {
        std::ranges::replace(shape.fill, from, to);
        std::ranges::replace(shape.line, from, to);
    }
}

void PaintShapes(Canvas& canvas, const Shapes& shapes) {
    for (const Shape& shape : shapes) {
        if (shape.kind == Shape::Kind::Speckle) {
            Scatter(canvas, shape);
            continue;
        }
        if (shape.kind == Shape::Kind::Ellipse) {
            const Vertex centre = shape.points[0];
            const Vertex radius = shape.points[1];
            const double half = shape.line.empty() ? 0 : shape.thickness / 2;
            if (!shape.line.empty()) {
                canvas.AddEllipse(centre, radius.x + half, radius.y + half);
                canvas.Paint(shape.line[0]);
            }
            if (!shape.fill.empty() && radius.x > half && radius.y > half) {
                canvas.AddEllipse(centre, radius.x - half, radius.y - half);
                Fill(canvas, shape.fill);
            }
            continue;
        }
        std::vector<Vertex> outline = shape.kind == Shape::Kind::Blob ? MakeSoftOutline(shape.points) : shape.points;
        if (!shape.fill.empty()) {
            canvas.AddPolygon(outline);
            Fill(canvas, shape.fill);
        }
        if (!shape.line.empty()) {
            if (!shape.fill.empty() || shape.kind == Shape::Kind::Blob) outline.push_back(outline.front());
            canvas.AddStroke(outline, shape.thickness);
            canvas.Paint(shape.line[0]);
        }
    }
}
