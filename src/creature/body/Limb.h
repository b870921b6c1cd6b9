#pragma once

#include <memory>

#include "creature/body/Attachments.h"
#include "creature/body/BodyPart.h"

// A part in a chain, such as thigh, shin and foot. Each holds the next one.
class Limb : public BodyPart {
  public:
    Limb() = default;
    Limb(const FilePath& gallery, int32_t plane, uint32_t baseImage, const BodyPartKind& kind, bool isMirroring,
         std::unique_ptr<Limb> next = nullptr);

    const char* GetClassName() const override { return "Limb"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    bool NeedsExtendedFormat() const override {
        return BodyPart::NeedsExtendedFormat() || (next && next->NeedsExtendedFormat());
    }

    // Out of all views; and back, as far as it was there.
    virtual void HideChain();
    virtual void ShowChain();
    // For a new stage of life: other images, joints and clothes.
    virtual void Reexpress(const FilePath& gallery, uint32_t newBaseImage, int32_t age);

    // From the joint where the limb hangs to the end of its chain.
    Vector2 GetReach() const;
    // With its upper joint at the place, and the rest of the chain after it.
    void HangFrom(Point place);

    std::unique_ptr<Limb> next;
    LimbAttachments joints;
};

// The part on which all others hang.
class Body : public BodyPart {
  public:
    Body() = default;
    Body(const FilePath& gallery, int32_t plane, uint32_t baseImage, const BodyPartKind& kind, bool isMirroring);

    const char* GetClassName() const override { return "Body"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void SetDirection(Facing direction) override;
    void Reexpress(const FilePath& gallery, uint32_t newBaseImage, int32_t age);

    TorsoAttachments joints;
    int32_t imageSet = 0;  // of sixteen pictures each: how big the belly is
};
