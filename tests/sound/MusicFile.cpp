/*
 * Writes music files made of a script and its waves, reads the script back and then damages the
 * files on purpose. Read goes through a real file in a test folder, and damage must end in a
 * shorter script or in an exception.
 */
#include "sound/music/MusicFile.h"

#include <gtest/gtest.h>

#include "common/File.h"
#include "tests/Support.h"

namespace {

class MusicFileTest : public testing::Test {
  protected:
    MusicFileTest() { LoadEngineCatalogue(); }

    std::string Read(const std::string& bytes) { return MusicFile::ReadScript(folder.Write("music", bytes)); }

    TestFolder folder;
    // folder is declared before this and is ready by the time Read needs it.
    const std::string whole = MusicFile::Make("Track(A)\n{ }\r\n// End\n", {std::string(16, 'x') + "wave"});
};

}  // namespace

TEST_F(MusicFileTest, KeepsTheScript) {
    // A bare \n comes back as \r\n, while a \r\n that was there already is not doubled.
    const std::string script = "Track(A)\r\n{ }\r\n// End\r\n";
    EXPECT_EQ(Read(whole), script);
    // The script does not stand in the file as readable text, but the wave's last bytes do.
    EXPECT_EQ(whole.find("Track"), std::string::npos);
    EXPECT_EQ(whole.substr(whole.size() - 4), "wave");
    // The script ends at its first zero byte, so two is lost.
    EXPECT_EQ(Read(MusicFile::Make(std::string("one\0two", 7), {})), "one");
}

TEST_F(MusicFileTest, BearsDamage) {
    const std::string script = Read(whole);
    for (size_t length = 1; length < whole.size(); ++length) {
        try {
            const std::string read = Read(whole.substr(0, length));
            // A file cut short gives the beginning of the script. Only below 20 bytes may it be
            // refused altogether.
            EXPECT_EQ(read, script.substr(0, read.size())) << length;
        } catch (const MusicFile::Damaged&) {
            EXPECT_LT(length, 20u);
        }
    }
    std::string damaged = whole;
    // Byte 11 is the highest of a little-endian length in bytes 8 to 11, so 0x80 makes it negative
    // and 0x7F makes it huge.
    damaged[11] = char(0x80);
    EXPECT_THROW(Read(damaged), MusicFile::Damaged) << "a length below 0";
    damaged[11] = char(0x7F);
    EXPECT_EQ(Read(damaged).substr(0, script.size()), script) << "a length beyond the end";
    // Byte 7 is likewise the highest of the script's place in the file.
    damaged[7] = char(0x7F);
    EXPECT_THROW(Read(damaged), MusicFile::Damaged) << "a place beyond the end";
    EXPECT_THROW(Read(""), File::FileException);
    EXPECT_THROW(MusicFile::ReadScript(folder / "missing"), File::FileException);
}
