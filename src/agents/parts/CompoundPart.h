#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "common/Geometry.h"
#include "display/engine/ShaderParameters.h"
#include "persistence/PersistentObject.h"

class CompoundAgent;
class EntityImage;
class FilePath;
class TintManager;
struct LineStyle;
struct Message;

// One of the images that make up a compound agent, at a place and on a plane of its own. Parts that do more derive from
// it.
class CompoundPart : public PersistentObject {
  public:
    enum Flag : int32_t {
        AnyPart = 1,
        TakesMessages = 2,  // those that its agent gets
        Button = 8,
        TextEntry = 64,
        TakesClicks = Button | TextEntry,
    };

    // For an archive to fill.
    CompoundPart() = default;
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
    // Once a tick.
    virtual void Animate();
    virtual void HandleMessage(const Message& /*message*/) {}
    // In the world, both ends included.
    FloatRect GetArea() const;

    // --- Looks. Whoever changes the image directly calls OnImageChanged ---

    virtual void OnImageChanged() {}
    virtual void SetMirrored(bool on);
    virtual void SetFlipped(bool on);
    virtual void SetBlockSize(Size size);
    virtual void SetCameraShy(bool isShy);
    virtual void SetDrawingLayer(int32_t layer);
    virtual bool SetAnimation(std::span<const uint8_t> poses);
    virtual void SetFrameRate(int32_t rate);
    virtual void DrawLine(Point from, Point to, const LineStyle& style);
    virtual void ResetLines();
    virtual void Tint(TintManager* tint, bool currentFrameOnly);
    virtual void Unclone();
    virtual void SetAlpha(int32_t transparency, bool on);
    virtual void SetShader(const std::string& name, const ShaderParameters& parameters);
    virtual void SetShaderBleed(const ShaderBleed& bleed);
    virtual int32_t GetShaderBleed() const;
    virtual void UpdateShader();

    std::unique_ptr<EntityImage> image;  // some parts have none
    CompoundAgent* agent = nullptr;      // whose part it is
    Vector2 offset;                      // from the agent's position
    int32_t relativePlane = 0;           // to part 0; of part 0, the agent's own
    int32_t flags = AnyPart;
    bool pixelHitTest = true;  // clicks on transparent pixels miss
    bool mirrored = false;     // against its agent
    bool flipped = false;
};
