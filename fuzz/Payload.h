#pragma once

#include <algorithm>
#include <cstring>
#include <functional>
#include <memory>
#include <sstream>
#include <string>

#include "agents/manager/AgentManager.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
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

// Reads an object out of damaged data, uses it, and writes it again. What else was in there goes afterwards.
template <typename Object, typename Use>
void TryPayload(const std::string& payload, Use use) {
    int32_t version = 0;
    std::memcpy(&version, payload.data(), std::min(payload.size(), sizeof version));
    if (version < 1 || version > QuillarksArchive::CurrentVersion) return;
    std::stringstream bytes(WrapPayload(payload));
    QuillarksArchive reader(bytes);
    std::unique_ptr<Object> object;
    try {
        reader.ReadObject(object);
        if (object) {
            use(*object);
            SavePayload([&](QuillarksArchive& archive) { archive.WriteObject(object); }, Since::OutlineWidths);
        }
    } catch (const BasicException&) {
    }
    object.reset();
    for (PersistentObject* const agent : reader.GetAgentsRead())
        GetAgentManager().KillAgent(AgentHandle(static_cast<AgentIdentity*>(agent)));
    GetAgentManager().FlushRemovals();
}
