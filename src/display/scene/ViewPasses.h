#pragma once

#include <vector>

#include "common/Geometry.h"
#include "display/scene/DrawIndex.h"
#include "display/scene/WrapCopies.h"

// Draws into one view what lies in front of its background: first the objects of the world, then those that float in
// front of it. Each camera has a handler; the objects are the same for all of them.
class DrawableObjectHandler {
  public:
    // The layers in front of the world, as DrawableObject has them.
    enum Layer : int32_t {
        InterfaceLayer = 1,  // at the interface's scale
        PointerLayer = 2,    // the same, at the pointer
        FirstWorldScaleLayer = 3,
    };

    // An object is drawn behind those that were added to its plane later. Each does nothing when it has been done.
    void Add(DrawableObject& object);
    bool Remove(DrawableObject& object);

    void DrawWorld();
    // Only for the view that fills the window. Objects that keep the scale of the world are clipped to the background's
    // area, those of the interface to the interface's.
    void DrawFloating(Size worldArea, Size interfaceArea);
    // Where the view may show an object of the world that covers this area: in a wrapping metaroom again and again, and
    // nowhere in a view of another one. Copies need not touch the view from above or below.
    WrapCopies FindCopies(const DrawableObject& object, const Rect& area) const;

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
    void DrawInWorld(DrawableObject& object, int64_t shift);
    bool BelongsToWorld(const DrawableObject& object) const;
    // In the view, before any scale.
    Point GetPlaceInFront(const DrawableObject& object) const;
    // From where the pointer's place in the view would put it, to where the mouse is.
    Point GetPointerOffset() const;

    // Each view has a list of its own: it may draw another camera's picture, which is a view in itself.
    std::vector<DrawIndex::Entry> candidates;
};
