#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>

#include "display/galleries/SharedGallery.h"
#include "display/images/ColourEffects.h"
#include "display/scene/DrawableObject.h"
#include "display/scene/Look.h"

class Bitmap;

// Up to four images on top of one another, with the effects that apply to all of them. An EntityImage chooses the
// images and owns the sprite.
class Sprite : public DrawableObject {
  public:
    static constexpr size_t LayerCount = 4;

    struct Layer {
        std::shared_ptr<Bitmap> bitmap;
        bool shown = true;
        bool neverMirrored = false;  // it has a picture for each side
    };

    Sprite() = default;
    ~Sprite() override;

    void Draw() override;
    // From the rectangle of the plain image: turned and scaled as the options say.
    void SetBound(const Rect& frame) override;
    // With the outline, the shadow, and what the shader draws beyond the edges.
    Rect GetBound() const override;
    // Is it to be drawn half or wholly transparent?
    bool IsFaded() const { return look.faded && look.transparency != 0; }

    ColourEffects GetColourEffects() const { return {tint}; }

    // The image of the lowest layer; null when there is none.
    Bitmap* GetCurrentBitmap() const { return layers[0].bitmap.get(); }
    int32_t GetWidth() const;
    int32_t GetHeight() const;
    // Showing the lowest layer hides the others.
    void ShowLayer(size_t layer);

    // Lets go of all images of a gallery that is about to change or go.
    void ReleaseGalleryBitmaps(const Gallery& gallery);
    // Makes the images transparent, if they are the sprite's own.
    void ClearWritableBitmaps();

    // After each change of the look's shader.
    void ApplyShader();
    // How far it draws beyond the edges, where the look leaves that open as well.
    const ShaderBleed& GetEffectiveBleed() const { return effectiveBleed; }
    // Are there any whose shaders read the scene behind them?
    static bool AnyReadsScene() { return sceneReaders > 0; }

    GalleryShare gallery;
    std::map<int32_t, GalleryShare> overlayGalleries;  // for the upper layers
    std::array<Layer, LayerCount> layers;
    bool writableCopy = false;  // the gallery belongs to this sprite alone
    Look look;
    TintParameters tint;  // neutral for none

  private:
    static int32_t sceneReaders;

    bool DrawAsGroup();
    void DrawLayers(const DrawOptions& options);
    void UpdateBleed();
    const ShaderParameters& GetShaderParameters() const;

    ShaderBleed effectiveBleed;
    int32_t maxBleed = 0;
    bool shaderReadsScene = false;
};
