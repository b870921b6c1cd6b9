#pragma once

#include <cstdint>
#include <exception>
#include <string>

// The root of all errors that are reported by throwing. The text is complete: whoever catches it can show it.
class BasicException : public std::exception {
  public:
    explicit BasicException(const char* text) : message(text) {}
    explicit BasicException(std::string text) : message(std::move(text)) {}
    const char* what() const noexcept override { return message.c_str(); }

  private:
    std::string message;
};

// For errors that also carry the number of the place that raised them. The class of each component derives from it.
template <typename Number>
class NumberedException : public BasicException {
  public:
    NumberedException(std::string text, Number place) : BasicException(std::move(text)), number(place) {}
    Number GetNumber() const { return number; }

  private:
    Number number;
};
