#include <array>
#include <filesystem>
#include <sstream>

#include "common/Dialect.h"
#include "persistence/QuillarksArchive.h"
#include "tests/display/CameraTest.h"

namespace {

class CameraArchive : public CameraTest {
  protected:
    ~CameraArchive() override { myDialect = Dialect::Standard; }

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
    for (const Dialect dialect : {Dialect::Standard, Dialect::Brinelings}) {
        myDialect = dialect;
        const int32_t versions[] = {QuillarksArchive::CompatibleVersion, Since::NoBrinelingsForm, Since::CameraInput,
                                    Since::CameraSizes, QuillarksArchive::CurrentVersion};
        for (const int32_t version : versions) {
            MainCamera copy;
            Store(camera, copy, version);
            EXPECT_EQ(copy.GetViewRect(), camera.GetViewRect()) << version;
            EXPECT_EQ(copy.GetBackground().GetName(), "plain.blk") << version;
            EXPECT_EQ(copy.IsInputEnabled(), version < Since::CameraInput) << version;
            EXPECT_TRUE(copy.GetSprite().GetBackground().GetImage()) << version;
            const bool hasBoth = dialect != Dialect::Brinelings || version >= Since::NoBrinelingsForm;
            EXPECT_EQ(copy.GetSprite().GetHiddenBackground().GetImage() != nullptr, hasBoth) << version;
        }
    }
    camera.SetInputEnabled(true);
}

TEST_F(CameraArchive, FindsABackgroundInAnotherForm) {
    Show(plain, {150, 2200});
    std::stringstream stream;
    QuillarksArchive writer(stream, QuillarksArchive::CurrentVersion);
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
    const int32_t versions[] = {Since::Oldest, Since::PlainCameraStart - 1, Since::PlainCameraStart,
                                Since::PlainCameraEnd - 1, Since::PlainCameraEnd};
    for (const int32_t version : versions) {
        std::stringstream stream;
        QuillarksArchive writer(stream, version);
        if (version < Since::PlainCameraStart) writer.Write(std::array<int32_t, 12>{});
        ASSERT_TRUE(camera.Camera::Write(writer));
        if (version < Since::PlainCameraEnd)
            writer.Write(int32_t(1));  // in the oldest, the other background is on show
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
    for (int i = 0; i < 200; ++i) writer.Write(int32_t(1 << 30));
    writer.Close();
    QuillarksArchive reader(stream);
    MainCamera copy;
    EXPECT_THROW(copy.Read(reader), QuillarksArchive::Exception);
}

}  // namespace
