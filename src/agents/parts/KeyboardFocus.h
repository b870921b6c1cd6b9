#pragma once

#include <cstdint>
#include <utility>

// What can take the keys that the user types. At most one has the focus.
class TranslatedCharTarget {
  public:
    TranslatedCharTarget() = default;
    TranslatedCharTarget(const TranslatedCharTarget&) = delete;
    TranslatedCharTarget& operator=(const TranslatedCharTarget&) = delete;
    virtual ~TranslatedCharTarget() {
        if (focus == this) focus = nullptr;
    }

    static TranslatedCharTarget* GetFocus() { return focus; }
    // Null takes the focus from whoever has it. Who has it already loses it first and gains it again.
    static void SetFocus(TranslatedCharTarget* target) {
        TranslatedCharTarget* const previous = std::exchange(focus, target);
        if (previous) previous->OnLoseFocus();
        if (target) target->OnGainFocus();
    }

    // Both tell whether the key was of any use. Keys are told as IdentifyKey does: those of signs have no other's
    // number.
    virtual bool OnTranslatedChar(int32_t) { return false; }
    virtual bool OnKeyDown(int32_t) { return false; }
    // Do letters that scroll the view go on doing that? Otherwise they are typed.
    virtual bool LetterScrollKeysScroll() const { return true; }

  protected:
    virtual void OnLoseFocus() {}
    virtual void OnGainFocus() {}

  private:
    static inline TranslatedCharTarget* focus = nullptr;
};
