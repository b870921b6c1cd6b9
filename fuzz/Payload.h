#pragma once

#include <algorithm>
#include <cstring>
#include <functional>
#include <sstream>
#include <string>

#include "persistence/QuillarksArchive.h"
#include "world/map/Map.h"

// What an archive holds after decompression, with its version in front. Damage to it reaches the reader and does not
// end at a checksum.

inline std::string WrapPayload(const std::string& payload) {
    int32_t version = 0;
    std::memcpy(&version, payload.data(), std::min(payload.size(), sizeof version));
    std::ostringstream bytes;
    QuillarksArchive archive(bytes, version);
    if (payload.size() > sizeof version)
        archive.WriteBytes(payload.data() + sizeof version, payload.size() - sizeof version);
    archive.Close();
    return bytes.str();
}

inline std::string SavePayload(const std::function<void(QuillarksArchive&)>& write, int32_t version) {
    std::stringstream bytes;
    QuillarksArchive writer(bytes, version);
    write(writer);
    writer.Close();
    QuillarksArchive reader(bytes);
    std::string payload(reinterpret_cast<const char*>(&version), sizeof version);
    try {
        for (;;) payload.push_back(reader.Get<char>());
    } catch (const QuillarksArchive::Exception&) {
    }
    // Without the rates of a map, a megabyte in which damage does nothing.
    static constexpr char header[] = {0, 1, 0, 0, 0, 1, 0, 0};
    static constexpr size_t ratesSize = sizeof header + 65536 * sizeof(PropertyRates);
    if (payload.size() < ratesSize) return payload;
    const size_t rates = payload.rfind(std::string_view(header, sizeof header), payload.size() - ratesSize);
    if (rates != payload.npos) payload.replace(rates, ratesSize, std::string(sizeof header, 0));
    return payload;
}
