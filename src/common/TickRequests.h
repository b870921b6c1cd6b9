#pragma once

#include <string>

// What scripts, the window and the system have asked for. The next tick serves it.
struct TickRequests {
    bool mySaveRequested = false;
    bool myQuitRequested = false;
    std::string myPendingWorldName;   // to load; empty for none
    std::string myNextWorldPassword;  // for the world that is loaded next
    bool myNextWorldPasswordSet = false;
    bool myToggleFullScreenRequested = false;
    bool myRefreshDisplayAtEndOfTick = false;
    bool myViewResized = false;            // the view has another size
    bool myWindowGeometryChanged = false;  // the window has moved
    bool myDisplaySettingsErrorNextTick = false;
    bool myTerminationSignalled = false;  // the main loop ends
    bool myWindowClosed = false;  // while no script could hear of it: the main loop ends, and the world is saved
};

inline TickRequests theTickRequests;
