#include "script/machine/ResponseStream.h"

#include <gtest/gtest.h>

TEST(ResponseStream, DropsWhatFindsNoRoomAndSaysSo) {
    const struct {
        std::string_view first;
        std::string_view second;
        std::string_view kept;
        bool hasOverflowed;
    } cases[] = {
        {"", "", "", false},
        {"1234", "567", "1234567", false},  // the last byte stays free
        {"1234", "5678", "1234567", true},
        {"1234567", "8", "1234567", true},
    };
    for (const auto& each : cases) {
        std::string memory(8, '?');
        ResponseStream response(memory);
        response << each.first << std::flush << each.second;
        EXPECT_TRUE(response.good());
        EXPECT_EQ(response.GetText(), each.kept);
        EXPECT_EQ(response.HasOverflowed(), each.hasOverflowed) << each.second;
        EXPECT_EQ(response.Reserve(), 7 - each.kept.size());
        EXPECT_EQ(memory.back(), '?');

        ResponseStream letters(memory);
        for (const std::string_view text : {each.first, each.second})
            for (const char letter : text) letters.put(letter);
        EXPECT_TRUE(letters.good());
        EXPECT_EQ(letters.GetText(), each.kept);
        EXPECT_EQ(letters.HasOverflowed(), each.hasOverflowed) << each.second;
    }
}
