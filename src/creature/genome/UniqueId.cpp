/*
 * Makes identifiers by hashing the caller's texts together with whatever differs between machines,
 * worlds and moments: clocks, mouse, agent count, random bytes and a UUID. The digest is then
 * spelt in an alphabet of 32 characters.
 */
#include "creature/genome/UniqueId.h"

#include <SDL3/SDL_timer.h>

#include <cstring>

#include "agents/manager/AgentManager.h"
#include "app/input/InputQueue.h"
#include "common/ErrorReport.h"
#include "common/GameClock.h"
#include "common/Md5.h"
#include "common/Random.h"
#include "platform/SystemInfo.h"
#include "world/World.h"

namespace {

// Without i and o, which look like digits.
constexpr char alphabet[] = "abcdefghjklmnpqrstuvwxyz23456789";

// Hashes the bytes of the object as they lie in memory, so it suits plain values only: a
// std::string would add its pointers instead of its text.
template <typename T>
void AddValue(Md5& digest, const T& value) {
    digest.Add({reinterpret_cast<const char*>(&value), sizeof value});
}

// Between 200 and 300 of them.
void AddRandomBytes(Md5& digest) {
    for (uint32_t count = 0;; ++count) {
        // The top 15 random bits, scaled by 101 / 32768, give 0 to 100. The limit is drawn anew
        // before each byte.
        const uint32_t end = 200 + ((NextRandom() >> 17) * 101 >> 15);
        if (count >= end) return;
        AddValue(digest, uint8_t(NextRandom() >> 24));
    }
}

}  // namespace

std::string MakeUniqueId(std::string_view first, std::string_view second) {
    Md5 digest;
    digest.Add(first);
    digest.Add(second);
    AddValue(digest, uint32_t(SDL_GetTicks()));
    digest.Add(GetSystemDescription());
    AddValue(digest, GetAgentManager().CountByClassifier(Classifier()));
    AddValue(digest, theClock.myTickCount);
    AddValue(digest, theWorld ? theWorld->worldTick : 0);
    AddValue(digest, theInputQueue.GetMousePosition());
    AddValue(digest, theInputQueue.GetMouseVelocity());
    AddValue(digest, theClock.GetPace());
    AddRandomBytes(digest);
    AddValue(digest, uint64_t(SDL_GetPerformanceCounter()));
    AddValue(digest, platform::MakeUuid());

    std::string id;
    const auto bytes = digest.Finish();
    for (size_t place = 0; place < bytes.size(); place += sizeof(uint32_t)) {
        uint32_t word;
        std::memcpy(&word, &bytes[place], sizeof word);
        if (place > 0) id += '-';
        // Each letter takes the lowest five bits, so 25 of the 32 bits are used. A word of 33
        // gives "bbaaa".
        for (int letter = 0; letter < 5; ++letter, word >>= 5) id += alphabet[word % 32];
    }
    return id;
}
