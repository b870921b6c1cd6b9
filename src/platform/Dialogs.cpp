#include "platform/Dialogs.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "platform/TextEncoding.h"

namespace platform {

namespace {

// The box neither wraps nor scrolls.
constexpr size_t maximumLines = 40;
constexpr size_t maximumWidth = 120;

std::string ForDisplay(std::string_view text) {
    return IsUtf8(text) ? std::string(text) : ToUtf8(text);
}

std::string FitIntoBox(std::string_view text) {
    std::string fitted;
    for (size_t lines = 0; !text.empty(); ++lines) {
        if (lines == maximumLines) return fitted + "...";
        const size_t lineEnd = std::min(text.find('\n'), text.size());
        size_t end = lineEnd;
        if (lineEnd > maximumWidth) {
            const size_t blank = text.rfind(' ', maximumWidth);
            end = blank == std::string_view::npos || blank == 0 ? maximumWidth : blank;
            while (end > 1 && (text[end] & 0xC0) == 0x80) --end;  // never within a character
        }
        fitted.append(text.substr(0, end)) += '\n';
        const bool atSeparator = end < text.size() && (text[end] == '\n' || text[end] == ' ');
        text.remove_prefix(end + (atSeparator ? 1 : 0));
    }
    if (!fitted.empty()) fitted.pop_back();
    return fitted;
}

int AnswerUnattended(const Question& question) {
    std::fprintf(stderr, "%s\n%s\n", question.title.c_str(), question.text.c_str());
    return question.unattendedButton;
}

}  // namespace

bool SomebodyCanAnswer() {
    const char* const unattended = std::getenv("OZM_UNATTENDED");
    if (unattended && std::string_view(unattended) == "1") return false;
    const char* const current = SDL_GetCurrentVideoDriver();
    const char* const driver = current ? current : SDL_GetHint(SDL_HINT_VIDEO_DRIVER);
    if (driver && (std::string_view(driver) == "dummy" || std::string_view(driver) == "offscreen")) return false;
    return current || std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY");
}

int Ask(const Question& question) {
    if (!SomebodyCanAnswer()) return AnswerUnattended(question);
    const int tickButton = int(question.buttons.size());
    const bool hasTick = !question.tickLabel.empty() && question.ticked;
    const std::string title = ForDisplay(question.title);
    const std::string text = FitIntoBox(ForDisplay(question.text));
    for (;;) {
        std::vector<std::string> labels;
        for (const std::string& button : question.buttons) labels.push_back(ForDisplay(button));
        if (hasTick) labels.push_back((*question.ticked ? "[x] " : "[ ] ") + ForDisplay(question.tickLabel));
        std::vector<SDL_MessageBoxButtonData> buttons;
        for (int i = 0; i < int(labels.size()); ++i) {
            const SDL_MessageBoxButtonFlags flags =
                (i == question.enterButton ? SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT : 0) |
                (i == question.escapeButton ? SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT : 0);
            buttons.push_back({flags, i, labels[size_t(i)].c_str()});
        }
        SDL_MessageBoxData box{};
        box.flags = SDL_MESSAGEBOX_ERROR | SDL_MESSAGEBOX_BUTTONS_LEFT_TO_RIGHT;
        box.title = title.c_str();
        box.message = text.c_str();
        box.numbuttons = int(buttons.size());
        box.buttons = buttons.data();
        // SDL shows the box from a copy of the process, which would write once more what waits here.
        std::fflush(stdout);
        int answer = -1;
        if (!SDL_ShowMessageBox(&box, &answer)) return AnswerUnattended(question);
        if (hasTick && answer == tickButton) {
            if (question.tickEnabled) *question.ticked = !*question.ticked;
            continue;
        }
        if (answer < 0) answer = question.escapeButton;
        if (answer >= 0) return answer;
    }
}

}  // namespace platform
