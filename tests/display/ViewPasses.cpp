/*
 * Checks which objects a handler draws, in which order and at which place. Marks add their name
 * and position to one shared list when they are drawn, and the engine adds its changes of scale,
 * so a whole pass can be compared as a sequence. DrawWorld shows what touches the view, by plane
 * and then by the order of adding; DrawFloating shows the layers above it, each at its own scale.
 * Later tests add wrapping metarooms, views inside views and the pointer, and one compares the
 * index with a plain search.
 */
#include "display/scene/ViewPasses.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <random>

#include "display/engine/DisplayEngine.h"
#include "display/scene/DrawableObject.h"
#include "tests/world/WorldTest.h"
#include "world/map/Map.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Notes each drawing with the place and the scale.
class Mark : public DrawableObject {
  public:
    explicit Mark(char name, const Rect& place = {0, 0, 10, 10}, int32_t markPlane = 0) : name(name) {
        bound = place;
        plane = markPlane;
    }
    // The name is a char and is put in front of the text of the number. The position has been set
    // by the pass just before and counts from the corner of its view.
    void Draw() override { drawn.push_back(name + std::to_string(position.x) + "," + std::to_string(position.y)); }

    const char name;
    // One list for all marks and for the engine, so that nested passes appear in their true order.
    // Whoever reads it has to empty it, or the entries would count for the next pass too.
    static inline std::vector<std::string> drawn;
};

class CameraPicture : public Mark {
  public:
    using Mark::Mark;
    void Draw() override {
        // Runs a whole pass of another handler while the outer one is still going through its
        // objects.
        if (other) other->DrawWorld();
        Mark::Draw();
    }
    bool IsCameraPicture() const override { return true; }
    DrawableObjectHandler* other = nullptr;
};

class ScalingEngine : public DisplayEngine {
  public:
    ScalingEngine() { layout.Fit({.size = {800, 600}, .pixels = {800, 600}, .fixedSize = {}}); }
    void SetInterfaceView(float scale, int32_t width, int32_t height) override {
        // Goes into the same list as the drawings, which shows between which of them the scale
        // changes. The scale is cut to a whole number.
        Mark::drawn.push_back("x" + std::to_string(int(scale)) + ":" + std::to_string(width) + "," +
                              std::to_string(height));
    }
};

class ViewPasses : public testing::Test {
  protected:
    ViewPasses() { handler.view = {0, 0, 100, 100}; }

    std::vector<std::string> DrawWorld() {
        handler.DrawWorld();
        return std::exchange(Mark::drawn, {});
    }
    // Only the names.
    std::string DrawNames() {
        std::string names;
        for (const std::string& entry : DrawWorld()) names += entry[0];
        return names;
    }

    DrawableObjectHandler handler;
};

TEST_F(ViewPasses, KeepTheOrderOfPlanesAndOfAdding) {
    Mark a('a', {0, 0, 10, 10}, 5), b('b', {0, 0, 300, 300}, 5), c('c', {0, 0, 10, 10}, -1), d('d', {0, 0, 5000, 9}, 0);
    for (Mark* const mark : {&a, &b, &c, &d}) handler.Add(*mark);
    // Plane -1 comes first, then 0. Both a and b have plane 5 and keep the order in which they
    // were added, whatever their size.
    EXPECT_EQ(DrawNames(), "cdab");

    // A second Add neither doubles the object nor moves it to the end of its plane.
    handler.Add(a);  // is there already
    // The order stays as it was when c was added. Removing it still has to work although the plane
    // no longer matches, and the next Add then sorts it by 9.
    c.plane = 9;     // tells nobody
    EXPECT_EQ(DrawNames(), "cdab");
    EXPECT_TRUE(handler.Remove(a));
    EXPECT_FALSE(handler.Remove(a));
    EXPECT_TRUE(handler.Remove(c));
    EXPECT_EQ(DrawNames(), "db");
    handler.Add(a);
    handler.Add(c);
    EXPECT_EQ(DrawNames(), "dbac");

    {
        Mark gone('x');
        handler.Add(gone);
        // A mark that goes out of scope takes itself out of the handler, so no explicit Remove
        // follows.
        EXPECT_EQ(DrawNames(), "dxbac");
    }
    EXPECT_EQ(DrawNames(), "dbac");
    // A frozen handler refuses to remove, yet DrawWorld goes on showing everything.
    handler.frozen = true;
    EXPECT_FALSE(handler.Remove(a));
    EXPECT_EQ(DrawNames(), "dbac");
}

TEST_F(ViewPasses, DrawWhatTouchesTheViewAtItsPlace) {
    handler.view = {-1000, 500, -900, 600};
    // The edges count as part of the view: l ends at -1000 where the view begins, and r begins at
    // -900 where it ends. The bottom of a is at 499, one short of 500. The width of h is
    // 4000000000, which does not fit into 32 bits with a sign.
    Mark left('l', {-1010, 510, -1000, 520}), right('r', {-900, 510, -880, 520}), above('a', {-950, 400, -940, 499}),
        huge('h', {-2000000000, -2000000000, 2000000000, 2000000000});
    for (Mark* const mark : {&left, &right, &above, &huge}) handler.Add(*mark);
    EXPECT_THAT(DrawWorld(), ElementsAre("l-10,10", "r100,10", "h-1999999000,-2000000500"));
    // Moving across the edge is enough to appear or vanish. The order remains that of adding, so a
    // now comes between r and h.
    above.SetBound({-950, 400, -940, 501});
    left.SetBound({-1011, 510, -1001, 520});
    EXPECT_THAT(DrawWorld(), ElementsAre("r100,10", "a50,-100", "h-1999999000,-2000000500"));
}

// Whatever moves, comes and goes: the index shows the same as a look at every object.
TEST_F(ViewPasses, MissNothingThatMoves) {
    // A fixed seed, so a round that fails can be repeated.
    std::mt19937 random(7);
    const auto upTo = [&](int32_t limit) { return int32_t(random() % uint32_t(limit)); };
    std::vector<std::unique_ptr<Mark>> marks;
    std::vector<Mark*> order;
    const auto place = [&] {
        const int32_t left = upTo(8000) - 4000;
        const int32_t top = upTo(8000) - 4000;
        // Sizes up to a power of two from 1 to 2048, so that tiny and very large objects are about
        // equally frequent.
        const int32_t size = 1 << upTo(12);
        return Rect{left, top, left + upTo(size) + 1, top + upTo(size) + 1};
    };
    for (int i = 0; i < 400; ++i) marks.push_back(std::make_unique<Mark>(char('a' + i % 26), place(), upTo(5)));
    for (int round = 0; round < 200; ++round) {
        for (int i = 0; i < 50; ++i) {
            Mark& mark = *marks[size_t(upTo(400))];
            if (upTo(3) > 0) {
                // Two of three steps move a mark, also one that is not in the handler at the time
                // and has to be found at its new place once it is added.
                mark.SetBound(place());
                continue;
            }
            const auto known = std::find(order.begin(), order.end(), &mark);
            if (known == order.end()) {
                order.push_back(&mark);
                handler.Add(mark);
            } else {
                // The list is kept in the order of adding, just as the handler has to keep it: a
                // mark that comes back goes to the end.
                order.erase(known);
                handler.Remove(mark);
            }
        }
        const int32_t left = upTo(8000) - 4000;
        const int32_t top = upTo(8000) - 4000;
        handler.view = {left, top, left + upTo(3000), top + upTo(3000)};

        std::vector<Mark*> wanted = order;
        // Has to be stable, since marks of one plane are drawn in the order of adding.
        std::stable_sort(wanted.begin(), wanted.end(), [](Mark* a, Mark* b) { return a->plane < b->plane; });
        std::string names;
        for (const Mark* const mark : wanted) {
            const Rect& bound = mark->bound;
            // Edges that only touch count here too, and the view may be a single line or point, as
            // upTo can give 0.
            if (bound.left <= handler.view.right && bound.right >= left && bound.top <= handler.view.bottom &&
                bound.bottom >= top) {
                names += mark->name;
            }
        }
        ASSERT_EQ(DrawNames(), names) << round;
    }
}

TEST_F(ViewPasses, LeaveOutWhatAViewDoesNotShow) {
    Mark plain('a'), shy('s'), floating('f'), behind('b', {0, 0, 10, 10}, -1);
    CameraPicture picture('p');
    Line line({0, 0}, {5, 5}, {}, 0);
    shy.cameraShy = true;
    floating.floating = 1;
    behind.floating = 1;
    for (DrawableObject* const object : {(DrawableObject*)&plain, (DrawableObject*)&shy, (DrawableObject*)&floating,
                                         (DrawableObject*)&behind, (DrawableObject*)&picture, (DrawableObject*)&line}) {
        handler.Add(*object);
    }
    // Floating alone takes f out of the world, but b floats on a plane below 0 and is drawn with
    // the world. The line is drawn by its own class and leaves no note.
    EXPECT_EQ(DrawNames(), "basp");
    handler.isRemote = true;
    // A remote view leaves out the picture of a camera, which could otherwise contain itself, and
    // shows floating objects in the world.
    EXPECT_EQ(DrawNames(), "basf");
    handler.hidesCameraShy = true;
    EXPECT_EQ(DrawNames(), "baf");
}

// Another camera's picture is drawn in the middle of the main view.
TEST_F(ViewPasses, Nest) {
    DrawableObjectHandler remote;
    remote.isRemote = true;
    remote.view = {1000, 0, 1100, 100};
    Mark first('a'), last('z'), far('f', {1000, 0, 1010, 10});
    CameraPicture picture('p');
    picture.other = &remote;
    for (Mark* const mark : {&first, (Mark*)&picture, &last, &far}) handler.Add(*mark);
    // Nothing was added to remote, yet it draws f: handlers show the same objects, each through
    // its own view. The outer pass then goes on with p and z, undisturbed by the view and position
    // that the inner one used.
    EXPECT_EQ(DrawNames(), "afpz");
}

TEST_F(ViewPasses, RepeatAWrappingMetaRoom) {
    // The metaroom begins at 0 and is 1000 wide, so an object can appear at its place plus or
    // minus any multiple of 1000.
    handler.wrap = {0, 1000};
    Mark a('a', {50, 0, 100, 10}), b('b', {950, 0, 1000, 10}), seam('s', {980, 20, 1020, 30});
    for (Mark* const mark : {&a, &b, &seam}) handler.Add(*mark);
    const struct {
        Rect view;
        std::vector<std::string> drawn;
    } cases[] = {
        {{900, 0, 1300, 100}, {"a150,0", "b50,0", "s80,20"}},
        {{0, 0, 40, 100}, {"b-50,0", "s-20,20"}},
        {{400, 0, 600, 100}, {}},
        // More than once round.
        {{0, 0, 2100, 100},
         {"a50,0", "a1050,0", "a2050,0", "b-50,0", "b950,0", "b1950,0", "s-20,20", "s980,20", "s1980,20"}},
        {{-2000000000, 0, 2000000000, 100}, {}},
    };
    // In the first view a stands at 50 + 1000 - 900 = 150. In the second, b ends at 1000 - 1000 =
    // 0 and just touches the edge. All copies of one object come before the next object, from left
    // to right. The last view would hold four million copies of each, and nothing is drawn.
    for (const auto& [view, drawn] : cases) {
        handler.view = view;
        EXPECT_EQ(DrawWorld(), drawn) << view.left;
    }
}

class ViewPassesInWorld : public WorldTest {};

TEST_F(ViewPassesInWorld, DoNotShowAnotherMetaRoom) {
    Map& map = theWorld->GetMap();
    int32_t id;
    map.Reset();
    ASSERT_TRUE(map.SetSize(10000, 10000));
    // The metarooms reach from 1000 to 2000, 2000 to 3000 and 3300 to 4300, which leaves a gap
    // from 3000 to 3300.
    for (const int32_t left : {1000, 2000, 3300}) ASSERT_TRUE(map.AddMetaRoom(left, 0, 1000, 500, "", id));
    DrawableObjectHandler handler;
    handler.view = {3900, 0, 4700, 100};
    handler.wrap = {3300, 1000};
    // In the metaroom next door, at its wall; in no metaroom, far away and near enough to be part of something inside.
    Mark neighbour('n', {2960, 0, 3001, 10}), far('f', {4600, 0, 4610, 10}), tail('t', {3280, 0, 3290, 10});
    for (Mark* const mark : {&neighbour, &far, &tail}) handler.Add(*mark);
    const auto draw = [&] {
        handler.DrawWorld();
        return std::exchange(Mark::drawn, {});
    };
    // Moved by 1000, n would reach from 3960 to 4001 and lie in the view, but it belongs to the
    // metaroom next door. The others lie in none: f is shown where it is, and t wraps to 4280,
    // which is 380 from the left.
    EXPECT_THAT(draw(), ElementsAre("f700,0", "t380,0"));
    handler.view = {2900, 0, 3100, 100};
    handler.wrap = {2000, 1000};
    neighbour.SetBound({1960, 0, 2001, 10});  // its image ends where this metaroom begins
    EXPECT_THAT(draw(), IsEmpty());
    neighbour.SetBound({2000, 0, 2001, 10});
    // Now it lies inside the metaroom that wraps, so 2000 + 1000 - 2900 = 100 is shown.
    EXPECT_THAT(draw(), ElementsAre("n100,0"));
}

// At the point of the world that the mouse shows, with its picture at the interface's scale.
TEST_F(ViewPassesInWorld, KeepThePointerUnderTheMouse) {
    SetDisplayEngine(std::make_unique<ScalingEngine>());
    Agent& agent = AddAgent({2, 1, 1}, {1010, 1020});
    // The manager hands out the pointer as const only, and the test needs an agent of its own in
    // that role.
    const_cast<AgentHandle&>(GetAgentManager().GetPointer()) = agent.GetSelfHandle();
    Mark picture('p', {1008, 1018, 1030, 1040});
    picture.floating = 2;
    DrawableObjectHandler handler;
    handler.Add(picture);
    const auto draw = [&](float zoom, const Rect& view) {
        GetDisplayEngine().SetZoom(zoom);
        handler.view = view;
        handler.DrawFloating({}, {});
        // The changes of scale are in the list as well, so the drawing is its last entry.
        const std::string place = Mark::drawn.back();
        Mark::drawn.clear();
        return place;
    };
    // The agent's place is scaled, but not the picture's offset of -2 from it: at zoom 2 this
    // gives 10 * 2 - 2 = 18 and 20 * 2 - 2 = 38, at 0.5 it gives 1010 / 2 - 2 = 503.
    EXPECT_EQ(draw(1, {1000, 1000, 1800, 1600}), "p8,18");
    EXPECT_EQ(draw(2, {1000, 1000, 1400, 1300}), "p18,38");
    EXPECT_EQ(draw(0.5f, {0, 0, 1600, 1200}), "p503,508");
    // The engine is global, so it is taken away again before the next test.
    SetDisplayEngine(nullptr);
}

TEST_F(ViewPasses, DrawFloatingLayersAtTheirScales) {
    SetDisplayEngine(std::make_unique<ScalingEngine>());
    GetDisplayEngine().SetZoom(2);
    const Size surface = GetDisplayEngine().GetSurfaceSize();
    handler.view = {1000, 1000, 1000 + surface.width, 1000 + surface.height};
    Mark world('w', {1010, 1010, 1020, 1020}), button('b', {1030, 1040, 1050, 1050}),
        held('h', {1001, 1002, 1010, 1010}), last('l', {1005, 1005, 1010, 1010}),
        behind('n', {1005, 1005, 1010, 1010}, -1), outside('o', {1000 + surface.width + 1, 1000, 9000, 1010});
    for (Mark* const mark : {&world, &button, &held, &last, &behind, &outside}) handler.Add(*mark);
    button.floating = last.floating = behind.floating = 1;
    held.floating = outside.floating = 3;
    handler.DrawFloating({600, 400}, {800, 600});
    // Value 1 gets scale 1 and the second size, value 3 gets scale 2 and the first size. The order
    // of adding goes before the layers, so the scale is set again for l after h. Left out are w,
    // which does not float, n, whose plane is below 0, and o.
    EXPECT_THAT(std::exchange(Mark::drawn, {}),
                ElementsAre("x1:800,600", "b30,40", "x2:600,400", "h1,2", "x1:800,600", "l5,5"));

    // Unlike DrawWorld, this pass draws nothing while frozen and does not even set a scale.
    handler.frozen = true;
    handler.DrawFloating({600, 400}, {800, 600});
    EXPECT_THAT(Mark::drawn, IsEmpty());
    SetDisplayEngine(nullptr);
}

}  // namespace
