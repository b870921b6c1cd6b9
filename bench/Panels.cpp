/*
 * Times the update of idle panels, a letter typed into a text and a value added to a graph. For
 * each benchmark a Screen writes plain sprite files into a folder of its own, loads settings and
 * texts, makes a world and fills it with panels, then takes everything down again. The order
 * counts: the world comes after the files and settings it is built from. The benchmarks reach
 * single parts through pointers that last no longer than the world.
 */
#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>

#include "agents/kinds/CompoundAgent.h"
#include "agents/manager/AgentManager.h"
#include "agents/parts/UIButton.h"
#include "agents/parts/UIGraph.h"
#include "agents/parts/UIText.h"
#include "common/Catalogue.h"
#include "common/ConfigFile.h"
#include "display/cameras/MainCamera.h"
#include "display/galleries/TintedGalleryCache.h"
#include "persistence/DirectoryManager.h"
#include "tests/display/SpriteBytes.h"
#include "tests/world/GameTexts.h"
#include "world/World.h"

// Panels on the screen, each with ten buttons, ten texts and ten graphs.

namespace {

constexpr int32_t panelCount = 20;

class Screen {
  public:
    // The old directory is noted before the body changes it, because the destructor has to go back
    // there.
    Screen() : before(std::filesystem::current_path()) {
        setenv("OZM_UNATTENDED", "1", 1);
        std::filesystem::create_directories("bench-panels/Images");
        std::filesystem::current_path("bench-panels");
        MachineConfig().Load("machine.cfg");
        MachineConfig().Set("Main Directory", ".");
        UserConfig().Load("user.cfg");
        UserConfig().Set("SplitDirectory", "0");
        // Writes one sprite file of count equal images in a single colour. The path is relative,
        // so this works only after the change into bench-panels.
        const auto write = [](const char* name, uint16_t width, uint16_t height, size_t count) {
            const SpriteImage image = MakePlainImage(width, std::vector<uint16_t>(size_t(width) * height, 7));
            std::ofstream("Images/" + std::string(name) + ".s16") << MakeSpriteFile(1, std::vector(count, image));
        };
        write("hand", 8, 8, 1);
        write("paper", 200, 100, 2);
        write("letters", 7, 12, 224);
        write("cursor", 2, 12, 12);
        DirectoryManager::ReadFromConfigurationFiles();
        theCatalogue.Clear();
        theCatalogue.ReadText(MakeGameTexts(), "bench");
        theWorld = std::make_unique<World>();
        theWorld->ResetToNewWorld();
        for (int32_t i = 0; i < panelCount; ++i) AddPanel();
    }
    // The world goes first, then the cached galleries, then the files. The process must leave
    // bench-panels before removing it, since the name is relative to the directory it started in.
    ~Screen() {
        theWorld.reset();
        ClearTintedGalleries();
        std::filesystem::current_path(before);
        std::filesystem::remove_all("bench-panels");
    }

    // These two own nothing. Each new panel overwrites them, so they end up at parts 20 and 30 of
    // the last panel.
    UIText* text = nullptr;
    UIGraph* graph = nullptr;

  private:
    void AddPanel() {
        const FilePath paper = GalleryFilePath("paper");
        const AgentHandle made = GetAgentManager().CreateCompoundAgent({1, 1, 1}, {"paper", 1, 0, 100});
        auto& panel = made.AsCompoundAgent<CompoundAgent>();
        const std::vector<uint8_t> hover = {0, 1, 255};
        for (int32_t i = 1; i <= 10; ++i) {
            panel.AddPart(i, std::make_unique<UIButton>(paper, 0, 2, Vector2(), 1, hover, 1000, false));
            auto newText = std::make_unique<UIText>(paper, 0, Vector2(), 1, 0, "letters");
            auto newGraph = std::make_unique<UIGraph>(paper, 0, Vector2(), 1, 50);
            // Taken before the moves below, which leave newText and newGraph null.
            text = newText.get();
            graph = newGraph.get();
            text->SetText("A text in several words, which takes some lines of a page.");
            graph->AddLine(255, 0, 0, 0, 100);
            panel.AddPart(10 + i, std::move(newText));
            panel.AddPart(20 + i, std::move(newGraph));
        }
        panel.MoveTo({300, 300});
        panel.unplaced = false;
        panel.SetMovementStatus(Agent::Floating);
    }

    std::filesystem::path before;
};

void IdlePanels(benchmark::State& state) {
    const Screen screen;
    for (auto _ : state) {
        GetAgentManager().ForEachAgent([](Agent& agent) { agent.Update(); });
        GetMainCamera().RefreshFloatingAgents();
    }
}

void TypedLetter(benchmark::State& state) {
    const Screen screen;
    TranslatedCharTarget::SetFocus(screen.text);
    for (auto _ : state) {
        // The letter is followed by code 8, the ASCII backspace, so that the text does not grow
        // from round to round and later rounds cost the same.
        screen.text->OnTranslatedChar('a');
        screen.text->OnTranslatedChar(8);
    }
}

void GraphValue(benchmark::State& state) {
    const Screen screen;
    float value = 0;
    // The value climbs in steps of 7 and falls back: 7, 14, up to 98, then 105, which is no longer
    // below 100, then 0.
    for (auto _ : state) screen.graph->AddValue(0, value = value < 100 ? value + 7 : 0);
}

BENCHMARK(IdlePanels)->Unit(benchmark::kMicrosecond);
BENCHMARK(TypedLetter)->Unit(benchmark::kMicrosecond);
BENCHMARK(GraphValue)->Unit(benchmark::kMicrosecond);

}  // namespace
