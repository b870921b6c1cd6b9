#include "display/galleries/Gallery.h"
#include "display/galleries/SharedGallery.h"
#include "persistence/DirectoryManager.h"
#include "persistence/FilePath.h"
#include "script/commands/Handlers.h"

namespace {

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

const RegisterHandlers registration = {{"FMCT", IntegerRV_FMCT}};

}  // namespace
