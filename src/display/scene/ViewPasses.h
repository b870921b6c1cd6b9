#pragma once

#include <vector>

#include "common/Geometry.h"
#include "display/scene/DrawIndex.h"
#include "display/scene/WrapCopies.h"

// Draws into one view what lies in front of its background: first the objects of the world, then those that float in
// front of it. Each camera has a handler; the objects are the same for all of them.
class DrawableObjectHandler {
  public:
    // An object is drawn behind those that were added to its plane later. Each does nothing when it has been done.
    void Add(DrawableObject& object);
    bool Remove(DrawableObject& object);

    void DrawWorld();
    // Only for the view that fills the window. Objects that keep the scale of the world are clipped to the background's
    // area, those of the interface to the interface's.
    void DrawFloating(Size worldArea, Size interfaceArea);

    // --- Kept by the camera
    Rect view;                    // of the world
    WrapBand wrap;                // of the metaroom on show
    bool isRemote = false;        // shows floating objects at their place in the world, and neither lines nor pictures
    bool hidesCameraShy = false;  // of other cameras
    // For the end of the program: nothing is added, removed or drawn in front any more.
    bool frozen = false;

  private:
    void FindWrapped();
    void SortCandidates();
    void DrawCopies(DrawableObject& object);
    void DrawInWorld(DrawableObject& object, int64_t shift);
    bool BelongsToWorld(const DrawableObject& object) const;
    // In the view, before any scale.
    Point GetPlaceInFront(const Rect& bound) const;
    // From where the pointer's place in the view would put it, to where the mouse is.
    Point GetPointerOffset() const;

    // Each view has a list of its own: it may draw another camera's picture, which is a view in itself.
    std::vector<DrawIndex::Entry> candidates;
};
