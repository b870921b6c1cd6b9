#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>

#include "agents/OwnPoint.h"
#include "common/Geometry.h"
#include "persistence/PersistentObject.h"

class AgentHandle;
class Camera;
class CompoundAgent;
class EntityImage;
class FilePath;
class TintManager;
struct Message;

// One of the images that make up a compound agent, at a place and on a plane of its own. Parts that do more derive from
// it.
class CompoundPart : public PersistentObject {
  public:
    enum Flag : int32_t {
        AnyPart = 1,
        TakesMessages = 2,  // those that its agent gets
        TextPart = 4,
        TextEntry = 8,
        GraphPart = 16,
        CameraView = 32,
        Button = 64,
        Generative = 128,
        TakesClicks = Button | TextEntry,
    };

    // For an archive to fill.
    CompoundPart();
    // Throws when there is no such gallery.
    CompoundPart(const FilePath& gallery, int32_t firstImage, Vector2 offset, int32_t relativePlane,
                 int32_t imageCount);
    ~CompoundPart() override;

    const char* GetClassName() const override { return "CompoundPart"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // --- With its agent ---

    virtual void FollowAgent(Vector2 agentPosition);
    // The plane of part 0.
    virtual void FollowPlane(int32_t mainPlane);
    // The agent's drawing layer. Panels on the screen are told theirs at every tick: it is no change of their looks.
    void SetFloating(int32_t layer);
    // Once a tick.
    virtual void Animate();
    virtual void HandleMessage(const Message& /*message*/) {}
    // In the world, both ends included.
    FloatRect GetArea() const;
    // What the image covers, for clicks on the part itself.
    Rect GetImageArea() const;

    // --- Looks, of the image and of those in front of it ---

    // Calls change(EntityImage&) for the image, and for those in front of it too if they are to follow.
    void ChangeImages(bool withFronts, const std::function<void(EntityImage&)>& change);
    // After every such change.
    virtual void OnImageChanged() {}

    // In the main camera's views, or out of them.
    virtual void Show();
    virtual void Hide();
    virtual bool ShowPose(int32_t pose);
    virtual bool SetAnimation(std::span<const uint8_t> poses);
    virtual void Tint(TintManager* tint, bool currentFrameOnly);
    void DrawMirrored(bool on);
    void DrawFlipped(bool on);
    // Is there anything that only newer archives can hold?
    virtual bool NeedsExtendedFormat() const;

    // Of a part with a view of the world; else null.
    virtual Camera* GetCamera() const { return nullptr; }

    std::unique_ptr<EntityImage> image;  // some parts have none
    CompoundAgent* agent = nullptr;      // whose part it is
    Vector2 offset;                      // from the agent's position
    int32_t relativePlane = 0;           // to part 0; of part 0, the agent's own
    int32_t flags = AnyPart;
    bool pixelHitTest = true;      // clicks on transparent pixels miss
    bool mirroredInAgent = false;  // against its agent
    bool flippedInAgent = false;

  protected:
    // What a part draws in front of its image; null for none.
    using FrontImages = std::array<EntityImage*, 2>;
    virtual FrontImages GetFrontImages() const { return {}; }
    // Where the pointer, or an agent that stands in for it, touches the part's agent; nothing when it is gone.
    std::optional<OwnPoint> FindPointer(const AgentHandle& pointer) const;

  private:
    template <typename Visit>
    void ForEachImage(Visit visit) const;
};
