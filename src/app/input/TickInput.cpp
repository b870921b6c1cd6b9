#include "agents/parts/KeyboardFocus.h"
#include "app/App.h"
#include "app/input/InputQueue.h"

// What the user types goes to the text that has the focus.
void App::RouteKeyEvents() {
    for (const InputEvent& event : theInputQueue.GetEvents()) {
        TranslatedCharTarget* const target = TranslatedCharTarget::GetFocus();
        if (target && event.kind == RawTranslatedChar) target->OnTranslatedChar(event.code);
        if (target && event.kind == RawKeyDown) target->OnKeyDown(event.code);
    }
}

void App::ScrollCameraFromEvents() {}
