#include <array>
#include <filesystem>
#include <sstream>

#include "app/App.h"
#include "persistence/QuillarksArchive.h"
#include "tests/display/CameraTest.h"

namespace {

class CameraArchive : public CameraTest {
  protected:
    ~CameraArchive() override { GetApp().myDialect = 0; }

    // Written and read, with a number behind it that shows whether both took the same bytes.
    static void Store(const Camera& from, Camera& to, int32_t version) {
        std::stringstream stream;
        QuillarksArchive writer(stream, version);
        ASSERT_TRUE(from.Write(writer));
        writer.Write(int32_t(4711));
        writer.Close();
        QuillarksArchive reader(stream);
        ASSERT_TRUE(to.Read(reader));
        EXPECT_EQ(reader.Get<int32_t>(), 4711) << version;
    }
};

TEST_F(CameraArchive, KeepsTheView) {
    Show(round, {2100, 2100});
    Show(plain, {150, 2200});
    camera.SetInputEnabled(false);
    for (const int32_t dialect : {0, 2}) {
        GetApp().myDialect = dialect;
        for (const int32_t version : {39, 42, 44, 60, 66}) {
            MainCamera copy;
            Store(camera, copy, version);
            EXPECT_EQ(copy.GetViewRect(), camera.GetViewRect()) << version;
            EXPECT_EQ(copy.GetBackground().GetName(), "plain.blk") << version;
            EXPECT_EQ(copy.IsInputEnabled(), version < 44) << version;
            EXPECT_TRUE(copy.GetSprite().GetBackground().GetImage()) << version;
            const bool hasBoth = dialect != 2 || version >= 42;
            EXPECT_EQ(copy.GetSprite().GetHiddenBackground().GetImage() != nullptr, hasBoth) << version;
        }
    }
    camera.SetInputEnabled(true);
}

TEST_F(CameraArchive, FindsABackgroundInAnotherForm) {
    Show(plain, {150, 2200});
    std::stringstream stream;
    QuillarksArchive writer(stream, 66);
    ASSERT_TRUE(camera.Write(writer));
    writer.Close();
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
    for (const int32_t version : {3, 12, 13, 30, 31}) {
        std::stringstream stream;
        QuillarksArchive writer(stream, version);
        if (version <= 12) writer.Write(std::array<int32_t, 12>{});
        ASSERT_TRUE(camera.Camera::Write(writer));
        if (version <= 30) writer.Write(int32_t(1));  // up to 12, the other background is on show
        writer.Write(std::array<int32_t, 2>{0, 4711});
        writer.Close();
        QuillarksArchive reader(stream);
        MainCamera copy;
        ASSERT_TRUE(copy.Read(reader));
        EXPECT_EQ(reader.Get<int32_t>(), 4711) << version;
        EXPECT_EQ(copy.GetViewRect(), camera.GetViewRect()) << version;
        EXPECT_EQ(copy.GetBackground().GetName(), version <= 12 ? "round.blk" : "plain.blk") << version;
    }
}

// A damaged record gives an exception or false, and nothing worse.
TEST_F(CameraArchive, RefusesImpossibleSizes) {
    std::stringstream stream;
    QuillarksArchive writer(stream, 66);
    for (int i = 0; i < 200; ++i) writer.Write(int32_t(1 << 30));
    writer.Close();
    QuillarksArchive reader(stream);
    MainCamera copy;
    EXPECT_THROW(copy.Read(reader), QuillarksArchive::Exception);
}

}  // namespace
