#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct Question;

// Where the parts of a dialog stand, in pixels of its letters. Lines break and buttons go into more rows, so that all
// of it fits into the given size; a text that is longer still ends in three dots.
struct DialogLayout {
    static constexpr int LetterWidth = 8;
    static constexpr int LetterHeight = 16;
    static constexpr int LineHeight = 18;
    static constexpr int Margin = 16;

    struct Button {
        std::string label;
        int x = 0, y = 0, width = 0, height = 0;
        int labelWidth = 0;

        bool Contains(float pointX, float pointY) const {
            return pointX >= float(x) && pointY >= float(y) && pointX < float(x + width) && pointY < float(y + height);
        }
    };

    DialogLayout(const Question& question, int maximumWidth, int maximumHeight);

    int width;
    int height;
    std::vector<std::string> lines;  // from the margin on, in UTF-8 like the labels
    std::vector<Button> buttons;     // those of the question, then its mark
    bool hasMark;

  private:
    void BreakLines(std::string_view text, size_t longest);
    void PlaceButtons(int top);
};

}  // namespace platform
