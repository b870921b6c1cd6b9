#include "tools/makegame/Drawing.h"

#include <algorithm>
#include <charconv>
#include <fstream>
#include <sstream>

#include "tools/makegame/MadeFolder.h"

namespace {

using Shape = Drawing::Shape;
using Frame = Drawing::Frame;

class Reader {
  public:
    explicit Reader(const std::filesystem::path& file) : file(file), input(file) {
        if (!input) throw SourceError(file, "cannot be read");
    }

    Drawing Read() {
        for (std::string text; std::getline(input, text);) {
            ++line;
            words.clear();
            next = 0;
            std::istringstream stream(text.substr(0, text.find('#')));
            for (std::string word; stream >> word;) words.push_back(word);
            if (!words.empty()) ReadStatement();
        }
        if (drawing.name.empty() || drawing.width <= 0 || drawing.height <= 0 || drawing.frames.empty())
            Fail("a gallery needs a name, a size and a frame");
        return std::move(drawing);
    }

  private:
    void ReadStatement() {
        const std::string word = Take();
        if (word == "gallery") {
            drawing.name = Take();
            drawing.format = Take();
        } else if (word == "size") {
            drawing.width = int(TakeNumber());
            drawing.height = int(TakeNumber());
        } else if (word == "group") {
            frame = &groups[Take()];
        } else if (word == "frame") {
            Frame shapes;
            if (IsNext("like")) {
                const size_t number = size_t(TakeNumber());
                if (number >= drawing.frames.size()) Fail("there is no such frame yet");
                shapes = drawing.frames[number];
            }
            drawing.frames.push_back(std::move(shapes));
            frame = &drawing.frames.back();
        } else if (!frame) {
            Fail("a shape before the first frame or group");
        } else if (word == "recolour") {
            const Colour from = TakeColour();
            const Colour to = TakeColour();
            for (Shape& shape : *frame) {
                std::ranges::replace(shape.fill, from, to);
                std::ranges::replace(shape.line, from, to);
            }
        } else if (word == "move") {
            const Vertex by = TakeVertex();
            for (Shape& shape : *frame) Transform(shape, by, 1);
        } else if (word == "put") {
            const auto group = groups.find(Take());
            if (group == groups.end()) Fail("there is no such group");
            const Vertex at = TakeVertex();
            const double scale = HasMore() ? TakeNumber() : 1;
            for (Shape shape : Frame(group->second)) {
                Transform(shape, at, scale);
                frame->push_back(std::move(shape));
            }
        } else {
            frame->push_back(ReadShape(word));
        }
        if (HasMore()) Fail("\"" + words[next] + "\" is too much");
    }

    Shape ReadShape(const std::string& word) {
        Shape shape{};
        if (word == "ellipse") {
            shape.kind = Shape::Kind::Ellipse;
            shape.points = {TakeVertex(), TakeVertex()};
        } else if (word == "rect") {
            shape.kind = Shape::Kind::Path;
            const Vertex corner = TakeVertex();
            const Vertex size = TakeVertex();
            shape.points = {corner,
                            {corner.x + size.x, corner.y},
                            {corner.x + size.x, corner.y + size.y},
                            {corner.x, corner.y + size.y}};
        } else if (word == "path" || word == "blob") {
            shape.kind = word == "path" ? Shape::Kind::Path : Shape::Kind::Blob;
            while (HasMore() && !std::isalpha(uint8_t(words[next][0]))) shape.points.push_back(TakeVertex());
        } else if (word == "speckle") {
            shape.kind = Shape::Kind::Speckle;
            shape.points = {TakeVertex(), TakeVertex()};
            shape.count = int(TakeNumber());
            shape.thickness = TakeNumber();
            while (HasMore()) shape.fill.push_back(TakeColour());
            if (shape.fill.empty()) Fail("speckles need a colour");
            return shape;
        } else {
            Fail("\"" + word + "\" is no shape");
        }
        while (HasMore()) {
            if (IsNext("fill") || IsNext("shade")) {
                shape.fill.push_back(TakeColour());
            } else if (IsNext("line")) {
                shape.line = {TakeColour()};
            } else if (IsNext("thick")) {
                shape.thickness = TakeNumber();
            } else if (IsNext("mirror")) {
                const double width = TakeNumber();
                const size_t count = shape.kind == Shape::Kind::Ellipse ? 1 : shape.points.size();
                for (size_t i = 0; i < count; ++i) shape.points[i].x = width - shape.points[i].x;
            } else {
                Fail("\"" + words[next] + "\" says nothing about a shape");
            }
        }
        if (shape.fill.size() > 2) Fail("a shape has two colours at most");
        return shape;
    }

    static void Transform(Shape& shape, Vertex by, double scale) {
        // The second point of an ellipse and of speckles is a size.
        const bool hasSize = shape.kind == Shape::Kind::Ellipse || shape.kind == Shape::Kind::Speckle;
        for (size_t i = 0; i < shape.points.size(); ++i) {
            const Vertex offset = hasSize && i == 1 ? Vertex{} : by;
            shape.points[i] = {shape.points[i].x * scale + offset.x, shape.points[i].y * scale + offset.y};
        }
        shape.thickness *= scale;
    }

    bool HasMore() const { return next < words.size(); }
    bool IsNext(const char* word) {
        if (!HasMore() || words[next] != word) return false;
        ++next;
        return true;
    }
    std::string Take() {
        if (!HasMore()) Fail("something is missing at the end");
        return words[next++];
    }
    double TakeNumber() {
        const std::string word = Take();
        double number = 0;
        const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
        if (error != std::errc() || end != word.data() + word.size()) Fail("\"" + word + "\" is no number");
        return number;
    }
    Vertex TakeVertex() {
        const double x = TakeNumber();
        return {x, TakeNumber()};
    }
    Colour TakeColour() {
        const std::string word = Take();
        uint32_t number = 0;
        const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number, 16);
        if (error != std::errc() || end != word.data() + word.size() || (word.size() != 6 && word.size() != 8))
            Fail("\"" + word + "\" is no colour");
        if (word.size() == 6) number = number << 8 | 255;
        return {int(number >> 24), int(number >> 16 & 255), int(number >> 8 & 255), int(number & 255)};
    }
    [[noreturn]] void Fail(const std::string& text) const { throw SourceError(file, line, text); }

    const std::filesystem::path& file;
    std::ifstream input;
    int line = 0;
    std::vector<std::string> words;
    size_t next = 0;
    Drawing drawing;
    std::map<std::string, Frame> groups;
    Frame* frame = nullptr;
};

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

Drawing ReadDrawing(const std::filesystem::path& file) {
    return Reader(file).Read();
}

Canvas PaintFrame(const Drawing& drawing, const Frame& frame) {
    Canvas canvas(drawing.width, drawing.height);
    for (const Shape& shape : frame) {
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
    return canvas;
}
