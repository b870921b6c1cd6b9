/*
 * Puts a question to the user if a person could see it; otherwise, or when the dialog comes back
 * without an answer, prints it and picks the answer that the question names for that case.
 */
#include "platform/Dialogs.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "platform/DialogWindow.h"
#include "platform/Process.h"
#include "platform/TextEncoding.h"

namespace platform {

namespace {

int AnswerUnattended(const Question& question) {
    std::fprintf(stderr, "%s\n%s\n", EnsureUtf8(question.title).c_str(), EnsureUtf8(question.text).c_str());
    // With -1 there is no special answer for the end, and unattendedButton serves.
    return QuitSignalled() && question.endingButton >= 0 ? question.endingButton : question.unattendedButton;
}

}  // namespace

bool SomebodyCanAnswer() {
    if (QuitSignalled()) return false;
    const char* const unattended = std::getenv("OZM_UNATTENDED");
    if (unattended && std::string_view(unattended) == "1") return false;
    const char* const current = SDL_GetCurrentVideoDriver();
    // Before video starts there is no current driver, so the hint tells which one is wanted.
    const char* const driver = current ? current : SDL_GetHint(SDL_HINT_VIDEO_DRIVER);
    if (driver && (std::string_view(driver) == "dummy" || std::string_view(driver) == "offscreen")) return false;
    return current || std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY");
}

int Ask(const Question& question) {
    const std::optional<int> answer = SomebodyCanAnswer() ? ShowDialog(question) : std::nullopt;
    return answer ? *answer : AnswerUnattended(question);
}

}  // namespace platform
