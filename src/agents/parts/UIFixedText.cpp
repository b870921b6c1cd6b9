/*
 * Shows a text that is set from outside and lets a quoted one be replaced by a reply. SetText
 * filters the text, looks up the reply, parses the markup and draws from the first page on.
 */
#include "agents/parts/UIFixedText.h"

#include "agents/parts/PhraseList.h"
#include "common/FileNames.h"
#include "display/engine/DisplayEngine.h"
#include "persistence/PersistentObjectFactory.h"

namespace {

const RegisterPersistent<UIFixedText> registration("UIFixedText");

constexpr int32_t kind = CompoundPart::AnyPart | CompoundPart::TakesMessages | CompoundPart::TextPart;

// Some replies do something instead.
std::string ObeyReply(std::string reply) {
    // Two replies switch the screen effect on or off, and a fixed sentence is shown in their
    // place.
    const bool switchesOn = reply == "###";
    if (!switchesOn && reply != "***") return reply;
    GetDisplayEngine().SetScreenEffect(switchesOn);
    return "It isn't!";
}

}  // namespace

UIFixedText::UIFixedText() : UITextPart(kind) {}

UIFixedText::UIFixedText(const FilePath& gallery, int32_t firstImage, Vector2 offset, int32_t relativePlane,
                         const std::string& fontName, const TextColour& colour)
    : UITextPart(kind, gallery, firstImage, offset, relativePlane, fontName, colour) {}

void UIFixedText::SetText(std::string text) {
    FilterDisplayText(text);
    if (text.starts_with('"') && text.ends_with('"')) {
        // A lone quote both starts and ends the text, hence the check of the size. Four characters
        // such as "hi" give the two between the quotes. Without a reply the text stays as it is,
        // quotes included.
        const std::string question = text.size() > 2 ? text.substr(1, text.size() - 2) : std::string();
        if (auto reply = FindReply(question)) text = ObeyReply(std::move(*reply));
    }
    ParseMarkup(text);
    currentPage = 0;
    Redraw();
}
