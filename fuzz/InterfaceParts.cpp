/*
 * Saves a button, a graph and two text parts as seeds, then reads damaged copies back and treats
 * them as a panel would. TryPayload reads the object, hands it to Use and saves it once more. The
 * input decides which kind of part comes out, so Use asks by dynamic_cast. The folder, images and
 * world that the parts need are made by MakeSeeds and stay for the runs that follow.
 */
#include <unistd.h>

#include <filesystem>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/parts/UIButton.h"
#include "agents/parts/UIFixedText.h"
#include "agents/parts/UIGraph.h"
#include "agents/parts/UIText.h"
#include "app/input/KeyCodes.h"
#include "common/Catalogue.h"
#include "common/ConfigFile.h"
#include "fuzz/Fuzzer.h"
#include "fuzz/Payload.h"
#include "persistence/FilePath.h"
#include "persistence/Since.h"
#include "platform/Files.h"
#include "tests/display/SpriteBytes.h"
#include "world/World.h"

// Saved parts of interface panels. What is read must also be moved, typed into, drawn and saved again, and end.

namespace {

void PrepareGame() {
    Catalogue messages;
    messages.AddDir("games/meadow/catalogue", "en");
    theCatalogue.Swap(messages);
    // The process number keeps processes that run at once out of each other's folder.
    const std::string folder = std::filesystem::temp_directory_path() / ("fuzz-" + std::to_string(getpid()));
    std::filesystem::create_directories(folder + "/Images");
    const SpriteImage image = MakePlainImage(6, std::vector<uint16_t>(36, 5));
    const SpriteImage paper = MakePlainImage(30, std::vector<uint16_t>(900, 5));
    for (const char* name : {"letters", "cursor", "paper"}) {
        platform::WriteWholeFile(folder + "/Images/" + name + ".s16",
                                 MakeSpriteFile(1, std::vector(12, std::string(name) == "paper" ? paper : image)),
                                 platform::Flush::Later);
    }
    // The settings must stand before ReadFromConfigurationFiles takes the directories from them;
    // otherwise the images just written would not be found.
    MachineConfig().Load(folder + "/machine.cfg");
    MachineConfig().Set("Main Directory", folder);
    UserConfig().Load(folder + "/user.cfg");
    UserConfig().Set("SplitDirectory", "0");
    DirectoryManager::ReadFromConfigurationFiles();
    theWorld = std::make_unique<World>();
}

std::vector<std::string> MakeSeeds() {
    // SavePayload unpacks each archive at once, so compressing it would only cost time.
    QuillarksArchive::SetCompressionLevel(0);
    PrepareGame();
    const FilePath paper("paper.s16", ImagesDirectory);
    const std::vector<uint8_t> hover = {0, 1, 255};
    UIButton button(paper, 0, 2, {1, 2}, 1, hover, 1000, true);
    UIGraph graph(paper, 0, {}, 1, 3);
    graph.AddLine(1, 2, 3, 0, 10);
    for (int i = 0; i < 4; ++i) graph.AddValue(0, float(i));
    UIFixedText fixed(paper, 0, {}, 1, "letters", {255, 0, 0, true});
    fixed.SetText("<tint 1 2>ab cd");
    UIText typed(paper, 0, {}, 1, UIText::BreakLine, "letters");
    typed.format = {0, 0, 0, 0, 1, 0, TextFormat::LastPageFull | TextFormat::Middle};
    typed.SetText("a\nb");
    TranslatedCharTarget::SetFocus(&typed);
    std::vector<std::string> seeds;
    // Two versions of four parts give eight seeds, so the old layout is damaged as well as the
    // current one.
    for (const int32_t version : {QuillarksArchive::CompatibleVersion, QuillarksArchive::CurrentVersion})
        for (const CompoundPart* const part :
             std::initializer_list<const CompoundPart*>{&button, &graph, &fixed, &typed})
            seeds.push_back(SavePayload([&](QuillarksArchive& archive) { archive.WriteObject(part); }, version));
    return seeds;
}

void Use(CompoundPart& part) {
    part.FollowAgent({5, 6});
    part.FollowPlane(7);
    part.DrawMirrored(true);
    part.Animate();
    // MakeSeeds adds a single line, so the numbers past 0 ask for lines that the graph may not
    // have.
    if (auto* const graph = dynamic_cast<UIGraph*>(&part))
        for (int32_t line = 0; line < 10; ++line)
            for (int32_t i = 0; i < 3; ++i) graph->AddValue(line, float(i));
    if (auto* const text = dynamic_cast<UIText*>(&part)) {
        // Up and Down come once before SetFocus and once after it.
        text->OnKeyDown(UpKey);
        text->OnKeyDown(DownKey);
        TranslatedCharTarget::SetFocus(text);
        for (const int32_t key : {UpKey, DownKey, LeftKey, DeleteKey}) text->OnKeyDown(key);
        for (const int32_t code : {int32_t('a'), int32_t(EnterKey), int32_t(BackspaceKey)})
            text->OnTranslatedChar(code);
    }
    // Shows the last page; if CountPages gives 0, ShowPage is asked for page -1.
    if (auto* const text = dynamic_cast<UITextPart*>(&part)) text->ShowPage(text->CountPages() - 1);
}

// TryPayload drops an input whose first four bytes are not a version from 1 to the current one, so
// such damage never reaches Use.
void Run(const std::string& input) {
    TryPayload<CompoundPart>(input, Use);
}

const FuzzTarget target("interface-parts", MakeSeeds, Run);

}  // namespace
