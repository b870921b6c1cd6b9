/*
 * Writes cameras into archives of several versions and reads them back, to show that the view, the
 * backgrounds and the input flag survive. A number behind the record proves that reader and writer
 * agree on its length. Further tests save a whole world, rebuild the records of old versions by
 * hand, and damage a record at one place after another. In those, a refusal is as good as a camera
 * that can still move.
 */
#include <array>
#include <cstring>
#include <filesystem>
#include <limits>
#include <sstream>

#include "common/Dialect.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "tests/display/CameraTest.h"
#include "tests/persistence/ArchiveObjects.h"

namespace {

class CameraArchive : public CameraTest {
  protected:
    // The dialect is global, and a test may end with the other one set.
    ~CameraArchive() override { theDialect = Dialect::Standard; }

    // Written and read, with a number behind it that shows whether both took the same bytes.
    static void Store(const Camera& from, Camera& to, int32_t version) {
        std::stringstream stream;
        QuillarksArchive writer(stream, version);
        ASSERT_TRUE(from.Write(writer));
        writer.Write(int32_t(4711));
        writer.Close();
        QuillarksArchive reader(stream);
        ASSERT_TRUE(to.Read(reader));
        // Had the camera read a byte too few or too many, something other than 4711 would be found
        // here.
        EXPECT_EQ(reader.Get<int32_t>(), 4711) << version;
    }
};

TEST_F(CameraArchive, KeepsTheView) {
    // The first metaroom is shown only to leave its background behind as the hidden one, so that
    // the record has two of them.
    Show(round, {2100, 2100});
    Show(plain, {150, 2200});
    // Switched off so that the stored flag differs from what a camera starts with. Versions before
    // CameraInput do not have it, and the copy then has its input enabled.
    camera.SetInputEnabled(false);
    for (const Dialect dialect : {Dialect::Standard, Dialect::Brinelings}) {
        theDialect = dialect;
        // The versions from which the record looks different, with the oldest and newest that are
        // written here.
        const int32_t versions[] = {QuillarksArchive::CompatibleVersion, Since::NoBrinelingsForm, Since::CameraInput,
                                    Since::CameraSizes, QuillarksArchive::CurrentVersion};
        for (const int32_t version : versions) {
            MainCamera copy;
            Store(camera, copy, version);
            EXPECT_EQ(copy.GetViewRect(), camera.GetViewRect()) << version;
            EXPECT_EQ(copy.GetBackground().GetName(), "plain.blk") << version;
            EXPECT_EQ(copy.IsInputEnabled(), version < Since::CameraInput) << version;
            EXPECT_TRUE(copy.GetSprite().GetBackground().GetImage()) << version;
            // In the Brinelings dialect, versions before NoBrinelingsForm keep just the background
            // on show.
            const bool hasBoth = dialect != Dialect::Brinelings || version >= Since::NoBrinelingsForm;
            EXPECT_EQ(copy.GetSprite().GetHiddenBackground().GetImage() != nullptr, hasBoth) << version;
        }
    }
    // The camera is shared by the tests, so its input has to be on again.
    camera.SetInputEnabled(true);
}

// The next start is without zoom, and with the view at rest.
TEST_F(CameraArchive, KeepsTheMiddleOfTheView) {
    Show(plain, {200, 2100});
    camera.SetWorldZoom(2);
    MainCamera copy;
    for (const Point way : {Point{0, 0}, Point{100, -40}}) {
        // At zoom 2 the view is 200 x 150. For the second way it heads for (400, 2135), whose
        // middle is (500, 2210). Read without zoom, the view of 400 x 300 around that middle
        // begins at (300, 2060).
        camera.PanTo({300 + way.x, 2175 + way.y});
        // Too short for the pan to arrive: the record has to hold its goal and not the place on
        // the way.
        camera.Update(70, true, false);
        std::stringstream stream;
        QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
        ASSERT_TRUE(camera.Write(writer));
        writer.Close();
        // The copy is read without zoom, as after a new start. The zoom then goes back to 2,
        // because the next round pans the zoomed camera again.
        GetDisplayEngine().SetZoom(1);
        QuillarksArchive reader(stream);
        ASSERT_TRUE(copy.Read(reader));
        GetDisplayEngine().SetZoom(2);
        EXPECT_EQ(copy.GetViewRect(), (Rect{200 + way.x, 2100 + way.y, 600 + way.x, 2400 + way.y}));
        copy.SetDisabled(false);
        // Had the copy taken over the pan, it would move now.
        copy.Update(50, true, false);
        EXPECT_EQ(copy.GetPosition().x, 200 + way.x);
    }
}

// Also when it goes more than once round the metaroom.
TEST_F(CameraArchive, LeavesTheViewOfALoadedWorldWhereItWas) {
    // At 0.25 the view is 1600 pixels wide and at 0.3 it is 1333, both more than the 1000 of the
    // metaroom.
    for (const float zoom : {0.25f, 0.3f, 1.0f, 2.0f}) {
        Show(round, {2600, 2100});
        camera.SetWorldZoom(zoom);
        const Rect view = camera.GetViewRect();
        ASSERT_TRUE(theWorld->Save());
        // A fresh world with a prepared view comes first, so the old view can only come from what
        // Load reads.
        MakeWorld();
        camera.PrepareView();
        ASSERT_TRUE(theWorld->Load("Meadow", false, false));
        EXPECT_EQ(camera.GetViewRect(), view) << zoom;
    }
}

TEST_F(CameraArchive, FindsABackgroundInAnotherForm) {
    Show(plain, {150, 2200});
    std::stringstream stream;
    QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
    ASSERT_TRUE(camera.Write(writer));
    writer.Close();
    // Renamed after writing, so the record still names a file that is gone.
    std::filesystem::rename("Backgrounds/plain.blk", "Backgrounds/plain.blk32");
    QuillarksArchive reader(stream);
    MainCamera copy;
    ASSERT_TRUE(copy.Read(reader));
    EXPECT_EQ(copy.GetBackground().GetName(), "plain.blk32");
}

// Records of old versions have the same fields, and more around them.
TEST_F(CameraArchive, ReadsOldRecords) {
    Show(round, {2100, 2100});
    Show(plain, {150, 2200});
    // Versions on both sides of each change, since an error by one would show up there.
    const int32_t versions[] = {Since::Oldest, Since::PlainCameraStart - 1, Since::PlainCameraStart,
                                Since::PlainCameraEnd - 1, Since::PlainCameraEnd};
    for (const int32_t version : versions) {
        std::stringstream stream;
        QuillarksArchive writer(stream, version);
        if (version < Since::PlainCameraStart) writer.Write(std::array<int32_t, 12>{});
        // The call names the base class, as old records have its fields without those that
        // MainCamera adds.
        ASSERT_TRUE(camera.Camera::Write(writer));
        if (version < Since::PlainCameraEnd)
            writer.Write(int32_t(1));  // in the oldest, the other background is on show
        // The zero still belongs to the record, and 4711 is again the number behind it.
        writer.Write(std::array<int32_t, 2>{0, 4711});
        writer.Close();
        QuillarksArchive reader(stream);
        MainCamera copy;
        ASSERT_TRUE(copy.Read(reader));
        EXPECT_EQ(reader.Get<int32_t>(), 4711) << version;
        EXPECT_EQ(copy.GetViewRect(), camera.GetViewRect()) << version;
        EXPECT_EQ(copy.GetBackground().GetName(), version < Since::PlainCameraStart ? "round.blk" : "plain.blk")
            << version;
    }
}

// A damaged record gives an exception or false, and nothing worse.
TEST_F(CameraArchive, RefusesImpossibleSizes) {
    std::stringstream stream;
    QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
    // Whichever field is read as a count or a size, it is 2^30, far more than the stream has.
    for (int i = 0; i < 200; ++i) writer.Write(int32_t(1 << 30));
    writer.Close();
    QuillarksArchive reader(stream);
    MainCamera copy;
    EXPECT_THROW(copy.Read(reader), QuillarksArchive::Exception);
}

// Wherever a damaged record puts the view, and however far it is to move: it moves on from there.
TEST_F(CameraArchive, BringsTheViewBackFromAnywhere) {
    class OpenCamera : public MainCamera {
      public:
        using MainCamera::Scroll;
    };
    Show(round, {2100, 2100});
    Show(plain, {150, 2200});
    camera.PanTo({300, 2250});
    std::stringstream stream;
    QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
    ASSERT_TRUE(camera.Write(writer));
    writer.Close();
    // Unpacked first, so that the damage hits the fields themselves and not their packed form.
    const std::string record = UnpackArchive(stream.str());
    // Leaves the first four bytes as they are, then moves on byte by byte, so that the extreme
    // values also lie across two fields.
    for (size_t place = sizeof(int32_t); place + sizeof(int32_t) <= record.size(); ++place) {
        for (const int32_t value : {std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()}) {
            std::string damaged = record;
            std::memcpy(damaged.data() + place, &value, sizeof(value));
            std::istringstream input(PackArchive(damaged));
            OpenCamera copy;
            try {
                QuillarksArchive reader(input);
                // A refused record is a good outcome and ends this attempt, as does the exception
                // below.
                if (!copy.Read(reader)) continue;
            } catch (const QuillarksArchive::Exception&) {
                continue;
            }
            copy.SetDisabled(false);
            // Scrolls, pans and updates, as sums with a place near the limits could overflow
            // there. A right edge that wrapped round would end up left of the left one.
            for (int i = 0; i < 3; ++i) {
                copy.Scroll({}, true, 50);
                copy.Update(50, true, true);
            }
            copy.PanTo({100, 2100});
            copy.Update(50, true, true);
            const Rect& view = copy.GetViewRect();
            EXPECT_TRUE(view.left <= view.right && view.top <= view.bottom) << place << " " << value;
        }
    }
}

}  // namespace
