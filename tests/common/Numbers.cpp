/*
 * Checks the conversions from floating point and from text to numbers, and the integer arithmetic
 * that wraps. The two kinds of conversion treat overflow differently: a number out of range
 * becomes the smallest integer, while text is held at the nearest limit.
 */
#include "common/Numbers.h"

#include <gtest/gtest.h>

TEST(Numbers, OutOfRangeAndNoNumberBecomeTheSmallestInteger) {
    constexpr int32_t smallest = std::numeric_limits<int32_t>::min();
    EXPECT_EQ(TruncateToInteger(-2.9), -2);
    // The fraction is dropped before the range counts, so this still fits, while 2147483648.0 does
    // not.
    EXPECT_EQ(TruncateToInteger(2147483647.9), 2147483647);
    EXPECT_EQ(TruncateToInteger(-2147483648.9), smallest);
    for (const double value : {2147483648.0, -2147483649.0, 1e300, -1e300, double(NAN), double(INFINITY)})
        EXPECT_EQ(TruncateToInteger(value), smallest) << value;
    // Halves go to the even neighbour, so 2147483647.5 becomes 2147483648 and is out of range.
    EXPECT_EQ(RoundToInteger(2.5), 2);
    EXPECT_EQ(RoundToInteger(-3.5), -4);
    EXPECT_EQ(RoundToInteger(2147483647.5), smallest);
    // The product is 2 to the power of 32, whose lower 32 bits are zero.
    EXPECT_EQ(WrappingMultiply(65536, 65536), 0);
    EXPECT_EQ(WrappingSubtract(smallest, 1), 2147483647);
}

TEST(Numbers, TextIsReadUpToItsFirstStrangeCharacter) {
    const std::pair<const char*, int32_t> integers[] = {
        {"", 0},
        {" \t\n42 7", 42},
        {"-17x", -17},
        {"+5", 5},
        {"- 5", 0},
        {"--5", 0},
        {"0x10", 0},
        {"2147483648", 2147483647},
        {"-99999999999999999999999", -2147483647 - 1},
        {"3.9", 3},
        {"text", 0},
    };
    for (const auto& [text, number] : integers) EXPECT_EQ(ReadInteger(text), number) << text;
    EXPECT_EQ(ReadFloat(" -1.25e2 metres"), -125.0f);
    EXPECT_EQ(ReadFloat("1e99"), INFINITY);
    // The view ends after two characters, and the digits behind it must not be read.
    EXPECT_EQ(ReadFloat(std::string_view("1234", 2)), 12.0f);
    EXPECT_EQ(ReadDouble("0.1"), 0.1);
}
