#include "common/ConfigFile.h"

#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <sstream>

#include "fuzz/Fuzzer.h"

namespace {

// In memory, or the disk would take most of the time.
std::string GetPath() {
    return "/dev/shm/lantern-fuzz-" + std::to_string(getpid()) + ".cfg";
}

std::string ReadBack() {
    std::ostringstream bytes;
    bytes << std::ifstream(GetPath(), std::ios::binary).rdbuf();
    return bytes.str();
}

std::vector<std::string> MakeSeeds() {
    return {
        "# settings\n\"Game Name\" Meadow\n\"Main Directory\" .  # here\r\nFullScreen 0\nWindowLeft -5\n",
        "Name \"My \\\"World\\\"\\t\\\\\\n\\r\"\nEmpty\n\"not closed\nlast#x y",
    };
}

void Run(const std::string& input) {
    std::ofstream(GetPath(), std::ios::binary) << input;
    bool sound;
    {
        ConfigFile config;
        sound = config.Load(GetPath());
        int32_t number;
        float real;
        config.GetInteger("WindowLeft", number);
        config.GetFloat("WindowLeft", real);
    }
    const std::string saved = ReadBack();
    if (!sound) {
        if (saved != input) std::abort();  // the user's file was changed
    } else if (saved != input) {
        // What was saved must say the same when it is read again.
        ConfigFile config;
        if (!config.Load(GetPath()) || !config.Save() || ReadBack() != saved) std::abort();
    }
    unlink(GetPath().c_str());
}

const FuzzTarget target("settings", MakeSeeds, Run);

}  // namespace
