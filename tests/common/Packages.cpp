/*
 * Checks how PrayManager finds, reads, caches and writes the chunks of package files. Refresh
 * scans the directories and builds an index from the chunk headers; GetChunk then loads the data
 * through a cache, and AddChunkToFile writes without touching the index. Most tests write packages
 * byte by byte, so that headers can lie about their data, and then compare the state, content or
 * error of a chunk. They also look at the folder, because a package found broken is renamed. The
 * last test covers the tag block that StringIntGroup writes.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <filesystem>
#include <utility>

#include "common/Catalogue.h"
#include "common/pray/PrayFile.h"
#include "common/pray/PrayManager.h"
#include "platform/Files.h"
#include "tests/Programs.h"
#include "tests/Support.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

// A manager for the packages of one folder.
class Packages : public testing::Test {
  protected:
    // The catalogue is global, so it is cleared before and after each test. It limits the
    // extension tame to 1000 unpacked bytes for a chunk and to the types GOOD and FINE; agents
    // gets no such entries.
    Packages() {
        theCatalogue.Clear();
        theCatalogue.ReadText(
            "ARRAY \"pray_uncompress_sanity_check tame\" 1 \"1000\"\n"
            "ARRAY \"pray_allow_chunks tame\" 2 \"GOOD\" \"FINE\"",
            "test");
        packages.resourceDirectories = {folder.Path()};
        packages.SetFileExtensions({"agents", "tame"});
    }
    ~Packages() override { theCatalogue.Clear(); }

    static std::string Chunk(const std::string& type, const std::string& name, const std::string& data,
                             int32_t uncompressedSize = -1, uint32_t flags = 0) {
        // Header and data are joined without a check, which lets a test claim sizes that are
        // false. With -1 the unpacked size equals the stored one, as for plain data. Flag 1 marks
        // the data as compressed, but nothing is compressed here.
        PrayChunkHeader header{type, name, int32_t(data.size()), uncompressedSize, flags};
        if (uncompressedSize == -1) header.uncompressedSize = header.storedSize;
        const auto bytes = header.Encode();
        return std::string(bytes.data(), bytes.size()) + data;
    }
    // The error that the script sees, without the path.
    std::string ReadError(const std::string& name) {
        try {
            packages.GetChunk(name);
            return "none";
        } catch (const PrayException& exception) {
            // The path follows the mark and changes with each temporary folder, so it is cut off.
            // A text without the mark is kept whole.
            const std::string text = exception.what();
            return std::to_string(exception.GetCode()) + " " + text.substr(0, text.find(" @ "));
        }
    }
    bool Exists(const std::string& name) const { return platform::GetFileInfo(folder / name).has_value(); }

    // Declared before the manager, so that the folder is destroyed after it.
    TestFolder folder;
    PrayManager packages;
};

}  // namespace

TEST_F(Packages, AreReadBackAsWritten) {
    const std::string longName(130, 'n');
    const std::string zeros(100'000, '\0');
    packages.AddChunkToFile("kite", "AGNT", folder / "a.agents", "content");
    packages.AddChunkToFile("empty", "AB", folder / "a.agents", "");
    packages.AddChunkToFile(longName, "FILE", folder / "a.agents", zeros);
    // Adding a chunk does not index it; the refresh below does.
    EXPECT_EQ(packages.CheckChunk("kite"), PrayManager::Missing);

    packages.Refresh();
    EXPECT_EQ(packages.CheckChunk("kite"), PrayManager::StoredCompressed);
    const PrayChunkPtr chunk = packages.GetChunk("kite");
    EXPECT_EQ(*chunk, "content");
    EXPECT_EQ(*packages.GetChunk("empty"), "");
    // The name field has 128 bytes, so of the 130 characters the last two are lost.
    EXPECT_EQ(*packages.GetChunk(longName.substr(0, 128)), zeros);
    EXPECT_THAT(packages.GetChunkNamesOfType("AGNT"), ElementsAre("kite"));
    EXPECT_THAT(packages.GetChunkNamesOfType("AGNTS"), IsEmpty());
    // A type always fills four bytes: shorter ones are padded with zeros, which belong to the
    // returned string.
    EXPECT_EQ(packages.GetChunkType("empty"), std::string("AB\0\0", 4));
    EXPECT_EQ(packages.GetChunkParentFile("kite"), folder / "a.agents");

    // What somebody holds stays in the cache.
    packages.CollectCache(false);
    // The variable chunk still holds kite. Nobody kept the result for empty, so that one is
    // dropped.
    EXPECT_EQ(packages.CheckChunk("kite"), PrayManager::Loaded);
    EXPECT_EQ(packages.CheckChunk("empty"), PrayManager::StoredCompressed);
    // With true even chunks in use leave the cache, but a holder keeps its data.
    packages.CollectCache(true);
    EXPECT_EQ(packages.CheckChunk("kite"), PrayManager::StoredCompressed);
    EXPECT_EQ(*chunk, "content");
}

// A package of some kilobytes may unpack to a hundred megabytes, and the next one, too.
TEST_F(Packages, DoNotStayInMemoryForGood) {
    packages.AddChunkToFile("silence", "FILE", folder / "a.agents", std::string(60'000'000, '\0'));
    packages.AddChunkToFile("calm", "FILE", folder / "b.agents", std::string(60'000'000, '\0'));
    packages.Refresh();
    packages.GetChunk("silence");
    EXPECT_EQ(packages.CheckChunk("silence"), PrayManager::Loaded);
    // Both chunks together take 120 million bytes. Loading the second therefore drops the first,
    // which nobody holds.
    const PrayChunkPtr held = packages.GetChunk("calm");
    EXPECT_EQ(packages.CheckChunk("silence"), PrayManager::StoredCompressed);
    EXPECT_EQ(packages.CheckChunk("calm"), PrayManager::Loaded);
}

TEST_F(Packages, OfTheSameChunkTheLastOneCounts) {
    folder.Write("a.agents", "PRAY" + Chunk("ONE1", "same", "first") + Chunk("ONE1", "same", "second"));
    folder.Write("b.agents", "PRAY" + Chunk("TWO2", "same", "third"));
    packages.Refresh();
    // Within a file the later chunk wins, and among files the one whose name sorts last.
    EXPECT_EQ(*packages.GetChunk("same"), "third");
    EXPECT_EQ(*packages.GetChunk("same", folder / "a.agents"), "second");
    // A path that is not indexed is no error: the chunk that counts overall is returned.
    EXPECT_EQ(*packages.GetChunk("same", folder / "c.agents"), "third");
    // Chunks that are hidden by a later one do not appear under their type either.
    EXPECT_THAT(packages.GetChunkNamesOfType("ONE1"), IsEmpty());
    EXPECT_THAT(packages.GetChunkNamesOfType("TWO2"), ElementsAre("same"));
}

TEST_F(Packages, ARefreshReadsOnlyWhatHasChanged) {
    folder.Write("a.agents", "PRAY" + Chunk("FILE", "a", "old"));
    packages.Refresh();
    packages.GetChunk("a");
    packages.Refresh();
    // The file is unchanged, so a second refresh leaves its loaded chunks alone.
    EXPECT_EQ(packages.CheckChunk("a"), PrayManager::Loaded);
    folder.Write("a.agents", "PRAY" + Chunk("FILE", "a", "newer"));
    // A loaded chunk is served from the cache without a look at the file, until a refresh sees the
    // change.
    EXPECT_EQ(*packages.GetChunk("a"), "old");
    packages.Refresh();
    EXPECT_EQ(*packages.GetChunk("a"), "newer");
}

// Authors make them anew while the game runs.
TEST_F(Packages, AreReadAsTheyAreNow) {
    const auto read = [&](const std::string& name) { return *packages.GetChunk(name, folder / "a.agents"); };
    folder.Write("a.agents", "PRAY" + Chunk("FILE", "text", "short") + Chunk("FILE", "kite", "old"));
    folder.Write("b.agents", "PRAY" + Chunk("FILE", "kite", "other"));
    packages.Refresh();
    folder.Write("a.agents", "PRAY" + Chunk("FILE", "text", "much longer") + Chunk("FILE", "kite", "new"));
    // The text before it grew from 5 to 11 bytes, so kite now starts 6 bytes later than the index
    // says. Without a refresh, GetChunk must notice this and look through the package again.
    EXPECT_EQ(read("kite"), "new");
    // Of the same size and time.
    const auto time = std::filesystem::last_write_time(folder / "a.agents");
    // The two chunks have changed places, and 11 + 3 bytes of data are as many as before, so
    // neither size nor time gives the change away.
    folder.Write("a.agents", "PRAY" + Chunk("FILE", "kite", "much newer!") + Chunk("FILE", "text", "new"));
    std::filesystem::last_write_time(folder / "a.agents", time);
    // The text has not been loaded yet, so this read goes to the file and finds the header of kite
    // at the old place. That must also drop the loaded kite, or the next line would still see its
    // old content.
    EXPECT_EQ(read("text"), "new");
    EXPECT_EQ(read("kite"), "much newer!");

    folder.Write("a.agents", "PRAY" + Chunk("FILE", "text", ""));
    // Emptying the cache forces the next read to go to the file, where kite is gone. The copy in
    // the other package then takes its place.
    packages.CollectCache(true);
    EXPECT_EQ(read("kite"), "other");
    folder.Write("b.agents", "PRAY" + Chunk("FILE", "bird", ""));
    packages.CollectCache(true);
    EXPECT_EQ(ReadError("kite"), "0 Chunk not found in PrayManager::GetChunk - kite");
    packages.Refresh();
    EXPECT_THAT(packages.GetChunkNamesOfType("FILE"), ElementsAre("bird", "text"));

    // All chunks of one version.
    packages.GetChunk("text");
    folder.Write("a.agents", "PRAY" + Chunk("FILE", "text", "newest"));
    // This drops what was loaded from the package of that chunk, so the next read gets the new
    // content without a full refresh.
    packages.UpdatePackageOf("text");
    EXPECT_EQ(read("text"), "newest");
}

// Where the system opens no further file, nobody knows what is in them.
TEST_F(Packages, ThatCannotBeOpenedStay) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer needs files of its own to look at exceptions";
#endif
    folder.Write("a.agents", "PRAY" + Chunk("FILE", "kite", "content"));
    packages.Refresh();
    folder.Write("a.agents", "PRAY" + Chunk("FILE", "kite", "new content"));
    EXPECT_EQ(RunInProcess([&] {
                  rlimit limit;
                  getrlimit(RLIMIT_NOFILE, &limit);
                  // Descriptors must now be below 3, and the standard streams occupy these
                  // numbers, so each attempt to open a file fails. This runs apart from the test
                  // program, whose own limit stays as it is.
                  const rlim_t before = std::exchange(limit.rlim_cur, 3);
                  setrlimit(RLIMIT_NOFILE, &limit);
                  const std::string error = ReadError("kite");
                  // This scan cannot open the changed package and must not take it for empty or
                  // broken. Once the limit is back, the next refresh has to find kite again.
                  packages.Refresh();
                  limit.rlim_cur = before;
                  setrlimit(RLIMIT_NOFILE, &limit);
                  packages.Refresh();
                  // The read under the limit must fail with code 1, for a file that cannot be
                  // opened, and not with 0, for an unknown chunk.
                  return error.starts_with("1 ") && ReadError("kite") == "none" ? 0 : 1;
              }),
              0);
}

TEST_F(Packages, OfStrangersNeverHideThoseOfTheGame) {
    const TestFolder inbox;
    // The inbox comes second and its file sorts last, so the usual order would let it win. Only
    // strangersDirectory puts it behind.
    packages.resourceDirectories = {folder.Path() + "/", inbox.Path() + "/"};
    packages.strangersDirectory = inbox.Path() + "/";
    inbox.Write("z.agents", "PRAY" + Chunk("FILE", "kite", "strange") + Chunk("FILE", "bird", "strange"));
    folder.Write("a.agents", "PRAY" + Chunk("FILE", "kite", "own"));
    packages.Refresh();
    EXPECT_EQ(*packages.GetChunk("kite"), "own");
    // Named by its path, the stranger's chunk is still within reach, and one without a rival is
    // found by name alone.
    EXPECT_EQ(*packages.GetChunk("kite", inbox / "z.agents"), "strange");
    EXPECT_EQ(*packages.GetChunk("bird"), "strange");
}

TEST_F(Packages, OfSomeThatChangeTheLastOneStillCounts) {
    folder.Write("a.agents", "PRAY" + Chunk("FILE", "same", "a") + Chunk("FILE", "own", ""));
    folder.Write("b.agents", "PRAY" + Chunk("FILE", "same", "b"));
    folder.Write("c.tame", "PRAY" + Chunk("GOOD", "same", "c"));
    const auto read = [&] {
        packages.Refresh();
        return *packages.GetChunk("same");
    };
    EXPECT_EQ(read(), "c");
    folder.Write("a.agents", "PRAY" + Chunk("FILE", "same", "new a"));
    // Reading a package again does not move it to the end of the order: c.tame still comes last.
    EXPECT_EQ(read(), "c");
    EXPECT_EQ(*packages.GetChunk("same", folder / "a.agents"), "new a");
    EXPECT_EQ(packages.CheckChunk("own"), PrayManager::Missing);
    // This is merely the beginning of the path of a.agents, which is enough to put its chunk
    // before the others at the next refresh.
    packages.preferredDirectory = folder / "a";
    EXPECT_EQ(read(), "new a");
    platform::DeleteFile(folder / "a.agents");
    // The catalogue has changed, too.
    theCatalogue.Clear();
    // The file c.tame itself has not changed, but its type GOOD is no longer allowed, so the
    // refresh must judge known packages anew. It is set aside, and b is what remains.
    theCatalogue.ReadText("ARRAY \"pray_allow_chunks tame\" 1 \"EVIL\"", "test");
    EXPECT_EQ(read(), "b");
    EXPECT_FALSE(Exists("c.tame"));
    platform::DeleteFile(folder / "b.agents");
    packages.Refresh();
    EXPECT_EQ(packages.CheckChunk("same"), PrayManager::Missing);
    EXPECT_THAT(packages.GetChunkNamesOfType("FILE"), IsEmpty());
}

TEST_F(Packages, BrokenOnesAreSetAsideByTheScan) {
    folder.Write("short.agents", "PRA");
    // A header has 144 bytes. This one lacks the last, so the scan ends there but keeps the chunk
    // before it.
    folder.Write("cut header.agents",
                 "PRAY" + Chunk("FILE", "whole", "data") + Chunk("FILE", "cut", "").substr(0, 143));
    folder.Write("other.agents", "RIFF");
    std::string backwards = Chunk("FILE", "backwards", "");
    // Type and name take 4 and 128 bytes, so the stored size begins at 132. A scan that believed
    // it would go round for ever.
    backwards.replace(132, 4, std::string("\x70\xFF\xFF\xFF", 4));  // -144: the same header again
    folder.Write("backwards.agents", "PRAY" + backwards);
    std::string silence;
    // Each of the two chunks claims 40 million bytes, and the file is refused, although a single
    // one of 60 million passes below. The scan thus weighs more than the size of one chunk.
    for (const char* const name : {"a", "b"}) silence += Chunk("FILE", name, std::string(40'000, 'x'), 40'000'000, 1);
    folder.Write("silence.agents", "PRAY" + silence);
    folder.Write("some silence.agents", "PRAY" + Chunk("FILE", "some", std::string(60'000, 'x'), 60'000'000, 1));
    // The same thousandfold growth that a FILE chunk may claim is too much for an AGNT chunk, even
    // at 15 million bytes. Sixtyfold, as in the script below, is accepted.
    folder.Write("blanks.agents", "PRAY" + Chunk("AGNT", "blanks", std::string(15'000, 'x'), 15'000'000, 1));
    folder.Write("script.agents", "PRAY" + Chunk("AGNT", "script", std::string(100'000, 'x'), 6'000'000, 1));
    // Drawings in one colour or two, as authors keep them under types of their own.
    std::string scenes;
    for (const char* const name : {"hill", "pond", "shed", "cave", "gate", "nest"})
        scenes += Chunk("SCEN", name, std::string(100'000, 'x'), 6'300'000, 1);
    folder.Write("scenes.agents", "PRAY" + scenes);
    // One forbidden type condemns the whole package, including its allowed chunk. The extension in
    // capitals falls under the same limits.
    folder.Write("blocked.TAME", "PRAY" + Chunk("GOOD", "good", "") + Chunk("EVIL", "evil", ""));
    folder.Write("allowed.tame", "PRAY" + Chunk("FINE", "fine", ""));
    packages.Refresh();

    // Three bytes are too few to tell a package, and such a file is left where it is.
    EXPECT_TRUE(Exists("short.agents"));
    EXPECT_EQ(packages.CheckChunk("whole"), PrayManager::StoredPlain);
    EXPECT_EQ(packages.CheckChunk("cut"), PrayManager::Missing);
    // The data is no compressed stream at all, yet the chunk is listed: the scan judges headers
    // and does not unpack.
    EXPECT_EQ(packages.CheckChunk("some"), PrayManager::StoredCompressed);
    EXPECT_EQ(packages.CheckChunk("script"), PrayManager::StoredCompressed);
    EXPECT_EQ(packages.CheckChunk("pond"), PrayManager::StoredCompressed);
    EXPECT_EQ(packages.CheckChunk("good"), PrayManager::Missing);
    EXPECT_EQ(packages.CheckChunk("fine"), PrayManager::StoredPlain);
    for (const char* name : {"other.agents", "backwards.agents", "silence.agents", "blanks.agents", "blocked.TAME"}) {
        EXPECT_FALSE(Exists(name)) << name;
        EXPECT_TRUE(Exists(std::string(name) + ".detected_broken")) << name;
    }

    // It may be the only copy of something: a second one does not replace the first.
    folder.Write("other.agents", "JUNK");
    packages.Refresh();
    EXPECT_EQ(folder.Read("other.agents.detected_broken"), "RIFF");
    // The name for broken files was taken, so a number is added to it.
    EXPECT_EQ(folder.Read("other.agents.detected_broken.1"), "JUNK");
}

TEST_F(Packages, BrokenChunksAreErrors) {
    const std::string zlibStream("\x78\x9C\x4B\x04\x00\x00\x62\x00\x62", 9);  // "a"
    struct Case {
        std::string content;
        std::string error;
    };
    // Cut to 300 bytes, the chunk makes a file of 304: the claimed 300 bytes could fit, but after
    // the header only 156 are left, which is code 4 or 5. Cut to 200, the file has 204 bytes and
    // the claim alone exceeds it, which is code 12. The limit for tame is 1000, so 1001 is just
    // too much. Code -3 is what zlib returns for damaged data.
    const Case cases[] = {
        {Chunk("GOOD", "c", zlibStream, 1, 1), "none"},
        {Chunk("GOOD", "c", "data", 5), "6 size doesn't match usize (reading uncompressed data) - c"},
        {Chunk("GOOD", "c", std::string(300, 'x')).substr(0, 300),
         "4 File too short in PrayManager::GetChunk (Reading uncompressed Data) - c"},
        {Chunk("GOOD", "c", std::string(300, 'x')).substr(0, 200),
         "12 Size told is bigger than file or is negative (reading uncompressed data) - c"},
        {Chunk("GOOD", "c", std::string(300, 'x'), 5, 1).substr(0, 200),
         "12 Compressed size told is bigger than file or is negative (reading compressed data) - c"},
        {Chunk("GOOD", "c", std::string(300, 'x'), 5, 1).substr(0, 300),
         "5 File to short in PrayManager::GetChunk (Reading compressed Data) - c"},
        {Chunk("GOOD", "c", "data", 5, 1), "6 Decompression failed with error code -3 in PrayManager::GetChunk - c"},
        {Chunk("GOOD", "c", zlibStream, 2, 1),
         "6 Data size mismatch after decompress in PrayManager::GetChunk (Checking uncompressed data) - c"},
        {Chunk("GOOD", "c", zlibStream, 1001, 1),
         "12 Uncompressed size suspiciously big or is negative (see catalogue entry \"pray_uncompress_sanity_check "
         "tame\") for extension tame - c"},
    };
    for (const Case& entry : cases) {
        folder.Write("a.tame", "PRAY" + entry.content);
        packages.Refresh();
        EXPECT_EQ(ReadError("c"), entry.error);
        // A failure while reading sets the package aside, just as the scan does, so the file keeps
        // its name only in the case without an error.
        EXPECT_EQ(Exists("a.tame"), entry.error == "none") << entry.error;
    }
    // The index knows it until the next refresh.
    EXPECT_EQ(ReadError("c"), "1 Error Opening file in PrayManager::GetChunk - c");
    packages.Refresh();
    EXPECT_EQ(ReadError("c"), "0 Chunk not found in PrayManager::GetChunk - c");

    // Letter case hides nobody from the limits.
    folder.Write("a.Tame", "PRAY" + Chunk("GOOD", "c", zlibStream, 1001, 1));
    packages.Refresh();
    EXPECT_THAT(ReadError("c"), StartsWith("12 Uncompressed size suspiciously big"));

    // Without a limit for the extension: nobody can make the engine reserve gigabytes by a few bytes.
    folder.Write("a.agents", "PRAY" + Chunk("GOOD", "c", zlibStream, 0x7FFFFFFF, 1));
    packages.Refresh();
    EXPECT_EQ(ReadError("c"), "6 Decompression failed with error code -3 in PrayManager::GetChunk - c");
}

TEST_F(Packages, NoDamagedByteChangesWhatIsRead) {
    packages.AddChunkToFile("kite", "AGNT", folder / "a.agents", "content of the kite");
    const std::string sound = folder.Read("a.agents");
    int readCount = 0;
    for (size_t i = 0; i < sound.size(); ++i) {
        std::string damaged = sound;
        // Each byte in turn gets two of its bits flipped, so it always differs from the original.
        damaged[i] ^= 0x11;
        folder.Write("a.agents", damaged);
        // A new manager has no cache or index from the previous round. For each damaged file, a
        // missing chunk, an exception or the right content will do, but never wrong content.
        PrayManager reader;
        reader.resourceDirectories = {folder.Path()};
        reader.SetFileExtensions({"agents"});
        reader.Refresh();
        if (reader.CheckChunk("kite") == PrayManager::Missing) continue;
        try {
            EXPECT_EQ(*reader.GetChunk("kite"), "content of the kite") << i;
            ++readCount;
        } catch (const PrayException&) {
        }
    }
    // Type and the unused flags only, and what follows the end of the name.
    EXPECT_LT(readCount, 140);
}

TEST_F(Packages, AChunkIsAddedWholeOrNotAtAll) {
    // Returns the error code, or -1 when the chunk was added.
    const auto add = [&](const std::string& file, const std::string& name) {
        try {
            packages.AddChunkToFile(name, "FILE", folder / file, "data");
            return -1;
        } catch (const PrayException& exception) {
            return int(exception.GetCode());
        }
    };
    folder.Write("a.agents", "PRAY" + Chunk("FILE", "known", "data"));
    packages.Refresh();
    // A name the index knows is refused even for another package, and before the new file is
    // created.
    EXPECT_EQ(add("b.agents", "known"), PrayException::AlreadyThere);
    EXPECT_FALSE(Exists("b.agents"));
    EXPECT_EQ(add("missing/b.agents", "new"), PrayException::CannotWrite);

    folder.Write("short.agents", "PR");
    folder.Write("other.agents", "other bytes");
    EXPECT_EQ(add("short.agents", "new"), PrayException::TooShortForPackage);
    EXPECT_EQ(add("other.agents", "new"), PrayException::NotAPackage);
    // Adding to a foreign file sets it aside with its content, as the scan would.
    EXPECT_EQ(folder.Read("other.agents.detected_broken"), "other bytes");
}

// Players copy a game without taking room for it, and archives keep such names.
TEST_F(Packages, GrowUnderOneNameOnly) {
    packages.AddChunkToFile("kite", "AGNT", folder / "a.agents", "content");
    // Both names now lead to the same file, so bytes appended in place would show under kept as
    // well.
    std::filesystem::create_hard_link(folder / "a.agents", folder / "kept");
    const std::string before = folder.Read("kept");
    packages.AddChunkToFile("ball", "AGNT", folder / "a.agents", "more");
    EXPECT_EQ(folder.Read("kept"), before);
    // The package begins with its former content and has grown, while the other name still leads
    // to the old file.
    EXPECT_TRUE(folder.Read("a.agents").starts_with(before) && folder.Read("a.agents") != before);
}

TEST(TagBlock, HasAFixedForm) {
    StringIntGroup group;
    group.SetInteger("a", 1);
    group.SetString("b", "xy");
    // First come the integers, then the strings, each part led by its count. A tag is the length
    // of its name, the name and the value, and a string value has its own length in front. Numbers
    // take 4 bytes with the lowest first.
    const std::string bytes("\1\0\0\0\1\0\0\0a\1\0\0\0\1\0\0\0\1\0\0\0b\2\0\0\0xy", 28);
    EXPECT_EQ(group.Write(), bytes);
    // Without tags only the two counts remain, 4 zero bytes each.
    EXPECT_EQ(StringIntGroup().Write(), std::string(8, '\0'));

    // One that breaks off keeps what is complete.
    for (size_t length = 0; length <= bytes.size(); ++length) {
        const StringIntGroup read = StringIntGroup::Read(std::string_view(bytes).substr(0, length));
        // The count and the integer tag end after 4 + 4 + 1 + 4 = 13 bytes. The string tag is
        // complete only with the last of the 28.
        EXPECT_EQ(read.integerTags.size(), length >= 13 ? 1 : 0) << length;
        EXPECT_EQ(read.stringTags.size(), length == bytes.size() ? 1 : 0) << length;
    }
    std::string value = "old";
    // The tag a exists, but as an integer. The lookup fails and leaves the variable as it was.
    EXPECT_FALSE(group.GetString("a", value));
    EXPECT_EQ(value, "old");
    EXPECT_TRUE(group.GetString("b", value));
    EXPECT_EQ(value, "xy");
}
