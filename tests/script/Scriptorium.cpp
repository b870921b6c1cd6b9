#include "script/scriptorium/Scriptorium.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <sstream>

#include "persistence/QuillarksArchive.h"
#include "script/compiler/MacroScript.h"
#include "script/compiler/ZELKCompiler.h"
#include "tests/Support.h"

using testing::ElementsAre;

namespace {

class Scripts : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        LoadEngineCatalogue();
        LoadLanguage();
    }

    static std::unique_ptr<MacroScript> Compile(const Classifier& classifier, const char* source) {
        std::unique_ptr<MacroScript> script = ZELKCompiler().Compile(source);
        script->SetClassifier(classifier);
        return script;
    }
    MacroScript* Install(const Classifier& classifier, const char* source = "stop") {
        std::unique_ptr<MacroScript> script = Compile(classifier, source);
        return scripts.InstallScript(script) ? scripts.FindExactScript(classifier) : nullptr;
    }

    static std::map<Classifier, std::string> GetSources(const Scriptorium& scripts) {
        std::map<Classifier, std::string> sources;
        for (const Classifier& kind : scripts.GetClassifiers())
            sources[kind] = scripts.FindExactScript(kind)->GetDebugInfo()->source;
        return sources;
    }

    Scriptorium scripts;
};

}  // namespace

TEST_F(Scripts, ServeEveryKindBelowTheirs) {
    MacroScript* const ofFamily = Install({2, 0, 0, 9});
    MacroScript* const ofGenus = Install({2, 13, 0, 9});
    MacroScript* const ofSpecies = Install({2, 13, 7, 9});
    MacroScript* const ofAll = Install({0, 0, 0, 12});
    EXPECT_EQ(scripts.FindScript({2, 13, 7, 9}), ofSpecies);
    EXPECT_EQ(scripts.FindScript({2, 13, 8, 9}), ofGenus);
    EXPECT_EQ(scripts.FindScript({2, 14, 7, 9}), ofFamily);
    EXPECT_EQ(scripts.FindScript({3, 13, 7, 9}), nullptr);
    EXPECT_EQ(scripts.FindScript({2, 13, 7, 10}), nullptr);
    EXPECT_EQ(scripts.FindScript({3, 1, 1, 12}), ofAll);
    EXPECT_EQ(scripts.FindExactScript({2, 13, 8, 9}), nullptr);
}

TEST_F(Scripts, AreListedByEvent) {
    Install({2, 13, 7, 9});
    Install({2, 1, 9, 9});
    Install({2, 13, 7, 10});
    Install({2, 13, 7, 9}, "outs \"new\"");
    EXPECT_THAT(scripts.GetEventClassifiers(9), ElementsAre(Classifier(2, 1, 9), Classifier(2, 13, 7)));
    EXPECT_TRUE(scripts.RemoveScript({2, 13, 7, 9}));
    EXPECT_TRUE(scripts.RemoveScript({2, 13, 7, 9}));
    EXPECT_THAT(scripts.GetEventClassifiers(9), ElementsAre(Classifier(2, 1, 9)));
    EXPECT_TRUE(scripts.RemoveScript({2, 1, 9, 9}));
    EXPECT_TRUE(scripts.GetEventClassifiers(9).empty());
    EXPECT_THAT(scripts.GetClassifiers(), ElementsAre(Classifier(2, 13, 7, 10)));
    scripts.Clear();
    EXPECT_TRUE(scripts.GetEventClassifiers(10).empty());
    EXPECT_TRUE(scripts.GetClassifiers().empty());
}

TEST_F(Scripts, StayWhileAMachineRunsThem) {
    MacroScript* const running = Install({1, 2, 3, 4});
    running->AddUse();
    std::unique_ptr<MacroScript> other = Compile({1, 2, 3, 4}, "stop stop");
    EXPECT_FALSE(scripts.InstallScript(other));
    EXPECT_TRUE(other);
    std::unique_ptr<MacroScript> same = Compile({1, 2, 3, 4}, "STOP * the same");
    EXPECT_TRUE(scripts.InstallScript(same));
    EXPECT_FALSE(same);
    EXPECT_FALSE(scripts.RemoveScript({1, 2, 3, 4}));
    EXPECT_EQ(scripts.FindScript({1, 2, 3, 4}), running);
    running->RemoveUse();
    EXPECT_TRUE(scripts.InstallScript(other));
    EXPECT_EQ(scripts.FindScript({1, 2, 3, 4})->GetCode().size(), 6u);
}

TEST_F(Scripts, GoWithTheLastMachineWhenTheirStoreEnds) {
    MacroScript* const running = Install({1, 2, 3, 4});
    running->AddUse();
    scripts.Clear();
    EXPECT_FALSE(scripts.FindScript({1, 2, 3, 4}));
    EXPECT_EQ(running->GetClassifier(), Classifier(1, 2, 3, 4));
    running->RemoveUse();
}

TEST_F(Scripts, AreStoredWithTheWorld) {
    MacroScript* const running = Install({1, 2, 3, 4}, "outs \"a\"");
    running->AddUse();
    Install({1, 2, 3, 5});
    std::stringstream stream;
    {
        QuillarksArchive archive(stream, QuillarksArchive::CurrentVersion);
        archive.WriteObject(&scripts);
        archive.Close();
    }
    QuillarksArchive archive(stream);
    std::unique_ptr<Scriptorium> copy;
    archive.ReadObject(copy);
    EXPECT_EQ(GetSources(*copy), GetSources(scripts));
    EXPECT_THAT(copy->GetEventClassifiers(4), ElementsAre(Classifier(1, 2, 3)));
    const MacroScript& script = *copy->FindScript({1, 2, 3, 4});
    EXPECT_EQ(script.GetCode(), scripts.FindScript({1, 2, 3, 4})->GetCode());
    // Those who run it say so themselves.
    EXPECT_FALSE(script.IsInUse());

    // Damage is noticed, wherever it is, or changes nothing.
    const std::string stored = stream.str();
    for (size_t place = 0; place < stored.size(); ++place) {
        std::string damaged = stored;
        damaged[place] ^= 4;
        std::istringstream input(damaged);
        try {
            QuillarksArchive(input).ReadObject(copy);
        } catch (const QuillarksArchive::Exception&) {
            continue;
        }
        EXPECT_EQ(GetSources(*copy), GetSources(scripts)) << place;
    }
    running->RemoveUse();
}

// A stored script is a frame of its own around these values.
TEST_F(Scripts, AreCompiledAnewWhenTheyAreRead) {
    const auto read = [](int32_t length, const std::unique_ptr<DebugInfo>& source) {
        std::stringstream stream;
        {
            QuillarksArchive archive(stream, QuillarksArchive::CurrentVersion);
            archive.Write(int32_t(77));
            archive.Write(Classifier(1, 2, 3, 4));
            archive.Write(int32_t(5));
            archive.Write(length);
            archive.Write(std::array<uint8_t, 6>{1, 2, 3, 4, 5, 6});
            archive.WriteObject(source);
            archive.Close();
        }
        QuillarksArchive archive(stream);
        auto script = std::make_unique<MacroScript>();
        EXPECT_TRUE(script->Read(archive));
        return script;
    };
    const auto message = [&](int32_t length, const std::unique_ptr<DebugInfo>& source) -> std::string {
        try {
            read(length, source);
        } catch (const BasicException& exception) {
            return exception.what();
        }
        return "";
    };

    const auto sound = std::make_unique<DebugInfo>("stop stop");
    const auto script = read(6, sound);
    EXPECT_EQ(script->GetCode(), (std::vector<uint8_t>{17, 0, 17, 0, 17, 0}));
    EXPECT_EQ(script->GetClassifier(), Classifier(1, 2, 3, 4));
    EXPECT_FALSE(script->IsInUse());

    EXPECT_EQ(message(6, std::make_unique<DebugInfo>("stop")),
              "MacroScript::Read\n\nA script could not be used.\n1 2 3 4\n\n [{@}stop]\n"
              "Compiled script size has changed");
    EXPECT_THAT(message(6, std::make_unique<DebugInfo>("stop frob")),
                testing::AllOf(testing::HasSubstr("1 2 3 4\n"), testing::EndsWith("\n [stop {@}frob]")));
    EXPECT_THAT(message(6, nullptr),
                testing::StartsWith("MacroScript::Read\n\nA script could not be used.\n1 2 3 4\n"));
    EXPECT_THAT(message(-1, sound), testing::HasSubstr("negative"));
}
