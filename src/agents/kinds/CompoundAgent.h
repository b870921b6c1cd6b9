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
    // Numbers without a part count too.
    int32_t GetPartCount() const { return int32_t(parts.size()); }
    // The highest one whose rectangle holds the point; -1 for none.
    virtual int32_t GetPartAt(Vector2 point) const;

    void Update() override;
    void HandleOther(const Message& message) override;
    void MoveTo(Vector2 newPosition) override;
    bool HitTest(Vector2 point, bool precise) const override;
    int32_t GetClickMessage(Point point) override;

    int32_t GetPlane(int32_t part) const override;
    void SetPlane(int32_t plane, int32_t part) override;
    int32_t GetStoredPlane() const override { return storedPlane; }
    void ApplyPlane(int32_t plane) override;
    virtual void SetPartPlane(int32_t plane, int32_t part);
    void SetDrawingLayer(int32_t layer) override;

    // --- Images ---

    EntityImage* GetEntityImage() const override { return GetMainImage(); }
    EntityImage* GetMainImage() const override { return FindImage(0); }
    bool IsPartValid(int32_t part) const override { return FindImage(part) != nullptr; }
    bool IsOnScreen() const override;
    void Show() override;
    void Hide() override;
    bool IsShown() const override;
    void SetCameraShy(bool isShy) override;
    Camera* GetPartCamera(int32_t part) const override;
    int32_t FindPartWithCamera(const Camera* camera) const override;

    bool ShowPose(int32_t pose, int32_t part) override;
    int32_t GetPose(int32_t part) const override;
    bool SetBase(int32_t base, int32_t part) override;
    int32_t GetBase(int32_t part) const override;
    int32_t GetAbsoluteBase(int32_t part) const override;
    bool SetAnimation(std::span<const uint8_t> poses, int32_t part) override;
    bool SetFrameRate(int32_t rate, int32_t part) override;
    bool IsAnimationOver(int32_t part) const override;
    float GetPartWidth(int32_t part) const override;
    float GetPartHeight(int32_t part) const override;

    void SetGallery(const FilePath& file, int32_t firstImage, int32_t part) override;
    std::string GetGalleryName(int32_t part) const override;
    void SaveGallery(const FilePath& file) const override;
    void GalleryReloaded(Gallery& gallery) override;
    void GalleryReleasing(Gallery& gallery) override;
    bool SaveImageAsBitmap(int32_t pose, const std::string& fileName, int32_t part) const override;
    bool SaveImageAsPng(int32_t pose, const std::string& fileName, int32_t part) const override;
    void SetBlock(int32_t blockWidth, int32_t blockHeight, int32_t part) override;

    void Tint(TintManager* tint, int32_t part, bool currentFrameOnly) override;
    void GetTint(TintAmounts& amounts, int32_t part) const override;
    void Unclone(int32_t part) override;
    void SetShader(const std::string& name, const ShaderParameters& parameters, int32_t part) override;
    std::string GetShader(int32_t part) const override;
    void SetShaderBleed(const ShaderBleed& bleed, int32_t part) override;
    int32_t GetShaderBleed(int32_t part) const override;
    bool HasShader() const override;
    void UpdateShaders() override;

    void SetMirrored(bool isMirrored) override;
    void SetFlipped(bool isFlipped) override;
    bool SetTransparencyAware(bool isAware, int32_t part) override;
    void SetScale(float factor, bool isOn, int32_t part) override;
    float GetScale(int32_t part) const override;
    void SetStretch(int32_t stretchedWidth, int32_t stretchedHeight, bool isOn, int32_t part) override;
    void SetAlpha(int32_t transparency, bool isOn, int32_t part) override;
    void SetShadow(int32_t transparency, int32_t offsetX, int32_t offsetY, bool isOn) override;
    void SetOutline(uint8_t red, uint8_t green, uint8_t blue, int32_t thickness) override;
    void ClearOutline() override;
    void SetRotation(int32_t degrees, int32_t part) override;
    int32_t GetRotation(int32_t part) const override;
    void SetRotationPivot(Vector2 pivot, int32_t part) override;
    void ClearRotationPivot(int32_t part) override;
    bool IsRotationPivotOn(int32_t part) const override;
    float GetRotationPivotX(int32_t part) const override;
    float GetRotationPivotY(int32_t part) const override;

    void DrawLine(Point from, Point to, const LineStyle& style) override;
    void ResetLines() override;
    bool NeedsExtendedFormat() const override;

  protected:
    // Calls visit(CompoundPart&) for the part, or for every one when the number is -1.
    template <typename Visit>
    void ForParts(int32_t number, Visit visit) const;
    // Calls change(EntityImage&) for their images, and tells the parts.
    template <typename Change>
    void ChangeImages(int32_t number, Change change) const;
    EntityImage* FindImage(int32_t part) const;
    // The part's, or that of part 0 for -1; null without a sprite.
    const DrawOptions* FindOptions(int32_t part) const;

  private:
    std::vector<std::unique_ptr<CompoundPart>> parts;  // null where a number has none
    int32_t storedPlane = 0;
};
