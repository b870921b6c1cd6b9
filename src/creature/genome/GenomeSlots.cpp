#include "creature/genome/GenomeSlots.h"

#include <utility>

#include "persistence/FilePath.h"
#include "world/World.h"

const std::string& GenomeSlots::Get(int32_t index) const {
    static const std::string none;
    return uint32_t(index) < monikers.size() ? monikers[uint32_t(index)] : none;
}

void GenomeSlots::Clear(int32_t index) {
    if (Get(index).empty()) return;
    const std::string moniker = std::exchange(monikers[uint32_t(index)], {});
    if (theWorld) theWorld->MarkFileForAttic(FilePath(moniker + ".gen", GeneticsDirectory));
}

bool GenomeSlots::Set(int32_t index, const std::string& moniker) {
    if (index < 0) return false;
    if (moniker == Get(index)) return true;
    const std::string next = moniker;
    Clear(index);
    if (size_t(index) >= monikers.size()) monikers.resize(size_t(index) + 1);
    monikers[size_t(index)] = next;
    return true;
}

bool GenomeSlots::Move(int32_t index, GenomeSlots& source, int32_t sourceIndex) {
    if (&source == this && index == sourceIndex) return true;
    if (source.Get(sourceIndex).empty()) {
        Clear(index);
        return true;
    }
    if (!Set(index, source.Get(sourceIndex))) return false;
    // Its file goes along: it is still in use.
    source.monikers[size_t(sourceIndex)].clear();
    return true;
}
