#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

namespace platform {

// Settings that all games and programs of a user share: named texts and numbers below a key such as
// "Software\Keldmark Development\Ambervale". Each key is a text file. Names ignore letter case.
class RegistryKey {
  public:
    explicit RegistryKey(std::string_view path);

    // The key has been written before.
    bool Exists() const;
    // Nothing when the value is missing, empty or a number.
    std::optional<std::string> GetString(std::string_view name) const;
    // Nothing when the value is missing or a text.
    std::optional<int32_t> GetInteger(std::string_view name) const;
    bool SetString(std::string_view name, std::string_view text);
    bool SetInteger(std::string_view name, int32_t number);

  private:
    struct Value {
        std::string name;  // as it was first written
        std::variant<std::string, int32_t> content;
    };
    using Values = std::map<std::string, Value>;  // by the name in upper case

    // Nothing when there may be values that cannot be read.
    std::optional<Values> Read() const;
    bool Set(std::string_view name, std::variant<std::string, int32_t> content);

    std::string file;  // empty when there is no place for settings
};

}  // namespace platform
