#pragma once

#include "common/Catalogue.h"

// A mistake in the text of a catalogue file, for tools that show its author the place.
class CatalogueTextError : public Catalogue::Err {
  public:
    template <typename... Arguments>
    CatalogueTextError(int32_t line, std::string_view format, const Arguments&... arguments)
        : Err(format, arguments...), line(line) {}

    // Counted from 1.
    int32_t GetLine() const { return line; }
    // The message without its number in front and the place behind it.
    std::string GetProblem() const {
        const std::string text = what();
        const size_t start = text.find(": ", text.find("CLE")) + 2;
        return text.substr(start, text.find(" (", start) - start);
    }
    // What the message is about; empty when it is about no tag.
    std::string GetTag() const {
        const std::string text = what(), mark = " (tag ";
        const size_t start = text.find(mark);
        if (start == std::string::npos) return "";
        return text.substr(start + mark.size(), text.find(" in \"", start) - start - mark.size());
    }

  private:
    int32_t line;
};
