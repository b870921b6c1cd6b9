/*
 * Treats the keyboard focus as one slot shared by the program: each target logs a plus when it
 * gains the focus and a minus when it loses it, so the log shows the order of the calls.
 */
#include "agents/parts/KeyboardFocus.h"

#include <gtest/gtest.h>

#include <string>

namespace {

class Entry : public TranslatedCharTarget {
  public:
    Entry(char name, std::string& log) : name(name), log(log) {}

  private:
    void OnGainFocus() override { log += std::string("+") + name; }
    void OnLoseFocus() override { log += std::string("-") + name; }

    char name;
    std::string& log;
};

TEST(KeyboardFocus, BelongsToOneTargetAtMost) {
    std::string log;
    {
        Entry a('a', log), b('b', log);
        TranslatedCharTarget::SetFocus(&a);
        TranslatedCharTarget::SetFocus(&b);
        TranslatedCharTarget::SetFocus(&b);
        EXPECT_EQ(log, "+a-a+b-b+b");
        {
            Entry c('c', log);
            TranslatedCharTarget::SetFocus(&c);
        }
        // c ended while it had the focus, so the slot is empty, and the log holds no "-c".
        EXPECT_EQ(TranslatedCharTarget::GetFocus(), nullptr);
        TranslatedCharTarget::SetFocus(&a);
        TranslatedCharTarget::SetFocus(nullptr);
        TranslatedCharTarget::SetFocus(&a);
    }
    EXPECT_EQ(TranslatedCharTarget::GetFocus(), nullptr);
    EXPECT_EQ(log, "+a-a+b-b+b-b+c+a-a+a");
}

}  // namespace
