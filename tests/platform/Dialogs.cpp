#include "platform/Dialogs.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(Dialogs, AnswerThemselvesWhenNobodyIsThere) {
    ASSERT_FALSE(SomebodyCanAnswer());
    Question question{"Script error", "Agent 7 has failed", {"Stop", "Go on"}};
    question.unattendedButton = 1;
    testing::internal::CaptureStderr();
    EXPECT_EQ(Ask(question), 1);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Script error\nAgent 7 has failed\n");
}
