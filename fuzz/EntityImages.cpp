/*
 * Two targets read an EntityImage from a payload and use it. The seeds of one come from the
 * present classes, those of the other from OldImage, which writes old records by hand. RunOld
 * takes the dialect from the first byte and leaves the rest to Run. The seeds must be made before
 * any run, because PrepareGallery also fills the global catalogue and writes the gallery that the
 * saved images name.
 */
#include <filesystem>

#include "common/Catalogue.h"
#include "common/Dialect.h"
#include "display/entity/ClonedEntityImage.h"
#include "display/scene/Sprite.h"
#include "fuzz/Fuzzer.h"
#include "fuzz/GameFolder.h"
#include "fuzz/Payload.h"
#include "persistence/Since.h"
#include "platform/Files.h"
#include "tests/display/OldImages.h"
#include "tests/display/SpriteBytes.h"

// Saved images of agents, with galleries that exist and with pixels of their own. What is read must also live on, be
// asked for its pixels, be saved again, and end.

namespace {

FilePath PrepareGallery() {
    QuillarksArchive::SetCompressionLevel(0);
    Catalogue messages;
    messages.AddDir("games/meadow/catalogue", "en");
    // What the global catalogue held before goes away with the local one.
    theCatalogue.Swap(messages);
    std::filesystem::create_directories("fuzz-game/Images");
    UseFuzzGame();
    const SpriteImage image = MakePlainImage(3, {1, 0, 2, 3, 4, 0});
    // Four equal pictures of six pixels each; the animation in MakeSeeds uses the first two.
    platform::WriteWholeFile("fuzz-game/Images/door.s16", MakeSpriteFile(1, {image, image, image, image}),
                             platform::Flush::Later);
    return {"door.s16", ImagesDirectory};
}

std::vector<std::string> MakeSeeds() {
    const FilePath gallery = PrepareGallery();
    EntityImage shared(gallery, 0, 5, {10, 20}, 1, 0);
    const uint8_t frames[] = {0, 1, 255, 1};
    // Animation, rotation, pivot, scale and shader are all set, so that the seed has values in
    // these places for the damage to reach.
    shared.SetAnimation(frames, 4);
    shared.SetRotation(30);
    shared.SetRotationPivot(Vector2{1, 1});
    shared.SetScale(1.5f, true);
    shared.SetShader("glow", {});
    const ClonedEntityImage own(gallery, 5, {10, 20}, 1, 2);
    std::vector<std::string> seeds;
    // Three versions of two images, one with the shared gallery and one with its own pixels, make
    // six seeds.
    const int32_t versions[] = {QuillarksArchive::CompatibleVersion, Since::OutlineWidths,
                                QuillarksArchive::CurrentVersion};
    for (const int32_t version : versions)
        for (const EntityImage* const saved : std::initializer_list<const EntityImage*>{&shared, &own})
            seeds.push_back(SavePayload([&](QuillarksArchive& archive) { archive.WriteObject(saved); }, version));
    return seeds;
}

void Run(const std::string& input) {
    TryPayload<EntityImage>(input, [](EntityImage& image) {
        // Five steps are one more than the four entries of the seed's animation, so it also goes
        // past its end.
        for (int tick = 0; tick < 5; ++tick) image.StepAnimation();
        // The point is the image's own position, so the question stays near the image even where
        // damage has moved it.
        image.IsPixelTransparent({image.position.x, image.position.y});
        image.sprite->GetBound();
        image.ShowPose(1);
        image.SetBase(1);
        image.SetPosition({5, 5});
    });
}

// As archives held them that nobody writes any more, each dialect in its own way.
class OldImage : public PersistentObject {
  public:
    OldImage(const FilePath& gallery, bool isClone) : gallery(gallery), isClone(isClone) {}
    // The record carries the names of the real classes, since the reader is to build one of those
    // and not an OldImage.
    const char* GetClassName() const override { return isClone ? "ClonedEntityImage" : "EntityImage"; }
    bool Write(QuillarksArchive& archive) const override {
        WriteOldRecord(archive, gallery, !isClone);
        // Write depends on the global dialect and on the archive's version, so both must be set
        // before an image is saved.
        if (theDialect == Dialect::Brinelings && archive.GetVersion() >= Since::BlockSizes) WriteEffect(archive);
        if (isClone) archive.WriteObject(&pixels);
        return true;
    }

  private:
    static void WriteEffect(QuillarksArchive& archive) {
        archive.Write(true);
        for (const int32_t number : {110, 0}) archive.Write(number);  // stretched
        archive.Write(false);
        archive.Write(1.5f);
        // The last number packs two sizes: 20 in the upper 16 bits and 10 in the lower, which
        // gives 1310730.
        for (const int32_t number : {0, 2, 3, 20 << 16 | 10}) archive.Write(number);  // alphas, shadow, size
    }

    FilePath gallery;
    bool isClone;
    OldGallery pixels;
};

// The first byte is the number of the dialect.
std::vector<std::string> MakeOldSeeds() {
    const FilePath gallery = PrepareGallery();
    // OwnPixels and PresentAlpha each have the version just before them here, so that both sides
    // of a change are read. With three dialects this makes 15 seeds.
    const int32_t versions[] = {Since::Oldest, Since::OwnPixels - 1, Since::BlockSizes, Since::PresentAlpha - 1,
                                Since::PresentAlpha};
    std::vector<std::string> seeds;
    for (const Dialect dialect : {Dialect::Standard, Dialect::Mossbrook, Dialect::Brinelings}) {
        theDialect = dialect;
        for (const int32_t version : versions) {
            // Before OwnPixels the image is written as a clone with its pixels behind it, from
            // then on as a plain EntityImage.
            const OldImage image(gallery, version < Since::OwnPixels);
            seeds.push_back(char(dialect) + SavePayload([&](auto& archive) { archive.WriteObject(&image); }, version));
        }
    }
    return seeds;
}

void RunOld(const std::string& input) {
    // Without a first byte there is no dialect, and substr(1) would throw.
    if (input.empty()) return;
    // Any byte gives a number from 0 to 2. It is made unsigned first, as a negative char would
    // leave a negative remainder: 255 gives 0, not -1.
    theDialect = Dialect(uint8_t(input[0]) % 3);
    Run(input.substr(1));
}

const FuzzTarget target("images", MakeSeeds, Run);
const FuzzTarget oldTarget("old-images", MakeOldSeeds, RunOld);

}  // namespace
