#include "tools/makegame/Drawing.h"

#include "tools/makegame/DrawingReader.h"

namespace {

class GalleryReader : DrawingReader {
  public:
    using DrawingReader::DrawingReader;

    Drawing Read() {
        ReadLines();
        if (drawing.name.empty() || drawing.frames.empty()) Fail("a gallery needs a name, a size and a frame");
        return std::move(drawing);
    }

  private:
    bool ReadHeading(const std::string& word) override {
        if (word == "gallery") {
            drawing.name = Take();
            drawing.format = Take();
        } else if (word == "size") {
            width = int(TakeNumber());
            height = int(TakeNumber());
        } else if (word == "frame") {
            if (width <= 0 || height <= 0) Fail("a frame needs a size");
            Drawing::Frame frame{width, height, {}};
            if (IsNext("like")) {
                const size_t number = size_t(TakeNumber());
                if (number >= drawing.frames.size()) Fail("there is no such frame yet");
                frame.shapes = drawing.frames[number].shapes;
            }
            drawing.frames.push_back(std::move(frame));
            shapes = &drawing.frames.back().shapes;
        } else {
            return false;
        }
        return true;
    }

    Drawing drawing;
    int width = 0;
    int height = 0;
};

}  // namespace

Drawing ReadDrawing(const std::filesystem::path& file) {
    return GalleryReader(file).Read();
}
