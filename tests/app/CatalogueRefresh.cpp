/*
 * Checks how RefreshCatalogue gathers texts from the game's folders, a second directory, the
 * current world and the user's own folder, and how it builds theAgentCategories from them. The
 * fixture writes configuration and catalogue files and has them read, so a test only adds or
 * changes files and refreshes again. theCatalogue and theAgentCategories are global, so a failed
 * refresh can be judged by what they still hold from the one before.
 */
#include <gmock/gmock.h>

#include "common/Catalogue.h"
#include "creature/AgentCategories.h"
#include "persistence/DirectoryManager.h"
#include "platform/Files.h"
#include "tests/app/OwnSettings.h"
#include "tests/persistence/GameFolder.h"

using testing::HasSubstr;

namespace {

// Items 11 and 12 are swapped in the first array, so a lookup that returned its own argument would
// fail. Item 4 of the second array is empty on purpose.
constexpr const char* decisions = R"(
ARRAY "Action Script To Neuron Mappings" 14 "0" "1" "2" "3" "4" "5" "6" "7" "8" "9" "10" "12" "11" "13"
ARRAY "Decision Offsets to Expected Agent Script" 14 "-1" "1" "2" "0" "" "-1" "4" "5" "-1" "-1" "-1" "-1" "12" "3"
)";
// A 0 in a classifier matches any number, and so does one that is left out: " 3  9" fits {3, 9,
// 1}. "0 0 0" takes whatever the others leave.
constexpr const char* categories = R"(
ARRAY "Agent Categories" 3 "toy" "button" "anything else"
ARRAY "Agent Classifiers" 3 "2 6 0" " 3  9" "0 0 0"
ARRAY "creature_error" 2 "" "Lengths differ"
)";

class CatalogueRefreshTest : public testing::Test {
  protected:
    CatalogueRefreshTest() {
        own.Write("machine.cfg",
                  "\"Game Name\" Meadow\n\"Main Directory\" .\n\"Auxiliary 1 Catalogue Directory\" More/\n");
        own.Write("user.cfg", "SplitDirectory 0\n");
        own.MakeFolders({"Catalogue", "My Worlds/Pond/Catalogue"});
        own.Write("Catalogue/decisions.catalogue", decisions);
        own.Write("Catalogue/categories.catalogue", categories);
        // The settings must be loaded after both files are written and before DirectoryManager
        // takes its folders from them.
        GetApp().LoadConfiguration();
        DirectoryManager::ReadFromConfigurationFiles();
    }
    ~CatalogueRefreshTest() override {
        DirectoryManager::SetCurrentWorldName(nullptr);
        theCatalogue.Clear();
    }
    // More/ did not exist when the constructor read the configuration, so the directories are read
    // again once it has a file.
    void UseSecondDirectory(const std::string& texts) {
        own.Write("More/more.catalogue", texts);
        DirectoryManager::ReadFromConfigurationFiles();
    }
    // Gives the message of the exception only. A refresh that returns false also yields "no
    // error", so that case needs a check of its own.
    static std::string GetError() {
        try {
            GetApp().RefreshCatalogue();
            return "no error";
        } catch (const Catalogue::Err& error) {
            return error.what();
        }
    }

    // As a member it is made before the constructor's body writes to it and outlives the
    // destructor's body.
    OwnSettings own;
};

}  // namespace

TEST_F(CatalogueRefreshTest, MakesTheTablesOfCreatures) {
    ASSERT_TRUE(GetApp().RefreshCatalogue());
    const AgentCategories& tables = theAgentCategories;
    EXPECT_EQ(tables.GetCount(), 3);
    EXPECT_EQ(tables.Find({2, 6, 4}), 0);
    EXPECT_EQ(tables.Find({3, 9, 1}), 1);
    EXPECT_EQ(tables.Find({4, 1, 1}), 2);
    EXPECT_EQ(tables.GetName(1), "button");
    // -1 and 3 lie just outside the three categories; joining both names checks at once that each
    // is empty.
    EXPECT_EQ(tables.GetName(-1) + tables.GetName(3), "");

    EXPECT_EQ(tables.DecisionToScript(11), 12);
    EXPECT_EQ(tables.ScriptToDecision(12), 11);
    EXPECT_EQ(tables.GetExpectedScript(12), 12);
    // An empty text counts as 0, unlike a number outside the table, which gives -1.
    EXPECT_EQ(tables.GetExpectedScript(4), 0);
    for (const int32_t unknown : {-1, 14}) {
        EXPECT_EQ(tables.DecisionToScript(unknown), -1);
        EXPECT_EQ(tables.ScriptToDecision(unknown), -1);
        EXPECT_EQ(tables.GetExpectedScript(unknown), -1);
    }

    // No file has "vocab_convert_chunks" yet, so these 18 changes are the program's own.
    ASSERT_EQ(tables.GetWordChanges().size(), 18u);
    EXPECT_EQ(tables.GetWordChanges()[5].from + tables.GetWordChanges()[5].to, "jd");
    // Texts are taken in pairs: "a" to "b" and "c" to "d". The fifth has no partner and is
    // dropped, which leaves two changes.
    UseSecondDirectory("TAG \"vocab_convert_chunks\" \"a\" \"b\" \"c\" \"d\" \"e\"");
    ASSERT_TRUE(GetApp().RefreshCatalogue());
    ASSERT_EQ(theAgentCategories.GetWordChanges().size(), 2u);
    EXPECT_EQ(theAgentCategories.GetWordChanges()[1].to, "d");
}

TEST_F(CatalogueRefreshTest, JoinsTheDirectories) {
    // "short" agrees with the other file as far as it goes, so the longer list is kept. "own"
    // differs, which is allowed only because of OVERRIDE.
    own.Write("Catalogue/words.catalogue", "TAG \"short\" \"a\" TAG OVERRIDE \"own\" \"mine\"");
    UseSecondDirectory("TAG \"short\" \"a\" \"b\" TAG \"own\" \"theirs\" \"too\" TAG \"new\" \"c\"");
    ASSERT_TRUE(GetApp().RefreshCatalogue());
    EXPECT_EQ(theCatalogue.GetText("short", 1), "b");
    EXPECT_EQ(theCatalogue.GetText("own", 0), "mine");
    EXPECT_EQ(theCatalogue.GetText("new", 0), "c");
}

// A file that an author has just spoilt must not leave the game without texts.
TEST_F(CatalogueRefreshTest, KeepsTheOldTextsWhenTheNewOnesAreOfNoUse) {
    own.Write("Catalogue/words.catalogue", "TAG \"word\" \"old\"");
    ASSERT_TRUE(GetApp().RefreshCatalogue());
    // This stays on disk through all the failures below, so any of them that replaced the texts
    // would show as "new" at the end.
    own.Write("Catalogue/words.catalogue", "TAG \"word\" \"new\"");

    own.Write("Catalogue/spoilt.catalogue", "TAG word");
    EXPECT_THAT(GetError(), HasSubstr("CLE0005"));
    // The broken file is rewritten first, or its error would come up again in place of the next
    // one.
    own.Write("Catalogue/spoilt.catalogue");
    UseSecondDirectory("TAG \"word\" \"other\"");
    EXPECT_THAT(GetError(),
                HasSubstr("CLE0019: Two tags with the same name \"word\" but different contents at item 0"));
    UseSecondDirectory("");
    own.Write("Catalogue/categories.catalogue", "TAG \"Agent Categories\" \"toy\"");
    EXPECT_THAT(GetError(), HasSubstr("CLE0015: Couldn't find Tag \"Agent Classifiers\""));
    // One name now faces three classifiers. This is no exception: the refresh returns false and
    // prints item 1 of "creature_error".
    own.Write("Catalogue/categories.catalogue", std::string(categories) + "TAG OVERRIDE \"Agent Categories\" \"toy\"");
    testing::internal::CaptureStderr();
    EXPECT_FALSE(GetApp().RefreshCatalogue());
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("Lengths differ"));

    EXPECT_EQ(theCatalogue.GetText("word", 0), "old");
    EXPECT_EQ(theAgentCategories.GetCount(), 3);
}

TEST_F(CatalogueRefreshTest, AddsTheTextsOfTheWorld) {
    DirectoryManager::SetCurrentWorldName([] { return std::string("Pond"); });
    ASSERT_TRUE(GetApp().RefreshCatalogue());
    // The broken tag at the end would throw in the game's own folder. In a world the refresh goes
    // on, "frog" from before the fault is kept, and the game's "creature_error" wins.
    own.Write("My Worlds/Pond/Catalogue/pond.catalogue",
              "TAG \"frog\" \"croak\" TAG \"creature_error\" \"mine\" TAG x");
    ASSERT_TRUE(GetApp().RefreshCatalogue());
    EXPECT_EQ(theCatalogue.GetText("frog", 0), "croak");
    EXPECT_EQ(theCatalogue.GetText("creature_error", 1), "Lengths differ");
    // Nor may the program lack one of its own.
    own.Write("My Worlds/Pond/Catalogue/pond.catalogue", "TAG OVERRIDE \"creature_error\" \"mine\"");
    ASSERT_TRUE(GetApp().RefreshCatalogue());
    EXPECT_EQ(theCatalogue.GetText("creature_error", 1), "Lengths differ");
    // Millions of texts fit into an archive of some kilobytes.
    own.Write("My Worlds/Pond/Catalogue/pond.catalogue", "TAG \"sand\" " + std::string(2'000'000, '"'));
    // Two million quotes make a million empty texts. The tag is left out, yet the refresh
    // succeeds.
    ASSERT_TRUE(GetApp().RefreshCatalogue());
    EXPECT_FALSE(theCatalogue.HasTag("sand"));
}

TEST_F(CatalogueRefreshTest, ChoosesTheLanguage) {
    EXPECT_EQ(App::GetLanguage(), "en");
    own.Write("Catalogue/words.catalogue", "TAG \"word\" \"tree\"");
    own.Write("Catalogue/words-de.catalogue", "TAG \"word\" \"Baum\"");
    UserConfig().Set("Language", "de");
    // Both files define "word" differently without a clash, because words-de stands in for words.
    ASSERT_TRUE(GetApp().RefreshCatalogue());
    EXPECT_EQ(theCatalogue.GetText("word", 0), "Baum");
    // That of the game alone comes first, and stays as its author has written it.
    const std::string ofGame = "# ours\nLanguage fr\n";
    own.Write("language.cfg", ofGame);
    EXPECT_EQ(App::GetLanguage(), "fr");
    EXPECT_EQ(own.Read("language.cfg"), ofGame);
}

// What packages have brought to a user who may not write to the game's own folders.
TEST(CatalogueOfUser, StandsInPlaceOfInstalledTexts) {
    GameFolder game;
    game.Set(MachineConfig(), "Auxiliary 1 Catalogue Directory", "More/");
    game.Set(UserConfig(), "SplitDirectory", "1");
    game.Write("Catalogue/game.catalogue", std::string(decisions) + categories);
    // Two files share this name, but the user's Kite.catalogue replaces only the one in the main
    // folder, whatever the case of its letters. "tail" from More/ therefore survives, and "red"
    // does not clash with "blue".
    game.Write("Catalogue/kite.catalogue", "TAG \"kite\" \"red\"");
    game.Write("More/kite.catalogue", "TAG \"tail\" \"long\"");
    game.Write("More/bird.catalogue", "TAG \"bird\" \"robin\"");
    ASSERT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
    const std::string ofUser = DirectoryManager::GetUserDirectory(CatalogueDirectory);
    platform::WriteWholeFile(ofUser + "Kite.catalogue", "TAG \"kite\" \"blue\"");
    platform::WriteWholeFile(ofUser + "bird.catalogue", "TAG \"bird\" \"wren\"");
    platform::WriteWholeFile(ofUser + "new.catalogue", "TAG \"new\" \"c\"");
    EXPECT_TRUE(GetApp().RefreshCatalogue());
    for (const auto& [tag, text] :
         {std::pair("kite", "blue"), std::pair("tail", "long"), std::pair("bird", "wren"), std::pair("new", "c")})
        EXPECT_EQ(theCatalogue.GetText(tag, 0), text);
    theCatalogue.Clear();
    // The user's folder is removed by hand, or its files would stand in for those of later tests.
    std::filesystem::remove_all(DirectoryManager::GetUserDirectory(MainDirectory));
}
