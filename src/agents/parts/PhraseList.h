#pragma once

#include <optional>
#include <string>
#include <string_view>

// What fixed texts answer to a question, whatever its letter case: one of several replies at random, or nothing. Only
// an answer takes a step of the random numbers. A lone double quote asks for any of the questions.
std::optional<std::string> FindReply(std::string_view question);

// The list is kept scrambled: new entries have to be, too.
std::string ScramblePhrase(std::string_view text);
std::string UnscramblePhrase(std::string_view text);
