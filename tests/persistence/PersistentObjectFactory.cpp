/*
 * Checks that the factory makes an object for each class name in the list of stored names, and
 * nothing for a name that differs in the slightest.
 */
#include "persistence/PersistentObjectFactory.h"

#include <gtest/gtest.h>
#include <SDL3/SDL_init.h>

#include <sstream>

#include "tests/Support.h"

namespace {

// The names that stored archives hold. Renaming one makes every world unreadable.
constexpr char classNames[] =
    "Classifier BodyPart Body Limb EntityImage ClonedEntityImage EntityImageWithEmbeddedCamera Agent CameraPart "
    "CompoundAgent CompoundPart InputPort OutputPort PointerAgent Port PortBundle SimpleAgent UIButton UIText "
    "UIFixedText UIGraph UIGenerative Vehicle Camera RemoteCamera MainCamera ZELKMachine DebugInfo MacroScript "
    "Scriptorium BodyPartOverlay CreatureAgent CreatureHead ExpressiveFaculty Faculty Genome LifeFaculty "
    "LinguisticFaculty MotorFaculty MusicFaculty ReproductiveFaculty SensoryFaculty SkeletalCreature Voice Brain "
    "BrainComponent Instinct Lobe SVRule Tract Biochemistry Organ Receptor ClonedGallery TintManager Map Door "
    "Room MetaRoom Link SoundManager MusicManager";

TEST(PersistentObjectFactory, MakesEveryClassByItsStoredName) {
    LoadEngineCatalogue();
    SDL_InitSubSystem(SDL_INIT_AUDIO);  // a sound manager opens the device
    std::istringstream names(classNames);
    std::string missing;
    for (std::string name; names >> name;) {
        // A name that makes nothing is added to a list instead of ending the loop, so one run
        // shows the whole gap. An object must also report the name it was made by.
        const std::unique_ptr<PersistentObject> object = PersistentObjectFactory::Create(name);
        if (object)
            EXPECT_EQ(object->GetClassName(), name);
        else
            missing += " " + name;
    }
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    EXPECT_EQ(missing, "");
}

TEST(PersistentObjectFactory, TakesNamesAsTheyAreWritten) {
    // Matching is exact: another letter case, one blank at the end or an empty name gives a null
    // pointer, not an exception or a default object.
    for (const char* name : {"", "classifier", "Classifier ", "Creature", "PersistantObject"})
        EXPECT_EQ(PersistentObjectFactory::Create(name), nullptr) << name;
}

}  // namespace
