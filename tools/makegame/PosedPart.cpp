/*
 * Shows one part of a body in one pose, as a painted canvas and as the places of its joints. The
 * constructor settles which drawn view serves the pose and whether it is mirrored or on the far
 * side. Paint and GetJoints then send their points through the same Move, which keeps picture and
 * joints together. Shapes are changed as copies, so the drawing can serve other poses.
 */
#include "tools/makegame/PosedPart.h"

#include <algorithm>
#include <cmath>

#include "tools/makegame/Sine.h"

namespace {

constexpr double shadeOfFarLimbs = 0.84;
constexpr double middle = PosedPart::CanvasSide / 2;

constexpr const char* torsoJoints[] = {"neck", "left-hip", "right-hip", "left-shoulder", "right-shoulder", "tail"};
constexpr const char* headJoints[] = {"", "mouth", "left-ear", "right-ear", "top"};
constexpr const char* limbJoints[] = {"", "next"};

// An ellipse cannot be turned, but its outline can.
void FlattenEllipse(Shape& shape) {
    // The second point is a radius and no place, so moving the points of an ellipse would spoil
    // it. Other kinds are left alone, so a second call changes nothing.
    if (shape.kind != Shape::Kind::Ellipse) return;
    constexpr int corners = 24;
    const Vertex centre = shape.points[0], radius = shape.points[1];
    shape.kind = Shape::Kind::Path;
    shape.points.clear();
    for (int i = 0; i < corners; ++i) {
        const Vertex corner = Turn({0, 1}, 360.0 * i / corners - 180);
        shape.points.push_back({centre.x + corner.x * radius.x, centre.y + corner.y * radius.y});
    }
}

// Rounds down: 255 becomes 214.
void Darken(Shape& shape) {
    for (std::vector<Colour>* const colours : {&shape.fill, &shape.line})
        for (Colour& colour : *colours)
            for (int* const light : {&colour.red, &colour.green, &colour.blue}) *light = int(*light * shadeOfFarLimbs);
}

}  // namespace

// The pose is from 0 to 15: its group of four gives the direction, its rest the angle, so 6 is
// west with angle 2. The part is kept by reference and must outlive this object.
PosedPart::PosedPart(const BodyDrawing::Part& part, char letter, double scale, int pose)
    : part(part), letter(letter), scale(scale), angle(pose % 4), isRight(letter == part.letters[1]) {
    const bool isEast = pose < 4, isWest = pose >= 4 && pose < 8, isBack = pose >= 12;
    // Only one of a pair can be far: the left one facing east, the right one facing west.
    isFar = part.letters.size() == 2 && (isRight ? isWest : isEast);
    if (isEast || isWest) {
        seen = &part.views[BodyDrawing::Side];
        isMirrored = isWest;
    } else {
        // The right one of a pair is the left one mirrored. A back that is not drawn is the front
        // seen from behind, which swaps the sides once more: then the left one is mirrored and the
        // right one is not.
        const bool hasBack = isBack && part.views[BodyDrawing::Back].isDrawn;
        seen = &part.views[hasBack ? BodyDrawing::Back : BodyDrawing::Front];
        isMirrored = isRight != (isBack && !hasBack);
    }
}

std::span<const char* const> PosedPart::GetJointNames(char letter) {
    if (letter == 'a') return headJoints;
    if (letter == 'b') return torsoJoints;
    return limbJoints;
}

std::vector<Vertex> PosedPart::GetJoints() const {
    std::vector<Vertex> joints;
    for (const char* const name : GetJointNames(letter)) {
        const auto joint = seen->joints.find(name);
        const Vertex place = joint == seen->joints.end() ? Vertex{} : joint->second;
        // The default set has no turn and a width of 1, so the joints are the same for all picture
        // sets of a pose.
        Vertex moved = Move(place, {}, true, std::string_view(name).ends_with("-hip"));
        // Move has scaled the place already, so the lift must be scaled here. Paint has no such
        // step: only the named joints rise, not the picture.
        if (angle == 0 && *name) moved.y -= part.lift * scale;
        joints.push_back({std::round(moved.x) + middle, std::round(moved.y) + middle});
    }
    return joints;
}

Shapes PosedPart::CollectShapes(const PictureSet& set) const {
    Shapes shapes = seen->shapes;
    if (!set.face) return shapes;
    for (const BodyDrawing::Place& place : seen->places) {
        const auto group = set.face->find(place.name);
        if (group == set.face->end()) continue;
        const bool isShut = set.isShut && place.name == "eye";
        for (Shape shape : isShut ? part.shut : group->second) {
            // Before the points are placed, as a radius must not be shifted. A negative scale
            // mirrors sideways only: at (10, 20) with scale -0.5 the point (4, 6) comes to (8,
            // 23).
            FlattenEllipse(shape);
            for (Vertex& point : shape.points)
                point = {place.at.x + point.x * place.scale, place.at.y + point.y * std::fabs(place.scale)};
            shape.thickness *= std::fabs(place.scale);
            shapes.push_back(std::move(shape));
        }
    }
    return shapes;
}

Canvas PosedPart::Paint(const PictureSet& set) const {
    constexpr double thinnestLine = 0.9;
    Shapes shapes = CollectShapes(set);
    for (Shape& shape : shapes) {
        FlattenEllipse(shape);
        for (Vertex& point : shape.points) {
            point = Move(point, set, false, false);
            point = {point.x + middle, point.y + middle};
        }
        shape.thickness = std::max(shape.thickness * scale, thinnestLine);
        if (isFar) Darken(shape);
    }
    Canvas canvas(CanvasSide, CanvasSide);
    PaintShapes(canvas, shapes);
    return canvas;
}

Vertex PosedPart::Move(Vertex vertex, const PictureSet& set, bool isJoint, bool isHip) const {
    // In units of the drawing, before any turn or scale. The hips stay where they are while the
    // rest of the part shifts.
    if (angle == 3 && !isHip) vertex.y += part.sit;
    vertex.x *= set.width;
    if (seen == &part.views[BodyDrawing::Side]) {
        vertex = Turn(vertex, part.angles[size_t(angle)] + set.turn);
    } else {
        vertex = Turn(vertex, set.turn);
        if (letter >= 'c' && letter <= 'l') {
            // An arm or leg that points to the viewer looks shorter, but not flat.
            const double length = Cosine(part.angles[size_t(angle)]);
            // At 75 degrees the cosine is about 0.26: a joint at 40 comes to about 10, but a
            // shape's point only to 20. The sign is kept, so beyond 90 degrees the limb points the
            // other way.
            vertex.y *= isJoint ? length : std::copysign(std::max(std::fabs(length), 0.5), length);
        }
    }
    // Mirrored last, so that the turns are mirrored, too.
    return {(isMirrored ? -vertex.x : vertex.x) * scale, vertex.y * scale};
}
