/*
 * Reads one script value from raw bytes, copies it and compares the copy with it. The seeds are
 * numbers in the byte order of the machine, laid out by Pack, with text between them. Run wraps
 * its input in an archive first, because a value can only be read through one here.
 */
#include <sstream>

#include "fuzz/Fuzzer.h"
#include "persistence/QuillarksArchive.h"
#include "script/values/ZELKVar.h"

// Values as archives hold them, without the archive around them.

namespace {

std::string Pack(std::initializer_list<int32_t> numbers) {
    return std::string(reinterpret_cast<const char*>(numbers.begin()), numbers.size() * sizeof(int32_t));
}

std::vector<std::string> MakeSeeds() {
    // The 4 is the length of "hill". The last seed below contains this whole text value twice.
    const std::string text = Pack({2, 4}) + "hill" + Pack({0});
    return {Pack({0, 7, 0}),
            Pack({1, 0x3F000000, 1}),
            text,
            Pack({3, -2, 0}),
            Pack({5, 0, 0}),
            Pack({4, 3}) + Pack({0, 1, 0}) + Pack({4, 1}) + text + Pack({0}) + text + Pack({0})};
}

void Run(const std::string& input) {
    std::stringstream stream;
    QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
    writer.WriteBytes(input.data(), input.size());
    writer.Close();
    try {
        QuillarksArchive reader(stream);
        ZELKVar value;
        value.Read(reader);
        const ZELKVar copy = value;
        // KeyLess is called only if Equals holds, and neither result is checked.
        static_cast<void>(copy.Equals(value) && copy.KeyLess(value));
    } catch (const QuillarksArchive::Exception&) {
    }
}

const FuzzTarget target("values", MakeSeeds, Run);

}  // namespace
