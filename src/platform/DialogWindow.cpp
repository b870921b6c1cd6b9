/*
 * Asks a question in a window of its own and waits for a button. ShowDialog starts SDL's video and
 * does the rest under a guard against losing the display: note the state of the program's window,
 * lay the question out, then draw and handle events in turn until a button is chosen or the
 * program is told to end. Events of other windows are set aside and go back into the queue
 * afterwards.
 */
#include "platform/DialogWindow.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>
#include <vector>

#include "platform/DialogLayout.h"
#include "platform/DialogLetters.h"
#include "platform/Dialogs.h"
#include "platform/DisplayConnection.h"
#include "platform/Process.h"
#include "platform/TextEncoding.h"

namespace platform {

namespace {

constexpr SDL_Color paper = {240, 240, 240, 255};
constexpr SDL_Color ink = {24, 24, 24, 255};
constexpr SDL_Color paleInk = {150, 150, 150, 255};
constexpr SDL_Color buttonFace = {222, 222, 222, 255};
constexpr SDL_Color focusFrame = {0, 90, 200, 255};

// The window in front of which a dialog stands, left as it was when the dialog is over.
class Owner {
  public:
    Owner() {
        int count = 0;
        SDL_Window** const windows = SDL_GetWindows(&count);
        if (count > 0 && !(SDL_GetWindowFlags(windows[0]) & (SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED)))
            window = windows[0];
        SDL_free(windows);
        hadFocus = window && (SDL_GetWindowFlags(window) & SDL_WINDOW_INPUT_FOCUS);
        grabbedMouse = window && SDL_GetWindowMouseGrab(window);
        if (grabbedMouse) SDL_SetWindowMouseGrab(window, false);
        SDL_CaptureMouse(false);
        SDL_ShowCursor();
        // A click that comes just when the dialog gets the focus would be lost.
        SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
    }
    // A cursor hidden before is hidden again. A window that lacked the focus at the start is not
    // raised.
    ~Owner() {
        SDL_ResetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH);
        if (!showedCursor) SDL_HideCursor();
        if (grabbedMouse) SDL_SetWindowMouseGrab(window, true);
        if (hadFocus) SDL_RaiseWindow(window);
    }
    Owner(const Owner&) = delete;
    Owner& operator=(const Owner&) = delete;

    SDL_Window* Get() const { return window; }
    SDL_Rect GetArea() const {
        SDL_Rect area = {0, 0, 800, 600};
        if (window) {
            SDL_GetWindowPosition(window, &area.x, &area.y);
            SDL_GetWindowSize(window, &area.w, &area.h);
        } else {
            SDL_GetDisplayUsableBounds(SDL_GetPrimaryDisplay(), &area);
        }
        return area;
    }

  private:
    SDL_Window* window = nullptr;
    // Initialised before the constructor's body runs, so it tells of the cursor before
    // SDL_ShowCursor.
    bool showedCursor = SDL_CursorVisible();
    bool hadFocus;
    bool grabbedMouse;
};

// What belongs to the other window waits there until the dialog is over. What the user does there meanwhile is lost,
// but for what ends something.
class WaitingEvents {
  public:
    WaitingEvents() = default;
    ~WaitingEvents() { SDL_PeepEvents(events.data(), int(events.size()), SDL_ADDEVENT, 0, 0); }
    WaitingEvents(const WaitingEvents&) = delete;
    WaitingEvents& operator=(const WaitingEvents&) = delete;

    void Keep(const SDL_Event& event) {
        // SDL numbers its event types in groups, and this range goes from the keyboard up to just
        // before audio devices. Quit and window events lie outside it and are kept. Releases are
        // kept too, or the program could take a key for still held.
        const bool isInput = event.type >= SDL_EVENT_KEY_DOWN && event.type < SDL_EVENT_AUDIO_DEVICE_ADDED;
        if (!isInput || event.type == SDL_EVENT_KEY_UP || event.type == SDL_EVENT_MOUSE_BUTTON_UP)
            events.push_back(event);
    }

  private:
    std::vector<SDL_Event> events;
};

// Turns keys and clicks into a button number. Buttons are numbered as in the question, and the
// mark takes the number after the last: 2 when there are two buttons.
class DialogWindow {
  public:
    DialogWindow(const Question& question, const Owner& owner, float scale, const DialogLayout& layout)
        : question(question), layout(layout), scale(scale), focus(size_t(question.enterButton)) {
        const SDL_Rect area = owner.GetArea();
        const int width = int(float(layout.width) * scale);
        const int height = int(float(layout.height) * scale);
        const std::string title = EnsureUtf8(question.title);
        // Hidden until it has its place and its renderer. When the window or the renderer cannot
        // be made, renderer stays null and Run gives nothing at once.
        window = SDL_CreateWindow(title.c_str(), width, height, SDL_WINDOW_HIDDEN);
        if (!window) return;
        if (owner.Get() && SDL_SetWindowParent(window, owner.Get())) SDL_SetWindowModal(window, true);
        SDL_SetWindowPosition(window, area.x + (area.w - width) / 2, area.y + (area.h - height) / 2);
        renderer = SDL_CreateRenderer(window, SDL_SOFTWARE_RENDERER);
        if (renderer) SDL_ShowWindow(window);
    }
    ~DialogWindow() {
        if (renderer) SDL_DestroyRenderer(renderer);
        if (window) SDL_DestroyWindow(window);
    }
    DialogWindow(const DialogWindow&) = delete;
    DialogWindow& operator=(const DialogWindow&) = delete;

    std::optional<int> Run() {
        WaitingEvents others;
        bool isOwnerUncovered = true;
        while (renderer && !QuitSignalled()) {
            if (std::exchange(isOwnerUncovered, false) && question.redrawWindow) question.redrawWindow();
            Draw();
            SDL_Event event;
            // Waits at most a tenth of a second for the first event, so that a signal to quit is
            // soon seen, then empties the queue without waiting before the next drawing.
            for (bool hasEvent = SDL_WaitEventTimeout(&event, 100); hasEvent; hasEvent = SDL_PollEvent(&event)) {
                if (event.type == SDL_EVENT_WINDOW_EXPOSED && event.window.windowID != SDL_GetWindowID(window))
                    isOwnerUncovered = true;
                if (SDL_GetWindowFromEvent(&event) != window)
                    others.Keep(event);
                else if (const auto answer = Handle(event))
                    return answer;
            }
        }
        return std::nullopt;
    }

  private:
    std::optional<int> Handle(const SDL_Event& event) {
        switch (event.type) {
            case SDL_EVENT_WINDOW_CLOSE_REQUESTED:
                return Escape();
            case SDL_EVENT_KEY_DOWN:
                return event.key.repeat ? std::nullopt : HandleKey(event.key);
            case SDL_EVENT_MOUSE_BUTTON_DOWN:
                pressed = FindButton(event.button);
                return std::nullopt;
            case SDL_EVENT_MOUSE_BUTTON_UP:
                // Press and release must hit the same button, so moving off before the release
                // takes the click back. A press beside the buttons leaves pressed empty.
                return pressed && pressed == FindButton(event.button) ? Press(*pressed) : std::nullopt;
            default:
                return std::nullopt;
        }
    }

    std::optional<int> HandleKey(const SDL_KeyboardEvent& event) {
        switch (event.key) {
            case SDLK_ESCAPE:
                return Escape();
            case SDLK_RETURN:
            case SDLK_KP_ENTER:
                // The mark is no answer, so Enter on it stands for the default button.
                return IsMark(focus) ? question.enterButton : int(focus);
            case SDLK_SPACE:
                return Press(focus);
            case SDLK_TAB:
                MoveFocus(event.mod & SDL_KMOD_SHIFT ? -1 : 1);
                return std::nullopt;
            case SDLK_LEFT:
            case SDLK_UP:
                MoveFocus(-1);
                return std::nullopt;
            case SDLK_RIGHT:
            case SDLK_DOWN:
                MoveFocus(1);
                return std::nullopt;
            default:
                return std::nullopt;
        }
    }

    std::optional<int> Escape() const {
        return question.escapeButton >= 0 ? std::optional(question.escapeButton) : std::nullopt;
    }

    std::optional<int> Press(size_t button) {
        if (!IsMark(button)) return int(button);
        // A click brings the focus along. The caller's variable changes at once and stays so
        // whichever button ends the dialog; ticked must not be null when there is a mark.
        focus = button;
        *question.ticked = !*question.ticked;
        return std::nullopt;
    }

    bool IsMark(size_t button) const { return button == question.buttons.size(); }
    bool IsUsable(size_t button) const { return !IsMark(button) || question.tickEnabled; }

    void MoveFocus(int step) {
        const size_t count = layout.buttons.size();
        // Adding count keeps a step back from going below zero: with 3 entries, 0 and a step of -1
        // give (0 + 3 - 1) % 3 = 2. The unsigned sum wraps, so size_t(-1) works as minus one. A
        // disabled mark is passed over; one real button is enough to end the loop.
        do focus = (focus + count + size_t(step)) % count;
        while (!IsUsable(focus));
    }

    std::optional<size_t> FindButton(const SDL_MouseButtonEvent& event) const {
        // The layout is unscaled, the mouse position is not: at scale 2, an x of 300 is 150 here.
        // A disabled mark is not found.
        for (size_t i = 0; i < layout.buttons.size(); ++i)
            if (layout.buttons[i].Contains(event.x / scale, event.y / scale) && IsUsable(i)) return i;
        return std::nullopt;
    }

    // --- Drawing ---

    void SetColour(SDL_Color colour) { SDL_SetRenderDrawColor(renderer, colour.r, colour.g, colour.b, colour.a); }

    void DrawButton(size_t number) {
        const DialogLayout::Button& button = layout.buttons[number];
        SDL_FRect frame = {float(button.x), float(button.y), float(button.width), float(button.height)};
        if (!IsMark(number)) {
            SetColour(buttonFace);
            SDL_RenderFillRect(renderer, &frame);
        }
        if (number == focus || !IsMark(number)) {
            SetColour(number == focus ? focusFrame : paleInk);
            SDL_RenderRect(renderer, &frame);
        }
        const int top = button.y + (button.height - DialogLayout::LetterHeight) / 2;
        // Centred: a label of 60 in a width of 100 starts 20 in. One wider than its button starts
        // at the left edge.
        int left = button.x + std::max(button.width - button.labelWidth, 0) / 2;
        if (IsMark(number)) {
            const SDL_FRect box = {float(button.x + 6), float(top + 1), 13, 13};
            const SDL_FRect tick = {box.x + 3, box.y + 3, 7, 7};
            SetColour(IsUsable(number) ? ink : paleInk);
            SDL_RenderRect(renderer, &box);
            if (*question.ticked) SDL_RenderFillRect(renderer, &tick);
            left = button.x + 26;
        }
        SetColour(IsUsable(number) ? ink : paleInk);
        DrawLetters(renderer, scale, left, top, button.label);
    }

    void Draw() {
        SDL_SetRenderScale(renderer, scale, scale);
        SetColour(paper);
        SDL_RenderClear(renderer);
        SetColour(ink);
        int y = DialogLayout::Margin;
        for (const std::string& line : layout.lines) {
            DrawLetters(renderer, scale, DialogLayout::Margin, y, line);
            y += DialogLayout::LineHeight;
        }
        for (size_t i = 0; i < layout.buttons.size(); ++i) DrawButton(i);
        SDL_RenderPresent(renderer);
    }

    const Question& question;
    const DialogLayout& layout;
    float scale;
    size_t focus;
    std::optional<size_t> pressed;
    SDL_Window* window = nullptr;
    SDL_Renderer* renderer = nullptr;
};

std::optional<int> AskInFrontOfOwner(const Question& question) {
    // Declared first and so destroyed last: the dialog is gone before the cursor, the mouse grab
    // and the focus are given back.
    const Owner owner;
    // Whole steps: 1.25 gives 1 and 1.5 gives 2. SDL's 0 for a failure becomes 1.
    const float scale = std::max(std::round(SDL_GetDisplayContentScale(SDL_GetPrimaryDisplay())), 1.0f);
    const SDL_Rect area = owner.GetArea();
    // With some of the other window around it, unless that is too small for any dialog.
    constexpr int border = 24;
    // In layout units: 1920 at scale 2 gives 960 - 48 = 912. At scale 1 it gives 1872, cut to 1000
    // below.
    const int width = std::max(int(float(area.w) / scale) - 2 * border, 320);
    const int height = std::max(int(float(area.h) / scale) - 2 * border, 240);
    const DialogLayout layout(question, std::min(width, 1000), height);
    return DialogWindow(question, owner, scale, layout).Run();
}

}  // namespace

std::optional<int> ShowDialog(const Question& question) {
    // SDL counts these calls, so a program that already uses video keeps it after the matching
    // quit below.
    if (!SDL_InitSubSystem(SDL_INIT_VIDEO)) return std::nullopt;
    std::optional<int> answer;
    WhileDisplayLasts([&] { answer = AskInFrontOfOwner(question); });
    // When the display goes, the work above breaks off with answer still empty. Video is then left
    // as it is, since closing it would use the broken connection.
    if (!IsDisplayLost()) SDL_QuitSubSystem(SDL_INIT_VIDEO);
    return answer;
}

}  // namespace platform
