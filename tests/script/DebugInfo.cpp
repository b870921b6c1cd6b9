/*
 * Checks the table that ties code offsets to places in the source: the lookup, the excerpt that
 * marks a place with {@}, and the way through an archive and back.
 */
#include "script/compiler/DebugInfo.h"

#include <gtest/gtest.h>

#include <sstream>

#include "persistence/QuillarksArchive.h"

namespace {

std::string Excerpt(int32_t position, const std::string& source) {
    std::ostringstream output;
    WriteSourceExcerpt(output, position, source);
    return output.str();
}

TEST(DebugInfo, FindsTheCommandOfACodeOffset) {
    DebugInfo info("outs \"a\" stop");
    EXPECT_EQ(info.FindSourceOffset(10), 0);
    info.positions = {{4, 3}, {6, 5}, {14, 12}};
    // The last entry that does not lie beyond the offset counts: 5 falls to the entry at 4 and
    // gives 3. Before the first entry the place is 0, and after the last one it stays 12.
    for (const auto& [offset, place] : {std::pair{-1, 0}, {3, 0}, {4, 3}, {5, 3}, {13, 5}, {14, 12}, {900, 12}})
        EXPECT_EQ(info.FindSourceOffset(offset), place) << offset;
    std::ostringstream output;
    info.WriteErrorContext(7, output);
    EXPECT_EQ(output.str(), " [outs {@}\"a\" stop]");
}

TEST(DebugInfo, ShowsThePieceOfTheSourceAroundAPlace) {
    std::string source(1000, ' ');
    for (size_t i = 0; i < source.size(); ++i) source[i] = char('a' + i % 26);
    EXPECT_EQ(Excerpt(3, "abcdef"), " [abc{@}def]");
    EXPECT_EQ(Excerpt(0, ""), " [{@}]");
    EXPECT_EQ(Excerpt(100, source), " ... " + source.substr(80, 20) + "{@}" + source.substr(100, 30) + " ... ");
    // An excerpt holds 50 characters, 20 of them before the mark. At place 19 only 19 are there,
    // so 31 follow instead of 30.
    EXPECT_EQ(Excerpt(19, source), " [" + source.substr(0, 19) + "{@}" + source.substr(19, 31) + " ... ");
    EXPECT_EQ(Excerpt(20, source), " ... " + source.substr(0, 20) + "{@}" + source.substr(20, 30) + " ... ");
    EXPECT_EQ(Excerpt(990, source), " ... " + source.substr(970, 20) + "{@}" + source.substr(990) + "]");
    // A place beyond the end is drawn back to the end.
    EXPECT_EQ(Excerpt(2000, "abc"), " [abc{@}]");
}

TEST(DebugInfo, IsStoredWithItsScript) {
    DebugInfo info("stop");
    info.positions = {{0, 0}, {6, 5}};
    std::stringstream stream;
    {
        // This archive is closed and gone before another one reads from the same stream.
        QuillarksArchive archive(stream, QuillarksArchive::CurrentVersion);
        archive.WriteObject(&info);
        archive.Close();
    }
    QuillarksArchive archive(stream);
    std::unique_ptr<DebugInfo> copy;
    archive.ReadObject(copy);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->source, info.source);
    EXPECT_EQ(copy->positions, info.positions);
}

}  // namespace
