#pragma once

#include <functional>
#include <memory>
#include <string>

class DisplayEngine;

// How to make each engine that draws. They enter themselves when the program starts.
struct DisplayEngineMakers {
    std::function<std::unique_ptr<DisplayEngine>()> gpu;
    std::function<std::unique_ptr<DisplayEngine>()> renderer;
};
DisplayEngineMakers& GetDisplayEngineMakers();

// Starts the engine that the setting "Renderer" asks for, or else the best one for this machine, in place of the one
// there was. Tells the user when there is none, and then gives false.
bool StartDisplayEngine(const std::string& transitionGallery, bool fullscreen,
                        const DisplayEngineMakers& makers = GetDisplayEngineMakers());
