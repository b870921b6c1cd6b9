/*
 * Adds to a crash report that already stands on disk: first the loaded modules, then the backtrace
 * resolved through the map file or, where that fails, the reason. The map is read once from front
 * to back: FindSymbolTable stops right behind the heading of the table and ReadSymbols goes on
 * from there with the same stream, so the two have to run in this order. Symbols are compared as
 * addresses in memory, not as those of the map, and their names are undecorated only when they are
 * written.
 */
#include "platform/CrashSymbols.h"

#include <cxxabi.h>
#include <fcntl.h>
#include <link.h>

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <limits>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "platform/CrashReportFile.h"
#include "platform/Descriptor.h"
#include "platform/Process.h"

namespace platform {

namespace {

// What a symbol server knows the module by.
std::string GetModuleId(const dl_phdr_info& module) {
    for (const auto& part : std::span(module.dlpi_phdr, module.dlpi_phnum)) {
        if (part.p_type != PT_NOTE) continue;
        const char* const notes = reinterpret_cast<const char*>(module.dlpi_addr + part.p_vaddr);
        // Name and content are both padded to the segment's alignment. With an alignment of 4, a
        // header of 12 bytes and a name of 4 put the content at 16; 20 bytes of it end at 36,
        // where the next note begins.
        const auto align = [&](size_t offset) { return (offset + part.p_align - 1) / part.p_align * part.p_align; };
        ElfW(Nhdr) header;
        // An alignment of 0 skips the segment, since align divides by it.
        for (size_t at = 0; part.p_align > 0 && at + sizeof header < part.p_memsz;) {
            std::memcpy(&header, notes + at, sizeof header);
            const char* const name = notes + at + sizeof header;
            const size_t content = align(at + sizeof header + header.n_namesz);
            at = align(content + header.n_descsz);
            // Sizes that reach past the segment end its search before name or content is read.
            if (at > part.p_memsz) break;
            // The length of 4 includes the terminating zero, which memcmp compares as well.
            if (header.n_type != NT_GNU_BUILD_ID || header.n_namesz != 4 || std::memcmp(name, "GNU", 4) != 0) continue;
            std::string id;
            // Where char is signed, a byte from 0x80 on would shift to a negative index without
            // the cast.
            for (const char byte : std::span(notes + content, header.n_descsz))
                id.append({"0123456789abcdef"[uint8_t(byte) >> 4], "0123456789abcdef"[byte & 15]});
            return id;
        }
    }
    return "(no id)";
}

// First and last address of a module in memory.
std::pair<uintptr_t, uintptr_t> GetModuleRange(const dl_phdr_info& module) {
    // The second value ends up one past the final byte, so an address inside is strictly below it.
    uintptr_t first = std::numeric_limits<uintptr_t>::max(), last = 0;
    for (const auto& part : std::span(module.dlpi_phdr, module.dlpi_phnum)) {
        if (part.p_type != PT_LOAD) continue;
        first = std::min(first, module.dlpi_addr + part.p_vaddr);
        last = std::max(last, module.dlpi_addr + part.p_vaddr + part.p_memsz);
    }
    return {first, last};
}

void WriteModuleList(const CrashReportFile& report) {
    const auto writeModule = [](dl_phdr_info* module, size_t, void* file) {
        // The program itself is listed with an empty name.
        const std::string path = *module->dlpi_name ? module->dlpi_name : GetProgramPath();
        *static_cast<const CrashReportFile*>(file)
            << "  " << GetModuleRange(*module).first << "  " << GetModuleId(*module) << "  " << path << "\n";
        return 0;
    };
    dl_iterate_phdr(writeModule, const_cast<CrashReportFile*>(&report));
}

struct Symbol {
    uintptr_t address = 0;
    std::string name;  // empty: no symbol found
    std::string object;
};

// Stops at the first character that is no hexadecimal digit. Text that begins with none gives 0,
// which both callers take for no usable address.
uintptr_t ReadAddress(const std::string& digits) {
    uintptr_t address = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), address, 16);
    return address;
}

// Where the map file lists its symbols: the preferred load address, or 0 with the reason why there can be no names.
uintptr_t FindSymbolTable(std::ifstream& map, const char*& problem) {
    uintptr_t preferred = 0;
    // Set ahead of each stage, so that a return of 0 finds the fitting reason in place. After a
    // success it means nothing.
    problem = "Map file not found";
    if (!map) return 0;
    problem = "Map file has no symbol table";
    for (std::string line; std::getline(map, line);) {
        std::istringstream words(line);
        std::string word;
        words >> word;
        if (word == "Preferred") {
            // The value is the fifth word, as in "Preferred load address is 0000000140000000".
            for (int i = 0; i < 4; ++i) words >> word;
            preferred = ReadAddress(word);
        }
        if (word == "Address") {
            problem = "Map file has no preferred load address";
            return preferred;
        }
    }
    return 0;
}

std::string Undecorate(const std::string& name) {
    int status = 0;
    const std::unique_ptr<char, void (*)(void*)> text(abi::__cxa_demangle(name.c_str(), nullptr, nullptr, &status),
                                                      std::free);
    // Null comes back for a name that is not mangled, such as that of a C function.
    return text ? text.get() : name;
}

// Gives each address the symbol that begins closest below it.
void ReadSymbols(std::ifstream& map, uintptr_t preferred, uintptr_t loadAddress, std::span<const uintptr_t> addresses,
                 std::vector<Symbol>& symbols) {
    uintptr_t programEnd = 0;
    dl_iterate_phdr(
        [](dl_phdr_info* module, size_t, void* end) {
            *static_cast<uintptr_t*>(end) = GetModuleRange(*module).second;
            return 1;  // the program itself comes first
        },
        &programEnd);
    for (std::string line; std::getline(map, line);) {
        std::istringstream words(line);
        std::string section, name, digits, object;
        words >> section >> name >> digits;
        if (section == "FIXUPS:") break;
        const uintptr_t mapAddress = ReadAddress(digits);
        // Headings and blank lines drop out here, which relies on the caller having ruled out a
        // preferred address of 0.
        if (name.empty() || mapAddress < preferred) continue;
        object = section;
        // The read that fails at the end of the line leaves object alone, so the last word stays
        // in it.
        while (words >> object) {
        }
        // Preferred 0x140000000, listed 0x140001000 and loaded at 0x555555554000 give
        // 0x555555555000.
        const uintptr_t address = mapAddress - preferred + loadAddress;
        // The table need not be sorted: a closer symbol replaces a farther one, and of several at
        // one address the first stays. Without programEnd, an address in a library above the
        // program would get the program's last symbol.
        for (size_t i = 0; i < addresses.size(); ++i)
            if (addresses[i] >= address && addresses[i] < programEnd &&
                (symbols[i].name.empty() || symbols[i].address < address))
                symbols[i] = {address, name, object};
    }
}

void WriteResolvedBacktrace(const CrashReportFile& report, std::span<const uintptr_t> backtrace, const char* mapPath,
                            uintptr_t loadAddress) {
    std::ifstream map(mapPath);
    const char* problem;
    const uintptr_t preferred = FindSymbolTable(map, problem);
    if (preferred == 0) {
        report << "  " << problem << "\n";
        return;
    }
    std::vector<Symbol> symbols(backtrace.size());
    ReadSymbols(map, preferred, loadAddress, backtrace, symbols);
    for (size_t i = 0; i < backtrace.size(); ++i) {
        const Symbol& symbol = symbols[i];
        report << "  " << backtrace[i] << "  "
               << (symbol.name.empty() ? "(no symbol)" : Undecorate(symbol.name) + "  [" + symbol.object + "]") << "\n";
    }
}

}  // namespace

void WriteCrashReportExtras(const char* reportPath, std::span<const uintptr_t> backtrace, const char* mapPath,
                            uintptr_t loadAddress) {
    // Appending keeps what the crashed thread has written; without O_CREAT a report that is gone
    // is not begun anew.
    const Descriptor file(open(reportPath, O_WRONLY | O_APPEND | O_CLOEXEC));
    if (!file.IsOpen()) return;
    // Only borrows the descriptor, which file closes on return.
    const CrashReportFile report(file);
    report << "\nLoaded modules (base, id, path):\n";
    WriteModuleList(report);
    report << "\nResolved against engine.map:\n";
    WriteResolvedBacktrace(report, backtrace, mapPath, loadAddress);
}

}  // namespace platform
