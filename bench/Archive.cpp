/*
 * Compares the archive with bare zlib on the same data, in both directions. Records makes the
 * values once, Stored holds them as a finished archive, and Payload unpacks that archive again to
 * get the plain bytes for zlib. Each of the three is built on first use and then kept, so a
 * benchmark has to touch what it needs before its timed loop.
 */
#include <benchmark/benchmark.h>

#include <random>
#include <sstream>

#include "persistence/QuillarksArchive.h"

// Small values as a world holds them, through the archive and through zlib alone.

namespace {

struct Record {
    int32_t numbers[4];
    uint32_t textLength;
};

constexpr std::string_view letters = "the quick brown fox jumps over the lazy dog";

const std::vector<Record>& Records() {
    static const std::vector<Record> records = [] {
        std::mt19937 random(1);
        std::vector<Record> made;
        // A record counts 20 bytes for its five numbers plus its text. The step runs after the
        // body, so back() has a record to look at. With texts of 5.5 letters on average this gives
        // about 780,000 records.
        for (size_t bytes = 0; bytes < 20'000'000; bytes += 20 + made.back().textLength) {
            Record record{};
            // Mostly small numbers, as in real worlds.
            for (int32_t& number : record.numbers) number = int32_t(random() % 3 == 0 ? random() : random() % 1000);
            record.textLength = random() % 12;
            made.push_back(record);
        }
        return made;
    }();
    return records;
}

void WriteRecords(std::ostream& stream) {
    QuillarksArchive archive(stream, QuillarksArchive::CurrentVersion);
    for (const Record& record : Records()) {
        for (const int32_t number : record.numbers) archive.Write(number);
        // The mask gives a start of 0 to 15 even for a negative number, and the length is at most
        // 11. The end is thus 26 at most, within the 43 letters, and the text is never cut short.
        archive.WriteString(letters.substr(record.numbers[0] & 15, record.textLength));
    }
    archive.Close();
}

const std::string& Stored() {
    static const std::string stored = [] {
        std::ostringstream stream;
        WriteRecords(stream);
        return stream.str();
    }();
    return stored;
}

// What the archive's header takes.
constexpr size_t headerSize = 79;

const std::string& Payload() {
    static const std::string payload = [] {
        std::string bytes(24'000'000, '\0');
        // Goes in as the room available and comes back as the length unpacked, to which the string
        // is then cut.
        uLongf size = bytes.size();
        uncompress(reinterpret_cast<Bytef*>(bytes.data()), &size,
                   reinterpret_cast<const Bytef*>(Stored().data()) + headerSize, Stored().size() - headerSize);
        bytes.resize(size);
        return bytes;
    }();
    return payload;
}

void ArchiveWrite(benchmark::State& state) {
    // Called only to have the records made before the timing starts.
    Records();
    for (auto _ : state) {
        std::ostringstream stream;
        WriteRecords(stream);
        benchmark::DoNotOptimize(stream);
    }
}

void ZlibDeflate(benchmark::State& state) {
    const std::string& payload = Payload();
    // compressBound gives the largest size the result can have, so the buffer fits whatever the
    // data.
    std::string packed(compressBound(payload.size()), '\0');
    for (auto _ : state) {
        // Set anew in each pass, because compress2 overwrites it with the packed length.
        uLongf size = packed.size();
        compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(payload.data()),
                  payload.size(), 6);
        benchmark::DoNotOptimize(size);
    }
}

void ArchiveRead(benchmark::State& state) {
    std::istringstream stream(Stored());
    int64_t sum = 0;
    std::string text;
    for (auto _ : state) {
        // A stream that has failed ignores seekg, so its flags are cleared first.
        stream.clear();
        stream.seekg(0);
        QuillarksArchive archive(stream);
        // The archive holds no count of the records, so it is taken from Records. The reads must
        // follow the order of WriteRecords: four numbers, then the text.
        for (size_t left = Records().size(); left > 0; --left) {
            for (int i = 0; i < 4; ++i) sum += archive.Get<int32_t>();
            archive.Read(text);
            sum += int64_t(text.size());
        }
    }
    // The sum uses every value read, which keeps the compiler from dropping the reads.
    benchmark::DoNotOptimize(sum);
}

void ZlibInflate(benchmark::State& state) {
    std::string payload(Payload().size(), '\0');
    const std::string& stored = Stored();
    for (auto _ : state) {
        uLongf size = payload.size();
        uncompress(reinterpret_cast<Bytef*>(payload.data()), &size,
                   reinterpret_cast<const Bytef*>(stored.data()) + headerSize, stored.size() - headerSize);
        benchmark::DoNotOptimize(payload);
    }
}

BENCHMARK(ZlibDeflate)->Unit(benchmark::kMillisecond);
BENCHMARK(ArchiveWrite)->Unit(benchmark::kMillisecond);
BENCHMARK(ZlibInflate)->Unit(benchmark::kMillisecond);
BENCHMARK(ArchiveRead)->Unit(benchmark::kMillisecond);

}  // namespace
