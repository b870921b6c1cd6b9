#include <cpuid.h>
#include <SDL3/SDL.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

// The engine is built for processors with AVX2 and what came with it. This check runs before everything else of ours
// and tells the user of an older one, who would otherwise see a crash.
//
// This is the one file that is built for any processor. It uses only C and SDL: an inline function of the C++ library
// could be linked in from a file that was built for new processors.

namespace {

const char title[] = "AV/TW Lantern Edition";
const char text[] =
    "This version of the AV/TW Lantern Edition needs a processor with AVX2 (most PCs from 2013 onward).\n"
    "Please download the compatibility version from " LANTERN_DOWNLOAD_PAGE ".\n\nOpen the download page?";

bool IsSupported() {
    unsigned a, b, c, d;
    if (__get_cpuid_max(0, nullptr) < 7) return false;
    // SSE3, SSSE3, FMA, CMPXCHG16B, SSE4.1, SSE4.2, MOVBE, POPCNT, XSAVE, OSXSAVE, AVX, F16C
    const unsigned basic = 0x3CD83201;
    __cpuid(1, a, b, c, d);
    if ((c & basic) != basic) return false;
    // BMI1, AVX2, BMI2
    const unsigned extended = 0x128;
    __cpuid_count(7, 0, a, b, c, d);
    if ((b & extended) != extended) return false;
    if (unsigned(__get_cpuid_max(0x80000000, nullptr)) < 0x80000001) return false;
    // LAHF and SAHF, LZCNT
    const unsigned further = 0x21;
    __cpuid(0x80000001, a, b, c, d);
    if ((c & further) != further) return false;
    // The system saves the registers of SSE and AVX.
    unsigned saved, high;
    __asm__("xgetbv" : "=a"(saved), "=d"(high) : "c"(0));
    return (saved & 6) == 6;
}

bool IsSet(const char* name, const char* wanted) {
    const char* const value = getenv(name);
    return value && strcmp(value, wanted) == 0;
}

// The rule of all dialogs.
bool SomebodyCanAnswer() {
    const char* const driver = SDL_GetHint(SDL_HINT_VIDEO_DRIVER);
    const bool hidden = driver && (strcmp(driver, "dummy") == 0 || strcmp(driver, "offscreen") == 0);
    return !IsSet("OZM_UNATTENDED", "1") && !hidden && (getenv("DISPLAY") || getenv("WAYLAND_DISPLAY"));
}

void OfferDownload() {
    const SDL_MessageBoxButtonData buttons[] = {{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, 1, "Yes"},
                                                {SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, 0, "No"}};
    const SDL_MessageBoxData box = {
        SDL_MESSAGEBOX_ERROR | SDL_MESSAGEBOX_BUTTONS_LEFT_TO_RIGHT, nullptr, title, text, 2, buttons, nullptr};
    int answer = 0;
    if (!SomebodyCanAnswer() || !SDL_ShowMessageBox(&box, &answer))
        fprintf(stderr, "%s\n%s\n", title, text);
    else if (answer == 1)
        SDL_OpenURL(LANTERN_DOWNLOAD_PAGE);
}

// The libraries are ready by now; static initialisers of ours, which may use any instruction, come later.
__attribute__((constructor(101))) void CheckProcessor() {
    if (IsSupported() && !IsSet("QUILLARKS_CPUCHECK_FORCE_FAIL", "1")) return;
    OfferDownload();
    _exit(1);
}

}  // namespace
