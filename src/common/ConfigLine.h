#pragma once

#include <string>
#include <string_view>

// One line of a settings file; the key is empty when there is nothing in it. False when it is malformed.
bool ReadConfigLine(std::string_view line, std::string& key, std::string& value);
