#include "platform/Dialogs.h"

#include <gtest/gtest.h>

#include "platform/DialogLayout.h"

using namespace platform;

TEST(Dialogs, AnswerThemselvesWhenNobodyIsThere) {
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
        ASSERT_EQ(layout.buttons.size(), 6u);
        for (const auto& button : layout.buttons) {
            EXPECT_LE(button.x + button.width, width) << button.label;
            EXPECT_LE(button.y + button.height, height) << button.label;
            for (const auto& other : layout.buttons)
                EXPECT_TRUE(&other == &button || !button.Contains(float(other.x), float(other.y))) << button.label;
        }
    }
    const DialogLayout layout(question, 752, 552);
    EXPECT_EQ(layout.lines, (std::vector<std::string>{std::string(90, 'x'), std::string(90, 'x'), std::string(90, 'x'),
                                                      std::string(30, 'x'), "", "short", std::string(90, 'y')}));
    question.text = "caf\xE9";
    EXPECT_EQ(DialogLayout(question, 752, 552).lines, std::vector<std::string>{"caf\xC3\xA9"});
}
