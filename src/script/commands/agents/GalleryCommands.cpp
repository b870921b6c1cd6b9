#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/ErrorReport.h"
#include "display/galleries/Gallery.h"
#include "display/galleries/SharedGallery.h"
#include "display/images/TintManager.h"
#include "persistence/DirectoryManager.h"
#include "persistence/FilePath.h"
#include "script/commands/Handlers.h"

// The sprite file of an agent, or of the part that PART has chosen.
namespace {

// Any form of the file will do. Without one, the user is told and the script goes on.
void ChangeGallery(Agent& agent, const std::string& name, int32_t firstImage, int32_t part) {
    const FilePath file = GalleryFilePath(name).InLowerCase();
    if (file.Exists())
        agent.SetGallery(file, firstImage, part);
    else
        ShowCatalogueError("display_engine", 2, "AgentHandlers::Command_GALL", file.GetFullPath());
}

void Command_GALL(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const std::string name = machine.FetchString();
    const int32_t firstImage = machine.FetchInteger();
    ChangeGallery(*target, name, firstImage, machine.partNumber);
}

// The tint stays.
void Command_GALT(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const std::string name = machine.FetchString();
    const int32_t firstImage = machine.FetchInteger();
    TintAmounts amounts;
    target->GetTint(amounts, machine.partNumber);
    ChangeGallery(*target, name, firstImage, machine.partNumber);
    if (amounts == TintAmounts()) return;
    TintManager tint;
    tint.BuildTintTable(amounts.red, amounts.green, amounts.blue, uint8_t(amounts.rotation), uint8_t(amounts.swap));
    target->Tint(&tint, machine.partNumber, false);
}

// Without directory and extension.
void StringRV_GALL(ZELKMachine& machine, std::string& name) {
    name = GetTarget(machine)->GetGalleryName(machine.partNumber);
    name.resize(std::min(name.size(), name.rfind('.')));
    name.erase(0, name.find_last_of("/\\") + 1);
}

// 0 when there is no such file in any form.
int32_t IntegerRV_FMCT(ZELKMachine& machine) {
    const std::string name = machine.FetchString();
    for (const char* const extension : {".s32", ".c16", ".s16", ".bmp"}) {
        const FilePath file(name + extension, ImagesDirectory);
        if (!file.Exists()) continue;
        const GalleryShare gallery = AcquireGallery(file.GetFullPath());
        return gallery ? int32_t(gallery->imageCount) : 0;
    }
    return 0;
}

const RegisterHandlers registration = {
    {"GALL", Command_GALL},
    {"GALT", Command_GALT},
    {"GALL", StringRV_GALL},
    {"FMCT", IntegerRV_FMCT},
};

}  // namespace
