/*
 * Keeps a second texture in step with a render target by copying one rectangle that covers all
 * changes. MarkChanged widens that rectangle after drawings, IsCurrent tells whether the copy
 * still serves, and Update copies the rectangle and empties it. A change of target or size makes
 * the whole picture count as changed.
 */
#include "display/gpu/SceneCopy.h"

#include <algorithm>
#include <cmath>

bool SceneCopy::IsCurrent(SDL_GPUTexture* target, bool forBackground) const {
    // A background's copy stays current despite later changes; any other has to be free of them.
    return source == target && copy.Get() && isForBackground == forBackground && (forBackground || IsEmpty(changed));
}

bool SceneCopy::Update(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* target, Size size, bool forBackground,
                       uint64_t now) {
    const Rect whole = {0, 0, size.width, size.height};
    if (source != target || copy.GetSize() != size) changed = whole;
    // If the texture cannot be made, no source remains, and the next Update copies everything.
    source = nullptr;
    if (!store.MakeTarget(copy, size)) return false;
    constexpr uint64_t idleTime = 2000;
    copy.KeepUntil(now + idleTime);

    if (!IsEmpty(changed)) {
        const auto left = uint32_t(changed.left);
        const auto top = uint32_t(changed.top);
        const SDL_GPUTextureLocation from = {target, 0, 0, left, top, 0};
        const SDL_GPUTextureLocation to = {copy.Get(), 0, 0, left, top, 0};
        SDL_GPUCopyPass* const pass = SDL_BeginGPUCopyPass(commands);
        SDL_CopyGPUTextureToTexture(pass, &from, &to, uint32_t(changed.right) - left, uint32_t(changed.bottom) - top, 1,
                                    false);
        SDL_EndGPUCopyPass(pass);
    }
    source = target;
    isForBackground = forBackground;
    changed = {};
    return true;
}

void SceneCopy::MarkChanged(SDL_GPUTexture* target, const FloatRect& area) {
    if (target != source) return;
    const Size size = copy.GetSize();
    const auto bound = [](float place, int32_t end) { return int32_t(std::clamp(place, 0.0f, float(end))); };
    // Rounds outwards, so that partly covered pixels count: 10.4 to 20.2 becomes 10 to 21.
    const Rect added = {bound(std::floor(area.left), size.width), bound(std::floor(area.top), size.height),
                        bound(std::ceil(area.right), size.width), bound(std::ceil(area.bottom), size.height)};
    if (IsEmpty(added)) return;
    if (IsEmpty(changed)) {
        changed = added;
    } else {
        changed = {std::min(changed.left, added.left), std::min(changed.top, added.top),
                   std::max(changed.right, added.right), std::max(changed.bottom, added.bottom)};
    }
}
