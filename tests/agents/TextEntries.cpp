/*
 * Checks how an editable text part takes characters, keys, clicks and the clipboard, and where it
 * puts its cursor. The fixture puts one entry on a panel and gives it the focus; its letters are 6
 * x 10 on a surface of 60 x 40, so that places can be worked out by hand. Input goes into the
 * global queue, a tick of the app handles it, and the tests then read the text, the pixels and the
 * position of the cursor image. Focus, queue and keyboard table outlive a single call, so the
 * order of the steps in a test matters.
 */
#include <SDL3/SDL.h>

#include <gmock/gmock.h>

#include "agents/parts/UIText.h"
#include "app/App.h"
#include "app/input/InputQueue.h"
#include "app/input/KeyCodes.h"
#include "platform/TextEncoding.h"
#include "tests/agents/PartTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class TextEntries : public PartTest {
  protected:
    TextEntries() {
        SDL_Init(SDL_INIT_VIDEO);
        // Without margins the first letter starts at the corner of the surface, which the expected
        // positions below count on.
        entry.format = {0, 0, 0, 0, 0, 0, 0};
        Install(1000, "testnote 1", {2, 3, 5});
        TranslatedCharTarget::SetFocus(&entry);
    }
    // Held keys and queued input are global, so they are reset here, the keys before SDL is shut
    // down.
    ~TextEntries() override {
        Hold(SDL_SCANCODE_LCTRL, false);
        Hold(SDL_SCANCODE_LSHIFT, false);
        theInputQueue.Clear();
        SDL_Quit();
    }
    // The message number decides what Return does: BreakLine adds a line, DoNothing refuses the
    // key, and a number such as 1000 is sent as a message.
    std::unique_ptr<UIText> Make(int32_t messageId) const {
        return std::make_unique<UIText>(paper, 0, Vector2(), 1, messageId, "letters");
    }
    // SDL has no way to press a key, but it reads them from this table.
    static void Hold(SDL_Scancode key, bool isHeld) { const_cast<bool*>(SDL_GetKeyboardState(nullptr))[key] = isHeld; }
    // All characters are queued before the one tick, so the entry gets the whole string in a
    // single tick. The cast keeps characters above 127 from becoming negative.
    void Type(const std::string& typed) {
        for (const char character : typed) theInputQueue.PostTranslatedChar(uint8_t(character));
        Tick();
    }
    void Press(int32_t key) {
        theInputQueue.PostKeyDown(key);
        Tick();
    }
    // Clearing after the tick keeps input of one step from reaching the next.
    void Tick() {
        app.RunTick();
        theInputQueue.Clear();
    }
    // Needs an entry with the focus, as there is no cursor image to read without it.
    Point GetCursor() const { return entry.GetCursorImage()->position; }

    App app;
    UIText& entry = Add(1, Make(UIText::BreakLine));
};

}  // namespace

// From a stranger: something else refers to the cursor that the entry lets go.
TEST_F(TextEntries, LeaveTheirStoredCursorToTheArchive) {
    // The entry is written on its own, cut off from its agent, and gets it back once the writer is
    // closed.
    entry.agent = nullptr;
    std::stringstream stream;
    QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
    writer.WriteObject(&entry);
    // A second reference to the same image, after the entry itself. The reader has to ask for the
    // two in this order.
    writer.WriteObject(entry.GetCursorImage());
    writer.Close();
    entry.agent = &panel;
    const Point place = GetCursor();
    QuillarksArchive reader(stream);
    std::unique_ptr<UIText> copy;
    EntityImage* cursor;
    reader.ReadObject(copy);
    reader.ReadObject(cursor);
    ASSERT_TRUE(cursor);
    EXPECT_EQ(cursor->position, place);
}

TEST_F(TextEntries, ShowWhatIsTyped) {
    Type("ac");
    EXPECT_EQ(entry.GetText(), "ac");
    EXPECT_EQ(GetPixel(entry, 6, 0), 'c');
    // Two letters take 12 pixels and the cursor of 2 ends there: 100 + 12 - 2 = 110.
    EXPECT_EQ(GetCursor(), (Point{110, 100}));
    Press(LeftKey);
    Type("b");
    EXPECT_EQ(entry.GetText(), "abc");
    // With 0 as second argument these are no editing keys: the cursor stays behind "ab" and the
    // "c" is not deleted.
    theInputQueue.PostKeyDown(DeleteKey, 0);
    theInputQueue.PostKeyDown(RightKey, 0);
    Tick();
    EXPECT_EQ(GetCursor(), (Point{110, 100})) << "the keys of signs that have these numbers for scripts";
    Press(DeleteKey);
    // The first press has removed the "c"; this one finds nothing behind the cursor. Likewise two
    // of the four backspaces have nothing left to remove.
    Press(DeleteKey);
    Type("\b\b\b\b");
    EXPECT_EQ(entry.GetText(), "");
    Type("ab\rcd");
    EXPECT_EQ(entry.GetText(), "ab\ncd");
    EXPECT_EQ(GetCursor(), (Point{110, 110}));
    // Up goes to the start of the line above, 100 + 0 - 2 = 98. On the last line, Down goes to the
    // end of the text instead.
    Press(UpKey);
    EXPECT_EQ(GetCursor(), (Point{98, 100}));
    Press(DownKey);
    EXPECT_EQ(GetCursor(), (Point{98, 110}));
    Press(DownKey);
    EXPECT_EQ(GetCursor(), (Point{110, 110}));
    Press(RightKey);
    EXPECT_EQ(GetCursor(), (Point{110, 110}));

    // Three lines are a page, and there is never more than one.
    Type("\re\rf\rg\x03");
    EXPECT_EQ(entry.GetText(), "ab\ncd\nefg");
}

TEST_F(TextEntries, EndWhereALetterFindsNoRoom) {
    std::vector<SpriteImage> letters;
    for (char letter = ' '; letter <= 'm'; ++letter) {
        const uint16_t width = letter == 'i' ? 2 : 7;
        letters.push_back(MakePlainImage(width, std::vector<uint16_t>(size_t(width) * 10, 1)));
    }
    game.Write("Images/widths.s16", MakeSpriteFile(1, letters));
    UIText& line = Add(2, std::make_unique<UIText>(paper, 0, Vector2(), 1, UIText::DoNothing, "widths"));
    line.format = entry.format;
    TranslatedCharTarget::SetFocus(&line);

    // Eight are 56 wide, on three lines of 60.
    const std::string full(24, 'm');
    // The "i" would fit, as 56 + 2 is less than 60, but it follows an "m" that was refused.
    // Otherwise a word would lose letters from its middle.
    Type(full + "mi");
    EXPECT_EQ(line.GetText(), full);
    // Deleting a letter ends the refusal, so the "i" gets in.
    Type("\bi");
    EXPECT_EQ(line.GetText(), full.substr(1) + "i");

    // Whoever does something else in between has another letter in mind.
    const std::pair<const char*, std::function<void()>> others[] = {
        {"another place", [&] { Press(LeftKey); }},
        {"another line", [&] { Press(UpKey); }},
        {"another format", [&] { line.format.leftMargin = 1; }},
        {"another entry", [&] { TranslatedCharTarget::SetFocus(&entry), TranslatedCharTarget::SetFocus(&line); }},
        {"another text", [&] { line.SetText(full); }}};
    // Each round fills the entry, has an "m" refused and then does one other thing, after which
    // the "i" is taken. The second "mi" shows that refusing starts anew.
    for (const auto& [name, doOther] : others) {
        line.SetText(full);
        Type("mi");
        doOther();
        Type("i");
        EXPECT_EQ(line.GetText().size(), full.size() + 1) << name;
        Type("mi");
        EXPECT_EQ(line.GetText().size(), full.size() + 1) << name;
    }
}

TEST_F(TextEntries, SendAMessageForReturn) {
    Type("\r");
    theWorld->DeliverMessages();
    EXPECT_THAT(TakeNotes(), IsEmpty());
    UIText& sender = Add(2, Make(1000));
    // False tells the caller that the key was not used.
    EXPECT_FALSE(Make(UIText::DoNothing)->OnTranslatedChar(EnterKey));
    TranslatedCharTarget::SetFocus(&sender);
    // Return sends the message here and leaves no break in the text.
    Type("a\r");
    EXPECT_EQ(sender.GetText(), "a");
    EXPECT_THAT(TakeNotes(), ElementsAre(1));
}

// Ctrl+C takes the whole text. With Shift held as well it must leave the clipboard alone, or "ab"
// would be pasted. Pasting turns a tab into four spaces and "\r\n" into one break, and drops the
// control character.
TEST_F(TextEntries, CopyAndPaste) {
    entry.SetText("ab");
    Hold(SDL_SCANCODE_LCTRL, true);
    Press('C');
    EXPECT_EQ(platform::GetClipboardText(), "ab");
    platform::SetClipboardText("c\t\r\nd\x01");
    Hold(SDL_SCANCODE_LSHIFT, true);
    Press('C');
    // A quick user has let go of the keys before the tick comes.
    theInputQueue.PostKeyDown('V');
    Hold(SDL_SCANCODE_LCTRL, false);
    Tick();
    EXPECT_EQ(entry.GetText(), "abc    \nd");
}

TEST_F(TextEntries, HaveACursorWhileTheyHaveTheFocus) {
    UIText& other = Add(2, Make(0));
    TranslatedCharTarget::SetFocus(&other);
    EXPECT_EQ(entry.GetCursorImage(), nullptr);
    EXPECT_EQ(other.GetCursorImage()->GetPlane(), other.GetSurfaceImage()->GetPlane() + 1);
    // Removing a part that has the focus must leave no pointer to it behind.
    panel.RemovePart(2);
    EXPECT_EQ(TranslatedCharTarget::GetFocus(), nullptr);

    // The surface covers rows 100 to 139, so this is its last row and 140 is just below it.
    agent.MoveTo({100, 139});
    Click(handle, 1);
    EXPECT_EQ(TranslatedCharTarget::GetFocus(), nullptr);
    Click(handle);
    EXPECT_EQ(TranslatedCharTarget::GetFocus(), &entry);
    TranslatedCharTarget::SetFocus(nullptr);
    agent.MoveTo({100, 140});
    Click(handle);
    EXPECT_EQ(TranslatedCharTarget::GetFocus(), nullptr);
}

TEST_F(TextEntries, TurnTheCursorWithThePart) {
    entry.SetText("ab");
    Ask(made, "part 1 scle 2 1");
    // The surface is 60 x 40, and grows from its centre, as does the cursor of 2 x 10.
    EXPECT_EQ(GetCursor(), (Point{100 - 30 + 20 + 1, 100 - 20 + 5}));
    Ask(made, "part 1 scle 1 0 rota 180");
    EXPECT_EQ(GetCursor(), (Point{100 + 60 - 10 - 2, 100 + 40 - 10}));
    Ask(made, "part 1 rota 0");
    panel.SetMirrored(true);
    EXPECT_EQ(GetCursor(), (Point{100 + 60 - 10 - 2, 100}));
    EXPECT_TRUE(entry.GetCursorImage()->sprite->look.mirror);
    // Setting the format does not move the cursor by itself; Redraw lays the text out again. The
    // line then starts at 40 - 10 = 30.
    entry.format.justification = TextFormat::Bottom;
    entry.Redraw();
    panel.MoveTo({0, 0});
    EXPECT_EQ(GetCursor(), (Point{60 - 10 - 2, 30}));
}

TEST_F(TextEntries, ComeBackWithTheFocus) {
    entry.SetText("a<tint 255>b");
    Type("c");
    // Reading the copy moves the focus to it, so the original loses its cursor.
    const std::unique_ptr<UIText> copy = Store(entry, QuillarksArchive::CurrentVersion);
    EXPECT_EQ(copy->GetText(), "abc");
    EXPECT_EQ(TranslatedCharTarget::GetFocus(), copy.get());
    EXPECT_TRUE(copy->GetCursorImage());
    EXPECT_EQ(entry.GetCursorImage(), nullptr);
    EXPECT_EQ(GetPixel(*copy, 6, 0), GetPixel(entry, 6, 0));
    EXPECT_NE(GetPixel(*copy, 6, 0), 'b');
    copy->OnTranslatedChar('d');
    EXPECT_EQ(copy->GetText(), "abcd");
}

// Only an entry that is both empty and far out of the way leaves these keys to scrolling; either
// text or a place in view keeps them.
TEST_F(TextEntries, LeaveScrollKeysAloneOutOfTheWay) {
    EXPECT_FALSE(entry.LetterScrollKeysScroll());
    panel.MoveTo({-10001, 0});
    EXPECT_TRUE(entry.LetterScrollKeysScroll());
    entry.SetText("a");
    EXPECT_FALSE(entry.LetterScrollKeysScroll());
}
