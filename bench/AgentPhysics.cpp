/*
 * Times one update pass over agents in hand-built rooms. Each benchmark lets MakeWorld replace the
 * global world, lays its rooms, seeds the random numbers, drops its agents through AddBall and
 * releases the world at the end. The rooms come first, so that a ball is moved into a map that
 * already has them.
 */
#include <benchmark/benchmark.h>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/Catalogue.h"
#include "common/Random.h"
#include "tests/world/GameTexts.h"
#include "world/map/Map.h"
#include "world/World.h"

// A tick of 2,000 agents in 200 rooms: balls that fall, bounce and roll, and never come to rest.

namespace {

Map& MakeWorld() {
    theCatalogue.Clear();
    theCatalogue.ReadText(MakeGameTexts(), "bench");
    theWorld = std::make_unique<World>();
    theWorld->ResetToNewWorld();
    Map& map = theWorld->GetMap();
    map.Clear();
    map.SetSize(10'000, 10'000);
    return map;
}

Agent& AddBall(uint32_t attributes, Vector2 place) {
    auto* const ball = new Agent;
    ball->classifier = Classifier(2, 3, 4);
    ball->SetWidth(20);
    ball->SetHeight(20);
    ball->attributes = Agent::SufferCollisions | Agent::SufferPhysics | attributes;
    ball->unplaced = false;
    ball->MoveTo(place);
    GetAgentManager().RegisterAgent(ball->GetSelfHandle());
    return *ball;
}

void MoveBalls(benchmark::State& state, uint32_t furtherAttributes, bool wraps) {
    Map& map = MakeWorld();
    int32_t metaRoom, room;
    map.AddMetaRoom(0, 0, 8000, 4000, "", metaRoom);
    for (int32_t row = 0; row < 10; ++row)
        for (int32_t column = 0; column < 20; ++column) {
            // Odd columns mirror even ones, so the floors join in a zigzag. In row 0, column 0
            // runs from 300 down to 360, and column 1 starts at 360 and climbs back to 300.
            const int32_t left = column * 400, top = row * 400, slope = column % 2 * 60;
            map.AddRoom(metaRoom, left, left + 400, top, top, top + 300 + slope, top + 360 - slope, room);
        }
    if (wraps) map.SetMetaRoomWrap(metaRoom, true);
    // With a fixed seed the variants start from the same balls, and their times can be compared.
    SeedRandom(1);
    std::vector<Agent*> balls;
    for (int32_t number = 0; number < 2000; ++number) {
        const float left = RandomFloat(0, 7900);
        // The row's top plus 10 to 200 stays above the floor, whose highest point is 300 below
        // that top.
        Agent& ball = AddBall(furtherAttributes, {left, float(number % 10 * 400) + RandomFloat(10, 200)});
        ball.SetFriction(0);
        ball.SetElasticity(90);
        ball.velocity = {RandomFloat(-10, 10), 0};
        balls.push_back(&ball);
    }
    for (auto _ : state) {
        GetAgentManager().ForEachAgent([](Agent& agent) { agent.Update(); });
        state.PauseTiming();
        // A ball that has come to rest is pushed again outside the timing, so the load stays the
        // same however many passes are run.
        for (Agent* const ball : balls)
            if (ball->resting) ball->velocityX.SetFloat(RandomFloat(-10, 10));
        state.ResumeTiming();
    }
    theWorld.reset();
}

// They have fallen into a pit, and lie there.
void LieInAPit(benchmark::State& state) {
    Map& map = MakeWorld();
    int32_t metaRoom, room;
    map.AddMetaRoom(0, 0, 600, 4000, "", metaRoom);
    map.AddRoom(metaRoom, 0, 600, 0, 0, 4000, 4000, room);
    SeedRandom(1);
    for (int32_t number = 0; number < state.range(0); ++number) {
        const float left = RandomFloat(0, 580);
        AddBall(Agent::Presence, {left, RandomFloat(3000, 3900)});
    }
    const auto update = [] { GetAgentManager().ForEachAgent([](Agent& agent) { agent.Update(); }); };
    // These passes are not timed: they let the heap settle first.
    for (int32_t tick = 0; tick < 200; ++tick) update();
    for (auto _ : state) update();
    theWorld.reset();
}

// The pit stays 600 wide, so four times the agents also means four times the crowding.
BENCHMARK(LieInAPit)->Arg(250)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(MoveBalls, plain, 0u, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(MoveBalls, wrapping, 0u, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(MoveBalls, presences, uint32_t(Agent::Presence), false)->Unit(benchmark::kMillisecond);

}  // namespace
