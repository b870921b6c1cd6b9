/*
 * Takes away or damages the files that a creature's body is made from, and the archives that
 * creatures travel in, and checks what is left of the creature. Damage to files is measured by
 * counting the parts that still show a picture, after loading a saved world or in the running one.
 * Damage to archives is made by unpacking the bytes, changing a few and packing them again;
 * reading must then either refuse them or give a creature that can still be used.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "agents/AgentTransfer.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/faculties/LifeFaculty.h"
#include "display/galleries/Gallery.h"
#include "display/images/Bitmap.h"
#include "display/scene/Sprite.h"
#include "platform/Files.h"
#include "tests/creature/SkeletonTest.h"
#include "tests/persistence/ArchiveObjects.h"

using testing::HasSubstr;

namespace {

// Players lose files, packages bring damaged ones. Each costs what it held, until it is back.
class BodyFiles : public SkeletonTest {
  protected:
    // Null unless there is exactly one, so a creature that appears twice fails a test just as a
    // lost one does.
    static SkeletalCreature* FindCreature() {
        const std::vector<AgentHandle>& creatures = GetAgentManager().GetCreatures();
        return creatures.size() == 1 ? &creatures[0].AsSkeletalCreature() : nullptr;
    }
    // A bitmap one pixel wide counts as no picture, and so does a sprite without a gallery.
    static bool HasPicture(const SkeletalCreature& creature, int32_t part) {
        const BodyPart& shown = *creature.GetBodyPart(part);
        const auto bitmap = shown.sprite->gallery ? shown.sprite->gallery->GetBitmap(shown.currentImage) : nullptr;
        return bitmap && bitmap->GetWidth() > 1;
    }
    static int CountPictures(const SkeletalCreature& creature) {
        int count = 0;
        for (int32_t part = 0; part < BodyPart::PartCount; ++part) count += HasPicture(creature, part);
        return count;
    }
    // As it is after some ticks of its life. -1 when the world cannot be loaded.
    int LoadAndCountPictures() {
        // Otherwise files that changed since the last load could still be answered from memory.
        ClearBodyPartFileCaches();
        MakeWorld();
        EXPECT_TRUE(Load()) << loadError;
        SkeletalCreature* const creature = FindCreature();
        // A failed expectation does not end the function, so a world without its creature has to
        // be caught here.
        if (!creature) return -1;
        EXPECT_TRUE(creature->SetAnimation({}, 0));
        for (int tick = 0; tick < 20; ++tick) Update(*creature);
        return CountPictures(*creature);
    }
    // Keeps the first bytes of a file that must exist; a size beyond its end leaves it whole.
    void Cut(const std::string& file, size_t size) { game.Write(file, platform::ReadWholeFile(file)->substr(0, size)); }
};

}  // namespace

TEST_F(BodyFiles, CostAWorldOnlyWhatTheyHeld) {
    const std::string moniker = MakeSkeleton().GetMoniker();
    // Saved once, while all files are whole; every round below loads this same world.
    ASSERT_TRUE(theWorld->Save());
    EXPECT_EQ(LoadAndCountPictures(), BodyPart::PartCount);

    struct Loss {
        std::string file;
        size_t size;  // that is left
        // How many parts still show a picture. Only image files cost one; genes, clothes and
        // joints cost none.
        int pictures;
    };
    for (const auto& [file, size, pictures] :
         {Loss{"Genetics/" + moniker + ".gen", 0, BodyPart::PartCount},
          Loss{"Genetics/" + moniker + ".gen", 3, BodyPart::PartCount},
          Loss{"Images/e00a.c16", 900, BodyPart::PartCount - 1}, Loss{"Images/a00a.c16", 0, BodyPart::PartCount - 1},
          Loss{"Images/q00a.c16", 5, BodyPart::PartCount - 1},
          Loss{"Overlay Data/over_a00a.c16", 900, BodyPart::PartCount},
          Loss{"Body Data/b00a.att", 7, BodyPart::PartCount}}) {
        const std::string whole = *platform::ReadWholeFile(file);
        // A size of 0 removes the file instead of leaving an empty one.
        size > 0 ? Cut(file, size) : void(platform::DeleteFile(file));
        EXPECT_EQ(LoadAndCountPictures(), pictures) << file << " of " << size;
        game.Write(file, whole);
        // The load without the file must leave no lasting mark, and the next case needs a full set
        // to start from.
        EXPECT_EQ(LoadAndCountPictures(), BodyPart::PartCount) << file << " is back";
    }
}

TEST_F(BodyFiles, StandInForOneAnother) {
    SkeletalCreature& creature = MakeSkeleton();
    // A whole file for the same part under another number, which takes the place of the damaged
    // one.
    std::filesystem::copy("Images/c00a.c16", "Images/c01a.c16");
    Cut("Images/c00a.c16", 900);
    ClearBodyPartFileCaches();
    EXPECT_TRUE(creature.RebuildBody());
    EXPECT_TRUE(HasPicture(creature, BodyPart::LeftThigh));

    // Without any it keeps its body; a copy has none to keep.
    platform::DeleteFile("Images/c01a.c16");
    ClearBodyPartFileCaches();
    EXPECT_FALSE(creature.RebuildBody());
    EXPECT_EQ(CountPictures(creature), BodyPart::PartCount);
    EXPECT_EQ(Ask(creature, "seta va00 twin targ 1"), "");
    // The twin is the last creature in the list. It had to build its body anew and lacks only the
    // left thigh.
    EXPECT_EQ(CountPictures(GetAgentManager().GetCreatures().back().AsSkeletalCreature()), BodyPart::PartCount - 1);
}

TEST_F(BodyFiles, AreFoundWhenTheyComeLater) {
    SkeletalCreature& creature = MakeSkeleton();
    const auto dress = [&] {
        creature.DressPart(BodyPart::TorsoPart, 0, 1, 2);
        return creature.GetPartClothing(BodyPart::TorsoPart, 1);
    };
    // There is no over2_b00a.c16 yet, so the part wears nothing.
    EXPECT_EQ(dress(), -1);
    std::filesystem::copy("Overlay Data/over1_b00a.c16", "Overlay Data/over2_b00a.c16");
    // No cache is cleared in between: a search that failed must not be remembered.
    EXPECT_EQ(dress(), 0);
}

TEST_F(BodyFiles, DoNotKeepCreaturesFromGrowingOlder) {
    SkeletalCreature& creature = MakeSkeleton();
    // Takes the creature one stage further and expects it to show all its parts there. The losses
    // between the calls add up, as nothing is put back.
    const auto grow = [&] {
        const int32_t age = creature.GetLifeFaculty().GetStage();
        EXPECT_EQ(Ask(creature, "ages 1"), "");
        for (int tick = 0; tick < 130; ++tick) Update(creature);
        EXPECT_EQ(creature.GetLifeFaculty().GetStage(), age + 1);
        EXPECT_EQ(CountPictures(creature), BodyPart::PartCount);
    };
    Cut("Images/c00a.c16", 900);
    grow();
    grow();
    std::filesystem::remove_all(DirectoryManager::GetMainDirectory(CreatureDatabaseDirectory, true));
    grow();
    platform::DeleteFile("Genetics/" + creature.GetMoniker() + ".gen");
    grow();
}

// No part shows those of the next one.
TEST_F(BodyFiles, MayHoldOneSetOfPictures) {
    for (const std::string letter : {"b", "o", "p", "q"}) {
        const SpriteImage picture = MakeCompressedImage(6, std::vector<uint16_t>(60, 1));
        // Sixteen images are a single set, one for each pose in each view.
        game.Write("Images/" + letter + "00a.c16", MakeSpriteFile(3, std::vector(16, picture)));
    }
    SkeletalCreature& creature = MakeSkeleton();
    constexpr int32_t bellyChemical = 48;
    creature.GetBiochemistry().SetConcentration(bellyChemical, 1);
    // Keeps the chemistry from changing the concentration while the ticks run.
    creature.GetBiochemistry().active = false;
    for (int tick = 0; tick < 8; ++tick) Update(creature);
    // Ends before the hair because each round also looks at the part after it, whose first image
    // must not be reached.
    for (int32_t part = 0; part < BodyPart::Hair; ++part)
        EXPECT_LT(creature.GetBodyPart(part)->currentImage, creature.GetBodyPart(part + 1)->baseImage) << part;
}

// From a stranger: characters that no gene gives, and a cursor in the middle of a number.
TEST_F(BodyFiles, HoldOnlyPosesThatThereAre) {
    SkeletalCreature& original = MakeSkeleton();
    EXPECT_TRUE(original.SetAnimation(std::vector<uint8_t>{199, 199, 255}, 0));
    const std::string bytes = UnpackArchive(WriteAgent(original.GetSelfHandle(), QuillarksArchive::CloneAlone));
    // A pose is stored as three digits and the closing 255 as R, which makes the animation easy to
    // find in the bytes.
    const size_t animation = bytes.find("199199R");
    ASSERT_NE(animation, std::string::npos);
    const auto read = [&](size_t place, char character) {
        std::string damaged = bytes;
        damaged[place] = character;
        return ReadAgent(PackArchive(damaged), QuillarksArchive::CloneAlone);
    };
    // Two poses of this size are stored right before the animation. The places below are the first
    // character of each and the second character of the later one.
    constexpr size_t poseSize = SkeletalCreature::PoseLength + 1;
    for (const size_t place : {animation - 2 * poseSize, animation - poseSize, animation - poseSize + 1}) {
        for (const char character : {'z', '\0', '9', '/'}) {
            const AgentHandle copy = read(place, character);
            ASSERT_TRUE(copy.IsSkeletalCreature());
            SkeletalCreature& creature = copy.AsSkeletalCreature();
            // The copy has to survive both building its body from the damaged pose and the ticks
            // that follow.
            creature.RebuildBody();
            GetAgentManager().RegisterAgent(copy);
            for (int tick = 0; tick < 20; ++tick) Update(creature);
            EXPECT_TRUE(creature.IsResting());
            // The facing must be one of the directions, whatever character was read.
            EXPECT_LE(int(creature.GetFacing()), int(Facing::West));
            // Each round begins without the copy of the last one.
            GetAgentManager().KillAgent(copy);
        }
    }
    // The cursor follows the animation, which takes up its full length and one more character
    // however short it is.
    constexpr size_t cursor = SkeletalCreature::LongestAnimation + 1;
    // Poses begin at 0 and 3. A cursor of 1 is inside a number, 6 is at the R, and the others are
    // outside the animation.
    for (const char place : {1, 6, 9, 91, -3}) EXPECT_THROW(read(animation + cursor, place), BasicException) << place;
    // This copy was never registered, so it is discarded and not killed.
    EXPECT_NO_THROW(DiscardAgent(read(animation + cursor, 3)));
}

// From a stranger: clothes that say they belong to no part.
TEST_F(BodyFiles, LeaveClothesOnThePartThatHasThem) {
    SkeletalCreature& original = MakeSkeleton();
    // Without clothes the archive would hold no overlay to damage.
    original.DressAllParts(1, 0);
    std::string bytes = UnpackArchive(WriteAgent(original.GetSelfHandle(), QuillarksArchive::CloneAlone));
    constexpr std::string_view className = "BodyPartOverlay", startMarker = "OBST";
    const size_t overlay = bytes.find(className);
    ASSERT_NE(overlay, std::string::npos);
    // The four bytes behind the start marker say which part the overlay belongs to.
    const size_t part = bytes.find(startMarker, overlay) + startMarker.size();
    // Read as a little-endian number this is -2, which is no part.
    bytes.replace(part, 4, "\xFE\xFF\xFF\xFF");
    const AgentHandle copy = ReadAgent(PackArchive(bytes), QuillarksArchive::CloneAlone);
    ASSERT_TRUE(copy.IsSkeletalCreature());
    // Changing clothes has to cope with the overlay that was read.
    copy.AsSkeletalCreature().DressAllParts(0, 0);
    DiscardAgent(copy);
}

// From a stranger: a tail with a third piece, for which no pose has an angle.
TEST_F(BodyFiles, HoldNoMoreLimbsThanPoses) {
    SkeletalCreature& original = MakeSkeleton();
    auto& tip = static_cast<Limb&>(*original.GetBodyPart(BodyPart::TailTip));
    // The tip owns the new piece. Writing such a creature works; it is reading that refuses it.
    tip.next = std::make_unique<Limb>(tip.galleryName, 100, tip.baseImage, tip.kind, false);
    const std::string bytes = WriteAgent(original.GetSelfHandle(), QuillarksArchive::CloneAlone);
    EXPECT_THROW(ReadAgent(bytes, QuillarksArchive::CloneAlone), QuillarksArchive::Exception);
}

TEST_F(BodyFiles, TellWhyAWorldWithOtherCategoriesFails) {
    MakeSkeleton();
    ASSERT_TRUE(theWorld->Save());
    const std::pair<std::string, std::string> tags[] = {{"words", "Agent Categories"},
                                                        {"meadow", "Agent Classifiers"},
                                                        {"meadow", "Category Representative Algorithms"}};
    for (const auto& [name, tag] : tags) {
        const std::string file = "Catalogue/" + name + ".catalogue";
        std::string texts = *platform::ReadWholeFile(file);
        const size_t count = texts.find("ARRAY \"" + tag + "\" 12");
        ASSERT_NE(count, std::string::npos) << tag;
        // Turns the 12 of the array's header into 13.
        texts[texts.find("12", count) + 1] = '3';
        // The new entry makes the contents agree with the raised count. All three arrays grow
        // together, so the catalogue fits itself and only the saved world, made with 12
        // categories, does not fit it.
        texts.insert(texts.find('\n', count) + 1, "\"0 0 0\"\n");
        game.Write(file, texts);
    }
    // The changed files must be read before the new world is made.
    ASSERT_TRUE(GetApp().RefreshCatalogue());
    MakeWorld();
    EXPECT_FALSE(Load());
    EXPECT_THAT(loadError, HasSubstr("Agent Categories"));
}
