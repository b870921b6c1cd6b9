/*
 * Saves camera parts as seeds, then reads damaged copies back, moves, hides and shows them, and
 * renders the main camera with them in the world. MakeSeeds first builds the creature world, a
 * running display engine and one wrapped meta room, which stay for the runs that follow. The
 * positions in Show are chosen against that meta room.
 */
#include <SDL3/SDL_init.h>

#include <filesystem>

#include "agents/manager/AgentManager.h"
#include "agents/parts/CameraPart.h"
#include "common/ConfigFile.h"
#include "display/cameras/MainCamera.h"
#include "display/renderer/SDLDisplayEngine.h"
#include "fuzz/CreatureWorld.h"
#include "fuzz/Fuzzer.h"
#include "fuzz/Payload.h"
#include "persistence/Since.h"
#include "tests/display/SpriteBytes.h"
#include "world/World.h"

// Saved parts that show another place of the world. What is read must also be moved, drawn and saved again, and end.

namespace {

void PrepareScreen() {
    PrepareCreatureWorld();
    std::filesystem::create_directories("fuzz-game/Backgrounds");
    WriteGameFile("Backgrounds/sky.blk", MakeBackground(8, std::vector<uint16_t>(8 * 5, 9)));
    // These settings come before the engine is made, so that its start already finds them.
    UserConfig().Set("GPURendering", "0");
    UserConfig().Set("VSync", "0");
    SDL_InitSubSystem(SDL_INIT_VIDEO);
    SetDisplayEngine(std::make_unique<SDLDisplayEngine>());
    GetDisplayEngine().Start("", false);
    int32_t metaRoom = 0, room = 0;
    // AddMetaRoom fills in the id that the calls below need. The single room covers the whole meta
    // room, from 3000 to 4000 across and from 1000 to 1600 down.
    theWorld->GetMap().AddMetaRoom(3000, 1000, 1000, 600, "sky", metaRoom);
    theWorld->GetMap().AddRoom(metaRoom, 3000, 4000, 1000, 1000, 1600, 1600, room);
    theWorld->GetMap().SetMetaRoomWrap(metaRoom, true);
    GetMainCamera().SetFrozen(false);
    theWorld->SetMetaRoom(metaRoom, 0, 3000, 1000);
}

std::vector<std::string> MakeSeeds() {
    QuillarksArchive::SetCompressionLevel(0);
    PrepareScreen();
    std::vector<std::string> seeds;
    // One part has a gallery and one has an empty path; with three versions each, that makes six
    // seeds.
    for (const FilePath& gallery : {GalleryFilePath("door"), FilePath()}) {
        CameraPart part(gallery, 0, {1, 2}, 5, Size{40, 30}, Size{20, 100});
        part.FollowAgent({3100, 1100});
        for (const int32_t version :
             {QuillarksArchive::CompatibleVersion, int32_t(Since::CameraInput), QuillarksArchive::CurrentVersion})
            seeds.push_back(SavePayload([&](QuillarksArchive& archive) { archive.WriteObject(&part); }, version));
    }
    return seeds;
}

void Show(CameraPart& part) {
    part.FollowAgent({3050, 1050});
    part.FollowPlane(7);
    part.ShowPose(1);
    part.Hide();
    part.Show();
    GetMainCamera().Render(true, true);
    Camera* const camera = part.GetCamera();
    if (!camera) return;
    // This is 100 short of the right edge at 4000, where the meta room wraps.
    camera->PanTo({3900, 1300});
    for (const int32_t amount : {30, -50}) {
        camera->Zoom(amount, {-1, -1});
        camera->Tick();
        camera->Refresh();
    }
    // This lies left of the meta room, which begins at 3000, so the last rendering follows a move
    // to a place outside it.
    camera->MoveTo({1500, 1500});
    GetMainCamera().Render(true, true);
}

void Run(const std::string& input) {
    TryPayload<CameraPart>(input, Show);
}

const FuzzTarget target("live-views", MakeSeeds, Run);

}  // namespace
