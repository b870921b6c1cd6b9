/*
 * Checks that secrets are sealed with a key file in the private data directory and open only while
 * that key is whole. One sealed text goes through the whole test: it is opened, damaged, tried
 * without its key and opened again once the key file is restored, so the order of the steps
 * matters.
 */
#include "platform/SecretStore.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "platform/Files.h"
#include "platform/SystemInfo.h"

using namespace platform;

TEST(SecretStore, SealsForThisUserOnly) {
    // The length is given because the text holds a zero byte, at which a plain literal would end
    // after 4 of the 10 bytes.
    const std::string secret = std::string("pass\0word\xFF", 10);
    const auto sealed = ProtectForUser(secret);
    ASSERT_TRUE(sealed);
    EXPECT_TRUE(sealed->starts_with("sealed1:"));
    EXPECT_EQ(sealed->find('\n'), std::string::npos);
    EXPECT_EQ(sealed->find("pass"), std::string::npos);
    EXPECT_NE(ProtectForUser(secret), sealed) << "equal secrets must not look equal";
    EXPECT_EQ(UnprotectForUser(*sealed), secret);
    EXPECT_EQ(UnprotectForUser(ProtectForUser("").value()), "");
    // Text without the prefix comes back as it is.
    EXPECT_EQ(UnprotectForUser("old and plain"), "old and plain");

    std::string damaged = *sealed;
    // Position 20 lies behind the 8 characters of the prefix, and the choice of letter makes sure
    // that something changes.
    damaged[20] = damaged[20] == 'A' ? 'B' : 'A';
    for (const std::string& bad : {damaged, sealed->substr(0, 30), std::string("sealed1:"), std::string("sealed1:%%%")})
        EXPECT_FALSE(UnprotectForUser(bad)) << bad;

    const std::string keyFile = GetPrivateDirectory(Private::Data).value() + "/secret.key";
    struct stat state;
    ASSERT_EQ(stat(keyFile.c_str(), &state), 0);
    EXPECT_EQ(state.st_mode & 0777, 0600u);
    const auto key = ReadWholeFile(keyFile);
    EXPECT_EQ(key->size(), 32u);

    ASSERT_TRUE(DeleteFile(keyFile));
    EXPECT_FALSE(UnprotectForUser(*sealed)) << "the key is gone";
    EXPECT_FALSE(GetFileInfo(keyFile)) << "opening makes no key";
    // A damaged key is never overwritten: the passwords that it sealed may still be rescued.
    ASSERT_TRUE(WriteWholeFile(keyFile, key->substr(0, 31)));
    EXPECT_FALSE(ProtectForUser(secret));
    EXPECT_EQ(ReadWholeFile(keyFile)->size(), 31u);
    ASSERT_TRUE(WriteWholeFile(keyFile, *key));
    EXPECT_EQ(UnprotectForUser(*sealed), secret);
}
