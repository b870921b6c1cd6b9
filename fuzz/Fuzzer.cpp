#include "fuzz/Fuzzer.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/time.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <optional>
#include <random>

#include "agents/manager/AgentManager.h"
#include "platform/Files.h"
#include "world/World.h"

namespace fs = std::filesystem;

// WildMIDI keeps some letters of songs that it refuses.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libWildMidi\n";
}

// The largest picture takes a gigabyte. Whoever asks for more believes a number that is damaged.
extern "C" const char* __asan_default_options() {
    return "max_allocation_size_mb=1100";
}

// Its header is not installed everywhere.
extern "C" size_t __sanitizer_get_current_allocated_bytes();

static std::atomic<size_t> memoryLimit = SIZE_MAX;

// Called for each allocation. To count takes a while: large ones are asked at once, the others now and then.
extern "C" void __sanitizer_malloc_hook(const volatile void*, size_t size) {
    static std::atomic<uint32_t> count = 0;
    if (size < 1 << 20 && ++count % 4096 != 0) return;
    if (memoryLimit != SIZE_MAX && __sanitizer_get_current_allocated_bytes() > memoryLimit) std::abort();
}

namespace {

std::vector<const FuzzTarget*>& Targets() {
    static std::vector<const FuzzTarget*> targets;
    return targets;
}

// What a run writes, no later one finds: neither files of the game nor settings.
class RunFolder {
  public:
    RunFolder() {
        std::string name = (fs::temp_directory_path() / "lantern-fuzz-XXXXXX").string();
        if (!mkdtemp(name.data())) {
            std::perror(name.c_str());
            std::exit(2);
        }
        path = name;
        fs::create_directories(path / "games/meadow");
        fs::copy(LANTERN_SOURCE_DIR "/games/meadow/catalogue", path / "games/meadow/catalogue");
        for (const char* const variable : {"TMPDIR", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"})
            setenv(variable, name.c_str(), 1);
        fs::current_path(path);
    }
    ~RunFolder() {
        fs::current_path("/");
        fs::remove_all(path);
    }
    RunFolder(const RunFolder&) = delete;
    RunFolder& operator=(const RunFolder&) = delete;

  private:
    fs::path path;
};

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

// An endless loop ends as a crash, and so does a run that takes too much memory, however many pieces it comes in. Only
// work counts, not the time in which other programs have the processor.
void RunInTime(const FuzzTarget& target, const std::string& input) {
    const itimerval limit = {.it_interval = {}, .it_value = {20, 0}}, none = {};
    setitimer(ITIMER_PROF, &limit, nullptr);
    memoryLimit = __sanitizer_get_current_allocated_bytes() + (target.mostMemory << 20);
    target.run(input);
    memoryLimit = SIZE_MAX;
    setitimer(ITIMER_PROF, &none, nullptr);
}

// That of a run which has ended early stands behind its size.
std::optional<std::string> ReadInput(const std::string& path, const std::string& record) {
    std::optional<std::string> input = platform::ReadWholeFile(path);
    if (!input || path.find(record) == std::string::npos) return input;
    size_t size;
    std::memcpy(&size, input->data(), sizeof size);
    return input->substr(sizeof size, size);
}

void Run(const FuzzTarget& target, const std::string& record, int seconds, unsigned seed) {
    std::printf("%s: %d s, seed %u\n", target.name, seconds, seed);
    std::mt19937 random(seed);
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
    std::printf("%s: %zu inputs, no fault\n", target.name, seeds.size() + runs);
    unlink(record.c_str());
}

}  // namespace

FuzzTarget::FuzzTarget(const char* name, std::vector<std::string> (*makeSeeds)(), void (*run)(const std::string& input),
                       size_t mostMemory)
    : name(name), makeSeeds(makeSeeds), run(run), mostMemory(mostMemory) {
    Targets().push_back(this);
}

int main(int argc, char** argv) {
    setenv("OZM_UNATTENDED", "1", 1);
    for (const char* const driver : {"SDL_VIDEODRIVER", "SDL_AUDIODRIVER"}) setenv(driver, "dummy", 1);
    for (const FuzzTarget* target : Targets()) {
        if (argc < 2 || std::strcmp(argv[1], target->name) != 0) continue;
        const std::string record = std::string("fuzz-") + target->name + "-input";
        const std::string recordPath = fs::absolute(record);
        const std::optional<std::string> given = argc > 2 ? ReadInput(argv[2], record) : std::nullopt;
        const RunFolder folder;
        if (given) {
            target->makeSeeds();
            target->run(*given);
        } else {
            Run(*target, recordPath, argc > 2 ? std::atoi(argv[2]) : 10,
                argc > 3 ? unsigned(std::atoi(argv[3])) : std::random_device()());
        }
        // Whatever is left then is a leak. The world needs the agent manager to its end.
        if (theWorld) {
            GetAgentManager().KillAllAgents();
            GetAgentManager().FlushRemovals();
            theWorld.reset();
        }
        return 0;
    }
    std::printf("lantern_fuzz NAME [SECONDS [SEED]] or NAME FILE; names:\n");
    for (const FuzzTarget* target : Targets()) std::printf("  %s\n", target->name);
    return 2;
}
