// What a view costs before anything reaches the display engine: finding the objects in view and putting them into their
// order. A world of 20,000 objects, of which 300 are seen, beside one that holds nothing but those 300. With the given
// number of objects moving between two frames, spread over the world.
//
//     build/release/lantern_bench --benchmark_filter=View
//     OZM_DRAW_INDEX=0 build/release/lantern_bench --benchmark_filter=View

#include <benchmark/benchmark.h>

#include <memory>
#include <vector>

#include "display/scene/DrawableObject.h"
#include "display/scene/ViewPasses.h"

namespace {

constexpr int32_t SeenCount = 300;
constexpr Rect View = {10000, 10000, 11920, 11080};
constexpr int32_t Side = 64;

class Counted : public DrawableObject {
  public:
    void Draw() override { ++drawnCount; }
    static inline int64_t drawnCount = 0;
};

void DrawView(benchmark::State& state, int32_t objectCount, int32_t movingCount) {
    std::vector<std::unique_ptr<Counted>> objects;
    DrawableObjectHandler handler;
    handler.view = View;
    for (int32_t i = 0; i < objectCount; ++i) {
        objects.push_back(std::make_unique<Counted>());
        Counted& object = *objects.back();
        // The others lie in the metarooms to the right.
        const int32_t x = i < SeenCount ? View.left + i * 7919 % (1920 - Side) : 13000 + i * 104729 % 60000;
        const int32_t y = i < SeenCount ? View.top + i * 3571 % (1080 - Side) : i * 7919 % 20000;
        object.plane = i * 31 % 1000;
        object.SetBound({x, y, x + Side, y + Side});
        handler.Add(object);
    }
    handler.DrawWorld();
    Counted::drawnCount = 0;
    int32_t step = 1;
    for (auto _ : state) {
        step = -step;
        for (int32_t i = 0; i < movingCount; ++i) {
            Counted& object = *objects[size_t(int64_t(i) * objectCount / movingCount)];
            const Rect& bound = object.bound;
            object.SetBound({bound.left + step, bound.top, bound.right + step, bound.bottom});
        }
        handler.DrawWorld();
    }
    state.counters["seen"] = benchmark::Counter(double(Counted::drawnCount), benchmark::Counter::kAvgIterations);
}

BENCHMARK_CAPTURE(DrawView, 300Objects, SeenCount, 0)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(DrawView, 20000Objects, 20000, 0)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(DrawView, 20000Objects2000Moving, 20000, 2000)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(DrawView, 20000ObjectsAllMoving, 20000, 20000)->Unit(benchmark::kMicrosecond);

}  // namespace
