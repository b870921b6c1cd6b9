/*
 * Checks the engine's own texts in each language against the arguments they are formatted with. A
 * first table lists the texts that take arguments; any other text of the counted tags must format
 * without any. FormatInto tells by its result whether the arguments filled every placeholder.
 * Whoever adds a text or changes its placeholders has to adapt the tables here, and a translation
 * has to keep the placeholders.
 */
#include <gmock/gmock.h>

#include <set>

#include "common/Catalogue.h"
#include "common/ErrorReport.h"
#include "tests/Support.h"

using testing::HasSubstr;

namespace {

// The parameter is the language.
class EngineCatalogue : public testing::TestWithParam<const char*> {
  protected:
    // Fills the shared theCatalogue anew for each test, in the language of that run.
    EngineCatalogue() { LoadEngineCatalogue(GetParam()); }
};
INSTANTIATE_TEST_SUITE_P(, EngineCatalogue, testing::Values("en", "de"));

}  // namespace

// The engine formats these texts with arguments of fixed kinds; a placeholder too many would stand in the error as it
// is written.
TEST_P(EngineCatalogue, ItsTextsFitTheirArguments) {
    // One argument list for several entries of a tag. It must not be empty, because the second
    // check below takes all arguments but the last, and size() - 1 would wrap round at 0.
    struct Case {
        const char* tag;
        std::vector<int> entries;
        std::vector<FormatArgument> arguments;
    };
    // The kinds are what counts here; the values are arbitrary samples.
    const FormatArgument text("words"), number(7), real(1.5);
    const Case cases[] = {
        {"zelk", {13, 14}, {number, number, number, number}},
        {"zelk", {20, 23, 79, 80, 88, 108, 115, 118}, {number}},
        {"zelk", {24, 25, 114}, {real, real}},
        {"zelk", {66, 93, 104, 116}, {text}},
        {"zelk", {105, 107}, {number, number}},
        {"zelk", {106}, {number, number, number}},
        {"zelk", {109}, {text, number, number}},
        {"orderise", {10}, {text, text}},
        {"orderise", {11}, {text}},
        {"script_error", {4}, {text}},
        {"file_error", {0, 3, 5}, {text}},
        {"file_error", {2, 4}, {text, text}},
        {"gallery_error", {1}, {text}},
        {"display_engine", {1, 2, 10, 11, 12}, {text}},
        {"app_error", {1}, {text}},
        {"module_error", {0, 1}, {text}},
        {"creature_error", {0}, {text}},
        {"genome_error", {0, 2}, {text}},
        {"genome_error", {1, 3}, {text, text}},
        {"genome_old_dna", {0}, {text}},
        {"genome_too_long_gene", {0}, {number, number}},
        {"creature_head_sprite_out_of_range", {0}, {number, number}},
        {"creature_head_sprite_out_of_range", {1}, std::vector<FormatArgument>(8, number)},
        {"invalid_map_error", {0}, {number, number, number, number}},
        {"net_zandor", {2}, {text}},
    };
    // Remembers the entries checked with arguments, so that the second pass can leave them out.
    std::set<std::pair<std::string, int>> taken;
    for (const Case& entry : cases) {
        for (const int index : entry.entries) {
            std::string result;
            // With the full list no placeholder may be left over, so a text that asks for one
            // argument more than the engine gives fails here.
            EXPECT_TRUE(FormatInto(result, theCatalogue.GetText(entry.tag, index), entry.arguments))
                << entry.tag << " " << index;
            // Each argument appears: with the last one missing, a placeholder is left.
            EXPECT_FALSE(FormatInto(result, theCatalogue.GetText(entry.tag, index),
                                    std::span(entry.arguments).first(entry.arguments.size() - 1)))
                << entry.tag << " " << index;
            taken.insert({entry.tag, index});
        }
    }
    // The exact number of texts for each tag. A text that is added or lost fails the comparison,
    // which makes its author decide whether it belongs in the table above. Tags that appear only
    // above, such as genome_old_dna, are not counted.
    const std::pair<const char*, int> counts[] = {
        {"zelk", 120},           {"orderise", 22},         {"script_error", 7},
        {"runtime_error", 9},    {"runtime_error_log", 7}, {"zelk_user_abort_frozen_script", 1},
        {"system_title", 3},     {"window_error", 4},      {"file_error", 6},
        {"archive_error", 12},   {"gallery_error", 2},     {"display_engine", 18},
        {"app_error", 2},        {"module_error", 2},      {"creature_error", 2},
        {"genome_error", 11},    {"net_zandor", 3},        {"PalmDump Error", 5},
        {"PalmUndump Error", 5}, {"agent_profiler", 3},    {"agent_profiler_columns", 5},
    };
    for (const auto& [tag, count] : counts) {
        // Must end the test at once: with fewer texts than expected, the loop below would ask for
        // an index out of range, and GetText would throw.
        ASSERT_EQ(theCatalogue.GetCount(tag), count) << tag;
        for (int index = 0; index < count; ++index) {
            // For example, entry 13 of "zelk" is skipped because it takes four numbers, while
            // entry 12 has to do without arguments.
            if (taken.contains({tag, index})) continue;
            std::string result;
            EXPECT_TRUE(FormatInto(result, theCatalogue.GetText(tag, index), {})) << tag << " " << index;
        }
    }
}

// The buttons bear the same words in every language.
TEST_P(EngineCatalogue, ItsQuestionsNameTheButtonsAsTheyStand) {
    // A translated name in the question would match no button, so the English words are required
    // in German too.
    EXPECT_THAT(theCatalogue.GetText("zelk_user_abort_frozen_script", 0),
                AllOf(HasSubstr("Abort"), HasSubstr("Retry"), HasSubstr("Ignore")));
    EXPECT_THAT(theCatalogue.GetText("app_error", 0), HasSubstr("Retry"));
}
