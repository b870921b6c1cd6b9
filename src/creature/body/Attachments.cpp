/*
 * Reads the points where body parts join from text files into tables of sixteen poses.
 * AttachmentFile hands out numbers strictly in sequence, so the order of the ReadPlace calls is
 * the file format: pose by pose, and point by point within a pose.
 */
#include "creature/body/Attachments.h"

#include <sstream>

#include "persistence/DirectoryManager.h"
#include "platform/Files.h"

namespace {

// The numbers of the part's file, one after the other; 0 once there are no more.
class AttachmentFile {
  public:
    // The body can do with one of another kind.
    explicit AttachmentFile(const BodyPartKind& kind, bool takesAnyKind = false) {
        BodyPartFileCode code = FindClosestBodyPartFile(kind, "att", BodyDataDirectory);
        // The second search keeps part, sex and age, and sets the other two values to 0.
        if (code == 0 && takesAnyKind)
            code = FindClosestBodyPartFile({kind.part, 0, kind.sex, kind.age, 0}, "att", BodyDataDirectory);
        // The stream stays empty then, and each number is read as 0.
        if (code == 0) return;
        if (const auto text = platform::ReadWholeFile(GetBodyPartFileName(code, "att", BodyDataDirectory)))
            numbers.str(*text);
    }

    template <typename Place>
    void ReadPlace(Place& place) {
        place.x = ReadNumber();
        place.y = ReadNumber();
    }

  private:
    uint8_t ReadNumber() {
        // Must start at 0: once the stream has failed, further reads leave the variable untouched.
        int32_t number = 0;
        numbers >> number;
        return uint8_t(number);
    }

    std::istringstream numbers;
};

}  // namespace

TorsoAttachments ReadTorsoAttachments(const BodyPartKind& kind) {
    AttachmentFile file(kind, true);
    TorsoAttachments table;
    // Six points of two numbers make 12 for each pose, 192 in all.
    for (size_t pose = 0; pose < 16; ++pose)
        for (auto& point : table.points) file.ReadPlace(point[pose]);
    return table;
}

LimbAttachments ReadLimbAttachments(const BodyPartKind& kind) {
    AttachmentFile file(kind);
    LimbAttachments table;
    for (size_t pose = 0; pose < 16; ++pose)
        for (auto& point : table.points) file.ReadPlace(point[pose]);
    return table;
}

void ReadHeadAttachments(const BodyPartKind& kind, LimbAttachments& joints, HeadAttachments& points) {
    AttachmentFile file(kind);
    for (size_t pose = 0; pose < 16; ++pose) {
        file.ReadPlace(joints.points[UpperJoint][pose]);
        file.ReadPlace(points.points[MouthPoint][pose]);
        file.ReadPlace(points.points[LeftEarPoint][pose]);
        file.ReadPlace(points.points[RightEarPoint][pose]);
        file.ReadPlace(points.points[TopPoint][pose]);
        // The file has no lower joint for a head: the top point serves as one.
        joints.points[LowerJoint][pose] = {points.points[TopPoint][pose].x, points.points[TopPoint][pose].y};
    }
}
