/*
 * Lets the user type into a text, with a blinking cursor while the part has the focus. Keys and
 * characters change displayText and cursorPosition, and their results go through ShowChange, which
 * redraws and places the cursor only if something has changed. The layout is shared: Insert tries
 * it out, the cursor methods look up lines in it, and so it has to fit the text whenever they run.
 * The cursor image exists only with the focus, and everything else copes without it.
 */
#include "agents/parts/UIText.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "agents/kinds/CompoundAgent.h"
#include "agents/kinds/PointerAgent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "app/input/InputQueue.h"
#include "app/input/KeyCodes.h"
#include "app/input/KeyState.h"
#include "common/Exceptions.h"
#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "common/Numbers.h"
#include "display/entity/ClonedEntityImage.h"
#include "display/images/Bitmap.h"
#include "display/scene/Sprite.h"
#include "persistence/FilePath.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "platform/TextEncoding.h"
#include "world/World.h"

namespace {

const RegisterPersistent<UIText> registration("UIText");

constexpr int32_t kind =
    CompoundPart::AnyPart | CompoundPart::TakesMessages | CompoundPart::TextPart | CompoundPart::TextEntry;

// What the user means to copy: the text that the pointer is on, wherever that is.
const UITextPart* FindTextUnderPointer() {
    const PointerAgent* const pointer = GetAgentManager().GetPointer().Get<PointerAgent>();
    if (!pointer) return nullptr;
    // Goes from the agent under the pointer to the part at that spot, and gives null when one of
    // them is missing or the part holds no text.
    const AgentHandle found = pointer->FindAgentUnderHotspot();
    if (!found.IsCompoundAgent()) return nullptr;
    const CompoundAgent& agent = found.AsCompoundAgent();
    const CompoundPart* const part = agent.GetPart(agent.GetPartAt(pointer->GetHotspotFor(agent)));
    return part && (part->flags & CompoundPart::TextPart) ? dynamic_cast<const UITextPart*>(part) : nullptr;
}

// As if it were typed. No page holds more than the most: the rest of a book would only be refused letter by letter.
void PasteText() {
    constexpr int32_t tabWidth = 4;
    constexpr size_t most = 20'000;
    // The limit counts characters before tabs grow into spaces.
    for (const char character : platform::GetClipboardText().substr(0, most)) {
        // By way of the unsigned type, characters above 127 keep positive codes; negative ones
        // would fail the test against the space below.
        const auto code = int32_t(uint8_t(character));
        if (character == '\t')
            for (int32_t i = 0; i < tabWidth; ++i) theInputQueue.PostTranslatedChar(' ');
        else if (code >= ' ' || character == '\n')
            theInputQueue.PostTranslatedChar(code);
    }
}

// Where a point of an image is drawn, both counted from the image's top left corner.
Vector2 FindDrawnPoint(const Sprite& sprite, Vector2 point) {
    const Size image = {sprite.GetWidth(), sprite.GetHeight()};
    if (image.width < 1 || image.height < 1) return point;
    // Mirroring comes before stretching and turning. In an image 100 wide, 10 becomes 90; drawn
    // 200 wide, that is 40 * 2 = 80 right of the centre at 50, so 130.
    if (sprite.look.mirror) point.x = float(image.width) - point.x;
    if (sprite.look.flip) point.y = float(image.height) - point.y;
    const DrawOptions& options = sprite.look;
    const Vector2 centre = {float(image.width) / 2, float(image.height) / 2};
    const Vector2 drawn = options.GetDrawnSize(image);
    const Vector2 shift = options.GetPivotShift(image);
    const float x = (point.x - centre.x) * drawn.x / float(image.width);
    const float y = (point.y - centre.y) * drawn.y / float(image.height);
    const float angle = float(options.GetAngle()) * float(M_PI) / 180;
    const float cosine = std::cos(angle);
    const float sine = std::sin(angle);
    // As y grows downwards, a positive angle turns clockwise.
    return {centre.x + x * cosine - y * sine + shift.x, centre.y + x * sine + y * cosine + shift.y};
}

}  // namespace

UIText::UIText() : UITextPart(kind) {}

UIText::UIText(const FilePath& gallery, int32_t firstImage, Vector2 offset, int32_t relativePlane, int32_t messageId,
               const std::string& fontName, const TextColour& colour)
    : UITextPart(kind, gallery, firstImage, offset, relativePlane, fontName, colour), messageId(messageId) {}

UIText::~UIText() = default;

// --- Archives ---

bool UIText::Write(QuillarksArchive& archive) const {
    UITextPart::Write(archive);
    archive.Write(messageId);
    archive.WriteObject(cursorImage);
    archive.Write(cursorPosition);
    archive.Write(GetFocus() == this);
    return true;
}

bool UIText::Read(QuillarksArchive& archive) {
    if (!UITextPart::Read(archive)) return false;
    archive.Read(messageId);
    archive.SkipObject<EntityImage>();  // the cursor: the focus brings a new one
    // Older archives have no position. It is clamped to the text that the base has read before, as
    // the cursor may stand at most behind the last character.
    if (archive.GetVersion() >= Since::CursorPosition)
        cursorPosition = std::clamp(archive.Get<int32_t>(), 0, int32_t(displayText.size()));
    // Comes last, so that the text and the position are there when the focus arrives.
    if (archive.Get<bool>()) SetFocus(this);
    return true;
}

// --- As a part ---

void UIText::SetText(std::string text) {
    FilterDisplayText(text);
    ParseMarkup(text);
    currentPage = 0;
    // Has to follow ParseMarkup, since the position counts in the displayed text and not in the
    // one with markup.
    cursorPosition = int32_t(displayText.size());
    ShowChange(true);
}

UIText::FrontImages UIText::GetFrontImages() const {
    return {GetSurfaceImage(), cursorImage.get()};
}

void UIText::FollowAgent(Vector2 agentPosition) {
    UITextPart::FollowAgent(agentPosition);
    PlaceCursor();
}

void UIText::FollowPlane(int32_t mainPlane) {
    UITextPart::FollowPlane(mainPlane);
    // One above what the base gives, as in OnGainFocus, to keep the cursor in front of the
    // surface.
    if (cursorImage) cursorImage->SetPlane(WrappingAdd(cursorImage->GetPlane(), 1));
}

void UIText::Animate() {
    if (cursorImage) cursorImage->StepAnimation();
    UITextPart::Animate();
}

// Whoever does something else than typing on may find room again.
void UIText::Redraw() {
    // Deleting, moving the cursor and pasting all come through here by ShowChange. A refused
    // letter does not, so the mark that Insert sets outlasts it.
    fullFormat.reset();
    UITextPart::Redraw();
}

void UIText::OnImageChanged() {
    UITextPart::OnImageChanged();
    GiveCursorItsLook();
    PlaceCursor();
}

void UIText::HandleMessage(const Message& message) {
    if (message.messageNumber != ScriptEvent::UIMouseDown) return;
    // Only an integer other than 0 is turned away; a parameter of another kind passes.
    if (message.param1.IsInteger() && message.param1.GetInteger() != 0) return;
    const std::optional<OwnPoint> place = FindPointer(message.from.GetAgent());
    if (!place) return;
    const Rect area = GetImageArea();
    const Point pixel = {RoundToInteger(place->x), RoundToInteger(place->y)};
    // Here the right and bottom edges lie outside.
    if (pixel.x >= area.left && pixel.x < area.right && pixel.y >= area.top && pixel.y < area.bottom) SetFocus(this);
}

// --- Keys ---

bool UIText::OnTranslatedChar(int32_t code) {
    if (code >= ' ' && code <= UINT8_MAX) return ShowChange(Insert(char(code)));
    // At the start of the text DeleteAt refuses -1, and the cursor is then not moved either.
    if (code == BackspaceKey) return ShowChange(DeleteAt(cursorPosition - 1) && MoveCursor(cursorPosition - 1));
    if (code == EnterKey) return ShowChange(PressReturn());
    // Out of the clipboard.
    if (code == '\n') return ShowChange(messageId == BreakLine && Insert('\n'));
    return false;
}

bool UIText::PressReturn() {
    // messageId decides: a line break in the text, nothing at all, or a message from the agent to
    // itself.
    if (messageId == BreakLine) return Insert('\n');
    if (messageId <= DoNothing || !agent) return false;
    theWorld->WriteMessage(agent->GetSelfHandle(), agent->GetSelfHandle(), messageId, ZELKVar(0), ZELKVar(0));
    return true;
}

bool UIText::OnKeyDown(int32_t key) {
    switch (key) {
        case LeftKey:
            return ShowChange(MoveCursor(cursorPosition - 1));
        case RightKey:
            return ShowChange(MoveCursor(cursorPosition + 1));
        case UpKey:
            MoveCursorUp();
            return ShowChange(true);
        case DownKey:
            MoveCursorDown();
            return ShowChange(true);
        case DeleteKey:
            // The cursor stays where it is, and the following characters move up to it.
            return ShowChange(DeleteAt(cursorPosition));
        case 'C':
            if (IsControlDown() && !IsShiftDown()) {
                // The text under the pointer goes before the one with the focus. Copying changes
                // nothing here, so the key returns false.
                const UITextPart* const pointedAt = FindTextUnderPointer();
                platform::SetClipboardText((pointedAt ? pointedAt : this)->GetText());
            }
            return false;
        case 'V':
            if (!IsControlDown()) return false;
            // The characters are only queued and arrive later through OnTranslatedChar. Redrawing
            // now also clears the mark of a full page, so they are tried afresh.
            PasteText();
            return ShowChange(true);
        default:
            return false;
    }
}

bool UIText::LetterScrollKeysScroll() const {
    constexpr int32_t outOfTheWay = -10001;
    return displayText.empty() && image && image->position.x <= outOfTheWay;
}

// What is typed stays on one page. Where a letter found no room, a narrower one after it would only make another word.
bool UIText::Insert(char character) {
    // An empty fullFormat equals no format. Once a letter was refused, all further input is turned
    // away without a new layout until a redraw or another format.
    if (fullFormat == format || (character != '\n' && !IsDrawable(character))) return false;
    const size_t place = std::min(size_t(cursorPosition), displayText.size());
    displayText.insert(place, 1, character);
    // The character is put in on trial. If the text no longer makes exactly one page, it is taken
    // out, and the layout is made anew to fit the text that remains.
    if (CountPages() != 1) {
        displayText.erase(place, 1);
        LayOut();
        // A refused line break says nothing about letters, which may still fit into the last line,
        // so it sets no mark.
        if (character != '\n') fullFormat = format;
        return false;
    }
    cursorPosition = int32_t(place) + 1;
    return true;
}

bool UIText::DeleteAt(int32_t position) {
    if (position < 0 || position >= int32_t(displayText.size())) return false;
    displayText.erase(size_t(position), 1);
    return true;
}

bool UIText::MoveCursor(int32_t position) {
    // The size itself is allowed: that is the place behind the last character, where typing goes
    // on.
    if (position < 0 || position > int32_t(displayText.size())) return false;
    cursorPosition = position;
    return true;
}

void UIText::MoveCursorUp() {
    const int32_t line = FindCursorLine();
    // Goes to the start of the line above, not to the same column; from the first line it goes to
    // the start of the text.
    cursorPosition = line < 1 ? 0 : layout.lines[size_t(line) - 1].start;
}

void UIText::MoveCursorDown() {
    const size_t next = size_t(FindCursorLine()) + 1;
    // From the last line it goes to the end of the text.
    cursorPosition = next < layout.lines.size() ? layout.lines[next].start : int32_t(displayText.size());
}

int32_t UIText::FindCursorLine() const {
    if (layout.pages.empty()) return 0;
    const TextPage& page = layout.pages.front();
    for (int32_t i = page.firstLine; i < page.endLine; ++i) {
        const TextLine& line = layout.lines[size_t(i)];
        // The end counts as part of the line, and the first match wins. With lines from 0 to 5 and
        // from 6 to 11, position 5 is in the first and 6 in the second.
        if (line.start <= cursorPosition && cursorPosition <= line.end) return i;
    }
    // A position that no line holds, such as one behind spaces that were left out at the end,
    // falls to the last line of the page.
    return std::max(page.endLine - 1, 0);
}

bool UIText::ShowChange(bool hasChanged) {
    if (!hasChanged) return false;
    // Redrawing goes first, because PlaceCursor reads the layout and the surface.
    Redraw();
    PlaceCursor();
    return true;
}

// --- Focus and cursor ---

void UIText::OnLoseFocus() {
    Redraw();
    cursorImage.reset();
}

void UIText::OnGainFocus() {
    Redraw();
    // Stays empty when there is no surface or image, or when loading fails; typing works all the
    // same.
    cursorImage.reset();
    const EntityImage* const surface = GetSurfaceImage();
    if (!surface || !image) return;
    try {
        cursorImage = std::make_unique<EntityImage>(FilePath("cursor.s16", ImagesDirectory), 0,
                                                    WrappingAdd(surface->GetPlane(), 1), image->position, 0, 0);
    } catch (const BasicException& exception) {
        // One can type without it, too.
        FlightRecorder::Log(FlightRecorder::Error, "No cursor for texts: %s", exception.what());
        return;
    }
    constexpr std::array<uint8_t, 13> blinking = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, EntityImage::LoopMarker};
    cursorImage->SetAnimation(blinking.data(), blinking.size());
    cursorImage->TakeLook(*image);
    if (!image->linked) cursorImage->Unlink();
    GiveCursorItsLook();
    PlaceCursor();
}

// That of the part, but that it is stretched as the part is, and turns about its own centre.
void UIText::GiveCursorItsLook() {
    if (!cursorImage || !image) return;
    Look look = image->GetLook();
    // The turn about the part's pivot is already in the place that PlaceCursor works out, so it
    // must not be applied twice.
    look.pivoted = false;
    const Size size = {image->sprite->GetWidth(), image->sprite->GetHeight()};
    // An image without width or height would make the stretch divide by zero.
    look.sized = look.sized && size.width > 0 && size.height > 0;
    if (look.sized) {
        const auto stretch = [](int32_t own, int32_t target, int32_t original) {
            return TruncateToInteger(float(own) * (float(target) / float(original)));
        };
        // A part 100 wide and drawn 200 wide makes a cursor of 3 pixels 6 wide.
        look.targetWidth = stretch(cursorImage->imageSize.width, look.targetWidth, size.width);
        look.targetHeight = stretch(cursorImage->imageSize.height, look.targetHeight, size.height);
    }
    cursorImage->SetLook(look);
}

void UIText::PlaceCursor() {
    // A layout has at least one line, so the lookup below holds for an empty text too.
    if (!cursorImage || !GetSurface()) return;
    const TextLine& line = layout.lines[size_t(FindCursorLine())];
    Point place = GetLinePlace(line);
    // A little before the character; behind a line that its spaces have left, a little farther.
    place.x = WrappingAdd(place.x, cursorPosition > line.end ? 1 : -2);
    // Adds the widths from the start of the line: behind two characters of 6 pixels each, the
    // cursor stands at 12 - 2 = 10 from the line's place. Spaces behind the line's end count as
    // well.
    for (int32_t i = line.start; i < cursorPosition; ++i)
        place.x = WrappingAdd(place.x, glyphs.GetWidth(displayText[size_t(i)]));
    // It turns and grows about its own centre: that is what has to lie in the right place.
    const Vector2 half = {float(cursorImage->imageSize.width) / 2, float(cursorImage->imageSize.height) / 2};
    // Half the size is added to reach the centre and taken off again for the corner. If the image
    // is 100 wide and drawn 200 wide, a centre at 60 moves to 50 + 10 * 2 = 70.
    const Vector2 drawn =
        FindDrawnPoint(*GetSurfaceImage()->sprite, Vector2{float(place.x), float(place.y)} + half) - half;
    const Point corner = GetSurfaceImage()->position;
    cursorImage->SetPosition(
        {WrappingAdd(corner.x, RoundToInteger(drawn.x)), WrappingAdd(corner.y, RoundToInteger(drawn.y))});
}
