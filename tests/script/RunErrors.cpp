#include "script/machine/RunErrors.h"

#include <gtest/gtest.h>

#include "common/Catalogue.h"

namespace {

template <typename Error, typename... Arguments>
std::string Catch(void (*raise)(RunError, const Arguments&...), RunError error, const Arguments&... arguments) {
    try {
        raise(error, arguments...);
    } catch (const Error& thrown) {
        return thrown.what();
    }
    return "";
}

}  // namespace

TEST(RunErrors, TakeTheirTextsFromTheCatalogueOrTheProgram) {
    Catalogue messages;
    std::string texts = "ARRAY \"zelk\" 119\n";
    for (int32_t i = 0; i < 119; ++i) texts += i == 20 ? "\"no part %d\"\n" : "\"text " + std::to_string(i) + "\"\n";
    messages.ReadText(texts, "test");
    theCatalogue.Swap(messages);
    EXPECT_EQ(Catch<ZELKMachineRunError>(ThrowRunError, RunError::NotANumber), "text 28");
    EXPECT_EQ(Catch<InvalidAgentHandle>(ThrowInvalidAgentHandle, RunError::NoTarget), "text 7");
    EXPECT_EQ(Catch<ZELKMachineRunError>(ThrowRunError<int32_t>, RunError::NoPart, 3), "no part 3");
    // Whatever the catalogue holds.
    EXPECT_EQ(Catch<ZELKMachineRunError>(ThrowRunError, RunError::NotAList), "Value is not a list");
    EXPECT_EQ(Catch<ZELKMachineRunError>(ThrowRunError<int32_t>, RunError::AnimationPoseOutOfRange, 300),
              "Animation range pose 300 is out of range - poses must be between 0 and 254");
    EXPECT_EQ(Catch<ZELKMachineRunError>(ThrowRunError<std::string>, RunError::NoListText, std::string(5000, 'x')),
              "List text cannot hold " + std::string(4095 - 22, 'x'));
    // The catalogue's own error takes the place of one that it does not know.
    EXPECT_THROW(ThrowNetworkError(1), Catalogue::Err);
    theCatalogue.Swap(messages);
}
