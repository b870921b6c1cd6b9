// Loaded into every engine, so that two of them differ only if their programs do: chance and the date are always the
// same, the clock stands where stage.py puts it, and mouse and keys come from there alone. It also lets an engine end
// with the tool that started it.
#include <dlfcn.h>
#include <fcntl.h>
#include <SDL3/SDL.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <time.h>

#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <random>

namespace {

// Written by stage.py.
struct Controls {
    volatile uint64_t nanoseconds;
    volatile uint32_t type;  // of the next event; 0 when there is none
    int32_t button;
    float x, y;
    char text[16];
};

Controls* const controls = [] {
    const int file = open("../controls", O_RDWR);
    void* const memory = mmap(nullptr, sizeof(Controls), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    if (memory == MAP_FAILED) abort();
    return static_cast<Controls*>(memory);
}();

// Goes on only when the engine looks for events, so never while it draws.
std::atomic<uint64_t> now = controls->nanoseconds;

__attribute__((constructor)) void EndWithParent() {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
}

void FillEvent(SDL_Event& event) {
    static char text[sizeof(Controls::text)];
    event = {};
    event.type = controls->type;
    event.common.timestamp = now;
    switch (event.type) {
        case SDL_EVENT_MOUSE_MOTION:
            event.motion.x = controls->x;
            event.motion.y = controls->y;
            break;
        case SDL_EVENT_MOUSE_BUTTON_DOWN:
        case SDL_EVENT_MOUSE_BUTTON_UP:
            event.button.x = controls->x;
            event.button.y = controls->y;
            event.button.button = uint8_t(controls->button);
            event.button.down = event.type == SDL_EVENT_MOUSE_BUTTON_DOWN;
            event.button.clicks = 1;
            break;
        case SDL_EVENT_MOUSE_WHEEL:
            event.wheel.mouse_x = controls->x;
            event.wheel.mouse_y = controls->y;
            event.wheel.y = float(controls->button);
            break;
        case SDL_EVENT_KEY_DOWN:
        case SDL_EVENT_KEY_UP:
            event.key.key = SDL_GetKeyFromName(controls->text);
            event.key.scancode = SDL_GetScancodeFromKey(event.key.key, nullptr);
            event.key.down = event.type == SDL_EVENT_KEY_DOWN;
            break;
        case SDL_EVENT_TEXT_INPUT:
            SDL_strlcpy(text, controls->text, sizeof text);
            event.text.text = text;
            break;
    }
}

}  // namespace

std::random_device::result_type std::random_device::_M_getval() {
    return 12345;
}

extern "C" time_t time(time_t* result) noexcept {
    constexpr time_t always = 1'000'000'000;
    if (result) *result = always;
    return always;
}

extern "C" Uint64 SDL_GetTicksNS() {
    return now;
}

extern "C" Uint64 SDL_GetTicks() {
    return SDL_NS_TO_MS(SDL_GetTicksNS());
}

extern "C" bool SDL_PollEvent(SDL_Event* event) {
    static const auto poll = reinterpret_cast<bool (*)(SDL_Event*)>(dlsym(RTLD_NEXT, "SDL_PollEvent"));
    now = controls->nanoseconds;
    if (event && controls->type) {
        FillEvent(*event);
        controls->type = 0;
        return true;
    }
    bool found;
    do {
        found = poll(event);
    } while (found && event && event->type >= SDL_EVENT_KEY_DOWN && event->type < SDL_EVENT_CLIPBOARD_UPDATE);
    return found;
}
