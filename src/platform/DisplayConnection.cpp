#include "platform/DisplayConnection.h"

#include <dlfcn.h>
#include <SDL3/SDL.h>
#include <unistd.h>

#include <atomic>
#include <csetjmp>
#include <cstdio>
#include <string_view>

namespace platform {

namespace {

std::atomic<bool> connectionBroken = false;
static_assert(std::atomic<bool>::is_always_lock_free);

// Of a library that SDL has loaded already.
template <typename Function>
Function* Find(const char* libraryName, const char* name) {
    void* const library = dlopen(libraryName, RTLD_LAZY | RTLD_NOLOAD);
    return library ? reinterpret_cast<Function*>(dlsym(library, name)) : nullptr;
}

// Xlib calls this first, and then what is to end the process.
int HandleBrokenConnection(void*) {
    if (!connectionBroken.exchange(true)) std::fprintf(stderr, "The display has gone away.\n");
    // Other threads only wake the main one, through a connection of their own: it wakes by itself now.
    while (!SDL_IsMainThread()) pause();
    return 0;
}

// Where the program goes on without what it is at.
std::jmp_buf* wayOut = nullptr;

// When this comes back, so does the call that has failed; all later ones do nothing. Good enough for a single call.
void GoOn(void*, void*) {
    if (wayOut) std::longjmp(*wayOut, 1);
}

// Of a window that is gone already, or the like: no reason to end.
int HandleRefusedRequest(void*, void*) {
    std::fprintf(stderr, "The X server has refused a request.\n");
    return 0;
}

}  // namespace

void OutliveDisplay(SDL_Window* window) {
    constexpr char library[] = "libX11.so.6";
    void* const display =
        SDL_GetPointerProperty(SDL_GetWindowProperties(window), SDL_PROP_WINDOW_X11_DISPLAY_POINTER, nullptr);
    if (!display) return;
    using ExitHandler = void(void*, void*);
    if (const auto set = Find<void(void*, ExitHandler*, void*)>(library, "XSetIOErrorExitHandler"))
        set(display, GoOn, nullptr);
    using BrokenHandler = int(void*);
    if (const auto set = Find<void*(BrokenHandler*)>(library, "XSetIOErrorHandler")) set(HandleBrokenConnection);
    using RefusalHandler = int(void*, void*);
    if (const auto set = Find<void*(RefusalHandler*)>(library, "XSetErrorHandler")) set(HandleRefusedRequest);
}

void WhileDisplayLasts(const std::function<void()>& work) {
    if (IsDisplayLost()) return;
    // Work may lie within other work: a view shows another view.
    const struct Restorer {
        std::jmp_buf* const outer = wayOut;
        ~Restorer() { wayOut = outer; }
    } restorer;
    std::jmp_buf place;
    if (setjmp(place) != 0) return;
    wayOut = &place;
    work();
}

bool IsDisplayLost() {
    if (connectionBroken) return true;
    // Wayland's library leaves it to the program to notice.
    void* const display =
        SDL_GetPointerProperty(SDL_GetGlobalProperties(), SDL_PROP_GLOBAL_VIDEO_WAYLAND_WL_DISPLAY_POINTER, nullptr);
    if (!display) return false;
    static const auto getError = Find<int(void*)>("libwayland-client.so.0", "wl_display_get_error");
    if (getError && getError(display) != 0) connectionBroken = true;
    return connectionBroken;
}

}  // namespace platform
