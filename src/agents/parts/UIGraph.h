#pragma once

#include <vector>

#include "agents/parts/UIPart.h"

// One line of a graph, with its last values in a ring.
struct GraphLine {
    void Write(QuillarksArchive& archive) const;
    void Read(QuillarksArchive& archive);

    uint8_t red = 0;
    uint8_t green = 0;
    uint8_t blue = 0;
    float minY = 0;  // the value at the bottom edge
    float maxY = 0;  // and that at the top
    std::vector<float> values{};
    int32_t nextIndex = 0;  // where the next value goes
    bool wrapped = false;   // the ring was full once
};

// Shows how values change: new ones come in on the right.
class UIGraph : public UIPart {
  public:
    // For an archive to fill.
    UIGraph();
    // Every line keeps so many values; a graph for less than one shows nothing. Throws when there is no such gallery.
    UIGraph(const FilePath& gallery, int32_t firstImage, Vector2 offset, int32_t relativePlane, int32_t valueCount);

    const char* GetClassName() const override { return "UIGraph"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // Lines are numbered from 0.
    void AddLine(uint8_t red, uint8_t green, uint8_t blue, float minY, float maxY);
    // Does nothing when there is no such line. A value for the last line shows those of all.
    void AddValue(int32_t line, float value);

  protected:
    void Redraw() override;

  private:
    void DrawLineOfValues(Bitmap& surface, const GraphLine& line) const;

    std::vector<GraphLine> lines;
    int32_t valueCount = 0;
};
