/*
 * Lists the keys for debugging as a two-column text table and registers it with the documentation
 * during static initialisation. It only describes the keys: changing a row does not change what a
 * key does.
 */
#include "script/language/HtmlDocumentation.h"

// Keys for authors. The main loop and the tick take them.
namespace {

// The empty rows part the keys into groups. Numpad 0 to 5 follow the order of the creature
// permissions, so key n stands for the flag 2 to the power n: Numpad 3 shows CanHit, which is 8
// for BHVR.
const DocumentationTable debugKeys = {
    {"Debug Keys"},
    {"Key", "Action"},
    {"Pause", "Performs a DEBUG pause on the game (no more ticking messages are sent)"},
    {"Space", "Even when debug paused, this causes a tick to execute - allowing single stepping of the world"},
    {},
    {"Insert", "Turns the mapline display on or off"},
    {"Page Up", "Moves to the previous Metaroom"},
    {"Page Down", "Moves to the next Metaroom"},
    {"Home", "Cycles through the resolutions available to the display engine"},
    {"Delete", "Toggles the highlight box around agents which a creature is paying attention to"},
    {"End", "Toggles the skeleton update speed between normal and double speed"},
    {},
    {"Numpad 0", "Sets creature permission highlights to CanActivate1"},
    {"Numpad 1", "Sets creature permission highlights to CanActivate2"},
    {"Numpad 2", "Sets creature permission highlights to CanDeactivate"},
    {"Numpad 3", "Sets creature permission highlights to CanHit"},
    {"Numpad 4", "Sets creature permission highlights to CanEat"},
    {"Numpad 5", "Sets creature permission highlights to CanPickUp"},
    {"Numpad 6", "Turns creature permission highlights off"},
};

// Defined after the table, which therefore exists when it is registered.
const bool isRegistered = (RegisterDocumentationTable(debugKeys), true);

}  // namespace
