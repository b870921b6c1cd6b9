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
};
