/*
 * Computes a dialog's size and the places of its text and buttons by counting characters, each
 * LetterWidth wide. The constructor measures the buttons, breaks the text, settles the width and
 * only then places the buttons, because PlaceButtons depends on width and hasMark. It places them
 * twice: first to learn how much height their rows take from the text, then below the text that is
 * left.
 */
#include "platform/DialogLayout.h"

#include <algorithm>

#include "platform/Dialogs.h"
#include "platform/TextEncoding.h"

namespace platform {

namespace {

constexpr int buttonHeight = 28;
constexpr int smallestButton = 80;
constexpr int gap = 8;

// Bytes of the form 10xxxxxx continue a UTF-8 character.
bool BeginsCharacter(char byte) {
    return (byte & 0xC0) != 0x80;
}

int CountCharacters(std::string_view text) {
    return int(std::ranges::count_if(text, BeginsCharacter));
}

// The byte behind so many characters.
size_t FindEnd(std::string_view text, size_t characters) {
    size_t end = 0;
    while (end < text.size() && (!BeginsCharacter(text[end]) || characters-- > 0)) ++end;
    // Continuation bytes cost nothing, so no character is split: 2 characters of "né!" end at byte
    // 3.
    return end;
}

}  // namespace

DialogLayout::DialogLayout(const Question& question, int maximumWidth, int maximumHeight) {
    const auto addButton = [&](const std::string& text, int space) {
        const std::string label = EnsureUtf8(text);
        const int labelWidth = CountCharacters(label) * LetterWidth;
        const int wanted = std::max(labelWidth + space, smallestButton);
        buttons.push_back({label, 0, 0, std::min(wanted, maximumWidth - 2 * Margin), buttonHeight, labelWidth});
    };
    for (const std::string& button : question.buttons) addButton(button, 3 * LetterWidth);
    hasMark = question.ticked && !question.tickLabel.empty();
    if (hasMark) addButton(question.tickLabel, 4 * LetterWidth);

    // At least one character per line, or BreakLines would never come to an end.
    BreakLines(EnsureUtf8(question.text), size_t(std::max((maximumWidth - 2 * Margin) / LetterWidth, 1)));
    int widest = 0;
    for (const std::string& line : lines) widest = std::max(widest, CountCharacters(line) * LetterWidth);
    // Makes up for the gap added after the last button: two of 80 need 168.
    int row = -gap;
    for (size_t i = 0; i < question.buttons.size(); ++i) row += buttons[i].width + gap;
    width = std::min(std::max(widest, row) + 2 * Margin, maximumWidth);

    PlaceButtons(0);
    const int rows = buttons.empty() ? 0 : std::ranges::max(buttons, {}, &Button::y).y + buttonHeight;
    // The margins lie above, below and between text and buttons. A height of 480 with one row
    // leaves (480 - 48 - 28) / 18 = 22 lines.
    const auto most = size_t(std::max((maximumHeight - 3 * Margin - rows) / LineHeight, 1));
    if (lines.size() > most) {
        lines.resize(most);
        lines.back() = "...";
    }
    const int textHeight = int(lines.size()) * LineHeight;
    PlaceButtons(2 * Margin + textHeight);
    height = 3 * Margin + textHeight + rows;
}

void DialogLayout::BreakLines(std::string_view text, size_t longest) {
    while (text.ends_with('\n')) text.remove_suffix(1);
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        size_t end = FindEnd(line, longest);
        if (end < line.size()) {
            // Looks at position end too, so a word that just fits stays whole. With 8 characters,
            // "hello world" breaks after "hello"; a word without a usable blank is cut.
            const size_t blank = line.rfind(' ', end);
            if (blank != std::string_view::npos && blank > 0) end = blank;
        }
        lines.emplace_back(line.substr(0, end));
        // Swallows just one separator, so empty lines within the text survive.
        const bool isAtSeparator = end < text.size() && (text[end] == '\n' || text[end] == ' ');
        text.remove_prefix(end + (isAtSeparator ? 1 : 0));
    }
}

// The mark has a row of its own above the others.
void DialogLayout::PlaceButtons(int top) {
    auto last = buttons.end();
    if (hasMark) {
        --last;
        last->x = Margin;
        last->y = top;
        top += buttonHeight + gap;
    }
    for (auto first = buttons.begin(); first != last; top += buttonHeight + gap) {
        int row = first->width;
        auto next = first + 1;
        // The first button is taken even if it is too wide. At a width of 300, three buttons of 80
        // make a row of 256 and begin at 22, 110 and 198; a fourth goes below.
        for (; next != last && row + gap + next->width <= width - 2 * Margin; ++next) row += gap + next->width;
        for (int x = (width - row) / 2; first != next; ++first) {
            first->x = x;
            first->y = top;
            x += first->width + gap;
        }
    }
}

}  // namespace platform
