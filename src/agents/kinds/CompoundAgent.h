#pragma once

#include "agents/Agent.h"

class CompoundPart;

// An agent made of numbered parts. Part 0 comes with it, and gives it its size and its plane.
class CompoundAgent : public Agent {
  public:
    static constexpr int32_t HighestPart = 10000;

    // For an archive to fill.
    CompoundAgent();
    // Never throws: see constructionError. Without it, part 0 is there.
    CompoundAgent(const Classifier& kind, const FilePath& gallery, int32_t imageCount, int32_t firstImage,
                  int32_t plane);
    ~CompoundAgent() override;

    const char* GetClassName() const override { return "CompoundAgent"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void MakeGarbage() override;

    // False, with the part gone, when the number is taken or too high.
    bool AddPart(int32_t number, std::unique_ptr<CompoundPart> part);
    // Not for part 0. False when there is none.
    bool RemovePart(int32_t number);
    // Null when there is none.
    CompoundPart* GetPart(int32_t number) const {
        return uint32_t(number) < parts.size() ? parts[uint32_t(number)].get() : nullptr;
    }
    int32_t GetPartCount() const final { return int32_t(parts.size()); }
    // The highest one whose rectangle holds the point; -1 for none.
    virtual int32_t GetPartAt(OwnPoint point) const;

    void Update() override;
    void HandleOther(const Message& message) override;
    void MoveTo(Vector2 newPosition) override;
    bool HitTest(OwnPoint point, bool precise) const override;
    int32_t GetClickMessage(Point point) override;

    // Parts other than 0 count from the plane of part 0.
    void SetPlane(int32_t plane, int32_t part) override;
    void ApplyPlane(int32_t plane) override;

    // --- Images: what parts do in their own way ---

    EntityImage* FindImage(int32_t part) const override;
    void ChangeImages(int32_t part, Reach reach, const ImageChange& change) override;
    void SetDrawingLayer(int32_t layer) override;
    void Show() override;
    void Hide() override;
    Camera* GetPartCamera(int32_t part) const override;
    int32_t FindPartWithCamera(const Camera* camera) const override;
    bool ShowPose(int32_t pose, int32_t part) override;
    bool SetAnimation(std::span<const uint8_t> poses, int32_t part) override;
    void Tint(TintManager* tint, int32_t part, bool currentFrameOnly) override;
    void Unclone(int32_t part) override;
    void SetMirrored(bool isMirrored) override;
    void SetFlipped(bool isFlipped) override;
    void SetTransparencyAware(bool isAware, int32_t part) override;
    // They last until the next tick.
    void DrawLine(Point from, Point to, const LineStyle& style) override;
    bool NeedsExtendedFormat() const override;

  private:
    std::vector<std::unique_ptr<CompoundPart>> parts;  // null where a number has none
};
