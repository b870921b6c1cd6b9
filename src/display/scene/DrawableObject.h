#pragma once

#include <cstdint>

#include "common/Geometry.h"
#include "display/engine/Lines.h"

class Agent;

// Whatever is drawn in front of a background. Its owner adds it to the cameras' handler, and removes it when it is not
// to be seen any more.
class DrawableObject {
  public:
    DrawableObject() = default;
    virtual ~DrawableObject();
    DrawableObject(const DrawableObject&) = delete;
    DrawableObject& operator=(const DrawableObject&) = delete;

    // At the position, through the display engine.
    virtual void Draw() = 0;
    // Where the top left corner of the bound lies in the view that is drawn.
    virtual void SetScreenPosition(Point point) { position = point; }
    virtual void SetBound(const Rect& rectangle) {
        bound = rectangle;
        MarkChanged();
    }
    // The bound with all that is drawn beyond it.
    virtual Rect GetBound() const { return bound; }
    // Cameras find the object by its bound and its layer. SetBound calls this; whoever changes the layer, or an effect
    // that reaches beyond the bound, does so too.
    void MarkChanged();

    // Is it drawn with the world? A negative plane puts things of the interface back there, behind what lies in it.
    bool IsInWorld() const { return floating == 0 || (floating == 1 && plane < 0 && !IsCameraPicture()); }

    // What remote views leave out.
    virtual bool IsLine() const { return false; }
    virtual bool IsCameraPicture() const { return false; }

    Point position;
    Rect bound;              // what the object covers of the world; right and bottom lie just outside
    bool cameraShy = false;  // not for views that hide such objects
    // 0 in the world; from 1 to 4 in front of it, each layer with its own scale.
    int32_t floating = 0;
    // Lower planes are drawn first. The object keeps its place in the order until it is removed and added again.
    int32_t plane = 0;
    // Whose picture it is, if it is one: that agent knows where beside a seam it is seen.
    const Agent* agent = nullptr;

  private:
    friend class DrawIndex;
    int32_t indexRecord = -1;  // -1: no camera draws it
};

// A straight line of one colour between two points of the world.
class Line : public DrawableObject {
  public:
    Line(Point from, Point to, const LineStyle& style, int32_t plane);

    void Draw() override;
    void SetScreenPosition(Point point) override;
    bool IsLine() const override { return true; }

  private:
    Point from;  // in the world
    Point to;
    Point screenFrom;
    Point screenTo;
    LineStyle style;
};
