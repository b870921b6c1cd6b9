/*
 * Carries a window's place and size from one run to the next and fits them to the displays present
 * now. SaveWindowGeometry stores the window together with the name and usable area of its display,
 * LoadSavedWindowGeometry reads them back, and PlaceSavedWindowGeometry turns them into a
 * placement without touching the window. ApplyWindowPlacement then sizes and moves the real
 * window, because its borders can be asked for only there. Edges and places are computed in 64
 * bits and saturated, so that odd numbers from the settings do not overflow.
 */
#include "display/engine/WindowGeometry.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <array>
#include <iostream>
#include <limits>
#include <vector>

#include "common/ConfigFile.h"

namespace {

// Holds for each side of windows and areas alike. What is smaller is refused, not enlarged.
constexpr int32_t leastSize = 64;

// The numbers, and the keys under which they are kept.
struct NumberKey {
    const char* key;
    // A member pointer lets loading, saving and removing run through one table, so a number added
    // there is handled by all three.
    int32_t SavedWindowGeometry::*value;
};
constexpr std::array<NumberKey, 8> numberKeys = {{
    {"WindowGeometryX", &SavedWindowGeometry::x},
    {"WindowGeometryY", &SavedWindowGeometry::y},
    {"WindowGeometryWidth", &SavedWindowGeometry::width},
    {"WindowGeometryHeight", &SavedWindowGeometry::height},
    {"WindowGeometryDisplayX", &SavedWindowGeometry::displayX},
    {"WindowGeometryDisplayY", &SavedWindowGeometry::displayY},
    {"WindowGeometryDisplayWidth", &SavedWindowGeometry::displayWidth},
    {"WindowGeometryDisplayHeight", &SavedWindowGeometry::displayHeight},
}};
constexpr const char* displayNameKey = "WindowGeometryDisplayName";

// Takes the nearest int32_t: 2147483647 + 100 stays 2147483647 instead of wrapping to a negative
// place.
int32_t Saturate(int64_t value) {
    return int32_t(
        std::clamp<int64_t>(value, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()));
}

// Widened before the subtraction: from -2000000000 to 2000000000 is 4000000000, more than int32_t
// holds. Edges that have crossed give a negative width, which IsLargeEnough refuses.
int64_t GetWidth(const Rect& rect) {
    return int64_t(rect.right) - rect.left;
}
int64_t GetHeight(const Rect& rect) {
    return int64_t(rect.bottom) - rect.top;
}

// Below the least value wins only where the value is not above the greatest.
int64_t Limit(int64_t value, int64_t least, int64_t greatest) {
    // std::clamp is undefined when the least value is above the greatest; this still has a result.
    // With least 0 and greatest -50, a value of 10 gives -50 and one of -80 gives 0.
    return value > greatest ? greatest : std::max(value, least);
}

bool GetUsableArea(SDL_DisplayID display, Rect& usable) {
    SDL_Rect bounds;
    if (!SDL_GetDisplayUsableBounds(display, &bounds) || bounds.w <= 0 || bounds.h <= 0) return false;
    // SDL gives a corner and a size, Rect holds edges: x 100 and w 1820 become left 100 and right
    // 1920.
    usable = {bounds.x, bounds.y, Saturate(int64_t(bounds.x) + bounds.w), Saturate(int64_t(bounds.y) + bounds.h)};
    return true;
}

std::string GetDisplayName(SDL_DisplayID display) {
    const char* const name = SDL_GetDisplayName(display);
    // SDL returns null on failure, from which no std::string may be made. An empty name matches no
    // saved one in ChooseDisplay.
    return name ? name : "";
}

int64_t GetOverlap(const Rect& a, const Rect& b) {
    const int64_t width = int64_t(std::min(a.right, b.right)) - std::max(a.left, b.left);
    const int64_t height = int64_t(std::min(a.bottom, b.bottom)) - std::max(a.top, b.top);
    // Both sides are tested before multiplying, since two negative ones would give a positive
    // area: -10 times -20 is 200.
    return width < 1 || height < 1 ? 0 : width * height;
}

// Saturates as GetUsableArea does, so that an unchanged display compares equal in ChooseDisplay.
Rect GetDisplayArea(const SavedWindowGeometry& geometry) {
    return {geometry.displayX, geometry.displayY, Saturate(int64_t(geometry.displayX) + geometry.displayWidth),
            Saturate(int64_t(geometry.displayY) + geometry.displayHeight)};
}

struct Choice {
    // Points into the span given to ChooseDisplay and is valid only as long as that is. Null when
    // there was no display to choose.
    const DisplayCandidate* display = nullptr;
    bool known = false;  // the display that held the window
};

// By its name; else by its usable area; else the primary one; else the first.
Choice ChooseDisplay(const SavedWindowGeometry& geometry, std::span<const DisplayCandidate> displays,
                     uint32_t primaryDisplay) {
    const Rect savedArea = GetDisplayArea(geometry);
    const DisplayCandidate* first = nullptr;
    const DisplayCandidate* primary = nullptr;
    const DisplayCandidate* sameArea = nullptr;
    const DisplayCandidate* sameName = nullptr;
    int64_t overlap = 0;
    for (const DisplayCandidate& display : displays) {
        // 0 is SDL's number for no display.
        if (display.displayId == 0) continue;
        const bool isPrimary = display.displayId == primaryDisplay;
        if (!first) first = &display;
        if (isPrimary) primary = &display;
        if (display.usable == savedArea) sameArea = &display;
        if (geometry.displayName.empty() || display.name != geometry.displayName) continue;
        const int64_t newOverlap = GetOverlap(display.usable, savedArea);
        // Displays of the same model share a name. The one that covers most of the saved area
        // wins; on a tie the primary one does, else the earlier. The first match is taken even
        // with an overlap of 0, as the display may have been moved.
        if (!sameName || newOverlap > overlap || (newOverlap == overlap && isPrimary)) {
            sameName = &display;
            overlap = newOverlap;
        }
    }
    if (sameName) return {sameName, true};
    if (sameArea) return {sameArea, true};
    return {primary ? primary : first, false};
}

// The usable area without the window's borders.
Rect GetClientArea(SDL_Window* window, const Rect& usable) {
    int top = 0, left = 0, bottom = 0, right = 0;
    if (!SDL_GetWindowBordersSize(window, &top, &left, &bottom, &right) &&
        !(SDL_GetWindowFlags(window) & SDL_WINDOW_BORDERLESS)) {
        top = 64;
        left = bottom = right = 16;
    }
    return {Saturate(int64_t(usable.left) + std::max(left, 0)), Saturate(int64_t(usable.top) + std::max(top, 0)),
            Saturate(int64_t(usable.right) - std::max(right, 0)),
            Saturate(int64_t(usable.bottom) - std::max(bottom, 0))};
}

bool IsLargeEnough(Size size) {
    return size.width >= leastSize && size.height >= leastSize;
}

bool IsLargeEnough(const Rect& area) {
    return GetWidth(area) >= leastSize && GetHeight(area) >= leastSize;
}

// Each side is cut by itself, so the proportions may change: 2000 x 600 in an area of 1904 x 1000
// becomes 1904 x 600.
Size ShrinkInto(const Rect& area, Size size) {
    return {int32_t(std::min<int64_t>(size.width, GetWidth(area))),
            int32_t(std::min<int64_t>(size.height, GetHeight(area)))};
}

// The size has to come from ShrinkInto for the result to lie wholly inside. In an area from 0 to
// 1920, a window 800 wide is centred at 560; if it wanted 1500 instead, it gets 1120.
Point PlaceInside(const Rect& area, Size size, bool centre, Point wanted) {
    if (centre) {
        return {Saturate(area.left + (GetWidth(area) - size.width) / 2),
                Saturate(area.top + (GetHeight(area) - size.height) / 2)};
    }
    return {Saturate(Limit(wanted.x, area.left, int64_t(area.right) - size.width)),
            Saturate(Limit(wanted.y, area.top, int64_t(area.bottom) - size.height))};
}

Size Resize(SDL_Window* window, Size size) {
    SDL_SetWindowSize(window, size.width, size.height);
    // Size requests may take effect later. Without waiting, the size read next could still be the
    // old one.
    SDL_SyncWindow(window);
    SDL_GetWindowSize(window, &size.width, &size.height);
    return size;
}

bool MoveWindowOnce(SDL_Window* window, Point place) {
    SDL_SetWindowPosition(window, place.x, place.y);
    SDL_SyncWindow(window);
    Point actual;
    return SDL_GetWindowPosition(window, &actual.x, &actual.y) && actual == place;
}

// Some window managers take the place of the borders for that of the window, and leave it where it is when that agrees
// with what it has: its title bar may be above the screen there. It has to come from elsewhere.
void MoveWindow(SDL_Window* window, Point place) {
    if (MoveWindowOnce(window, place)) return;
    MoveWindowOnce(window, {Saturate(int64_t(place.x) + 1), Saturate(int64_t(place.y) + 1)});
    MoveWindowOnce(window, place);
}

}  // namespace

bool ShouldRememberWindowGeometry(ConfigFile& config) {
    // From earlier versions.
    for (const char* const key : {"WindowLeft", "WindowTop", "WindowRight", "WindowBottom"}) config.Remove(key);
    int32_t remember = 1;
    config.GetInteger("RememberWindowGeometry", remember);
    if (remember != 0) return true;
    for (const NumberKey& number : numberKeys) config.Remove(number.key);
    config.Remove(displayNameKey);
    if (!config.Save()) {
        std::cerr << "Could not remove saved window geometry from " << config.GetFileName() << std::endl;
    }
    return false;
}

bool LoadSavedWindowGeometry(const ConfigFile& config, SavedWindowGeometry& geometry) {
    const auto isThere = [&](const NumberKey& number) { return config.HasKey(number.key); };
    if (!std::all_of(numberKeys.begin(), numberKeys.end(), isThere) || !config.HasKey(displayNameKey)) return false;
    for (const NumberKey& number : numberKeys) config.GetInteger(number.key, geometry.*number.value);
    config.GetString(displayNameKey, geometry.displayName);
    // The geometry is already filled here, so it must not be used after false. The place is not
    // checked, because placing brings it inside a display.
    return IsLargeEnough(Size{geometry.width, geometry.height}) && geometry.displayWidth > 0 &&
           geometry.displayHeight > 0;
}

void SaveWindowGeometry(ConfigFile& config, SDL_Window* window) {
    if (SDL_GetWindowFlags(window) & (SDL_WINDOW_FULLSCREEN | SDL_WINDOW_MINIMIZED | SDL_WINDOW_MAXIMIZED)) return;
    SavedWindowGeometry geometry;
    if (!SDL_GetWindowPosition(window, &geometry.x, &geometry.y) ||
        !SDL_GetWindowSize(window, &geometry.width, &geometry.height) ||
        !IsLargeEnough(Size{geometry.width, geometry.height})) {
        return;
    }
    const SDL_DisplayID display = SDL_GetDisplayForWindow(window);
    Rect usable;
    // Nothing is written before all values are known, so a failure leaves the earlier set whole.
    if (display == 0 || !GetUsableArea(display, usable)) return;
    geometry.displayX = usable.left;
    geometry.displayY = usable.top;
    geometry.displayWidth = int32_t(GetWidth(usable));
    geometry.displayHeight = int32_t(GetHeight(usable));

    for (const NumberKey& number : numberKeys) config.Set(number.key, std::to_string(geometry.*number.value));
    config.Set(displayNameKey, GetDisplayName(display));
}

bool PlaceSavedWindowGeometry(const SavedWindowGeometry& geometry, WindowPlacement& placement) {
    int count = 0;
    SDL_DisplayID* const ids = SDL_GetDisplays(&count);
    if (!ids) return false;
    std::vector<DisplayCandidate> displays;
    for (int i = 0; i < count; ++i) {
        Rect usable;
        if (GetUsableArea(ids[i], usable)) displays.push_back({ids[i], usable, GetDisplayName(ids[i])});
    }
    // The array from SDL belongs to the caller. The candidates hold copies of the ids and names.
    SDL_free(ids);
    return PlaceSavedWindowGeometry(geometry, displays, SDL_GetPrimaryDisplay(), placement);
}

// Decides from its arguments alone and writes the placement only on success. A window at 2020, 100
// on a display whose usable area began at 1920, 0 goes to 100, 100 if that area now begins at 0,
// 0.
bool PlaceSavedWindowGeometry(const SavedWindowGeometry& geometry, std::span<const DisplayCandidate> displays,
                              uint32_t primaryDisplay, WindowPlacement& placement) {
    if (!IsLargeEnough(Size{geometry.width, geometry.height})) return false;
    const auto [display, known] = ChooseDisplay(geometry, displays, primaryDisplay);
    if (!display) return false;
    const Rect& usable = display->usable;
    const Size saved = {geometry.width, geometry.height};
    const Size size = ShrinkInto(usable, saved);
    // The window moves with its display.
    const Point moved = {Saturate(int64_t(geometry.x) - geometry.displayX + usable.left),
                         Saturate(int64_t(geometry.y) - geometry.displayY + usable.top)};
    placement.displayId = display->displayId;
    placement.usable = usable;
    // On another display, or with another size, the old place means little, so PlaceInside ignores
    // it.
    placement.centre = !known || size != saved;
    placement.width = size.width;
    placement.height = size.height;
    const Point place = PlaceInside(usable, size, placement.centre, moved);
    placement.x = place.x;
    placement.y = place.y;
    return true;
}

void ApplyWindowPlacement(SDL_Window* window, const WindowPlacement& placement) {
    const Size wanted = {placement.width, placement.height};
    if (!window || !IsLargeEnough(wanted)) return;
    Rect area = GetClientArea(window, placement.usable);
    if (!IsLargeEnough(area)) return;
    Size size = ShrinkInto(area, wanted);
    bool centre = placement.centre || size != wanted;
    Point place = PlaceInside(area, size, centre, {placement.x, placement.y});

    // The window manager may give another size, and other borders with it.
    Size actual = Resize(window, size);
    // Asked again after each change of size, since the borders may differ from those the first
    // size was fitted to.
    area = GetClientArea(window, placement.usable);
    if (IsLargeEnough(actual) && IsLargeEnough(area)) {
        size = ShrinkInto(area, actual);
        if (size != actual) actual = Resize(window, size);
    }
    area = GetClientArea(window, placement.usable);
    if (IsLargeEnough(actual) && IsLargeEnough(area)) {
        size = ShrinkInto(area, actual);
        // If the window remains too large even now, it is placed as if it had the size that fits.
        // Where it is too wide or too high it begins at the area's left or top edge, and the rest
        // hangs over on the far side.
        centre = centre || size != actual;
        place = PlaceInside(area, size, centre, place);
    }
    MoveWindow(window, place);
}
