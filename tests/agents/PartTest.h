/*
 * Gives tests of parts a compound agent to put them on. Add hands a part over to that agent, Store
 * sends one through an archive and back, and Click passes a mouse press straight to the agent's
 * handler without the world's message queue.
 */
#pragma once

#include <memory>
#include <sstream>
#include <string>

#include "agents/kinds/CompoundAgent.h"
#include "agents/parts/UIPart.h"
#include "display/entity/ClonedEntityImage.h"
#include "display/images/Bitmap.h"
#include "display/scene/Sprite.h"
#include "tests/agents/KindTest.h"

// An agent "panel" at (100, 100), with the galleries "paper" (one image of 60 x 40), "letters" (a font whose characters
// take 6 x 10 pixels, each in the colour of its code) and "cursor".
class PartTest : public KindTest {
  protected:
    // The agent already exists when this body runs, since members are made first. That works
    // because its own gallery, "door", was written by the base class.
    PartTest() {
        const auto write = [this](const std::string& name, uint16_t width, uint16_t height, uint16_t count,
                                  uint16_t colour) {
            std::vector<SpriteImage> images;
            for (uint16_t i = 0; i < count; ++i)
                images.push_back(MakePlainImage(width, std::vector<uint16_t>(size_t(width) * height, colour + i)));
            game.Write("Images/" + name + ".s16", MakeSpriteFile(1, images));
        };
        write("paper", 60, 40, 1, 0xFFFF);
        write("letters", 6, 10, 96, ' ');
        write("cursor", 2, 10, 12, 1);
        DirectoryManager::ReadFromConfigurationFiles();
        panel.MoveTo({100, 100});
    }

    template <typename Part>
    Part& Add(int32_t number, std::unique_ptr<Part> part) {
        // Taken before the move, after which the pointer is null.
        Part& added = *part;
        EXPECT_TRUE(panel.AddPart(number, std::move(part)));
        return added;
    }
    template <typename Part>
    static std::unique_ptr<Part> Store(Part& part, int32_t version) {
        // Its agent would come along.
        CompoundAgent* const owner = std::exchange(part.agent, nullptr);
        std::stringstream stream;
        QuillarksArchive writer(stream, version);
        writer.WriteObject(&part);
        // A mark behind the part: if reading took more or fewer bytes than writing had put there,
        // 4711 would not come out.
        writer.Write(int32_t(4711));
        writer.Close();
        part.agent = owner;
        QuillarksArchive reader(stream);
        std::unique_ptr<Part> copy;
        reader.ReadObject(copy);
        EXPECT_EQ(reader.Get<int32_t>(), 4711) << version;
        return copy;
    }
    static uint16_t GetPixel(const UIPart& part, int32_t x, int32_t y) {
        const Bitmap& surface = *part.GetSurface();
        // Rows follow one another without gaps: in a surface 60 wide, (2, 1) is pixel 62. The
        // point must lie inside the surface.
        return surface.GetPixels()[y * surface.GetWidth() + x];
    }
    void Click(const AgentHandle& pointer, int32_t param = 0) {
        panel.HandleOther({ZELKVar(pointer), made, ScriptEvent::UIMouseDown, ZELKVar(param), ZELKVar()});
    }

    const FilePath paper = GalleryFilePath("paper");
    // Must stay above panel, which is bound to the agent in this handle.
    const AgentHandle made = GetAgentManager().CreateCompoundAgent({2, 3, 5}, look);
    CompoundAgent& panel = made.AsCompoundAgent<CompoundAgent>();
};
