#pragma once

#include <cstdint>
#include <string>

#include "platform/RegistryStore.h"

class ConfigFile;

// The settings that a game shares with other programs and with older installations, below one key.
class Registry {
  public:
    Registry();

    void SetProductKey(const std::string& name, const std::string& maker = "Keldmark Development");

    // True when the value was read. A value that is missing leaves the caller's one alone, which is then written when
    // asked for: the key so documents the settings in use. Nothing is written below a key that does not exist.
    bool GetString(const std::string& name, std::string& value, bool createIfMissing);
    // Always writes a missing value.
    bool GetInteger(const std::string& name, int32_t& value);
    bool SetString(const std::string& name, const std::string& value);

  private:
    platform::RegistryKey key;
};

// Takes a value over into a settings file.
void ImportRegistryString(const std::string& name, Registry& registry, ConfigFile& config);
// Takes a value over into the machine's settings, under the prefix followed by its name.
void ImportRegistryStringWithPrefix(const std::string& name, Registry& registry, const std::string& prefix);
// Writes a directory of the machine's settings into the registry, as a full path.
void ExportDirectoryToRegistry(const std::string& name, Registry& registry);
