/*
 * Gives a test an X server without a monitor, and plays the user there by listing, reading and
 * resizing windows, moving the mouse and pressing keys. The constructor starts Xvfb, waits for its
 * display number and puts it into the environment, so programs started afterwards open their
 * windows on it. All other methods use the one connection opened there and look up Xlib functions
 * by name at each call. End closes the connection and then the server, and may be called before
 * the destructor does.
 */
#include "tests/engine/VirtualScreen.h"

#include <dlfcn.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <span>
#include <stdexcept>
#include <utility>

#include "tests/Programs.h"

namespace {

// The few functions of Xlib that are needed: its headers are not there on every machine that builds the engine.
template <typename Function>
Function* Find(const char* name, const char* file = "libX11.so.6") {
    // The library is not closed again, so the functions that are handed out stay valid. Loading it
    // once more merely gives the same library. The type of the function is the caller's word:
    // nothing checks it.
    void* const library = dlopen(file, RTLD_NOW);
    void* const function = library ? dlsym(library, name) : nullptr;
    if (!function) throw std::runtime_error(std::string(file) + " has no " + name);
    return reinterpret_cast<Function*>(function);
}

}  // namespace

VirtualScreen::VirtualScreen() {
    int channel[2];
    if (pipe(channel) != 0) throw std::runtime_error("no pipe for the X server");
    // The pipe must exist before the fork, so that both sides have it. The child keeps the writing
    // end open and gives its number to Xvfb, which writes the display number there.
    server = ForkFromTest();
    if (server == 0) {
        close(channel[0]);
        const std::string number = std::to_string(channel[1]);
        execlp("Xvfb", "Xvfb", "-displayfd", number.c_str(), "-screen", "0", "1280x1024x24", "-nolisten", "tcp",
               nullptr);
        _exit(127);
    }
    // The writing end must be closed here too. Otherwise reading would wait for ever if Xvfb ended
    // without a word; so it stops, the name remains ":", and opening the display fails.
    close(channel[1]);
    // It writes its number once it is ready.
    std::string name = ":";
    char letter;
    while (read(channel[0], &letter, 1) == 1 && letter != '\n') name += letter;
    close(channel[0]);
    // A display number of 99 gives ":99". Child processes inherit these variables, so a program
    // has to be started after this.
    setenv("DISPLAY", name.c_str(), 1);
    setenv("SDL_VIDEODRIVER", "x11", 1);
    // Drivers of graphics adapters leave memory behind, which is no fault of the program.
    setenv("ASAN_OPTIONS", "detect_leaks=0", 1);
    display = Find<void*(const char*)>("XOpenDisplay")(name.c_str());
    if (!display) throw std::runtime_error("Xvfb does not run");
    // A window may go while it is asked about.
    using ErrorHandler = int(void*, void*);
    // Without a handler of its own, Xlib ends the whole test program at the first such error.
    Find<void*(ErrorHandler*)>("XSetErrorHandler")([](void*, void*) { return 0; });
}

void VirtualScreen::End() {
    // The connection goes before the server, because Xlib ends the process when it loses a server
    // it is still connected to. Display and server are cleared as they are used, so a second call
    // does nothing.
    if (display) Find<int(void*)>("XCloseDisplay")(std::exchange(display, nullptr));
    if (server == 0) return;
    kill(server, SIGTERM);
    waitpid(std::exchange(server, 0), nullptr, 0);
}

VirtualScreen::~VirtualScreen() {
    End();
    unsetenv("DISPLAY");
    unsetenv("ASAN_OPTIONS");
    // Tests that follow in the same process get SDL's driver without a screen.
    setenv("SDL_VIDEODRIVER", "dummy", 1);
}

// Looks only at direct children of the root window, and only at those with a title. The others are
// skipped, as is a window that vanishes before its name is fetched.
std::vector<VirtualScreen::Window> VirtualScreen::GetWindows() const {
    using Id = unsigned long;
    const auto release = Find<int(void*)>("XFree");
    const Id root = Find<Id(void*)>("XDefaultRootWindow")(display);
    Id parent, top;
    Id* children = nullptr;
    unsigned count = 0;
    Find<int(void*, Id, Id*, Id*, Id**, unsigned*)>("XQueryTree")(display, root, &top, &parent, &children, &count);
    std::vector<Window> windows;
    for (const Id child : std::span(children, count)) {
        char* title = nullptr;
        if (!Find<int(void*, Id, char**)>("XFetchName")(display, child, &title) || !title) continue;
        int x, y;
        unsigned width = 0, height = 0, border, depth;
        Find<int(void*, Id, Id*, int*, int*, unsigned*, unsigned*, unsigned*, unsigned*)>("XGetGeometry")(
            display, child, &top, &x, &y, &width, &height, &border, &depth);
        windows.push_back({title, {int32_t(width), int32_t(height)}, child});
        // Names and the list of children are memory of Xlib, which has to be given back with
        // XFree.
        release(title);
    }
    if (children) release(children);
    return windows;
}

// Gives the pixels row by row from the top, with red in the lowest byte and full opacity. It
// counts on four bytes for each pixel and no gaps between rows, which fits the 24 bit screen asked
// for above.
std::vector<uint32_t> VirtualScreen::ReadWindow(const Window& window) const {
    // As Xlib has it; of the fields behind these nothing is needed.
    struct Image {
        // The order and types of these fields must agree with Xlib's own structure, or data would
        // be read from the wrong place.
        int width, height, offset, format;
        char* data;
    };
    const auto read = Find<Image*(void*, unsigned long, int, int, unsigned, unsigned, unsigned long, int)>("XGetImage");
    const auto [width, height] = window.size;
    constexpr int WholePixels = 2;
    Image* const image = read(display, window.id, 0, 0, unsigned(width), unsigned(height), ~0ul, WholePixels);
    // No picture can be had when the window is gone or not wholly on the screen; the caller then
    // gets an empty list.
    if (!image) return {};
    std::vector<uint32_t> pixels(size_t(width) * size_t(height));
    const auto* from = reinterpret_cast<const uint32_t*>(image->data);
    // Blue is the lowest byte there.
    for (uint32_t& pixel : pixels) {
        const uint32_t found = *from++;
        // Red and blue change places, green stays, and the top byte is set: 0x00112233 becomes
        // 0xFF332211.
        pixel = 0xFF000000 | (found >> 16 & 0xFF) | (found & 0xFF00) | (found & 0xFF) << 16;
    }
    const auto release = Find<int(void*)>("XFree");
    // The pixels are a separate piece of memory, so they are released first, while the image still
    // tells where they are.
    release(image->data);
    release(image);
    return pixels;
}

void VirtualScreen::ResizeWindow(unsigned long id, Size size) const {
    Find<int(void*, unsigned long, unsigned, unsigned)>("XResizeWindow")(display, id, unsigned(size.width),
                                                                         unsigned(size.height));
    // XSync sends the waiting requests and returns when the server has dealt with them. Without it
    // they could stay in the buffer. The program's reaction to them may still come later.
    Find<int(void*, int)>("XSync")(display, 0);
}

// The position counts from the corner of the given window, or from that of the whole screen when
// the window is 0.
void VirtualScreen::MoveMouse(Point position, unsigned long window) const {
    using Id = unsigned long;
    if (window == 0) window = Find<Id(void*)>("XDefaultRootWindow")(display);
    Find<int(void*, Id, Id, int, int, unsigned, unsigned, int, int)>("XWarpPointer")(display, 0, window, 0, 0, 0, 0,
                                                                                     position.x, position.y);
    Find<int(void*, int)>("XSync")(display, 0);
}

// A press (1) and then the release (0), without delay. The events come from the XTest extension,
// so programs receive them like those of a real mouse.
void VirtualScreen::ClickMouse(int button) const {
    const auto press = Find<int(void*, unsigned, int, unsigned long)>("XTestFakeButtonEvent", "libXtst.so.6");
    press(display, unsigned(button), 1, 0);
    press(display, unsigned(button), 0, 0);
    Find<int(void*, int)>("XSync")(display, 0);
}

void VirtualScreen::PressKeys(const std::vector<std::string>& names) const {
    const auto press = Find<int(void*, unsigned, int, unsigned long)>("XTestFakeKeyEvent", "libXtst.so.6");
    const auto findSymbol = Find<unsigned long(const char*)>("XStringToKeysym");
    const auto findKey = Find<uint8_t(void*, unsigned long)>("XKeysymToKeycode");
    // All keys go down in the given order before the first is let go, so names can form a
    // combination: "Control_L" and "s" give Control down, s down, Control up, s up.
    for (const int isDown : {1, 0})
        for (const std::string& name : names) press(display, findKey(display, findSymbol(name.c_str())), isDown, 0);
    Find<int(void*, int)>("XSync")(display, 0);
}
