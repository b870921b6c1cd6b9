#include "display/cameras/StillPicture.h"

#include <algorithm>
#include <array>
#include <functional>
#include <memory>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "display/cameras/CameraSprite.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/images/Bitmap.h"
#include "display/scene/DrawIndex.h"
#include "display/scene/Sprite.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

// All that the objects in view are drawn from.
class Picture {
  public:
    // Of what stands still. Shaders move things by themselves, and other cameras show other places.
    bool Take(const DrawableObjectHandler& view) {
        DrawIndex::Get().Update();
        objects = DrawIndex::Get().GetFloating();
        Rect area = view.view;
        if (view.wrap.Wraps()) {
            // Whatever stands there may be in view, on either side of the seam.
            constexpr int32_t reach = 256;
            area.left = view.wrap.left - reach;
            area.right = int32_t(view.wrap.GetRight() + reach);
        }
        DrawIndex::Get().Find(area, objects);
        std::erase_if(objects, [&area](const DrawIndex::Entry& entry) {
            const Rect bound = entry.object->GetBound();
            return entry.object->floating == 0 && (bound.right < area.left || bound.left > area.right ||
                                                   bound.bottom < area.top || bound.top > area.bottom);
        });
        std::sort(objects.begin(), objects.end());
        return std::ranges::all_of(objects, [this](const DrawIndex::Entry& object) { return Add(object); });
    }
    // Of what has no gaps: nobody knows what lies in them.
    template <typename Value>
    void AddBytes(const Value& value) {
        static_assert(std::has_unique_object_representations_v<Value> || std::is_floating_point_v<Value>);
        const std::string_view bytes(reinterpret_cast<const char*>(&value), sizeof value);
        hash = hash * 31 + std::hash<std::string_view>()(bytes);
    }

    bool operator==(const Picture& other) const {
        // The address of an image that has gone may be that of another one now; what owned it is known for certain.
        const auto isSame = [](const auto& one, const auto& two) {
            return !one.owner_before(two) && !two.owner_before(one);
        };
        return hash == other.hash && looks == other.looks && std::ranges::equal(images, other.images, isSame);
    }

  private:
    bool Add(const DrawIndex::Entry& entry) {
        const DrawableObject& object = *entry.object;
        if (object.IsCameraPicture()) return false;
        AddBytes(entry.number);
        AddBytes(object.bound);
        AddBytes(object.floating);
        AddBytes(object.cameraShy);
        // The ends of a line never change.
        const auto* const sprite = dynamic_cast<const Sprite*>(&object);
        if (!sprite) return true;
        if (!sprite->look.shader.name.empty()) return false;
        for (const Sprite::Layer& layer : sprite->layers) {
            AddBytes(layer.bitmap.get());
            AddBytes(layer.bitmap ? layer.bitmap->GetChangeCount() : 0);
            AddBytes(std::array{layer.shown, layer.neverMirrored});
            images.push_back(layer.bitmap);
        }
        looks.emplace_back(sprite->look, sprite->GetColourEffects());
        return true;
    }

    uint64_t hash = 0;
    std::vector<DrawIndex::Entry> objects;
    std::vector<std::weak_ptr<Bitmap>> images;
    std::vector<std::pair<DrawOptions, ColourEffects>> looks;
};

}  // namespace

bool HasPictureChanged() {
    static Picture last;
    MainCamera& camera = GetMainCamera();
    const DrawableObjectHandler& view = camera.GetSprite().handler;
    const MetaRoom* const metaRoom = theWorld ? theWorld->GetMap().GetMetaRoom(camera.GetMetaRoomId()) : nullptr;
    Picture picture;
    const bool isStill = metaRoom && theWorld->paused && theWorld->shaderEffects.empty() &&
                         metaRoom->shaderName.empty() && picture.Take(view);
    if (!isStill) {
        last = {};
        return true;
    }
    const DisplayEngine& engine = GetDisplayEngine();
    picture.AddBytes(engine.cameraTint);
    picture.AddBytes(engine.GetInterfaceScale());
    const bool hasChanged = !(picture == last);
    last = std::move(picture);
    return hasChanged;
}
