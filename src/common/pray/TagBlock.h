#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>

// Named numbers and named texts: the content of the chunks that describe an agent or a creature. A number and a text
// may have the same name. Texts may hold any bytes, whole files too.
class StringIntGroup {
  public:
    // Of a block that breaks off, the tags before the break.
    static StringIntGroup Read(std::string_view bytes);
    std::string Write() const;

    void SetInteger(const std::string& name, int32_t value) { integerTags[name] = value; }
    void SetString(const std::string& name, std::string value) { stringTags[name] = std::move(value); }
    // False when there is no such tag; the value stays as it is then.
    bool GetInteger(std::string_view name, int32_t& value) const;
    bool GetString(std::string_view name, std::string& value) const;

    std::map<std::string, int32_t, std::less<>> integerTags;
    std::map<std::string, std::string, std::less<>> stringTags;
};
