#include "persistence/QuillarksArchive.h"

#include <algorithm>
#include <istream>
#include <ostream>

#include "common/ErrorReport.h"
#include "persistence/Since.h"
#include "platform/Threads.h"

namespace {

constexpr std::string_view header =
    "Quillarks Evolution Engine - Archived information file. zLib 1.13 compressed.\x1A\x04";
constexpr int windowBits = 15;
constexpr int memoryLevel = 8;

// Each object is written, and read, inside the one that first refers to it. A writer keeps half of the stack free,
// because reading may take more of it: what was written must be readable.
constexpr size_t enoughForOneObject = 256 * 1024;

int32_t compressionLevel = 6;

}  // namespace

const int32_t QuillarksArchive::CompatibleVersion = Since::FacultyActivity;
const int32_t QuillarksArchive::CurrentVersion = Since::Next - 1;

void QuillarksArchive::SetCompressionLevel(int32_t level) {
    // The number comes from a game variable that any script can set; zlib refuses others, and no world could be saved.
    compressionLevel = std::clamp(level, Z_DEFAULT_COMPRESSION, Z_BEST_COMPRESSION);
}

// The public constructors delegate to this one: when they throw, the destructor runs and ends the zlib stream.
QuillarksArchive::QuillarksArchive(bool storing)
    : compressed(std::make_unique_for_overwrite<uint8_t[]>(BufferSize)),
      plain(std::make_unique_for_overwrite<uint8_t[]>(BufferSize)),
      storing(storing),
      stackReserve(storing ? platform::GetStackLeft() / 2 : enoughForOneObject) {
    if (storing) {
        if (deflateInit2(&zlib, compressionLevel, Z_DEFLATED, windowBits, memoryLevel, Z_DEFAULT_STRATEGY) != Z_OK)
            throw Exception("KXA0003: zlib failed to initialise");
    } else {
        if (inflateInit2(&zlib, windowBits) != Z_OK) throw Exception("KXA0001: zlib failed to initialise");
    }
}

QuillarksArchive::QuillarksArchive(std::istream& stream, bool upgrade59) : QuillarksArchive(false) {
    input = &stream;
    cursor = available = plain.get();

    char start[header.size()];
    input->read(start, header.size());
    bytesRead = uint32_t(input->gcount());
    if (std::string_view(start, bytesRead) != header) throw Exception("KXA0002: Not a quillarks archive");

    Read(version);
    if (version == Since::Seams && upgrade59) {
        version = Since::CameraSizes;
    } else if (version > CurrentVersion) {
        throw Exception(BuildErrorMessage("archive_error", 6, "QuillarksArchive::QuillarksArchive"));
    }
}

QuillarksArchive::QuillarksArchive(std::ostream& stream, int32_t wantedVersion) : QuillarksArchive(true) {
    output = &stream;
    zlib.next_out = compressed.get();
    zlib.avail_out = BufferSize;
    output->write(header.data(), header.size());
    version = wantedVersion == 0 ? CompatibleVersion : wantedVersion;
    Write(version);
}

QuillarksArchive::~QuillarksArchive() {
    for (const KnownObject& known : objectsRead)
        if (known.needsOwner && !known.hasOwner) delete known.object;
    try {
        Close();
    } catch (...) {
    }
}

void QuillarksArchive::Close() {
    if (closed) return;
    closed = true;
    if (!storing) {
        if (inflateEnd(&zlib) != Z_OK) throw Exception("KXA0014: zlib failed to close decompression stream");
        return;
    }

    zlib.next_in = plain.get();
    zlib.avail_in = uInt(fill);
    int result;
    do {
        result = deflate(&zlib, Z_FINISH);
        if (result != Z_OK && result != Z_STREAM_END) {
            deflateEnd(&zlib);
            throw Exception("KXA0016: zlib failed to finish compressed archive");
        }
        output->write(reinterpret_cast<const char*>(compressed.get()), BufferSize - zlib.avail_out);
        if (!output->good()) {
            deflateEnd(&zlib);
            throw Exception("KXA0015: failed to write compressed archive");
        }
        zlib.next_out = compressed.get();
        zlib.avail_out = BufferSize;
    } while (result != Z_STREAM_END);

    if (deflateEnd(&zlib) != Z_OK) throw Exception("KXA0016: zlib failed to finish compressed archive");
    if (!output->flush().good()) throw Exception("KXA0015: failed to write compressed archive");
}
