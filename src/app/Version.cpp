/*
 * Builds the version text and the window title. The title grows from left to right, and zoom,
 * interface scale and speed are added only where they differ from the normal value, so an ordinary
 * session has a short title.
 */
#include <algorithm>
#include <cmath>
#include <string_view>

#include "app/App.h"
#include "common/AuthorSettings.h"
#include "common/Catalogue.h"
#include "common/Characters.h"
#include "common/Format.h"
#include "common/GameClock.h"
#include "display/engine/DisplayEngine.h"

namespace {

std::string FormatPercent(float factor) {
    // Adding a half before the cut rounds to the nearest percent: 1.256 gives 126%.
    return FormatText("%d%%", int32_t(factor * 100 + 0.5f));
}

}  // namespace

std::string App::GetEditionVersion() {
    return "7.16";
}

std::string App::GetVersionString() {
    return "2.296 (LX " + GetEditionVersion() + ")";
}

std::string App::BuildWindowTitle() const {
    std::string title = myGameName.empty() ? "" : myGameName + " - ";
    title += theCatalogue.GetText("system_title", 1) + " " + GetVersionString();
    if (theCatalogue.HasTag("build_number")) {
        const std::string& build = theCatalogue.GetText("build_number", 0);
        // The test for empty is needed because all_of is true for an empty text, which would leave
        // a lone " B".
        const bool isNumber = !build.empty() && std::all_of(build.begin(), build.end(), IsDigit);
        title += (isNumber ? " B" : "") + build;
    }
    if (theCatalogue.HasTag("port_number")) title += " P" + theCatalogue.GetText("port_number", 0);
    if (theAuthorSettings.myAutokill) title += " - " + theCatalogue.GetText("system_title", 2);

    const DisplayEngine& display = GetDisplayEngine();
    if (display.GetZoom() != 1) title += " - " + FormatPercent(display.GetZoom());
    if (display.GetInterfaceScale() != 1) title += " - UI " + FormatPercent(display.GetInterfaceScale());
    if (theClock.myWorldTickInterval != 50) {
        std::string speed = FormatText("%.2f", 50.0 / theClock.myWorldTickInterval);
        // An interval of 20 gives "2.50" and so "2.5x"; 25 gives "2.00", then "2.", then "2x". The
        // point stops the search, so zeros before it stay, as in "10.00".
        speed.erase(speed.find_last_not_of('0') + 1);
        if (speed.ends_with('.')) speed.pop_back();
        title += " - Speed " + speed + "x";
    }
    return title;
}
