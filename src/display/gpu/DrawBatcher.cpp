/*
 * Turns drawing calls into a recording: four vertices for each quad, and a list of batches that
 * refer by number to tables of canvases, tints and shader parameters. Canvas, colour effects and
 * shader are set beforehand and hold until they are changed; they enter the tables only once
 * something is drawn with them. A drawing call first adds its vertices and then its batch, in this
 * order, as the vertices may open the tint block that the batch then names.
 */
#include "display/gpu/DrawBatcher.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "display/images/ColourEffects.h"

namespace {

float Mix(float from, float to, float share) {
    return from + (to - from) * share;
}

}  // namespace

// One empty tint block is there from the start, as FindTint and AddBatch count on a last one.
// Canvas, tint and shader stay set, but their places in the tables are gone and have to be found
// anew. sceneUsed also stays, until TakeSceneUse asks for it.
void DrawBatcher::Clear() {
    recording.batches.clear();
    recording.vertices.clear();
    recording.canvases.clear();
    recording.tintBlocks.assign(1, {});
    recording.screenParameters.clear();
    recording.shaderBlocks.clear();
    isCanvasKnown = false;
    tintNumber = -1;
    drawsIntoWindow = false;
}

void DrawBatcher::SetCanvas(const DrawCanvas& newCanvas) {
    if (newCanvas == canvas) return;
    canvas = newCanvas;
    isCanvasKnown = false;
}

void DrawBatcher::SetColourEffects(const ColourEffects& effects) {
    std::optional<Tint> wanted;
    if (const TintParameters& parameters = effects.tint; !parameters.neutral) {
        const float rotation = parameters.rotationFactor;
        const float swap = parameters.swapFactor;
        // Each pair of weights adds up to 127, so the four are never all zero. FindTint relies on
        // this: four zeros mark a free slot.
        wanted = {{float(parameters.redOffset), float(parameters.greenOffset), float(parameters.blueOffset),
                   parameters.rawRotation < 128 ? 1.0f : 0.0f},
                  {rotation, 127 - rotation, swap, 127 - swap}};
    }
    // The same effects set again keep the number that is already known, which saves the search.
    if (wanted == tint) return;
    tint = wanted;
    tintNumber = -1;
}

// A draw takes all its tints from one block.
uint8_t DrawBatcher::FindTint() {
    // Slot 0 is left empty in every block, so it fits whichever block is the last, and quads with
    // and without a tint can share a batch.
    if (!tint) return 0;
    if (tintNumber >= 0) return uint8_t(tintNumber);
    TintBlock* block = &recording.tintBlocks.back();
    size_t number = 1;
    while (number < TintBlock::Capacity && block->weights[number] != Float4{}) {
        if (block->offsets[number] == tint->offsets && block->weights[number] == tint->weights) {
            tintNumber = int32_t(number);
            return uint8_t(number);
        }
        ++number;
    }
    // A block holds 31 tints besides the empty slot 0. The 32nd different one goes into slot 1 of
    // a new block, and batches from there on no longer join those before.
    if (number == TintBlock::Capacity) {
        block = &recording.tintBlocks.emplace_back();
        number = 1;
    }
    block->offsets[number] = tint->offsets;
    block->weights[number] = tint->weights;
    tintNumber = int32_t(number);
    return uint8_t(number);
}

void DrawBatcher::AddVertices(const TextureView& image, const Quad& quad) {
    // For an image at 100 to 200 on its texture, a part from 0.25 to 0.75 gives 125 to 175.
    const FloatRect area = {Mix(image.area.left, image.area.right, quad.part.left),
                            Mix(image.area.top, image.area.bottom, quad.part.top),
                            Mix(image.area.left, image.area.right, quad.part.right),
                            Mix(image.area.top, image.area.bottom, quad.part.bottom)};
    FloatRect source = area;
    if (quad.mirror) std::swap(source.left, source.right);
    if (quad.flip) std::swap(source.top, source.bottom);

    FloatRect place = quad.place;
    // Taken before the bleed, which may differ from side to side and would move the point of
    // rotation.
    const Vector2 centre = {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    // Place and source grow by the same fractions, so the image keeps its scale. A mirrored source
    // has a negative width and still grows outwards: 175 to 125 with a left bleed of 0.1 starts at
    // 180. The area in the vertices stays without bleed.
    if (quad.bleed != FloatRect{}) {
        const auto grow = [&](FloatRect& rect) {
            const float width = rect.right - rect.left;
            const float height = rect.bottom - rect.top;
            rect = {rect.left - quad.bleed.left * width, rect.top - quad.bleed.top * height,
                    rect.right + quad.bleed.right * width, rect.bottom + quad.bleed.bottom * height};
        };
        grow(place);
        grow(source);
    }

    const uint8_t tintOfQuad = FindTint();
    const auto add = [&](Vector2 position, float x, float y) {
        recording.vertices.push_back({position, {x, y}, quad.colour, uint8_t(quad.isShape), tintOfQuad, {}, area});
    };
    if (quad.angle == 0) {
        add({place.left, place.top}, source.left, source.top);
        add({place.right, place.top}, source.right, source.top);
        add({place.left, place.bottom}, source.left, source.bottom);
        add({place.right, place.bottom}, source.right, source.bottom);
        return;
    }
    const float radians = float(quad.angle) * std::numbers::pi_v<float> / 180;
    const float cosine = std::cos(radians);
    const float sine = std::sin(radians);
    // With y growing downwards this turns clockwise: at 90 degrees, a corner 10 to the right of
    // the centre ends up 10 below it.
    const auto turn = [&](float x, float y) -> Vector2 {
        x -= centre.x;
        y -= centre.y;
        return {centre.x + x * cosine - y * sine, centre.y + y * cosine + x * sine};
    };
    add(turn(place.left, place.top), source.left, source.top);
    add(turn(place.right, place.top), source.right, source.top);
    add(turn(place.left, place.bottom), source.left, source.bottom);
    add(turn(place.right, place.bottom), source.right, source.bottom);
}

void DrawBatcher::AddBatch(Batch batch) {
    if (!isCanvasKnown) {
        // Going from one canvas to another and back without drawing adds nothing, as the first is
        // still the last entry.
        if (recording.canvases.empty() || recording.canvases.back() != canvas) recording.canvases.push_back(canvas);
        isCanvasKnown = true;
    }
    drawsIntoWindow |= !canvas.target;
    batch.canvas = uint32_t(recording.canvases.size() - 1);
    batch.tintBlock = uint32_t(recording.tintBlocks.size() - 1);
    const bool hasQuad = batch.kind != Batch::Kind::Clear;
    // What reads the scene may have to see what was drawn just before it.
    const bool canJoin = hasQuad && (!batch.readsScene || batch.isBackground);
    // Every field has to be equal, including the numbers of canvas, tint block and parameters set
    // above.
    if (canJoin && !recording.batches.empty() && recording.batches.back().batch == batch) {
        ++recording.batches.back().quadCount;
    } else {
        // A clearing has no vertices and counts no quads. So the counts of all batches before one,
        // added up, tell where its vertices begin.
        recording.batches.push_back({batch, hasQuad ? 1u : 0u});
    }
}

void DrawBatcher::Draw(const TextureView& image, const Quad& quad) {
    // Leaves before any vertices are added, or they would belong to no batch and shift those of
    // all later ones.
    if (!image.texture) return;
    AddVertices(image, quad);
    Batch batch;
    batch.filter = GetFilter(quad);
    batch.blend = quad.blend;
    batch.isShrunk = canvas.isShrunk && !image.hasMipmaps;
    // Has to follow filter and isShrunk, from which it is derived.
    batch.pipeline = batch.GetPlainPipeline();
    batch.texture = image.texture;
    batch.textureSize = image.size;
    if (shader.number != 0) {
        std::vector<UserShaderBlock>& blocks = recording.shaderBlocks;
        // Only the last block is compared: drawing with A, B and A again makes three entries.
        if (blocks.empty() || blocks.back() != shader.block) blocks.push_back(shader.block);
        batch.pipeline = PipelineKind::User;
        batch.shader = shader.number;
        batch.parameters = uint32_t(blocks.size() - 1);
        batch.readsScene = shader.readsScene;
        batch.isBackground = shader.isBackground;
        sceneUsed |= shader.readsScene;
    }
    AddBatch(batch);
}

void DrawBatcher::DrawScreen(PipelineKind pipeline, const TextureView& image, const Quad& quad,
                             const ScreenParameters& numbers) {
    if (!image.texture) return;
    AddVertices(image, quad);
    Batch batch;
    batch.pipeline = pipeline;
    batch.blend = quad.blend;
    batch.filter = GetFilter(quad);
    batch.texture = image.texture;
    batch.textureSize = image.size;
    // The index of the entry that is pushed next. Each call gets its own, so two calls in a row
    // never become one batch.
    batch.parameters = uint32_t(recording.screenParameters.size());
    recording.screenParameters.push_back(numbers);
    AddBatch(batch);
}

void DrawBatcher::ClearTarget(uint8_t alpha) {
    Batch batch;
    batch.kind = Batch::Kind::Clear;
    batch.clearAlpha = float(alpha) / 255;
    AddBatch(batch);
}

void DrawBatcher::MarkAlpha(const TextureView& white, Size area, uint8_t alpha) {
    if (!white.texture) return;
    // Black, with the alpha in the highest byte: 255 becomes 0xFF000000.
    AddVertices(white, {.place = {0, 0, float(area.width), float(area.height)}, .colour = uint32_t(alpha) << 24});
    Batch batch;
    batch.kind = Batch::Kind::AlphaMark;
    batch.blend = BlendMode::AlphaOnly;
    batch.texture = white.texture;
    batch.textureSize = white.size;
    AddBatch(batch);
}

bool DrawBatcher::TakeSceneUse() {
    return std::exchange(sceneUsed, false);
}
