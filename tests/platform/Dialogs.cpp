/*
 * Checks dialogs without a person or a window. The first test takes the path on which Ask answers
 * by itself, the second computes layouts for two window sizes, and the third draws letters into
 * memory and compares the pictures.
 */
#include "platform/Dialogs.h"

#include <gtest/gtest.h>
#include <SDL3/SDL.h>

#include <map>

#include "platform/DialogLayout.h"
#include "platform/DialogLetters.h"
#include "platform/TextEncoding.h"

using namespace platform;

TEST(Dialogs, AnswerThemselvesWhenNobodyIsThere) {
    // Has to hold, or Ask would wait for a click that does not come.
    ASSERT_FALSE(SomebodyCanAnswer());
    Question question{"Script error", "Agent 7 has failed", {"Stop", "Go on"}};
    question.unattendedButton = 1;
    testing::internal::CaptureStderr();
    EXPECT_EQ(Ask(question), 1);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Script error\nAgent 7 has failed\n");
}

TEST(Dialogs, FitTheWindowInWhichTheyStand) {
    bool ticked = false;
    Question question{"", std::string(300, 'x') + "\n\nshort " + std::string(90, 'y') + "\n", {}};
    for (const char* const label : {"Stop scripts", "Remove agent", "Freeze agent", "Ignore", "Pause world"})
        question.buttons.push_back(label);
    question.tickLabel = "Show me the agent";
    question.ticked = &ticked;
    for (const auto& [width, height] : {std::pair(752, 552), std::pair(320, 240)}) {
        const DialogLayout layout(question, width, height);
        EXPECT_LE(layout.width, width);
        EXPECT_LE(layout.height, height);
        for (const std::string& line : layout.lines)
            EXPECT_LE(DialogLayout::Margin + int(line.size()) * DialogLayout::LetterWidth, width);
        // Five buttons and the box to tick.
        ASSERT_EQ(layout.buttons.size(), 6u);
        for (const auto& button : layout.buttons) {
            EXPECT_LE(button.x + button.width, width) << button.label;
            EXPECT_LE(button.y + button.height, height) << button.label;
            // No button may cover the top left corner of another.
            for (const auto& other : layout.buttons)
                EXPECT_TRUE(&other == &button || !button.Contains(float(other.x), float(other.y))) << button.label;
        }
    }
    // At this width a line takes 90 letters: 300 break into three times 90 and 30. The word short
    // and the 90 letters after it would need 96 with the blank, so they part there and the blank
    // goes. The newline at the end adds no empty line.
    const DialogLayout layout(question, 752, 552);
    EXPECT_EQ(layout.lines, (std::vector<std::string>{std::string(90, 'x'), std::string(90, 'x'), std::string(90, 'x'),
                                                      std::string(30, 'x'), "", "short", std::string(90, 'y')}));
    question.text = "caf\xE9";
    EXPECT_EQ(DialogLayout(question, 752, 552).lines, std::vector<std::string>{"caf\xC3\xA9"});
}

// What a catalogue can hold, German and French words among it.
TEST(Dialogs, ShowAllLettersEachInItsOwnWay) {
    constexpr int width = DialogLayout::LetterWidth, height = DialogLayout::LetterHeight;
    SDL_Surface* const surface = SDL_CreateSurface(3 * width, 3 * height, SDL_PIXELFORMAT_RGBA32);
    SDL_Renderer* const renderer = SDL_CreateSoftwareRenderer(surface);
    ASSERT_TRUE(renderer) << SDL_GetError();
    const auto draw = [&](const std::string& letter) {
        SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255);
        SDL_RenderClear(renderer);
        SDL_SetRenderDrawColor(renderer, 255, 255, 255, 255);
        DrawLetters(renderer, 1, width, height, letter);
        SDL_RenderPresent(renderer);
        // The pixels contain zero bytes, so the length is given.
        return std::string(static_cast<const char*>(surface->pixels), size_t(surface->pitch) * size_t(surface->h));
    };
    // Both pictures are known from the start, so a letter that is drawn as nothing or as the sign
    // for unknown letters counts as a duplicate.
    std::map<std::string, std::string> known = {{draw(" "), "nothing"}, {draw("\xE4\xB8\xAD"), "an unknown letter"}};
    const std::string letters =
        "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz\x80\x84\x8A\x8C\x8E\x9A\x9C\x9E\x9F";
    std::string accented;
    // The counter is an int, since a char could not go past 0xFF and the loop would not end.
    for (int code = 0xC0; code <= 0xFF; ++code)
        if (code != 0xD7 && code != 0xF7) accented += char(code);  // times and divided by
    for (const char letter : letters + accented) {
        const std::string name = EnsureUtf8(std::string(1, letter));
        const auto [other, isNew] = known.emplace(draw(name), name);
        EXPECT_TRUE(isNew) << name << " looks like " << other->second;
    }
    SDL_DestroyRenderer(renderer);
    SDL_DestroySurface(surface);
}
