#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "creature/body/BodyPartFiles.h"
#include "persistence/PersistentObject.h"

class EntityImage;

// What a body part wears: up to four layers, each with an outfit from one of the part's files of clothes.
class BodyPartOverlay : public PersistentObject {
  public:
    static constexpr size_t LayerCount = 4;
    static constexpr int32_t EveryLayer = -1;
    static constexpr int32_t Nothing = -1;
    static constexpr int32_t PosesPerSet = 16;

    struct Layer {
        int32_t set = Nothing;  // the number of the outfit
        int32_t file = 0;
        // As it was when the creature's clothes were last stored.
        int32_t storedSet = Nothing;
        int32_t storedFile = 0;
    };

    BodyPartOverlay() = default;
    explicit BodyPartOverlay(EntityImage* part) : part(part) {}

    const char* GetClassName() const override { return "BodyPartOverlay"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    void SetPart(EntityImage* itsPart) { part = itsPart; }
    // Finds the file of that number for the part.
    void LoadGallery(const BodyPartKind& kind, int32_t file);
    // True when at least one layer shows the outfit.
    bool SetLayer(int32_t set, int32_t pose, int32_t layer, int32_t file);
    // After the part has changed its pose or its picture.
    void ApplyLayers(int32_t pose);
    bool IsAnythingWorn() const;
    // Any file but the first, worn or stored.
    bool UsesOtherFiles() const;

    std::array<Layer, LayerCount> layers;

  private:
    bool ShowLayer(size_t layer, int32_t set, int32_t pose, int32_t file);

    EntityImage* part = nullptr;
    std::string name;  // only kept
};
