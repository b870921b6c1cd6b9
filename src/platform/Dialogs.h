#pragma once

#include <functional>
#include <string>
#include <vector>

namespace platform {

// False when every dialog has to answer itself: OZM_UNATTENDED=1, no display that a person could see, or a program that
// has been told to end.
bool SomebodyCanAnswer();

struct Question {
    std::string title;
    std::string text;
    std::vector<std::string> buttons;
    int enterButton = 0;
    int escapeButton = -1;     // -1: closing the box asks again
    int unattendedButton = 0;  // the answer when nobody is there
    int endingButton = -1;     // the answer when the program has been told to end; -1: the same
    std::string tickLabel{};   // a mark that the user can set, when not empty
    bool tickEnabled = true;
    bool* ticked = nullptr;
    std::function<void()> redrawWindow{};  // draws the program's window, which the box may have covered
};

// Shows the question and gives the index of the button. Main thread. When nobody can answer, or the program is told to
// end before somebody has, title and text go to standard error instead.
int Ask(const Question& question);

}  // namespace platform
