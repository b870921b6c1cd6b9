#pragma once

#include <string>
#include <vector>

#include "creature/body/BodyPart.h"
#include "tests/display/SpriteBytes.h"

// The files of a skeleton of small plain pictures: a torso and a head of 10 x 10, and limbs of 6 x 10 that hang
// straight down. Every part has two outfits. Calls write(name, bytes) for each file.
template <typename Write>
void WriteSkeletonFiles(Write write) {
    for (int part = 0; part < BodyPart::PartCount; ++part) {
        const std::string name = char('a' + part) + std::string("00a");
        const bool isThick = part <= BodyPart::TorsoPart;
        const size_t count = part == BodyPart::HeadPart ? 96 : isThick || part >= BodyPart::LeftEar ? 64 : 16;
        const SpriteImage picture =
            MakeCompressedImage(isThick ? 10 : 6, std::vector<uint16_t>(isThick ? 100 : 60, uint16_t(part + 1)));
        write("Images/" + name + ".c16", MakeSpriteFile(3, std::vector(count, picture)));
        write("Overlay Data/over_" + name + ".c16", MakeSpriteFile(3, std::vector<SpriteImage>(32, picture)));
        write("Overlay Data/over1_" + name + ".c16", MakeSpriteFile(3, std::vector<SpriteImage>(16, picture)));
        // The head's neck, mouth, ears and top; the torso's neck, hips, shoulders and tail; a limb's two ends.
        const std::string points = part == BodyPart::HeadPart    ? "5 9 9 7 0 2 8 2 5 0 "
                                   : part == BodyPart::TorsoPart ? "5 0 3 9 7 9 2 2 8 2 0 8 "
                                                                 : "3 0 3 9 ";
        std::string all;
        for (int pose = 0; pose < 16; ++pose) all += points;
        write("Body Data/" + name + ".att", all);
    }
}
