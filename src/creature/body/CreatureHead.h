#pragma once

#include "creature/body/Limb.h"

// Shows the face, with open or closed eyes, and carries ears and hair.
class CreatureHead : public Limb {
  public:
    // Laughing, crying, eating: such faces move.
    enum AnimatedExpression : int32_t { NoAnimation = -1, AnimatedCount = 3 };
    static constexpr int32_t WildestHair = 2;
    // Of the largest head, one with moving faces.
    static constexpr int32_t MostImages = 576;

    CreatureHead() = default;
    // With so many images of its own.
    CreatureHead(const FilePath& gallery, int32_t plane, uint32_t baseImage, const BodyPartKind& kind, bool isMirroring,
                 int32_t headImageCount);

    const char* GetClassName() const override { return "CreatureHead"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    bool NeedsExtendedFormat() const override;
    void HideChain() override;
    void ShowChain() override;
    void Reexpress(const FilePath& gallery, uint32_t newBaseImage, int32_t age) override;

    // After any change of what the head shows, and once in a while for faces that move. Gives the ears' place. Throws
    // when the head has no such face.
    uint8_t SetHeadImage(Facing direction, int32_t expression, int32_t eyesOpen);
    void SetImageCount(int32_t count) { headImageCount = count; }
    // For so many pairs of updates.
    void SetAnimatedExpression(int32_t expression, int32_t duration);

    // Calls visit(std::unique_ptr<Limb>&) for ears and hair, those that there are.
    template <typename Visit>
    void ForEachHanging(Visit visit) const {
        for (const std::unique_ptr<Limb>* const limb : {&leftEar, &rightEar, &hair})
            if (*limb) visit(**limb);
    }

    std::unique_ptr<Limb> leftEar;
    std::unique_ptr<Limb> rightEar;
    std::unique_ptr<Limb> hair;
    HeadAttachments points;
    int32_t hairState = 0;  // 0 is tidy
    uint8_t flag = 0;       // only kept

  private:
    bool ShowAnimatedExpression(int32_t eyesOpen);
    static bool TakesPlainImage(const BodyPart& part, bool isHead);

    int32_t headImageCount = 0;
    int32_t animatedExpression = NoAnimation;
    int32_t animatedDuration = 0;
    int32_t animatedCounter = 0;  // updates that were shown
};
