/*
 * Tests how the archive lays out values, reads across its buffers and answers bad input, using
 * values rather than references between objects. Write runs a callback on an archive over a string
 * stream and returns the compressed bytes, and Read runs another callback over such bytes. Layouts
 * are compared after UnpackArchive has taken off header and compression. Damaged payloads are
 * built by hand and sent through PackArchive, so that the damage lies inside a valid compressed
 * stream and not in the compression itself.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "common/ErrorReport.h"
#include "persistence/Since.h"
#include "tests/persistence/ArchiveObjects.h"
#include "tests/Support.h"

using testing::HasSubstr;
using testing::ThrowsMessage;
using namespace std::string_literals;

namespace {

// Close comes before str(), so that whatever closing still puts out is part of the result. What
// Close throws reaches the caller.
std::string Write(const std::function<void(QuillarksArchive&)>& write,
                  int32_t version = QuillarksArchive::CurrentVersion) {
    std::ostringstream stream;
    QuillarksArchive archive(stream, version);
    write(archive);
    archive.Close();
    return stream.str();
}

// The constructor already checks the header and the version, so a refusal there leaves this
// function before the callback runs.
void Read(const std::string& bytes, const std::function<void(QuillarksArchive&)>& read) {
    std::istringstream stream(bytes);
    QuillarksArchive archive(stream);
    read(archive);
}

// Gives the four bytes as they lie in memory, so 1 becomes 01 00 00 00 on a little-endian machine.
// The byte strings written out in the layout test assume that order too.
std::string Number(int32_t number) {
    return std::string(reinterpret_cast<const char*>(&number), sizeof number);
}

TEST(Archive, LaysValuesOutAsStored) {
    enum class Colour : uint8_t { Red, Green };
    struct Point {
        int32_t x, y;
    };
    const std::string bytes = Write([](QuillarksArchive& archive) {
        archive.Write('a');
        archive.Write(int16_t(-2));
        archive.Write(true);
        archive.Write(1.0f);
        archive.Write(Point{1, 2});
        archive.Write(Colour::Green);
        archive.WriteString("");
        archive.WriteString("hill");
        archive.Write(std::vector<int16_t>{3, 4});
        archive.Write(std::map<int32_t, bool>{{7, true}});
    });
    // A bool takes four bytes, while an enum and a struct take just their own size: Green is the
    // single byte 1. Strings, vectors and maps begin with a count of four bytes, so "hill" is 4
    // and then its letters, and the map is 1, key 7, value 1. The s suffix keeps the literals from
    // ending at their first zero byte.
    EXPECT_EQ(UnpackArchive(bytes), Number(QuillarksArchive::CurrentVersion) + "a" + "\xFE\xFF" + Number(1) +
                                        "\0\0\x80\x3F"s + Number(1) + Number(2) + "\1" + Number(0) + Number(4) +
                                        "hill" + Number(2) + "\3\0\4\0"s + Number(1) + Number(7) + Number(1));
    // Asking for version 0 writes CompatibleVersion into the archive instead of 0.
    EXPECT_EQ(UnpackArchive(Write([](QuillarksArchive&) {}, 0)), Number(QuillarksArchive::CompatibleVersion));
}

// Everything crosses the ends of both buffers somewhere.
TEST(Archive, GivesBackMoreThanItsBuffersHold) {
    std::string noise(300000, '\0');
    // The shift binds tighter than the xor. For i = 16 this is 2 ^ 496 = 498, of which the char
    // keeps the low byte, 0xF2.
    for (size_t i = 0; i < noise.size(); ++i) noise[i] = char(i * i >> 7 ^ i * 31);
    const auto write = [&](QuillarksArchive& archive) {
        // Four bytes and one make records of five, 300000 bytes in all, so numbers start at odd
        // offsets as well and can be split by the end of a buffer.
        for (int32_t i = 0; i < 60000; ++i) {
            archive.Write(i);
            archive.Write(char(i));
        }
        archive.Write(noise.substr(0, 99999));
        archive.Write(noise.substr(0, 100000));
        archive.Write(std::vector<char>(noise.begin(), noise.end()));
        archive.Write(true);
    };
    const std::string bytes = Write(write);
    std::istringstream stream(bytes + "and something behind it");
    QuillarksArchive archive(stream);
    // The constructor has read from the stream before a callback could be set, so the sum starts
    // with that amount. The callback is given increments, not totals.
    int64_t reported = archive.GetBytesRead();
    archive.SetProgressCallback([&](int32_t count) { reported += count; });
    for (int32_t i = 0; i < 60000; ++i) {
        ASSERT_EQ(archive.Get<int32_t>(), i);
        ASSERT_EQ(archive.Get<char>(), char(i));
    }
    // These compare with == inside EXPECT_TRUE because a failing EXPECT_EQ would print both long
    // values.
    EXPECT_TRUE(archive.Get<std::string>() == noise.substr(0, 99999));
    EXPECT_TRUE(archive.Get<std::string>() == noise.substr(0, 100000));
    EXPECT_TRUE(archive.Get<std::vector<char>>() == std::vector<char>(noise.begin(), noise.end()));
    EXPECT_TRUE(archive.Get<bool>());
    // The end of the compressed stream is what counts: the text behind it is still there but is
    // not taken for data.
    EXPECT_THAT([&] { archive.Get<char>(); },
                ThrowsMessage<QuillarksArchive::Exception>("KXA0006: decompression stream ended before expected"));
    // The 23 is the length of the text appended behind the archive. It is counted because the
    // archive had taken it from the stream along with the compressed bytes.
    EXPECT_EQ(archive.GetBytesRead(), bytes.size() + 23);
    EXPECT_EQ(reported, archive.GetBytesRead());
}

TEST(Archive, RefusesWhatIsNoArchive) {
    const std::string good = Write([](QuillarksArchive&) {});
    std::string otherMark = good;
    // The header is 79 bytes long, so index 78 is its last byte, which is 4 in a good archive. The
    // cut to 78 bytes lacks just that one.
    otherMark[78] = 5;
    for (const std::string& bytes : {""s, good.substr(0, 78), otherMark})
        EXPECT_THAT([&] { Read(bytes, [](QuillarksArchive&) {}); },
                    ThrowsMessage<QuillarksArchive::Exception>("KXA0002: Not a quillarks archive"));
}

TEST(Archive, ReadsVersionsUpToItsOwn) {
    LoadEngineCatalogue();
    // Unlike 0, the version -1 is not replaced when writing and comes back as it was.
    const int32_t versions[] = {-1, 1, Since::Seams, QuillarksArchive::CurrentVersion};
    for (const int32_t version : versions)
        Read(Write([](QuillarksArchive&) {}, version),
             [&](QuillarksArchive& archive) { EXPECT_EQ(archive.GetVersion(), version); });
    EXPECT_THAT(
        [] { Read(Write([](QuillarksArchive&) {}, QuillarksArchive::CurrentVersion + 1), [](QuillarksArchive&) {}); },
        ThrowsMessage<QuillarksArchive::Exception>(
            BuildErrorMessage("archive_error", 6, "QuillarksArchive::QuillarksArchive")));

    // With true as second argument the reader reports CameraSizes for an archive that was written
    // as Seams.
    std::istringstream stream(Write([](QuillarksArchive&) {}, Since::Seams));
    EXPECT_EQ(QuillarksArchive(stream, true).GetVersion(), Since::CameraSizes);
}

TEST(Archive, DamagedSizesEndInErrors) {
    // Each payload starts with the version, as PackArchive adds only the header and the
    // compression.
    struct Case {
        std::string payload;
        std::function<void(QuillarksArchive&)> read;
        const char* error;
    };
    const auto readString = [](QuillarksArchive& archive) { archive.Get<std::string>(); };
    const auto readNumbers = [](QuillarksArchive& archive) { archive.Get<std::vector<int32_t>>(); };
    const auto readTexts = [](QuillarksArchive& archive) { archive.Get<std::vector<std::string>>(); };
    const auto readMap = [](QuillarksArchive& archive) { archive.Get<std::map<int32_t, int32_t>>(); };
    const auto readKinds = [](QuillarksArchive& archive) { archive.Get<std::vector<Classifier>>(); };
    const char* const ended = "KXA0006: decompression stream ended before expected";
    // Only strings have an error of their own for a negative size. Vectors and maps go on reading
    // elements until the data ends: "hill" is room for one int32_t and "hillhill" for one pair of
    // the map. Elements that take no bytes would never reach that end, so such a list has to be
    // refused by its count.
    const Case cases[] = {
        {Number(QuillarksArchive::CurrentVersion) + Number(-1), readString, "KXA0009: negative string size"},
        {Number(QuillarksArchive::CurrentVersion) + Number(5) + "hill", readString, ended},
        {Number(QuillarksArchive::CurrentVersion) + Number(0x7FFFFFFF) + "hill", readString, ended},
        {Number(QuillarksArchive::CurrentVersion) + Number(-1) + "hill", readNumbers, ended},
        {Number(QuillarksArchive::CurrentVersion) + Number(0x7FFFFFFF) + "hill", readNumbers, ended},
        {Number(QuillarksArchive::CurrentVersion) + Number(0x7FFFFFFF) + Number(0), readTexts, ended},
        {Number(QuillarksArchive::CurrentVersion) + Number(-1) + "hillhill", readMap, ended},
        // Classifiers of this version take no room.
        {Number(Since::Oldest - 1) + Number(-1), readKinds, "KXA0017: list of nothing"},
    };
    for (const Case& damaged : cases)
        EXPECT_THAT([&] { Read(PackArchive(damaged.payload), damaged.read); },
                    ThrowsMessage<QuillarksArchive::Exception>(damaged.error));
}

TEST(Archive, CutOffAnywhereItEndsInAnError) {
    const std::string whole = Write([](QuillarksArchive& archive) {
        for (uint32_t i = 0; i < 200; ++i) archive.Write(i * 2654435761u);
    });
    // The last length is the whole archive. It fails as well, because 201 numbers are asked for
    // and 200 were written.
    for (size_t length = 0; length <= whole.size(); ++length)
        EXPECT_THROW(Read(whole.substr(0, length),
                          [](QuillarksArchive& archive) {
                              for (int i = 0; i < 201; ++i) archive.Get<uint32_t>();
                          }),
                     QuillarksArchive::Exception)
            << length;
}

// Takes some bytes and then no more, as a full disk does.
class FullDisk : public std::stringbuf {
  public:
    explicit FullDisk(std::streamsize room) : room(room) {}
    // The count is taken off even when the write is refused, so once room is negative each later
    // write of any size fails too. Returning 0 makes the ostream set its badbit instead of
    // throwing.
    std::streamsize xsputn(const char* from, std::streamsize count) override {
        room -= count;
        return room < 0 ? 0 : std::stringbuf::xsputn(from, count);
    }

  private:
    std::streamsize room;
};

TEST(Archive, ReportsAFullDiskAtCloseOnly) {
    // A room of 10 is less than the 79 bytes of the header, 100 is a little more, and 70000 gives
    // out somewhere in the 400000 bytes of numbers.
    for (const std::streamsize room : {10, 100, 70000}) {
        FullDisk disk(room);
        std::ostream stream(&disk);
        QuillarksArchive archive(stream, QuillarksArchive::CurrentVersion);
        // Unsigned overflow wraps, so this is a fixed sequence with little to compress: 1,
        // 1015568748 and so on. None of these writes may throw, though the disk has long been
        // full.
        for (uint32_t i = 0, value = 1; i < 100000; ++i, value = value * 1664525 + 1013904223) archive.Write(value);
        EXPECT_THAT([&] { archive.Close(); },
                    ThrowsMessage<QuillarksArchive::Exception>("KXA0015: failed to write compressed archive"));
        // A second Close must be quiet, since an exception here would fail the test.
        archive.Close();
    }
}

// A script can set the level to anything; the world must still be saved.
TEST(Archive, TakesAnyCompressionLevel) {
    const auto write = [](QuillarksArchive& archive) { archive.WriteString(std::string(5000, 'x')); };
    for (const int32_t level : {-5, 0, 9, 1000}) {
        QuillarksArchive::SetCompressionLevel(level);
        const std::string bytes = Write(write);
        // The level is shared by all archives, so it is set back before anything is checked.
        QuillarksArchive::SetCompressionLevel(6);
        // Level 0 stores without compressing, and the header, version and size then come on top of
        // the 5000 letters. Levels out of range must still compress.
        EXPECT_EQ(bytes.size() > 5000, level == 0);
        Read(bytes, [](QuillarksArchive& archive) { EXPECT_EQ(archive.Get<std::string>().size(), 5000u); });
    }
}

}  // namespace
