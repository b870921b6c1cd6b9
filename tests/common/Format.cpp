/*
 * Checks FormatText, which fills printf-like placeholders from typed arguments. The type of an
 * argument decides whether a placeholder can take it. What cannot be filled stays in the text as
 * written, and a result ends after 4095 characters except in FormatLongTextList.
 */
#include "common/Format.h"

#include <gtest/gtest.h>

#include <limits>

#include "common/Catalogue.h"

TEST(Format, PlaceholdersTakeTheirArgumentsInOrder) {
    EXPECT_EQ(FormatText("%s: %d of %u (%5.1f%%)", "rooms", -3, 7u, 42.857), "rooms: -3 of 7 ( 42.9%)");
    EXPECT_EQ(FormatText("[%-6s][%6s][%.2s]", std::string("moss"), std::string_view("fern"), "lily"),
              "[moss  ][  fern][li]");
    EXPECT_EQ(FormatText("%08X %#x %o %c %+d", 0xBEEFu, 255, 8, 'z', 5), "0000BEEF 0xff 10 z +5");
    EXPECT_EQ(FormatText("%ld %lld %zu %hu", 1L, 1LL << 40, size_t(9), uint16_t(65535)), "1 1099511627776 9 65535");
    // 301 digits, the point and 6 decimals make 308 characters.
    EXPECT_EQ(FormatText("%f", 1e300).size(), 308u);
    EXPECT_EQ(FormatText("%300d", 1).size(), 300u);
    EXPECT_EQ(FormatText("no placeholder", 1, "spare"), "no placeholder");
}

TEST(Format, AnIntegerHasTheWidthOfItsType) {
    // The placeholder decides about the sign, the argument about the width: 32 set bits read as
    // signed are -1. The 8-bit value is widened to 32 bits first and so prints eight digits.
    EXPECT_EQ(FormatText("%d %u %x", uint32_t(0xFFFFFFFF), int32_t(-1), int8_t(-1)), "-1 4294967295 ffffffff");
    EXPECT_EQ(FormatText("%d", std::numeric_limits<int64_t>::min()), "-9223372036854775808");
}

TEST(Format, WhatDoesNotFitStaysAsItIsWritten) {
    for (const char* format : {"%s", "%f", "%n", "%", "%5", "%-", "%.", "%*d", "%99999d", "%.99999d", "%l", "%y"})
        EXPECT_EQ(FormatText(format, 1), format);
    EXPECT_EQ(FormatText("%d", "text"), "%d");
    EXPECT_EQ(FormatText("%d", 1.5f), "%d");
    // The rest is formatted, and no argument is lost to what nobody meant as a placeholder.
    EXPECT_EQ(FormatText("TARG is 100% missing in %s, %d times", "frog", 3), "TARG is 100% missing in frog, 3 times");
    EXPECT_EQ(FormatText("%d %d", 1), "1 %d");
    // Neither percent sign begins a valid placeholder here, so 7 is still there for the %d.
    EXPECT_EQ(FormatText("5%-10% and %d", 7), "5%-10% and 7");
}

TEST(Format, MessagesEndAfter4095Characters) {
    const std::string text(5000, 'a');
    EXPECT_EQ(FormatText("%s", text), text.substr(0, 4095));
    const FormatArgument argument(text);
    EXPECT_EQ(FormatLongTextList("%s", std::span(&argument, 1)), text);
    // The limit applies to the formatted message alone; the prefix comes on top of it.
    EXPECT_STREQ(Catalogue::Err("%s", text).what(), ("Catalogue Error: " + text.substr(0, 4095)).c_str());
}
