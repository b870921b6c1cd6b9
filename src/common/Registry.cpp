/*
 * Keeps named values below one registry key and carries them to and from the settings files. A
 * lookup first makes sure that the key exists, then asks for the value in the wanted type, and on
 * a miss may write the caller's value back. The free functions build on these lookups and copy a
 * value only when it was found.
 */
#include "common/Registry.h"

#include "common/ConfigFile.h"
#include "platform/Files.h"

Registry::Registry() : key("") {
    SetProductKey("Ozm");
}

void Registry::SetProductKey(const std::string& name, const std::string& maker) {
    key = platform::RegistryKey("Software\\" + maker + "\\" + name);
}

bool Registry::GetString(const std::string& name, std::string& value, bool createIfMissing) {
    if (!key.Exists()) return false;
    if (const auto text = key.GetString(name)) {
        value = *text;
        return true;
    }
    // An empty value counts as missing, so there is no use in writing one.
    if (createIfMissing && !value.empty() && !key.GetInteger(name)) key.SetString(name, value);
    return false;
}

bool Registry::GetInteger(const std::string& name, int32_t& value) {
    if (!key.Exists()) return false;
    if (const auto number = key.GetInteger(name)) {
        value = *number;
        return true;
    }
    // A value of this name that is there as a string is left as it is, not replaced by a number.
    if (!key.GetString(name)) key.SetInteger(name, value);
    return false;
}

bool Registry::SetString(const std::string& name, const std::string& value) {
    return key.SetString(name, value);
}

void ImportRegistryString(const std::string& name, Registry& registry, ConfigFile& config) {
    std::string value;
    if (registry.GetString(name, value, true)) config.Set(name, value);
}

void ImportRegistryStringWithPrefix(const std::string& name, Registry& registry, const std::string& prefix) {
    std::string value;
    if (registry.GetString(name, value, false)) MachineConfig().Set(prefix + name, value);
}

void ExportDirectoryToRegistry(const std::string& name, Registry& registry) {
    std::string directory = MachineConfig().GetString(name);
    if (directory.empty()) return;
    // A relative path would mean another place to a program that runs in another directory.
    directory = platform::AbsolutePath(directory);
    // Either kind of slash at the end will do; a second one is not added.
    if (!directory.ends_with('/') && !directory.ends_with('\\')) directory += '/';
    registry.SetString(name, directory);
}
