#include <unistd.h>

#include <filesystem>

#include "common/Catalogue.h"
#include "display/entity/ClonedEntityImage.h"
#include "display/scene/Sprite.h"
#include "fuzz/Fuzzer.h"
#include "fuzz/Payload.h"
#include "persistence/Since.h"
#include "platform/Files.h"
#include "tests/display/SpriteBytes.h"

// Saved images of agents, with galleries that exist and with pixels of their own. What is read must also live on, be
// asked for its pixels, be saved again, and end.

namespace {

constexpr int32_t AnyPath = -1;  // the name of the file is its path

std::vector<std::string> MakeSeeds() {
    QuillarksArchive::SetCompressionLevel(0);
    Catalogue messages;
    messages.AddDir("games/meadow/catalogue", "en");
    theCatalogue.Swap(messages);
    const std::string path = std::filesystem::temp_directory_path() / ("fuzz-" + std::to_string(getpid()) + ".s16");
    const SpriteImage image = MakePlainImage(3, {1, 0, 2, 3, 4, 0});
    platform::WriteWholeFile(path, MakeSpriteFile(1, {image, image, image, image}), platform::Flush::Later);

    EntityImage shared({path, AnyPath}, 0, 5, {10, 20}, 1, 0);
    const uint8_t frames[] = {0, 1, 255, 1};
    shared.SetAnimation(frames, 4);
    shared.SetRotation(30);
    shared.SetRotationPivot(Vector2{1, 1});
    shared.SetScale(1.5f, true);
    shared.SetShader("glow", {});
    const ClonedEntityImage own({path, AnyPath}, 5, {10, 20}, 1, 2);
    std::vector<std::string> seeds;
    const int32_t versions[] = {QuillarksArchive::CompatibleVersion, Since::OutlineWidths,
                                QuillarksArchive::CurrentVersion};
    for (const int32_t version : versions)
        for (const EntityImage* const saved : std::initializer_list<const EntityImage*>{&shared, &own})
            seeds.push_back(SavePayload([&](QuillarksArchive& archive) { archive.WriteObject(saved); }, version));
    return seeds;
}

void Run(const std::string& input) {
    int32_t version = 0;
    std::memcpy(&version, input.data(), std::min(input.size(), sizeof version));
    if (version < 1 || version > QuillarksArchive::CurrentVersion) return;
    std::stringstream bytes(WrapPayload(input));
    QuillarksArchive reader(bytes);
    std::unique_ptr<EntityImage> image;
    try {
        reader.ReadObject(image);
        if (!image) return;
        for (int tick = 0; tick < 5; ++tick) image->StepAnimation();
        image->IsPixelTransparent({image->position.x, image->position.y});
        image->sprite->GetBound();
        image->ShowPose(1);
        image->SetBase(1);
        image->SetPosition({5, 5});
        SavePayload([&](QuillarksArchive& archive) { archive.WriteObject(image); }, Since::OutlineWidths);
    } catch (const BasicException&) {
    }
}

const FuzzTarget target("images", MakeSeeds, Run);

}  // namespace
