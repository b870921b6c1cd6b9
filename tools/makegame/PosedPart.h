#pragma once

#include <map>
#include <span>
#include <string>
#include <vector>

#include "tools/makegame/BodyDrawing.h"
#include "tools/makegame/Canvas.h"

// One group of sixteen pictures.
struct PictureSet {
    double turn = 0;
    double width = 1;
    const std::map<std::string, Shapes>* face = nullptr;
    bool isShut = false;
};

// A part of a body at one stage of life, in one of the sixteen poses: four as it faces east, west, the viewer, and
// away.
class PosedPart {
  public:
    static constexpr int CanvasSide = 128;  // the joint that it hangs on is in the middle

    PosedPart(const BodyDrawing::Part& part, char letter, double scale, int pose);

    // In the order in which the engine reads them. The one without a name is where the part itself hangs.
    static std::span<const char* const> GetJointNames(char letter);
    // On the canvas, in the same order.
    std::vector<Vertex> GetJoints() const;
    Canvas Paint(const PictureSet& set) const;

  private:
    Vertex Move(Vertex vertex, const PictureSet& set, bool isJoint, bool isHip) const;
    Shapes CollectShapes(const PictureSet& set) const;

    const BodyDrawing::Part& part;
    const BodyDrawing::Seen* seen = nullptr;
    char letter;
    double scale;
    int angle;
    bool isRight;
    bool isMirrored;
    bool isFar;  // on the other side of the body
};
