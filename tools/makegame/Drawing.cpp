#include "tools/makegame/Drawing.h"

#include "tools/makegame/DrawingReader.h"

namespace {

class GalleryReader : DrawingReader {
  public:
    using DrawingReader::DrawingReader;

    Drawing Read() {
        ReadLines();
        if (drawing.name.empty() || drawing.width <= 0 || drawing.height <= 0 || drawing.frames.empty())
            Fail("a gallery needs a name, a size and a frame");
        return std::move(drawing);
    }

  private:
    bool ReadHeading(const std::string& word) override {
        if (word == "gallery") {
            drawing.name = Take();
            drawing.format = Take();
        } else if (word == "size") {
            drawing.width = int(TakeNumber());
            drawing.height = int(TakeNumber());
        } else if (word == "frame") {
            Shapes frame;
            if (IsNext("like")) {
                const size_t number = size_t(TakeNumber());
                if (number >= drawing.frames.size()) Fail("there is no such frame yet");
                frame = drawing.frames[number];
            }
            drawing.frames.push_back(std::move(frame));
            shapes = &drawing.frames.back();
        } else {
            return false;
        }
        return true;
    }

    Drawing drawing;
};

}  // namespace

Drawing ReadDrawing(const std::filesystem::path& file) {
    return GalleryReader(file).Read();
}
