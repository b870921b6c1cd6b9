/*
 * Checks the conversion between UTF-8 and the program's eight-bit text, which follows
 * Windows-1252, and that the clipboard is given UTF-8.
 */
#include "platform/TextEncoding.h"

#include <gtest/gtest.h>
#include <SDL3/SDL.h>

using namespace platform;

TEST(TextEncoding, CarriesEveryByteThereAndBack) {
    std::string all;
    for (int code = 0; code < 256; ++code) all += char(code);
    EXPECT_TRUE(IsUtf8(ToUtf8(all)));
    EXPECT_EQ(FromUtf8(ToUtf8(all)), all);
    // 0x80 becomes the euro sign, U+20AC; 0x81, which Windows-1252 leaves unassigned, becomes
    // U+0081 so that it can come back.
    EXPECT_EQ(ToUtf8("\x80 \xE9 \x9F \x81"), "\xE2\x82\xAC \xC3\xA9 \xC5\xB8 \xC2\x81");
}

TEST(TextEncoding, ReplacesWhatEightBitsCannotExpress) {
    EXPECT_EQ(FromUtf8("a\xD0\x96"
                       "b\xF0\x9F\x90\xA6"
                       "c"),
              "a?b?c");
    // A whole character gives one question mark, but a cut one gives one for each of its bytes.
    EXPECT_EQ(FromUtf8("cut \xE2\x82"), "cut ??");
}

TEST(TextEncoding, KnowsUtf8) {
    for (const char* good : {"", "plain", "\xC3\xA9", "\xEF\xBF\xBD", "\xF4\x8F\xBF\xBF"})
        EXPECT_TRUE(IsUtf8(good)) << good;
    // Among these are overlong forms, a surrogate and a code above U+10FFFF.
    for (const char* bad :
         {"\xE9", "\xC3", "\xC0\x80", "\xE0\x80\x80", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\x80", "\xFF"})
        EXPECT_FALSE(IsUtf8(bad)) << bad;
}

TEST(TextEncoding, ClipboardHoldsUtf8) {
    ASSERT_TRUE(SDL_Init(SDL_INIT_VIDEO));
    SetClipboardText("caf\xE9 \x80");
    char* const text = SDL_GetClipboardText();
    EXPECT_STREQ(text, "caf\xC3\xA9 \xE2\x82\xAC");
    SDL_free(text);
    EXPECT_EQ(GetClipboardText(), "caf\xE9 \x80");
    SDL_Quit();
}
