/*
 * Has the display engine forget a view when the base destructor runs, by which time the derived
 * part of the view is already gone.
 */
#include "display/engine/SceneView.h"

#include "display/engine/DisplayEngine.h"

SceneView::~SceneView() {
    GetDisplayEngine().ForgetView(*this);
}
