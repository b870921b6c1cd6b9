/*
 * Checks three functions that convert between SDL keycodes and the key numbers scripts use.
 * TranslateKeycode is tried on single keycodes, IdentifyKey on signs that must yield 0, and
 * FindKeycode by going from a number back to a keycode. Several keycodes can share one number, as
 * '.' and Delete share 46.
 */
#include "app/input/KeyCodes.h"

#include <gtest/gtest.h>
#include <SDL3/SDL_keycode.h>

TEST(KeyCodes, FollowsTheNumbersOfScripts) {
    const std::pair<uint32_t, int32_t> cases[] = {
        {'a', 65},
        {'z', 90},
        {'A', 65},
        {'0', 48},
        {'!', 33},
        {SDLK_PAGEUP, 33},
        {SDLK_PAGEDOWN, 34},
        {SDLK_HOME, 36},
        {SDLK_LEFT, 37},
        {SDLK_DOWN, 40},
        {SDLK_DELETE, 46},
        {'.', 46},
        {'-', 189},
        {'=', 187},
        {SDLK_KP_0, 96},
        {SDLK_KP_9, 105},
        {SDLK_KP_PLUS, 107},
        {SDLK_KP_ENTER, 13},
        {SDLK_RETURN, 13},
        {SDLK_F1, 112},
        {SDLK_F12, 123},
        {SDLK_F13, 124},
        {SDLK_F15, 126},
        {SDLK_LSHIFT, 160},
        {SDLK_RALT, 165},
        {SDLK_CAPSLOCK, 0},
        {SDLK_LGUI, 0},
        {SDLK_MENU, 18},
        {0x40000100, 0x40000100},
    };
    for (const auto& [keycode, code] : cases) EXPECT_EQ(TranslateKeycode(keycode), code) << keycode;
}

// Signs have keys of their own on some keyboards, with the numbers of others.
TEST(KeyCodes, TellsTheKeysOfSignsFromThoseWhoseNumbersTheyHave) {
    // The cast keeps '\xA1' at 161: where char is signed, widening it directly would give a huge
    // keycode.
    for (const char sign : {'!', '"', '#', '$', '&', '\'', '(', '*', '.', '/', '`', '\xA1', '\xA3'})
        EXPECT_EQ(IdentifyKey(uint8_t(sign)), 0) << sign;
    const std::pair<uint32_t, int32_t> cases[] = {
        {'a', 65},           {'0', 48},         {'-', 189},        {'=', 187},      {'+', 43},
        {SDLK_DELETE, 46},   {SDLK_LEFT, 37},   {SDLK_HOME, 36},   {SDLK_KP_0, 96}, {SDLK_KP_ENTER, 13},
        {SDLK_BACKSPACE, 8}, {SDLK_ESCAPE, 27}, {SDLK_CAPSLOCK, 0}};
    for (const auto& [keycode, code] : cases) EXPECT_EQ(IdentifyKey(keycode), code) << keycode;
}

// Scripts ask by these numbers whether a key is held.
TEST(KeyCodes, FindsTheKeyAgain) {
    // Compares numbers, not keycodes, because Return and keypad Enter both give 13 and either
    // would do.
    for (int32_t code : {8,  9,  12, 13, 19,  27,  32,  33,  37,  45,  46,  47,  48, 57,
                         65, 90, 96, 97, 105, 107, 111, 112, 126, 144, 160, 187, 189})
        EXPECT_EQ(TranslateKeycode(FindKeycode(code)), code);
    // As a keycode 97 is 'a', but as a script number it is keypad 1.
    EXPECT_EQ(FindKeycode(97), uint32_t(SDLK_KP_1));
    EXPECT_EQ(FindKeycode(65), uint32_t(SDLK_A));
}
