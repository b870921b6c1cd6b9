#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "common/ConfigLine.h"

// One settings file (machine.cfg, user.cfg and their like): keys and values, one pair a line. Others write in it, too,
// while the program runs: what is saved is what the program itself has changed.
class ConfigFile {
  public:
    ConfigFile() = default;
    ~ConfigFile();
    ConfigFile(const ConfigFile&) = delete;
    ConfigFile& operator=(const ConfigFile&) = delete;

    // Adds the file's entries. False at the first malformed line: the file is then never written back.
    bool Load(const std::string& name);
    // False when something could not be written; the next call tries again, and so does the end of the object.
    bool Save();
    // For a file that is only read: nothing is written when the object goes.
    void DropChanges() { changes.clear(); }

    void Set(const std::string& key, const std::string& value);
    void Remove(const std::string& key);
    bool HasKey(const std::string& key) const;
    const std::string& GetFileName() const { return fileName; }

    // The getters leave the value alone when the key is absent.
    void GetString(const std::string& key, std::string& value) const;
    std::string GetString(const std::string& key) const;
    void GetInteger(const std::string& key, int32_t& value) const;
    void GetByte(const std::string& key, uint8_t& value) const;
    void GetBool(const std::string& key, bool& value) const;
    void GetFloat(const std::string& key, float& value) const;

  private:
    bool ReadText(std::string_view text);
    const std::string* Find(const std::string& key) const;

    std::map<std::string, std::string> values;
    std::string fileName;
    ConfigChanges changes;  // since the file was read or written
    bool damaged = false;   // a file that could not be read is never overwritten
};

// The two settings files of the program.
ConfigFile& MachineConfig();
ConfigFile& UserConfig();
