/*
 * Checks Md5 against the known digests of its standard, feeding each text in pieces of several
 * sizes.
 */
#include "common/Md5.h"

#include <gtest/gtest.h>

#include "common/Format.h"

namespace {

// The step must be above 0 or the loop would not end. An empty text never reaches Add, so Finish
// must work without it.
std::string Digest(std::string_view text, size_t step) {
    Md5 md5;
    for (size_t at = 0; at < text.size(); at += step) md5.Add(text.substr(at, step));
    std::string digits;
    for (const uint8_t byte : md5.Finish()) digits += FormatText("%02x", byte);
    return digits;
}

}  // namespace

TEST(Md5, GivesTheDigestsOfItsStandard) {
    const std::string digits = "1234567890";
    std::string eighty;
    for (int i = 0; i < 8; ++i) eighty += digits;
    const std::pair<std::string, std::string> cases[] = {
        {"", "d41d8cd98f00b204e9800998ecf8427e"},
        {"abc", "900150983cd24fb0d6963f7d28e17f72"},
        {"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789", "d174ab98d277d9f5a5611c2c9f419d9f"},
        {eighty, "57edf4a22be3c955ac49da2e2107b67a"},
    };
    // The digest must not depend on how the text is cut. The text of 62 characters leaves no room
    // for the padding in its 64-byte block, and the one of 80 fills more than one block.
    for (const auto& [text, digest] : cases)
        for (const size_t step : {1, 7, 100}) EXPECT_EQ(Digest(text, step), digest) << text;
}
