#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

// One line of a settings file; the key is empty when there is nothing in it. False when it is malformed.
bool ReadConfigLine(std::string_view line, std::string& key, std::string& value);

// What a settings file is to say from now on: new values by key, and nothing for keys that go.
using ConfigChanges = std::map<std::string, std::optional<std::string>>;
// All other lines stay as their author wrote them, and so do comments.
std::string ChangeConfigText(std::string_view text, const ConfigChanges& changes);
