/*
 * Checks that settings are kept in the registry and that they pass between it and configuration
 * files in both directions. The first test works on one key step by step, each expectation resting
 * on what the calls before it wrote or left alone. The second imports registry values into
 * configurations and exports directories back.
 */
#include "common/Registry.h"

#include <gtest/gtest.h>

#include "common/ConfigFile.h"
#include "platform/Files.h"
#include "tests/Support.h"

TEST(Registry, ReadsAndDocumentsSettings) {
    Registry registry;
    registry.SetProductKey("Registry test");
    std::string text = "default";
    int32_t number = 5;
    EXPECT_FALSE(registry.GetString("Sounds", text, true));
    EXPECT_FALSE(registry.GetInteger("Width", number));

    // Missing values are only written below a key that exists.
    EXPECT_TRUE(registry.SetString("Language", "de"));
    // The last argument decides whether a missing text is written: "x" is not stored by the first
    // call but by the second, which still returns false.
    text = "x";
    EXPECT_FALSE(registry.GetString("Sounds", text, false));
    EXPECT_FALSE(registry.GetString("Sounds", text, true));
    text = "y";
    EXPECT_TRUE(registry.GetString("Sounds", text, true));
    EXPECT_EQ(text, "x");
    // A missing number is written without being asked for, so 5 is stored here and replaces the 6
    // below.
    EXPECT_FALSE(registry.GetInteger("Width", number));
    number = 6;
    EXPECT_TRUE(registry.GetInteger("Width", number));
    EXPECT_EQ(number, 5);

    // A value of the other kind stays.
    EXPECT_FALSE(registry.GetInteger("Language", number));
    EXPECT_FALSE(registry.GetString("Width", text, true));
    EXPECT_TRUE(registry.GetString("Language", text, false));
    EXPECT_EQ(text, "de");
    EXPECT_TRUE(registry.GetInteger("Width", number));

    // The same product under another company name is a separate key.
    Registry other;
    other.SetProductKey("Registry test", "Orrowline Technology");
    EXPECT_FALSE(other.GetString("Language", text, false));
}

TEST(Registry, SettingsFilesTakeOverWhatIsThere) {
    const TestFolder folder;
    Registry registry;
    registry.SetProductKey("Import test");
    registry.SetString("Language", "de");
    // An empty registry value does not override the file, so "kept" survives just as it does for
    // the missing one.
    registry.SetString("Empty", "");
    ConfigFile config;
    ASSERT_TRUE(config.Load(folder.Write("user.cfg", "Empty kept\nMissing kept\n")));
    for (const char* name : {"Language", "Empty", "Missing"}) ImportRegistryString(name, registry, config);
    EXPECT_EQ(config.GetString("Language"), "de");
    EXPECT_EQ(config.GetString("Empty"), "kept");
    EXPECT_EQ(config.GetString("Missing"), "kept");

    ASSERT_TRUE(MachineConfig().Load(folder.Write("machine.cfg", "\"Sounds Directory\" Sounds\n")));
    ImportRegistryStringWithPrefix("Language", registry, "Auxiliary 1 ");
    EXPECT_EQ(MachineConfig().GetString("Auxiliary 1 Language"), "de");
    ExportDirectoryToRegistry("Sounds Directory", registry);
    ExportDirectoryToRegistry("Images Directory", registry);
    std::string directory;
    EXPECT_TRUE(registry.GetString("Sounds Directory", directory, false));
    // The relative directory is exported as an absolute path with a slash at its end.
    EXPECT_EQ(directory, platform::AbsolutePath("Sounds") + "/");
    EXPECT_FALSE(registry.GetString("Images Directory", directory, false));
    // For the tests that follow.
    for (const char* key : {"Sounds Directory", "Auxiliary 1 Language"}) MachineConfig().Remove(key);
}
