#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "display/engine/DrawOptions.h"
#include "display/engine/ShaderParameters.h"
#include "display/galleries/SharedGallery.h"
#include "display/images/TintManager.h"
#include "display/scene/DrawableObject.h"

class Bitmap;

// Up to four images on top of one another, with the effects that apply to all of them. An EntityImage chooses the
// images and owns the sprite.
class Sprite : public DrawableObject {
  public:
    static constexpr size_t LayerCount = 4;

    struct Layer {
        std::shared_ptr<Bitmap> bitmap;
        bool shown = true;
        bool mirrored = false;
        bool flipped = false;
    };

    Sprite() = default;
    ~Sprite() override;

    void Draw() override;
    // From the rectangle of the plain image: turned and scaled as the options say.
    void SetBound(const Rect& frame) override;
    // With the outline, the shadow, and what the shader draws beyond the edges.
    Rect GetBound() const override;
    // Turned, scaled, with a shadow or an outline: the bound then counts, and not the image's own size.
    bool HasDrawOptions() const;

    // The image of the lowest layer; null when there is none.
    Bitmap* GetCurrentBitmap() const { return layers[0].bitmap.get(); }
    int32_t GetWidth() const;
    int32_t GetHeight() const;
    // Showing the lowest layer hides the others.
    void ShowLayer(size_t layer);
    // For the whole sprite and all its layers.
    void SetMirrored(bool on);
    void SetFlipped(bool on);

    // Lets go of all images of a gallery that is about to change or go.
    void ReleaseGalleryBitmaps(const Gallery& gallery);
    // Makes the images transparent, if they are the sprite's own.
    void ClearWritableBitmaps();

    // Without parameters they are all 0; an empty name is for none.
    void SetShader(const std::string& name, const std::optional<ShaderParameters>& parameters);
    const std::string& GetShaderName() const { return shaderName; }
    // How far the shader draws beyond the edges, each side from -1 to 4096: -1 leaves it to the shader.
    void SetBleedOverrides(const ShaderBleed& bleed);
    const ShaderBleed& GetEffectiveBleed() const { return effectiveBleed; }
    // Are there any whose shaders read the scene behind them?
    static bool AnyReadsScene() { return sceneReaders > 0; }

    GalleryShare gallery;
    std::map<int32_t, GalleryShare> overlayGalleries;  // for the upper layers
    std::array<Layer, LayerCount> layers;
    bool mirrored = false;
    bool flipped = false;
    bool writableCopy = false;  // the gallery belongs to this sprite alone

    // From 0, opaque, to 256, invisible.
    bool alphaEnabled = false;
    int32_t alphaValue = 0;
    // Of its fields, those for mirroring and fading are set for each layer when it is drawn.
    DrawOptions options;
    bool tinted = false;
    TintParameters tint;

  private:
    static int32_t sceneReaders;

    bool DrawAsGroup();
    void DrawLayers();
    void DrawLayersWithOptions();
    void UpdateBleed();

    std::string shaderName;
    ShaderParameters shaderParameters{};
    ShaderBleed bleedOverrides{-1, -1, -1, -1};
    ShaderBleed effectiveBleed;
    int32_t maxBleed = 0;
    bool shaderReadsScene = false;
};
