/*
 * Turns text that need not end in a zero byte into numbers. Integers are gathered digit by digit
 * and held to the 32-bit range; floating-point text is copied into a terminated string and handed
 * to the C library together with one shared locale.
 */
#include "common/Numbers.h"

#include <locale.h>

#include <algorithm>
#include <cstdlib>
#include <string>

#include "common/Characters.h"

namespace {

// The C library's readers, held to the plain locale, so that "1.5" is never read as 1.
locale_t PlainLocale() {
    // Made on the first call and kept until the process ends.
    static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
    return locale;
}

}  // namespace

int32_t ReadInteger(std::string_view text) {
    size_t at = 0;
    while (at < text.size() && IsSpace(text[at])) ++at;
    const bool negative = at < text.size() && text[at] == '-';
    if (at < text.size() && (text[at] == '-' || text[at] == '+')) ++at;
    constexpr int64_t limit = std::numeric_limits<int32_t>::max();
    int64_t number = 0;
    // Past the limit, digits are still skipped but no longer added, so the 64-bit number cannot
    // overflow: "99999999999" stops at 9999999999 and gives 2147483647.
    for (; at < text.size() && IsDigit(text[at]); ++at)
        if (number <= limit) number = number * 10 + (text[at] - '0');
    // The negative side reaches one further, so "-2147483648" comes out exactly.
    return negative ? int32_t(-std::min(number, limit + 1)) : int32_t(std::min(number, limit));
}

float ReadFloat(std::string_view text) {
    return strtof_l(std::string(text).c_str(), nullptr, PlainLocale());
}

double ReadDouble(std::string_view text) {
    return strtod_l(std::string(text).c_str(), nullptr, PlainLocale());
}
