/*
 * Makes the one App when it is first asked for, and tells whether the world allows the debug keys.
 */
#include "app/App.h"

#include "app/input/KeyState.h"
#include "display/entity/EntityImage.h"
#include "world/World.h"

App::App() = default;
// Defined here because the unique_ptr to EntityImage needs the complete type to destroy it.
App::~App() = default;

App& GetApp() {
    static App app;
    return app;
}

bool App::DebugKeysEnabled() const {
    return theWorld && theWorld->gameVariables.GetInteger("engine_debug_keys") == 1;
}

bool App::IsDebugShiftHeld() const {
    return DebugKeysEnabled() && IsShiftDown();
}
