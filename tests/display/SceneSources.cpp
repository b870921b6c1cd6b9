/*
 * Makes BMP backgrounds from written scene descriptions and reads them back as RGB565. One test
 * compares average colours, the other the first pixel of each frame's picture.
 */
#include <gtest/gtest.h>

#include "display/images/BmpReader.h"
#include "platform/Process.h"
#include "tests/Support.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

// Between the few that 16 bits a pixel can show.
TEST(SceneSources, KeepTheirColoursOnTheWhole) {
    // In 5 bits, 9b is 155 * 31 / 255 = 18.84. The nearest level, 19, would show as 156.3, more
    // than 0.5 off, so the pixels have to mix levels to pass.
    const TestFolder folder;
    folder.Write("scenes/sky.pic", "gallery sky bmp\nsize 128 128\nframe\n  rect 0 0 128 128 fill 9bcde9\n");
    MadeFolder made(folder / "made", platform::GetProgramPath());
    MakePictures(folder / "scenes", "Backgrounds", made);
    made.PutInPlace();

    int32_t width = 0, height = 0;
    const auto pixels = LoadBmpAsRgb565(folder / "made/Backgrounds/sky.bmp", width, height);
    ASSERT_EQ(width * height, 128 * 128);
    double red = 0, green = 0, blue = 0;
    for (int32_t i = 0; i < width * height; ++i) {
        // RGB565 has red in the top five bits, green in the middle six and blue in the low five.
        red += pixels[i] >> 11;
        green += pixels[i] >> 5 & 63;
        blue += pixels[i] & 31;
    }
    const double count = width * height;
    EXPECT_NEAR(red / count * 255 / 31, 0x9b, 0.5);
    EXPECT_NEAR(green / count * 255 / 63, 0xcd, 0.5);
    EXPECT_NEAR(blue / count * 255 / 31, 0xe9, 0.5);
}

TEST(SceneSources, MakeABackgroundOfEachFrame) {
    const TestFolder folder;
    folder.Write("scenes/sky.pic",
                 "gallery sky bmp\nsize 128 128\nframe\n  rect 0 0 128 128 fill 0000ff\n"
                 "frame like 0\n  recolour 0000ff ff0000\n");
    MadeFolder made(folder / "made", platform::GetProgramPath());
    MakePictures(folder / "scenes", "Backgrounds", made);
    made.PutInPlace();

    int32_t width = 0, height = 0;
    // The first frame keeps the plain name and the second gets a 1. Pure blue and red are exact in
    // RGB565, so one pixel is enough.
    EXPECT_EQ(LoadBmpAsRgb565(folder / "made/Backgrounds/sky.bmp", width, height)[0], 0x001F);
    EXPECT_EQ(LoadBmpAsRgb565(folder / "made/Backgrounds/sky1.bmp", width, height)[0], 0xF800);
}
