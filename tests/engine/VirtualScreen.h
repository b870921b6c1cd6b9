#pragma once

#include <sys/types.h>

#include <cstdint>
#include <string>
#include <vector>

#include "common/Geometry.h"

// An X server without a monitor, for programs that the test starts in the meantime.
class VirtualScreen {
  public:
    VirtualScreen();
    ~VirtualScreen();
    VirtualScreen(const VirtualScreen&) = delete;
    VirtualScreen& operator=(const VirtualScreen&) = delete;

    // As when the user logs out: programs that use it lose their display.
    void End();

    struct Window {
        std::string title;
        Size size;
        unsigned long id;
    };
    // Those that have a title.
    std::vector<Window> GetWindows() const;
    // What stands in the window, as 32-bit pixels.
    std::vector<uint32_t> ReadWindow(const Window& window) const;
    void ResizeWindow(unsigned long id, Size size) const;
    void MoveMouse(Point position) const { MoveMouse(position, 0); }
    void MoveMouse(Point position, unsigned long window) const;
    void ClickMouse(int button) const;  // 1 left, 3 right
    // Together, for the window under the mouse. Keys have the names of X.
    void PressKeys(const std::vector<std::string>& names) const;

  private:
    pid_t server;
    void* display = nullptr;
};
