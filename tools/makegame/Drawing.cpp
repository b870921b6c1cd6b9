/*
 * Turns the text of one gallery into a Drawing. The base class splits the text into words and
 * offers the first word of each line to ReadHeading, which handles gallery, size and frame and
 * returns false for the rest, so that the base class reads those as lines about shapes. Both sides
 * share the shapes pointer: a frame line aims it at the new frame, and the shape lines below fill
 * that frame.
 */
#include "tools/makegame/Drawing.h"

#include <algorithm>
#include <string_view>

#include "tools/makegame/DrawingReader.h"

namespace {

class GalleryReader : DrawingReader {
  public:
    using DrawingReader::DrawingReader;

    Drawing Read() {
        ReadLines();
        if (drawing.name.empty() || drawing.frames.empty()) Fail("a gallery needs a name, a size and a frame");
        // A member is not moved on return unless told so. The reader has lost its drawing
        // afterwards, so Read serves once.
        return std::move(drawing);
    }

  private:
    bool ReadHeading(const std::string& word) override {
        if (word == "gallery") {
            const std::string name = Take();
            if (!drawing.name.empty() && name != drawing.name)
                Fail("each gallery has a file of its own, and this one has \"" + drawing.name + "\"");
            drawing.name = name;
            drawing.format = Take();
            constexpr std::string_view formats[] = {"s16", "c16", "s32", "blk", "bmp"};
            if (std::ranges::find(formats, drawing.format) == std::end(formats))
                Fail("\"" + drawing.format +
                     "\" is no format: s16, c16 and s32 are for agents, blk and bmp for backgrounds");
        } else if (word == "size") {
            width = TakeWholeNumber(1, LongestSide);
            height = TakeWholeNumber(1, LongestSide);
        } else if (word == "frame") {
            // A frame copies the size that holds at this moment, so a later size line changes only
            // the frames after it.
            if (drawing.name.empty() || width == 0) Fail("a frame needs a gallery and a size before it");
            CheckBackground();
            Drawing::Frame frame{width, height, {}};
            if (IsNext("like")) {
                if (drawing.frames.empty()) Fail("there is no frame yet that it could be like");
                frame.shapes = drawing.frames[size_t(TakeWholeNumber(0, int(drawing.frames.size()) - 1))].shapes;
            }
            drawing.frames.push_back(std::move(frame));
            // push_back may move all frames to other memory, so the pointer is set anew after each
            // one.
            shapes = &drawing.frames.back().shapes;
        } else {
            return false;
        }
        return true;
    }

    void CheckBackground() const {
        if (!drawing.IsBackground()) return;
        constexpr int tile = 128;
        if (drawing.format == "blk" && (width % tile != 0 || height % tile != 0))
            Fail("the sides of a blk background must be multiples of 128, and " + std::to_string(width) + " x " +
                 std::to_string(height) + " are not");
    }

    static constexpr int LongestSide = 65535;
    Drawing drawing;
    int width = 0;
    int height = 0;
};

}  // namespace

Drawing ReadDrawing(const std::filesystem::path& file) {
    return GalleryReader(file).Read();
}
