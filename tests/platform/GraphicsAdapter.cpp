/*
 * Builds a make-believe folder of graphics cards and checks which memory figures are reported from
 * it. A figure counts only if exactly one card tells its memory and the driver and device are not
 * a software renderer; otherwise the answer is 0.
 */
#include "platform/GraphicsAdapter.h"

#include <gtest/gtest.h>

#include "tests/Support.h"

using namespace platform;

TEST(GraphicsAdapter, KnowsTheMemoryOfASingleCard) {
    const TestFolder folder;
    const auto describe = [&](const char* driver, const char* device) {
        return DescribeGraphicsAdapter(driver, device, folder.Path());
    };
    folder.Write("version", "drm 1.1.0");
    // The entry of a connector, not of a card: its 1 must not turn up as memory.
    folder.Write("card0-DP-1/device/mem_info_vram_total", "1");
    folder.Write("card1/device/vendor", "0x8086");
    EXPECT_EQ(describe("vulkan", "Some Card").dedicatedVideoMemory, 0u) << "a card that tells nothing";

    folder.Write("card0/device/mem_info_vram_total", "8573157376\n");
    folder.Write("card0/device/mem_info_vram_used", "1234567168\n");
    const AdapterMemoryInfo info = describe("vulkan", "Some Card");
    EXPECT_EQ(info.dedicatedVideoMemory, 8573157376u);
    EXPECT_EQ(info.budget, 8573157376u);
    EXPECT_EQ(info.currentUsage, 1234567168u);
    EXPECT_FALSE(info.valid);
    EXPECT_EQ(describe("software", "").dedicatedVideoMemory, 0u);
    EXPECT_EQ(describe("vulkan", "LLVMpipe (LLVM 15.0.6, 256 bits)").dedicatedVideoMemory, 0u);

    // Two digits in the name, so cards beyond the ninth have to be counted too.
    folder.Write("card12/device/mem_info_vram_total", "8573157376\n");
    EXPECT_EQ(describe("vulkan", "Some Card").dedicatedVideoMemory, 0u) << "nobody knows which of the two draws";
}
