/*
 * Gives scripts the state of the keyboard and the mouse. Characters and mouse values come from the
 * input queue, which keeps the latest ones, so asking twice takes nothing out of it.
 */
#include "app/input/InputQueue.h"
#include "app/input/KeyState.h"
#include "display/cameras/MainCamera.h"
#include "script/commands/Handlers.h"

namespace {

int32_t IntegerRV_KEYD(ZELKMachine& machine) {
    return IsKeyDown(machine.FetchInteger());
}

// --- Characters, as the user's keyboard makes them ---

void Translate(int32_t code, std::string& result) {
    // Makes a string of a single byte. For 0, negative codes and those above 255 the result stays
    // as the caller passed it.
    if (code >= 1 && code <= 255) result = char(code);
}
void StringRV_TRAN(ZELKMachine& machine, std::string& result) {
    Translate(machine.FetchInteger(), result);
}
void StringRV_CHAR(ZELKMachine&, std::string& result) {
    Translate(theInputQueue.GetLastCharacter(), result);
}

// --- The mouse, in the world ---

int32_t IntegerRV_MOPX(ZELKMachine&) {
    // The queue has the position on the screen, so the answer also changes when the camera moves
    // and the mouse does not.
    return GetMainCamera().ScreenToWorld(theInputQueue.GetMousePosition()).x;
}
int32_t IntegerRV_MOPY(ZELKMachine&) {
    return GetMainCamera().ScreenToWorld(theInputQueue.GetMousePosition()).y;
}
float FloatRV_MOVX(ZELKMachine&) {
    return theInputQueue.GetMouseVelocity().x;
}
float FloatRV_MOVY(ZELKMachine&) {
    return theInputQueue.GetMouseVelocity().y;
}

const RegisterHandlers registration = {
    {"KEYD", IntegerRV_KEYD}, {"TRAN", StringRV_TRAN}, {"CHAR", StringRV_CHAR}, {"MOPX", IntegerRV_MOPX},
    {"MOPY", IntegerRV_MOPY}, {"MOVX", FloatRV_MOVX},  {"MOVY", FloatRV_MOVY},
};

}  // namespace
