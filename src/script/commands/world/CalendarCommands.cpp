#include "common/GameClock.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

// The clock and the calendar of the world. All lengths count ticks. A calendar that somebody has set to nonsense, so
// that a day has no ticks, stands still at 0.
namespace {

uint32_t GetDayLength() {
    const uint32_t ticksPerSecond = 1000 / uint32_t(theClock.myBaseTickInterval);
    return ticksPerSecond * uint32_t(GetWorld().lengthOfDayInMinutes) * 60;
}
uint32_t GetYearLength() {
    return GetDayLength() * uint32_t(GetWorld().daysInYear);
}

// From dawn to night.
int32_t GetPartOfDay(uint32_t tick) {
    constexpr uint64_t partsOfDay = 5;
    const uint64_t day = GetDayLength();
    if (day == 0) return 0;
    // The last part that has begun. The beginnings are rounded down.
    return int32_t(((tick % day + 1) * partsOfDay - 1) / day);
}

int32_t GetSeason(uint32_t tick) {
    const uint64_t seasons = uint32_t(GetWorld().numberOfSeasons);
    const uint64_t year = GetYearLength();
    if (year == 0 || seasons == 0) return 0;
    return int32_t(((tick % year + 1) * seasons - 1) / year);
}

int32_t GetYear(uint32_t tick) {
    const uint32_t year = GetYearLength();
    return year == 0 ? 0 : int32_t(tick / year);
}

int32_t GetDayOfSeason(uint32_t tick) {
    const uint32_t day = GetDayLength();
    const uint32_t season = day * uint32_t(GetWorld().lengthOfSeasonInDays);
    return season == 0 ? 0 : int32_t(tick % season / day);
}

template <int32_t (*find)(uint32_t)>
int32_t IntegerRV_Now(ZELKMachine&) {
    return find(GetWorld().worldTick);
}
template <int32_t (*find)(uint32_t)>
int32_t IntegerRV_AtTick(ZELKMachine& machine) {
    return find(uint32_t(machine.FetchInteger()));
}

// The numbers of scripts end here. What counts beyond begins anew: no time is negative.
constexpr uint32_t scriptTicks = 1u << 31;

int32_t IntegerRV_WTIK(ZELKMachine&) {
    // After whole years, so that a script that finds the time of the day or of the year from it stays right.
    const uint32_t year = GetYearLength();
    const uint32_t wholeYears = year == 0 || year > scriptTicks ? scriptTicks : scriptTicks - scriptTicks % year;
    return int32_t(GetWorld().worldTick % wholeYears);
}
int32_t IntegerRV_ETIK(ZELKMachine&) {
    return int32_t(theClock.myTickCount % scriptTicks);
}

const RegisterHandlers registration = {
    {"TIME", IntegerRV_Now<GetPartOfDay>},
    {"SEAN", IntegerRV_Now<GetSeason>},
    {"YEAR", IntegerRV_Now<GetYear>},
    {"DATE", IntegerRV_Now<GetDayOfSeason>},
    {"HIST TIME", IntegerRV_AtTick<GetPartOfDay>},
    {"HIST SEAN", IntegerRV_AtTick<GetSeason>},
    {"HIST YEAR", IntegerRV_AtTick<GetYear>},
    {"HIST DATE", IntegerRV_AtTick<GetDayOfSeason>},
    {"WTIK", IntegerRV_WTIK},
    {"ETIK", IntegerRV_ETIK},
};

}  // namespace
