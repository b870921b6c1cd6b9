/*
 * Tests graphs by looking for the topmost coloured pixel in their columns. A new value enters at
 * the right and pushes the earlier ones left; the surface is drawn again when the last line gets
 * its value.
 */
#include <gmock/gmock.h>

#include "agents/parts/UIGraph.h"
#include "tests/agents/PartTest.h"

using testing::ElementsAre;

namespace {

class Graphs : public PartTest {
  protected:
    std::unique_ptr<UIGraph> Make(int32_t valueCount) const {
        return std::make_unique<UIGraph>(paper, 0, Vector2(), 1, valueCount);
    }
    // From the top; -1 for none.
    static int32_t FindTop(const UIGraph& graph, int32_t x) {
        for (int32_t y = 0; y < 40; ++y)
            if (GetPixel(graph, x, y) != 0) return y;
        return -1;
    }
    // Where its four values are.
    static std::vector<int32_t> FindTops(const UIGraph& graph) {
        // The four values are 15 pixels apart, the newest at 45.
        return {FindTop(graph, 0), FindTop(graph, 15), FindTop(graph, 30), FindTop(graph, 45)};
    }

    UIGraph& graph = Add(1, Make(4));
};

}  // namespace

TEST_F(Graphs, ScrollTheirValuesToTheLeft) {
    graph.AddLine(255, 0, 0, 0, 10);
    graph.AddValue(0, 5);
    // One value alone makes no line yet; the second joins 30 and 45.
    EXPECT_EQ(FindTop(graph, 45), -1);
    graph.AddValue(0, 5);
    EXPECT_EQ(FindTop(graph, 29), -1);
    EXPECT_EQ(FindTop(graph, 30), 20);
    EXPECT_EQ(FindTop(graph, 45), 20);
    EXPECT_EQ(FindTop(graph, 46), -1);
    for (const float value : {3, 4, 10}) graph.AddValue(0, value);
    // The range 0 to 10 fills 40 rows, so 3 lies at 40 - 3 * 4 = 28.
    EXPECT_THAT(FindTops(graph), ElementsAre(20, 28, 24, 0)) << "5, 3, 4 and 10";
}

TEST_F(Graphs, ShowAllLinesWithAValueForTheLastOne) {
    graph.AddLine(255, 0, 0, 0, 10);
    graph.AddLine(0, 0, 255, 0, 10);
    for (int32_t i = 0; i < 2; ++i) graph.AddValue(0, 5);
    EXPECT_EQ(FindTop(graph, 30), 0) << "still the copy of the image";
    graph.AddValue(1, 5);
    EXPECT_EQ(FindTop(graph, 30), 20);
    // There are no such lines, and the values are ignored.
    graph.AddValue(2, 5);
    graph.AddValue(-1, 5);
}

TEST_F(Graphs, BearImpossibleNumbers) {
    for (const int32_t count : {0, -5}) {
        UIGraph& empty = Add(2, Make(count));
        empty.AddLine(255, 0, 0, 0, 10);
        for (int32_t i = 0; i < 2; ++i) empty.AddValue(0, 5);
        EXPECT_EQ(FindTop(empty, 0), 0) << "still the copy of the image";
        panel.RemovePart(2);
    }
    // A range from 7 to 7 has no height to divide by, and numbers like these do not fit into a
    // pixel row; it is enough that drawing gets through them.
    graph.AddLine(255, 0, 0, 7, 7);
    for (const float value : {7.0f, 8.0f, NAN, INFINITY, -1e30f}) graph.AddValue(0, value);
    graph.AddLine(255, 0, 0, 0, 1);
    for (const float value : {NAN, INFINITY, -INFINITY, 1e38f}) graph.AddValue(1, value);
}

TEST_F(Graphs, KeepTheirLinesInArchives) {
    graph.AddLine(80, 160, 240, -1, 9);
    for (const float value : {0, 1, 2, 3, 4}) graph.AddValue(0, value);
    const std::unique_ptr<UIGraph> copy = Store(graph, QuillarksArchive::CurrentVersion);
    EXPECT_EQ(copy->flags, 19);
    // The 0 has dropped out of the four. With the range starting at -1, a value of 1 lies two
    // tenths up: 40 - 8 = 32.
    EXPECT_THAT(FindTops(*copy), ElementsAre(32, 28, 24, 20)) << "1, 2, 3 and 4";
    EXPECT_EQ(GetPixel(*copy, 45, 20), GetPixel(graph, 45, 20));
    copy->AddValue(0, 9);
    EXPECT_THAT(FindTops(*copy), ElementsAre(28, 24, 20, 0));
}
