/*
 * Tells scripts the date, the time and the milliseconds since SDL started. Calendar values are in
 * the user's local time zone, while RTIM counts seconds independently of it.
 */
#include <SDL3/SDL.h>

#include <ctime>

#include "script/commands/Handlers.h"

// The clock and the calendar on the user's wall.
namespace {

// localtime_r writes into this struct instead of the shared buffer that localtime returns.
tm GetLocalTime(time_t moment) {
    tm result{};
    localtime_r(&moment, &result);
    return result;
}

int32_t IntegerRV_RTIM(ZELKMachine&) {
    // From 2038 the count no longer fits and turns negative; RTIF takes such a number back as one
    // without a sign.
    return int32_t(time(nullptr));
}
int32_t IntegerRV_DAYT(ZELKMachine&) {
    return GetLocalTime(time(nullptr)).tm_mday;
}
int32_t IntegerRV_MONT(ZELKMachine&) {
    // tm_mon counts from 0, so January is 0 there and 1 for scripts.
    return GetLocalTime(time(nullptr)).tm_mon + 1;
}

void StringRV_RTIF(ZELKMachine& machine, std::string& result) {
    // Seconds without a sign, which last until 2106.
    const tm moment = GetLocalTime(uint32_t(machine.FetchInteger()));
    const std::string format = machine.FetchString();
    char text[4096];
    // strftime returns the length written, or 0 when the text does not fit into the buffer, and
    // the result is then empty.
    result.assign(text, strftime(text, sizeof text, format.c_str(), &moment));
}

int32_t IntegerRV_MSEC(ZELKMachine&) {
    // Turns negative after about 24.8 days, when the milliseconds pass 2147483647.
    return int32_t(SDL_GetTicks());
}

const RegisterHandlers registration = {
    {"RTIM", IntegerRV_RTIM}, {"DAYT", IntegerRV_DAYT}, {"MONT", IntegerRV_MONT},
    {"RTIF", StringRV_RTIF},  {"MSEC", IntegerRV_MSEC},
};

}  // namespace
