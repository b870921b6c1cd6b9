/*
 * Gives the display tests a running engine and a notation in which images are rows of letters.
 * MakeImage turns letters into a bitmap, and ToLetters turns pixels back into letters. Draw
 * renders a callback into a target of its own, while ReadWindow fetches what the window's renderer
 * holds. The engine belongs to the global display slot, and the fixture keeps only a plain pointer
 * that Restart renews.
 */
#include "tests/display/RendererTest.h"

#include <SDL3/SDL.h>

#include <map>

namespace {

// The dot is a pixel of 0, used for transparency, and is kept apart from opaque black.
const std::map<char, uint32_t> Colours = {
    {'r', MakePixel(255, 0, 0)},
    {'g', MakePixel(0, 255, 0)},
    {'b', MakePixel(0, 0, 255)},
    {'y', MakePixel(255, 255, 0)},
    {'w', MakePixel(255, 255, 255)},
    {'k', MakePixel(0, 0, 0)},
    {'.', 0},
};

// Only exact matches have a letter, so a colour that is off by one shows up as a question mark.
char ToLetter(uint32_t pixel) {
    for (const auto& [letter, colour] : Colours)
        if (colour == pixel) return letter;
    return '?';
}

}  // namespace

Rows ToLetters(const std::vector<uint32_t>& pixels, Size size) {
    Rows rows(size_t(size.height));
    // In an image 3 wide, pixel 4 goes to row 4 / 3 = 1. With no pixels the loop does not run, so
    // a width of 0 is then never divided by.
    for (size_t i = 0; i < pixels.size(); ++i) rows[i / size_t(size.width)] += ToLetter(pixels[i]);
    return rows;
}

std::unique_ptr<Bitmap> MakeImage(const Rows& rows) {
    // The first row sets the width, so there must be at least one row, and all must be equally
    // long.
    const Size size = {int32_t(rows[0].size()), int32_t(rows.size())};
    auto pixels = std::make_unique<uint32_t[]>(size_t(size.width) * size_t(size.height));
    uint32_t* pixel = pixels.get();
    for (const std::string& row : rows)
        for (const char letter : row) *pixel++ = Colours.at(letter);
    // A letter without a colour has already thrown in Colours.at before the bitmap is made.
    auto image = std::make_unique<Bitmap>();
    image->SetPixels32(std::move(pixels), size.width, size.height);
    return image;
}

RendererTest::RendererTest() {
    // SDL counts these calls, and the destructor makes the matching one.
    EXPECT_TRUE(SDL_InitSubSystem(SDL_INIT_VIDEO)) << SDL_GetError();
    Restart();
}

void RendererTest::Restart(const std::string& transitionGallery) {
    auto made = std::make_unique<SDLDisplayEngine>();
    // Taken before the move, which leaves made empty. Each Restart changes this pointer, so copies
    // of it must not be kept across one.
    engine = made.get();
    SetDisplayEngine(std::move(made));
    // Keeps what Start prints out of the test log. Each capture must be ended before another can
    // begin.
    testing::internal::CaptureStdout();
    EXPECT_TRUE(engine->Start(transitionGallery, false));
    testing::internal::GetCapturedStdout();
}

RendererTest::~RendererTest() {
    // The engine goes first, since its window needs the video subsystem.
    SetDisplayEngine(nullptr);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

std::vector<uint32_t> RendererTest::Draw(Size size, const std::function<void()>& draw) {
    const std::unique_ptr<RenderTarget> target = engine->CreateRenderTarget(size.width, size.height);
    TestView view(draw);
    engine->RenderView(view, true, target.get());
    std::vector<uint32_t> pixels;
    // The size is passed on as an output and takes the dimensions of the target.
    EXPECT_TRUE(engine->ReadRenderTarget32(*target, pixels, size));
    return pixels;
}

void RendererTest::ResizeWindow(Size size) {
    SDL_SetWindowSize(engine->GetWindow(), size.width, size.height);
    // The window system may apply a new size later. This waits for it before the engine is told,
    // which happens directly and not through an event.
    SDL_SyncWindow(engine->GetWindow());
    engine->ResizeWindow(size.width, size.height);
}

std::vector<uint32_t> RendererTest::ReadWindow(Size& size) {
    // The surface belongs to the caller. On failure the result is empty and size stays as it was.
    SDL_Surface* const surface = SDL_RenderReadPixels(SDL_GetRenderer(engine->GetWindow()), nullptr);
    if (!surface) return {};
    size = {surface->w, surface->h};
    std::vector<uint32_t> pixels(size_t(size.width) * size_t(size.height));
    // This format has red in the lowest byte, which is why tests read red as pixel & 255. The rows
    // of the surface may be padded, so its own pitch is used, while the copy is packed tightly.
    SDL_ConvertPixels(size.width, size.height, surface->format, surface->pixels, surface->pitch,
                      SDL_PIXELFORMAT_ABGR8888, pixels.data(), size.width * 4);
    SDL_DestroySurface(surface);
    return pixels;
}

Rows RendererTest::ReadWindowLetters() {
    Size size;
    const std::vector<uint32_t> pixels = ReadWindow(size);
    return ToLetters(pixels, size);
}
