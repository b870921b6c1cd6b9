#pragma once

#include <string>
#include <string_view>
#include <type_traits>

#include "creature/brain/Lobe.h"
#include "creature/brain/Tract.h"

// Tools read brains as bytes: values as they lie in memory, one after the other.

inline constexpr std::string_view brainDumpEnd{"\0END DUMP", 9};

template <typename T>
void AppendBytes(std::string& dump, const T& value) {
    static_assert(std::is_arithmetic_v<T> || std::is_same_v<T, StateVariables>);
    dump.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// What names a dendrite, before its weights.
struct DendriteIds {
    explicit DendriteIds(const Dendrite& dendrite)
        : dendrite(dendrite.id), source(dendrite.source->id), destination(dendrite.destination->id) {}

    int32_t dendrite;
    int32_t source;
    int32_t destination;
};

inline void AppendDendrite(std::string& dump, const Dendrite& dendrite) {
    const DendriteIds ids(dendrite);
    for (const int32_t id : {ids.dendrite, ids.source, ids.destination}) AppendBytes(dump, id);
    AppendBytes(dump, dendrite.weights);
}
inline constexpr size_t dendriteDumpSize = sizeof(DendriteIds) + sizeof(StateVariables);
