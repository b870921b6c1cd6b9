/*
 * Reads drawings as lines of words, with next marking the first word that is not yet taken.
 * ReadLines offers each line's first word to the derived class and passes it to ReadShapes if that
 * declines; the Take methods then use up the words one after the other. Shape lines work on the
 * list that shapes points at, which is a named group or whatever the derived class has chosen.
 * Every mistake ends in Fail, which throws with the number of the current line, so nothing is read
 * after the first one.
 */
#include "tools/makegame/DrawingReader.h"

#include <charconv>
#include <cmath>

#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

DrawingReader::DrawingReader(const std::filesystem::path& file) : file(file), input(ReadSource(file)) {}

void DrawingReader::ReadLines() {
    for (std::string text; std::getline(input, text);) {
        ++line;
        words.clear();
        next = 0;
        // Without a "#", find gives npos and substr keeps the whole line.
        std::istringstream stream(text.substr(0, text.find('#')));
        for (std::string word; stream >> word;) words.push_back(word);
        if (words.empty()) continue;
        const std::string word = Take();
        if (!ReadHeading(word)) ReadShapes(word);
        // Each handler takes just the words it understands, so any word left over is a mistake.
        if (HasMore()) Fail("\"" + words[next] + "\" is too much");
    }
}

void DrawingReader::ReadShapes(const std::string& word) {
    if (word == "group") {
        // A new name makes an empty group, and a known one is carried on with. The pointer stays
        // good when more groups come, because a map doesn't move its elements.
        shapes = &groups[Take()];
    } else if (!shapes) {
        Fail("\"" + word + "\" before anything that it could be about");
    } else if (word == "recolour") {
        // The first colour gets a variable of its own because the order in which arguments are
        // evaluated is not fixed, and both calls take from the same line.
        const Colour from = TakeColour();
        Recolour(*shapes, from, TakeColour());
    } else if (word == "move") {
        const Vertex by = TakeVertex();
        for (Shape& shape : *shapes) Transform(shape, by, 1);
    } else if (word == "turn") {
        const double degrees = TakeNumber();
        const Vertex about = TakeVertex();
        for (Shape& shape : *shapes) Turn(shape, degrees, about);
    } else if (word == "put") {
        // This must be a copy: a group can be put into itself, and the push_back below would then
        // change the list that the loop runs over.
        const Shapes group = TakeGroup();
        const Vertex at = TakeVertex();
        const double scale = HasMore() ? TakeNumber() : 1;
        for (Shape shape : group) {
            Transform(shape, at, scale);
            shapes->push_back(std::move(shape));
        }
    } else {
        shapes->push_back(ReadShape(word));
    }
}

Shape DrawingReader::ReadShape(const std::string& word) {
    Shape shape{};
    if (word == "ellipse") {
        shape.kind = Shape::Kind::Ellipse;
        shape.points = {TakeVertex(), TakeVertex()};
    } else if (word == "rect") {
        shape.kind = Shape::Kind::Path;
        const Vertex corner = TakeVertex();
        const Vertex size = TakeVertex();
        // The corners go round the rectangle: "rect 2 3 10 5" gives (2, 3), (12, 3), (12, 8) and
        // (2, 8).
        shape.points = {corner,
                        {corner.x + size.x, corner.y},
                        {corner.x + size.x, corner.y + size.y},
                        {corner.x, corner.y + size.y}};
    } else if (word == "path" || word == "blob") {
        shape.kind = word == "path" ? Shape::Kind::Path : Shape::Kind::Blob;
        while (IsNumberNext()) shape.points.push_back(TakeVertex());
        if (shape.points.empty()) Fail("a " + word + " needs points");
    } else if (word == "speckle") {
        shape.kind = Shape::Kind::Speckle;
        shape.points = {TakeVertex(), TakeVertex()};
        shape.count = TakeWholeNumber(0, 1'000'000);
        shape.thickness = TakeNumber();
        while (HasMore()) shape.fill.push_back(TakeColour());
        if (shape.fill.empty()) Fail("speckles need a colour");
        // Speckles return here because all their remaining words are colours, as many as wanted;
        // the options and the limit of two colours below are not for them.
        return shape;
    } else {
        Fail("\"" + word + "\" is no shape");
    }
    while (HasMore()) {
        // Both words append to the same list, so their order on the line decides which colour
        // comes first.
        if (IsNext("fill") || IsNext("shade")) {
            shape.fill.push_back(TakeColour());
        } else if (IsNext("line")) {
            shape.line = {TakeColour()};
        } else if (IsNext("thick")) {
            shape.thickness = TakeNumber();
        } else if (IsNext("mirror")) {
            const double width = TakeNumber();
            // The second point of an ellipse holds its radii, which must not be mirrored. With a
            // width of 16, a centre at x 3 moves to 13.
            const size_t count = shape.kind == Shape::Kind::Ellipse ? 1 : shape.points.size();
            for (size_t i = 0; i < count; ++i) shape.points[i].x = width - shape.points[i].x;
        } else {
            Fail("\"" + words[next] + "\" says nothing about a shape: it has fill, shade, line, thick and mirror");
        }
    }
    if (shape.fill.size() > 2) Fail("a shape has two colours at most");
    return shape;
}

bool DrawingReader::IsNumberNext() const {
    // Whatever doesn't begin with a letter counts, so that "-3" and ".5" do; TakeNumber refuses
    // what is no number after all. The cast is needed because isalpha is undefined for negative
    // values.
    return HasMore() && !std::isalpha(uint8_t(words[next][0]));
}

bool DrawingReader::IsNext(const char* word) {
    if (!HasMore() || words[next] != word) return false;
    ++next;
    return true;
}

std::string DrawingReader::Take() {
    if (!HasMore()) Fail("something is missing at the end");
    return words[next++];
}

double DrawingReader::TakeNumber() {
    const std::string word = Take();
    double number = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    // The number must fill the whole word, so "5x" fails. from_chars also accepts "inf" and "nan",
    // hence the last test.
    if (error != std::errc() || end != word.data() + word.size() || !std::isfinite(number))
        Fail("\"" + word + "\" is no number");
    return number;
}

int DrawingReader::TakeWholeNumber(int least, int most) {
    const double number = TakeNumber();
    // The word is read as a double, so "16.0" passes as 16 and 2.5 is refused. It has been taken
    // already, which is why the message looks at next - 1.
    if (number < least || number > most || number != std::floor(number))
        Fail("\"" + words[next - 1] + "\" must be a whole number from " + std::to_string(least) + " to " +
             std::to_string(most));
    return int(number);
}

Vertex DrawingReader::TakeVertex() {
    const double x = TakeNumber();
    return {x, TakeNumber()};
}

Colour DrawingReader::TakeColour() {
    const std::string word = Take();
    uint32_t number = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number, 16);
    if (error != std::errc() || end != word.data() + word.size() || (word.size() != 6 && word.size() != 8))
        Fail("\"" + word + "\" is no colour");
    // Six digits get full opacity as their last byte: 90b060 becomes 90b060ff, which is split into
    // 144, 176, 96 and 255.
    if (word.size() == 6) number = number << 8 | 255;
    return {int(number >> 24), int(number >> 16 & 255), int(number >> 8 & 255), int(number & 255)};
}

const Shapes& DrawingReader::TakeGroup() {
    // Looked up with find, since the [] operator would quietly make an empty group out of a
    // misspelt name.
    const auto group = groups.find(Take());
    if (group == groups.end()) Fail("there is no such group");
    return group->second;
}

void DrawingReader::Fail(const std::string& text) const {
    throw SourceError(file, line, text);
}
