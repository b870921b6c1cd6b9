#pragma once

#include "agents/Agent.h"

// An agent with one image.
class SimpleAgent : public Agent {
  public:
    // For an archive to fill.
    SimpleAgent();
    // Never throws: see constructionError. Without it, the agent has its image.
    SimpleAgent(const Classifier& kind, const FilePath& gallery, int32_t imageCount, int32_t firstImage, int32_t plane,
                bool hasOwnPixels = false);

    const char* GetClassName() const override { return "SimpleAgent"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    void Update() override;
    void MoveTo(Vector2 newPosition) override;

    bool ShowPose(int32_t pose, int32_t part) override;
    int32_t GetPose(int32_t part) const override;
    bool SetBase(int32_t base, int32_t part) override;
    int32_t GetBase(int32_t part) const override;
    int32_t GetAbsoluteBase(int32_t part) const override;
    bool SetAnimation(std::span<const uint8_t> poses, int32_t part) override;
    bool SetFrameRate(int32_t rate, int32_t part) override;
    bool IsAnimationOver(int32_t part) const override;

    int32_t GetPlane(int32_t part) const override;
    void SetPlane(int32_t plane, int32_t part) override;
    int32_t GetStoredPlane() const override { return storedPlane; }
    void ApplyPlane(int32_t plane) override;

    void Tint(TintManager* tint, int32_t part, bool currentFrameOnly) override;
    void GetTint(TintAmounts& amounts, int32_t part) const override;
    bool CloneImage(bool currentFrameOnly) override;
    void Unclone(int32_t part) override;
    void ScaleOwnImage(int32_t pose, float factor, int32_t part) override;

    void SetShader(const std::string& name, const ShaderParameters& parameters, int32_t part) override;
    std::string GetShader(int32_t part) const override;
    void SetShaderBleed(const ShaderBleed& bleed, int32_t part) override;
    int32_t GetShaderBleed(int32_t part) const override;
    bool HasShader() const override;
    void UpdateShaders() override;

    void DrawLine(Point from, Point to, const LineStyle& style) override;
    void ResetLines() override;
    int32_t GetClickMessage(Point point) override;

  private:
    int32_t storedPlane = 0;
};
