#include "fuzz/Fuzzer.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/time.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <random>
#include <sstream>

#include "agents/manager/AgentManager.h"
#include "world/World.h"

// WildMIDI keeps some letters of songs that it refuses.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libWildMidi\n";
}

namespace {

std::vector<const FuzzTarget*>& Targets() {
    static std::vector<const FuzzTarget*> targets;
    return targets;
}

// The input in hand lies in a mapped file, so that it survives a crash.
class InputRecord {
  public:
    explicit InputRecord(const std::string& name) {
        const int file = open(name.c_str(), O_RDWR | O_CREAT | O_TRUNC, 0600);
        if (file < 0 || ftruncate(file, Size) != 0) {
            std::perror(name.c_str());
            std::exit(2);
        }
        memory = static_cast<char*>(mmap(nullptr, Size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0));
        close(file);
    }
    void Set(const std::string& input) {
        const size_t size = std::min(input.size(), Size - sizeof(size_t));
        std::memcpy(memory, &size, sizeof size);
        std::memcpy(memory + sizeof size, input.data(), size);
    }

  private:
    static constexpr size_t Size = 4 << 20;
    char* memory;
};

constexpr int64_t edgeNumbers[] = {0,      1,       -1,         2,          127,          128,        255,
                                   256,    32767,   32768,      65535,      65536,        0x7fffffff, -0x7fffffff - 1ll,
                                   0xffff, 1000000, 0x40000000, 0x10000000, 0x7ffffff0ll, -2,         -3};

std::string Damage(std::string input, const std::vector<std::string>& seeds, std::mt19937& random) {
    const auto below = [&](size_t limit) { return limit ? random() % limit : 0; };
    for (size_t changes = 1 + below(4); changes > 0; --changes) {
        const size_t at = below(input.size());
        switch (below(8)) {
            case 0:
                input.resize(at);
                break;
            case 1:
                if (!input.empty()) input[at] ^= char(1 << below(8));
                break;
            case 2:
                if (!input.empty()) input[at] = char(random());
                break;
            case 3:
            case 4: {  // a number of one, two or four bytes
                const int64_t number = edgeNumbers[below(std::size(edgeNumbers))];
                const size_t width = size_t(1) << below(3);
                if (at + width <= input.size()) std::memcpy(input.data() + at, &number, width);
                break;
            }
            case 5:
                input.erase(at, 1 + below(16));
                break;
            case 6:
                input.insert(at, input.substr(below(input.size() + 1), below(64)));
                break;
            case 7: {
                const std::string& other = seeds[below(seeds.size())];
                input = input.substr(0, at) + other.substr(std::min(at, other.size()));
                break;
            }
        }
    }
    return input;
}

// An endless loop ends as a crash. Only work counts, not the time in which other programs have the processor.
void RunInTime(const FuzzTarget& target, const std::string& input) {
    const itimerval limit = {.it_interval = {}, .it_value = {20, 0}}, none = {};
    setitimer(ITIMER_PROF, &limit, nullptr);
    target.run(input);
    setitimer(ITIMER_PROF, &none, nullptr);
}

int Run(const FuzzTarget& target, int argc, char** argv) {
    const std::string record = std::string("fuzz-") + target.name + "-input";
    if (argc > 2 && access(argv[2], R_OK) == 0) {
        std::ostringstream bytes;
        bytes << std::ifstream(argv[2], std::ios::binary).rdbuf();
        std::string input = bytes.str();
        if (std::string(argv[2]).find(record) != std::string::npos) {
            size_t size;
            std::memcpy(&size, input.data(), sizeof size);
            input = input.substr(sizeof size, size);
        }
        target.run(input);
        return 0;
    }
    const int seconds = argc > 2 ? std::atoi(argv[2]) : 10;
    const unsigned seed = argc > 3 ? unsigned(std::atoi(argv[3])) : std::random_device()();
    std::mt19937 random(seed);
    std::printf("%s: %d s, seed %u\n", target.name, seconds, seed);
    InputRecord inHand(record);
    const std::vector<std::string> seeds = target.makeSeeds();
    for (const std::string& input : seeds) {
        inHand.Set(input);
        RunInTime(target, input);
    }
    size_t runs = 0;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
    for (; std::chrono::steady_clock::now() < end; ++runs) {
        const std::string input = Damage(seeds[random() % seeds.size()], seeds, random);
        inHand.Set(input);
        RunInTime(target, input);
    }
    std::printf("%s: %zu inputs, no fault\n", target.name, runs);
    unlink(record.c_str());
    return 0;
}

}  // namespace

FuzzTarget::FuzzTarget(const char* name, std::vector<std::string> (*makeSeeds)(), void (*run)(const std::string& input))
    : name(name), makeSeeds(makeSeeds), run(run) {
    Targets().push_back(this);
}

int main(int argc, char** argv) {
    setenv("OZM_UNATTENDED", "1", 1);
    for (const FuzzTarget* target : Targets()) {
        if (argc < 2 || std::strcmp(argv[1], target->name) != 0) continue;
        const int result = Run(*target, argc, argv);
        // Whatever is left then is a leak. The world needs the agent manager to its end.
        if (theWorld) {
            GetAgentManager().KillAllAgents();
            GetAgentManager().FlushRemovals();
            theWorld.reset();
        }
        return result;
    }
    std::printf("lantern_fuzz NAME [SECONDS [SEED]] or NAME FILE; names:\n");
    for (const FuzzTarget* target : Targets()) std::printf("  %s\n", target->name);
    return 2;
}
